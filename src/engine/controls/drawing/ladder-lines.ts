// What both looks of a ladder sheet share: the wires and cells of a line, the rails, and the marks of a run.
import { line, rect, circle, path, type Attributes } from '../../../base/svg';
import { isField } from '../ladder/instructions';
import type { LineSpan } from '../ladder/wiring';
import { COLS, cellKey } from '../project';
import type { ControlProject, LadderDevice, LadderSheet } from '../types';
import { CW, SHEET_W, X0, XR, xOf, yOf } from './grid';
import { BOLD, leftText } from './lettering';
import type { SimView } from './sim-view';

export interface LadderPage {
  project: ControlProject;
  sheet: LadderSheet;
  spans: (LineSpan | null)[];
  RH: number;
  height: number;
  view: SimView;
  print: boolean;
  /** Of the cells that show another address than their own. */
  addresses: ReadonlyMap<LadderDevice, string>;
}

export const rails = ({ sheet, RH }: LadderPage, pen: Attributes, from = 0, to = sheet.rows): string =>
  path([X0, XR].map(x => `M${x} ${yOf(from - 0.5, RH)}V${yOf(to - 0.5, RH)}`).join(''), pen);

/** The wires of line `r`, with the branches that go down from it. A wire is live when both its ends are. */
export function wiresOf({ sheet, spans, RH, view }: LadderPage, r: number, pen: (on: boolean) => Attributes) {
  const [span, y] = [spans[r], yOf(r, RH)];
  if (!span) return '';
  let markup = '';
  for (let from = span.lo, b = from; b <= span.hi; b++) {
    if (b < span.hi && !sheet.cells[cellKey(r, b)]) continue;
    if (b > from) markup += line(xOf(from), y, xOf(b), y, pen(view.on(r, from) && view.on(r, b)));
    from = b + 1;
  }
  for (const { r: from, b } of sheet.links)
    if (from === r)
      markup += line(xOf(b), y, xOf(b), y + RH, {
        ...pen(view.on(r, b) && view.on(r + 1, b)),
        'stroke-linecap': 'square',
      });
  return markup;
}

export function cellsOf(page: LadderPage, r: number, draw: (e: LadderDevice, c: number) => string): string {
  const { sheet, RH, view } = page;
  let markup = '';
  for (let c = 0; c < COLS; c++) {
    const e = sheet.cells[cellKey(r, c)];
    if (!e) continue;
    markup +=
      view.st && isField(e.type)
        ? `<g cursor="pointer">${rect([xOf(c), yOf(r - 0.5, RH), CW, RH], { fill: 'transparent' })}${draw(e, c)}</g>`
        : draw(e, c);
  }
  return markup;
}

export const scanText = (scans: number): string => `RUNNING · scan ${scans}`;

export function runMarks({ st }: SimView): string {
  if (!st) return '';
  const x = SHEET_W - 182;
  const badge =
    rect([x + 14, 14, 160, 22, 11], { fill: '#15a34a' }) +
    circle(x + 28, 25, 4, { fill: '#fff' }) +
    `<g class="scans">${leftText(x + 40, 29, scanText(st.scans), 11, '#fff', BOLD)}</g>`;
  if (!st.fault) return badge;
  const width = Math.min(SHEET_W - 290, 60 + 5.2 * st.fault.length);
  const text = leftText(8, 15, `FAULT: ${st.fault.slice(0, 110)}`, 10, '#fff', BOLD);
  // An inner picture ends the text where the banner ends.
  return `${badge}<svg x="${X0}" y="14" width="${width}" height="22">${rect([0, 0, width, 22, 4], { fill: '#c0392b' })}${text}</svg>`;
}
