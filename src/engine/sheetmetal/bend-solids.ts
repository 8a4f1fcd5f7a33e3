// The solids of a bend, drawn across it in its frame and extruded along it.
import { cross, dot, scale, type Vec2 } from '../../base/vec';
import { extrude, flatFace, type Stroke, strokeWire } from '../kernel/occt';
import { onPlane } from '../kernel/profiles';
import type { KernelShape } from '../kernel/types';
import { frameAt, inFrame } from './fold-maps';
import type { BendFrame, BendRecord } from './types';

export const lineTo = (to: Vec2): Stroke => ({ t: 'line', to });

/** The zone of a bend and a straight leg behind it. */
function bentProfile(xc: number, R: number, t: number, theta: number, leg: number): KernelShape {
  const at = (r: number, phi: number, along = 0): Vec2 => [
    xc + r * Math.sin(phi) + along * Math.cos(phi),
    R - r * Math.cos(phi) + along * Math.sin(phi),
  ];
  const straight = leg > 1e-6 ? [at(R + t, theta, leg), at(R, theta, leg)] : [];
  const strokes: Stroke[] = [
    { t: 'arc', via: at(R + t, theta / 2), to: at(R + t, theta) },
    ...[...straight, at(R, theta)].map(lineTo),
    { t: 'arc', via: at(R, theta / 2), to: at(R, 0) },
  ];
  return flatFace(strokeWire(at(R + t, 0), strokes, true));
}

const rectangle = (x0: number, x1: number, y0: number, y1: number): KernelShape =>
  flatFace(strokeWire([x0, y0], [lineTo([x1, y0]), lineTo([x1, y1]), lineTo([x0, y1])], true));

const flatProfile = (xc: number, t: number, length: number): KernelShape => rectangle(xc, xc + length, -t, 0);

/** A profile in x and y as a solid from s = a to b. */
function extrudeProfile(profile: KernelShape, frame: BendFrame, a: number, b: number): KernelShape {
  const n = cross(frame.w, frame.n);
  const o = inFrame(frame, [0, 0, dot(n, frame.u) > 0 ? a : b]);
  return extrude(onPlane(profile, { o, x: frame.w, n }), scale(n, b - a));
}

/** So that a cut leaves no skin on the sheet. */
export const OVER = 0.01;

/** A box through the sheet, from x0 to x1 and from s = a to b. */
export const localBox = (bend: BendFrame & { t: number }, x0: number, x1: number, a: number, b: number) =>
  extrudeProfile(rectangle(x0, x1, -bend.t - OVER, OVER), bend, a, b);

/** The zone of a bend, folded or flat, with a leg of some length. */
export function bendSolid(bend: BendRecord, leg: number): KernelShape {
  const { xc, R, t, theta, BA, a, b } = bend;
  const profile = bend.flat ? flatProfile(xc, t, BA + leg) : bentProfile(xc, R, t, theta, leg);
  return extrudeProfile(profile, bend, a, b);
}

/** What a flange or hem adds to its sheet: the zone, and behind it the leg, which is wider where the zone is notched. */
export function wallSolids(bend: BendRecord): KernelShape[] {
  const { notch, xc, BA, a, b, t, leg } = bend;
  if (!notch) return [bendSolid(bend, leg)];
  const narrow = Math.min(leg, Math.max(0, notch.length - BA));
  const foot = bendSolid({ ...bend, a: a + notch.a, b: b - notch.b }, narrow);
  if (leg - narrow < 1e-6) return [foot];
  const from = xc + BA + narrow;
  return [foot, extrudeProfile(rectangle(from, xc + BA + leg, -t, 0), frameAt(bend, bend.theta), a, b)];
}
