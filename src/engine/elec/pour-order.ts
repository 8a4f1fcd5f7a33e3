// Which of several pours on one side keeps its copper where they overlap.
import { boxOf } from '../../base/box2';
import { regionArea, regionMinus, unite } from '../cam/geometry/regions';
import type { CopperZone, Side } from './types';

/** Less is rounding, in mm². */
const SLIVER = 1e-3;

/** Wholly, with room to spare: two pours of one outline do not cover each other. */
function covers(large: CopperZone, small: CopperZone): boolean {
  const [a, b] = [boxOf(large.pts), boxOf(small.pts)];
  if (a[0] > b[0] || a[1] > b[1] || a[2] < b[2] || a[3] < b[3]) return false;
  const [over, under] = [unite([large.pts]), unite([small.pts])];
  return regionArea(over) - regionArea(under) > SLIVER && regionArea(regionMinus(under, over)) < SLIVER;
}

/** Each wins over those before it: the later one, but a pour that a later one covers wholly stays in it. */
export function poursOn(zones: readonly CopperZone[], side: Side): CopperZone[] {
  const order: CopperZone[] = [];
  const own = zones.filter(zone => zone.layer === side && zone.pts.length >= 3);
  for (const zone of own) {
    const covered = order.filter(earlier => covers(zone, earlier));
    const others = order.filter(earlier => !covered.includes(earlier));
    order.splice(0, order.length, ...others, zone, ...covered);
  }
  return order;
}
