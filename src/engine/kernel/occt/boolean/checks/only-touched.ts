// Solids that only touch at a point or along a line. The kernel still parts their edges there, and may spoil a face.
import type { KernelShape } from '../../../types';
import { areaOfAll, volume } from '../../measure';
import type { BooleanOperation } from '../run/operate';
import { compound, facesOf, isValid, solidsOf } from '../../shape';

/** The result; or the solids as they were where it is spoilt, though nothing was to be done. */
export function unlessSpoilt(
  result: KernelShape,
  operation: BooleanOperation,
  shapes: readonly KernelShape[],
  tools: readonly KernelShape[],
): KernelShape {
  if (operation === 'BRepAlgoAPI_Common') return result;
  const kept = operation === 'BRepAlgoAPI_Cut' ? shapes : [...shapes, ...tools];
  // Nearly all that is joined or cut has fewer solids or other faces afterwards.
  if (solidsOf(result).length !== kept.flatMap(solidsOf).length) return result;
  const [old, now] = [new Set(kept.flatMap(facesOf)), new Set(facesOf(result))];
  const [gone, made] = [[...old].filter(face => !now.has(face)), [...now].filter(face => !old.has(face))];
  if (!made.length || made.length !== gone.length || !areAsLarge(gone, made) || isValid(result))
    return result;
  const weight = kept.reduce((sum, shape) => sum + volume(shape), 0);
  if (!(Math.abs(volume(result) - weight) < 1e-7 * weight) || !kept.every(isValid)) return result;
  return kept.length > 1 ? compound(kept.flatMap(solidsOf)) : kept[0];
}

function areAsLarge(...sides: [KernelShape[], KernelShape[]]): boolean {
  const [a, b] = sides.map(areaOfAll);
  return Math.abs(a - b) < 1e-6 * a;
}
