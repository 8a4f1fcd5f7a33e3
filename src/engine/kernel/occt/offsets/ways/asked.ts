import type { KernelShape } from '../../../types';
import type { Wanted } from '../proof/proof';

/** What a way to a wall on one side of a solid is given. */
export interface Asked extends Wanted {
  /** The wall put together face by face, if there is one. Several ways look at it. */
  rebuilt: () => KernelShape | undefined;
  /** Makes the same wall with fewer faces open, in any way. */
  withFewer: (open: readonly KernelShape[]) => KernelShape;
  /** Makes it behind another solid, such as a part of this one, in the plain ways. */
  behind: (solid: KernelShape, open: readonly KernelShape[]) => KernelShape;
  /** The solid without some of its rounded edges, where the one who asks can take them back. */
  sharpened?: (solid: KernelShape, rounds: KernelShape[]) => KernelShape;
}
