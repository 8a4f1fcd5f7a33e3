// The drawn entities of an ASCII DXF text as sketch curves, in mm.
import { inSteps } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { TAU } from '../../base/vec2';
import { fileUnit } from '../draft/file-units';
import { sketchSpline } from '../draft/sketch-spline';
import type { SketchEntity } from '../sketchcore/types';
import { freshIds } from './ids';
import { type LeftOut, leaveOut } from './left-out';

/** One record of the file: its points in order, and the last value of each other group. */
interface DxfRecord {
  type: string;
  xs: number[];
  ys: number[];
  /** The points that a spline runs through, when it gives them. */
  through: [xs: number[], ys: number[]];
  /** By vertex. */
  bulges: number[];
  /** Of a spline. */
  knots: number[];
  weights: number[];
  values: Map<number, string>;
  /** A place or a length in it is no number: "nan", or "12,5". */
  isGarbled: boolean;
}

const number = (text: string | undefined): number => Number.parseFloat(text ?? '') || 0;

/** Calls `visit` for each record of a section. */
function eachRecord(lines: string[], section: string, visit: (record: DxfRecord) => void): void {
  let i = 0;
  while (i + 1 < lines.length && !(lines[i + 1].trim() === section && number(lines[i]) === 2)) i += 2;
  let record: DxfRecord | null = null;
  for (i += 2; i + 1 < lines.length; i += 2) {
    const group = Number.parseInt(lines[i], 10);
    const value = lines[i + 1].trim();
    if (group === 0) {
      if (record) visit(record);
      if (value === 'ENDSEC') return;
      record = {
        type: value,
        xs: [],
        ys: [],
        through: [[], []],
        bulges: [],
        knots: [],
        weights: [],
        values: new Map(),
        isGarbled: false,
      };
      continue;
    }
    if (!record) continue;
    if (group >= 10 && group < 60 && !Number.isFinite(Number(value))) record.isGarbled = true;
    if (group === 10) record.xs.push(number(value));
    else if (group === 20) record.ys.push(number(value));
    else if (group === 42) record.bulges[Math.max(0, record.xs.length - 1)] = number(value);
    else {
      if (group === 40 || group === 41) record[group === 40 ? 'knots' : 'weights'].push(number(value));
      if (group === 11 || group === 21) record.through[group === 11 ? 0 : 1].push(number(value));
      record.values.set(group, value);
    }
  }
  if (record) visit(record);
}

/** Millimetres in the unit of the file. */
function unitOf(lines: string[]): number {
  let i = 0;
  while (i + 3 < lines.length && !(lines[i + 1].trim() === '$INSUNITS' && number(lines[i]) === 9)) i += 2;
  return fileUnit(Number.parseInt(lines[i + 3], 10))?.mm ?? 1;
}

type Vertex = { p: Vec2; bulge: number };
type Draft<E> = E extends SketchEntity ? Omit<E, 'id'> : never;

/** A bulge is the tangent of a quarter of the arc's angle, negative when it runs clockwise. */
function segment({ p, bulge }: Vertex, { p: q }: Vertex): Draft<SketchEntity> {
  const dx = q[0] - p[0];
  const dy = q[1] - p[1];
  const chord = Math.hypot(dx, dy);
  if (!bulge || !chord) return { t: 'line', a: p, b: q };
  const away = (1 - bulge * bulge) / (4 * bulge);
  const c: Vec2 = [(p[0] + q[0]) / 2 - dy * away, (p[1] + q[1]) / 2 + dx * away];
  const angles = [p, q].map(end => Math.atan2(end[1] - c[1], end[0] - c[0]));
  const [a0, a1] = bulge > 0 ? angles : angles.reverse();
  return { t: 'arc', c, r: chord / (2 * Math.sin(2 * Math.atan(Math.abs(bulge)))), a0, a1 };
}

function polyline(written: Vertex[], record: DxfRecord): Draft<SketchEntity>[] {
  const vertices = isFromBelow(record) ? written.map(mirrored) : written;
  const ends =
    isClosed(record) && vertices.length > 1 ? [...vertices.slice(1), vertices[0]] : vertices.slice(1);
  return ends.map((end, i) => segment(vertices[i], end));
}

/** Sketches have no part of an ellipse, so that is a spline through it. `ratio` is negative where it runs clockwise. */
function ellipse(c: Vec2, [x, y]: Vec2, ratio: number, from: number, to: number): Draft<SketchEntity> {
  const sweep = (((to - from) % TAU) + TAU) % TAU;
  const rx = Math.hypot(x, y);
  if (sweep < 1e-4 || sweep > TAU - 1e-4)
    return { t: 'ellipse', c, rx, ry: rx * Math.abs(ratio), rot: Math.atan2(y, x) };
  const pts = inSteps(Math.max(8, Math.ceil((48 * sweep) / TAU))).map((t): Vec2 => {
    const [along, across] = [Math.cos(from + t * sweep), ratio * Math.sin(from + t * sweep)];
    return [c[0] + along * x - across * y, c[1] + along * y + across * x];
  });
  return { t: 'spline', pts, closed: false };
}

/** By its control points, or by those that it runs through where a program wrote no others. */
function spline(record: DxfRecord, unit: number): Draft<SketchEntity>[] {
  const [xs, ys] = record.through;
  const closed = isClosed(record);
  const pts = vertices(record, unit).map(v => v.p);
  const { knots, weights } = record;
  const deg = knots.length - pts.length - 1;
  if (pts.length > 1 && deg > 0) return [sketchSpline({ t: 'spline', deg, ctrl: pts, knots, w: weights })];
  if (pts.length > 1) return [{ t: 'spline2', pts, closed }];
  const fitted = xs.map((x, i): Vec2 => [x * unit, (ys[i] ?? 0) * unit]);
  return fitted.length > 1 ? [{ t: 'spline', pts: fitted, closed }] : [];
}

const isClosed = (record: DxfRecord) => (number(record.values.get(70)) & 1) === 1;

/** A polyline that was made a spline keeps the corners that it was made of beside the curve. */
const isOfFrame = (vertex: DxfRecord) => (number(vertex.values.get(70)) & 16) === 16;

/** Mirrored copies are written as seen from below: their own X runs against the drawing's. */
const isFromBelow = (record: DxfRecord) => number(record.values.get(230)) < 0;

const mirrored = ({ p, bulge }: Vertex): Vertex => ({ p: [0 - p[0], p[1]], bulge: -bulge });

function curves(record: DxfRecord, unit: number): Draft<SketchEntity>[] {
  const { type, xs, ys, values } = record;
  const get = (group: number) => number(values.get(group));
  const p: Vec2 = [(xs[0] ?? 0) * unit, (ys[0] ?? 0) * unit];
  const second: Vec2 = [get(11) * unit, get(21) * unit];
  const r = get(40) * unit;
  const rad = Math.PI / 180;
  const below = isFromBelow(record);
  const c: Vec2 = below ? [0 - p[0], p[1]] : p;
  switch (type) {
    case 'LINE': {
      const cons = (values.get(8) ?? '').toUpperCase().includes('CONSTR');
      return [{ t: 'line', a: p, b: second, ...(cons && { cons }) }];
    }
    case 'CIRCLE':
      return r > 0 ? [{ t: 'circle', c, r }] : [];
    case 'ARC': {
      const [from, to] = below ? [180 - get(51), 180 - get(50)] : [get(50), get(51)];
      return r > 0 ? [{ t: 'arc', c, r, a0: from * rad, a1: to * rad }] : [];
    }
    case 'POINT':
      return [{ t: 'point', p }];
    case 'ELLIPSE':
      // Its end comes under the group that is a bulge elsewhere.
      return [ellipse(p, second, get(40) * (below ? -1 : 1), get(41), record.bulges[0] ?? TAU)];
    case 'LWPOLYLINE':
      return polyline(vertices(record, unit), record);
    case 'SPLINE':
      return spline(record, unit);
    default:
      return [];
  }
}

const vertices = ({ xs, ys, bulges }: DxfRecord, unit: number): Vertex[] =>
  xs.map((x, i) => ({ p: [x * unit, (ys[i] ?? 0) * unit], bulge: bulges[i] ?? 0 }));

/** The names of the layers that are switched off or frozen. */
function hiddenLayers(lines: string[]): Set<string> {
  const hidden = new Set<string>();
  eachRecord(lines, 'TABLES', ({ type, values }) => {
    if (type === 'LAYER' && (number(values.get(62)) < 0 || number(values.get(70)) & 1))
      hidden.add((values.get(2) ?? '').toUpperCase());
  });
  return hidden;
}

const NO_CURVES = new Map(
  Object.entries({
    INSERT: 'block',
    TEXT: 'text',
    MTEXT: 'text',
    HATCH: 'hatch',
    DIMENSION: 'dimension',
    CIRCLE: 'empty circle',
    ARC: 'empty arc',
  }),
);
const DAMAGED = 'damaged object';
/** Parts of other records, and frames of the paper. */
const UNDRAWN = new Set(['SEQEND', 'ATTRIB', 'VIEWPORT']);

/** The curves that a DXF text shows; blocks, texts and hatches are left out. */
export function dxfToEntities(text: string, leftOut: LeftOut = new Map()): SketchEntity[] {
  const lines = text.split('\n');
  const unit = unitOf(lines);
  const id = freshIds();
  const out: SketchEntity[] = [];
  const add = (shapes: Draft<SketchEntity>[]) => {
    for (const shape of shapes) out.push({ id: id(), ...shape } as SketchEntity);
  };
  // An old-style polyline keeps its vertices in records of their own.
  let open: { vertices: Vertex[]; record: DxfRecord } | null = null;
  const finish = () => {
    if (open?.record.isGarbled) leaveOut(leftOut, DAMAGED);
    else if (open) add(polyline(open.vertices, open.record));
    open = null;
  };
  const hidden = hiddenLayers(lines);
  eachRecord(lines, 'ENTITIES', record => {
    const { type, values } = record;
    if (type === 'VERTEX') {
      if (open && record.xs.length && !isOfFrame(record)) open.vertices.push(vertices(record, unit)[0]);
      if (open && record.isGarbled) open.record.isGarbled = true;
      return;
    }
    finish();
    const [isInvisible, isOnPaper] = [60, 67].map(group => number(values.get(group)) === 1);
    if (isInvisible || isOnPaper || hidden.has((values.get(8) ?? '').toUpperCase())) return;
    if (type === 'POLYLINE') open = { vertices: [], record };
    else if (record.isGarbled) return leaveOut(leftOut, DAMAGED);
    const drawn = curves(record, unit);
    add(drawn);
    if (!drawn.length && !open && !UNDRAWN.has(type))
      leaveOut(leftOut, NO_CURVES.get(type) ?? 'other object');
  });
  finish();
  return out;
}
