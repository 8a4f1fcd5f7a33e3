import { warn } from '../../../evaluation';
import type { Edged } from '../../../occt';
import type { KernelShape } from '../../../types';

/** The solid with its changed edges; what it has lost on the way is told. */
export function toldOf({ shape, losesEngraving }: Edged): KernelShape {
  if (losesEngraving)
    warn('An engraving beside these edges lies in what is taken off, and is gone — a smaller size keeps it');
  return shape;
}
