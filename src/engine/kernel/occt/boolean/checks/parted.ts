// Whether a solid was cut apart wherever the tools go through it.
import { dist, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { bboxOverlap, roughBounds, timesHeld } from '../../measure';
import { Skin, trianglesOf } from '../../meshing';
import { bentSize } from './by-points';

/** Tells of the pieces of a solid that was cut apart by tools whether each lies all within a tool or all outside. */
export function partedBy(tools: readonly KernelShape[]): (piece: KernelShape) => boolean {
  const looks = tools.map(tool => {
    const fine = Math.max(0.001, PARTED * bentSize(tool));
    return { tool, fine, skin: new Skin(trianglesOf(tool, fine, 0.6)) };
  });
  return piece => {
    const fine = PARTED * dist(...roughBounds(piece));
    const own = new Skin(trianglesOf(piece, fine, 0.6));
    const within = own
      .points(200)
      .map(({ p, n }) => sub(p, scale(n, 3 * fine)))
      .filter(p => own.has(p) && !own.isNear(p, fine));
    return looks.every(({ tool, fine, skin }) => {
      if (!bboxOverlap(piece, tool)) return true;
      const [beside, clear] = [true, false].map(is => within.filter(p => skin.isNear(p, 2 * fine) === is));
      const isIn = (p: Vec3) => timesHeld([tool], p) > 0;
      // Of a piece that is small beside the tool, all may be too near to its skin for triangles to tell.
      const sides = [
        ...clear.map(p => ({ p, side: skin.has(p) })),
        ...someOf(beside).map(p => ({ p, side: isIn(p) })),
      ];
      // Triangles may be torn.
      const isSure = ({ p, side }: (typeof sides)[0]) => isIn(p) === side && timesHeld([piece], p) > 0;
      return ![true, false].every(is => someOf(sides.filter(({ side }) => side === is)).some(isSure));
    });
  };
}
const PARTED = 0.002;

/** The kernel takes a millisecond and more for each place. */
const someOf = <T>(all: readonly T[]): T[] => all.filter((_, i) => i % Math.ceil(all.length / 16) === 0);
