// A wall put together from new faces behind the old ones: edge behind edge and corner behind corner. Nothing has to be
// cut, so it does not matter how slightly free-form faces turn where they meet, which is what the kernel fails at.
import { addTo } from '../../../../../base/maps';
import { add, cross, dist, dot, len, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import {
  detached,
  edgeThrough,
  faceIn,
  faceThroughNet,
  foundOn,
  line,
  missedBetween,
  placeOn,
  sew,
  solidInside,
  wireAlong,
  withCavity,
} from '../../build';
import {
  edgesOf,
  facesByEdge,
  isFlatFace,
  isValid,
  partsOf,
  placeOfVertex,
  planeOfFace,
  segmentOf,
  surfaceKey,
  wiresOfFace,
} from '../../shape';
import { roughBounds, volume } from '../../measure';
import { mergeFaces } from '../../boolean';
import { giveOrigins, originsOf } from '../../names';
import { attempt, KernelFailure, scoped } from '../../runtime';
import { tightRounds } from './inner-rounds';
import { type Foot, type Level, meetingPoint, type Sheet } from './parallel';
import { withPartedRings } from './parted-rings';
import { type Reach, wallProof } from '../proof/proof';
import {
  endAt,
  facesByCorner,
  feetOf,
  isRing,
  levelOf,
  type Model,
  modelOf,
  type MovedEdge,
} from './skin-model';

/** Pieces along each edge, and each way across a face: as few as describe it. */
const STEPS = [16, 32, 64];
/** It takes a second for 10,000. */
const MOST_POINTS = 20_000;

/** A face bends more than the wall allows. */
class TooCurved extends KernelFailure {
  constructor(readonly face: KernelShape) {
    super('a face bends more than the wall allows');
  }
}

/** Nothing where no such wall stands up to the proof. */
export function provenWall(
  solid: KernelShape,
  open: readonly KernelShape[],
  reach: Reach,
  trims = false,
): KernelShape | undefined {
  const wall = attempt(() => {
    const parted = withPartedRings(solid, open);
    const made = rebuiltWall(parted.solid, parted.open, reach, trims);
    return parted.solid === solid ? made : (attempt(() => mergeFaces(detached(made))) ?? made);
  });
  const proof = wall && wallProof(solid, open, reach);
  return proof?.hasRoom() && proof.holds(wall!) ? wall : undefined;
}

function rebuiltWall(
  solid: KernelShape,
  open: readonly KernelShape[],
  reach: Reach,
  trims = false,
): KernelShape {
  if (!open.every(isFlatFace)) throw new KernelFailure('an opening is not flat');
  return inFewSteps(solid, steps => wallInSteps(solid, open, reach, steps, trims));
}

export function inFewSteps(solid: KernelShape, make: (steps: number) => KernelShape): KernelShape {
  for (const steps of STEPS.filter(steps => steps * edgesOf(solid).length < MOST_POINTS))
    try {
      return make(steps);
    } catch (error) {
      if (!(error instanceof TooCoarse)) throw error;
    }
  throw new KernelFailure('the skin is too uneven');
}

class TooCoarse extends KernelFailure {}

function wallInSteps(
  solid: KernelShape,
  open: readonly KernelShape[],
  { inwards, outwards }: Reach,
  steps: number,
  trims: boolean,
): KernelShape {
  return scoped(keep => {
    const model = modelOf(keep, solid, open, steps, trims);
    const outer = outwards ? skinBehind(model, -outwards) : oldSkin(model);
    const inner = inwards ? skinBehind(model, inwards) : oldSkin(model);
    if (!open.length) {
      const [whole, core] = [outer, inner].map(side => solidInside(sew(side.faces, GAP)));
      if (!(volume(core) > 0 && volume(core) < volume(whole)) || ![whole, core].every(isValid))
        throw new KernelFailure('the wall does not close');
      return withCavity(whole, core);
    }
    const rims = planesOf(open).flatMap(faces => rimsOf(solid, faces, open, outer, inner));
    const wall = solidInside(sew([...outer.faces, ...inner.faces, ...rims], GAP));
    if (!(volume(wall) > 0) || !isValid(wall)) throw new KernelFailure('the wall does not close');
    return wall;
  });
}
export const GAP = 1e-4;

// ---------- one side of a wall

interface Side {
  faces: KernelShape[];
  edge(old: KernelShape): KernelShape;
  corner(old: KernelShape): Vec3;
}

const oldSkin = ({ kept }: Model): Side => ({ faces: kept, edge: old => old, corner: placeOfVertex });

export function skinBehind(model: Model, depth: number, known = tightRounds(model, depth)): Side {
  const { corners, edges: moved, nets } = known;
  for (const [corner, faces] of facesByCorner(model.solid))
    if (!corners.has(corner)) corners.set(corner, movedCorner(model, corner, faces, depth));
  for (const edge of edgesOf(model.solid)) {
    const faces = facesByEdge(model.solid).get(edge)!;
    // Where two openings meet there is no wall.
    if (faces.every(face => model.open.includes(face))) continue;
    if (!moved.has(edge)) moved.set(edge, movedEdge(model, edge, faces, corners, depth));
  }
  const edges = new Map<KernelShape, KernelShape>();
  const edge = (old: KernelShape): KernelShape => {
    if (!edges.has(old)) edges.set(old, drawn(moved.get(old)!.points));
    return edges.get(old)!;
  };
  const faces = model.kept.map(face => {
    const net = nets.get(face) ?? (isFlatFace(face) ? null : netBehind(model, face, moved, depth));
    const made = net ? smoothFace(net) : flatBehind(face, edge);
    const names = originsOf(face).map(origin => ({ ...origin, name: `${origin.name}>in` }));
    if (names.length) giveOrigins(made, names);
    return made;
  });
  return { faces, edge, corner: old => corners.get(old)! };
}

function movedCorner(model: Model, corner: KernelShape, faces: Set<KernelShape>, depth: number): Vec3 {
  const p = placeOfVertex(corner);
  const feet: Foot[] = [];
  const levels: Level[] = [];
  const planes = [...faces].map((face): Plane => {
    if (isFlatFace(face)) {
      const level = levelOf(model, face, depth);
      levels.push(level);
      return { face, n: level.n, depth: dot(level.n, p) - level.at };
    }
    const edge = edgesOf(face).find(one => partsOf(one, 'vertex').includes(corner))!;
    const [foot] = feetOf(model, face, edge, endAt(model.points.get(edge)!, p), depth);
    feet.push(foot);
    return { face, n: foot.sheet.on(foot.u, foot.v).n, depth };
  });
  const found = meetingPoint(cornerOfPlanes(model, p, planes), feet, levels).p;
  // As under an open chamfer, where the corner comes apart into two: the faces around it would all lean.
  if (levels.some(({ n, at }) => Math.abs(dot(n, found) - at) > TRUE_TO * Math.abs(depth)))
    throw new KernelFailure('flat sides do not meet in one corner behind this one');
  return found;
}
/** By this share of the wall a flat side may be beside its place. */
const TRUE_TO = 0.005;

/** A face near a corner. */
interface Plane {
  face: KernelShape;
  n: Vec3;
  depth: number;
}

/** Behind the edge between the two faces that turn least, and along it as far as the others ask for. */
function cornerOfPlanes(model: Model, p: Vec3, planes: Plane[]): Vec3 {
  const { solid, points } = model;
  const pairs = planes.flatMap((a, i) => planes.slice(i + 1).map(b => [a, b]));
  const edgeOf = ([a, b]: Plane[]) => edgesOf(a.face).find(edge => facesByEdge(solid).get(edge)!.includes(b.face) && points.get(edge)!.some(q => dist(p, q) < 1e-6)); // biome-ignore format: one search
  const [pair] = pairs
    .filter(([a, b]) => a.depth && b.depth && edgeOf([a, b]))
    .sort(([a, b], [c, d]) => dot(c.n, d.n) - dot(a.n, b.n));
  if (!pair) return p;
  const edge = edgeOf(pair)!;
  const line = lineBehind(model, edge, pair.map(({ face }) => face), pair[0].depth); // biome-ignore format: one call
  const end = endAt(points.get(edge)!, p);
  const q = line[end];
  const { way } = placeOn(line, end);
  const other = planes.filter(plane => !pair.includes(plane)).sort((a, b) => Math.abs(dot(b.n, way)) - Math.abs(dot(a.n, way)))[0]; // biome-ignore format: one search
  if (!other || Math.abs(dot(other.n, way)) < 0.05) return q;
  // The line may bend on its way there.
  return foundOn(line, end, { n: other.n, at: dot(other.n, p) - other.depth }).p;
}

/** Behind the middle between the two faces at an edge. Where they are smooth, it lies in both their other sides. */
const lineBehind = (model: Model, edge: KernelShape, faces: readonly KernelShape[], depth: number): Vec3[] =>
  model.points.get(edge)!.map((p, i) => {
    const [a, b] = [
      ...faces.filter(isFlatFace).map(face => planeOfFace(face).n),
      ...faces
        .filter(face => !isFlatFace(face))
        .flatMap(face => feetOf(model, face, edge, i, depth).map(({ sheet, u, v }) => sheet.on(u, v).n)),
    ];
    return behindBoth(p, a, b, depth);
  });

const behindBoth = (p: Vec3, a: Vec3, b: Vec3, depth: number): Vec3 => {
  const n = add(a, b);
  return sub(p, scale(n, (2 * depth) / Math.max(dot(n, n), 0.1)));
};

function movedEdge(
  model: Model,
  edge: KernelShape,
  faces: readonly KernelShape[],
  corners: Map<KernelShape, Vec3>,
  depth: number,
): MovedEdge {
  const points = model.points.get(edge)!;
  const ends = partsOf(edge, 'vertex');
  const cornerAt = (p: Vec3) => corners.get(ends.reduce((a, b) => (dist(placeOfVertex(b), p) < dist(placeOfVertex(a), p) ? b : a)))!; // biome-ignore format: one line
  const end = points.length - 1;
  const [first, last] = [cornerAt(points[0]), cornerAt(points[end])];
  // Between sides that have passed each other an edge runs backwards.
  if (!isRing(points) && dot(sub(last, first), sub(points[end], points[0])) <= 0)
    throw new TooCurved(faces[0]);
  if (faces.every(isFlatFace) && segmentOf(edge))
    return { points: model.along.map(t => add(scale(first, 1 - t), scale(last, t))), feet: [] };
  const flat = faces.filter(isFlatFace).map(face => levelOf(model, face, depth));
  const bent = faces.filter(face => !isFlatFace(face));
  const isEnd = faces.some(face => model.open.includes(face));
  const line = isEnd ? points : lineBehind(model, edge, faces, depth);
  // The corners draw the line out, or shorten it.
  const reach = [first, last].map((p, k) => {
    const i = k ? end : 0;
    if (isRing(points)) return i;
    const { way } = placeOn(line, i);
    return foundOn(line, i, { n: way, at: dot(way, p) }).x;
  });
  const feet: MovedEdge['feet'] = [];
  const moved = points.map((_, i) => {
    const own = bent.map(face => feetOf(model, face, edge, i, depth));
    const { p: start, way } = placeOn(line, reach[0] + (reach[1] - reach[0]) * model.along[i]);
    const level = { n: way, at: dot(way, start) };
    const at = meetingPoint(start, own.map(([foot]) => foot), [...flat, level]); // biome-ignore format: one call
    feet.push(
      new Map(
        bent.map((face, k) => {
          const [from] = own[k];
          const { u, v } = at.feet[k];
          return [face, own[k].map(foot => ({ ...foot, u: foot.u + u - from.u, v: foot.v + v - from.v }))];
        }),
      ),
    );
    return i === 0 ? first : i === end ? last : at.p;
  });
  if (isCoarse(moved)) throw new TooCoarse();
  return { points: moved, feet };
}

/** A spline through every other point misses the rest by 16 times as much as one through all misses the curve. */
const isCoarse = (points: readonly Vec3[]): boolean => missedBetween(points, isRing(points)) > 16 * EXACT;
const EXACT = 0.01;

export function drawn(points: Vec3[]): KernelShape {
  const [a, b] = [points[0], points.at(-1)!];
  const way = sub(b, a);
  const isStraight = len(way) > 1e-6 && points.every(p => len(cross(sub(p, a), way)) < 1e-7 * len(way));
  return isStraight ? line(a, b) : edgeThrough(points, isRing(points));
}

const wireFrom = (wire: KernelShape, edge: (old: KernelShape) => KernelShape): KernelShape =>
  wireAlong(edgesOf(wire).map(edge));

export function flatBehind(face: KernelShape, edge: (old: KernelShape) => KernelShape): KernelShape {
  const { outer, holes } = wiresOfFace(face);
  return faceIn(wireFrom(outer, edge), holes.map(hole => wireFrom(hole, edge))); // biome-ignore format: one call
}

/** The new face has the old one's borders, and between them lies exactly at its distance. */
function netBehind(
  model: Model,
  face: KernelShape,
  moved: Map<KernelShape, MovedEdge>,
  depth: number,
): Vec3[][] {
  const sheet = model.sheets.get(face)!;
  const sides: Record<string, { points: Vec3[]; feet: Foot[] }> = {};
  for (const [edge, borders] of model.borders.get(face)!)
    borders.forEach(({ across, atEnd, along }, k) => {
      const { points, feet } = moved.get(edge)!;
      const side = { points: [...points], feet: feet.map(foot => foot.get(face)![k]) };
      if (along[0] > along.at(-1)!) for (const list of Object.values(side)) list.reverse();
      sides[across + Number(atEnd)] = side;
    });
  const { u0, u1, v0, v1 } = sides;
  if (!u0 || !u1 || !v0 || !v1) throw new KernelFailure('the face has no four sides');
  const { along } = model;
  const end = along.length - 1;
  const inner = (i: number, j: number): Vec3 => {
    const [s, t] = [along[i], along[j]];
    const blend = (key: 'u' | 'v') =>
      (1 - s) * u0.feet[j][key] +
      s * u1.feet[j][key] +
      (1 - t) * v0.feet[i][key] +
      t * v1.feet[i][key] -
      (1 - s) * ((1 - t) * u0.feet[0][key] + t * u0.feet[end][key]) -
      s * ((1 - t) * u1.feet[0][key] + t * u1.feet[end][key]);
    return sheet.behind(blend('u'), blend('v'), depth).p;
  };
  const net = along.map((_, i) =>
    along.map((_, j) => {
      if (j === 0 || j === end) return (j ? v1 : v0).points[i];
      if (i === 0 || i === end) return (i ? u1 : u0).points[j];
      return inner(i, j);
    }),
  );
  if (isFolded(sheet, net)) throw new TooCurved(face);
  return net;
}

export function smoothFace(net: Vec3[][]): KernelShape {
  const columns = net.map((_, j) => net.map(row => row[j]));
  if ([...net, ...columns].some(isCoarse)) throw new TooCoarse();
  return faceThroughNet(net, { rows: isRing(net[0]), columns: isRing(columns[0]) });
}

/** Behind a bend that is tighter than the wall is thick, the cells of the net turn over. */
function isFolded({ range, on }: Sheet, net: Vec3[][]): boolean {
  const cells = net.slice(1).map((_, i) => i);
  const at = ([from, to]: [number, number], i: number) => from + ((to - from) * (i + 0.5)) / cells.length;
  return cells.some(i =>
    cells.some(j => {
      const turn = cross(sub(net[i + 1][j + 1], net[i][j]), sub(net[i][j + 1], net[i + 1][j]));
      const { du, dv } = on(at(range.u, i), at(range.v, j));
      return dot(turn, cross(du, dv)) <= 0;
    }),
  );
}

// ---------- openings

/** A plane may be in several pieces. */
function planesOf(open: readonly KernelShape[]): KernelShape[][] {
  const planes = new Map<string, KernelShape[]>();
  for (const face of open) addTo(planes, surfaceKey(face), face);
  return [...planes.values()];
}

/** What lies between both sides of the wall around an opening, around each island in it, and up to another opening. */
function rimsOf(
  solid: KernelShape,
  faces: readonly KernelShape[],
  open: readonly KernelShape[],
  outer: Side,
  inner: Side,
): KernelShape[] {
  const border = [...new Set(faces.flatMap(edgesOf))].filter(edge =>
    facesByEdge(solid)
      .get(edge)!
      .some(face => !open.includes(face)),
  );
  return chainsOf(border).map(chain => {
    const sides = [outer, inner].map(side => chain.map(side.edge));
    const corners = chain.flatMap(edge => partsOf(edge, 'vertex'));
    const ends = corners.filter(corner => corners.filter(other => other === corner).length === 1);
    if (ends.length && !chain.every(edge => partsOf(edge, 'vertex').length === 1)) {
      const across = ends.map(end => line(outer.corner(end), inner.corner(end)));
      return faceIn(wireAlong([...sides.flat(), ...across]));
    }
    const rings = sides.map(wireAlong).sort((a, b) => dist(...roughBounds(b)) - dist(...roughBounds(a)));
    return faceIn(rings[0], [rings[1]]);
  });
}

/** Edges that hang together. */
function chainsOf(edges: readonly KernelShape[]): KernelShape[][] {
  const chains: KernelShape[][] = [];
  for (const edge of edges) {
    const touches = (other: KernelShape) => partsOf(other, 'vertex').some(corner => partsOf(edge, 'vertex').includes(corner)); // biome-ignore format: one test
    const own = chains.filter(chain => chain.some(touches));
    for (const chain of own) chains.splice(chains.indexOf(chain), 1);
    chains.push([...own.flat(), edge]);
  }
  return chains;
}
