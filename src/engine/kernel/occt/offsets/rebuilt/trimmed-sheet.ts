// A free-form face that ends at a curve within its surface, as under a rounded edge, seen as if the surface ended there:
// its lines are drawn together so that the last one is that curve.
import { inSteps } from '../../../../../base/numbers';
import { add, dist, scale, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { pointsOnEdge } from '../../shape';
import { KernelFailure } from '../../runtime';
import { type Range, type Sheet, under } from './parallel';

/** As many as tell the curve to a thousandth of a micrometre. */
const STEPS = 128;
/** The shares of a surface at which the way to the first point of a curve begins. */
const STARTS = [0.02, 0.25, 0.5, 0.75, 0.98];

type Side = 'u' | 'v';
interface Place {
  u: number;
  v: number;
}

/**
 * The face lies between `edge` and `other`, on a surface that ends at both sides of them, or closes along them where they are
 * rings.
 */
export function trimmedAt(sheet: Sheet, edge: KernelShape, other: KernelShape): Sheet {
  const points = pointsOnEdge(edge, inSteps(STEPS));
  const places = placesOn(sheet, points);
  const [first, last] = [places[0], places.at(-1)!];
  const [along, across]: Side[] = Math.abs(last.u - first.u) > Math.abs(last.v - first.v) ? ['u', 'v'] : ['v', 'u']; // biome-ignore format: one line
  const [beyond] = placesOn(sheet, pointsOnEdge(other, [0, 0.3, 1]));
  const atEnd = first[across] > beyond[across];
  if (first[along] > last[along]) places.reverse();
  const knots = places.map((place): Knot => [place[along], place[across]]);
  const limit = curveThrough(closes(points) ? goneRound(knots, sheet.range[along]) : drawnOut(knots));
  const kept = sheet.range[across][atEnd ? 0 : 1];
  /** Where the share `s` of the way across lies, and how that changes along the curve and across. */
  const at = (t: number, s: number) => {
    const { value, slope } = limit(t);
    const share = atEnd ? s : 1 - s;
    return {
      place: { [along]: t, [across]: kept + share * (value - kept) } as unknown as Place,
      skew: share * slope,
      width: (atEnd ? 1 : -1) * (value - kept),
    };
  };
  const warped = (u: number, v: number, look: (place: Place) => ReturnType<Sheet['on']>) => {
    const { place, skew, width } = across === 'v' ? at(u, v) : at(v, u);
    const { p, n, du, dv } = look(place);
    const [way, over] = across === 'v' ? [du, dv] : [dv, du];
    const [a, b]: Vec3[] = [add(way, scale(over, skew)), scale(over, width)];
    return { p, n, du: across === 'v' ? a : b, dv: across === 'v' ? b : a };
  };
  return {
    range: { ...sheet.range, [across]: [0, 1] } as Range,
    on: (u, v) => warped(u, v, place => sheet.on(place.u, place.v)),
    behind: (u, v, depth) => warped(u, v, place => sheet.behind(place.u, place.v, depth)),
  };
}

const closes = (points: readonly Vec3[]): boolean => dist(points[0], points.at(-1)!) < 1e-6;

const BESIDE = 'the face ends beside its surface';

/** Each is looked for from where the last one was found. */
function placesOn(sheet: Sheet, points: Vec3[]): Place[] {
  const { range } = sheet;
  const within = ([from, to]: [number, number], share: number) => from + (to - from) * share;
  const starts = STARTS.flatMap(s => STARTS.map(t => ({ u: within(range.u, s), v: within(range.v, t) })));
  const find = (start: Place, p: Vec3): Place => {
    const { u, v } = under({ sheet, ...start, depth: 0 }, p);
    return { u, v };
  };
  const miss = ({ u, v }: Place, p: Vec3) => dist(sheet.on(u, v).p, p);
  const isOn = (side: Side, place: Place) => {
    const [low, high] = range[side];
    return place[side] > low - 1e-6 * (high - low) && place[side] < high + 1e-6 * (high - low);
  };
  const [from, ...others] = points.slice(1, -1);
  const found = starts.map(start => find(start, from)).filter(place => isOn('u', place) && isOn('v', place));
  if (!found.length) throw new KernelFailure(BESIDE);
  let place = found.reduce((a, b) => (miss(b, from) < miss(a, from) ? b : a));
  const places = [place, ...others.map(p => (place = find(place, p)))];
  if (places.some((one, i) => miss(one, points[i + 1]) > 1e-3)) throw new KernelFailure(BESIDE);
  // The first and last point of a ring may lie on a seam, and so at either end.
  return closes(points) ? places : [find(places[0], points[0]), ...places, find(place, points.at(-1)!)];
}

/** A place along the surface, and how far across the curve is there. */
type Knot = [along: number, across: number];

/** From the last to the first, where the surface closes. */
const goneRound = (knots: readonly Knot[], [from, to]: [number, number]): Knot[] =>
  [-1, 0, 1].flatMap(turn => knots.map(([t, value]): Knot => [t + turn * (to - from), value]));

/** With one more at each end, by which the curve has its slope there. */
function drawnOut(knots: readonly Knot[]): Knot[] {
  const before = (near: readonly Knot[]): Knot => {
    const t = 2 * near[0][0] - near[1][0];
    const share = (i: number) => near.reduce((all, [at], k) => (k === i ? all : (all * (t - at)) / (near[i][0] - at)), 1); // biome-ignore format: one line
    return [t, near.reduce((sum, [, value], i) => sum + value * share(i), 0)];
  };
  return [before(knots.slice(0, 4)), ...knots, before(knots.slice(-4).toReversed())];
}

/** A cubic between each two of the knots but the outermost. */
function curveThrough(ring: readonly Knot[]) {
  if (ring.some(([t], i) => i && t <= ring[i - 1][0])) throw new KernelFailure('the face ends across its surface'); // biome-ignore format: one line
  const slopeAt = (i: number) => {
    const [a, b, c] = ring.slice(i - 1, i + 2);
    const [before, after] = [(b[1] - a[1]) / (b[0] - a[0]), (c[1] - b[1]) / (c[0] - b[0])];
    return (before * (c[0] - b[0]) + after * (b[0] - a[0])) / (c[0] - a[0]);
  };
  return (t: number) => {
    const i = Math.max(
      2,
      Math.min(
        ring.length - 2,
        ring.findIndex(([at]) => at > t),
      ),
    );
    const [[t0, v0], [t1, v1]] = [ring[i - 1], ring[i]];
    const h = t1 - t0;
    const [m0, m1] = [slopeAt(i - 1) * h, slopeAt(i) * h];
    const x = (t - t0) / h;
    return {
      value: v0 + x * (m0 + x * (3 * (v1 - v0) - 2 * m0 - m1 + x * (2 * (v0 - v1) + m0 + m1))),
      slope: (m0 + x * (2 * (3 * (v1 - v0) - 2 * m0 - m1) + 3 * x * (2 * (v0 - v1) + m0 + m1))) / h,
    };
  };
}
