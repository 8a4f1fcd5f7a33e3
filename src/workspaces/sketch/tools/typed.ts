// Typed sizes become dimensions of the new shape, with their labels beside it.
import { A } from '../../../app/state';
import { evaluate } from '../../../base/expr';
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
import type { Making } from '../sketch-editor';

/** Pixels between a shape and the label of its size. */
const ASIDE = 34;

/** The value of a dimension; where the typed text names a parameter, the dimension follows it. */
export function typedAs(v: number, text = ''): { v: number; expr?: string } {
  const { named, value } = evaluate(text, A.params);
  return named && Math.abs(value - v) < 1e-9 ? { v, expr: text.trim() } : { v };
}

/** The label stands to the right of the line's way, unless the shape is known to lie there. */
export function typedLength(s: Making, e: LineEntity, field = 0, inside?: Vec2 | null): NewConstraint[] {
  const v = typedSize(s, field);
  if (!v) return [];
  const middle = entPt(e, 'm')!;
  const right = mul(perp(unit(lineDir(e))), -ASIDE * s.v.pixelSize());
  const out = inside && dot(sub(inside, middle), right) > 1e-9 ? mul(right, -1) : right;
  return [tie('len', [ref(e)], { ...typedAs(v, s.making.typed[field]!.text), lp: add(middle, out) })];
}

export function typedDiameter(s: Making, e: CircleEntity): NewConstraint[] {
  const v = typedSize(s);
  if (!v) return [];
  const lp = polar(e.c, e.r + ASIDE * s.v.pixelSize(), Math.PI / 4);
  return [tie('diam', [ref(e)], { ...typedAs(v, s.making.typed[0]!.text), lp })];
}

/** Half the typed width, on the round end of a shape. */
export function typedRadius(s: Making, e: ArcEntity): NewConstraint[] {
  const width = typedSize(s);
  if (!width) return [];
  const out = unit(sub(arcMid({ e }), e.c));
  const lp = add(e.c, mul(out, e.r + ASIDE * s.v.pixelSize()));
  return [tie('rad', [ref(e)], { ...typedAs(width / 2, `(${s.making.typed[0]!.text})/2`), lp })];
}
