// Tools that cut a piece out of the zone of a bend that lies otherwise than the one it was cut from.
import { inSteps } from '../../../base/numbers';
import { cross, scale, type Vec2 } from '../../../base/vec';
import * as V2 from '../../../base/vec2';
import {
  area,
  common,
  cut,
  edgesOf,
  extrude,
  facesOf,
  flatFace,
  loft,
  moved,
  pointsOnEdge,
  type Stroke,
  strokeWire,
  volOf,
  wiresOfFace,
} from '../../kernel/occt';
import { onPlane } from '../../kernel/profiles';
import type { KernelShape } from '../../kernel/types';
import { bendSolid, OVER } from '../bend-solids';
import { rimPoints } from '../extent';
import { frameAt, type Hinge, inFrame, motionBetween, inZoneOf } from '../fold-maps';
import type { BendFrame, BendRecord } from '../types';

export interface Tools {
  solids: KernelShape[];
  /** How much they ought to cut away. */
  volume: number;
}

/** Heights above the inner face of the sheet: where a cut begins and ends. */
type Layer = [top: number, bottom: number];

/** For a piece of a bend zone, from its outlines on the two faces of the sheet. */
export function zoneTools(piece: KernelShape, { from, to }: Hinge): Tools {
  if (from.flat === to.flat) return { solids: [moved(piece, motionBetween(from, to))], volume: volOf(piece) };
  const levels = facesOf(piece).flatMap(face => {
    const heights = rimPoints(face).map(p => inZoneOf(p, from)[1]);
    const isLevel = heights.every(y => Math.abs(y - heights[0]) < 1e-3);
    return isLevel ? [{ face, y: heights[0] }] : [];
  });
  const at = (y: number) => levels.filter(level => Math.abs(level.y - y) < 1e-3).map(({ face }) => face);
  const [inner, outer] = [at(0), at(-from.t)];
  const skin = inner.length ? inner : outer;
  const floor = levels.find(({ face }) => !inner.includes(face) && !outer.includes(face));
  const tools = (faces: KernelShape[], layer: Layer) => faces.map(face => toolOf(face, from, to, layer));
  if (inner.length && outer.length) {
    const sizes = [developed(inner, 0, from), developed(outer, -from.t, from)];
    // A cutter goes straight through: what is open on either face is open in the blank. Folded, the narrower holds.
    const faces = to.flat ? [...inner, ...outer] : sizes[0] < sizes[1] ? inner : outer;
    const volume = ((sizes[0] + sizes[1]) / 2) * from.t * stretch(to, -from.t / 2);
    return { solids: tools(faces, [0, -from.t]), volume };
  }
  // A mark of one depth is one in the other sheet, too; any other has no likeness there.
  const layer: Layer = inner.length ? [0, floor?.y ?? 0] : [floor?.y ?? -from.t, -from.t];
  const depth = (layer[0] + layer[1]) / 2;
  const volume = (volOf(piece) / stretch(from, depth)) * stretch(to, depth);
  return { solids: floor ? tools(skin, layer) : [], volume };
}

/** How much longer the sheet is at some height than when it is flat. */
const stretch = ({ flat, R, theta, BA }: BendRecord, y: number): number =>
  flat ? 1 : ((R - y) * theta) / BA;

/** The area that faces at a height have in the flat. */
const developed = (faces: KernelShape[], y: number, bend: BendRecord): number =>
  faces.reduce((sum, face) => sum + area(face), 0) / stretch(bend, y);

function toolOf(face: KernelShape, from: BendRecord, to: BendRecord, layer: Layer): KernelShape {
  const { outer, holes } = wiresOfFace(face);
  const tool = (wire: KernelShape) => (to.flat ? prism : wedge)(spansOf(wire, from), to, layer);
  return holes.length ? cut(tool(outer), holes.map(tool)) : tool(outer);
}
/** Developed points [x, s] at even steps: two of a stretch along x or s, else four for each cubic. */
type Span = Vec2[];
const CUBICS = 4;

/** The edges of a wire in a bend zone, end to end. */
function spansOf(wire: KernelShape, bend: BendRecord): Span[] {
  const left = edgesOf(wire).map(edge => {
    const pts = pointsOnEdge(edge, inSteps(3 * CUBICS)).map((p): Vec2 => {
      const [x, , s] = inZoneOf(p, bend);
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

/** A tool begins and ends a little outside the sheet, but for the floor of a mark. */
const reachOf = ([top, bottom]: Layer, { t }: BendRecord): Layer => [
  top === 0 ? OVER : top,
  bottom === -t ? bottom - OVER : bottom,
];

function prism(spans: Span[], bend: BendRecord, layer: Layer): KernelShape {
  const [top, bottom] = reachOf(layer, bend);
  const face = flatFace(wireThrough(spans, p => p));
  return extrude(onPlane(face, planeAt(bend, 0, top)), scale(bend.n, bottom - top));
}

/** Its walls point at the axis of the bend: the outline is cast from there on a plane inside and one outside. */
function wedge(spans: Span[], bend: BendRecord, layer: Layer): KernelShape {
  const { xc, BA, R, t, theta } = bend;
  const middle = xc + BA / 2;
  const frame = frameAt(bend, theta / 2);
  const sections = [0.9 * R * Math.cos(theta / 2), R + t + OVER].map(r => {
    const cast = ([x, s]: Vec2): Vec2 => [r * Math.tan(((x - middle) / BA) * theta), s];
    return onPlane(wireThrough(spans, cast), planeAt(frame, middle, R - r));
  });
  const whole = loft(sections, { ruled: true, matched: true });
  if (layer[0] === 0 && layer[1] === -t) return whole;
  const [top, bottom] = reachOf(layer, bend);
  const shell = { ...bend, origin: inFrame(bend, [0, top, 0]), R: R - top, t: top - bottom };
  return common(whole, [bendSolid(shell, 0)]);
}
