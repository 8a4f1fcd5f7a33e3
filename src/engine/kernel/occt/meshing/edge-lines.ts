import type { KernelShape } from '../../types';
import { type R, unbroken } from '../runtime';
import type { Fineness } from './refine';

/** The lines along the edges of a meshed shape, each as x, y, z of its points. */
export function edgeLines(shape: KernelShape, fineness: Fineness): { edgeId: number; points: number[] }[] {
  const meshed = shape as unknown as InstanceType<typeof R.Solid>;
  const { lines, edgeGroups } = unbroken(() => meshed.meshEdges(fineness));
  return edgeGroups.map(({ start, count, edgeId }) => ({
    edgeId,
    // Each stretch brings both of its ends.
    points: lines.slice(3 * start, 3 * (start + count)).filter((_, i) => i < 3 || i % 6 > 2),
  }));
}
