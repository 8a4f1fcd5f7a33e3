// Points that lie well within a face, not at its edges.
import { add, cross, dist, len, scale, sub, type Vec3, mid } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { trianglesOf } from './triangles';
import { compound, facesOf, normalAt, surfacePoint } from '../shape';
import { distanceTo, holdsPoint, isHair, roughBounds, roughSize } from '../measure';

const widest = new WeakMap<KernelShape, Vec3[]>();

/** The middles of a face's widest triangles, the widest first. */
export function pointsWithin(face: KernelShape, count = 1): Vec3[] {
  const known = widest.get(face);
  if (known && known.length >= count) return known.slice(0, count);
  const points = findWidest(face, count);
  widest.set(face, points);
  return points;
}

function findWidest(face: KernelShape, count: number): Vec3[] {
  const { pos, idx } = trianglesOf(face, 1, 0.5);
  const corner = (i: number): Vec3 => [pos[3 * idx[i]], pos[3 * idx[i] + 1], pos[3 * idx[i] + 2]];
  const triangles = Array.from({ length: idx.length / 3 }, (_, i) => {
    const [a, b, c] = [corner(3 * i), corner(3 * i + 1), corner(3 * i + 2)];
    const width = len(cross(sub(b, a), sub(c, a))) / (dist(a, b) + dist(b, c) + dist(c, a));
    return { middle: scale(add(add(a, b), c), 1 / 3), width };
  });
  const chosen = triangles.sort((a, b) => b.width - a.width).slice(0, count);
  // Corners of triangles are rounded, far from the origin by more than what counts as touching.
  return chosen.map(({ middle }) => surfacePoint(face, middle));
}

/** A point well within a solid: right under its skin the kernel cannot tell. */
export function pointWithin(solid: KernelShape): Vec3 {
  const size = roughSize(solid);
  const skin = compound(facesOf(solid));
  let [deepest, inner]: [number, Vec3] = [-1, mid(...roughBounds(solid))];
  for (const face of facesOf(solid).slice(0, 8)) {
    const [p] = pointsWithin(face);
    // Its point may lie beside it, and from there the kernel can look for the nearest place for ever.
    if (!p || isHair(face)) continue;
    const n = normalAt(face, p);
    for (let depth = size / 2; depth > 1e-5 * size; depth /= 2) {
      const q = sub(p, scale(n, depth));
      if (!holdsPoint(solid, q)) continue;
      // Right below the middle of one face often stands another.
      const clear = distanceTo(skin, q);
      if (clear > 1e-3 * size) return q;
      if (clear > deepest) [deepest, inner] = [clear, q];
    }
  }
  return inner;
}
