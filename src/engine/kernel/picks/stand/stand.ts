// How a face lies on what it stands on. Two of these tell whether it was moved or turned as a whole, which takes
// along what is on it, or has only grown or been cut, which does not.
import { addTo, groupBy } from '../../../../base/maps';
import { roundTo } from '../../../../base/numbers';
import {
  add,
  angleAbout,
  cross,
  dist,
  dot,
  len,
  m4Dir,
  m4I,
  m4Inverse,
  m4Move,
  m4Pt,
  type Mat4,
  mid,
  near3,
  norm,
  scale,
  squareTo,
  sub,
  turnOnto,
  type Vec3,
} from '../../../../base/vec';
import { evaluation } from '../../evaluation';
import {
  attempt,
  centreOf,
  circleOf,
  digest,
  edgesOf,
  isFlatFace,
  normalAt,
  outerWireOf,
  partsOf,
  placeOfVertex,
  pointsOnEdge,
  segmentOf,
  spanIn,
  wireCount,
} from '../../occt';
import type { FaceStand, KernelShape } from '../../types';
import { allAround, isRounding, nameText } from '../near/names';
import { facesBeyond } from '../near/near';
import { cutOffFrom, type PieceOfFace, piecesOfFace } from '../near/apart';
import { curvedWalls, movedWith } from './curved-walls';
import { moveBetween } from './rigid-move';
import { crossing, crossingOf, type Level } from './walls';
import { wholeSurface, withSurface } from './whole-surface';
import { liesClearlyWithin } from '../near/within-flat-face';

/** A straight side of a flat face, and what lies beyond it. */
interface Side {
  beyond: string;
  /** That is copied there. */
  source: string;
  /** With the face on its left. */
  way: Vec3;
  length: number;
}

/** The outline of a face in a frame. */
interface Outline extends Level {
  shape: KernelShape;
  /** Those that came apart from it, and of these the ones with pieces of the face. */
  others: readonly KernelShape[];
  shapes: KernelShape[];
  frame: Mat4;
  /** All around it, those by which it is measured first. */
  bounds: Bound[];
  points: Vec3[];
  /** The longest first. */
  sides: Side[];
  marks?: Record<string, Vec3>;
  surface?: FaceStand['surface'];
  /** The features that made the face. */
  makers: string[];
  /** Asked for by each of many holes in a face. */
  stand?: FaceStand;
  asked?: { key: string; at: (number | undefined)[] };
}

/** The directions in which a face is measured: along its longest side, across, and out of it. */
type Axes = [Vec3, Vec3, Vec3];
const axesOf = ({ x, n }: Pick<FaceStand, 'x' | 'n'>): Axes => [x, cross(n, x), n];

const SAME = 1e-4;
const SAME_ANGLE = 1e-3;

const outlines = new WeakMap<KernelShape, Map<string, Outline>>();

/** Of what several features made, `maker` names the one whose part is meant. */
function outlineOf(shape: KernelShape, face: KernelShape, frame: Mat4, maker = ''): Outline {
  const all = outlines.get(face) ?? new Map<string, Outline>();
  const known = all.get(maker);
  const others = cutOffFrom(shape);
  const isKnown = known?.frame === frame && known.shape === shape && known.others.length === others.length;
  if (isKnown && others.every((one, i) => one === known.others[i])) return known;
  const back = m4Inverse(frame);
  const pieces = piecesOfFace(shape, face, others);
  const bounds = pieces.flatMap(boundsOf);
  const surface = isFlatFace(face) ? undefined : wholeSurface(face, back);
  const makers = makersOf(maker.split('@')[0] || nameText(face));
  // A side that two parts share as well does not tell how far one of them reaches.
  const isAlone = ({ beyond }: Bound) => !!beyond && makersOf(beyond).every(one => one === makers[0]);
  const alone = maker ? bounds.filter(isAlone) : [];
  const rim =
    alone.length && !isOneLine(alone)
      ? alone
      : rimOf(makers, bounds, surface?.along && m4Dir(frame, surface.along));
  const points = rim.flatMap(({ edge }) => pointsOf(edge)).map(p => m4Pt(back, p));
  const outline: Outline = {
    shape,
    others,
    shapes: [...new Set([shape, ...pieces.map(piece => piece.shape)])],
    frame,
    back,
    bounds: [...new Set([...rim, ...bounds])],
    points,
    sides: [],
    height: 0,
    makers,
  };
  if (isFlatFace(face) && points.length) {
    outline.n = norm(m4Dir(back, normalAt(face)));
    outline.height = dot(points[0], outline.n);
    outline.sides = sidesOf(rim, points, outline.n, back);
  } else Object.assign(outline, { marks: marksOf(rim, back), surface });
  outlines.set(face, all.set(maker, outline));
  return outline;
}

interface Bound extends PieceOfFace {
  edge: KernelShape;
  /** The face on the other side, and its name; of a seam there is none. */
  wall?: KernelShape;
  beyond?: string;
}

/**
 * The edges around a face. What another feature has cut out of it, such as a keyway from the end of a shaft, may
 * move while the face does not: edges to faces of its own feature come first.
 */
function rimOf(makers: string[], all: Bound[], along?: Vec3): Bound[] {
  const own = all.filter(({ beyond }) => beyond && isBy(makers, beyond));
  const between = all.filter(({ beyond }) => beyond !== undefined);
  // The round of a pin that became one with the face later does not tell how far that belongs.
  const place = (maker: string) => evaluation.features.findIndex(({ id }) => id === maker) >>> 0;
  const [first] = makers.toSorted((a, b) => place(a) - place(b));
  const lasting = own.filter(({ edge, beyond }) => segmentOf(edge) || isBy([first], beyond!));
  const isPart = isOneLine(lasting) || (along && isOneEnd(lasting, along));
  return [isPart ? [] : lasting, between, all].find(some => some.length) ?? [];
}

/** As on a sheet with walls on all its edges but one: that one does not tell how far the sheet reaches. */
function isOneLine(rim: Bound[]): boolean {
  const lines = rim.map(({ edge }) => segmentOf(edge));
  if (!rim.length || !lines.every(line => line !== null)) return false;
  const [a, ...others] = lines.flat();
  const way = norm(sub(others[0], a));
  return others.every(p => len(cross(way, sub(p, a))) < SAME);
}

/** As on a shaft with a chamfer at its other end. */
function isOneEnd(rim: Bound[], along: Vec3): boolean {
  const ends = rim.flatMap(({ edge }) => pointsOf(edge)).map(p => dot(p, along));
  return ends.every(end => Math.abs(end - ends[0]) < SAME);
}

function boundsOf({ shape, face }: PieceOfFace): Bound[] {
  const outline = outlineEdges(face);
  const others = facesBeyond(shape, face, outline);
  return outline.map((edge, i) => ({
    ...{ shape, face },
    edge,
    wall: others[i],
    beyond: others[i] && nameText(others[i]),
  }));
}

const outlineEdges = (face: KernelShape): readonly KernelShape[] =>
  wireCount(face) < 2 ? edgesOf(face) : (attempt(() => edgesOf(outerWireOf(face))) ?? []);

const makersOf = (name: string): string[] => name.split(/[+|]/).map(one => one.split('.')[0]);
const isBy = (makers: string[], name: string) => makersOf(name).some(maker => makers.includes(maker));

/** The names of the round walls in whose circles a place on a face lies: it is on the hub, whatever stands on the rim. */
export const roundWallsAround = (shape: KernelShape, face: KernelShape, p: Vec3): string[] =>
  boundsOf({ shape, face }).flatMap(({ edge, beyond }) => {
    const circle = beyond ? circleOf(edge) : null;
    return circle && dist(circle.o, p) < circle.r ? [beyond!] : [];
  });

/** Round edges grow about their centres. */
function pointsOf(edge: KernelShape): Vec3[] {
  const line = segmentOf(edge);
  if (line) return line;
  const centre = centreOf(edge);
  return centre ? [centre] : pointsOnEdge(edge, [0, 0.25, 0.5, 0.75, 1]);
}

function sidesOf(rim: Bound[], points: Vec3[], n: Vec3, back: Mat4): Side[] {
  const middle = meanOf(points);
  const sides = rim.flatMap(({ face, edge, beyond }) => {
    const line = beyond ? segmentOf(edge) : null;
    if (!line) return [];
    const [a, b] = line.map(p => m4Pt(back, p));
    const way = norm(sub(b, a));
    const isLeft = isOnLeft(face, line) ?? dot(cross(n, way), sub(middle, a)) > 0;
    const source = beyond!.replace(/@[^+|]*/g, '');
    return { beyond: digest(beyond!), source, way: isLeft ? way : scale(way, -1), ends: [a, b] };
  });
  return [...groupBy(sides, ({ beyond, way }) => `${beyond} ${way.map(v => v.toFixed(5))}`).values()]
    .map(parts => {
      const [{ beyond, source, way }] = parts;
      // What a groove has parted is as long as before.
      const along = parts.flatMap(part => part.ends).map(p => dot(p, way));
      return { beyond, source, way, length: roundTo(Math.max(...along) - Math.min(...along), 3) };
    })
    .sort((a, b) => b.length - a.length || (a.beyond < b.beyond ? -1 : 1));
}

const BESIDE = 0.005;

/** Whether a flat face lies to the left of one of its edges; undefined where it is too narrow to tell. */
function isOnLeft(face: KernelShape, [a, b]: Vec3[]): boolean | undefined {
  const aside = scale(norm(cross(normalAt(face), sub(b, a))), BESIDE);
  const isIn = (by: Vec3) => liesClearlyWithin(face, add(mid(a, b), by));
  return isIn(aside) || (isIn(scale(aside, -1)) ? false : undefined);
}

const MOST_MARKS = 6;

/** Corners by which a curved face is known when it has been turned. Where there are two of one name, neither is meant. */
function marksOf(rim: Bound[], back: Mat4): Record<string, Vec3> | undefined {
  const corners = new Map<KernelShape, string[]>();
  for (const { edge, beyond } of rim)
    if (beyond) for (const corner of partsOf(edge, 'vertex')) addTo(corners, corner, beyond);
  const named = [...corners]
    .filter(([, around]) => new Set(around).size > 1)
    .map(([corner, around]) => ({ corner, name: digest([...new Set(around)].sort().join('|')) }));
  const own = [...groupBy(named, ({ name }) => name).values()]
    .filter(alike => alike.length === 1)
    .flat()
    .sort((a, b) => (a.name < b.name ? -1 : 1))
    .slice(0, MOST_MARKS);
  if (own.length < 3) return undefined;
  return Object.fromEntries(
    own.map(({ corner, name }) => [name, rounded(m4Pt(back, placeOfVertex(corner)))]),
  );
}

type Reach = [Vec3, Vec3];

const reachOf = (points: Vec3[], axes: Axes): Reach =>
  [Math.min, Math.max].map(end => axes.map(way => end(...points.map(p => dot(p, way)))) as Vec3) as Reach;

const placed = (along: Vec3, axes: Axes): Vec3 => axes.map((way, i) => scale(way, along[i])).reduce(add);

const meanOf = (points: Vec3[]): Vec3 => scale(points.reduce(add), 1 / points.length);

const rounded = (v: Vec3): Vec3 => v.map(x => roundTo(x, 9)) as Vec3;

/**
 * The walls up to which a face reaches, or the two that make its outermost corner. Where its edge is cut off,
 * the reach is drawn out to the wall behind.
 */
function wallsOf(outline: Outline, axes: Axes, reach: Reach): string[] {
  const ways = outline.n ? axes.slice(0, 2) : axes;
  const bounds = outline.bounds.filter(({ wall, beyond }) => wall && beyond);
  const walls = ways.flatMap((way, i) =>
    reach.map((end, side) => {
      const behind = wallBehind(outline, bounds, way, end[i], side);
      if (behind) {
        end[i] = behind.at;
        return nameText(behind.wall);
      }
      const reaches = (some: Bound[]) => {
        const faces = some.map(({ wall }) => wall!);
        return Math.abs((crossing(faces, way, outline, side) ?? Number.NaN) - end[i]) < SAME;
      };
      const square = bounds.find(one => reaches([one]));
      if (square) return square.beyond!;
      const out = bounds.filter(({ edge }) =>
        pointsOnEdge(edge, [0, 1]).some(p => Math.abs(dot(m4Pt(outline.back, p), way) - end[i]) < SAME),
      );
      if (out.length !== 2) return '';
      const corner = cornerBehind(outline, out, way, end[i], side);
      if (corner) end[i] = corner.at;
      else if (!reaches(out)) return '';
      return (corner?.walls.map(nameText) ?? out.map(({ beyond }) => beyond)).sort().join('|');
    }),
  );
  return walls.some(Boolean) ? walls : [];
}

const namesBehind = ({ shape, wall, beyond }: Bound): string[] =>
  wall && beyond && isRounding(beyond) ? allAround(shape, wall) : [];

/** The corner between two walls of which a chamfer or a fillet cuts off at least one. */
function cornerBehind(outline: Outline, out: Bound[], way: Vec3, end: number, side: number) {
  if (!out.some(({ beyond }) => isRounding(beyond!))) return undefined;
  const [first, second] = out.map(({ shape, wall, beyond }) =>
    isRounding(beyond!) ? facesBeyond(shape, wall!, edgesOf(wall!)) : [wall],
  );
  const isWall = (one?: KernelShape) => one && !isRounding(nameText(one));
  const pairs = first
    .filter(isWall)
    .flatMap(a => second.filter(isWall).flatMap(b => (a !== b ? [[a!, b!]] : [])));
  const found = pairs.flatMap(walls => {
    const at = crossing(walls, way, outline, side);
    return at !== undefined && (side ? at > end + SAME : at < end - SAME) ? [{ walls, at }] : [];
  });
  return found.sort((a, b) => Math.abs(a.at - end) - Math.abs(b.at - end))[0];
}

/** The flat wall beyond a chamfer or a fillet that runs all along one end of a face. */
function wallBehind(outline: Outline, bounds: Bound[], way: Vec3, end: number, side: number) {
  const isAtEnd = (p: Vec3) => Math.abs(dot(m4Pt(outline.back, p), way) - end) < SAME;
  const cut = bounds.find(
    ({ edge, beyond }) =>
      isRounding(beyond!) &&
      (!outline.n || segmentOf(edge)) &&
      pointsOnEdge(edge, [0, 0.25, 0.5, 0.75, 1]).every(isAtEnd),
  );
  if (!cut) return undefined;
  const found = facesBeyond(cut.shape, cut.wall!, edgesOf(cut.wall!)).flatMap(wall => {
    const at = wall && crossing([wall], way, outline, side);
    return wall && at !== undefined && (side ? at > end + SAME : at < end - SAME) ? [{ wall, at }] : [];
  });
  return found.sort((a, b) => Math.abs(a.at - end) - Math.abs(b.at - end))[0];
}

/** Of a wall that has come apart, the piece beside the face is meant. */
function besideNow(outline: Outline, axes: Axes, name: string, k: number): number | undefined {
  const own = name.split('+').filter(one => !one.endsWith('.?'));
  const pieces = outline.bounds.flatMap(({ wall, beyond }) =>
    wall && beyond !== name && beyond?.split('+').some(one => own.includes(one))
      ? (crossing([wall], axes[k >> 1], outline, k % 2) ?? [])
      : [],
  );
  return pieces.length && pieces.every(at => Math.abs(at - pieces[0]) < SAME) ? pieces[0] : undefined;
}

/** Where those walls are now, also where the face no longer reaches up to them. */
function wallsNow(outline: Outline, axes: Axes, walls: string[] = []): (number | undefined)[] {
  const key = JSON.stringify([walls, axes]);
  if (outline.asked?.key === key) return outline.asked.at;
  const at = walls.map((name, k) =>
    name
      ? (besideNow(outline, axes, name, k) ?? crossingOf(outline.shapes, name, axes[k >> 1], outline, k % 2))
      : undefined,
  );
  outline.asked = { key, at };
  return at;
}

/**
 * Which of its walls bound a face no longer because it has one of its own there again: a pocket that was open at a
 * side had ended at that of the block. A side that it shares with the feature of such a wall closes nothing.
 */
function closedOff(outline: Outline, axes: Axes, walls: string[] = []): boolean[] {
  const { makers, n, points, bounds } = outline;
  const isForeign = walls.map(name => !!name && !isBy(makers, name));
  if (!n || !points.length || !isForeign.some(Boolean)) return walls.map(() => false);
  const reach = reachOf(points, axes);
  return isForeign.map((foreign, k) => {
    const [way, end] = [axes[k >> 1], reach[k % 2][k >> 1]];
    const isThere = ({ wall, beyond }: Bound) =>
      wall &&
      beyond &&
      isBy(makers, beyond) &&
      !isBy(makersOf(walls[k]), beyond) &&
      Math.abs((crossing([wall], way, outline, k % 2) ?? Number.NaN) - end) < SAME;
    return foreign && bounds.some(isThere);
  });
}

/**
 * What is noted of a face, to be compared later. It is measured up to the walls that it had before, as long as these
 * are there.
 */
export function standOf(
  shape: KernelShape,
  face: KernelShape,
  frame: Mat4,
  was?: FaceStand,
  maker?: string,
): FaceStand {
  const outline = outlineOf(shape, face, frame, maker);
  const stand = (outline.stand ??= standIn(outline));
  const around = was?.around && curvedWalls(outline.shapes, Object.keys(was.around), outline);
  const missing = (was?.walls ?? []).map(name => (stand.walls?.includes(name) ? '' : name));
  const before = missing.some(Boolean) ? axesNow(was!, outline) : undefined;
  const closed = before && closedOff(outline, before, missing);
  const lost = missing.map((name, k) => (closed?.[k] ? '' : name));
  if (!before || !lost.some(Boolean)) return around ? { ...stand, around } : stand;
  const axes = axesOf(stand);
  const now = { ...stand, low: [...stand.low] as Vec3, high: [...stand.high] as Vec3 };
  const walls = [...(stand.walls ?? axes.slice(outline.n ? 1 : 0).flatMap(() => ['', '']))];
  for (const [k, at] of wallsNow(outline, before, lost).entries()) {
    const i = axes.findIndex(way => Math.abs(dot(way, before[k >> 1])) > 1 - 1e-9);
    if (at === undefined || i < 0) continue;
    const isAlong = dot(axes[i], before[k >> 1]) > 0;
    const end = isAlong ? k % 2 : 1 - (k % 2);
    (end ? now.high : now.low)[i] = roundTo(isAlong ? at : -at, 9);
    walls[2 * i + end] = lost[k];
  }
  return { ...now, walls };
}

/** How far the middle of some points on a face lies from that of the face as it was before its edges were cut off. */
export function cutFromMiddle(
  points: readonly Vec3[],
  [shape, face, frame]: [KernelShape, KernelShape, Mat4],
  was: FaceStand,
): Vec3 {
  const outline = outlineOf(shape, face, frame);
  const axes = axesNow(was, outline);
  const at = points.map(p => m4Pt(outline.back, p));
  const walls = wallsNow(outline, axes, was.walls);
  const [low, high] = reachOf(at, axes);
  const shifts = axes.map((_, i) => {
    const [least, most] = [walls[2 * i] ?? low[i], walls[2 * i + 1] ?? high[i]];
    return (Math.min(low[i], least) + Math.max(high[i], most) - low[i] - high[i]) / 2;
  }) as Vec3;
  return m4Dir(frame, placed(shifts, axes));
}

/** A bar is measured along its line, and a flange along its edge. Answers the axis along which that runs. */
function measureBar({ frame }: Outline, axes: Axes, [low, high]: Reach): number {
  const span = spanIn(frame);
  const i = span ? axes.findIndex(way => Math.abs(dot(way, span.way)) > 1 - 1e-9) : -1;
  if (i >= 0)
    [low[i], high[i]] = span!.ends.map(at => at * Math.sign(dot(axes[i], span!.way))).sort((a, b) => a - b);
  return i;
}

const digestOf = (bounds: Bound[]): string =>
  digest([...new Set(bounds.map(({ beyond }) => beyond))].sort().join('|'));

function standIn(outline: Outline): FaceStand {
  const { points, n: flat, sides, marks, surface } = outline;
  const [first] = sides;
  const aside = sides.filter(side => Math.abs(dot(side.way, first.way)) < 0.99);
  // All copies of a slanting side turn alike when it slants more, as those of the teeth around a disc.
  const second = aside.find(({ source }) => source !== first.source) ?? aside[0] ?? sides[1];
  const [x, n] = flat ? [first?.way ?? squareTo(flat), flat] : axesAlong(surface?.along);
  const reach: Reach = points.length
    ? reachOf(points, axesOf({ x, n }))
    : [
        [0, 0, 0],
        [0, 0, 0],
      ];
  const walls = wallsOf(outline, axesOf({ x, n }), reach);
  const bar = measureBar(outline, axesOf({ x, n }), reach);
  if (walls.length && bar >= 0) walls.fill('', 2 * bar, 2 * bar + 2);
  const [low, high] = reach;
  const names = outline.bounds.flatMap(bound => [bound.beyond ?? '', ...namesBehind(bound)]);
  const around = flat && !first ? curvedWalls(outline.shapes, names, outline) : undefined;
  return {
    x: rounded(x),
    n: rounded(n),
    low: rounded(low),
    high: rounded(high),
    ...(walls.length && { walls }),
    ...(flat && !first && points.length > 1
      ? { middle: rounded(meanOf(points)), by: [digestOf(outline.bounds)] }
      : {}),
    ...(marks && { marks }),
    ...(surface && { surface }),
    ...(around && { around }),
    ...(first && { by: [first, second].flatMap(side => side?.beyond ?? []) }),
    ...(second && { at: roundTo(angleAbout(n, first.way, second.way), 6) }),
  };
}

/** A curved face is measured along its surface. */
function axesAlong(along?: Vec3): [x: Vec3, n: Vec3] {
  const isSlanted = along?.every(v => Math.abs(v) < 1 - 1e-9);
  const n: Vec3 = isSlanted ? squareTo(along!) : [0, 0, 1];
  return [isSlanted ? along! : squareTo(n), n];
}

export const isSameStand = (a: FaceStand, b: FaceStand): boolean =>
  (['x', 'n', 'low', 'high'] as const).every(key => near3(a[key], b[key], 1e-7));

/**
 * Where the axes of a face point after it was turned. Where only some of its sides were, it was not. What was made on the
 * other side of its sheet or its sketch is the mirror image of before, and so are its axes.
 */
function axesNow(was: FaceStand, { n, sides }: Outline): Axes {
  if (!n) return axesOf(was);
  const [first, second] = (was.by ?? []).map(name => sides.find(side => side.beyond === name)?.way);
  const at = first && second && was.at !== undefined ? angleAbout(n, first, second) : undefined;
  if (first && (!second || at === undefined || sameAngle(at, was.at!))) return axesOf({ x: first, n });
  if (first && at !== undefined && sameAngle(at, -was.at!)) return [scale(first, -1), cross(n, first), n];
  // As on the wall of a shell that is made on its other side.
  if (dot(was.n, n) < 1e-9 - 1) return [was.x, cross(was.n, was.x), n];
  return axesOf({ x: norm(m4Dir(turnOnto(was.n, n, [0, 0, 0]), was.x)), n });
}

const sameAngle = (a: number, b: number): boolean => Math.abs(((a - b + 540) % 360) - 180) < SAME_ANGLE;

export interface Carried {
  /** In the frame. */
  o: Vec3;
  axes: Axes;
}

/** Where a place on a face has come to. Parts of the face may lie elsewhere, on others of those `solids`. */
export function carried(
  o: Vec3,
  was: FaceStand,
  [shape, face, frame]: [KernelShape, KernelShape, Mat4],
  solids: readonly KernelShape[],
  maker?: string,
): Carried {
  const outline = outlineOf(shape, face, frame, maker);
  const isOnly = solids.every(one => outline.shapes.includes(one));
  const before = axesOf(was);
  const withWalls = movedWith(was, outline.shapes, outline);
  const move = moveBetween(was.marks, outline.marks) ?? (withWalls && m4Move(withWalls));
  if (move) return { o: m4Pt(move, o), axes: before.map(way => m4Dir(move, way)) as Axes };
  const axes = axesNow(was, outline);
  if (!outline.points.length) return { o, axes };
  const [low, high] = reachOf(outline.points, axes);
  const closed = closedOff(outline, axes, was.walls);
  const isGone = wallsNow(outline, axes, was.walls).map((at, k) => {
    const isThere = at !== undefined && !closed[k];
    if (isThere) (k % 2 ? high : low)[k >> 1] = at;
    return !isThere && !!was.walls![k];
  });
  measureBar(outline, axes, [low, high]);
  const isTurned = axes.some((way, i) => !near3(way, before[i], 1e-7));
  const middle = was.middle && meanOf(outline.points);
  // A chamfer all around an outline without straight sides takes away as much everywhere.
  const isRing = outline.n && outline.bounds.every(({ beyond }) => beyond === outline.bounds[0].beyond);
  const lost = [0, 1].map(i => low[i] - was.low[i] - high[i] + was.high[i]);
  // Of an ellipse the middle is known; the edge of its chamfer is none.
  const isPoint = [was, { low, high }].some(at => [0, 1].every(i => at.high[i] - at.low[i] < SAME));
  const isEven = isPoint || Math.abs(lost[0] - lost[1]) <= 0.1 * Math.abs(lost[0]) + SAME;
  const isCut = isRing && isEven && (middle ? was.by && was.by[0] !== digestOf(outline.bounds) : !was.by);
  const allEnds = [0, 1, 2].map(i => [low[i] - was.low[i], high[i] - was.high[i]]);
  const by = allEnds.map((ends, i) => {
    const isWhole = Math.abs(ends[0] - ends[1]) < SAME;
    if (isCut) return (ends[0] + ends[1]) / 2;
    // The end of a thread comes to lie elsewhere about its axis when the rod grows.
    const slid = middle && dot(middle, axes[i]) - dot(was.middle!, before[i]);
    if (slid !== undefined) return isWhole && Math.abs(slid - ends[0]) < SAME ? ends[0] : 0;
    if (isWhole) return ends[0];
    // The side of a sheet is gone with a wall at its edge, but the edge is not.
    const left = [0, 1].filter(end => !isGone[2 * i + end] || Math.abs(ends[end]) < SAME);
    // A pocket that was made larger until it opens at a side has not moved.
    const hasGrown = ends[0] < 0 && ends[1] > 0;
    if (left.length === 1 && isOnly) return hasGrown ? 0 : ends[left[0]];
    if (isTurned) return endThatStayed(i, ends, [was.low, was.high], [low, high], before, axes);
    // One end may have moved more than the other: the face was moved by the less, and has grown by the rest.
    return isOnly ? ends.concat(0).sort((a, b) => a - b)[1] : 0;
  }) as Vec3;
  const shift = withSurface(by, allEnds, axes, was.surface, outline.surface);
  return { o: placed(add(before.map(way => dot(o, way)) as Vec3, shift), axes), axes };
}

/** A face that was turned and has grown is held at the end that has moved the least; at its middle, if both did alike. */
function endThatStayed(i: number, by: number[], was: Reach, now: Reach, before: Axes, axes: Axes): number {
  const endOf = (reach: Reach, end: number, ways: Axes) =>
    placed(mid(...reach).map((v, k) => (k === i ? reach[end][k] : v)) as Vec3, ways);
  const [a, b] = [0, 1].map(end => dist(endOf(was, end, before), endOf(now, end, axes)));
  if (Math.abs(a - b) < SAME) return (by[0] + by[1]) / 2;
  return a < b ? by[0] : by[1];
}

/** What turns directions in space from the old axes to the new ones. */
export const turnBetween = ([x, n]: Vec3[], [x2, n2]: Vec3[]): Mat4 =>
  between(axesOf({ x, n }), axesOf({ x: x2, n: n2 }));

/** The same for a face that is the mirror image of what it was. */
export const mirrorBetween = ([x, n]: Vec3[], [x2, n2]: Vec3[]): Mat4 =>
  between(axesOf({ x, n }), [x2, cross(x2, n2), n2]);

/** Asked in the frame of a face: in space, those of a mirrored body are so from the start. */
export const isMirrored = ([x, y, n]: Axes): boolean => dot(cross(n, x), y) < 0;

function between(from: Axes, to: Axes): Mat4 {
  return m4I().map((v, at) => {
    const [i, k] = [at >> 2, at % 4];
    return i < 3 && k < 3 ? to.reduce((sum, way, axis) => sum + way[i] * from[axis][k], 0) : v;
  });
}
