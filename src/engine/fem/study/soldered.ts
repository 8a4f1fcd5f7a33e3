// Chips and transistors stand on legs that are not modelled, but through which most of their heat goes.
import { dot, type Vec3 } from '../../../base/vec';
import { flatsOf } from '../mesh/axes';
import type { StudyInput } from './prepare';

type Body = StudyInput['bodies'][number];

/** In mm. Nearer to its board a part lies on it, and further away it was taken off. */
const [SHORTEST_LEGS, LONGEST_LEGS] = [1e-3, 2];

const pointsOf = ({ pos }: Body): Vec3[] =>
  Array.from({ length: pos.length / 3 }, (_, n) => [pos[3 * n], pos[3 * n + 1], pos[3 * n + 2]]);

const spanAlong = (way: Vec3, points: Vec3[]): [number, number] =>
  points.reduce(
    ([low, high], p) => [Math.min(low, dot(p, way)), Math.max(high, dot(p, way))],
    [Infinity, -Infinity],
  );

/** The half that faces the board reaches down to it, in place of the legs. */
function reaching(part: Body, board: Body): Body {
  const way = flatsOf([board])[0]?.way;
  if (!way) return part;
  const points = pointsOf(part);
  const [[bottom, top], [low, high]] = [spanAlong(way, pointsOf(board)), spanAlong(way, points)];
  const isAbove = low + high > bottom + top;
  const gap = isAbove ? low - top : bottom - high;
  if (!(gap > SHORTEST_LEGS && gap < LONGEST_LEGS)) return part;
  const [middle, seat] = [(low + high) / 2, isAbove ? top : bottom];
  const pos = points.flatMap(p => {
    const at = dot(p, way);
    const down = at < middle === isAbove ? seat - at : 0;
    return p.map((value, q) => value + down * way[q]);
  });
  return { ...part, pos: new Float64Array(pos) };
}

/** A board and what it carries have keys that differ in their last name alone. */
export function soldered(bodies: Body[]): Body[] {
  const boards = new Map(bodies.filter(({ key }) => key.endsWith(':board')).map(board => [board.key, board]));
  return bodies.map(part => {
    const board = boards.get(part.key.replace(/[^:]*$/, 'board'));
    return board && board !== part ? reaching(part, board) : part;
  });
}
