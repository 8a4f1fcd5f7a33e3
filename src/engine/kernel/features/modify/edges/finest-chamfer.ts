// Along most curved edges the kernel feels its way, in steps as short as the chamfer is wide. Where these come to nothing
// it never ends, and asks for no memory by which it could be broken off.
import { circleOf, lengthOf, segmentOf, surfaceType } from '../../../occt';
import type { KernelShape } from '../../../types';

/** Of the length of an edge. Ends were missing below 0.000016 on large rims and 0.000048 on small ones. */
const LEAST = 0.00005;

/** The smallest chamfer that is tried on some edges; 0 where each can be worked out at once. */
export const finestChamfer = (
  edges: readonly KernelShape[],
  sidesOf: (edge: KernelShape) => readonly KernelShape[],
): number => Math.max(0, ...edges.map(edge => (isPlain(edge, sidesOf(edge)) ? 0 : LEAST * lengthOf(edge))));

/** Straight, or the rim of a plain hole or pin. */
function isPlain(edge: KernelShape, sides: readonly KernelShape[]): boolean {
  if (segmentOf(edge)) return true;
  const types = sides.map(surfaceType);
  return (
    !!circleOf(edge) && types.includes('PLANE') && types.some(type => type === 'CYLINDRE' || type === 'CONE')
  );
}
