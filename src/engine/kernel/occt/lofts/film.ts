// The least surface within a closed line in space, as a soap film spans it. Laid flat, it keeps parts of the line apart that
// lie above each other in any plane.
import { clamp, inSteps } from '../../../../base/numbers';
import { inPoly } from '../../../../base/polygon';
import { add, cross, dist, dot, len, scale, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { gaussSolve } from '../../../sketchcore/solver';
import { crossInto } from '../../../meshops';
import type { KernelShape } from '../../types';
import { foldsOver, piecesOf, type Side } from './four-sides';
import { faceThroughNet } from '../build';
import { KernelFailure } from '../runtime';

export interface Film {
  area: number;
  /** A smooth face near it and a little beyond, of so many pieces along its length. Some lines have none. */
  face: (pieces: number) => KernelShape;
}

export function filmWithin(sides: readonly Side[]): Film {
  const line = pointsAround(sides);
  const { area, triangles } = leastTriangles(line);
  const flat = laidFlat(line, triangles);
  return {
    area,
    face: pieces => faceThroughNet(netNear(line, flat, pieces), { rows: false, columns: false }),
  };
}

const POINTS = 96;

/** At about even distances, with one at each corner. */
function pointsAround(sides: readonly Side[]): Vec3[] {
  const lengths = sides.map(side => {
    const points = side(inSteps(16));
    return points.slice(1).reduce((sum, p, i) => sum + dist(p, points[i]), 0);
  });
  const whole = lengths.reduce((a, b) => a + b);
  return sides.flatMap((side, i) =>
    side(inSteps(Math.max(3, Math.round((POINTS * lengths[i]) / whole)))).slice(1),
  );
}

/** Its points by their places in the line. The side from the first to the last is that of an earlier triangle. */
type Triangle = [first: number, middle: number, last: number];

/** Of all triangles between points of the line, those that fill it with the least area. */
function leastTriangles(line: readonly Vec3[]): { area: number; triangles: Triangle[] } {
  const places = Float64Array.from(line.flat());
  const normal = new Float64Array(3);
  const areas = line.map(() => new Float64Array(line.length));
  const middles = line.map(() => new Uint16Array(line.length));
  for (let reach = 2; reach < line.length; reach++)
    for (let i = 0, k = reach; k < line.length; i++, k++) {
      areas[i][k] = Number.POSITIVE_INFINITY;
      for (let m = i + 1; m < k; m++) {
        const area = areas[i][m] + areas[m][k] + crossInto(normal, places, i, m, k) / 2;
        if (area < areas[i][k]) [areas[i][k], middles[i][k]] = [area, m];
      }
    }
  const between = (i: number, k: number): Triangle[] => {
    const m = middles[i][k];
    return k - i < 2 ? [] : [[i, m, k], ...between(i, m), ...between(m, k)];
  };
  const last = line.length - 1;
  return { area: areas[0][last], triangles: between(0, last) };
}

/** Each triangle is turned about its side to the one before, until it lies beside that. */
function laidFlat(line: readonly Vec3[], triangles: readonly Triangle[]): Vec2[] {
  const last = line.length - 1;
  const flat: Vec2[] = [[0, 0]];
  flat[last] = [dist(line[0], line[last]), 0];
  for (const [i, m, k] of triangles) {
    const [side, way] = [sub(line[k], line[i]), sub(line[m], line[i])];
    const square = dot(side, side) || 1;
    const [along, aside] = [dot(side, way) / square, len(cross(side, way)) / square];
    const [x, y] = [flat[k][0] - flat[i][0], flat[k][1] - flat[i][1]];
    flat[m] = [flat[i][0] + along * x + aside * y, flat[i][1] + along * y - aside * x];
  }
  return flat;
}

/** A sum of some points of a net, and what it is to be. */
interface Wish {
  parts: [point: number, weight: number][];
  value: Vec3;
}

/** Where a net lies in the plane: its lower corner, how far its points are apart, and how many there are. */
interface Grid {
  low: number[];
  step: number;
  width: number;
  height: number;
}

/** Pieces of the net beyond the film. */
const ROOM = 1;
/** How much a bend of the net counts beside a point of the line that is missed by as much. */
const STIFF = 0.03;
/** Pieces by which it may miss the line. */
const MISSED = 0.12;

/** Rows of points in space that pass near the line where it lies in the plane, and bend little elsewhere. */
function netNear(line: readonly Vec3[], flat: readonly Vec2[], pieces: number): Vec3[][] {
  const grid = gridOver(flat, pieces);
  const { width, height, step } = grid;
  const onLine = flat.map((place, i): Wish => ({ parts: partsAt(grid, place), value: line[i] }));
  const points = leastSquares([...onLine, ...bendsOf(width, height)], width * height);
  const net = Array.from({ length: height }, (_, row) => points.slice(row * width, (row + 1) * width));
  const missed = onLine.map(({ parts, value }) =>
    dist(value, parts.map(([i, weight]) => scale(points[i], weight)).reduce(add)),
  );
  // On a folded face the kernel looks for the line for ever, or crashes.
  if (Math.max(...missed) > MISSED * step || foldsOver(piecesOf(net), isInFilm(grid, flat)))
    throw new KernelFailure('no smooth face passes near the film');
  return net;
}

function gridOver(flat: readonly Vec2[], pieces: number): Grid {
  const low = [0, 1].map(c => Math.min(...flat.map(p => p[c])));
  const size = [0, 1].map(c => Math.max(...flat.map(p => p[c])) - low[c]);
  const step = Math.max(...size) / pieces;
  const [width, height] = size.map(length => Math.max(1, Math.ceil(length / step)) + 2 * ROOM + 1);
  return { low: low.map(v => v - ROOM * step), step, width, height };
}

/** The sixteen points around a place, with what each adds to the surface there. */
function partsAt({ low, step, width, height }: Grid, place: Vec2): Wish['parts'] {
  const [x, y] = place.map((value, c) => (value - low[c]) / step);
  const [column, row] = [clamp(Math.floor(x), 1, width - 3), clamp(Math.floor(y), 1, height - 3)];
  const [across, along] = [sharesAt(x - column), sharesAt(y - row)];
  const first = (row - 1) * width + column - 1;
  return along.flatMap((v, j) => across.map((u, k): [number, number] => [first + j * width + k, u * v]));
}

const isInFilm =
  ({ low, step }: Grid, flat: readonly Vec2[]) =>
  (column: number, row: number): boolean => {
    const [x, y] = [low[0] + (column + 0.5) * step, low[1] + (row + 0.5) * step];
    return inPoly([x, y], flat) || flat.some(p => Math.hypot(p[0] - x, p[1] - y) < step);
  };

/** What four points in a row add to the place `t` of the way from the second to the third (Catmull-Rom). */
const sharesAt = (t: number): number[] => [
  (t * (2 * t - 1 - t * t)) / 2,
  (2 + t * t * (3 * t - 5)) / 2,
  (t * (1 + t * (4 - 3 * t))) / 2,
  (t * t * (t - 1)) / 2,
];

/** The second differences along the rows, along the columns and across both, each of which is to be nothing. */
function bendsOf(width: number, height: number): Wish[] {
  const twist = Math.SQRT2 * STIFF;
  return Array.from({ length: width * height }, (_, i): Wish['parts'][] => {
    const [column, row] = [i % width, Math.floor(i / width)];
    const alongRow: Wish['parts'] = [[i, STIFF], [i - 1, -2 * STIFF], [i - 2, STIFF]]; // biome-ignore format: a row
    const alongColumn: Wish['parts'] = [[i, STIFF], [i - width, -2 * STIFF], [i - 2 * width, STIFF]]; // biome-ignore format: a row
    const across: Wish['parts'] = [[i, twist], [i - 1, -twist], [i - width, -twist], [i - width - 1, twist]]; // biome-ignore format: a row
    return [
      ...(column > 1 ? [alongRow] : []),
      ...(row > 1 ? [alongColumn] : []),
      ...(column && row ? [across] : []),
    ];
  })
    .flat()
    .map(parts => ({ parts, value: [0, 0, 0] }));
}

function leastSquares(wishes: readonly Wish[], count: number): Vec3[] {
  const square = Array.from({ length: count }, () => new Array<number>(count).fill(0));
  const right = Array.from({ length: count }, (): Vec3 => [0, 0, 0]);
  for (const { parts, value } of wishes)
    for (const [i, weight] of parts) {
      for (const [k, other] of parts) square[i][k] += weight * other;
      right[i] = add(right[i], scale(value, weight));
    }
  const [x, y, z] = [0, 1, 2].map(c =>
    gaussSolve(
      square.map(row => row.slice()),
      right.map(sum => sum[c]),
    ),
  );
  return x.map((_, i) => [x[i], y[i], z[i]]);
}
