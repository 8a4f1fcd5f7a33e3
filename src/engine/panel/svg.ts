// The shapes of the electrical drawings, as SVG text, so that screen and print are the same.
import { escapeMarkup } from '../../base/escape';
import { type Attributes, element } from '../../base/svg';
import { helveticaWidth } from '../pdf/helvetica';

export const stroked = (stroke: string, width = 1, fill = 'none'): Attributes => ({
  stroke,
  'stroke-width': width,
  fill,
});
export const DASHED: Attributes = { 'stroke-dasharray': '3 2' };

export const line = (x1: number, y1: number, x2: number, y2: number, look: Attributes): string =>
  element('line', { x1, y1, x2, y2, ...look });
export const rect = (x: number, y: number, width: number, height: number, look: Attributes): string =>
  element('rect', { x, y, width, height, ...look });
export const circle = (cx: number, cy: number, r: number, look: Attributes): string =>
  element('circle', { cx, cy, r, ...look });
export const path = (d: string, look: Attributes): string => element('path', { d, ...look });
export const group = (look: Attributes, ...parts: (string | string[])[]): string =>
  element('g', look, parts.flat().join(''));

export const BOLD: Attributes = { 'font-weight': 700 };
export const MIDDLE: Attributes = { 'text-anchor': 'middle' };
export const END: Attributes = { 'text-anchor': 'end' };
export const SANS: Attributes = { 'font-family': "'Liberation Sans', Arial, sans-serif" };

/** `size`, or less where the words would be wider than `room`. Capitals are a third wider than small letters. */
export const sizeWithin = (room: number, words: string, size: number, bold = false): number =>
  Math.min(size, room / helveticaWidth(words, bold));

export const text = (
  x: number,
  y: number,
  words: string | number,
  size: number,
  fill: string,
  ...looks: Attributes[]
): string => element('text', Object.assign({ x, y, 'font-size': size, fill }, ...looks), escapeMarkup(words));
