// Two sides that lean alike, as the walls of a groove: with another angle between them both turn, and stay level. So they
// do where only one of them has an angle, to the floor or to the rim, and where both have one that changes.
import type { LineEntity, SketchConstraint } from '../../types';
import { COST, type Wish } from './costs';
import type { Outline } from './outline';
import { inLevel, keepsHeading } from './unchanged';

/** What was drawn by hand is off by a little. */
const isSame = (x: number, y: number) => Math.abs(x - y) < 0.02;

/** Empty where they do not mirror each other from left to right, or upwards. `ties`: those that do not change. */
export function leanAlike(
  outlines: Outline[],
  dim: SketchConstraint,
  ties: SketchConstraint[],
  axis: number,
): Wish[] {
  const walls = wallsOf(outlines, dim, ties, axis);
  if (!walls.length) return [];
  const [[p, q], [u, v]] = walls.map(e => endsOf(e, axis));
  const same: SketchConstraint[] = [
    { id: '', t: 'equal', refs: walls.map(({ id }) => ({ e: id })) },
    { id: '', t: inLevel(1 - axis), refs: [p.ref, u.ref] },
    { id: '', t: inLevel(1 - axis), refs: [q.ref, v.ref] },
  ];
  const depth = { refs: [p.ref, q.ref], v: q.across - p.across };
  const ends = outlines
    .find(({ lines }) => lines.includes(walls[0]))!
    .lines.flatMap(e => endsOf(e, axis))
    .sort((one, other) => one.along - other.along);
  const [from, to] = [ends[0], ends[ends.length - 1]];
  const width = { refs: [from.ref, to.ref], v: to.along - from.along };
  return [
    ...same.map(con => ({ con, cost: COST.pivot })),
    { con: { id: '', t: 'dist', mode: axis ? 'v' : 'h', ...width }, cost: COST.turned },
    { con: { id: '', t: 'dist', mode: axis ? 'h' : 'v', ...depth }, cost: COST.turned },
  ];
}

/** While no angle changes, the one that has none keeps its direction as the other does. */
export const keepLeaning = (outlines: Outline[], ties: SketchConstraint[]): Wish[] => {
  const angles = ties.filter(c => c.t === 'angle' && !c.off && leaningIn(outlines, c).length === 1);
  const walls = angles.flatMap(dim => [0, 1].flatMap(axis => wallsOf(outlines, dim, ties, axis)));
  return [...new Set(walls)].map(e => ({ con: keepsHeading(e), cost: COST.square }));
};

/** Both that the angle lies between, or the one that leans and the next of its like, which has no angle of its own. */
function wallsOf(
  outlines: Outline[],
  dim: SketchConstraint,
  ties: SketchConstraint[],
  axis: number,
): LineEntity[] {
  const [wall, other] = leaningIn(outlines, dim);
  if (!wall) return [];
  if (other) return mirrors(wall, other, axis) ? [wall, other] : [];
  const lines = outlines.find(one => one.lines.includes(wall))!.lines;
  const away = ({ a, b }: LineEntity) => Math.abs(a[axis] + b[axis] - wall.a[axis] - wall.b[axis]);
  const [next] = lines.filter(e => mirrors(wall, e, axis)).sort((p, q) => away(p) - away(q));
  const isSized = ties.some(c => c !== dim && c.t === 'angle' && c.refs.some(({ e }) => e === next?.id));
  return next && !isSized ? [wall, next] : [];
}

/** Those of both lines that are neither level nor upright. */
export const leaningIn = (outlines: Outline[], { refs }: SketchConstraint): LineEntity[] =>
  outlines
    .flatMap(({ lines }) => lines)
    .filter(({ id, a, b }) => refs.some(({ e }) => e === id) && a.every((v, k) => !isSame(v, b[k])));

function mirrors(first: LineEntity, second: LineEntity, axis: number): boolean {
  const [[p, q], [u, v]] = [first, second].map(e => endsOf(e, axis));
  if (!isSame(p.across, u.across) || !isSame(q.across, v.across)) return false;
  return !isSame(p.across, q.across) && isSame(q.along - p.along, u.along - v.along);
}

const endsOf = (e: LineEntity, axis: number) =>
  (['a', 'b'] as const)
    .map(k => ({ ref: { e: e.id, k }, along: e[k][axis], across: e[k][1 - axis] }))
    .sort((p, q) => p.across - q.across);
