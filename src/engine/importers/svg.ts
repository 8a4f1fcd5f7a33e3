// SVG artwork as sketch lines, circles and ellipses, in mm with y upward.
import { toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import type { SketchEntity } from '../sketchcore/types';
import { freshIds } from './ids';
import { type LeftOut, leaveOut } from './left-out';
import { svgPathOutlines } from './svg-path';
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

/** Millimetres for one user unit. */
function userUnit(root: XmlElement): number {
  const width = root.attributes.get('width') ?? '';
  const unit = UNITS.get(width.replace(/[\d.\s]/g, '')) ?? 1;
  const box = numbersIn(root.attributes.get('viewBox'));
  return box.length === 4 && box[2] > 0 ? (unit * (Number.parseFloat(width) || box[2])) / box[2] : unit;
}

type Draft<E> = E extends SketchEntity ? Omit<E, 'id'> : never;

const ring = (pts: Vec2[]): Draft<SketchEntity>[] => run([...pts, pts[0]]);
const run = (pts: Vec2[]): Draft<SketchEntity>[] => pts.slice(1).map((b, i) => ({ t: 'line', a: pts[i], b }));

function shapes(
  { name, attributes }: XmlElement,
  m: Transform,
  unit: number,
  filled: boolean,
): Draft<SketchEntity>[] {
  const get = (key: string) => Number.parseFloat(attributes.get(key) ?? '') || 0;
  const place = ([x, y]: Vec2): Vec2 => [
    (m[0] * x + m[2] * y + m[4]) * unit,
    0 - (m[1] * x + m[3] * y + m[5]) * unit, // never -0, which a saved file would not bring back
  ];
  const grown = unit * Math.hypot(m[0], m[1]);
  switch (name) {
    case 'path':
      return svgPathOutlines(attributes.get('d') ?? '', { flipY: false, tol: 0.3 }).flatMap(outline => {
        const pts = outline.pts.map(place);
        return pts.length > 2 && (outline.closed || filled) ? ring(pts) : run(pts);
      });
    case 'rect': {
      const [x, y, w, h] = [get('x'), get('y'), get('width'), get('height')];
      const corners: Vec2[] = [
        [x, y],
        [x + w, y],
        [x + w, y + h],
        [x, y + h],
      ];
      return ring(corners.map(place));
    }
    case 'circle':
      return [{ t: 'circle', c: place([get('cx'), get('cy')]), r: get('r') * grown }];
    case 'ellipse':
      return [
        {
          t: 'ellipse',
          c: place([get('cx'), get('cy')]),
          rx: get('rx') * grown,
          ry: get('ry') * grown,
          rot: 0,
        },
      ];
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
  const unit = userUnit(root);
  const id = freshIds();
  const out: SketchEntity[] = [];
  const paintOf = painter(root);
  const visit = (element: XmlElement, around: Transform, inherited: Paint) => {
    const paint = paintOf(element, inherited);
    if (!paint || UNDRAWN.has(element.name)) return;
    if (paint.visible && NO_CURVES.has(element.name)) leaveOut(leftOut, NO_CURVES.get(element.name)!);
    const own = element.attributes.get('transform');
    const m = own ? after(around, parseTransform(own)) : around;
    if (paint.visible)
      for (const shape of shapes(element, m, unit, paint.filled))
        out.push({ id: id(), ...shape } as SketchEntity);
    for (const child of element.children) visit(child, m, paint);
  };
  for (const child of root.children) visit(child, IDENTITY, paintOf(root, PLAIN) ?? PLAIN);
  return out;
}
