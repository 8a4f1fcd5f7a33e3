// The drawn entities of an ASCII DXF text as sketch curves, in mm.
import type { Vec2 } from '../../base/vec';
import type { SketchEntity } from '../sketchcore/types';
import { freshIds } from './ids';

/** Millimetres for the values of $INSUNITS; everything else counts as millimetres. */
const UNITS = new Map([
  [1, 25.4],
  [2, 304.8],
  [4, 1],
  [5, 10],
  [6, 1000],
]);

/** One record of the file: its points in order, and the last value of each other group. */
interface DxfRecord {
  type: string;
  xs: number[];
  ys: number[];
  /** By vertex. */
  bulges: number[];
  values: Map<number, string>;
}

const number = (text: string | undefined): number => Number.parseFloat(text ?? '') || 0;

/** Calls `visit` for each record of the ENTITIES section. */
function eachRecord(lines: string[], visit: (record: DxfRecord) => void): void {
  let i = 0;
  while (i + 1 < lines.length && !(lines[i + 1].trim() === 'ENTITIES' && number(lines[i]) === 2)) i += 2;
  let record: DxfRecord | null = null;
  for (i += 2; i + 1 < lines.length; i += 2) {
    const group = Number.parseInt(lines[i], 10);
    const value = lines[i + 1].trim();
    if (group === 0) {
      if (record) visit(record);
      if (value === 'ENDSEC') return;
      record = { type: value, xs: [], ys: [], bulges: [], values: new Map() };
    } else if (!record) continue;
    else if (group === 10) record.xs.push(number(value));
    else if (group === 20) record.ys.push(number(value));
    else if (group === 42) record.bulges[Math.max(0, record.xs.length - 1)] = number(value);
    else record.values.set(group, value);
  }
  if (record) visit(record);
}

function unitOf(lines: string[]): number {
  for (let i = 0; i + 3 < lines.length; i += 2)
    if (lines[i + 1].trim() === '$INSUNITS' && number(lines[i]) === 9)
      return UNITS.get(Number.parseInt(lines[i + 3], 10)) ?? 1;
  return 1;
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

function polyline(vertices: Vertex[], closed: boolean): Draft<SketchEntity>[] {
  const ends = closed && vertices.length > 1 ? [...vertices.slice(1), vertices[0]] : vertices.slice(1);
  return ends.map((end, i) => segment(vertices[i], end));
}

const isClosed = (record: DxfRecord) => (number(record.values.get(70)) & 1) === 1;

function curves(record: DxfRecord, unit: number): Draft<SketchEntity>[] {
  const { type, xs, ys, values } = record;
  const get = (group: number) => number(values.get(group));
  const p: Vec2 = [(xs[0] ?? 0) * unit, (ys[0] ?? 0) * unit];
  const second: Vec2 = [get(11) * unit, get(21) * unit];
  const r = get(40) * unit;
  const rad = Math.PI / 180;
  switch (type) {
    case 'LINE': {
      const cons = (values.get(8) ?? '').toUpperCase().includes('CONSTR');
      return [{ t: 'line', a: p, b: second, ...(cons && { cons }) }];
    }
    case 'CIRCLE':
      return [{ t: 'circle', c: p, r }];
    case 'ARC':
      return [{ t: 'arc', c: p, r, a0: get(50) * rad, a1: get(51) * rad }];
    case 'POINT':
      return [{ t: 'point', p }];
    case 'ELLIPSE': {
      const rx = Math.hypot(...second);
      return [{ t: 'ellipse', c: p, rx, ry: rx * get(40), rot: Math.atan2(second[1], second[0]) }];
    }
    case 'LWPOLYLINE':
      return polyline(vertices(record, unit), isClosed(record));
    case 'SPLINE':
      return xs.length > 1
        ? [{ t: 'spline2', pts: vertices(record, unit).map(v => v.p), closed: isClosed(record) }]
        : [];
    default:
      return [];
  }
}

const vertices = ({ xs, ys, bulges }: DxfRecord, unit: number): Vertex[] =>
  xs.map((x, i) => ({ p: [x * unit, (ys[i] ?? 0) * unit], bulge: bulges[i] ?? 0 }));

/** The curves of a DXF text; blocks, texts and hatches are left out. */
export function dxfToEntities(text: string): SketchEntity[] {
  const lines = text.split('\n');
  const unit = unitOf(lines);
  const id = freshIds();
  const out: SketchEntity[] = [];
  const add = (shapes: Draft<SketchEntity>[]) => {
    for (const shape of shapes) out.push({ id: id(), ...shape } as SketchEntity);
  };
  // An old-style polyline keeps its vertices in records of their own.
  let open: { vertices: Vertex[]; closed: boolean } | null = null;
  const finish = () => {
    if (open) add(polyline(open.vertices, open.closed));
    open = null;
  };
  eachRecord(lines, record => {
    if (record.type === 'VERTEX') {
      if (open && record.xs.length) open.vertices.push(vertices(record, unit)[0]);
      return;
    }
    finish();
    if (record.type === 'POLYLINE') open = { vertices: [], closed: isClosed(record) };
    else add(curves(record, unit));
  });
  finish();
  return out;
}
