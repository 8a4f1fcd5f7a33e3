// The parts of an assembly. Bodies made while one is active belong to it.
import { isIdentity, type Mat4, m4Dir, m4I, m4Inverse, m4Mul, m4Pt } from '../../../../base/vec';
import { movingWith } from '../../../motion/joints';
import { carry } from '../../bodies';
import { evaluation } from '../../evaluation';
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
  carries?: boolean;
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

/**
 * What was joined to the second component before comes along, unless that is held to the first one, or to the
 * ground, as well. In older designs it stays behind.
 */
function carried(f: Pair, { rigid, features, axes }: RegenContext): Set<string> {
  const moving = movingWith(f.comp1, f.comp2, rigid);
  if (!f.carries) return moving;
  const at = features.findIndex(({ id }) => id === f.id);
  const before = at < 0 ? features : features.slice(0, at);
  const pairs = before
    .filter(({ type, suppressed }) => !suppressed && (type === 'joint' || type === 'constraint'))
    .map(({ id, comp1, comp2 }) => [comp1 ?? axes[id]?.comp1 ?? null, comp2]);
  const all = new Set<string | null>(moving);
  for (const comp of all)
    for (const pair of pairs) if (pair.includes(comp)) for (const other of pair) all.add(other);
  return all.has(null) || all.has(f.comp1 ?? null) ? moving : (all as Set<string>);
}

/** Moves the second component of a joint or constraint with its rigid group, their joint origins included. */
export function placeComponent(f: Pair, m: Mat4, bodies: BodyRecord[], ctx: RegenContext): void {
  if (isIdentity(m) || !f.comp2) return;
  const { points } = ctx;
  const moving = carried(f, ctx);
  const noted = (placed: Placement[] = []) => [...placed, { by: f.id, m }];
  for (const body of bodies) {
    if (!body.comp || !moving.has(body.comp)) continue;
    carry(body, m);
    body.placed = noted(body.placed);
  }
  for (const [key, point] of Object.entries(points)) {
    if (!point.comp || !moving.has(point.comp)) continue;
    const [n, ex, ey] = [point.n, point.ex, point.ey].map(d => d && m4Dir(m, d));
    points[key] = { ...point, p: m4Pt(m, point.p), n, ex, ey, placed: noted(point.placed) };
  }
}
