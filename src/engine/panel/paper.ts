// Printed pages, as HTML text: black on white, ruled tables.
import { escapeMarkup } from '../../base/escape';

const STYLE = `
  body { margin: 0; font: 11px 'Liberation Sans', Arial, sans-serif; color: #000; background: #fff }
  h1 { margin: 0 0 6px; font-size: 18px }
  h2 { margin: 16px 0 6px; font-size: 14px; break-after: avoid }`;

export const printPage = (
  title: string,
  format: 'portrait' | 'landscape',
  body: string,
  style = '',
): string =>
  `<!doctype html><html><head><meta charset="utf-8"><title>${escapeMarkup(title)}</title>
<style>@page { size: letter ${format}; margin: 10mm }${STYLE}${style}</style></head><body>${body}</body></html>`;

export const inTag = (name: string, words: unknown): string => `<${name}>${escapeMarkup(words)}</${name}>`;

/** A cell with a style of its own. */
export interface StyledCell {
  text: unknown;
  style: string;
}
export type Cell = string | number | StyledCell;

const RULED = `<style>
  .ruled { width: 100%; border-collapse: collapse; print-color-adjust: exact;
    font: 10px 'Liberation Sans', Arial, sans-serif }
  .ruled :is(th, td) { padding: 2px 5px; border: 1px solid #444; text-align: left }
  .ruled th { background: #eee }
  .ruled tr { break-inside: avoid }</style>`;

const cellHTML = (cell: Cell) =>
  typeof cell === 'object' ? `<td style="${cell.style}">${escapeMarkup(cell.text)}</td>` : inTag('td', cell);

/** Brings its style along, so that it can stand in any page. */
export const ruledTable = (heads: string[], rows: Cell[][]): string =>
  `${RULED}<table class="ruled"><thead><tr>${heads.map(head => inTag('th', head)).join('')}</tr></thead><tbody>${rows
    .map(cells => `<tr>${cells.map(cellHTML).join('')}</tr>`)
    .join('')}</tbody></table>`;
