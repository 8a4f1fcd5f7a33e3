// Round walls of different solids that lie in each other, or just beside.
import { cross, len, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { hasSlackCorner } from '../../check';
import { axisOfFace, facesOf, surfaceKey, surfaceType } from '../../shape';

const roundOf = (solids: readonly KernelShape[]): KernelShape[] =>
  solids.flatMap(facesOf).filter(face => surfaceType(face) === 'CYLINDRE');

/** Where two round faces lie in each other, the kernel may cut them at lines that do not agree. */
export function shareRound(shapes: readonly KernelShape[], tools: readonly KernelShape[]): boolean {
  const round = new Set(roundOf(tools).map(surfaceKey));
  return round.size > 0 && roundOf(shapes).some(face => round.has(surfaceKey(face)));
}

/** Where one of two lies beside its own corners, and just beside the other, it may also take their solids for apart. */
export function areRoundAndSlack(shapes: readonly KernelShape[], tools: readonly KernelShape[]): boolean {
  const [own, others] = [shapes, tools].map(roundOf);
  const isSlackBeside = (faces: readonly KernelShape[]) => (face: KernelShape) =>
    hasSlackCorner(face) && faces.some(other => isJustBeside(face, other));
  return (
    (others.length > 0 && own.some(isSlackBeside(others))) ||
    (own.length > 0 && others.some(isSlackBeside(own)))
  );
}

function isJustBeside(face: KernelShape, other: KernelShape): boolean {
  const [one, two] = [face, other].map(round => axisOfFace(round)!);
  const apart = len(cross(sub(two.o, one.o), one.d));
  return Math.abs(one.r - two.r) + apart < BESIDE && len(cross(one.d, two.d)) < 1e-6;
}
const BESIDE = 0.002; // millimetres
