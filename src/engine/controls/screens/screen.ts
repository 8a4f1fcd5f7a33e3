// A new operator screen, and its size. In pixels of the touch panel.
import { clamp } from '../../../base/numbers';
import { blankSheet } from '../blank';
import type { HmiSheet } from '../types';

export const SCREEN_SIZES: [key: string, label: string][] = [
  ['800x480', '7 inch panel (800 × 480)'],
  ['1024x600', '10 inch panel (1024 × 600)'],
  ['480x272', '4.3 inch panel (480 × 272)'],
  ['1280x800', '15 inch panel (1280 × 800)'],
];
export const SCREEN_BACKGROUND = '#1e2530';

export const newScreen = (n = 1): HmiSheet => ({
  ...blankSheet(`Screen ${n}`),
  kind: 'hmi',
  w: 800,
  h: 480,
  bg: SCREEN_BACKGROUND,
  widgets: [],
});

/** The corner nearest to (x, y) at which something of that size lies on the panel. */
export const onPanel = (sheet: HmiSheet, { w, h }: { w: number; h: number }, x: number, y: number) => ({
  x: clamp(x, 0, sheet.w - w),
  y: clamp(y, 0, sheet.h - h),
});

/** `key` is one of SCREEN_SIZES. */
export function resizeScreen(sheet: HmiSheet, key: string): void {
  [sheet.w, sheet.h] = key.split('x').map(Number);
  for (const widget of sheet.widgets) Object.assign(widget, onPanel(sheet, widget, widget.x, widget.y));
}
