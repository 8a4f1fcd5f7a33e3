// SVG artwork as sketch lines, circles and ellipses, in mm with y upward.
import { toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { crs, dist, segDist, sub } from '../../base/vec2';
import type { BezierSpan } from '../sketchcore/curves';
import type { SketchEntity } from '../sketchcore/types';
import { freshIds } from './ids';
import { type LeftOut, leaveOut } from './left-out';
import { type PathCurve, type PathOutline, svgPathOutlines } from './svg-path';
import { type Paint, painter, PLAIN } from './svg-style';
import { parseSvg, type XmlElement } from './xml';

/** As in SVG: (x, y) goes to (a x + c y + e, b x + d y + f). */
export type Transform = [a: number, b: number, c: number, d: number, e: number, f: number];

const IDENTITY: Transform = [1, 0, 0, 1, 0, 0];

/** The transform that applies `k` first, then `m`. */
const after = (m: Transform, k: Transform): Transform => [
  m[0] * k[0] + m[2] * k[1],
  m[1] * k[0] + m[3] * k[1],
  m[0] * k[2] + m[2] * k[3],
  m[1] * k[2] + m[3] * k[3],
  m[0] * k[4] + m[2] * k[5] + m[4],
  m[1] * k[4] + m[3] * k[5] + m[5],
];

const numbersIn = (text: string | undefined): number[] =>
  (text ?? '')
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(part => Number.parseFloat(part) || 0);

function oneTransform(name: string, v: number[]): Transform {
  switch (name) {
    case 'matrix':
      return [0, 1, 2, 3, 4, 5].map(i => v[i] ?? 0) as Transform;
    case 'translate':
      return [1, 0, 0, 1, v[0] ?? 0, v[1] ?? 0];
    case 'scale':
      return [v[0] ?? 1, 0, 0, v[1] ?? v[0] ?? 1, 0, 0];
    case 'rotate': {
      const angle = toRadians(v[0] ?? 0);
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
      const [x, y] = [v[1] ?? 0, v[2] ?? 0];
      return [cos, sin, -sin, cos, x - cos * x + sin * y, y - sin * x - cos * y];
    }
    case 'skewX':
      return [1, 0, Math.tan(toRadians(v[0] ?? 0)), 1, 0, 0];
    case 'skewY':
      return [1, Math.tan(toRadians(v[0] ?? 0)), 0, 1, 0, 0];
    default:
      return IDENTITY;
  }
}

/** A `transform` attribute: the last function in it acts first. */
export function parseTransform(text: string): Transform {
  let result = IDENTITY;
  for (const [, name, args] of text.matchAll(/(matrix|translate|scale|rotate|skewX|skewY)\s*\(([^)]*)\)/g))
    result = after(result, oneTransform(name, numbersIn(args)));
  return result;
}

const UNITS = new Map([
  ['in', 25.4],
  ['cm', 10],
  ['pt', 25.4 / 72],
  ['pc', 25.4 / 6],
  ['px', 25.4 / 96],
  ['', 25.4 / 96],
]);

const PER_MM = 96 / 25.4;

interface Page {
  /** Millimetres for one user unit. */
  unit: number;
  /** In user units; not a number where the file does not tell. */
  size: Vec2;
  /** User units for one millimetre that is written as such. */
  perMm: number;
}

function pageOf({ attributes }: XmlElement): Page {
  // A share of the window that shows the picture is no size.
  const [width, height] = ['width', 'height'].map(key => attributes.get(key)?.replace(/.*%/, '') ?? '');
  const unit = UNITS.get(width.replace(/[\d.\s]/g, '')) ?? 1;
  const box = numbersIn(attributes.get('viewBox'));
  if (box.length === 4 && box[2] > 0)
    return {
      unit: (unit * (Number.parseFloat(width) || box[2])) / box[2],
      size: [box[2], box[3]],
      perMm: PER_MM,
    };
  return { unit, size: [Number.parseFloat(width), Number.parseFloat(height)], perMm: 1 / unit };
}

/** In user units. A background is often 100% wide. */
function lengthOf(key: string, text: string, { size: [w, h], perMm }: Page): number {
  const value = Number.parseFloat(text) || 0;
  const unit = /(%|[a-z]+)\s*$/i.exec(text)?.[1];
  if (unit === '%') {
    const whole = key === 'r' ? Math.hypot(w, h) / Math.SQRT2 : /x|width/.test(key) ? w : h;
    return whole > 0 ? (value / 100) * whole : value;
  }
  const millimetres = unit === 'mm' ? 1 : unit && unit !== 'px' && UNITS.get(unit);
  return millimetres ? value * millimetres * perMm : value;
}

const SHARES = new Map([
  ['Min', 0],
  ['Mid', 0.5],
  ['Max', 1],
]);

/** Brings the view box of an inner drawing into the room that it has. A side that is not known is NaN. */
function fitted([x, y, w, h]: number[], room: Vec2, how = ''): Transform {
  const scales = [room[0] / w, room[1] / h];
  const known = scales.filter(Number.isFinite);
  const one = known.length ? Math[/slice/.test(how) ? 'max' : 'min'](...known) : 1;
  const [sx, sy] = scales.map(own => (/none/.test(how) && Number.isFinite(own) ? own : one));
  const [, ...sides] = /x(M\w\w)Y(M\w\w)/.exec(how) ?? ['', 'Mid', 'Mid'];
  const [left, above] = [room[0] - sx * w, room[1] - sy * h].map(
    (rest, i) => (rest || 0) * (SHARES.get(sides[i]) ?? 0),
  );
  return [sx, 0, 0, sy, left - sx * x, above - sy * y];
}

/** Where an inner drawing lies in the one around it, and what lengths in it mean; null where it has no room. */
function innerPage({ attributes }: XmlElement, around: Page): { page: Page; place: Transform } | null {
  const [x, y] = ['x', 'y'].map(key => lengthOf(key, attributes.get(key) ?? '', around));
  const room = ['width', 'height'].map((key, i) => {
    const own = attributes.get(key) ?? 'auto';
    return own === 'auto' ? around.size[i] : lengthOf(key, own, around);
  }) as Vec2;
  if (room.some(side => side <= 0)) return null;
  const corner: Transform = [1, 0, 0, 1, x, y];
  const box = numbersIn(attributes.get('viewBox'));
  if (box.length !== 4 || !(box[2] > 0 && box[3] > 0))
    return { page: { ...around, size: room }, place: corner };
  return {
    page: { ...around, size: [box[2], box[3]], perMm: PER_MM },
    place: after(corner, fitted(box, room, attributes.get('preserveAspectRatio'))),
  };
}

type Draft<E> = E extends SketchEntity ? Omit<E, 'id'> : never;

/** What a matrix makes of the unit circle. Its singular values are the radii. */
function ellipse(c: Vec2, [xx, xy, yx, yy]: number[]): Draft<SketchEntity> {
  const turning = [(xx + yy) / 2, (xy - yx) / 2];
  const mirroring = [(xx - yy) / 2, (xy + yx) / 2];
  const [p, q] = [Math.hypot(...turning), Math.hypot(...mirroring)];
  if (Math.min(p, q) < 1e-9 * (p + q)) return { t: 'circle', c, r: p + q };
  const rot = (Math.atan2(turning[1], turning[0]) + Math.atan2(mirroring[1], mirroring[0])) / 2;
  return { t: 'ellipse', c, rx: p + q, ry: Math.abs(p - q), rot };
}

/** As path data. A corner radius that is not given is like the other one. */
function rectangle(x: number, y: number, w: number, h: number, radii: (number | undefined)[]): string {
  const [rx, ry] = radii.map((own, i) => own ?? radii[1 - i] ?? 0);
  const [p, q] = [Math.min(rx, w / 2), Math.min(ry, h / 2)];
  if (p <= 0 || q <= 0) return `M${x} ${y}h${w}v${h}h${-w}z`;
  const corner = (dx: number, dy: number) => `a${p} ${q} 0 0 1 ${dx} ${dy}`;
  const [across, down] = [w - 2 * p, h - 2 * q];
  return `M${x + p} ${y}h${across}${corner(p, q)}v${down}${corner(-p, q)}h${-across}${corner(-p, -q)}v${-down}${corner(p, -q)}z`;
}

/** Straight where the control points lie on the way from end to end. */
function spanCurve(pts: BezierSpan): Draft<SketchEntity>[] {
  const [a, c1, c2, b] = pts;
  const closed = dist(a, b) < 1e-6;
  const isStraight = [c1, c2].every(p => segDist(p, a, b) < 1e-6);
  if (isStraight) return closed ? [] : [{ t: 'line', a, b }];
  return [{ t: 'spline2', pts, knots: [0, 0, 0, 0, 1, 1, 1, 1], closed }];
}

function roundCurve({ spans, centre }: PathCurve, place: (p: Vec2) => Vec2): Draft<SketchEntity> {
  const c = place(centre!);
  const [a, next, b] = [spans[0][0], spans[0][3], spans[spans.length - 1][3]].map(place);
  const [from, to] = crs(sub(a, c), sub(next, c)) > 0 ? [a, b] : [b, a];
  const [a0, a1] = [from, to].map(p => Math.atan2(p[1] - c[1], p[0] - c[0]));
  return { t: 'arc', c, r: dist(a, c), a0, a1 };
}

/** `keepsCircles`: whether a circle that is placed is still one. */
function outlineCurves(
  { pts, curves }: PathOutline,
  isRing: boolean,
  place: (p: Vec2) => Vec2,
  keepsCircles: boolean,
): Draft<SketchEntity>[] {
  const corners = (isRing ? [...pts, pts[0]] : pts).map(place);
  const curveAt = new Map(curves.map(curve => [curve.from, curve]));
  const out: Draft<SketchEntity>[] = [];
  for (let i = 0; i < corners.length - 1; ) {
    const curve = curveAt.get(i);
    if (!curve) out.push(...run(corners.slice(i, i + 2)));
    else if (curve.centre && keepsCircles) out.push(roundCurve(curve, place));
    else out.push(...curve.spans.flatMap(span => spanCurve(span.map(place) as BezierSpan)));
    i = curve?.to ?? i + 1;
  }
  return out;
}

const ring = (pts: Vec2[]): Draft<SketchEntity>[] => run([...pts, pts[0]]);
const run = (pts: Vec2[]): Draft<SketchEntity>[] => pts.slice(1).map((b, i) => ({ t: 'line', a: pts[i], b }));

function shapes(
  { name, attributes }: XmlElement,
  m: Transform,
  page: Page,
  filled: boolean,
): Draft<SketchEntity>[] {
  const { unit } = page;
  const getIfAny = (key: string) =>
    attributes.has(key) ? lengthOf(key, attributes.get(key)!, page) : undefined;
  const get = (key: string) => getIfAny(key) ?? 0;
  const place = ([x, y]: Vec2): Vec2 => [
    (m[0] * x + m[2] * y + m[4]) * unit,
    0 - (m[1] * x + m[3] * y + m[5]) * unit, // never -0, which a saved file would not bring back
  ];
  const [sx, sy, slant] = [Math.hypot(m[0], m[1]), Math.hypot(m[2], m[3]), m[0] * m[2] + m[1] * m[3]];
  const keepsCircles = Math.abs(sx - sy) < 1e-6 * sx && Math.abs(slant) < 1e-6 * sx * sy;
  const path = (d: string) =>
    svgPathOutlines(d, { flipY: false, tol: Infinity }).flatMap(outline =>
      outlineCurves(outline, outline.pts.length > 2 && (outline.closed || filled), place, keepsCircles),
    );
  switch (name) {
    case 'path':
      return path(attributes.get('d') ?? '');
    case 'rect': {
      const [x, y, w, h] = [get('x'), get('y'), get('width'), get('height')];
      return path(rectangle(x, y, w, h, [getIfAny('rx'), getIfAny('ry')]));
    }
    case 'circle':
    case 'ellipse': {
      const [rx, ry] = name === 'circle' ? [get('r'), get('r')] : [get('rx'), get('ry')];
      const grown = [m[0] * rx, -m[1] * rx, m[2] * ry, -m[3] * ry].map(part => part * unit);
      return [ellipse(place([get('cx'), get('cy')]), grown)];
    }
    case 'line':
      return run([place([get('x1'), get('y1')]), place([get('x2'), get('y2')])]);
    case 'polyline':
    case 'polygon': {
      const v = numbersIn(attributes.get('points'));
      const pts: Vec2[] = [];
      for (let i = 0; i + 1 < v.length; i += 2) pts.push(place([v[i], v[i + 1]]));
      return name === 'polygon' && pts.length > 2 ? ring(pts) : run(pts);
    }
    default:
      return [];
  }
}

/** What these hold is drawn only where something else refers to it. */
const UNDRAWN = new Set(['defs', 'symbol', 'clipPath', 'mask', 'marker', 'pattern', 'metadata']);
const NO_CURVES = new Map([
  ['use', 'linked copy'],
  ['text', 'text'],
  ['image', 'picture'],
]);

/** The shapes that an SVG document shows, as sketch curves. */
export function svgToEntities(text: string, leftOut: LeftOut = new Map()): SketchEntity[] {
  const root = parseSvg(text);
  if (!root) return [];
  const id = freshIds();
  const out: SketchEntity[] = [];
  const paintOf = painter(root);
  const visit = (element: XmlElement, around: Transform, page: Page, inherited: Paint) => {
    const paint = paintOf(element, inherited);
    if (!paint || UNDRAWN.has(element.name)) return;
    if (paint.visible && NO_CURVES.has(element.name)) leaveOut(leftOut, NO_CURVES.get(element.name)!);
    const own = element.attributes.get('transform');
    const m = own ? after(around, parseTransform(own)) : around;
    if (paint.visible)
      for (const shape of shapes(element, m, page, paint.filled))
        out.push({ id: id(), ...shape } as SketchEntity);
    const inner = element.name === 'svg' ? innerPage(element, page) : { page, place: IDENTITY };
    if (inner) for (const child of element.children) visit(child, after(m, inner.place), inner.page, paint);
  };
  const [page, paint] = [pageOf(root), paintOf(root, PLAIN) ?? PLAIN];
  for (const child of root.children) visit(child, IDENTITY, page, paint);
  return out;
}
