// Where edges do not meet at a corner, the kernel makes the corner large enough to hold all their ends, and takes the
// solid for sound. It is measured wrongly then, and other programs make something else of it.
import type { KernelShape } from '../../types';
import { roughSize } from '../measure';
import { oc } from '../runtime';
import { facesOf } from '../shape';

/** In millimetres. Round faces that touch meet no better than this. */
const LARGE = 0.02;
/** On a tiny solid less is large: so great a part of it. */
const SHARE = 0.005;
/** Nearly all corners are smaller, and on no solid is that much. */
const SMALL = 1e-5;

/** Tells of results whether their new corners are small, or hardly larger than those that there were. */
export function tightnessOf(inputs: readonly KernelShape[]): (result: KernelShape) => boolean {
  const old = new Set(inputs.flatMap(facesOf));
  let most: number | undefined;
  return result => {
    const largest = largestCorner(facesOf(result).filter(face => !old.has(face)));
    if (largest < SMALL || largest < Math.min(LARGE, SHARE * roughSize(result))) return true;
    return largest < (most ??= 3 * largestCorner([...old]));
  };
}

export const hasLooseCorner = (shape: KernelShape): boolean => largestCorner(facesOf(shape)) >= LARGE;

/** A line that runs all but along its axis is turned into a cylinder, and its ends lie beside that. */
export const hasSlackCorner = (face: KernelShape): boolean => largestCorner([face]) >= SMALL;

/** Whether the outlines of new faces have gaps that anybody would see, and that make their solid heavier or lighter. */
export function gapes(result: KernelShape, inputs: readonly KernelShape[]): boolean {
  const old = new Set(inputs.flatMap(facesOf));
  const most = Math.max(10 * LARGE, 3 * largestCorner([...old]), 1e-3 * roughSize(result));
  return largestCorner(facesOf(result).filter(face => !old.has(face))) > most;
}

function largestCorner(faces: readonly KernelShape[]): number {
  const { BRep_Tool, TopAbs_ShapeEnum } = oc();
  const largestOf = (face: KernelShape) =>
    BRep_Tool.MaxTolerance(face.wrapped, TopAbs_ShapeEnum.TopAbs_VERTEX);
  return faces.reduce((most, face) => Math.max(most, largestOf(face)), 0);
}
