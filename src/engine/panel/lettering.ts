// The lettering of the electrical drawings.
import { escapeMarkup } from '../../base/escape';
import { type Attributes, element } from '../../base/svg';
import { helveticaWidth } from '../pdf/helvetica';

export const DASHED: Attributes = { 'stroke-dasharray': '3 2' };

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
