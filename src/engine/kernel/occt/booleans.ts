// Union, difference and intersection, each with any number of tools at once: one boolean with
// fifty tools takes a fraction of the time of fifty booleans. The inputs stay as they are.
import type { BRepAlgoAPI_BooleanOperation, BRepAlgoAPI_BuilderAlgo } from 'replicad-opencascadejs';
import { addTo } from '../../../base/maps';
import type { KernelShape } from '../types';
import { area, areaOfFace } from './measure';
import { KernelFailure } from './runtime/errors';
import { oc } from './runtime/kernel';
import { scoped } from './runtime/scope';
import { carry, carryMerged } from './names';
import { surfaceKey } from './surfaces';
import { copyOf, edgesOf, facesByEdge, facesOf, listOf, solidsOf, unpack, wrap } from './topology';
import { separated } from './touching';

export function fuse(shapes: readonly KernelShape[]): KernelShape {
  if (shapes.length === 1) return shapes[0];
  // Of solids that share much of their skin the kernel may make nothing, and yet join them the other way round.
  for (const [first, ...others] of [shapes, shapes.toReversed()]) {
    const union = boolean('BRepAlgoAPI_Fuse', [first], others);
    if (facesOf(union).length) return union;
  }
  throw new KernelFailure('nothing was left of the union');
}

/** One solid of pieces that lie side by side, with an edge wherever two of them met. */
export const fuseKeepingSeams = ([first, ...others]: readonly KernelShape[]): KernelShape =>
  unpack(operate('BRepAlgoAPI_Fuse', [first], others));

export const cut = (shape: KernelShape, tools: readonly KernelShape[]): KernelShape =>
  boolean('BRepAlgoAPI_Cut', [shape], tools);

/** What `shape` has in common with the tools taken together. */
export const common = (shape: KernelShape, tools: readonly KernelShape[]): KernelShape =>
  boolean('BRepAlgoAPI_Common', [shape], tools);

function boolean(
  operation: 'BRepAlgoAPI_Fuse' | 'BRepAlgoAPI_Cut' | 'BRepAlgoAPI_Common',
  shapes: readonly KernelShape[],
  tools: readonly KernelShape[],
): KernelShape {
  const result = () => unpack(operate(operation, shapes, tools));
  // A merger that fails has spoilt the faces that it was given.
  return mergeNewSeams(result(), [...shapes, ...tools]) ?? result();
}

/** A shape with all its pieces, faces of a sheet included, cut apart by the tools. */
export function splitBy(shape: KernelShape, tools: readonly KernelShape[]): KernelShape {
  try {
    return operate('BRepAlgoAPI_Splitter', [shape], tools);
  } catch (error) {
    if (error instanceof KernelFailure) throw new Error('The split failed');
    throw error;
  }
}

/** The solids of a shape, cut apart where the tools pass through. */
export function splitSolids(shape: KernelShape, ...tools: KernelShape[]): KernelShape[] {
  const parts = splitBy(shape, tools);
  const solids = solidsOf(parts);
  return solids.length ? solids.map(copyOf) : [parts];
}

const operate = (
  operation: 'BRepAlgoAPI_Fuse' | 'BRepAlgoAPI_Cut' | 'BRepAlgoAPI_Common' | 'BRepAlgoAPI_Splitter',
  shapes: readonly KernelShape[],
  tools: readonly KernelShape[],
): KernelShape =>
  scoped(keep => {
    const k = oc();
    const builder: BRepAlgoAPI_BuilderAlgo & { SetTools: BRepAlgoAPI_BooleanOperation['SetTools'] } = keep(
      new k[operation](),
    );
    try {
      builder.SetArguments(listOf(keep, shapes));
      builder.SetTools(listOf(keep, tools));
      builder.SetToFillHistory(true);
      builder.SetNonDestructive(true);
      builder.Build(keep(new k.Message_ProgressRange()));
      if (builder.HasErrors() || !builder.IsDone()) throw new KernelFailure('the boolean operation failed');
      const result = carry(wrap(builder.Shape()), [...shapes, ...tools], builder);
      if (operation === 'BRepAlgoAPI_Splitter') return result;
      const removes = operation === 'BRepAlgoAPI_Cut';
      return separated(result, removes ? shapes : [...shapes, ...tools], removes ? tools : [], builder);
    } finally {
      // Deleting the builder does not free what it worked with, some 0.3 MB each time.
      builder.Clear();
    }
  });

/**
 * Joins faces that came to lie side by side on one surface, so that two boxes in a row become one
 * box. Seams that an input had already stay: a face may have been split on purpose.
 */
function mergeNewSeams(result: KernelShape, inputs: readonly KernelShape[]): KernelShape | undefined {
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
    merger.Build();
    return carryMerged(unpack(wrap(merger.Shape())), shape);
  });

/** Edges between two faces of one surface. */
const seamsOf = (shape: KernelShape): KernelShape[] =>
  [...facesByEdge(shape)]
    .filter(([, [a, b]]) => b && surfaceKey(a) && surfaceKey(a) === surfaceKey(b))
    .map(([edge]) => edge);
