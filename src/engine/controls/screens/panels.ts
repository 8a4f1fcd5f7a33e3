// The two widgets that watch several tags: the alarm list and the trend chart.
import { rect, circle, path, stroked } from '../../../base/svg';
import { clamp, roundTo } from '../../../base/numbers';
import { alarmItems } from '../lists/screens';
import { INK, lettering, numberText, rounded, shortened, through, widthOf } from './pen';
import type { ScreenView } from './view';
import type { HmiWidget, WidgetSettings } from './widgets';

/**
 * Series take these in turn, so a seventh tag has the first colour again.
 */
export const TREND_COLORS = ['#3aa757', '#2f8be0', '#f0a020', '#e5484d', '#8a5cd6', '#22c3c3'];

/** Kept free for the time that an alarm has been on, and for the value in a chart's legend. */
const [SINCE_ROOM, VALUE_ROOM] = [46, 26];

export function alarmsSVG(widget: HmiWidget, view: ScreenView): string {
  const { x, y, w, h } = widget;
  const items = alarmItems(widget);
  const active = items.filter(({ tag }) => view.bit(tag));
  // The title and its margin take 22 and each row 16: a list 38 high holds one alarm, one of 100
  // holds four. At least one row is kept however low the widget is.
  const rows = Math.max(1, Math.floor((h - 22) / 16));
  const line = (i: number, indent: number, words: string, fill: string, remark?: string) =>
    lettering(x + indent, y + 33 + 16 * i, words, { size: 10.5, anchor: 'start', fill, remark });
  // A live list shows only the alarms that are on, with how long they have been; offline it shows
  // all that are set up, with their tags.
  const lines = (view.live ? active : items)
    .slice(0, rows)
    .map((item, i) =>
      view.live
        ? circle(x + 10, y + 29 + 16 * i, 3.5, { fill: INK.red }) +
          line(i, 19, shortened(item.text, 10.5, w - 19 - SINCE_ROOM), '#ffb4b4', view.since(item.tag))
        : line(i, 7, shortened(`${item.tag}: ${item.text}`, 10.5, w - 14), INK.faint),
    );
  // Counts all active alarms, including those that find no row below.
  const title = active.length ? `ALARMS · ${active.length} active` : 'ALARMS';
  return [
    rect([x, y, w, h, 5], active.length ? stroked(INK.red, 2, INK.well) : stroked(INK.grey, 1.2, INK.well)),
    rect([x, y, w, 18, 5], { fill: active.length ? INK.red : INK.grey }),
    lettering(x + 7, y + 13, title, { size: 10.5, weight: 700, fill: '#fff', anchor: 'start' }),
    view.live && !active.length ? line(0, 7, 'No active alarms', INK.green) : lines.join(''),
  ].join('');
}

export function trendSVG(
  x: number,
  y: number,
  w: number,
  h: number,
  tags: string[],
  { min, max, secs }: WidgetSettings,
  view: ScreenView,
): string {
  const [px, py, pw] = [x + 30, y + 6, w - 36];
  // A legend too long for one row takes more of them from the plot, but leaves it half the height.
  const entry = 15 + VALUE_ROOM + 8.5 * Math.max(0, ...tags.map(tag => widthOf(tag)));
  // With a plot 264 wide and entries of 92, two fit in a row, so five tags need 3 rows; a height
  // of 80 allows just 3. The lower bound of 1 serves a chart without tags.
  const rows = clamp(Math.ceil(tags.length / Math.max(1, Math.floor(pw / entry))), 1, Math.floor(h / 26));
  // Worked out from the rows, as their cap can force more entries into a row than fit; the
  // legend's `room` then shrinks the letters.
  const columns = Math.ceil(tags.length / rows);
  const ph = h - 14 - 12 * rows;
  const lo = Number(min) || 0;
  // A top that equals the bottom, or isn't a number, becomes lo + 100, so hi - lo is never 0 in
  // the division below.
  const hi = Number.isFinite(Number(max)) && Number(max) !== lo ? Number(max) : lo + 100;
  // In milliseconds like `now`: 30 s when blank or zero, and at least 2 s.
  const span = 1000 * Math.max(2, Number(secs) || 30);
  const grid = [0, 0.25, 0.5, 0.75, 1].map(share => {
    const level = py + ph * share;
    return (
      path(through([px, level], [px + pw, level]), stroked('#2a323d')) +
      lettering(x + 26, level + 3, roundTo(hi - (hi - lo) * share, 1), {
        size: 7.5,
        room: 24,
        anchor: 'end',
        fill: INK.faint,
      })
    );
  });
  const series = tags.map((tag, k) => {
    const colour = TREND_COLORS[k % TREND_COLORS.length];
    // The present lies at the right edge and older samples further left: with a span of 30 s, one
    // 7.5 s old stands at 0.75 of the width. Values outside the limits run along the edge of the
    // plot.
    const points = view
      .hist(tag)
      .filter(({ t }) => t >= view.now - span)
      .map(({ t, v }) => [
        px + pw * (1 - (view.now - t) / span),
        py + ph * (1 - clamp((v - lo) / (hi - lo), 0, 1)),
      ]);
    const [left, top] = [px + ((k % columns) * pw) / columns, py + ph + 7 + 12 * Math.floor(k / columns)];
    const legend = view.live ? `${tag} ${numberText(view.num(tag), 1)}` : tag;
    // One sample makes no line yet, but the tag still gets its legend.
    return [
      points.length > 1 ? path(through(...points), { ...stroked(colour, 1.6), ...rounded }) : '',
      rect([left + 2, top, 8, 8, 2], { fill: colour }),
      lettering(left + 13, top + 7, legend, { size: 8.5, anchor: 'start', room: pw / columns - 13 }),
    ].join('');
  });
  const advice = lettering(x + w / 2, y + h / 2, 'Double-click to pick the tags to chart', {
    size: 10.5,
    fill: INK.faint,
    room: w - 12,
  });
  // Without tags the joined series is an empty string, and the advice takes its place.
  return rect([x, y, w, h, 5], stroked(INK.grey, 1, INK.well)) + grid.join('') + (series.join('') || advice);
}
