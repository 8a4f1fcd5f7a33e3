// SVG elements as text, for everything that is drawn flat, on the screen and on paper. Numbers are rounded and texts
// escaped, so that no attribute can become markup.
import { escapeMarkup } from './escape';
import type { Vec2 } from './vec';

export type Attributes = Record<string, string | number | undefined>;

const rounded = (value: number): number => Math.round(value * 1000) / 1000 + 0;

function attributesOf(attributes: Attributes): string {
  let text = '';
  for (const key in attributes) {
    const value = attributes[key];
    if (typeof value === 'number') text += ` ${key}="${rounded(value)}"`;
    else if (value !== undefined) text += ` ${key}="${escapeMarkup(value)}"`;
  }
  return text;
}

/** `markup` goes inside as it is. */
export const element = (name: string, attributes: Attributes, markup = ''): string =>
  `<${name}${attributesOf(attributes)}>${markup}</${name}>`;

/** The look of a line, and of what it encloses. */
export const stroked = (stroke: string, width = 1, fill = 'none'): Attributes => ({
  stroke,
  'stroke-width': width,
  fill,
});

export const line = (x1: number, y1: number, x2: number, y2: number, look: Attributes): string =>
  `<line x1="${rounded(x1)}" y1="${rounded(y1)}" x2="${rounded(x2)}" y2="${rounded(y2)}"${attributesOf(look)}/>`;

/** Corner, width and height; a fifth number rounds the corners. Without room for it nothing is left of it. */
export const rect = ([x, y, width, height, rx = 0]: readonly number[], look: Attributes): string =>
  `<rect x="${rounded(x)}" y="${rounded(y)}" width="${rounded(Math.max(0, width))}" height="${rounded(Math.max(0, height))}" rx="${rounded(rx)}"${attributesOf(look)}/>`;

export const circle = (x: number, y: number, r: number, look: Attributes): string =>
  `<circle cx="${rounded(x)}" cy="${rounded(y)}" r="${rounded(Math.max(0, r))}"${attributesOf(look)}/>`;

export const path = (d: string, look: Attributes): string =>
  `<path d="${escapeMarkup(d)}"${attributesOf(look)}/>`;

export const polygon = (points: readonly Vec2[], look: Attributes): string =>
  `<polygon points="${points.map(([x, y]) => `${rounded(x)} ${rounded(y)}`).join(' ')}"${attributesOf(look)}/>`;

export const group = (look: Attributes, ...parts: (string | string[])[]): string =>
  element('g', look, parts.flat().join(''));
