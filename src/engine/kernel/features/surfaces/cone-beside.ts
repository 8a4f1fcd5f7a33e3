// What lies beside a cone that runs to its tip. The kernel loses itself there, as no direction leads away from a tip.
import { add, dist, dot, norm, scale, sub } from '../../../../base/vec';
import { arcOf, edgesOf, isPole, normalAt, pointOnEdge, scaled, segmentOf, surfaceType, translated } from '../../occt'; // biome-ignore format: one line
import type { KernelShape } from '../../types';

/** The cone at a distance, which has a tip of its own. Undefined for others, and where nothing of it is left. */
export function coneBeside(face: KernelShape, distance: number): KernelShape | undefined {
  if (surfaceType(face) !== 'CONE') return undefined;
  const tips = edgesOf(face).filter(isPole);
  const [rim, ...others] = edgesOf(face).filter(edge => !isPole(edge) && !segmentOf(edge));
  const circle = rim && arcOf(rim);
  if (tips.length !== 1 || !circle || others.length) return undefined;
  const tip = pointOnEdge(tips[0], 0.5);
  const p = pointOnEdge(rim, 0.5);
  const [along, n, axis] = [norm(sub(p, tip)), normalAt(face, p), norm(sub(circle.o, tip))];
  const shift = scale(axis, distance / dot(axis, n));
  const length = dot(sub(add(p, scale(n, distance)), add(tip, shift)), along);
  return length > 1e-3 ? translated(scaled(face, length / dist(tip, p), tip), shift) : undefined;
}
