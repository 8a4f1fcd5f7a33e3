// Faces that run along between two long edges, such as the round of an edge.
import { dot, scale, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { KernelFailure } from '../../runtime';
import { facesByEdge, isFlatFace, planeOfFace } from '../../shape';
import { feetOf, type Model } from './skin-model';

/** A face with a long edge on its left and on its right. */
export interface Strip {
  face: KernelShape;
  long: [Line, Line];
  ends: [KernelShape, KernelShape];
}
interface Line {
  edge: KernelShape;
  /** It runs from the strip's second end to its first. */
  isBack: boolean;
}

/** The least radius left, for a wall of 1. */
export const LEAST = 0.1;

/** Seen either way. */
export function stripsOf({ borders }: Model, face: KernelShape): Strip[] {
  const sides: Record<string, Line> = {};
  for (const [edge, own] of borders.get(face)!)
    for (const { across, atEnd, along } of own)
      sides[across + Number(atEnd)] = { edge, isBack: along[0] > along.at(-1)! };
  const { u0, u1, v0, v1 } = sides;
  if (!u0 || !u1 || !v0 || !v1 || u0.edge === u1.edge || v0.edge === v1.edge) return [];
  return [
    { face, long: [u0, u1], ends: [v0.edge, v1.edge] },
    { face, long: [v0, v1], ends: [u0.edge, u1.edge] },
  ];
}

export const indexOn = ({ along }: Model, { isBack }: Line, i: number): number =>
  isBack ? along.length - 1 - i : i;

/** Both ends of a line across the strip, with the normals there, and how strongly it bends. */
export function across(model: Model, { face, long }: Strip, i: number) {
  const [a, b] = long.map(line => {
    const at = indexOn(model, line, i);
    const [{ sheet, u, v }] = feetOf(model, face, line.edge, at, 0);
    return { p: model.points.get(line.edge)![at], n: sheet.on(u, v).n };
  });
  const way = sub(a.p, b.p);
  return { a, b, bend: dot(sub(a.n, b.n), way) / (dot(way, way) || 1) };
}

export function isTight(model: Model, strip: Strip, depth: number): boolean {
  const { solid, along } = model;
  const runsOn = strip.long.every(({ edge }) => {
    const other = facesByEdge(solid)
      .get(edge)!
      .find(face => face !== strip.face);
    return !!other && !model.open.includes(other);
  });
  return (
    runsOn &&
    along.some((_, i) => {
      const { a, b, bend } = across(model, strip, i);
      const shrinks = Math.max(bend * depth, lostAtEnd(model, strip, i, depth));
      return shrinks > 1 - LEAST && dot(a.n, b.n) < 0.97;
    })
  );
}

/** The share of a strip's width that is lost where it ends at a flat face: more than elsewhere if it leans there. */
function lostAtEnd(model: Model, strip: Strip, i: number, depth: number): number {
  const end = strip.ends[i ? 1 : 0];
  const stop = facesByEdge(model.solid)
    .get(end)!
    .find(face => face !== strip.face);
  if ((i && i < model.along.length - 1) || !stop || !isFlatFace(stop)) return 0;
  const { n } = planeOfFace(stop);
  const down = model.open.includes(stop) ? 0 : depth;
  const { a, b } = across(model, strip, i);
  const [at, to] = [a, b].map(side => {
    const slope = dot(side.n, n);
    const aside = sub(side.n, scale(n, slope));
    return scale(aside, (depth - down * slope) / Math.max(dot(aside, aside), 0.01));
  });
  const way = sub(a.p, b.p);
  return dot(sub(at, to), way) / (dot(way, way) || 1);
}

/** With a strip goes what carries it on beyond its ends. */
export function addColumn(model: Model, strips: Map<KernelShape, Strip>, strip: Strip): void {
  if (strips.has(strip.face)) return;
  strips.set(strip.face, strip);
  for (const end of strip.ends) {
    const next = facesByEdge(model.solid)
      .get(end)!
      .find(face => face !== strip.face);
    if (!next || isFlatFace(next)) continue;
    const on = stripsOf(model, next).find(({ ends }) => ends.includes(end));
    if (!on) throw new KernelFailure('a round ends in the middle of a face');
    addColumn(model, strips, on);
  }
}
