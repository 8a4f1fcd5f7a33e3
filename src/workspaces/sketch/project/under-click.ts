// What of the model, or of any sketch, lies under a click.
import type { Vec3 } from '../../../base/vec';
import { edgesOf, hashOf } from '../../../engine/kernel/occt';
import { toWorld } from '../../../engine/kernel/planes';
import type { KernelShape, PlaneFrame } from '../../../engine/kernel/types';
import { polylinesOf, type SketchEntity } from '../../../engine/sketchcore';
import type { DisplayedBody, PickHit } from '../../../viewer/types';
import type { SeenSketch, SketchEditor } from '../sketch-editor';
import { curveAt, REACH } from '../snap/hits';

type Below = SeenSketch & Pick<SketchEditor, 'A' | 'pickCurve'>;

export const bodyOf = (s: Pick<SketchEditor, 'v'>, hit: PickHit): DisplayedBody | undefined =>
  s.v.bodies.find(({ key }) => key === hit.body);

/** The picked edge as the kernel knows it. A mesh body has none. */
export function edgesOfHit(s: Pick<SketchEditor, 'v'>, hit: PickHit): KernelShape[] {
  const shape = hit.kind === 'edge' && bodyOf(s, hit)?.shape;
  return shape ? edgesOf(shape).filter(edge => hashOf(edge) === hit.edge.id) : [];
}

export const faceOfHit = (hit: PickHit | null): KernelShape | undefined =>
  hit?.kind === 'face' && hit.faceId !== undefined ? hit.bodyRef.faces.get(hit.faceId) : undefined;

export interface FaceUnder {
  face: KernelShape;
  point: Vec3;
}

export function faceAt(s: Pick<SketchEditor, 'v'>, x: number, y: number): FaceUnder | null {
  const hit = s.v.pick(x, y, { faces: true });
  const face = faceOfHit(hit);
  return face ? { face, point: hit!.point.toArray() } : null;
}

/** A sketch curve in the world, with the normal of its sketch. A text has many lines. */
export interface WorldCurve {
  lines: Vec3[][];
  n: Vec3;
}

const inWorld = (e: SketchEntity, plane: PlaneFrame): WorldCurve => ({
  lines: polylinesOf(e, 2).map(pts => pts.map(p => toWorld(plane, p))),
  n: plane.n,
});

/** A curve of this sketch, unless it is not to be, else one of another sketch on show. */
export function curveWorldAt(s: Below, x: number, y: number, allowSelf = true): WorldCurve | null {
  const points = new Set(s.ents.filter(e => e.t === 'point').map(e => e.id));
  const own = allowSelf && s.E(curveAt(s, x, y, REACH, points)?.id ?? '');
  if (own) return inWorld(own, s.plane!);
  const hit = s.pickCurve(x, y);
  const sketch = hit && s.A.result.sketches[hit.sketch];
  const other = sketch?.feature.entities.find(e => e.id === hit!.entity);
  return sketch && other ? inWorld(other, sketch.plane) : null;
}
