// What the schematic and the board are drawn with, in millimetres with Y up.
import type { Box2 } from '../../../base/box2';
import { escapeMarkup } from '../../../base/escape';
import { type Attributes, element, group, path, rect } from '../../../base/svg';
import type { Vec2 } from '../../../base/vec';
import { round3 as num } from '../geometry';

export { num };

/** One element, or a group whose members can be replaced one by one. */
export type Piece = string | { look: Attributes; pieces: Piece[] };

export const markup = (piece: Piece): string =>
  typeof piece === 'string' ? piece : group(piece.look, piece.pieces.map(markup));

const faded = (opacity: number) => (opacity < 1 ? opacity : undefined);

/** A line with round ends. */
export const pen = (colour: string, width: number, opacity = 1): Attributes => ({
  stroke: colour,
  'stroke-width': width,
  fill: 'none',
  'stroke-linecap': 'round',
  'stroke-linejoin': 'round',
  opacity: faded(opacity),
});
export const ink = (colour: string, opacity = 1): Attributes => ({ fill: colour, opacity: faded(opacity) });
export const dashed = (on: number, off: number): Attributes => ({ 'stroke-dasharray': `${on} ${off}` });

const xy = (p: Vec2) => `${num(p[0])} ${num(p[1])}`;

export const segments = (list: Vec2[][], look: Attributes): string =>
  path(list.map(line => `M${line.map(xy).join('L')}`).join(''), look);
export const polyline = (points: Vec2[], look: Attributes): string => segments([points], look);

/** Corner and size of a box, as a rectangle is drawn. */
export const sized = ([x0, y0, x1, y1]: Box2): number[] => [x0, y0, x1 - x0, y1 - y0];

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
  element(
    'text',
    {
      transform: `translate(${xy([x, y])}) scale(1 -1)`,
      'font-size': size,
      fill: colour,
      'text-anchor': anchor,
      'font-weight': weight,
      'font-family': 'Segoe UI, Arial, sans-serif',
      'xml:space': 'preserve',
    },
    escapeMarkup(text),
  );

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
  const dot = `<path d="M${s / 2 - 0.6 / k} ${s / 2}h${1.2 / k}" stroke="${dots}" stroke-width="${1.4 / k}" stroke-linecap="round"/>`;
  const tile = `<pattern id="elecDots" patternUnits="userSpaceOnUse" x="${-s / 2}" y="${-s / 2}" width="${s}" height="${s}">${dot}</pattern>`;
  return tile + rect(sized(area), ink(ground)) + rect(sized(area), ink('url(#elecDots)'));
}
