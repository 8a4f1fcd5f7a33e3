// The way of a route through points, its corners rounded as far as the legs beside them allow.
import { clamp } from '../../base/numbers';
import { add, dist, dot, norm, scale, sub, type Vec3 } from '../../base/vec';

export interface Spine {
  /** Two points of a straight piece, or three of an arc. */
  pieces: Vec3[][];
  length: number;
  /** The smallest radius; null without a corner. */
  minBend: number | null;
}

export function filletedSpine(all: readonly Vec3[], radius: number): Spine {
  const points = all.filter((p, i) => !i || dist(p, all[i - 1]) > 1e-6);
  if (points.length < 2) throw new Error('The route needs at least two points');
  const spine: Spine = { pieces: [], length: 0, minBend: null };
  let at = points[0];
  const straightTo = (p: Vec3) => {
    if (dist(at, p) > 1e-6) spine.pieces.push([at, p]);
    spine.length += dist(at, p);
  };
  for (let i = 1; i + 1 < points.length; i++) {
    const [before, p, after] = points.slice(i - 1, i + 2);
    const [a, b] = [norm(sub(p, before)), norm(sub(after, p))];
    const turn = Math.acos(clamp(dot(a, b), -1, 1));
    if (turn < 1e-4) continue;
    if (turn > Math.PI - 1e-4) throw new Error('The route turns back on itself — lead it around');
    const room = Math.min(dist(at, p), dist(p, after) / 2);
    const r = Math.min(radius, (0.999 * room) / Math.tan(turn / 2));
    const tangent = r * Math.tan(turn / 2);
    const start = sub(p, scale(a, tangent));
    straightTo(start);
    at = add(p, scale(b, tangent));
    spine.pieces.push([start, add(p, scale(norm(sub(b, a)), r / Math.cos(turn / 2) - r)), at]);
    spine.length += r * turn;
    spine.minBend = Math.min(spine.minBend ?? r, r);
  }
  straightTo(points.at(-1)!);
  return spine;
}
