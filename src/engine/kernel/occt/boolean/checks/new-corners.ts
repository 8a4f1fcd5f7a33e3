// How well the edges of a result meet at its new corners, beside how they met at those of what it was made of.
import type { KernelShape } from '../../../types';
import { largestCorner, LOOSE, SLACK } from '../../check';
import { roughSize } from '../../measure';
import { facesOf } from '../../shape';

/** On a tiny solid less is much: so great a part of it. */
const SHARE = 0.005;

/** Tells of results whether their new corners are small, or hardly larger than those that there were. */
export function tightnessOf(inputs: readonly KernelShape[]): (result: KernelShape) => boolean {
  const old = new Set(inputs.flatMap(facesOf));
  let most: number | undefined;
  return result => {
    const largest = largestCorner(facesOf(result).filter(face => !old.has(face)));
    if (largest < SLACK || largest < Math.min(LOOSE, SHARE * roughSize(result))) return true;
    return largest < (most ??= 3 * largestCorner([...old]));
  };
}

/** Whether the outlines of new faces have gaps that anybody would see, and that make their solid heavier or lighter. */
export function gapes(result: KernelShape, inputs: readonly KernelShape[]): boolean {
  const old = new Set(inputs.flatMap(facesOf));
  const most = Math.max(10 * LOOSE, 3 * largestCorner([...old]), 1e-3 * roughSize(result));
  return largestCorner(facesOf(result).filter(face => !old.has(face))) > most;
}
