// The temporary dimensions of the shape that is being drawn, and where the fields with their values
// stand. Sizes of marks are in pixels.
import type { Object3D } from 'three';
import type { Vec2 } from '../../../base/vec';
import { add, len, mid, mul, perp, polar, sub, unit } from '../../../base/vec2';
import { fat } from '../display/lines';
import type { Making, Pens } from '../sketch-editor';
import { C } from '../colours';
import { liveFields } from './fields';
import { boxEnd, drawnLine, liveLineRef, radiusTo } from './segment';

/** How far from the shape its dimensions run. */
const OFF = { line: 70, box: 44 };
/** Half a field, and some air: it stands beside a shape that is smaller than itself. */
const FIELD: Vec2 = [70, 20];

export interface LiveLine {
  pts: Vec2[];
  colour: string;
  width: number;
  dashed?: boolean;
}
const live = (pts: Vec2[]): LiveLine => ({ pts, colour: C.live, width: 1.5 });

export function drawLiveDims(s: Making & Pens, group: Object3D): void {
  for (const { pts, colour, width, dashed } of liveDims(s)) group.add(fat(s, pts, colour, width, dashed));
}

export function liveDims(s: Making): LiveLine[] {
  const shape = s.cur && s.clicks.length ? liveFields(s)?.shape : null;
  if (!shape || shape === 'beside') return [];
  const px = s.v.pixelSize();
  const p = s.cur!.p;
  if (shape === 'line') return lineDims(s, p, px);
  if (shape === 'box') {
    const [lo, hi] = boxCorners(s, p);
    const corner: Vec2 = [hi[0], lo[1]];
    return [...dimension(lo, corner, -OFF.box * px, px), ...dimension(corner, hi, -OFF.box * px, px)];
  }
  const centre = s.clicks[0].p;
  const u = unit(sub(p, centre));
  const out = mul(u, radiusTo(s, centre, p));
  if (len(out) <= 1e-6) return [];
  const ends = [sub(centre, out), add(centre, out)];
  return [live(ends), arrow(ends[0], mul(u, -1), px), arrow(ends[1], u, px)];
}

/** An open head that points along `dir`. */
function arrow(tip: Vec2, dir: Vec2, px: number): LiveLine {
  const back = sub(tip, mul(unit(dir), 14 * px));
  const side = mul(perp(unit(dir)), 4.5 * px);
  return live([add(back, side), tip, sub(back, side)]);
}

/** The distance of two points, drawn to the left of the way from one to the other. */
function dimension(p: Vec2, q: Vec2, offset: number, px: number): LiveLine[] {
  const u = unit(sub(q, p));
  if (!len(u)) return [];
  const out = mul(perp(u), offset);
  const past = mul(unit(out), len(out) + 10 * px);
  const [a, b] = [add(p, out), add(q, out)];
  return [
    live([a, b]),
    live([p, add(p, past)]),
    live([q, add(q, past)]),
    arrow(a, mul(u, -1), px),
    arrow(b, u, px),
  ];
}

function lineDims(s: Making, p: Vec2, px: number): LiveLine[] {
  const { start, from, end } = drawnLine(s, p);
  const reading = liveLineRef(start, end);
  if (!reading) return [];
  const { length, a0, sweep, ref } = reading;
  const lines = dimension(from, end, OFF.line * px, px);
  // The handle of a chain draws this line itself.
  if (s.tool !== 'line' || s.clicks[0].kind !== 'chain')
    lines.push({
      pts: [start, add(start, mul(ref, 105 * px))],
      colour: '#C0443F',
      width: 1.4,
      dashed: true,
    });
  if (sweep <= 0.015) return lines;
  const pieces = Math.max(12, Math.ceil(24 * sweep));
  const arc = Array.from({ length: pieces + 1 }, (_, i) => polar(start, length, a0 + (sweep * i) / pieces));
  const onward = (angle: number) => perp(polar([0, 0], 1, angle));
  return [...lines, live(arc), arrow(arc[0], mul(onward(a0), -1), px), arrow(end, onward(a0 + sweep), px)];
}

/** The lower and the upper corner of the rectangle being drawn. */
function boxCorners(s: Making, p: Vec2): [Vec2, Vec2] {
  const first = s.clicks[0].p;
  const centred = s.tool === 'rectc';
  const to = boxEnd(s, first, p, centred);
  const from = centred ? sub(mul(first, 2), to) : first;
  return [
    [Math.min(from[0], to[0]), Math.min(from[1], to[1])],
    [Math.max(from[0], to[0]), Math.max(from[1], to[1])],
  ];
}

/** The middle of each field, in the sketch. */
export function fieldPlaces(s: Making, p: Vec2): Vec2[] {
  const px = s.v.pixelSize();
  const shape = liveFields(s)?.shape;
  if (shape === 'line') return linePlaces(s, p, px);
  if (shape === 'box') {
    const [lo, hi] = boxCorners(s, p);
    return [
      [(lo[0] + hi[0]) / 2, lo[1] - OFF.box * px],
      [hi[0] + FIELD[0] * px, (lo[1] + hi[1]) / 2],
    ];
  }
  if (shape === 'beside') return [add(p, [52 * px, 28 * px])];
  const centre = s.clicks[0].p;
  const aside = Math.SQRT1_2 * radiusTo(s, centre, p);
  return [add(centre, add([aside, aside], mul(FIELD, px)))];
}

function linePlaces(s: Making, p: Vec2, px: number): Vec2[] {
  const { start, from, end } = drawnLine(s, p);
  const reading = liveLineRef(start, end);
  if (!reading) return [add(p, [0, OFF.line * px]), add(p, [60 * px, 24 * px])];
  const { u, length, a0, sweep, ref, side } = reading;
  return [
    add(mid(from, end), mul(perp(u), OFF.line * px)),
    sweep > 0.25
      ? polar(start, length, a0 + sweep / 2)
      : add(start, add(mul(ref, 60 * px), mul(side, 24 * px))),
  ];
}
