// Around the edges of a solid a wall outside goes round, or where the kernel finds no such wall, on to a sharp corner.
import { add, dot, norm, scale } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo } from '../../measure';
import { facesByEdge, isInner, normalAt, pointOnEdge } from '../../shape';
import type { Reach } from './proof';

/** Corners come out alike all around, so a few tell. */
const LOOKED_AT = 6;

/** Whether a wall stands farther from the edges of its solid than it is thick. */
export function hasSharpOutside(
  solid: KernelShape,
  open: readonly KernelShape[],
  wall: KernelShape,
  { outwards }: Reach,
): boolean {
  if (!outwards || wall.faceted) return false;
  const tips = [...facesByEdge(solid)].flatMap(([edge, [a, b]]) => {
    if (!b || open.includes(a) || open.includes(b)) return [];
    const p = pointOnEdge(edge, 0.5);
    const [n, other] = [normalAt(a, p), normalAt(b, p)];
    const half = Math.sqrt((1 + dot(n, other)) / 2);
    // Beside a blunter edge there is next to nothing between the two, and a needle has no tip.
    if (half > 0.95 || half < 0.1) return [];
    return isInner(solid, edge) ? [] : [add(p, scale(norm(add(n, other)), (outwards * (1 + 1 / half)) / 2))];
  });
  const every = Math.ceil(tips.length / LOOKED_AT);
  return tips.some((p, i) => i % every === 0 && distanceTo(wall, p) < 1e-6);
}
