// Puts lines, arrowheads and texts of one colour and layer onto the list that screen and files are drawn from.
import type { Vec2 } from '../../../base/vec';
import { add, mul, perp, sub, unit } from '../../../base/vec2';
import { helveticaWidth } from '../../pdf/helvetica';
import { turned } from '../sheet';
import type { Layer, SheetPrimitive, TextPrimitive } from '../types';
import { SIGN_WIDTH, SIGNS } from './signs';

/**
 * Holds the default look of a drawing and the pen that appends primitives to a list shared with
 * its caller. A pen has one colour and layer for life, so another look needs another pen on the
 * same list. Text is split into ordinary runs and tolerance signs, and both measuring and drawing
 * use that split; they have to agree, or anchors and cells would be off.
 */
export const COLORS = {
  line: '#111',
  hidden: '#555',
  dim: '#0a4fa8',
  center: '#8a1a1a',
  border: '#222',
  text: '#111',
  hatch: '#333',
  sel: '#2f8fff',
  /** What has lost its edge; on the screen only. */
  lost: '',
};
export type Palette = typeof COLORS;

export const CENTRE_DASH = [6, 1.5, 1.5, 1.5];
export const TEXT_SIZE = 3.5;
/**
 * The share of a text's width that lies before its anchor.
 */
export const ANCHOR_SHARE = { start: 0, middle: 0.5, end: 1 };

type Lettering = Partial<Pick<TextPrimitive, 'size' | 'rot' | 'anchor' | 'bold'>>;

/**
 * The group is captured so that `split` keeps the signs: 'a⟂b' gives 'a', '⟂', 'b'. The pattern
 * works on single UTF-16 units, so a new sign must be one unit and have no special meaning between
 * brackets.
 */
const SIGN = new RegExp(`([${[...SIGNS.keys()].join('')}])`);
const runsOf = (text: string) => text.split(SIGN).filter(Boolean);

export const textWidth = (text: string, size = TEXT_SIZE, bold = false): number =>
  size *
  runsOf(text).reduce((sum, run) => sum + (SIGNS.has(run) ? SIGN_WIDTH : helveticaWidth(run, bold)), 0);

/** Whether a place is on a text, or within `margin` of it. */
export function onText(
  { x, y, s, size, rot, anchor, bold }: TextPrimitive,
  q: Vec2,
  margin: number,
): boolean {
  const width = textWidth(s, size, bold);
  // Turning the offset back by the text's rotation lets the test below use a plain upright
  // rectangle.
  const [along, up] = turned(sub(q, [x, y]), -rot);
  return (
    Math.abs(along + width * (ANCHOR_SHARE[anchor] - 0.5)) < width / 2 + margin &&
    up > -margin &&
    up < 0.72 * size + margin
  );
}

/**
 * `dir` must have length 1, since it scales both length and width.
 */
function arrowTri(tip: Vec2, dir: Vec2, length = 3, halfWidth = 1.1): Vec2[] {
  const base = sub(tip, mul(dir, length));
  return [tip, add(base, mul(perp(dir), halfWidth)), sub(base, mul(perp(dir), halfWidth))];
}

export class Pen {
  constructor(
    readonly prims: SheetPrimitive[],
    readonly color: string,
    readonly layer: Layer,
  ) {}

  line(pts: Vec2[], w = 0.25, dash?: number[]): void {
    this.prims.push({ t: 'line', pts, w, dash, color: this.color, layer: this.layer });
  }

  /** Through places given as x, y, x, y … from `from`. */
  path(from: Vec2, xy: number[], w = 0.35): void {
    this.line(
      xy.flatMap((x, i) => (i % 2 ? [] : [add(from, [x, xy[i + 1]])])),
      w,
    );
  }

  box([x, y]: Vec2, width: number, height: number, w: number, dash?: number[]): void {
    this.line(
      [
        [x, y],
        [x + width, y],
        [x + width, y + height],
        [x, y + height],
        [x, y],
      ],
      w,
      dash,
    );
  }

  circle(c: Vec2, r: number, w = 0.25, dash?: number[]): void {
    this.prims.push({ t: 'circle', c, r, w, dash, color: this.color, layer: this.layer });
  }

  /**
   * Goes to the 'Dimensions' layer whatever the pen's own layer is.
   */
  fill(pts: Vec2[]): void {
    this.prims.push({ t: 'tri', pts, fill: this.color, layer: 'Dimensions' });
  }

  arrow(tip: Vec2, dir: Vec2): void {
    this.fill(arrowTri(tip, dir));
  }

  /** A line with an arrowhead at its tip. */
  leader(tip: Vec2, from: Vec2, w = 0.25): void {
    this.line([tip, from], w);
    this.arrow(tip, unit(sub(tip, from)));
  }

  text(
    given: unknown,
    at: Vec2,
    { size = TEXT_SIZE, rot = 0, anchor = 'middle', bold = false }: Lettering = {},
  ): void {
    // Null and undefined become an empty text, which draws nothing, so callers can pass optional
    // fields as they are.
    const text = String(given ?? '');
    const { color, layer } = this;
    const put = (s: string, [x, y]: Vec2, own = anchor) =>
      this.prims.push({ t: 'text', x, y, s, size, rot, anchor: own, bold, color, layer });
    if (!SIGN.test(text)) return void (text && put(text, at));
    // Runs are set one after another from the left end, whatever the anchor. A centred text 10
    // wide starts at -5.
    let x = -ANCHOR_SHARE[anchor] * textWidth(text, size, bold);
    const place = ([dx, dy]: Vec2) => add(at, turned([x + size * dx, size * dy], rot));
    for (const run of runsOf(text)) {
      const strokes = SIGNS.get(run);
      if (!strokes) put(run, place([0, 0]), 'start');
      // Strokes are given about the sign's middle, hence half its width along and 0.36 font sizes
      // up from the baseline.
      for (const stroke of strokes ?? []) this.line(stroke.map(p => place(add(p, [SIGN_WIDTH / 2, 0.36]))));
      x += textWidth(run, size, bold);
    }
  }
}
