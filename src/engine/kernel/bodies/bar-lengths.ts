import { inSteps } from '../../../base/numbers';
import { dot, len, norm, sub, type Vec3 } from '../../../base/vec';
import { curveType, edgesOf, pointsOnEdge, solidsOf } from '../occt';
import type { KernelShape } from '../types';

/** From tip to tip, of each piece of a frame member as it is now: later features may have shortened or divided it. */
export const barLengths = (shape: KernelShape): number[] =>
  shape.faceted ? [] : solidsOf(shape).flatMap(lengthOf);

/** A bar lies along its longest straight edge. */
function lengthOf(solid: KernelShape): number[] {
  const edges = edgesOf(solid);
  const ways = edges
    .filter(edge => curveType(edge) === 'LINE')
    .map(edge => sub(...(pointsOnEdge(edge, [0, 1]) as [Vec3, Vec3])));
  if (!ways.length) return [];
  const along = norm(ways.reduce((a, b) => (len(b) > len(a) ? b : a)));
  const places = edges.flatMap(edge => pointsOnEdge(edge, inSteps(16)).map(p => dot(p, along)));
  return [Math.max(...places) - Math.min(...places)];
}
