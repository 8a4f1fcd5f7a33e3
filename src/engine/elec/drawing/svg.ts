// SVG elements as text, in millimetres with Y up. Coordinates pass through `num` and words through
// `escapeMarkup`, so nothing of a document can become markup.
import type { Box2 } from '../../../base/box2';
import { escapeMarkup } from '../../../base/escape';
import type { Vec2 } from '../../../base/vec';
import { round3 as num } from '../geometry';

export { num };

/** One element, or a group whose members can be replaced one by one. */
export type Piece = string | { attributes: string; pieces: Piece[] };

export const markup = (piece: Piece): string =>
  typeof piece === 'string' ? piece : `<g ${piece.attributes}>${piece.pieces.map(markup).join('')}</g>`;

/** The attributes of a line with round ends. */
export const pen = (colour: string, width: number, opacity = 1): string =>
  `stroke="${colour}" stroke-width="${Number(width)}" stroke-linecap="round" stroke-linejoin="round"${faded(opacity)}`;
export const ink = (colour: string, opacity = 1): string => `fill="${colour}"${faded(opacity)}`;
export const dashed = (on: number, off: number): string => `stroke-dasharray="${on} ${off}"`;
const faded = (opacity: number) => (opacity < 1 ? ` opacity="${opacity}"` : '');

const xy = (p: Vec2) => `${num(p[0])} ${num(p[1])}`;

export const segments = (list: Vec2[][], style: string): string =>
  `<path d="${list.map(line => `M${line.map(xy).join('L')}`).join('')}" fill="none" ${style}/>`;
export const polyline = (points: Vec2[], style: string): string => segments([points], style);

/** `style` says how it is filled. */
export const polygon = (points: Vec2[], style: string): string =>
  `<polygon points="${points.map(xy).join(' ')}" ${style}/>`;

export const disc = (centre: Vec2, r: number, style: string): string =>
  `<circle cx="${num(centre[0])}" cy="${num(centre[1])}" r="${num(r)}" ${style}/>`;
export const ring = (centre: Vec2, r: number, style: string): string =>
  disc(centre, r, `fill="none" ${style}`);

export const rect = ([x0, y0, x1, y1]: Box2, style: string): string =>
  `<rect x="${num(Math.min(x0, x1))}" y="${num(Math.min(y0, y1))}" width="${num(Math.abs(x1 - x0))}" height="${num(Math.abs(y1 - y0))}" ${style}/>`;

/** Flipped, so that it reads upright in the drawing. */
export const txt = (
  x: number,
  y: number,
  text: string,
  size: number,
  colour: string,
  anchor = 'start',
  weight = 400,
): string =>
  `<text transform="translate(${xy([x, y])}) scale(1 -1)" font-size="${num(size)}" fill="${colour}" text-anchor="${anchor}" font-weight="${weight}" font-family="Segoe UI, Arial, sans-serif" xml:space="preserve">${escapeMarkup(text)}</text>`;

/** The ground of the visible area, with dots at least `least` pixels apart; `k` is pixels per millimetre. */
export function gridSvg(
  area: Box2,
  k: number,
  step: number,
  dots: string,
  ground: string,
  least = 8,
): string {
  let s = step;
  while (s * k < least) s *= 2;
  const dot = `<path d="M${s / 2 - 0.6 / k} ${s / 2}h${1.2 / k}" ${pen(dots, 1.4 / k)}/>`;
  const tile = `<pattern id="elecDots" patternUnits="userSpaceOnUse" x="${-s / 2}" y="${-s / 2}" width="${s}" height="${s}">${dot}</pattern>`;
  return tile + rect(area, ink(ground)) + rect(area, ink('url(#elecDots)'));
}
