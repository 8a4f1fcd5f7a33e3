// Solids that only touch at a point or along a line. The kernel still parts their edges there, and may spoil a face.
import type { KernelShape } from '../types';
import { isValid } from './details';
import { volume } from './measure';
import type { BooleanOperation } from './operate';
import { compound, facesOf, solidsOf } from './topology';

/** The result; or the solids as they were where it is spoilt, though nothing was to be done. */
export function unlessSpoilt(
  result: KernelShape,
  operation: BooleanOperation,
  shapes: readonly KernelShape[],
  tools: readonly KernelShape[],
): KernelShape {
  if (operation === 'BRepAlgoAPI_Common') return result;
  const kept = operation === 'BRepAlgoAPI_Cut' ? shapes : [...shapes, ...tools];
  const old = kept.flatMap(facesOf);
  const now = facesOf(result);
  // Nearly everything that is joined or cut has more or fewer faces afterwards.
  if (now.length !== old.length || now.every(face => old.includes(face)) || isValid(result)) return result;
  const weight = kept.reduce((sum, shape) => sum + volume(shape), 0);
  if (!(Math.abs(volume(result) - weight) < 1e-7 * weight) || !kept.every(isValid)) return result;
  return kept.length > 1 ? compound(kept.flatMap(solidsOf)) : kept[0];
}
