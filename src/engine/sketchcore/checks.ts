// Whether curves and constraints from a file are what their types say.
import { type Check, having, isNumber, isPoint, isRecord, isText, listOf, maybe } from '../../base/checks';
import type { SketchEntity } from './types';

const place = isPoint(2);
/**
 * The ceiling bounds the corner array that `polyCorners` allocates, with one entry for each side.
 */
const sides: Check = n => isNumber(n) && (n as number) <= 10_000;
const turn = maybe(isNumber);

/**
 * Keyed by the union of kinds, so a kind added to `SketchEntity` without an entry here does not
 * compile.
 */
const FIELDS: Record<SketchEntity['t'], Record<string, Check>> = {
  line: { a: place, b: place },
  rect: { a: place, b: place },
  circle: { c: place, r: isNumber },
  arc: { c: place, r: isNumber, a0: isNumber, a1: isNumber },
  ellipse: { c: place, rx: isNumber, ry: isNumber, rot: turn },
  polygon: { c: place, r: isNumber, n: sides, rot: turn },
  point: { p: place },
  spline: { pts: listOf(place) },
  spline2: { pts: listOf(place), knots: maybe(listOf(isNumber)) },
  curve3: { pts: listOf(place) },
  conic: { a: place, b: place, apex: place, rho: maybe(isNumber) },
  text: { p: place, text: isText, size: maybe(isNumber), angle: turn, pathPts: maybe(listOf(place)) },
};

/**
 * The own-key test must come before the lookup: a `t` such as "toString" would otherwise reach an
 * inherited member of `FIELDS`.
 */
export const isEntity: Check = e =>
  isRecord(e) &&
  Object.hasOwn(FIELDS, e.t as string) &&
  having({ id: maybe(isText), ...FIELDS[e.t as SketchEntity['t']] })(e);

/**
 * `t` is checked only as text, not against a list of known kinds.
 */
export const isConstraint = having({
  t: isText,
  refs: listOf(having({ e: isText })),
  v: maybe(isNumber),
  expr: maybe(isText),
  lp: maybe(place),
  at: maybe(place),
  vals: maybe(listOf(isNumber)),
});
