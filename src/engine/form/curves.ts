// Rings for a cage from curves: points at even distances, blended for a loft or carried along a path.
import { inSteps } from '../../base/numbers';
import { add, cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../base/vec';
import { between } from './cage';
import { rotated, tangentsOf } from './primitives';

/** A polyline. A closed one may or may not repeat its first point. */
export interface Curve {
  pts: Vec3[];
  closed: boolean;
}

function measured({ pts, closed }: Curve): { line: Vec3[]; reach: number[] } {
  const line = closed && dist(pts[0], pts.at(-1)!) > 1e-6 ? [...pts, pts[0]] : pts;
  let sum = 0;
  return { line, reach: line.map((p, i) => (sum += i ? dist(line[i - 1], p) : 0)) };
}

const curveLength = (curve: Curve): number => measured(curve).reach.at(-1)!;

/** `n` points at equal distances: both ends of an open curve, the start of a closed one once. */
export function pointsAlong(curve: Curve, n: number): Vec3[] {
  const { line, reach } = measured(curve);
  const steps = curve.closed ? n : n - 1;
  let i = 1;
  return Array.from({ length: n }, (_, k) => {
    const at = (reach.at(-1)! * k) / steps;
    while (i < line.length - 1 && reach[i] < at) i++;
    return between(line[i - 1], line[i], (at - reach[i - 1]) / (reach[i] - reach[i - 1] || 1));
  });
}

/** Into how many steps of about that length a curve is cut: two at least, none under a millimetre. */
export const stepCount = (curve: Curve, step: number): number =>
  Math.max(2, Math.round(curveLength(curve) / Math.max(1, step)));

export const evenSteps = (curve: Curve, step: number): Vec3[] =>
  pointsAlong(curve, stepCount(curve, step) + (curve.closed ? 0 : 1));

/**
 * Blends from one ring to another, whose points are put into the order that twists least. An open
 * one can only be turned round: begun in its middle it would jump from one end to the other.
 */
export function loftRings(from: Vec3[], to: Curve, spans: number): Vec3[][] {
  const orders = [to.pts, [...to.pts].reverse()].flatMap(ring =>
    to.closed ? ring.map((_, s) => [...ring.slice(s), ...ring.slice(0, s)]) : [ring],
  );
  const lengths = orders.map(ring => ring.reduce((sum, p, i) => sum + dist(from[i], p), 0));
  const best = orders[lengths.indexOf(Math.min(...lengths))];
  return inSteps(spans).map(t => from.map((p, i) => between(p, best[i], t)));
}

/** The profile at each point of the path, turned by the least rotation from the path's first direction. */
export function sweepRings(profile: readonly Vec3[], path: readonly Vec3[]): Vec3[][] {
  const tangents = tangentsOf(path, false);
  return tangents.map((t, i) => {
    const axis = cross(tangents[0], t);
    const cos = dot(tangents[0], t);
    // Where the path has turned right round, it has done so about the axis of its bend so far.
    const about = len(axis) < 1e-9 ? cross(tangents[0], tangents[Math.max(0, i - 1)]) : axis;
    const turn = (w: Vec3): Vec3 =>
      len(about) < 1e-9 ? scale(w, cos < 0 ? -1 : 1) : rotated(w, norm(about), Math.atan2(len(axis), cos));
    return profile.map(p => add(path[i], turn(sub(p, path[0]))));
  });
}
