// How far a shape reaches in a direction. Its box would not tell that of a slanting one.
import { inSteps } from '../../base/numbers';
import { dot, type Vec3 } from '../../base/vec';
import { edgesOf, pointsOnEdge, segmentOf } from '../kernel/occt';
import type { KernelShape } from '../kernel/types';

export const rimPoints = (shape: KernelShape): Vec3[] =>
  edgesOf(shape).flatMap(edge => segmentOf(edge) ?? pointsOnEdge(edge, inSteps(16)));

export function rangeAlong(shape: KernelShape, d: Vec3): [low: number, high: number] {
  let [low, high] = [Infinity, -Infinity];
  for (const p of rimPoints(shape)) [low, high] = [Math.min(low, dot(p, d)), Math.max(high, dot(p, d))];
  return [low, high];
}

export function extentAlong(shape: KernelShape, d: Vec3): number {
  const [low, high] = rangeAlong(shape, d);
  return high - low;
}
