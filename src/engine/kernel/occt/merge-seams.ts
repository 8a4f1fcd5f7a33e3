// Faces that a boolean left side by side on one surface become one face.
import { addTo } from '../../../base/maps';
import type { KernelShape } from '../types';
import { area, areaOfFace } from './measure';
import { carryMerged } from './names';
import { oc } from './runtime/kernel';
import { scoped } from './runtime/scope';
import { surfaceKey, surfaceType } from './surfaces';
import { edgesOf, facesByEdge, facesOf, partsOf, unpack, wrap } from './topology';

/**
 * Joins faces that came to lie side by side on one surface, so that two boxes in a row become one
 * box. Seams that an input had already stay: a face may have been split on purpose.
 */
export function mergeNewSeams(result: KernelShape, inputs: readonly KernelShape[]): KernelShape | undefined {
  // Two faces met anew when one of them changed, or when each came from another input.
  const from = new Map(inputs.flatMap((input, i) => facesOf(input).map(face => [face, i] as const)));
  const surfaces = new Map<string, KernelShape[]>();
  for (const face of facesOf(result)) addTo(surfaces, surfaceKey(face), face);
  surfaces.delete('');
  const mayMerge = [...surfaces.values()].some(faces => {
    const sources = new Set(faces.map(face => from.get(face)));
    return faces.length > 1 && (sources.size > 1 || sources.has(undefined)) && haveCommonEdge(faces);
  });
  if (!mayMerge) return result;
  // Now and then the kernel takes the outline of a round face for a hole in it.
  const size = (shape: KernelShape) =>
    facesOf(shape).reduce((sum, face) => sum + (from.has(face) ? areaOfFace(face) : area(face)), 0);
  const before = size(result);
  const merged = mergeFaces(result, inputs.flatMap(seamsOf));
  return Math.abs(size(merged) - before) < 1e-3 * before ? merged : undefined;
}

function haveCommonEdge(faces: readonly KernelShape[]): boolean {
  const edges = faces.flatMap(edgesOf);
  return new Set(edges).size < edges.length;
}

/** Joins neighbouring faces of one surface, and edges of one curve, but for the edges to keep. */
export const mergeFaces = (shape: KernelShape, keepEdges: readonly KernelShape[] = []): KernelShape =>
  scoped(keep => {
    const merger = keep(new (oc().ShapeUpgrade_UnifySameDomain)(shape.wrapped, true, true, false));
    for (const edge of keepEdges) merger.KeepShape(edge.wrapped);
    // On a ring the kernel joins edges the wrong way round, and spoils the solids that the ring came from as well.
    const rings = facesOf(shape).filter(face => isRing(shape, face));
    for (const corner of rings.flatMap(face => partsOf(face, 'vertex'))) merger.KeepShape(corner.wrapped);
    merger.Build();
    return carryMerged(unpack(wrap(merger.Shape())), shape);
  });

const NEVER_RINGS = ['PLANE', 'CYLINDRE', 'CONE', 'SPHERE'];

/** A face that closes on itself both around and along, but for what has been cut out of it. */
const isRing = (shape: KernelShape, face: KernelShape): boolean =>
  !NEVER_RINGS.includes(surfaceType(face)) &&
  edgesOf(face).filter(edge => facesByEdge(shape).get(edge)!.length === 1).length > 1;

/** Edges between two faces of one surface. */
const seamsOf = (shape: KernelShape): KernelShape[] =>
  [...facesByEdge(shape)]
    .filter(([, [a, b]]) => b && surfaceKey(a) && surfaceKey(a) === surfaceKey(b))
    .map(([edge]) => edge);
