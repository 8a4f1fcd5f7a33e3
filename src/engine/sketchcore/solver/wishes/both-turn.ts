// Two sides that lean alike, as the walls of a groove: with another angle between them both turn, and stay level. So they
// do where only one of them has an angle, to the floor or to the rim.
import type { LineEntity, SketchConstraint, SketchEntity } from '../../types';
import { COST, type Wish } from './costs';
import { outlinesOf } from './outline';
import { inLevel } from './unchanged';

/** What was drawn by hand is off by a little. */
const isSame = (x: number, y: number) => Math.abs(x - y) < 0.02;

/** Empty where they do not mirror each other from left to right, or upwards. */
export function leanAlike(
  ents: SketchEntity[],
  dim: SketchConstraint,
  ties: SketchConstraint[],
  axis: number,
): Wish[] {
  const [first, second] = wallsOf(ents, dim, ties, axis);
  if (!first || !second || !mirrors(first, second, axis)) return [];
  const [[p, q], [u, v]] = [first, second].map(e => endsOf(e, axis));
  const same: SketchConstraint[] = [
    { id: '', t: 'equal', refs: [{ e: first.id }, { e: second.id }] },
    { id: '', t: inLevel(1 - axis), refs: [p.ref, u.ref] },
    { id: '', t: inLevel(1 - axis), refs: [q.ref, v.ref] },
  ];
  const depth = { refs: [p.ref, q.ref], v: q.across - p.across };
  return [
    ...same.map(con => ({ con, cost: COST.pivot })),
    { con: { id: '', t: 'dist', mode: axis ? 'h' : 'v', ...depth }, cost: COST.depth },
  ];
}

/** Both that the angle lies between, or the one that leans and the next of its like, which has no angle of its own. */
function wallsOf(
  ents: SketchEntity[],
  dim: SketchConstraint,
  ties: SketchConstraint[],
  axis: number,
): (LineEntity | undefined)[] {
  const wall = leansAlone(ents, dim);
  if (!wall)
    return dim.refs.map(({ e }) => ents.find((one): one is LineEntity => one.id === e && one.t === 'line'));
  const lines = outlinesOf(ents).find(one => one.lines.includes(wall))?.lines ?? [];
  const away = ({ a, b }: LineEntity) => Math.abs(a[axis] + b[axis] - wall.a[axis] - wall.b[axis]);
  const [next] = lines.filter(e => mirrors(wall, e, axis)).sort((p, q) => away(p) - away(q));
  const isSized = ties.some(c => c !== dim && c.t === 'angle' && c.refs.some(({ e }) => e === next?.id));
  return isSized ? [] : [wall, next];
}

/** The one of both lines that is neither level nor upright. */
export function leansAlone(ents: SketchEntity[], { refs }: SketchConstraint): LineEntity | undefined {
  const leaning = ents.filter(
    (e): e is LineEntity =>
      e.t === 'line' && refs.some(ref => ref.e === e.id) && e.a.every((v, k) => !isSame(v, e.b[k])),
  );
  return leaning.length === 1 ? leaning[0] : undefined;
}

function mirrors(first: LineEntity, second: LineEntity, axis: number): boolean {
  const [[p, q], [u, v]] = [first, second].map(e => endsOf(e, axis));
  if (!isSame(p.across, u.across) || !isSame(q.across, v.across)) return false;
  return !isSame(p.across, q.across) && isSame(q.along - p.along, u.along - v.along);
}

const endsOf = (e: LineEntity, axis: number) =>
  (['a', 'b'] as const)
    .map(k => ({ ref: { e: e.id, k }, along: e[k][axis], across: e[k][1 - axis] }))
    .sort((p, q) => p.across - q.across);
