// A ladder sheet as a wiring schematic: line numbers, device symbols, wire numbers and cross-references.
import { rect, circle, path, stroked } from '../../../base/svg';
import type { LadderAnalysis } from '../analysis';
import type { WireLabel } from '../ladder/circuit';
import { typeOf } from '../ladder/instructions';
import { COLS, cellKey, lineNo } from '../project';
import { type Span, textWidth } from '../sheet-drawing';
import type { ControlProject, LadderDevice, LadderSheet } from '../types';
import { CW, SHEET_W, X0, XR, xOf, yOf } from './grid';
import { cellsOf, type LadderPage, rails, runMarks, wiresOf } from './ladder-lines';
import { outerTag, symbol, type TagPlace } from './schematic-symbols';
import { BOLD, MONO, centredText, leftText, rightText, within, wrapN } from './lettering';
import { detailText, stateBadge } from './sim-view';

/**
 * Builds one ladder sheet as an array of SVG strings: frame and title block, one string per line,
 * the run marks and lastly the wire numbers. `schematicSVG` merges the ladder page, a palette, the
 * cross-references and the set of numbered cells into one `Page`, from which the drawing functions
 * take what they need. SVG paints in order, so later strings cover earlier ones. Neighbouring
 * lines share little height, so `cell` asks `tagPlace` about its own line and the one below before
 * it places any text.
 */
const SCREEN = { ink: '#14171c', soft: '#5d6672', wire: '#262b33', paper: '#fff', accent: '#1d6fc2' };
const PRINT = { ink: '#000', soft: '#555', wire: '#000', paper: '#fff', accent: '#000' };
const LIVE = '#22c55e';

export const schematicColours = (print: boolean) => (print ? PRINT : SCREEN);

/** `numbered` holds the cells with a wire number. */
type Page = LadderPage & typeof SCREEN & Pick<LadderAnalysis, 'xref'> & { numbered: Set<string> };

function frame(page: Page): string {
  const { project, RH, height, ink, soft, wire, paper } = page;
  const y = yOf(-0.5, RH) - 10;
  return [
    rect([0, 0, SHEET_W, height], stroked(soft, 1, paper)),
    rect([8, 8, SHEET_W - 16, height - 16], stroked(ink, 1.2)),
    centredText(X0, y, project.railL, 12, ink, BOLD),
    centredText(XR, y, project.railR, 12, ink, BOLD),
    centredText((X0 + XR) / 2, y, project.voltage, 10.5, soft),
    rails(page, stroked(wire, 2.6)),
  ].join('');
}

/** The top line of a title block at (x, y). Title and company share it by their lengths. */
export function titleLine(
  { name, company }: ControlProject,
  x: number,
  y: number,
  { ink, soft }: typeof SCREEN,
): string {
  const [title, firm] = [textWidth(name, { size: 13, bold: true }), textWidth(company, { size: 10 })];
  // Both texts get the same fraction of the 268 units between them. Widths of 300 and 100 give
  // 0.67, so the limits are 201 and 67. If the texts fit, the share is 1 or more and neither limit
  // cuts in. The `|| 1` prevents a division by zero when both widths are 0.
  const share = 268 / (title + firm || 1);
  return (
    leftText(x + 8, y + 18, name, 13, ink, within(title * share, BOLD)) +
    rightText(x + 284, y + 18, company, 10, soft, within(firm * share))
  );
}

function titleBlock(page: Page): string {
  const { project, sheet, height, ink, soft, paper } = page;
  const { drawnBy, drawingNo, revisions, sheets } = project;
  const [x, y] = [SHEET_W - 300, height - 78];
  const lines = `Lines ${sheet.start}–${lineNo(sheet, sheet.rows - 1)}${drawnBy && ` · Drawn by ${drawnBy}`}`;
  const revision = revisions?.length ? ` REV ${revisions.at(-1)!.rev}` : '';
  return [
    rect([x, y, 292, 70], stroked(ink, 1, paper)),
    path(`M${x} ${y + 26}h292m-96 0v44`, stroked(ink, 1)),
    titleLine(project, x, y, page),
    leftText(x + 8, y + 42, sheet.name, 11, ink, within(182)),
    leftText(x + 8, y + 58, lines, 9.5, soft, within(182)),
    leftText(x + 204, y + 42, `DWG ${drawingNo || '—'}${revision}`, 9.5, soft, within(83)),
    leftText(
      x + 204,
      y + 58,
      `SHEET ${sheets.indexOf(sheet) + 1} OF ${sheets.length}`,
      11,
      ink,
      within(83, BOLD),
    ),
  ].join('');
}

/** A dot where three or more wires meet; a mere corner has none. */
function junctions({ sheet, spans, RH, wire }: Page, r: number): string {
  const span = spans[r];
  if (!span) return '';
  // A link counts at its own line and at the next one, so both ends of a vertical wire are looked
  // at. A boundary appears twice when links arrive from above and below.
  const ends = sheet.links.filter(link => link.r === r || link.r === r - 1).map(({ b }) => b);
  // On a rail, or strictly inside the span, the wire runs on past the link. At the end of a span
  // only a second link makes a third wire. With a span from 2 to 6, a link at 4 gets a dot, while
  // a single link at 6 is a corner and gets none.
  const meets = (b: number) =>
    b === 0 || b === COLS || (span.lo < b && b < span.hi) || ends.indexOf(b) !== ends.lastIndexOf(b);
  return [...new Set(ends)]
    .filter(meets)
    .map(b => circle(xOf(b), yOf(r, RH), 3, { fill: wire }))
    .join('');
}

/** Lines stand so close that a tag and the description above it have to share the gap. */
function tagPlace({ cells }: LadderSheet, r: number, c: number): TagPlace | undefined {
  const [e, above] = [cells[cellKey(r, c)], cells[cellKey(r - 1, c)]];
  if (!e) return undefined;
  const T = typeOf(e.type);
  const tag = outerTag(e);
  if (!tag) return 'inside';
  if (!above) return 'over';
  // A line without a device in column 0 is taken for a branch. The tag may then stand to the right
  // of the symbol, provided that it has at most three letters and the next cell is empty.
  const inBranch = !T.coil && !T.box && !cells[cellKey(r, 0)];
  if (inBranch && tag.length <= 3 && !cells[cellKey(r, c + 1)]) return 'beside';
  return above.desc ? 'close' : 'over';
}

function cell(page: Page, r: number, c: number, e: LadderDevice): string {
  const { sheet, RH, view, print, xref, ink, soft, wire, paper, accent } = page;
  const [T, y, lit] = [typeOf(e.type), yOf(r, RH), view.truth(r, c)];
  const xr = xref.get(`${sheet.id}:${r}:${c}`);
  // Undefined here means that the space below is free, which allows a two-line description and a
  // lower badge. A wire number counts as "inside" because it takes up room there but has no device
  // tag.
  const below = tagPlace(sheet, r + 1, c) ?? (page.numbered.has(cellKey(r + 1, c)) ? 'inside' : undefined);
  // The symbol is coloured by `truth` and the leads by the power at each boundary, so an open
  // contact can have a live left lead and a dark symbol. An output's right lead keeps the plain
  // wire colour even if its right boundary is live.
  const drawn = symbol(e, xOf(c), y, {
    ...{ soft, paper, accent, print, xr, lit, below },
    ink: lit ? LIVE : ink,
    wireC: view.on(r, c) ? LIVE : wire,
    wireR: view.on(r, c + 1) && T.kind !== 'out' ? LIVE : wire,
    sim: !!view.st,
    det: detailText(e, view),
    tagAt: tagPlace(sheet, r, c),
  });
  const contacts = (xr?.kind === 'coil' ? xr.items : [])
    .flatMap(({ line, nc }): Span[] => [
      ', ',
      nc ? { text: String(line), fill: soft, underline: true } : String(line),
    ])
    .slice(1);
  // What stands below would hide the badge.
  const badge = stateBadge(e, xOf(c) + CW / 2, y + (below ? 20 : 40), view);
  return drawn + badge + leftText(XR + 12, y + 4, contacts, 10, soft, within(166, MONO));
}

function wireNumber({ RH, paper, accent }: Page, { r, b, name, node }: WireLabel): string {
  // The label is centred on the boundary for a `node` label, otherwise on the middle of the empty
  // cell. The backing grows with the name: "100A" has four letters, so it is 4 × 6.4 + 6 = 31.6
  // wide.
  const [x, y, width] = [xOf(node ? b : b + 0.5), yOf(r, RH) - 6, 6.4 * name.length + 6];
  return (
    rect([x - width / 2, y - 10, width, 12, 2], { fill: paper, opacity: 0.9 }) +
    centredText(x, y - 0.5, name, 10.5, accent, MONO)
  );
}

export function schematicSVG(base: LadderPage, { xref, wires, programmed }: LadderAnalysis): string[] {
  // The analysis holds the labels of more than one sheet, so those of other sheets must go before
  // `numbered` is built, as its keys hold only row and column.
  const labels = wires.filter(label => label.sheet === base.sheet.id);
  const numbered = new Set(labels.map(({ r, b }) => cellKey(r, b)));
  const page: Page = { ...base, ...schematicColours(base.print), xref, numbered };
  const { sheet, spans, RH, view, soft, wire } = page;
  const lines = spans.map((_, r) => {
    const y = yOf(r, RH);
    return [
      rightText(X0 - 14, y + 4, String(lineNo(sheet, r)), 11, soft, MONO),
      ...wrapN(sheet.comments?.[r] ?? '', 34, 2).map((text, i) =>
        leftText(XR + 12, y - 21 + 9 * i, text, 8, soft, { italic: true }),
      ),
      programmed.has(`${sheet.id}:${r}`)
        ? leftText(XR + 12, y + 17, 'runs in the controller: no wires', 8, soft, { italic: true })
        : '',
      wiresOf(page, r, on => (on ? stroked(LIVE, 2.6) : stroked(wire, 1.4))),
      junctions(page, r),
      cellsOf(page, r, (e, c) => cell(page, r, c, e)),
    ].join('');
  });
  const numbers = labels.map(label => wireNumber(page, label));
  // Line `r` stands at index `r + 1`, after the frame. The wire numbers come last so that their
  // paper-coloured boxes lie over the wires.
  return [frame(page) + titleBlock(page), ...lines, runMarks(view), numbers.join('')];
}
