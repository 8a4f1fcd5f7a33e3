// Tables in windows.
import { html, nothing, type TemplateResult } from 'lit-html';

export const row = (cells: unknown[], kind = '', chosen?: boolean): TemplateResult =>
  html`<tr class=${kind || nothing} aria-selected=${chosen ?? nothing}>${cells.map(cell => html`<td>${cell}</td>`)}</tr>`;

/** Without columns it has no head. `empty` stands in place of the rows when there are none. */
export const table = (
  columns: string[],
  rows: (TemplateResult | unknown[])[],
  empty = '',
): TemplateResult => html`
  <table class="table">
    ${columns.length ? html`<thead><tr>${columns.map(name => html`<th>${name}</th>`)}</tr></thead>` : nothing}
    <tbody>${rows.length ? rows.map(one => (Array.isArray(one) ? row(one) : one)) : html`<tr class="dim"><td colspan=${columns.length || 1}>${empty}</td></tr>`}</tbody>
  </table>`;
