// Solids that lie in each other, where some of them are the hollows of others.
import { add, dist, scale } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { roughBounds } from '../measure';
import { Skin, trianglesOf } from '../meshing';
import { withCavity } from '../build';
import { compound } from '../shape';

/** The solids as one shape: what lies in one of them is a hollow, and what lies in that a solid again. */
export function hollowedOut(solids: readonly KernelShape[], mostHollows = Infinity): KernelShape {
  const around = new Map(solids.map(one => [one, solids.filter(other => liesWithin(one, other))]));
  const depth = (solid: KernelShape) => around.get(solid)!.length;
  // A part that lies in a hollow lies in the solid around that as well.
  const hollows = solids.filter(solid => depth(solid) % 2).slice(0, mostHollows);
  const whole = solids
    .filter(solid => !hollows.includes(solid))
    .map(solid =>
      hollows
        .filter(hollow => around.get(hollow)!.includes(solid) && depth(hollow) === depth(solid) + 1)
        .reduce(withCavity, solid),
    );
  return whole.length > 1 ? compound(whole) : whole[0];
}

/** By triangles, as an assembly may have hundreds of solids. */
function liesWithin(one: KernelShape, other: KernelShape): boolean {
  if (one === other) return false;
  const [[min, max], [low, high]] = [one, other].map(roughBounds);
  const room = 1e-3 * dist(low, high);
  if (min.some((v, i) => v < low[i] - room) || max.some((v, i) => v > high[i] + room)) return false;
  const [own, outer] = [one, other].map(skinOf);
  const inside = own.points(60).flatMap(({ p, n }) => {
    const within = add(p, scale(n, -1e-3 * dist(min, max)));
    return own.has(within) ? [within] : [];
  });
  // Where the two touch, triangles may tell wrongly.
  return inside.filter(p => outer.has(p)).length > 0.8 * inside.length;
}

const skinOf = (shape: KernelShape) => new Skin(trianglesOf(shape, 0.002 * dist(...roughBounds(shape)), 0.3));
