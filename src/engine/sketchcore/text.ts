// Text as outline polygons, along its baseline or along a curve.
import { clamp } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { add, dist, mul, sub } from '../../base/vec2';
import type { TextEntity } from './types';

/** Closed polygons without a repeated end point, in mm, starting at x = 0 on the baseline y = 0. */
export type TextOutliner = (text: string, size: number, font: string, bold: boolean) => Vec2[][];

/** The signs of a text that a font lacks. Each becomes an empty box. */
type SignsLacking = (text: string, font?: string, bold?: boolean) => string[];

let TEXT_OUTLINER: TextOutliner | null = null;
let LACKING: SignsLacking = () => [];
const textCache = new Map<string, Vec2[][]>();

/** Called once the fonts are there; until then texts have no outline. */
export function setTextOutliner(outliner: TextOutliner, lacking: SignsLacking = () => []): void {
  TEXT_OUTLINER = outliner;
  LACKING = lacking;
}

export const missingSigns: SignsLacking = (...text) => LACKING(...text);

/** A sentence for the user; empty when the font has them all. */
export const missingSignsWords = (signs: string[], where: string): string =>
  signs.length
    ? `The font has no ${signs.slice(0, 12).join(' ')}${signs.length > 12 ? ' …' : ''}: ${where} an empty box stands for each`
    : '';

function outline(e: TextEntity, text: string): Vec2[][] {
  if (!TEXT_OUTLINER) return [];
  const key = JSON.stringify([text, e.size, e.font, e.bold]);
  let polys = textCache.get(key);
  if (!polys) {
    try {
      polys = TEXT_OUTLINER(text ?? '', e.size || 10, e.font || 'DejaVu Sans', !!e.bold);
    } catch {
      polys = []; // a font that fails once would fail at every redraw
    }
    textCache.set(key, polys);
  }
  return e.italic ? polys.map(poly => poly.map(([x, y]): Vec2 => [x + 0.22 * y, y])) : polys;
}

function extentX(polys: Vec2[][]): [number, number] {
  let lo = Infinity;
  let hi = -Infinity;
  for (const poly of polys)
    for (const [x] of poly) {
      lo = Math.min(lo, x);
      hi = Math.max(hi, x);
    }
  return [lo, hi];
}

/** From one baseline to the next, by the height of the letters. */
const LINE = 1.2;

/** Every line of a text below the one before. */
function lines(e: TextEntity, size: number): Vec2[][] {
  return (e.text ?? '').split('\n').flatMap((text, i) => {
    const polys = [...outline(e, text)];
    if (e.underline && polys.length) polys.push(underline(polys, size));
    return i ? polys.map(poly => poly.map(([x, y]): Vec2 => [x, y - i * LINE * size])) : polys;
  });
}

function underline(polys: Vec2[][], size: number): Vec2[] {
  const [x0, x1] = extentX(polys);
  const top = -0.18 * size;
  const bottom = top - 0.06 * size;
  return [
    [x0, top],
    [x1, top],
    [x1, bottom],
    [x0, bottom],
  ];
}

/** The outline polygons of a text, placed in the sketch. */
export function textPolys(e: TextEntity): Vec2[][] {
  if (!TEXT_OUTLINER) return [];
  if (e.path && e.pathPts && e.pathPts.length > 1) return textOnPath(e, e.pathPts);
  const cos = Math.cos(e.angle || 0);
  const sin = Math.sin(e.angle || 0);
  const [px, py] = e.p ?? [0, 0];
  return lines(e, e.size || 10).map(poly =>
    poly.map(([x0, y0]): Vec2 => {
      const x = e.mirror ? -x0 : x0;
      const y = e.flipv ? -y0 : y0;
      return [px + x * cos - y * sin, py + x * sin + y * cos];
    }),
  );
}

function textOnPath(e: TextEntity, path: Vec2[]): Vec2[][] {
  const size = e.size || 10;
  const along = walker(path);
  const out: Vec2[][] = [];
  let d = 0;
  for (const char of e.text ?? '') {
    if (char === ' ' || char === '\n') {
      d += 0.3 * size;
      continue;
    }
    const glyph = outline(e, char);
    const [x0, x1] = extentX(glyph);
    const width = x1 > -Infinity ? x1 - Math.min(x0, 0) : 0.5 * size;
    const { p, u } = along(d + width / 2);
    for (const poly of glyph)
      out.push(
        poly.map(([x, y0]): Vec2 => {
          const y = e.flipv ? -y0 : y0;
          const dx = x - width / 2;
          return [p[0] + u[0] * dx - u[1] * y, p[1] + u[1] * dx + u[0] * y];
        }),
      );
    d += width + 0.1 * size;
  }
  return out;
}

/** Finds the point and the direction of a polyline at a distance from its start. */
function walker(path: Vec2[]): (distance: number) => { p: Vec2; u: Vec2 } {
  const ends = [0];
  for (let i = 1; i < path.length; i++) ends.push(ends[i - 1] + dist(path[i], path[i - 1]));
  const total = ends[ends.length - 1];
  return distance => {
    const at = clamp(distance, 0, total);
    let i = 1;
    while (i < path.length - 1 && ends[i] < at) i++;
    const step = sub(path[i], path[i - 1]);
    const l = ends[i] - ends[i - 1];
    return {
      p: add(path[i - 1], mul(step, l < 1e-9 ? 0 : (at - ends[i - 1]) / l)),
      u: l ? mul(step, 1 / l) : [0, 0],
    };
  };
}

export interface Sign {
  sign: string;
  /** How many it has. */
  outlines: number;
}

/** The signs of a text in order. What underlines a line is taken for its end; none where outlines belong to no sign. */
export function signsOf(e: TextEntity): Sign[] {
  const count = (text: string) => outline(e, text).filter(poly => poly.length > 2).length;
  const signs = (e.text ?? '').split('\n').flatMap(line => {
    const own = [...line].map((sign): Sign => ({ sign, outlines: count(sign) }));
    const isUnderlined = e.underline && !e.path && own.some(({ outlines }) => outlines);
    return [...own, { sign: '\n', outlines: isUnderlined ? 1 : 0 }];
  });
  const all = signs.reduce((sum, { outlines }) => sum + outlines, 0);
  return all === textPolys(e).filter(poly => poly.length > 2).length ? signs : [];
}
