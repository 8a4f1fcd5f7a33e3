// Typed sizes become dimensions of the new shape, with their labels beside it.
import type { Vec2 } from '../../../base/vec';
import { add, dot, mul, perp, polar, sub, unit } from '../../../base/vec2';
import {
  type ArcEntity,
  arcMid,
  type CircleEntity,
  entPt,
  type LineEntity,
  lineDir,
} from '../../../engine/sketchcore';
import { typedSize } from '../live';
import { type NewConstraint, ref, tie } from '../shapes';
import type { Sketcher2 } from '../sketcher';

/** Pixels between a shape and the label of its size. */
const ASIDE = 34;

/** The label stands to the right of the line's way, unless the shape is known to lie there. */
export function typedLength(s: Sketcher2, e: LineEntity, field = 0, inside?: Vec2 | null): NewConstraint[] {
  const v = typedSize(s, field);
  if (!v) return [];
  const middle = entPt(e, 'm')!;
  const right = mul(perp(unit(lineDir(e))), -ASIDE * s.v.pixelSize());
  const out = inside && dot(sub(inside, middle), right) > 1e-9 ? mul(right, -1) : right;
  return [tie('len', [ref(e)], { v, lp: add(middle, out) })];
}

export function typedDiameter(s: Sketcher2, e: CircleEntity): NewConstraint[] {
  const v = typedSize(s);
  return v ? [tie('diam', [ref(e)], { v, lp: polar(e.c, e.r + ASIDE * s.v.pixelSize(), Math.PI / 4) })] : [];
}

/** Half the typed width, on the round end of a shape. */
export function typedRadius(s: Sketcher2, e: ArcEntity): NewConstraint[] {
  const width = typedSize(s);
  if (!width) return [];
  const out = unit(sub(arcMid({ e }), e.c));
  return [tie('rad', [ref(e)], { v: width / 2, lp: add(e.c, mul(out, e.r + ASIDE * s.v.pixelSize())) })];
}
