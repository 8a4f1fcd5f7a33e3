// The wall under a neck that juts out over a shoulder. Gone on with until they meet, its two sides would run far into the
// neck. So the hollows of both parts are made each by itself, and the lower one ends round at the edge between them.
import { inSteps } from '../../../../../base/numbers';
import { add, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { cut } from '../../boolean';
import { extrude, faceIn, placeOn, sew, solidInside, wireAlong } from '../../build';
import { distance, distanceTo } from '../../measure';
import {
  edgesOf,
  facesByEdge,
  facesOf,
  isFlatFace,
  isSameFlat,
  isValid,
  partsOf,
  placeOfVertex,
  planeOfFace,
  pointsOnEdge,
  wiresOfFace,
} from '../../shape';
import { isMaking, madeBy } from '../../names';
import { attempt, KernelFailure, scoped } from '../../runtime';
import { wallProof } from '../proof/proof';
import type { Asked } from './asked';
import { tightRounds } from '../rebuilt/inner-rounds';
import { isInnerEdge } from '../carved/lips';
import { withPartedRings } from '../rebuilt/parted-rings';
import { drawn, flatBehind, GAP, inFewSteps, skinBehind, smoothFace } from '../rebuilt/rebuilt';
import { behind, type Foot, meetingPoint, under } from '../rebuilt/parallel';
import { endAt, feetOf, isRing, levelOf, type Model, modelOf, wayAt } from '../rebuilt/skin-model';

export function roundUnderNeck(asked: Asked): KernelShape | undefined {
  const make = () => wallUnderNeck(asked);
  const made = attempt(() => (isMaking() ? madeBy('neck', {}, make) : make()));
  return made && isValid(made) && wallProof(asked.solid, asked.open, asked.reach).holds(made)
    ? made
    : undefined;
}

function wallUnderNeck({ solid, open, wall, behind: wallBehind }: Asked): KernelShape {
  const { ledge, shoulder, rest } = partsAt(solid, open);
  const { outer, holes } = wiresOfFace(ledge);
  const [mouth, floor] = [holes[0], outer].map(wire => faceIn(wire));
  const [body, neck] = [
    [...shoulder, mouth],
    [...rest, floor],
  ].map(faces => solidInside(sew(faces)));
  const among = (part: KernelShape, ends: readonly KernelShape[]) =>
    facesOf(part).filter(face => ends.some(end => isSameFlat(end, face)));
  const widths = edgesOf(outer).flatMap(edge => pointsOnEdge(edge, inSteps(8)).map(p => distanceTo(holes[0], p))); // biome-ignore format: one list
  const isNarrow = widths.every(width => width < wall + 1e-3);
  const around = wallBehind(neck, among(neck, [floor, ...open]));
  const joined = (height: number, isTrimmed: boolean) => {
    const core = coreUnder(body, among(body, [mouth]), among(body, open), wall, height);
    const room = cut(neck, [around, extrude(floor, scale(planeOfFace(ledge).n, -height))]);
    return cut(solid, [isTrimmed ? cut(core, [around]) : core, room]);
  };
  return (
    (isNarrow && attempt(() => joined(1.5 * wall, true))) ||
    joined(wall, distance(outer, holes[0]) < wall - 1e-6)
  );
}

/** A flat ring between a shoulder within it and the neck around it. */
function partsAt(solid: KernelShape, open: readonly KernelShape[]) {
  const neighbours = facesByEdge(solid);
  const isLedge = (face: KernelShape) => {
    const holes = isFlatFace(face) && !open.includes(face) ? wiresOfFace(face).holes : [];
    return holes.length === 1 && edgesOf(holes[0]).every(edge => isInnerEdge(edge, neighbours.get(edge)!));
  };
  for (const ledge of facesOf(solid).filter(isLedge)) {
    const shoulder = new Set([ledge]);
    const follow = (edges: readonly KernelShape[]) => {
      for (const face of edges.flatMap(edge => neighbours.get(edge)!))
        if (!shoulder.has(face)) {
          shoulder.add(face);
          follow(edgesOf(face));
        }
    };
    follow(edgesOf(wiresOfFace(ledge).holes[0]));
    shoulder.delete(ledge);
    const rest = facesOf(solid).filter(face => face !== ledge && !shoulder.has(face));
    if (rest.length) return { ledge, shoulder: [...shoulder], rest };
  }
  throw new KernelFailure('no neck juts out');
}

/**
 * The hollow below, up to a height above the mouth. Where that is more than the wall's thickness, the round goes on over its top:
 * the neck's own wall is to cut it off there, and finds no edge in its way.
 */
function coreUnder(
  body: KernelShape,
  mouth: readonly KernelShape[],
  open: readonly KernelShape[],
  wall: number,
  height: number,
): KernelShape {
  const parted = withPartedRings(body, [...mouth, ...open]);
  const [top, ...ends] = parted.open;
  const { n } = planeOfFace(top);
  const isHigher = height > wall;
  return inFewSteps(parted.solid, steps =>
    scoped(keep => {
      const model = modelOf(keep, parted.solid, parted.open, steps);
      const known = tightRounds(model, wall);
      const corners = new Map(cornersOf(model, top, wall));
      const rounds = edgesOf(top).map(edge => {
        const { arcs, feet } = roundAlong(model, edge, top, corners, wall, isHigher ? -BEYOND : 0);
        known.edges.set(edge, { points: arcs.map(([from]) => from), feet });
        return arcs;
      });
      for (const [corner, { p }] of corners) known.corners.set(corner, p);
      const side = skinBehind(model, wall, known);
      const rims = rounds.map(arcs => arcs.map(arc => arc.at(-1)!));
      const rise = scale(n, height - dot(n, sub(rims[0][0], planeOfFace(top).o)));
      const lid = faceIn(wireAlong(rims.map(rim => drawn(rim.map(p => (isHigher ? add(p, rise) : p))))));
      const upright = isHigher ? rims.map(rim => extrude(drawn(rim), rise)) : [];
      const below = ends.map(end => flatBehind(end, side.edge));
      return solidInside(sew([...side.faces, ...rounds.map(smoothFace), ...upright, lid, ...below], GAP));
    }),
  );
}

/** By this angle a round goes on over its top. */
const BEYOND = 0.3;

/** Where the rounds along two edges of the mouth meet. */
interface Mitre {
  p: Vec3;
  /** How far they fall short of their corner, for a round that reaches so far into the mouth. */
  slide: number;
}

const faceBeside = ({ solid }: Model, edge: KernelShape, top: KernelShape): KernelShape =>
  facesByEdge(solid).get(edge)!.find(face => face !== top)!; // biome-ignore format: one line

/** Around a corner of the mouth both rounds end in the plane halfway between its edges. */
function cornersOf(model: Model, top: KernelShape, wall: number): [KernelShape, Mitre][] {
  const edges = edgesOf(top);
  const { n } = planeOfFace(top);
  return partsOf(top, 'vertex').map(corner => {
    const o = placeOfVertex(corner);
    const sides = edges
      .filter(edge => partsOf(edge, 'vertex').includes(corner))
      .flatMap(edge => {
        const points = model.points.get(edge)!;
        const ends = isRing(points) ? [0, points.length - 1] : [endAt(points, o)];
        return ends.map(i => ({ edge, i, way: scale(wayAt(points, i), i ? -1 : 1), face: faceBeside(model, edge, top) })); // biome-ignore format: a record
      });
    const [a, b] = sides;
    const open = dot(a.way, b.way);
    const feet = sides.map(({ edge, i, face }) => footBehind(model, face, edge, i, wall));
    if (open < -0.9999) return [corner, { p: feet[0].p, slide: 0 }];
    const half = norm(add(a.way, b.way));
    if (distanceTo(top, add(o, scale(half, 1e-3))) > 1e-6) throw new KernelFailure('the mouth has an inner corner'); // biome-ignore format: one line
    const across = norm(sub(a.way, b.way));
    const levels = [{ n: across, at: dot(across, o) }, ...sides.filter(({ face }) => isFlatFace(face)).map(({ face }) => levelOf(model, face, wall))]; // biome-ignore format: one list
    const slide = Math.sqrt((1 + open) / (1 - open));
    const ends = feet.map(({ p }, k) => {
      const off = sub(p, o);
      return add(p, scale(sides[k].way, slide * len(sub(off, scale(n, dot(off, n))))));
    });
    const start = scale(add(ends[0], ends[1]), 0.5);
    const { p } = meetingPoint(start, feet.flatMap(({ foot }) => foot ?? []), levels); // biome-ignore format: one call
    return [corner, { p, slide }];
  });
}

/** The point straight behind a shoulder at its upper edge. */
function footBehind(
  model: Model,
  face: KernelShape,
  edge: KernelShape,
  i: number,
  wall: number,
): { p: Vec3; foot?: Foot } {
  if (isFlatFace(face)) return { p: sub(model.points.get(edge)![i], scale(planeOfFace(face).n, wall)) };
  const [foot] = feetOf(model, face, edge, i, wall);
  return { p: behind(foot).p, foot };
}

/** Arcs around the points of an edge of the mouth, from behind the shoulder up. */
function roundAlong(
  model: Model,
  edge: KernelShape,
  top: KernelShape,
  corners: Map<KernelShape, Mitre>,
  wall: number,
  last: number,
): { arcs: Vec3[][]; feet: Map<KernelShape, Foot[]>[] } {
  const { n } = planeOfFace(top);
  const face = faceBeside(model, edge, top);
  const points = model.points.get(edge)!;
  const end = points.length - 1;
  const feet = points.map((_, i) => footBehind(model, face, edge, i, wall));
  const inwards = feet.map(({ p }, i) => {
    const off = sub(p, points[i]);
    return norm(sub(off, scale(n, dot(off, n))));
  });
  /** How far a point lies from the edge, and at which angle from straight up. */
  const seen = (i: number, p: Vec3) => {
    const off = sub(p, points[i]);
    const [up, aside] = [dot(off, n), dot(off, inwards[i])];
    return { r: Math.hypot(up, aside), angle: Math.atan2(aside, up) };
  };
  const tips = [0, end].map(i => {
    const corner = partsOf(edge, 'vertex').find(one => dist(placeOfVertex(one), points[i]) < 1e-5)!;
    const { p, slide } = corners.get(corner)!;
    const [is, plain] = [seen(i, p), seen(i, feet[i].p)];
    return { p, slide, r: is.r - wall, turn: is.angle - plain.angle };
  });
  const spacing = points.slice(1).reduce((sum, p, i) => sum + dist(p, points[i]), 0) / end;
  const made = points.map((o, i) => {
    const share = model.along[i];
    const between = (key: 'r' | 'turn') => (1 - share) * tips[0][key] + share * tips[1][key];
    const first = seen(i, feet[i].p).angle + between('turn');
    const arc = model.along.map(t => {
      const angle = first + t * (last - first);
      const r = wall + (1 - t) * between('r');
      const aside = r * Math.sin(angle);
      const slide = (aside * ((1 - share) * tips[0].slide - share * tips[1].slide)) / spacing;
      const centre = slide ? placeOn(points, i + slide).p : o;
      return add(centre, add(scale(n, r * Math.cos(angle)), scale(inwards[i], aside)));
    });
    const { foot } = feet[i];
    const below = foot && under(foot, arc[0]);
    const plane = isFlatFace(face) && levelOf(model, face, wall);
    const from = i === 0 ? tips[0].p : i === end ? tips[1].p : plane ? sub(arc[0], scale(plane.n, dot(plane.n, arc[0]) - plane.at)) : behind(below!).p; // biome-ignore format: one choice
    const miss = sub(from, arc[0]);
    return { arc: arc.map((p, j) => add(p, scale(miss, 1 - model.along[j]))), feet: new Map(below ? [[face, [below]]] : []) }; // biome-ignore format: a record
  });
  return { arcs: made.map(({ arc }) => arc), feet: made.map(({ feet }) => feet) };
}
