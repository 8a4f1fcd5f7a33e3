// The shape of an area as a pick keeps it: its outlines, curve by curve.
import { type Box2, boxOf } from '../../../base/box2';
import { inPoly, polyArea } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { mid, polar, TAU } from '../../../base/vec2';
import type { AreaPart, AreaShape, SketchRegion } from '../../sketchcore/types';
import { mergeFaces } from '../areas/merge';
import type { Arrangement } from '../areas/types';
import { rounded } from './brief-shapes';
import { type Named, wordOf } from './names';

/** Of an area with more curves around it, the shape is not kept. */
const MOST = 60;

/** The outlines of some areas as one, curve by curve. */
export function shapeOf(all: Named, indices: number[]): AreaShape | undefined {
  const { arr } = all;
  const loops = mergeFaces(arr, indices).flatMap(({ outer, holes }) => [outer, ...holes]);
  if (loops.flatMap(({ halfEdges }) => halfEdges!).length > MOST) return undefined;
  return loops.map(({ halfEdges }) =>
    halfEdges!.map(h => ({ word: wordOf(all, h), pts: arr.H[h].pts.map(rounded) })),
  );
}

/** A point in each neighbour of some areas. */
export function neighbours({ regions, hFace }: Arrangement, indices: number[]): Vec2[] {
  const around = indices.flatMap(i => [regions[i].outer, ...regions[i].holes]);
  const others = new Set(around.flatMap(({ halfEdges }) => halfEdges!.map(h => hFace[h ^ 1])));
  return [...others].flatMap(i => (i >= 0 && !indices.includes(i) ? [rounded(regions[i].pt!)] : []));
}

export const pointsOf = (loop: AreaShape[number]): Vec2[] => loop.flatMap(({ pts }) => pts.slice(0, -1));

export const loopsOf = ({ outer, holes }: SketchRegion): Vec2[][] => [outer, ...holes].map(({ pts }) => pts);

export const isIn = (p: Vec2, loops: Vec2[][]): boolean =>
  loops.filter(loop => inPoly(p, loop)).length % 2 === 1;

export const sizeOfAll = (loops: Vec2[][]): number =>
  Math.abs(loops.reduce((sum, loop) => sum + polyArea(loop), 0));

export function sizeOf(shape: AreaShape): number {
  const box = boxOf(shape.flatMap(pointsOf));
  return Math.min(box[2] - box[0], box[3] - box[1]);
}

/** A point of an area beside a piece of its outline. The chords of an arc lie beside it, but not their ends. */
export function besideOf(pts: Vec2[], far = 1e-3): Vec2 {
  const k = pts.length >> 1;
  const [a, b] = pts.length > 2 ? [pts[k - 1], pts[k + 1]] : pts;
  return polar(pts.length > 2 ? pts[k] : mid(a, b), far, Math.atan2(b[1] - a[1], b[0] - a[0]) + TAU / 4);
}

/** Where a part of an area lies when that has another size. */
export function placed({ shape, box }: AreaPart, now: Box2): AreaShape {
  const scaled = (v: number, k: 0 | 1) =>
    now[k] + ((v - box[k]) * (now[k + 2] - now[k])) / (box[k + 2] - box[k]);
  return shape.map(loop =>
    loop.map(({ word, pts }) => ({ word, pts: pts.map(([x, y]): Vec2 => [scaled(x, 0), scaled(y, 1)]) })),
  );
}
