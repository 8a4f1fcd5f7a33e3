// The faces and edges of a solid that is to get a wall, with points along each edge, and where they lie on its faces.
import { inSteps } from '../../../../../base/numbers';
import { dist, dot, norm, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { edgesOf, facesByEdge, facesOf, isFlatFace, partsOf, planeOfFace, pointsOnEdge } from '../../shape';
import { attempt, type Keep, KernelFailure } from '../../runtime';
import { type Foot, type Level, type Sheet, sheetOf } from './parallel';
import { endSlopes } from '../../build';
import { trimmedAt } from './trimmed-sheet';

/** How an edge lies at the border of a face, in the face's own parameters. */
export interface Border {
  across: 'u' | 'v';
  atEnd: boolean;
  /** For each point of the edge the parameter along the border. */
  along: number[];
}

export interface Model {
  /** Even shares of the way along each edge. */
  along: number[];
  solid: KernelShape;
  kept: KernelShape[];
  open: readonly KernelShape[];
  points: Map<KernelShape, Vec3[]>;
  sheets: Map<KernelShape, Sheet>;
  borders: Map<KernelShape, Map<KernelShape, Border[]>>;
}

/** With `trims`, a free-form face may also end at a ring within its surface. */
export function modelOf(
  keep: Keep,
  solid: KernelShape,
  open: readonly KernelShape[],
  steps: number,
  trims = false,
): Model {
  const along = inSteps(steps);
  const kept = facesOf(solid).filter(face => !open.includes(face));
  const points = new Map(edgesOf(solid).map(edge => [edge, pointsOnEdge(edge, along)]));
  const sheetUnder = (face: KernelShape) => {
    const sheet = sheetOf(keep, face);
    return trims ? trimmed(sheet, edgesOf(face), points) : sheet;
  };
  const sheets = new Map(kept.filter(face => !isFlatFace(face)).map(face => [face, sheetUnder(face)]));
  const borders = new Map(
    [...sheets].map(([face, sheet]) => [
      face,
      new Map(edgesOf(face).map(edge => [edge, bordersOf(sheet, points.get(edge)!)])),
    ]),
  );
  return { along, solid, kept, open, points, sheets, borders };
}

/** The surface as far as the edges at which the face ends, of a tube or a side of one. */
function trimmed(
  sheet: Sheet,
  edges: readonly KernelShape[],
  points: ReadonlyMap<KernelShape, Vec3[]>,
): Sheet {
  const isWithin = (now: Sheet) => (edge: KernelShape) => !bordersAlong(now, points.get(edge)!).length;
  const between = ([a, b]: readonly KernelShape[]) =>
    [a, b].filter(isWithin(sheet)).reduce((now, edge) => trimmedAt(now, edge, edge === a ? b : a), sheet);
  const rings = edges.filter(edge => isRing(points.get(edge)!));
  if (rings.length === 2) return between(rings);
  if (edges.length !== 4 || rings.length || !edges.some(isWithin(sheet))) return sheet;
  const corners = partsOf(edges[0], 'vertex');
  const across = edges.findIndex((edge, i) => i && !partsOf(edge, 'vertex').some(corner => corners.includes(corner))); // biome-ignore format: one search
  const pairs = [[edges[0], edges[across]], edges.filter((_, i) => i && i !== across)];
  const ways = across < 0 ? [] : pairs.map(pair => attempt(() => between(pair)));
  return ways.find(way => way && !edges.some(isWithin(way))) ?? sheet;
}

/** A line at which a face closes is two of its borders. */
function bordersOf(sheet: Sheet, points: Vec3[]): Border[] {
  const found = bordersAlong(sheet, points);
  if (!found.length) throw new KernelFailure('the face ends within its surface');
  return found;
}

const bordersAlong = (sheet: Sheet, points: Vec3[]): Border[] =>
  (['u', 'v'] as const).flatMap(across =>
    [false, true].flatMap(atEnd => {
      const along = alongBorder(sheet, across, atEnd, points);
      return along ? [{ across, atEnd, along }] : [];
    }),
  );

function alongBorder(
  { range, on }: Sheet,
  across: 'u' | 'v',
  atEnd: boolean,
  points: Vec3[],
): number[] | undefined {
  const fixed = range[across][Number(atEnd)];
  const [from, to] = range[across === 'u' ? 'v' : 'u'];
  const at = (t: number) => (across === 'u' ? on(fixed, t) : on(t, fixed));
  const last = points.length - 1;
  // A ring begins and ends at one point.
  const [start, end] = [0.02, 0.98].map(t => at(from + (to - from) * t).p);
  const isBack = dist(start, points[1]) > dist(end, points[1]);
  const near = (p: Vec3, i: number): number | undefined => {
    if (i === 0 || i === last) {
      const t = (i === 0) === isBack ? to : from;
      return dist(at(t).p, p) < 1e-3 ? t : undefined;
    }
    let t = from + ((to - from) * (isBack ? last - i : i)) / last;
    for (let round = 0; round < 8; round++) {
      const { p: q, du, dv } = at(t);
      const way = across === 'u' ? dv : du;
      const step = dot(sub(p, q), way) / (dot(way, way) || 1);
      t = Math.min(to, Math.max(from, t + step));
      if (Math.abs(step) < 1e-10 * (to - from)) break;
    }
    return dist(at(t).p, p) < 1e-3 ? t : undefined;
  };
  // Most borders are told from each other by a few points.
  if ([0, last, 5, 11].some(i => near(points[i], i) === undefined)) return undefined;
  const along = points.map(near);
  return along.includes(undefined) ? undefined : (along as number[]);
}

export function facesByCorner(solid: KernelShape): Map<KernelShape, Set<KernelShape>> {
  const around = new Map<KernelShape, Set<KernelShape>>();
  for (const [edge, faces] of facesByEdge(solid))
    for (const corner of partsOf(edge, 'vertex')) {
      if (!around.has(corner)) around.set(corner, new Set());
      for (const face of faces) around.get(corner)!.add(face);
    }
  return around;
}

export const levelOf = ({ open }: Model, face: KernelShape, depth: number): Level => {
  const { o, n } = planeOfFace(face);
  return { n, at: dot(o, n) - (open.includes(face) ? 0 : depth) };
};

/** The places on a bent face where a point of one of its edges lies: two at the line where the face closes. */
export function feetOf(
  { sheets, borders }: Model,
  face: KernelShape,
  edge: KernelShape,
  i: number,
  depth: number,
): Foot[] {
  const sheet = sheets.get(face)!;
  return borders
    .get(face)!
    .get(edge)!
    .map(({ across, atEnd, along }) => {
      const fixed = sheet.range[across][Number(atEnd)];
      return across === 'u'
        ? { sheet, u: fixed, v: along[i], depth }
        : { sheet, u: along[i], v: fixed, depth };
    });
}

export function wayAt(points: Vec3[], i: number): Vec3 {
  const end = points.length - 1;
  if (isRing(points)) return norm(sub(points[(i + 1) % end], points[(i - 1 + end) % end]));
  // The chord beside an end leans away from the line: by more than there is room behind a small round.
  if (i === 0 || i === end) return norm(endSlopes(points, false)[i ? 1 : 0]);
  return norm(sub(points[i + 1], points[i - 1]));
}

export const isRing = (points: readonly Vec3[]): boolean => dist(points[0], points.at(-1)!) < 1e-6;

export const endAt = (points: readonly Vec3[], p: Vec3): number =>
  dist(points[0], p) < dist(points.at(-1)!, p) ? 0 : points.length - 1;

// ---------- behind the old edges

export interface MovedEdge {
  points: Vec3[];
  /** Where each point stands on the faces beside the edge. */
  feet: Map<KernelShape, Foot[]>[];
}
