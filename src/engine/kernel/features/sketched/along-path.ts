// Solids drawn by a section that travels along a path. The kernel makes some that run through
// themselves, and says nothing: whether the section can go there is found out here.
import { clamp, inSteps, toDegrees } from '../../../../base/numbers';
import {
  add,
  angleAbout,
  cross,
  dist,
  dot,
  len,
  m4I,
  m4Move,
  m4Mul,
  m4Pt,
  m4Rot,
  type Mat4,
  norm,
  scale,
  squareTo,
  sub,
  type Vec3,
} from '../../../../base/vec';
import {
  curveType,
  edgesOf,
  facesOf,
  fuse,
  isClosed,
  isFlatFace,
  isValid,
  lengthOf,
  loft,
  meetsItself,
  moved,
  partOfEdge,
  planeOfFace,
  pointsOnEdge,
  roughBounds,
  runsThroughItself,
  type SweepOptions,
  sweep,
  tangentAt,
  wireOf,
  wiresOfFace,
} from '../../occt';
import type { KernelShape } from '../../types';
import { warn } from '../../evaluation';

/** A point of a path and the direction of travel there. */
interface Place {
  p: Vec3;
  t: Vec3;
}

/** Steps along a curved edge. On a full circle the path turns by 3 degrees in each. */
const STEPS = 120;

const TOO_SHARP = 'The path bends too sharply for this profile — draw a wider bend or a smaller profile';

/** The sheet that a wire with the normal `n` draws along a path. */
export function ledSheet(
  section: KernelShape,
  n: Vec3,
  path: KernelShape,
  options: SweepOptions,
): KernelShape {
  // The kernel fails to set a straight line square to a path, and `squareOn` has done it.
  const square = options.square && !isStraight(section);
  const sheet = sweep(section, path, { ...options, square, sheet: true });
  if (options.parallel || options.rail) return sheet;
  const edges = edgesOf(path).map(edge => placesOn(edge));
  // Folded over, it may take the window minutes to show it. A tube may then meet itself in two points only, which
  // `meetsItself` does not see; an open curve may lie all on the outer side of the bend.
  const folded = whyFolded(section, n, edges, options.transition === 'round');
  if (folded && (isClosed(section) || meetsItself(sheet))) throw new Error(folded);
  return sheet;
}

/** Leads a closed wire with the normal `n` along a path. */
export function led(section: KernelShape, n: Vec3, path: KernelShape, options: SweepOptions): KernelShape {
  const edges = edgesOf(path).map(edge => placesOn(edge));
  const places = edges.flat();
  if (options.parallel && !rises(places, n))
    throw new Error(
      'A parallel profile cannot follow a path that turns back or runs in its plane — choose Perpendicular',
    );
  const isTurned = !options.parallel && !options.rail;
  const folded = isTurned && whyFolded(section, n, edges, options.transition === 'round');
  if (folded) throw new Error(folded);
  const [first, last] = [places[0], places.at(-1)!];
  const isRing = edges.length === 1 && dist(first.p, last.p) < 1e-6 && dot(first.t, last.t) > 0.9;
  const around = () => ledAround(section, n, edgesOf(path)[0]);
  const isBent = !isFlat(places);
  // In a plane the natural frame is the one that does not turn, but for flipping over in an S.
  const along = () => sweep(section, path, { ...options, frenet: options.frenet && isBent });
  const ways = !isTurned || !isRing ? [along] : isBent ? [around] : [along, around];
  for (const way of ways) {
    const solid = way();
    if (!isValid(solid)) continue;
    if (!isTurned || !options.square || !comesBack(path, reachOf(section)) || !runsThroughItself(solid))
      return solid;
    return inHalves(section, n, path, options);
  }
  throw new Error(
    'The profile runs into itself on this path — make it smaller, or close the path without a corner',
  );
}

const CROSSED =
  'The sweep would run through itself — lead the path farther apart, or make the profile smaller';

/**
 * A solid that runs through itself breaks what is joined to it later. So the path is cut in its middle, and the two
 * solids are united: the second begins with the section in which the first ends.
 */
function inHalves(section: KernelShape, n: Vec3, path: KernelShape, options: SweepOptions): KernelShape {
  const edges = edgesOf(path);
  const middle = edges.length >> 1;
  const halves = [0, 0.5].map(t => partOfEdge(edges[middle], t, t + 0.5));
  const [ahead, behind] = [wireOf([...edges.slice(0, middle), halves[0]]), wireOf([halves[1], ...edges.slice(middle + 1)])]; // biome-ignore format: one line
  const first = led(section, n, ahead, options);
  const [at] = pointsOnEdge(halves[1], [0]);
  const t = tangentAt(halves[1], 0);
  const end = facesOf(first).find(face => isFlatFace(face) && Math.abs(dot(sub(planeOfFace(face).o, at), t)) < 1e-4 && Math.abs(dot(planeOfFace(face).n, t)) > 0.9999); // biome-ignore format: one line
  if (!end) throw new Error(CROSSED);
  return fuse([first, led(wiresOfFace(end).outer, t, behind, options)]);
}

/** How far a section reaches from its middle. */
function reachOf(section: KernelShape): number {
  const [min, max] = roughBounds(section);
  return dist(min, max) / 2;
}

/** Whether a path comes so near to itself again that what is led along it may meet. */
function comesBack(path: KernelShape, reach: number): boolean {
  const points = edgesOf(path).flatMap(edge =>
    pointsOnEdge(edge, inSteps(Math.ceil(Math.min(STEPS / 2, (2 * lengthOf(edge)) / reach)))),
  );
  let way = 0;
  const along = points.map((p, i) => (way += i ? dist(p, points[i - 1]) : 0));
  return points.some((p, i) =>
    points.slice(i + 1).some((q, k) => dist(p, q) < 2.2 * reach && along[i + 1 + k] - along[i] > 4 * reach),
  );
}

/**
 * How sections with the normal `n`, and what lies in their plane, are to be turned to be square to the path where it goes
 * through that plane, and their normal then. The kernel turns half of all sections the wrong way round, so that they come
 * out as their mirror image, and each hole by itself.
 */
export function squareOn(sections: KernelShape[], n: Vec3, path: KernelShape): { turn: Mat4; n: Vec3 } {
  const middle = middleOf(sections.flatMap(edgesOf).flatMap(edge => pointsOnEdge(edge, EVENLY)));
  const edges = edgesOf(path);
  const places = edges.map(edge => placesOn(edge));
  const start = startOf(middle, n, places);
  const edge = edges[start.edge];
  const isLine = curveType(edge) === 'LINE';
  const isAlong = Math.abs(dot(tangentAt(edge, start.at), n)) < LIES_IN;
  // Of the two ways to turn what lies along its path neither is wrong. At the start, and only there, the kernel does it.
  if (isAlong && !start.edge && start.at < 1e-6) return { turn: m4I(), n };
  const at = isLine || isAlong ? start.at : crossing(edge, start.at, middle, n);
  const place = placeOn(edge, at);
  const turn = turnOnto(middle, n, place, edges);
  if (!isCorner(place, edges)) return { turn, n: place.t };
  // There the kernel may take it for a section of the other edge.
  const inside = placeOn(edge, at + (at < 0.5 ? 1 : -1) * (isLine ? 0.5 : 1 / STEPS));
  return { turn: m4Mul(motion(place, inside), turn), n: inside.t };
}
const EVENLY = [1, 3, 5, 7].map(i => i / 8);
/** The sine of the angle between a path and the plane of a section that it runs in. */
const LIES_IN = 0.01;

/** Turns what lies around `middle` with the normal `n` to be square to the path at a place, and sets it there. */
function turnOnto(middle: Vec3, n: Vec3, { p, t }: Place, edges: readonly KernelShape[]): Mat4 {
  const rise = dot(t, n);
  const isLyingIn = Math.abs(rise) < LIES_IN;
  const ahead = !isLyingIn && rise < 0 ? scale(t, -1) : t;
  const hinge = cross(n, ahead);
  const isSquare = len(hinge) < 1e-9;
  const gap = isLyingIn ? 0 : dot(sub(middle, p), n) / rise;
  // Along lines it may go ahead of the path, or behind it. In a bend it would swing out there.
  const areLines = edges.every(edge => curveType(edge) === 'LINE');
  if (!areLines && Math.abs(gap) > SEEN)
    warn(
      `The profile lies ${Number(Math.abs(gap).toPrecision(2))} mm off the end of the path, and was moved onto it`,
    );
  if (isSquare && (areLines || Math.abs(gap) < 1e-6)) return m4I();
  const turn = isSquare ? m4I() : m4Rot(toDegrees(Math.atan2(len(hinge), dot(ahead, n))), middle, hinge);
  if (areLines && edges.length === 1) return turn;
  const along = dot(sub(p, middle), t) + (areLines ? gap : 0);
  return m4Mul(m4Move(scale(t, along)), turn);
}
const SEEN = 0.05;

const placeOn = (edge: KernelShape, at: number): Place => ({
  p: pointsOnEdge(edge, [at])[0],
  t: tangentAt(edge, at),
});

/** Whether an edge begins or ends at a place with another direction. */
const isCorner = ({ p, t }: Place, edges: readonly KernelShape[]): boolean =>
  edges.some(edge =>
    [0, 1].some(
      end => dist(pointsOnEdge(edge, [end])[0], p) < 1e-6 && len(cross(tangentAt(edge, end), t)) > 1e-6,
    ),
  );

const middleOf = (points: Vec3[]): Vec3 => scale(points.reduce(add), 1 / points.length);

function isStraight(section: KernelShape): boolean {
  const [a, ...others] = edgesOf(section).flatMap(edge => pointsOnEdge(edge, [0, 0.5, 1]));
  const far = others.reduce((b, c) => (dist(a, c) > dist(a, b) ? c : b));
  return others.every(p => len(cross(sub(far, a), sub(p, a))) < 1e-6 * dist(a, far));
}

const placesOn = (edge: KernelShape, start = 0): Place[] => {
  const steps = curveType(edge) === 'LINE' ? 1 : STEPS;
  const ts = Array.from({ length: steps + 1 }, (_, i) => start + i / steps).map(t => (t > 1 ? t - 1 : t));
  return pointsOnEdge(edge, ts).map((p, i) => ({ p, t: tangentAt(edge, ts[i]) }));
};

/** True when each place lies further along `n` than the last one, or each further back. */
function rises(places: Place[], n: Vec3): boolean {
  const steps = places.slice(1).map(({ p }, i) => sub(p, places[i].p));
  const way = Math.sign(dot(sub(places.at(-1)!.p, places[0].p), n));
  return steps.every(step => len(step) < 1e-9 || way * dot(step, n) > 1e-6 * len(step));
}

function isFlat(places: Place[]): boolean {
  const sides = places.map(({ t }) => cross(places[0].t, t));
  const side = sides.reduce((a, b) => (len(b) > len(a) ? b : a));
  return len(side) < 1e-6 || places.every(({ t }) => Math.abs(dot(t, side)) < 1e-5 * len(side));
}

// ---------- travelling square to the path, turned no more than it must

/** The motion from one place to another. */
function motion(a: Place, b: Place): Mat4 {
  const move = m4Move(sub(b.p, a.p));
  const hinge = cross(a.t, b.t);
  const angle = Math.atan2(len(hinge), dot(a.t, b.t));
  return len(hinge) < 1e-12 ? move : m4Mul(move, m4Rot(toDegrees(angle), a.p, hinge));
}

/** Sets a section square to the path at a place. */
const squaring = (n: Vec3, { p, t }: Place): Mat4 =>
  motion({ p, t: dot(n, t) < 0 ? scale(n, -1) : n }, { p, t });

/**
 * The edge, and the share of it, that a section starts from: where the path goes through its plane near its middle, or is
 * nearest to that if all of it lies in the plane. At a corner it is the edge that is squarer to the section.
 */
function startOf(middle: Vec3, n: Vec3, edges: Place[][]): { edge: number; at: number } {
  const height = ({ p }: Place) => dot(sub(p, middle), n);
  const liesIn = edges.flat().every(place => Math.abs(height(place)) < 1e-4);
  const starts = edges.flatMap((places, edge) =>
    places.slice(1).map((b, i) => {
      const a = places[i];
      const step = sub(b.p, a.p);
      const way = liesIn
        ? dot(sub(middle, a.p), step) / dot(step, step)
        : height(a) / (height(a) - height(b));
      const share = clamp(way || 0, 0, 1);
      const p = add(scale(a.p, 1 - share), scale(b.p, share));
      const far = dist(p, middle) + 10 * Math.abs(dot(sub(p, middle), n)) - 1e-6 * Math.abs(dot(a.t, n));
      return { edge, at: (i + share) / (places.length - 1), far };
    }),
  );
  return starts.reduce((a, b) => (b.far < a.far ? b : a));
}

const outlineOf = (section: KernelShape): Vec3[] =>
  edgesOf(section).flatMap(edge => {
    const steps = curveType(edge) === 'LINE' ? 1 : 32;
    return pointsOnEdge(
      edge,
      Array.from({ length: steps }, (_, i) => i / steps),
    );
  });

/** Of a profile that could follow the path if it sat on it, it is not the path that is at fault. */
function whyFolded(section: KernelShape, n: Vec3, edges: Place[][], round: boolean): string | undefined {
  const places = edges.flat();
  const { start, beside } = seatOf(section, n, edges);
  if (!foldsOver(beside, start, places, round)) return undefined;
  const middle = middleOf(beside);
  const way = norm(middle);
  const isOff = beside.every(p => dot(p, way) > SEEN);
  const onPath = beside.map(p => sub(p, middle));
  if (!isOff || foldsOver(onPath, start, places, round)) return TOO_SHARP;
  const off = Number(len(middle).toPrecision(3));
  return `The profile does not lie on the path but ${off} mm beside it, and cannot follow its bends from there — move it onto the path`;
}

/** The place of the path that a section starts from, and its outline, square to the path and seen from there. */
function seatOf(section: KernelShape, n: Vec3, edges: Place[][]): { start: number; beside: Vec3[] } {
  const places = edges.flat();
  const outline = outlineOf(section);
  const { edge, at } = startOf(middleOf(outline), n, edges);
  const start = edges.slice(0, edge).flat().length + Math.round(at * (edges[edge].length - 1));
  const { p: o, t } = places[start];
  const square = squaring(n, places[start]);
  const beside = outline.map(p => m4Pt(square, p)).map(p => sub(p, o));
  return { start, beside: beside.map(p => sub(p, scale(t, dot(p, t)))) };
}

/** True where a bend is so sharp that the inner side of an outline would have to travel backwards. */
function foldsOver(beside: Vec3[], start: number, places: Place[], round: boolean): boolean {
  const toFirst = places
    .slice(0, start)
    .reduceRight((m, place, i) => m4Mul(motion(places[i + 1], place), m), m4I());
  let points = beside.map(p => m4Pt(toFirst, add(places[start].p, p)));
  return places.slice(1).some((place, i) => {
    const from = places[i];
    const m = motion(from, place);
    const next = points.map(p => m4Pt(m, p));
    // At a corner the section turns on the spot, and cuts the straight pieces beside it short.
    const before = (p: Vec3) => mitre(sub(p, from.p), from.t, places[i - 1]?.t);
    const after = (p: Vec3) => mitre(sub(p, from.p), from.t, places[i + 2]?.t);
    const isStraight = dist(from.t, place.t) < 1e-9;
    const cutOff = (p: Vec3) =>
      round ? Math.max(0, before(p)) - Math.min(0, after(p)) : before(p) - after(p);
    const folds =
      dist(from.p, place.p) > 1e-9 &&
      next.some((p, k) => dot(sub(p, points[k]), from.t) - (isStraight ? cutOff(points[k]) : 0) < 1e-9);
    points = next;
    return folds;
  });
}

/** How far along `t` a point beside the path lies on the plane halfway between two directions. */
const mitre = (beside: Vec3, t: Vec3, other = t): number => -dot(beside, other) / (1 + dot(t, other));

/**
 * Around a closed curve that does not lie in a plane, the kernel brings the section back turned. Here
 * that turn is spread over the whole way.
 */
function ledAround(section: KernelShape, n: Vec3, ring: KernelShape): KernelShape {
  const outline = outlineOf(section);
  const { at: first } = startOf(middleOf(outline), n, [placesOn(ring)]);
  const places = placesOn(ring, crossing(ring, first, outline[0], n));
  const ways = [m4I()];
  for (let i = 0; i < STEPS; i++) ways.push(m4Mul(motion(places[i], places[i + 1]), ways[i]));
  const [{ p, t }] = places;
  const side = squareTo(t);
  const back = sub(m4Pt(ways[STEPS], add(p, side)), p);
  const turn = angleAbout(t, back, side);
  const square = squaring(n, places[0]);
  const sections = ways
    .slice(0, STEPS)
    .map((way, i) => moved(section, m4Mul(m4Mul(way, m4Rot((turn * i) / STEPS, p, t)), square)));
  return loft([...sections, sections[0]], { matched: true });
}

/** Where a curve goes through a plane, near a parameter that is one step off at most. */
function crossing(curve: KernelShape, near: number, o: Vec3, n: Vec3): number {
  const isRing = isClosed(curve);
  const within = (t: number) => (isRing ? t - Math.floor(t) : clamp(t, 0, 1));
  const height = (t: number) => dot(sub(pointsOnEdge(curve, [within(t)])[0], o), n);
  let [low, high] = [near - 1 / STEPS, near + 1 / STEPS];
  const below = Math.sign(height(low));
  if (below === Math.sign(height(high))) return near;
  for (let i = 0; i < 40; i++) {
    const middle = (low + high) / 2;
    if (Math.sign(height(middle)) === below) low = middle;
    else high = middle;
  }
  return within(low);
}
