// Projected curves are copies and stay where they are. When the edge that they came from has moved, somebody has to
// say so: a lid drawn over a case would no longer fit, without a word.
import { SAME_IN_SOLIDS } from '../../../base/same-point';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { attempt, edgesOf, planeSection, pointsOnEdge } from '../occt';
import { edgeMid } from '../picks';
import { toLocal, toLocal3 } from '../planes';
import type { BodyRecord, KernelShape, PlaneFrame, SketchFeature } from '../types';

/** Where a projected curve came from. */
export interface CurveSource {
  body: string;
  /** Start, middle and end of the edge, on the sketch. */
  at: Vec2[];
  /** How far above the sketch its middle lay. */
  up?: number;
  /** The edge is one that the sketch plane cut, not one of the body's own. */
  cut?: boolean;
}

export const placeOnSketch = (edge: KernelShape, plane: PlaneFrame): Vec2[] =>
  pointsOnEdge(edge, [0, 0.5, 1]).map(p => toLocal(plane, p));

export const heightOver = (edge: KernelShape, plane: PlaneFrame): number => toLocal3(plane, edgeMid(edge))[2];

export const isPlace = (a: Vec2[], b: Vec2[]): boolean => a.every((p, i) => dist(p, b[i]) < SAME_IN_SOLIDS);

export const isAt = ({ at }: CurveSource, place: Vec2[]): boolean =>
  isPlace(place, at) || isPlace(place, at.toReversed());

export interface Laid {
  edge: KernelShape;
  place: Vec2[];
}
const laid = new WeakMap<KernelShape, Map<string, Laid[] | undefined>>();

/** The edges of a body as they lie on a sketch. Unknown where the kernel cannot tell. */
export function edgesOn(shape: KernelShape, plane: PlaneFrame, cut = false): Laid[] | undefined {
  if (shape.faceted) return undefined;
  const key = JSON.stringify([plane.o, plane.x, plane.n, cut]);
  let known = laid.get(shape);
  if (!known) laid.set(shape, (known = new Map()));
  if (!known.has(key)) {
    const edges = attempt(() => (cut ? planeSection(shape, plane) : edgesOf(shape)));
    known.set(
      key,
      edges?.flatMap(edge => attempt(() => [{ edge, place: placeOnSketch(edge, plane) }]) ?? []),
    );
  }
  return known.get(key);
}

/** Those whose body has no such edge any more, or is gone itself. */
export function movedSources(
  sources: readonly CurveSource[],
  plane: PlaneFrame,
  bodies: readonly BodyRecord[],
): CurveSource[] {
  return sources.filter(source => {
    const shape = bodies.find(({ key }) => key === source.body)?.shape;
    const there = shape ? edgesOn(shape, plane, source.cut) : [];
    return there && !there.some(({ place }) => isAt(source, place));
  });
}

export function staleCurves(
  { entities = [] }: SketchFeature,
  plane: PlaneFrame,
  bodies: readonly BodyRecord[],
): string | undefined {
  const sources = entities.flatMap(e => (e.proj && e.source ? [e.source as CurveSource] : []));
  const count = sources.length && movedSources(sources, plane, bodies).length;
  if (!count) return;
  return count === 1
    ? 'A projected curve of this sketch still lies where the model was — project its edge again, or delete it'
    : `${count} projected curves of this sketch still lie where the model was — project their edges again, or delete them`;
}
