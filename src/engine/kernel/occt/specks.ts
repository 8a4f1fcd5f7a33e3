// Where a round wall just touches another one, rounding may leave a ring around the point, and in it a face without a
// size. Triangles lose their way there, and with them whatever is printed, weighed or milled.
import type { KernelShape } from '../types';
import { lengthOf } from './measure';
import { edgesOf } from './topology';

/** As near as this, points of solids are one. */
const NO_LENGTH = 1e-3;

/** Whether all that there is around a face lies in one place. */
export const isSpeck = (face: KernelShape): boolean =>
  edgesOf(face).every(edge => lengthOf(edge) < NO_LENGTH);
