// The inside and the outside of flat outlines, which the kernel takes from the way they happen to run.
import { add, scale } from '../../../base/vec';
import {
  area,
  attempt,
  distanceTo,
  edgesOf,
  faceIn,
  isClosed,
  lengthOf,
  normalAt,
  offsetOutlines,
  pointOnEdge,
  reversed,
} from '../occt';
import { facesNear } from '../picks';
import type { KernelShape } from '../types';

/** A flat face grown, or shrunk by a negative distance. None where nothing is left, or it cannot be done. */
export function offsetFaces(ground: KernelShape, by: number): KernelShape[] {
  for (const distance of [by, -by]) {
    const found = attempt(() => offsetOutlines(ground, distance).map(outline => faceIn(outline))) ?? [];
    const faces = found.filter(face => area(face) > 1e-9);
    const growth = faces.reduce((sum, face) => sum + area(face), -area(ground));
    if (faces.length && growth * by > 0) return faces;
  }
  return [];
}

/** A sheet made from a closed outline, facing as the wall of a solid would: out of it, or into a hole. */
export function facingOut(sheet: KernelShape, outline: KernelShape, isHole = false): KernelShape {
  const within = isClosed(outline) && attempt(() => faceIn(outline));
  if (!within) return sheet;
  for (const edge of edgesOf(outline)) {
    const p = pointOnEdge(edge, 0.5);
    const [face] = facesNear(sheet, p, 1e-4);
    if (!face) continue; // an edge on the axis of a turned sheet
    const step = scale(normalAt(face, p), 1e-3 * lengthOf(edge));
    const [ahead, behind] = [1, -1].map(way => distanceTo(within, add(p, scale(step, way))));
    return ahead > behind === isHole ? reversed(sheet) : sheet;
  }
  return sheet;
}
