// The parts of an assembly. Bodies made while one is active belong to it.
import { isIdentity, type Mat4, m4Dir, m4I, m4Inverse, m4Mul, m4Pt } from '../../../../base/vec';
import { movingWith } from '../../../motion/joints';
import { evaluation } from '../../evaluation';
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

export const bodiesIn = (bodies: readonly BodyRecord[], comp?: string | null): BodyRecord[] =>
  bodies.filter(body => (body.comp ?? null) === (comp ?? null));

interface Pair {
  id: string;
  comp1?: string | null;
  comp2: string;
}

/** What the second component is held to. A script names the second one alone. */
export const fixedBodies = (
  bodies: readonly BodyRecord[],
  { comp1, comp2 }: Pair,
  { rigid }: RegenContext,
) => {
  const moving = movingWith(comp1, comp2, rigid);
  return comp1 ? bodiesIn(bodies, comp1) : bodies.filter(body => !body.comp || !moving.has(body.comp));
};

/** Where joints and constraints have put a component so far. */
const placeOf = (bodies: readonly BodyRecord[], comp: string): Mat4 =>
  (bodiesIn(bodies, comp)[0]?.placed ?? []).reduce((done, { m }) => m4Mul(m, done), m4I());

/**
 * When the first component was moved since the two were joined, the second comes along, so that it is turned
 * with it as well.
 */
export function goAlong(f: Pair & { comp1: string }, bodies: BodyRecord[], ctx: RegenContext): Mat4 {
  const current = evaluation.CUR;
  if (!current) return m4I();
  const key = `along@${f.comp1}|${f.comp2}`;
  const [one, two] = [placeOf(bodies, f.comp1), placeOf(bodies, f.comp2)];
  const noted = current.f.refs?.[key];
  const lay = noted?.m ?? m4Mul(m4Inverse(one), two);
  current.refs[key] = noted ?? { k: 'f', n: [0, 0, 0], d: [0, 0, 0], t: '', m: lay };
  const lead = m4Mul(m4Mul(one, lay), m4Inverse(two));
  placeComponent(f, lead, bodies, ctx);
  return lead;
}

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
