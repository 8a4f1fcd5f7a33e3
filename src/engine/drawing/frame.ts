// The frame of a sheet and its title block: boxes on the paper that all else keeps clear of.
import type { Box2 } from '../../base/box2';
import type { Vec2 } from '../../base/vec';
import type { Drawing } from './types';

export const MARGIN = 10;
/** Of the three rows of the title block. */
export const ROW = 14;

type Paper = Pick<Drawing, 'sheet'>;

export function titleBox({ sheet: { w } }: Paper): Box2 {
  const right = w - MARGIN;
  return [right - Math.min(180, w - 40), MARGIN, right, MARGIN + 3 * ROW];
}

export function inTitleBlock(d: Paper, [x, y]: Vec2): boolean {
  const [x0, y0, x1, y1] = titleBox(d);
  return x >= x0 && x <= x1 && y >= y0 && y <= y1;
}

/** Where lists and balloons may stand: within the frame, and above the title block. */
export function roomBox(d: Paper): Box2 {
  const { w, h } = d.sheet;
  return [MARGIN + 2, titleBox(d)[3] + 6, w - MARGIN - 2, h - MARGIN - 2];
}
