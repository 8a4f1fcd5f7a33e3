// Which finished shape the kernel is working on, for the case that it never comes back.
import type { KernelShape } from '../../types';
import { onKernelReplaced } from './kernel';

export const shapeInHand = { shape: null as KernelShape | null, since: 0 };

export function withShapeInHand<T>(shape: KernelShape, work: () => T): T {
  Object.assign(shapeInHand, { shape, since: performance.now() });
  try {
    return work();
  } finally {
    shapeInHand.shape = null;
  }
}

onKernelReplaced(() => {
  shapeInHand.shape = null;
});
