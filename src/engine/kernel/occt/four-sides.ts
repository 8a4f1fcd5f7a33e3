// A face between four sides that leads straight across from each to the one opposite: on a cylinder, a cone or a twisted
// wall it is that wall itself.
import { inSteps } from '../../../base/numbers';
import { add, cross, dist, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { SAME_IN_SOLIDS } from '../../../base/same-point';
import type { KernelShape } from '../types';
import { pointsOnEdge } from './edges';
import { faceThroughNet, missedBetween } from './offsets/spline-net';
import { edgesOf } from './topology';

export interface FourSided {
  area: number;
  face: () => KernelShape;
}

const PIECES = [8, 16, 32, 64];
const EXACT = 1e-5; // millimetres
/** The sine of the flattest corner. */
const FLATTEST = 0.3;

type Side = (ts: readonly number[]) => Vec3[];

/** Nothing where a closed wire has no four corners, or its sides bend too much. */
export function acrossFourSides(wire: KernelShape): FourSided | undefined {
  const sides = inTurn(edgesOf(wire));
  if (sides?.length !== 4 || !sides.every((side, i) => isCorner(side, sides[(i + 1) % 4]))) return undefined;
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
  return { area: areaOf(net), face: () => faceThroughNet(net, { rows: false, columns: false }) };
}

/** The edges as they follow each other around. */
function inTurn(edges: readonly KernelShape[]): Side[] | undefined {
  const left = [...edges];
  const sides: Side[] = [];
  let [at] = pointsOnEdge(left[0], [0]);
  while (left.length) {
    const isHere = (edge: KernelShape, t: number) => dist(pointsOnEdge(edge, [t])[0], at) < SAME_IN_SOLIDS;
    const i = left.findIndex(edge => isHere(edge, 0) || isHere(edge, 1));
    if (i < 0) return undefined;
    const [edge] = left.splice(i, 1);
    const isForward = isHere(edge, 0);
    const side: Side = ts => pointsOnEdge(edge, isForward ? ts : ts.map(t => 1 - t));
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

const areaOf = (net: readonly Vec3[][]): number =>
  net.slice(1).reduce(
    (sum, row, j) =>
      sum + row.slice(1).reduce((part, p, i) => part + len(cross(sub(p, net[j][i]), sub(net[j][i + 1], row[i]))) / 2, 0), // biome-ignore format: one line
    0,
  );
