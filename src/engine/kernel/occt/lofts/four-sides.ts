// A face between four sides that leads straight across from each to the one opposite: on a cylinder, a cone or a twisted
// wall it is that wall itself.
import { inSteps } from '../../../../base/numbers';
import { add, cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { edgesOf, pointsOnEdge } from '../shape';
import { faceThroughNet, missedBetween } from '../build';

export interface FourSided {
  area: number;
  face: () => KernelShape;
}

const PIECES = [8, 16, 32, 64];
const EXACT = 1e-5; // millimetres
/** The sine of the flattest corner. */
const FLATTEST = 0.3;

/** Points at shares of the way along it. */
export type Side = (ts: readonly number[]) => Vec3[];

/** Nothing where there are no four corners, the sides bend too much, or what leads across them folds over. */
export function acrossFourSides(sides: readonly Side[]): FourSided | undefined {
  if (sides.length !== 4 || !sides.every((side, i) => isCorner(side, sides[(i + 1) % 4]))) return undefined;
  const [bottom, right, top, left] = sides;
  const pairs = [[bottom, top], [left, right]]; // biome-ignore format: pairs
  // With half of the points they are 16 times as far off.
  const [columns, rows] = pairs.map(pair => PIECES.find(n => pair.every(side => missedBetween(side(inSteps(n)), false) < 16 * EXACT))); // biome-ignore format: one line
  if (!columns || !rows) return undefined;
  const [us, vs] = [inSteps(columns), inSteps(rows)];
  const [low, high] = [bottom(us), top(us.map(u => 1 - u))];
  const [near, far] = [left(vs.map(v => 1 - v)), right(vs)];
  const between = (a: Vec3, b: Vec3, t: number) => add(scale(a, 1 - t), scale(b, t));
  const net = vs.map((v, j) =>
    us.map((u, i) => {
      const corners = between(between(low[0], low[columns], u), between(high[0], high[columns], u), v);
      return sub(add(between(low[i], high[i], v), between(near[j], far[j], u)), corners);
    }),
  );
  const pieces = piecesOf(net);
  if (foldsOver(pieces)) return undefined;
  return {
    area: pieces.flat().reduce((sum, n) => sum + len(n), 0),
    face: () => faceThroughNet(net, { rows: false, columns: false }),
  };
}

/** The edges of a closed wire as they follow each other around. */
export function sidesOf(wire: KernelShape): Side[] {
  const left = [...edgesOf(wire)];
  const sides: Side[] = [];
  let [at] = pointsOnEdge(left[0], [0]);
  while (left.length) {
    const ends = left.flatMap((edge, i) => pointsOnEdge(edge, [0, 1]).map((p, end) => ({ i, end, off: dist(p, at) }))); // biome-ignore format: one line
    const { i, end } = ends.reduce((a, b) => (b.off < a.off ? b : a));
    const [edge] = left.splice(i, 1);
    const side: Side = ts => pointsOnEdge(edge, end ? ts.map(t => 1 - t) : ts);
    [at] = side([1]);
    sides.push(side);
  }
  return sides;
}

function isCorner(side: Side, next: Side): boolean {
  const [before, end] = side([0.99, 1]);
  const [start, after] = next([0, 0.01]);
  return len(cross(norm(sub(end, before)), norm(sub(after, start)))) > FLATTEST;
}

/** The normals of a net's pieces, each as long as its piece is large. */
export const piecesOf = (net: readonly Vec3[][]): Vec3[][] =>
  net
    .slice(1)
    .map((row, j) =>
      row.slice(1).map((p, i) => scale(cross(sub(p, net[j][i]), sub(net[j][i + 1], row[i])), 1 / 2)),
    );

/** Whether two pieces beside each other look opposite ways. */
export const foldsOver = (
  pieces: readonly Vec3[][],
  counts = (_column: number, _row: number) => true,
): boolean =>
  pieces.some((row, j) =>
    row.some((n, i) => {
      const before = [i && row[i - 1], j && pieces[j - 1][i]];
      return counts(i, j) && before.some(other => other && dot(n, other) < 0);
    }),
  );
