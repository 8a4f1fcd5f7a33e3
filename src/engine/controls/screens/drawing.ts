// The sheet of an operator screen: the panel in its bezel, and the widgets on it. The same text is printed.
import { rect, path, group, stroked } from '../../../base/svg';
import type { HmiSheet } from '../types';
import { widgetSVG } from './faces';
import { INK, colourOr, lettering, viewport } from './pen';
import type { ScreenView } from './view';
import type { HmiWidget } from './widgets';
import { SCREEN_BACKGROUND } from './screen';

/** The corner of the panel on the sheet. */
export const PANEL = { x: 40, y: 64 };

export const screenSize = ({ w, h }: HmiSheet): [number, number] => [w + 80, h + 104];

/** Each row is one line, dashed so that only its round caps are left. */
function dots({ w, h }: HmiSheet): string {
  let rows = '';
  for (let y = 20; y < h; y += 20) rows += `M20 ${y}H${w - 1}`;
  return path(rows, {
    ...stroked('#fff', 1.4),
    opacity: 0.14,
    'stroke-dasharray': '0 20',
    'stroke-linecap': 'round',
  });
}

/** The page and then each widget, so that a redraw can keep those that look the same. */
export function screenPieces(sheet: HmiSheet, view: ScreenView, { print = false } = {}): string[] {
  const { w, h } = sheet;
  const panel = [PANEL.x, PANEL.y, w, h];
  const advice = 'An empty screen. Pick a widget from the HMI menu, then click here to place it.';
  const page = [
    rect([0, 0, ...screenSize(sheet)], { fill: '#d9dde3' }),
    lettering(40, 30, sheet.name, { size: 15, weight: 700, fill: '#14171c', anchor: 'start' }),
    lettering(40, 46, `Operator screen · ${w} × ${h}${view.live ? ' · LIVE' : ''}`, {
      size: 10,
      fill: '#4b535d',
      anchor: 'start',
    }),
    rect([28, 52, w + 24, h + 24, 12], { fill: '#0d1014' }),
    rect(panel, { fill: colourOr(sheet.bg, SCREEN_BACKGROUND) }),
    view.live || print ? '' : viewport(panel, dots(sheet)),
    sheet.widgets.length || print
      ? ''
      : viewport(panel, lettering(w / 2, h / 2, advice, { size: 13, fill: INK.faint })),
  ];
  return [page.join(''), ...sheet.widgets.map(widget => viewport(panel, widgetSVG(widget, view)))];
}

export const screenSVG = (sheet: HmiSheet, view: ScreenView, options?: { print?: boolean }): string =>
  screenPieces(sheet, view, options).join('');

/** The frame of the selected widget, with the handle that resizes it. */
export function selectionSVG({ x, y, w, h }: HmiWidget): string {
  const orange = '#ff8a2f';
  const frame = rect([x - 3, y - 3, w + 6, h + 6], {
    ...stroked(orange, 1.5, 'none'),
    'stroke-dasharray': '5 3',
  });
  const handle = rect([x + w - 2, y + h - 2, 10, 10], stroked('#fff', 1, orange));
  return group({ transform: `translate(${PANEL.x} ${PANEL.y})` }, frame + handle);
}
