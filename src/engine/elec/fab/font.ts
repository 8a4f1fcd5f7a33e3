// The single-stroke font of the silkscreen, for the board on the screen and for its Gerber files alike.
import type { Vec2 } from '../../../base/vec';
import { add } from '../../../base/vec2';
import { rotPt } from '../geometry';

export type Segment = [a: Vec2, b: Vec2];

const RING = '1,0 0,1 0,5 1,6 3,6 4,5 4,1 3,0 1,0';
const BOWL = '0,0 0,6 3,6 4,5 4,4 3,3 0,3';

/** Polylines, parted by "|", on a grid 4 wide and 6 high. */
const STROKES: Record<string, string> = {
  A: '0,0 0,4 2,6 4,4 4,0|0,2.5 4,2.5',
  B: `${BOWL}|3,3 4,2 4,1 3,0 0,0`,
  C: '4,5 3,6 1,6 0,5 0,1 1,0 3,0 4,1',
  D: '0,0 0,6 2.5,6 4,4.5 4,1.5 2.5,0 0,0',
  E: '4,6 0,6 0,0 4,0|0,3 3,3',
  F: '4,6 0,6 0,0|0,3 3,3',
  G: '4,5 3,6 1,6 0,5 0,1 1,0 3,0 4,1 4,3 2,3',
  H: '0,0 0,6|4,0 4,6|0,3 4,3',
  I: '1,0 3,0|1,6 3,6|2,0 2,6',
  J: '4,6 4,1 3,0 1,0 0,1 0,2',
  K: '0,0 0,6|4,6 0,2|1.5,3.5 4,0',
  L: '0,6 0,0 4,0',
  M: '0,0 0,6 2,3 4,6 4,0',
  N: '0,0 0,6 4,0 4,6',
  O: RING,
  P: BOWL,
  Q: `${RING}|2.3,1.7 4,0`,
  R: `${BOWL}|2,3 4,0`,
  S: '4,5 3,6 1,6 0,5 0,4 1,3 3,3 4,2 4,1 3,0 1,0 0,1',
  T: '0,6 4,6|2,6 2,0',
  U: '0,6 0,1 1,0 3,0 4,1 4,6',
  V: '0,6 2,0 4,6',
  W: '0,6 1,0 2,4 3,0 4,6',
  X: '0,0 4,6|0,6 4,0',
  Y: '0,6 2,3 4,6|2,3 2,0',
  Z: '0,6 4,6 0,0 4,0',
  0: `${RING}|0,1 4,5`,
  1: '1,5 2,6 2,0|1,0 3,0',
  2: '0,5 1,6 3,6 4,5 4,4 0,0 4,0',
  3: '0,6 4,6 2,3.5 3,3.5 4,2.5 4,1 3,0 1,0 0,1',
  4: '3,0 3,6 0,2 4,2',
  5: '4,6 0,6 0,3.5 3,3.5 4,2.5 4,1 3,0 1,0 0,1',
  6: '3,6 1.5,6 0,4.5 0,1 1,0 3,0 4,1 4,2.5 3,3.5 0,3.5',
  7: '0,6 4,6 1.5,0',
  8: '1,3 0,4 0,5 1,6 3,6 4,5 4,4 3,3 1,3 0,2 0,1 1,0 3,0 4,1 4,2 3,3',
  9: '1,0 2.5,0 4,1.5 4,5 3,6 1,6 0,5 0,3.5 1,2.5 4,2.5',
  '+': '0,3 4,3|2,1 2,5',
  '-': '0,3 4,3',
  '.': '2,0 2,0.5',
  '/': '0,0 4,6',
  _: '0,0 4,0',
  '(': '3,6 1.5,4.5 1.5,1.5 3,0',
  ')': '1,6 2.5,4.5 2.5,1.5 1,0',
  ' ': '',
  ',': '2,0.5 2,0 1.4,-1',
  ':': '2,1 2,1.5|2,4 2,4.5',
  ';': '2,0.5 2,0 1.4,-1|2,3.5 2,4',
  '=': '0,2 4,2|0,4 4,4',
  '*': '0.5,3 3.5,3|1.2,1.7 2.8,4.3|1.2,4.3 2.8,1.7',
  '#': '1,0.5 1.4,5.5|2.6,0.5 3,5.5|0,2 4,2|0,4 4,4',
  '%': '0,0 4,6|0,5 1,6 1.5,5 0.5,4 0,5|3,0 2.5,1 3.5,2 4,1 3,0',
  '&': '4,0 0.8,4.5 1,6 2,6 2.4,5 0,2 0,1 1,0 2,0 4,2',
  '<': '4,5.5 0,3 4,0.5',
  '>': '0,5.5 4,3 0,0.5',
  '!': '2,6 2,2|2,0 2,0.5',
  '?': '0,5 1,6 3,6 4,5 4,4 2,2.5 2,1.8|2,0 2,0.5',
  "'": '2,6 2,4.5',
  '"': '1.4,6 1.4,4.5|2.6,6 2.6,4.5',
  '[': '3,6 1.5,6 1.5,0 3,0',
  ']': '1,6 2.5,6 2.5,0 1,0',
  '\\': '0,6 4,0',
  '|': '2,0 2,6',
  '~': '0,2.5 1,3.5 3,2.5 4,3.5',
  '@': '3,2 2,1.5 1.2,2.5 1.6,4 3,4 2.8,2 4,2 4,4.5 3,6 1,6 0,5 0,1 1,0 3.5,0',
  '°': '1,5 2,6 3,5 2,4 1,5',
  '±': '0,4 4,4|2,2.2 2,5.8|0,0.5 4,0.5',
  '·': '2,3 2,3.3',
  '×': '0.5,1.5 3.5,4.5|0.5,4.5 3.5,1.5',
  µ: '0,-1.5 0,4|0,1 1,0 2.5,0 3.5,1 3.5,4|3.5,1 4,0',
  Ω: '0,0 1.2,0 1.2,1 0,2.5 0,4.5 1,6 3,6 4,4.5 4,2.5 2.8,1 2.8,0 4,0',
};

/** The pieces of a polyline. */
export const segmentsOf = (points: Vec2[]): Segment[] => points.slice(1).map((p, i) => [points[i], p]);

const pointsOf = (polyline: string) => polyline.split(' ').map(point => point.split(',').map(Number) as Vec2);
const GLYPHS = new Map(
  Object.entries(STROKES).map(([sign, strokes]) => [
    sign,
    strokes.split('|').map(pointsOf).flatMap(segmentsOf),
  ]),
);

/** As the font has them: capitals without accents, and one µ for the two that Unicode has. */
const signsOf = (text: string): string[] =>
  [...text.normalize('NFD').replace(/\p{M}/gu, '')].flatMap(sign => {
    if (/[µμ]/.test(sign)) return 'µ';
    return /[–—−]/.test(sign) ? '-' : [...sign.toUpperCase()];
  });

/** Those that would come out as dashes. */
export const missingSigns = (text: string): string =>
  [...new Set(signsOf(text).filter(sign => !GLYPHS.has(sign)))].join(' ');

/** In capitals `size` high; a sign that the font lacks becomes a dash. `mirror` is for the bottom of the board. */
export function strokeText(
  text: string,
  x: number,
  y: number,
  size = 1,
  rot = 0,
  anchor: 'start' | 'middle' | 'end' = 'start',
  mirror = false,
): Segment[] {
  const signs = signsOf(text);
  const width = 0.8 * size;
  const advance = 1.3 * width;
  const offset = -(signs.length - 0.3) * advance * { start: 0, middle: 0.5, end: 1 }[anchor];
  return signs.flatMap((sign, i) => {
    const place = ([gx, gy]: Vec2) =>
      add([x, y], rotPt([offset + i * advance + (gx / 4) * width, (gy / 6) * size], rot, mirror));
    return (GLYPHS.get(sign) ?? GLYPHS.get('-')!).map(([a, b]): Segment => [place(a), place(b)]);
  });
}
