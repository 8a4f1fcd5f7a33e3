// The shapes and colours that widgets are drawn with. Whatever a file holds is escaped here.
import { escapeMarkup } from '../../../base/escape';
import { clamp, roundTo } from '../../../base/numbers';
import { element } from '../../../base/svg';
import { helveticaWidth } from '../../pdf/helvetica';

export const INK = {
  green: '#3aa757',
  red: '#e5484d',
  blue: '#2f8be0',
  amber: '#f0a020',
  dark: '#39424f',
  grey: '#5d6672',
  well: '#11161c',
  light: '#e6ebf2',
  caption: '#aeb9c8',
  faint: '#98a2b0',
};

/** A paint could also be an address; only a plain colour is taken. */
export const colourOr = (colour: string | undefined, instead: string): string =>
  colour && /^(#[\da-f]{3,8}|[a-z]+)$/i.test(colour) ? colour : instead;

export const rounded = { 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };

export const point = ([x, y]: number[]): string => `${x.toFixed(1)} ${y.toFixed(1)}`;
export const through = (...points: number[][]): string => `M${points.map(point).join('L')}`;

/** Shows only what lies inside the box, and has its origin at the box's corner. */
export const viewport = ([x, y, width, height]: number[], markup: string): string =>
  element('svg', { x, y, width, height, overflow: 'hidden' }, markup);

interface Lettering {
  size: number;
  fill?: string;
  anchor?: 'start' | 'middle' | 'end';
  weight?: number;
  /** Bold, with digits of one width. */
  number?: boolean;
  /** A faint remark behind the text. */
  remark?: string;
  /** The letters get smaller where the text would be wider than this. */
  room?: number;
}

/** In font sizes. */
export const widthOf = (words: string, { number, weight }: Partial<Lettering> = {}): number =>
  number ? 0.6 * words.length : helveticaWidth(words, !!weight);

/** As much of a sentence as has room; an ellipsis shows that there was more. */
export function shortened(words: string, size: number, room: number): string {
  if (widthOf(words) * size <= room) return words;
  let [kept, left] = ['', room / size - 1];
  for (const sign of words) {
    left -= widthOf(sign);
    if (left < 0) break;
    kept += sign;
  }
  return `${kept.trimEnd()}…`;
}

export function lettering(x: number, y: number, words: unknown, look: Lettering): string {
  const fitting = look.room ? look.room / widthOf(String(words ?? ''), look) : look.size;
  const attributes = {
    x,
    y,
    fill: look.fill ?? INK.caption,
    'font-size': Math.max(0, Math.min(look.size, fitting)),
    'font-weight': look.number ? 700 : look.weight,
    'font-family': look.number ? 'Consolas,monospace' : undefined,
    'text-anchor': look.anchor ?? 'middle',
    'xml:space': 'preserve',
  };
  const remark = look.remark ? element('tspan', { fill: INK.faint }, `  ${escapeMarkup(look.remark)}`) : '';
  return element('text', attributes, escapeMarkup(words ?? '') + remark);
}

export function numberText(value: number, decimals: unknown): string {
  const places = clamp(Math.trunc(Number(decimals)) || 0, 0, 6);
  return Number.isFinite(value) ? roundTo(value, places).toFixed(places) : '—';
}
