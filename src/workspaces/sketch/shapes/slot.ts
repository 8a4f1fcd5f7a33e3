// Slots, straight and along an arc, with the constraints that keep them whole.
import type { Vec2 } from '../../../base/vec';
import { add, mul, perp, polar, sub, TAU, unit } from '../../../base/vec2';
import { type ArcEntity, arcSweep, type LineEntity } from '../../../engine/sketchcore';
import { arc, construction, line, ref, type Shape, tie } from './shape';

export interface SlotParts {
  l1: LineEntity;
  l2: LineEntity;
  /** The end about the second centre, and the one about the first. */
  ar1: ArcEntity;
  ar2: ArcEntity;
  cl: LineEntity;
}

/** A straight slot of width `w` whose end arcs lie about `a` and `b`. */
export function makeSlot(a: Vec2, b: Vec2, w: number): Shape & { parts: SlotParts } {
  const u = unit(sub(b, a));
  const side = mul(perp(u), w / 2);
  const along = Math.atan2(u[1], u[0]);
  const quarter = TAU / 4;
  const l1 = line(sub(a, side), sub(b, side));
  const l2 = line(add(b, side), add(a, side));
  const ar1 = arc(b, w / 2, along - quarter, along + quarter);
  const ar2 = arc(a, w / 2, along + quarter, along + 3 * quarter);
  const cl = construction(line(a, b));
  return {
    parts: { l1, l2, ar1, ar2, cl },
    ents: [l1, l2, ar1, ar2, cl],
    cons: [
      tie('coincident', [ref(l1, 'b'), ref(ar1, 's')]),
      tie('coincident', [ref(ar1, 'e'), ref(l2, 'a')]),
      tie('coincident', [ref(l2, 'b'), ref(ar2, 's')]),
      tie('coincident', [ref(ar2, 'e'), ref(l1, 'a')]),
      tie('tangent', [ref(l1), ref(ar1)]),
      tie('tangent', [ref(l2), ref(ar1)]),
      tie('tangent', [ref(l1), ref(ar2)]),
      // Without it the second side could tilt and cut into its arc.
      tie('tangent', [ref(l2), ref(ar2)]),
      tie('equal', [ref(ar1), ref(ar2)]),
      tie('coincident', [ref(cl, 'a'), ref(ar2, 'c')]),
      tie('coincident', [ref(cl, 'b'), ref(ar1, 'c')]),
    ],
  };
}

export interface ArcSlotParts {
  cl: ArcEntity;
  outer: ArcEntity;
  inner: ArcEntity;
  /** The caps at the start and at the end of the centre arc. */
  cap1: ArcEntity;
  cap2: ArcEntity;
}

/** A slot along an arc. `w` has to be less than the arc's diameter. */
export function makeArcSlot(
  centre: Pick<ArcEntity, 'c' | 'r' | 'a0' | 'a1'>,
  w: number,
): Shape & { parts: ArcSlotParts } {
  const { c, r, a0 } = centre;
  const a1 = a0 + arcSweep(centre);
  const half = TAU / 2;
  const cl = construction(arc(c, r, a0, a1));
  const outer = arc(c, r + w / 2, a0, a1);
  const inner = arc(c, r - w / 2, a0, a1);
  const cap1 = arc(polar(c, r, a0), w / 2, a0 + half, a0);
  const cap2 = arc(polar(c, r, a1), w / 2, a1, a1 + half);
  return {
    parts: { cl, outer, inner, cap1, cap2 },
    ents: [cl, outer, inner, cap1, cap2],
    cons: [
      tie('coincident', [ref(cap1, 'e'), ref(outer, 's')]),
      tie('coincident', [ref(cap1, 's'), ref(inner, 's')]),
      tie('coincident', [ref(cap2, 's'), ref(outer, 'e')]),
      tie('coincident', [ref(cap2, 'e'), ref(inner, 'e')]),
      tie('concentric', [ref(outer), ref(inner)]),
      tie('concentric', [ref(outer), ref(cl)]),
      tie('coincident', [ref(cap1, 'c'), ref(cl, 's')]),
      tie('coincident', [ref(cap2, 'c'), ref(cl, 'e')]),
      tie('tangent', [ref(cap1), ref(outer)], { inner: true }),
      tie('tangent', [ref(cap2), ref(outer)], { inner: true }),
      // These also make the caps equal.
      tie('tangent', [ref(cap1), ref(inner)]),
      tie('tangent', [ref(cap2), ref(inner)]),
    ],
  };
}
