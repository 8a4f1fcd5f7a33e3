// Where edges do not meet at a corner, the kernel makes the corner large enough to hold all their ends, and takes the
// solid for sound. It is measured wrongly then, and other programs make something else of it.
import type { KernelShape } from '../../types';
import { oc } from '../runtime';
import { facesOf } from '../shape';

/** In millimetres. Round faces that touch meet no better than this. */
export const LOOSE = 0.02;
/** Nearly all corners are smaller, and on no solid is that much. */
export const SLACK = 1e-5;

export const hasLooseCorner = (shape: KernelShape): boolean => largestCorner(facesOf(shape)) >= LOOSE;

/** A line that runs all but along its axis is turned into a cylinder, and its ends lie beside that. */
export const hasSlackCorner = (face: KernelShape): boolean => largestCorner([face]) >= SLACK;

/** How far edges end beside each other where they do so the most, in millimetres. */
export function largestCorner(faces: readonly KernelShape[]): number {
  const { BRep_Tool, TopAbs_ShapeEnum } = oc();
  const largestOf = (face: KernelShape) =>
    BRep_Tool.MaxTolerance(face.wrapped, TopAbs_ShapeEnum.TopAbs_VERTEX);
  return faces.reduce((most, face) => Math.max(most, largestOf(face)), 0);
}
