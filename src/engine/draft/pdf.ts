// The drawing on one page of vector PDF, centred, at a scale or fitted.
import { unitMm } from '../../base/units';
import { PAPER } from '../../base/paper';
import type { Vec2 } from '../../base/vec';
import { perp } from '../../base/vec2';
import { fixed, POINTS_PER_MM, pdfFile } from '../pdf/file';
import { textOperators, unprintable } from '../pdf/text';
import { along, heading } from './curves';
import { type FlatPiece, flatten } from './flatten';
import { applyM, type Matrix } from './matrix';
import { extents, sizeOf } from './strokes';
import { baselineRise, CAP_HEIGHT, textWidth } from './text';
import type { Draft } from './types';

export interface PdfOptions {
  /** Width and height in millimetres. */
  page?: Vec2;
  /**
   * Millimetres kept free at the edges when fitting; a given scale ignores it and just centres the
   * drawing.
   */
  margin?: number;
  /** N of 1 : N; 0 fits the page. */
  scale?: number;
  color?: boolean;
}

/**
 * Pen widths below this are raised to it, whatever the scale, so thin lines stay visible on paper.
 */
const THINNEST_MM = 0.18;

function operators(piece: FlatPiece, toPage: Matrix, coloured: boolean): string {
  // The matrix scales evenly and does not turn, so its first entry is the number of points per
  // drawing unit and serves for widths, dashes and text heights.
  const [k] = toPage;
  const ink = coloured
    ? fixed(
        piece.rgb.map(byte => byte / 255),
        3,
      )
    : '0 0 0';
  const path = (pts: Vec2[]) => pts.map((p, i) => `${fixed(applyM(toPage, p))} ${i ? 'l' : 'm'}`).join(' ');
  // `f*` fills by the even-odd rule, so a loop inside another becomes a hole.
  if (piece.t === 'fill') return `${ink} rg\n${piece.loops.map(loop => `${path(loop)} h`).join(' ')} f*\n`;
  if (piece.t === 'poly') {
    const width = Math.max((piece.w ?? 0) * k, THINNEST_MM * POINTS_PER_MM);
    // Dots of length 0 are raised to 0.3 points. Without a pattern the list is empty, which PDF
    // draws as a solid line.
    const dash = fixed(piece.dash?.map(length => Math.max(0.3, length * k)) ?? []);
    return `${fixed([width])} w ${ink} RG ${ink} rg [${dash}] 0 d\n${path(piece.pts)} ${piece.fill ? 'h f' : 'S'}\n`;
  }
  const { p, h, s, ha = 0, rot = 0 } = piece;
  const stretch = piece.wf || 1;
  const u = heading(rot);
  // `ha` 0, 1 or 2 moves the start back by none, half or all of the stretched width: a centred
  // text 40 wide starts 20 before its point.
  const start = along(along(p, u, (-ha * stretch * textWidth(s, h)) / 2), perp(u), baselineRise(piece));
  // `h` is the height of capitals, not the font size: capitals of 7.16 points need size 10.
  const text = { s, size: (h * k) / CAP_HEIGHT, stretch, u, ink };
  return `${textOperators(text, () => applyM(toPage, start))}\n`;
}

/** `clipped`: at this scale the drawing is larger than the page. `lostSigns` are empty boxes on it. */
export function pdf(D: Draft, { page = PAPER.A3, margin = 10, scale = 0, color = false }: PdfOptions = {}) {
  const box = extents(D);
  // A single horizontal line has height 0; the floor keeps the division below finite.
  const size = sizeOf(box).map(length => Math.max(1e-9, length));
  const fit = Math.min(...size.map((length, axis) => (page[axis] - 2 * margin) / length));
  // Millimetres of paper per drawing unit. A drawing in metres at 1 : 50 gets 1000 / 50 = 20.
  const factor = scale > 0 ? unitMm(D.units) / scale : fit;
  // Half the free space, less where the box begins. On a page 420 wide, a drawing 100 long at
  // factor 2 leaves 220, so its left edge lands at 110.
  const [x, y] = size.map((length, axis) => (page[axis] - length * factor) / 2 - box[axis] * factor);
  const toPage = [factor, 0, 0, factor, x, y].map(mm => mm * POINTS_PER_MM) as Matrix;
  const pieces = flatten(D);
  const content = pieces.map(piece => operators(piece, toPage, color === true));
  // The scale is reported back as N, also when fitted. Clipping is judged against the whole page,
  // so a drawing that merely runs into the margin does not count.
  return {
    bytes: pdfFile(`1 J 1 j\n${content.join('')}`, page),
    scale: unitMm(D.units) / factor,
    fitted: !(scale > 0),
    lostSigns: unprintable(pieces.flatMap(piece => (piece.t === 'text' ? [piece.s] : []))),
    clipped: size.some((length, axis) => length * factor > page[axis]),
  };
}
