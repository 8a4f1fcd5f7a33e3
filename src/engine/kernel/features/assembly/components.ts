// The parts of an assembly. Bodies made while one is active belong to it.
import { isIdentity, type Mat4, m4Dir, m4Pt } from '../../../../base/vec';
import { movingWith } from '../../../motion/joints';
import { moved } from '../../occt';
import type { BodyRecord, Placement, RegenContext } from '../../types';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    component: { parent?: string | null; activate?: boolean; bodies?: string[]; transform?: unknown };
    activate: { comp?: string | null };
    rigidgroup: { comps: string[] };
  }
}

feature('component', (f, bodies, _sketches, { comps }) => {
  const { id, parent = null, transform = null } = f;
  comps.list.push({ id, name: f.name || 'Component', parent, transform });
  if (f.activate !== false) comps.active = id;
  for (const body of bodies)
    if (f.bodies?.includes(body.key) || f.bodies?.includes(body.name)) body.comp = id;
});

feature('activate', (f, _bodies, _sketches, { comps }) => {
  comps.active = f.comp ?? null;
});

feature('rigidgroup', () => {
  // Joints read the groups of the whole timeline from the context.
});

/** Moves the second component of a joint or constraint with its rigid group, their joint origins included. */
export function placeComponent(
  { id, comp1, comp2 }: { id: string; comp1?: string | null; comp2?: string },
  m: Mat4,
  bodies: BodyRecord[],
  { rigid, points }: RegenContext,
): void {
  if (isIdentity(m) || !comp2) return;
  const moving = movingWith(comp1, comp2, rigid);
  const noted = (placed: Placement[] = []) => [...placed, { by: id, m }];
  for (const body of bodies) {
    if (!body.comp || !moving.has(body.comp)) continue;
    body.shape = moved(body.shape, m);
    body.placed = noted(body.placed);
  }
  for (const [key, point] of Object.entries(points)) {
    if (!point.comp || !moving.has(point.comp)) continue;
    const [n, ex, ey] = [point.n, point.ex, point.ey].map(d => d && m4Dir(m, d));
    points[key] = { ...point, p: m4Pt(m, point.p), n, ex, ey, placed: noted(point.placed) };
  }
}
