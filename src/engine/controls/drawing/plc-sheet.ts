// A ladder sheet in the PLC look: numbered rungs, instruction boxes and an (End) rung.
import { line, rect, stroked, type Attributes } from '../../../base/svg';
import { escapeMarkup } from '../../../base/escape';
import { typeOf } from '../ladder/instructions';
import { wiringOf } from '../ladder/wiring';
import { COLS, ladders } from '../project';
import type { ControlProject, LadderSheet } from '../types';
import { inColumns, type PageSize, type PrintedPage, shifted } from './columns';
import { CW, SHEET_W, X0, XR, xOf, yOf } from './grid';
import { cellsOf, type LadderPage, rails, runMarks, wiresOf } from './ladder-lines';
import { PLC, plcPen, plcWire } from './plc-style';
import { plcCell } from './plc-symbols';
import { BOLD, MONO, centredText, leftText, rightText, within, wrapN } from './lettering';

const { ink, soft, paper } = PLC;
const EDGE = '#9aa3ad';
const RAIL: Attributes = stroked(ink, 1.6);

/** Lines from rail to rail are counted on from sheet to sheet; `next` is the number after this sheet's last. */
function rungNumbers(project: ControlProject, sheet: LadderSheet) {
  // Cleared for each sheet while `next` runs on: after a sheet with rungs 0 and 1, the following
  // sheet starts at 2.
  const numbers = new Map<number, number>();
  let next = 0;
  for (const each of ladders(project)) {
    numbers.clear();
    wiringOf(each).spans.forEach((span, r) => {
      // A line that stops short of a rail, such as one joined by branches, gets no number and uses
      // none up.
      if (span?.lo === 0 && span.hi === COLS) numbers.set(r, next++);
    });
    // Stopping here leaves the map with this sheet's lines and `next` free for the End rung.
    if (each === sheet) break;
  }
  return { numbers, next };
}

/**
 * Compared with undefined because 0 is a real number, printed as 0000.
 */
const rungNumber = (n: number | undefined, y: number) =>
  n === undefined ? '' : rightText(X0 - 12, y + 4, String(n).padStart(4, '0'), 11, ink, MONO);

/**
 * The paper-coloured patch must follow the wire and precede the words, as it opens the gap they
 * stand in.
 */
function endRung(n: number, y: number): string {
  const middle = (X0 + XR) / 2;
  return (
    rungNumber(n, y) +
    plcWire(X0, XR, y) +
    rect([middle - 24, y - 8, 48, 16], { fill: paper }) +
    centredText(middle, y + 4, '(End)', 11, ink)
  );
}

/**
 * Only the first 112 characters or so are drawn; the title keeps the whole comment for the
 * pointer. Blank comments are dropped first, so `wrapN` returns a line.
 */
const comment = (text: string | undefined, y: number) =>
  text?.trim()
    ? `<g><title>${escapeMarkup(text)}</title>${leftText(X0 + 6, y - 50, wrapN(text, 112, 1)[0], 8.5, '#1a7f37')}</g>`
    : '';

function frame({ project, sheet }: LadderPage, [width, height]: PageSize): string {
  const { name, company, drawingNo, sheets } = project;
  // Empty parts are filtered out, so no separator is left hanging.
  const middle = [sheet.name, company, drawingNo && `DWG ${drawingNo}`].filter(Boolean).join(' · ');
  return [
    rect([0, 0, width, height], stroked(EDGE, 1, paper)),
    line(8, height - 30, width - 8, height - 30, stroked(EDGE, 1)),
    leftText(14, height - 12, name, 11, ink, within(0.28 * width - 24, BOLD)),
    centredText(width / 2, height - 12, middle, 10, soft, within(0.44 * width)),
    rightText(width - 14, height - 12, `Page ${sheets.indexOf(sheet) + 1} of ${sheets.length}`, 10, soft),
  ].join('');
}

function linesOf(page: LadderPage): string[] {
  const { project, sheet, spans, RH, view, print, addresses } = page;
  const { numbers, next } = rungNumbers(project, sheet);
  const endRow = project.sheets.at(-1) === sheet ? spans.findLastIndex(Boolean) + 1 : -1;
  return spans.map((span, r) => {
    const y = yOf(r, RH);
    // On paper an unused line must stay an empty string, because `plcPrinted` finds the end of the
    // ladder by the last string that is not empty.
    const guide =
      span || print ? '' : line(X0, y, XR, y, { ...stroked('#e3e6ea', 1), 'stroke-dasharray': '2 4' });
    const cells = cellsOf(page, r, (device, c) => {
      const addr = addresses.get(device);
      // A copy carries the address to show; the device in the sheet keeps its own.
      const e = addr ? { ...device, addr } : device;
      const [x0, left, right, lit] = [xOf(c), view.on(r, c), view.on(r, c + 1), view.truth(r, c)];
      return plcCell({ e, T: typeOf(e.type), x0, cx: x0 + CW / 2, y, view, left, right, lit });
    });
    return [
      r === endRow ? endRung(next, y) : guide,
      rungNumber(numbers.get(r), y),
      comment(sheet.comments?.[r], y),
      wiresOf(page, r, plcPen),
      cells,
    ].join('');
  });
}

/**
 * The frame goes first because its filled background would cover anything drawn before it. The
 * marks come last, so a new scan count leaves the pieces of the lines alone.
 */
export const plcSVG = (page: LadderPage): string[] => [
  frame(page, [SHEET_W, page.height]) + rails(page, RAIL),
  ...linesOf(page),
  runMarks(page.view),
];

/** The sheet is more than twice as high as wide. On paper it loses its empty end, and no rung is parted. */
export function plcPrinted(page: LadderPage): PrintedPage {
  const { sheet, RH } = page;
  const [lines, width] = [linesOf(page), XR + 28];
  const { columns, size } = inColumns({
    ...{ count: lines.findLastIndex(Boolean) + 1, pitch: RH, width, margins: 90 },
    // A column cannot begin at a line that a branch from the line above runs into.
    mayBegin: r => !sheet.links.some(link => link.r === r - 1),
  });
  const share = size[0] / columns.length;
  const drawn = columns.map(({ from, to }, i) =>
    shifted(
      share * i + (share - width) / 2,
      10 - from * RH,
      rails(page, RAIL, from, to) + lines.slice(from, to).join(''),
    ),
  );
  return { size, svg: frame(page, size) + drawn.join('') };
}
