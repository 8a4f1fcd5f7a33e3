// Two sides that lean alike, as the walls of a groove: with another angle between them both turn, and stay level.
import type { LineEntity, SketchConstraint, SketchEntity } from '../../types';
import { inLevel } from './unchanged';

/** What was drawn by hand is off by a little. */
const isSame = (x: number, y: number) => Math.abs(x - y) < 0.02;

/** Empty where they do not mirror each other from left to right, or upwards. */
export function leanAlike(
  ents: SketchEntity[],
  { refs }: SketchConstraint,
  axis: number,
): SketchConstraint[] {
  const [first, second] = refs.map(({ e }) => ents.find(({ id }) => id === e));
  if (first?.t !== 'line' || second?.t !== 'line') return [];
  const [[p, q], [u, v]] = [first, second].map(e => endsOf(e, axis));
  if (!isSame(p.across, u.across) || !isSame(q.across, v.across)) return [];
  if (isSame(p.across, q.across) || !isSame(q.along - p.along, u.along - v.along)) return [];
  return [
    { id: '', t: 'equal', refs },
    { id: '', t: inLevel(1 - axis), refs: [p.ref, u.ref] },
    { id: '', t: inLevel(1 - axis), refs: [q.ref, v.ref] },
  ];
}

const endsOf = (e: LineEntity, axis: number) =>
  (['a', 'b'] as const)
    .map(k => ({ ref: { e: e.id, k }, along: e[k][axis], across: e[k][1 - axis] }))
    .sort((p, q) => p.across - q.across);
