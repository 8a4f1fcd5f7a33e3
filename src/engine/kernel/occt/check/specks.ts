// Where a round wall just touches another one, rounding may leave a ring around the point, and in it a face without a
// size. Triangles lose their way there, and with them whatever is printed, weighed or milled.
import type { KernelShape } from '../../types';
import { quickLength } from '../measure';

/** As near as this, points of solids are one. A speck has a few edges. */
const NO_LENGTH = 4e-3;

/** Whether all that there is around a face lies in one place. */
export const isSpeck = (face: KernelShape): boolean => quickLength(face) < NO_LENGTH;
