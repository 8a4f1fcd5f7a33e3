// The palette of 256 colours, and the colour that an entity has on dark or light paper.
import { clamp } from '../../base/numbers';
import { layerOf } from './document';
import type { Draft, DraftColor, Style } from './types';

export type Rgb = [number, number, number];

export const hexRGB = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16)) as Rgb;
export const rgbHex = (rgb: number[]): string =>
  `#${rgb.map(byte => (byte & 255).toString(16).padStart(2, '0')).join('')}`;
export const rgbText = (rgb: Rgb): string => `rgb(${rgb})`;

const FIRST = '#000000 #ff0000 #ffff00 #00ff00 #00ffff #0000ff #ff00ff #ffffff #808080 #c0c0c0';
const GREYS = '#333333 #5b5b5b #848484 #adadad #d6d6d6 #ffffff';
const SHADES = [255, 165, 127, 76, 38];

/** 24 hues, each in five shades, each shade full and pale. */
function wheel(i: number): Rgb {
  const sixths = Math.floor(i / 10) / 4;
  const channel = (turn: number) => {
    const k = (turn + sixths) % 6;
    return Math.floor(SHADES[(i % 10) >> 1] * (1 - (i % 2 ? 0.5 : 1) * clamp(Math.min(k, 4 - k), 0, 1)));
  };
  return [channel(5), channel(3), channel(1)];
}

const PALETTE = [
  ...FIRST.split(' ').map(hexRGB),
  ...Array.from({ length: 240 }, (_, i) => wheel(i)),
  ...GREYS.split(' ').map(hexRGB),
];

export const aciRGB = (index: number): Rgb => PALETTE[clamp(Math.trunc(index), 0, 255)];

export function nearestIndex(rgb: Rgb): number {
  const away = PALETTE.slice(1).map(entry => entry.reduce((sum, byte, k) => sum + (byte - rgb[k]) ** 2, 0));
  return 1 + away.indexOf(Math.min(...away));
}

/** ByBlock and ByLayer resolved; `inherit` is what an enclosing insert hands down. */
export function activeColor(D: Draft, e: Style, inherit?: DraftColor): DraftColor {
  const color = e.color === 0 ? inherit : e.color;
  return color && color !== 256 ? color : layerOf(D, e).color || 7;
}

export function onPaper(color: DraftColor, dark = true): Rgb {
  if (typeof color === 'string') return hexRGB(color);
  const rgb = aciRGB(color);
  return !dark && rgb.every(byte => byte > 235) ? PALETTE[0] : rgb;
}
