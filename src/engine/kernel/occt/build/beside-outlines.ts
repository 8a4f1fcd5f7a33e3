// What runs beside an outline with free curves, edge by edge. The kernel cuts such curves into dozens of pieces there,
// which later cost it minutes, or finds nothing; and what runs beside a circle it may lift off its plane.
import { inSteps } from '../../../../base/numbers';
import { add, cross, dist, dot, len, mid, norm, scale, segDist, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { arcThrough, circle, line, wireAlong } from './curves';
import { arcOf, curveType, edgesOf, planeOfFace, pointsOnEdge, tangentAt } from '../shape';
import { edgeThrough, missedBetween } from './spline-net';

interface Place {
  p: Vec3;
  way: Vec3;
}
/** An edge as it is passed on the way round: where that comes by, and its direction there. */
interface Stretch {
  edge: KernelShape;
  placesAt: (ts: readonly number[]) => Place[];
}

const PIECES = [32, 64, 128, 256];
const EXACT = 1e-4; // millimetres
const WOBBLE = 5e-3;
/** So far apart may edges end that meet: the kernel puts them together no better along the walls of some hollows. */
const JOINED = 2e-3;
/** Edges whose directions differ by less go on into each other. */
const STRAIGHT_ON = 0.01;
/** The cosine by which a way may turn at a corner: a little more than a right angle. */
const SHARPEST = -0.1;

/**
 * The outlines at a distance outside (or, when negative, inside) a flat face without holes; corners that open are mitred.
 * Undefined where others close, where the outline bends too tightly, or where it has no free curves, which the kernel
 * does as well.
 */
export function besideFree(face: KernelShape, distance: number): KernelShape[] | undefined {
  const edges = edgesOf(face);
  const { n } = planeOfFace(face);
  const round = edges.length === 1 && arcOf(edges[0]);
  if (round) {
    const r = round.r + distance;
    return r > EXACT ? [wireAlong([circle(round.o, n, r)])] : [];
  }
  if (edges.every(edge => ['LINE', 'CIRCLE'].includes(curveType(edge)))) return undefined;
  const stretches = wayRound(edges, n);
  const joints = stretches && jointsOf(stretches, scale(n, Math.sign(distance)));
  const made = joints && runningBeside(stretches, joints, n, distance);
  return made && [wireAlong(made)];
}

/**
 * The outline of a wall along an open way of curves in the XY plane, counter-clockwise, from `a` to `b` on the left of it.
 * Undefined where the wall is too thick for a bend, or where a corner beside a curve closes.
 */
export function outlineAlong(way: readonly KernelShape[], a: number, b: number): KernelShape | undefined {
  const stretches = wayAlong(way);
  if (!stretches) return undefined;
  const sides = [a, b].map(k => {
    const joints = jointsOf(stretches, scale(UP, -Math.sign(k)), true);
    return k ? joints && runningBeside(stretches, joints, UP, -k) : way;
  });
  const [left, right] = sides;
  const [start, end] = [stretches[0].placesAt([0])[0], stretches.at(-1)!.placesAt([1])[0]];
  const across = ({ p, way }: Place) => line(...([b, a].map(k => add(p, scale(cross(UP, way), k))) as [Vec3, Vec3])); // biome-ignore format: one line
  return left && right && wireAlong([...right, across(end), ...left, across(start)]);
}
const UP: Vec3 = [0, 0, 1];

/** Its edges. Joint i lies before stretch i; an open way has one more, behind the last. */
function runningBeside(
  stretches: readonly Stretch[],
  joints: readonly Joint[],
  n: Vec3,
  distance: number,
): KernelShape[] | undefined {
  const aside = ({ p, way }: Place) => add(p, scale(cross(way, n), distance));
  const tips = joints.map(({ end, start }) => end !== start && mitre(aside(end), aside(start), end.way, start.way)); // biome-ignore format: one line
  const beside = stretches.map(({ edge, placesAt }, i) => {
    const next = (i + 1) % joints.length;
    const [{ start }, { end }] = [joints[i], joints[next]];
    const [first, last] = [tips[i] || aside(start), tips[next] || aside(end)];
    if (curveType(edge) === 'LINE')
      return (ts: readonly number[]) => ts.map(t => add(first, scale(sub(last, first), t)));
    const led = fitted(placesAt, start, end);
    return (ts: readonly number[]) => led(ts).map(aside);
  });
  if (!staysClear(stretches, beside, Math.abs(distance))) return undefined;
  const isRing = joints.length === 1;
  const made = stretches.flatMap(({ edge }, i) => {
    const [before, after] = [tips[i], tips[(i + 1) % tips.length]];
    const [first, middle, last] = beside[i]([0, 0.5, 1]);
    const type = curveType(edge);
    if (type === 'LINE') return line(first, last);
    return [
      ...(before ? [line(before, first)] : []),
      type === 'CIRCLE' ? arcThrough(first, middle, last) : splineAlong(beside[i], isRing),
      ...(after ? [line(last, after)] : []),
    ];
  });
  return made.every(edge => edge !== undefined) ? made : undefined;
}

/** The places of an edge, shifted little by little so that it begins and ends where its neighbours do. */
function fitted(placesAt: Stretch['placesAt'], start: Place, end: Place): Stretch['placesAt'] {
  const [first, last] = placesAt([0, 1]);
  const shifts = (['p', 'way'] as const).map(key => [sub(start[key], first[key]), sub(end[key], last[key])]);
  const shifted = (v: Vec3, [a, b]: Vec3[], t: number) => add(v, add(scale(a, 1 - t), scale(b, t)));
  return ts =>
    placesAt(ts).map(({ p, way }, i) => ({
      p: shifted(p, shifts[0], ts[i]),
      way: norm(shifted(way, shifts[1], ts[i])),
    }));
}

/** Where two curves that end with a gap between them meet if they go straight on. */
function mitre(end: Vec3, start: Vec3, way: Vec3, next: Vec3): Vec3 {
  const gap = sub(start, end);
  return add(end, scale(way, dot(gap, gap) / dot(gap, add(way, next))));
}

/** A spline with so many points that it is exact between them. */
export function splineAlong(
  pointsAt: (ts: readonly number[]) => readonly Vec3[],
  isRing: boolean,
): KernelShape | undefined {
  for (const pieces of PIECES) {
    const points = pointsAt(inSteps(pieces));
    // With half of the points it is 16 times as far off.
    if (missedBetween(points, isRing) < 16 * EXACT) return edgeThrough(points, isRing);
  }
  // More points only follow a wobble, as the rims of some hollows have.
  const few = pointsAt(inSteps(PIECES[0]));
  return missedBetween(few, isRing) < WOBBLE ? edgeThrough(few, isRing) : undefined;
}

/** The edges one after the other, counter-clockwise seen from the tip of `n`. */
function wayRound(edges: readonly KernelShape[], n: Vec3): Stretch[] | undefined {
  const found = wayAlong(edges);
  if (!found) return undefined;
  const points = found.flatMap(({ placesAt }) => placesAt(inSteps(8)).map(({ p }) => p));
  const twice = points.reduce((sum, p, i) => sum + dot(n, cross(sub(p, points[0]), sub(points[(i + 1) % points.length], points[0]))), 0); // biome-ignore format: one line
  return twice > 0 ? found : found.toReversed().map(turnedRound);
}

/** The edges as they are passed by one who sets out where the first begins. */
function wayAlong(edges: readonly KernelShape[]): Stretch[] | undefined {
  const left = edges.map(edge => ({ edge, ends: pointsOnEdge(edge, [0, 1]) }));
  const found: Stretch[] = [];
  let at = left[0].ends[0];
  while (left.length) {
    const gaps = left.map(({ ends }) => Math.min(...ends.map(end => dist(end, at))));
    const gap = Math.min(...gaps);
    if (gap > JOINED) return undefined;
    const [{ edge, ends }] = left.splice(gaps.indexOf(gap), 1);
    const isForward = dist(ends[0], at) === gap;
    found.push(stretchOf(edge, isForward));
    at = ends[isForward ? 1 : 0];
  }
  return found;
}

const stretchOf = (edge: KernelShape, isForward: boolean): Stretch => ({
  edge,
  placesAt: ts => {
    const own = isForward ? ts : ts.map(t => 1 - t);
    return pointsOnEdge(edge, own).map((p, i) => ({ p, way: scale(tangentAt(edge, own[i]), isForward ? 1 : -1) })); // biome-ignore format: one line
  },
});

const turnedRound = ({ edge, placesAt }: Stretch): Stretch => ({
  edge,
  placesAt: ts => placesAt(ts.map(t => 1 - t)).map(({ p, way }) => ({ p, way: scale(way, -1) })),
});

interface Joint {
  end: Place;
  start: Place;
}

/** Where each edge begins and the one before it ends: one and the same but at corners, which have to open to `side`. */
function jointsOf(stretches: readonly Stretch[], side: Vec3, isOpen = false): Joint[] | undefined {
  const ends = stretches.map(({ placesAt }) => placesAt([0, 1]));
  const joints = ends.map(([start], i): Joint => {
    if (isOpen && !i) return { end: start, start };
    const [, end] = ends.at(i - 1)!;
    if (len(sub(end.way, start.way)) > STRAIGHT_ON) return { end, start };
    const shared = { p: mid(end.p, start.p), way: norm(add(end.way, start.way)) };
    return { end: shared, start: shared };
  });
  const isLine = (i: number) => curveType(stretches.at(i)!.edge) === 'LINE';
  const opens = ({ end, start }: Joint, i: number) =>
    end === start ||
    (dot(end.way, start.way) > SHARPEST &&
      (dot(cross(end.way, start.way), side) > 0 || (isOpen && isLine(i - 1) && isLine(i))));
  if (!joints.every(opens)) return undefined;
  const [, last] = ends.at(-1)!;
  return isOpen ? [...joints, { end: last, start: last }] : joints;
}

const STEPS = inSteps(48);

/** Whether what runs beside an outline folds over nowhere, and comes nowhere nearer to it. */
function staysClear(
  stretches: readonly Stretch[],
  beside: readonly ((ts: readonly number[]) => Vec3[])[],
  distance: number,
): boolean {
  const own = stretches.map(({ placesAt }) => placesAt(STEPS));
  const points = beside.map(pointsAt => pointsAt(STEPS));
  const goesOn = points.every((row, i) =>
    row.slice(1).every((p, k) => dot(sub(p, row[k]), own[i][k].way) > 0),
  );
  const sides = own.flatMap(places => places.slice(1).map(({ p }, k) => [places[k].p, p]));
  // Between its points an outline bulges a little.
  const least = 0.98 * distance - EXACT;
  return goesOn && points.flat().every(p => sides.every(([a, b]) => segDist(p, a, b) > least));
}
