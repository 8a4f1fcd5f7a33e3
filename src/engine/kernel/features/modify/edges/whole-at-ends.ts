// Flat faces in pieces, as a sketch leaves them of which areas were extruded one by one. Where an edge ends at a line between
// two pieces, the kernel finds no end for a fillet or chamfer.
import {
  distanceTo,
  edgesOf,
  facesByEdge,
  isFlatFace,
  mergeFaces,
  partsOf,
  pointOnEdge,
  seamsOf,
} from '../../../occt';
import type { KernelShape } from '../../../types';

/** The same solid without such lines at the ends of these edges, and the edges on it; nothing where there are none. */
export function wholeAtEnds(shape: KernelShape, edges: readonly KernelShape[]) {
  const ends = new Set(edges.flatMap(edge => partsOf(edge, 'vertex')));
  const seams = seamsOf(shape);
  const isInTheWay = (seam: KernelShape) =>
    isFlatFace(facesByEdge(shape).get(seam)![0]) && partsOf(seam, 'vertex').some(end => ends.has(end));
  const kept = seams.filter(seam => !isInTheWay(seam));
  if (kept.length === seams.length) return undefined;
  const whole = mergeFaces(shape, kept);
  const middles = edges.map(edge => pointOnEdge(edge, 0.5));
  const isOne = (edge: KernelShape) => middles.some(p => distanceTo(edge, p) < 1e-6);
  return { shape: whole, edges: edgesOf(whole).filter(isOne) };
}
