// Print Drawings: every sheet on a page of its own, then the device list, the wire list and the terminal plan.
import { printHTML } from '../../../app/reports/print';
import { escapeMarkup } from '../../../base/escape';
import { type ControlProject, type ControlSheet, deviceList } from '../../../engine/controls';
import { reportTables } from '../../../engine/panel';
import { addActions, kindOf, ui } from '../core';

/**
 * Letter paper on its side is about 216 mm high, which leaves 200 mm between margins of 8 mm, so a
 * sheet of 190 mm fits on one page. The break after the last sheet also starts the lists on a new
 * page.
 */
const STYLE = `
  @page { size: letter landscape; margin: 8mm }
  body { margin: 0; font: 11px 'Segoe UI', Arial, sans-serif; color: #000 }
  .sheet { height: 190mm; break-after: page }
  .sheet > svg { display: block; width: 100%; height: 100% }
  h2 { font-size: 15px }
  table { width: 100%; border-collapse: collapse }
  th, td { padding: 3px 6px; border: 1px solid #888; text-align: left }
  th { background: #e8e8e8; print-color-adjust: exact }`;

/**
 * A kind may supply its own printed form; without one, or when it returns nothing, the usual
 * drawing is made with the print flag set. That drawing may be one string or a list of them, and
 * flat and join accept both.
 */
function sheetPage(sheet: ControlSheet): string {
  const kind = kindOf(sheet);
  const { size, svg } = kind.printed?.(sheet) ?? {
    size: kind.size(sheet),
    svg: [kind.svg(sheet, true)].flat().join(''),
  };
  return `<div class="sheet"><svg viewBox="0 0 ${size.map(Number).join(' ')}">${svg}</svg></div>`;
}

/**
 * Cells are escaped in `row`, so callers pass plain text. Line numbers are joined first: 3 and 7
 * become "3, 7".
 */
function deviceTable(project: ControlProject): string {
  const row = (tag: string, cells: string[]) =>
    `<tr>${cells.map(text => `<${tag}>${escapeMarkup(text)}</${tag}>`).join('')}</tr>`;
  const rows = deviceList(project).map(({ tag, type, desc, addr, lines }) =>
    row('td', [tag, type, desc, addr, lines.join(', ')]),
  );
  return `<table><thead>${row('th', ['Tag', 'Device', 'Description', 'I/O', 'Lines'])}</thead>${rows.join('')}</table>`;
}

/**
 * The name is escaped here because it goes into the title and the heading as markup. The drawings
 * and the report tables are put in as they come, so they must already be finished markup.
 */
function projectPages(project: ControlProject): string {
  const name = escapeMarkup(project.name);
  return `<!doctype html><html><head><meta charset="utf-8"><title>${name}</title><style>${STYLE}</style></head><body>
    ${project.sheets.map(sheetPage).join('')}
    <h2>${name} — Device list</h2>${deviceTable(project)}
    ${reportTables(project)}</body></html>`;
}

addActions({ ct_print: () => printHTML(projectPages(ui.proj)) });
