// Solids of one shape that lie in each other, as in a file that was put together from parts.
import { dist, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { isInBox, pairsThatMayMeet, roughBounds, timesHeld } from '../measure';
import { Skin, trianglesOf } from '../meshing';
import { solidsOf } from '../shape';

/** Triangles of each solid take some milliseconds, and assemblies may have thousands. */
const MOST_PAIRS = 50;

/** Whether solids of a shape lie in each other. */
export function solidsOverlap(shape: KernelShape): boolean {
  const looks = new Map<KernelShape, { skin: Skin; fine: number; within: Vec3[] }>();
  const lookAt = (solid: KernelShape) => {
    const known = looks.get(solid);
    if (known) return known;
    const fine = 0.004 * dist(...roughBounds(solid));
    const skin = new Skin(trianglesOf(solid, fine, 0.5));
    const within = skin.points(150).map(({ p, n }) => sub(p, scale(n, 3 * fine)));
    const look = { skin, fine, within };
    looks.set(solid, look);
    return look;
  };
  const isPartlyIn = (one: KernelShape, other: KernelShape) => {
    const { skin, fine } = lookAt(other);
    const box = roughBounds(other);
    const found = lookAt(one).within.find(p => isInBox(p, box) && skin.has(p) && !skin.isNear(p, 2 * fine));
    // Triangles may be torn.
    return !!found && timesHeld([one], found) > 0 && timesHeld([other], found) > 0;
  };
  return pairsThatMayMeet(solidsOf(shape), MOST_PAIRS).some(([a, b]) => isPartlyIn(a, b) || isPartlyIn(b, a));
}
