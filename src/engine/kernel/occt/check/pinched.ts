// Where two walls touch in one point of a round face, its outline meets itself there, and the kernel can set no triangles
// on it: the face would be missing on the screen and in files, and lining its edges may take for ever.
import type { KernelShape } from '../../types';
import { bordersOf, edgesOf, hashOf, isFlatFace, partsOf, seamIds } from '../shape';

/** Whether outlines of a round face touch in a corner. */
export function isPinched(face: KernelShape, borders = bordersOf(face)): boolean {
  // Most are the walls of plain holes.
  if (isFlatFace(face) || edgesOf(face).length < 4) return false;
  const meeting = new Map<KernelShape, number>();
  const seams = seamIds(face);
  for (const { edge } of borders)
    if (!seams.has(hashOf(edge)))
      for (const corner of partsOf(edge, 'vertex')) meeting.set(corner, (meeting.get(corner) ?? 0) + 1);
  return [...meeting.values()].some(edges => edges > 3);
}
