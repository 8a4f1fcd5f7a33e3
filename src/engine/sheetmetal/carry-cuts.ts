// Takes the material that a feature removed from a sheet out of the same sheet with its bends lying
// otherwise. Drilling again would not do: a hole through a flat flange would go on through the wall
// across from it, and one across a bend would not wrap round it.
import { inSteps } from '../../base/numbers';
import { add, cross, scale, type Vec2, type Vec3 } from '../../base/vec';
import * as V2 from '../../base/vec2';
import {
  area,
  attempt,
  bboxOverlap,
  common,
  cut,
  edgesOf,
  extrude,
  facesOf,
  flatFace,
  loft,
  moved,
  pointsOnEdge,
  solidsOf,
  type Stroke,
  strokeWire,
  volOf,
  wiresOfFace,
} from '../kernel/occt';
import { onPlane } from '../kernel/profiles';
import type { BodyRecord, KernelShape } from '../kernel/types';
import { bendSolid, OVER } from './bend-solids';
import { rimPoints } from './extent';
import { frameAt, type Hinge, inFrame, motionAt, motionBetween, placeOf, unfoldPoint } from './fold-maps';
import type { BendFrame, BendRecord, Step } from './types';

/** By the key of the body. */
type Removed = Map<string, readonly KernelShape[]>;
const known = new WeakMap<Step, Removed | undefined>();

/** What a feature cut away, when it cut into a sheet and did nothing but cut. */
export function removedBy(step: Step): Removed | undefined {
  if (!known.has(step))
    known.set(
      step,
      attempt(() => findRemoved(step)),
    );
  return known.get(step);
}

function findRemoved({ before, after }: Step): Removed | undefined {
  const was = (body: BodyRecord) => before.find(other => other.key === body.key)?.shape;
  const changed = after.filter(body => body.shape !== was(body));
  if (before.length !== after.length || !changed.some(body => body.sm)) return undefined;
  const removed: Removed = new Map();
  for (const body of changed) {
    const whole = was(body);
    const loss = whole ? volOf(whole) - volOf(body.shape) : 0;
    if (!whole || !(loss > 1e-6)) return undefined;
    const solids = solidsOf(cut(whole, [body.shape]));
    if (Math.abs(volumeOfAll(solids) - loss) > 0.01 * loss) return undefined;
    removed.set(body.key, solids);
  }
  return removed;
}

const volumeOfAll = (solids: readonly KernelShape[]) => solids.reduce((sum, solid) => sum + volOf(solid), 0);

export function carryCuts(removed: Removed, bodies: BodyRecord[], hinges: Hinge[]): void {
  for (const body of bodies) {
    const solids = removed.get(body.key);
    if (!solids) continue;
    const rest = cut(
      body.shape,
      solids.flatMap(solid => toolsFor(solid, hinges)),
    );
    // A bend stretches what lies in it, but not by this much.
    const share = (volOf(body.shape) - volOf(rest)) / volumeOfAll(solids);
    if (!(share > 0.5 && share < 2)) throw new Error('The cut could not be carried over the bends');
    body.shape = rest;
  }
}

/** The widest part of a bend that one tool is made for. */
const SECTOR = Math.PI / 2 + 1e-6;
const zones = new WeakMap<Hinge, { hinge: Hinge; solid: KernelShape }[]>();

function sectorsOf(hinge: Hinge) {
  let found = zones.get(hinge);
  if (found) return found;
  const count = Math.ceil(hinge.from.theta / SECTOR);
  found = Array.from({ length: count }, (_, i) => {
    const sector = (bend: BendRecord): BendRecord => {
      const [theta, BA] = [bend.theta / count, bend.BA / count];
      return { ...bend, ...frameAt(bend, i * theta), xc: bend.xc + i * BA, theta, BA };
    };
    const from = sector(hinge.from);
    return { hinge: { from, to: sector(hinge.to) }, solid: bendSolid(from, 0) };
  });
  zones.set(hinge, found);
  return found;
}

function toolsFor(removed: KernelShape, hinges: Hinge[]): KernelShape[] {
  const near = hinges.flatMap(sectorsOf).filter(({ solid }) => bboxOverlap(solid, removed, -1e-4));
  const inZones = near.flatMap(({ hinge, solid }) =>
    solidsOf(common(removed, [solid])).flatMap(piece => zoneTools(piece, hinge)),
  );
  const inLegs = inZones.length
    ? solidsOf(
        cut(
          removed,
          near.map(({ solid }) => solid),
        ),
      )
    : [removed];
  return [...inZones, ...inLegs.map(piece => moved(piece, motionAt(placeOf(middleOf(piece), hinges))))];
}

function middleOf(piece: KernelShape): Vec3 {
  const points = rimPoints(piece);
  return scale(points.reduce(add), 1 / points.length);
}

/** Tools for a piece of a bend zone, from its outlines on the two faces of the sheet. */
function zoneTools(piece: KernelShape, { from, to }: Hinge): KernelShape[] {
  if (from.flat === to.flat) return [moved(piece, motionBetween(from, to))];
  const onSkin = (y: number) =>
    facesOf(piece).filter(face => rimPoints(face).every(p => Math.abs(unfoldPoint(p, from)[1] - y) < 1e-3));
  const [inner, outer] = [onSkin(0), onSkin(-from.t)];
  if (!inner.length || !outer.length) throw new Error('A cut in a bend has to go right through the sheet');
  // A cutter goes straight through: what is open on either face is open in the blank. Folded, the narrower holds.
  const areas = to.flat ? [...inner, ...outer] : [inner, outer].sort((a, b) => areaOf(a) - areaOf(b))[0];
  return areas.map(face => {
    const { outer: outline, holes } = wiresOfFace(face);
    const tool = (wire: KernelShape) => (to.flat ? prism : wedge)(spansOf(wire, from), to);
    return holes.length ? cut(tool(outline), holes.map(tool)) : tool(outline);
  });
}

const areaOf = (faces: KernelShape[]) => faces.reduce((sum, face) => sum + area(face), 0);

/** Developed points [x, s] at even steps: two of a stretch along x or s, else four for each cubic. */
type Span = Vec2[];
const CUBICS = 4;

/** The edges of a wire in a bend zone, end to end. */
function spansOf(wire: KernelShape, bend: BendRecord): Span[] {
  const left = edgesOf(wire).map(edge => {
    const pts = pointsOnEdge(edge, inSteps(3 * CUBICS)).map((p): Vec2 => {
      const [x, , s] = unfoldPoint(p, bend);
      return [x, s];
    });
    const isLevel = (axis: number) => pts.every(p => Math.abs(p[axis] - pts[0][axis]) < 1e-6);
    return isLevel(0) || isLevel(1) ? [pts[0], pts[3 * CUBICS]] : pts;
  });
  const runs = left.splice(0, 1);
  while (left.length) {
    const gap = (run: Vec2[]) => V2.dist(run[0], runs.at(-1)!.at(-1)!);
    const ways = left.flatMap((run, i) => [run, run.toReversed()].map(way => ({ way, i })));
    const { way, i } = ways.reduce((best, other) => (gap(other.way) < gap(best.way) ? other : best));
    runs.push(way);
    left.splice(i, 1);
  }
  return runs.flatMap(run =>
    run.length === 2 ? [run] : Array.from({ length: CUBICS }, (_, i) => run.slice(3 * i, 3 * i + 4)),
  );
}

function wireThrough(spans: Span[], place: (p: Vec2) => Vec2): KernelShape {
  const strokes = spans.map((span): Stroke => {
    const pts = span.map(place);
    if (pts.length === 2) return { t: 'line', to: pts[1] };
    const blend = (...weights: number[]) => pts.map((p, i) => V2.mul(p, weights[i] / 6)).reduce(V2.add);
    // The poles of the cubic through four points.
    return { t: 'bez', c1: blend(-5, 18, -9, 2), c2: blend(2, -9, 18, -5), to: pts[3] };
  });
  return strokeWire(place(spans[0][0]), strokes, true);
}

/** The plane of a frame at some y, with x and s as its coordinates. */
const planeAt = (frame: BendFrame, x: number, y: number) => ({
  o: inFrame(frame, [x, y, 0]),
  x: frame.w,
  n: cross(frame.w, frame.u),
});

function prism(spans: Span[], bend: BendRecord): KernelShape {
  const face = flatFace(wireThrough(spans, p => p));
  return extrude(onPlane(face, planeAt(bend, 0, OVER)), scale(bend.n, -bend.t - 2 * OVER));
}

/** Its walls point at the axis of the bend: the outline is cast from there on a plane inside and one outside. */
function wedge(spans: Span[], bend: BendRecord): KernelShape {
  const { xc, BA, R, t, theta } = bend;
  const middle = xc + BA / 2;
  const frame = frameAt(bend, theta / 2);
  const sections = [0.9 * R * Math.cos(theta / 2), R + t + OVER].map(r => {
    const cast = ([x, s]: Vec2): Vec2 => [r * Math.tan(((x - middle) / BA) * theta), s];
    return onPlane(wireThrough(spans, cast), planeAt(frame, middle, R - r));
  });
  return loft(sections, { ruled: true, matched: true });
}
