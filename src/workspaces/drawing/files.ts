// The sheet as a file.
import { modelSettled } from '../../app/document/background';
import { orSay } from '../../app/document/say';
import { exportFile } from '../../app/document/write';
import { saveDxfAsDwg } from '../../app/exporters/dwg';
import { countedAsOne } from '../../app/reports/counted-as-one';
import { A } from '../../app/state';
import { safeName } from '../../base/file-names';
import { isOnHidden } from '../../engine/drawing/follow/follow';
import type { Sheet } from '../../engine/drawing/sheet';
import { outdatedLeaders, outdatedWords } from '../../engine/drawing/measure';
import { partsCSV } from '../../engine/drawing/parts';
import { falseCut, falseSide, offPaper } from '../../engine/drawing/views';
import { sheetDXF } from '../../engine/drawing/write/dxf';
import { sheetPDF, signsLost } from '../../engine/drawing/write/pdf';
import { sheetSVG } from '../../engine/drawing/write/svg';
import { missingSignsWords } from '../../engine/sketchcore';
import { toast } from '../../ui/messages';
import type { DrawingUI } from './board';
import { parts } from './model';
import { svgAsPng } from './pictures';

type Content = string | Uint8Array;

const FORMATS = new Map<string, [filter: string, write: (sheet: Sheet) => Content | Promise<Content>]>([
  ['pdf', ['PDF', sheetPDF]],
  ['dxf', ['DXF', sheetDXF]],
  ['svg', ['SVG', sheetSVG]],
  ['png', ['PNG image', sheet => svgAsPng(sheetSVG(sheet), sheet.d.sheet.w, sheet.d.sheet.h)]],
  ['csv', ['CSV', ({ d }) => partsCSV(d, parts())]],
]);

/** Empty while every dimension and symbol has its edge. Those of hidden parts have it again when these are shown. */
function lostWords(sheet: Sheet): string {
  const { dims, notes, marks } = sheet.d;
  const lost = [...dims, ...notes, ...marks].filter(one => one.lost);
  const gone = lost.filter(one => !isOnHidden(sheet, one)).length;
  if (gone === 1) return 'A dimension or symbol has lost its edge and is shown in red: place it anew';
  if (gone)
    return `${gone} dimensions or symbols have lost their edges and are shown in red: place them anew`;
  const saved = missing(sheet, false);
  if (saved)
    return `Missing from the views, because hidden when the design was saved: ${saved}. To bring one back, hide and show it in the model`;
  if (lost.length < 2)
    return lost.length
      ? 'A dimension or symbol is shown in red, because its part is hidden: show the part to have it back'
      : '';
  return `${lost.length} dimensions or symbols are shown in red, because their parts are hidden: show the parts to have them back`;
}

/** The bodies that the views lack because they are hidden in the model now, or were so when it was saved. */
function missing(sheet: Sheet, now: boolean): string {
  const counts = sheet.d.views.map(
    v => sheet.engine.hiddenSince(sheet.sight(v)).filter(key => A.hidden.bodies.has(key) === now).length,
  );
  const count = Math.max(0, ...counts);
  if (!count) return '';
  return count === 1 ? '1 body' : `${count} bodies`;
}

/** What is wrong on the sheet since the model has changed, or a view was moved. */
export const wrongWords = (sheet: Sheet): string[] => [
  lostWords(sheet),
  outdatedWords(sheet.d.dims, sheet.d),
  outdatedLeaders(sheet.d.notes, sheet.d),
  falseCut(sheet),
  falseSide(sheet),
  offPaper(sheet),
  sheet.d.notes.some(note => note.shows === 'parts') ? countedAsOne() : '',
];

/** Empty while the views show all that they showed when they were placed. */
function hiddenWords(sheet: Sheet): string {
  const bodies = missing(sheet, true);
  return bodies && `Missing from the views, because hidden in the model: ${bodies}`;
}

/** Fails rather than have a view go to the shop with something missing. */
async function finishedSheet(ui: DrawingUI): Promise<Sheet | null> {
  if (!(await modelSettled('The export was stopped'))) return null;
  ui.catchUp();
  const { sheet } = ui;
  const trouble = sheet.d.views.map(v => sheet.geom(v).trouble).find(Boolean);
  if (trouble) throw new Error(trouble);
  for (const words of [...wrongWords(sheet), hiddenWords(sheet)]) if (words) toast(words, 'err');
  return sheet;
}

/** The path written; null when the user cancelled. With `path` nobody is asked. */
export async function exportSheet(
  ui: DrawingUI,
  format: string,
  path: string | null = null,
  said = '',
): Promise<string | null> {
  const [kind, write] = FORMATS.get(format) ?? [];
  if (!kind || !write)
    throw new Error(`Unknown drawing format ${format} — use ${[...FORMATS.keys()].join(', ')}`);
  const sheet = format === 'csv' ? ui.sheet : await finishedSheet(ui);
  if (!sheet) return null;
  if (format === 'csv' && countedAsOne()) toast(countedAsOne(), 'err');
  const boxes = format === 'pdf' && missingSignsWords(signsLost(sheet), 'on the page');
  if (boxes) toast(boxes, 'err');
  return exportFile({
    name: `${safeName(sheet.d.name)}.${format}`,
    data: await write(sheet),
    kind,
    path,
    said,
  });
}

export async function output(ui: DrawingUI, format: string): Promise<void> {
  const name = format.toUpperCase();
  const failed = `Could not write the ${name}: `;
  if (format === 'dwg')
    await orSay(
      finishedSheet(ui).then(sheet => sheet && saveDxfAsDwg(safeName(sheet.d.name), sheetDXF(sheet))),
      failed,
    );
  else await orSay(exportSheet(ui, format, null, `${name} saved`), failed);
}
