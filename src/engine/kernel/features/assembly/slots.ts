// A pin that is joined to the round end of a slot runs along that.
import { dist, dot, near3, norm, sub, type Vec3 } from '../../../../base/vec';
import { SAME_IN_SOLIDS } from '../../../../base/same-point';
import { arcOf, edgesOf, facesByEdge, isFlatFace, normalAt, segmentOf } from '../../occt';
import type { BodyRecord, KernelShape, Slot } from '../../types';

const HALF_TURN = { least: 3.1, most: 3.2 };

/** The slot that one of two parts has where a pin was joined to it. */
export function slotAt(sides: [bodies: readonly BodyRecord[], at: Vec3][]): Slot | undefined {
  const [first, second] = sides.map(([bodies, p]) => slotOn(bodies, p));
  const found = first ?? second;
  return found && { ...found, inSecond: !first };
}

/** From the middle of its end to that of the other one. */
function slotOn(bodies: readonly BodyRecord[], p: Vec3): Omit<Slot, 'inSecond'> | undefined {
  for (const { shape } of bodies)
    for (const edge of shape.faceted ? [] : edgesOf(shape)) {
      const arc = arcOf(edge);
      if (!arc || arc.sweep < HALF_TURN.least || arc.sweep > HALF_TURN.most) continue;
      if (!near3(arc.o, p, SAME_IN_SOLIDS) || !isHollow(shape, edge, arc)) continue;
      const d = norm(sub(arc.o, arc.middle));
      const length = lengthFrom(shape, arc.start, d);
      if (length) return { d, length };
    }
  return undefined;
}

/** The round end of a bar is no slot. */
const isHollow = (shape: KernelShape, edge: KernelShape, { o, middle }: { o: Vec3; middle: Vec3 }): boolean =>
  (facesByEdge(shape).get(edge) ?? []).some(
    face => !isFlatFace(face) && dot(normalAt(face, middle), sub(o, middle)) > 0,
  );

function lengthFrom(shape: KernelShape, start: Vec3, d: Vec3): number | undefined {
  for (const edge of edgesOf(shape)) {
    const ends = segmentOf(edge);
    const at = ends?.findIndex(end => near3(end, start, SAME_IN_SOLIDS)) ?? -1;
    if (!ends || at < 0) continue;
    const way = sub(ends[1 - at], ends[at]);
    if (near3(norm(way), d, 1e-4)) return dist(...ends);
  }
  return undefined;
}
