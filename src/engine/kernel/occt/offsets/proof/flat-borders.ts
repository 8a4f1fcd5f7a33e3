// How a flat face meets its neighbours.
import { dot, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { edgesOf, facesOf, isFlatFace, isSeamless, planeOfFace, pointsOnEdge, turnAt } from '../../shape';

/** How the neighbours of a flat face lie to it: 1 goes on smoothly, 0 stands at a right angle. */
export function slopesAround(shape: KernelShape, face: KernelShape): number[] {
  const border = new Set(edgesOf(face));
  return facesOf(shape)
    .filter(other => other !== face)
    .flatMap(other =>
      edgesOf(other)
        .filter(edge => border.has(edge))
        .map(edge => turnAt(edge, 0.5, [other, face])),
    );
}

export const runsOnSmoothly = (shape: KernelShape, face: KernelShape): boolean =>
  slopesAround(shape, face).some(isSeamless);

/** Whether a shape reaches beyond the plane of a face. */
export const goesOnThrough = (space: KernelShape, face: KernelShape): boolean => {
  if (!isFlatFace(face)) return true;
  const { o, n } = planeOfFace(face);
  return edgesOf(space).some(edge => pointsOnEdge(edge, [0, 0.3, 0.7]).some(p => dot(sub(p, o), n) > 1e-5));
};
