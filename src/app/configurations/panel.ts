// The configuration table as a panel over the view. Drawing it again changes only what differs, so
// that focus and what is being typed stay.
import { freeName, nameOrNext } from '../../base/names';
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { fileName, safeName } from '../../base/file-names';
import { micon } from '../../ui/icon';
import { NO_EFFECT } from '../../ui/idle';
import { type MenuItem, openMenu } from '../../ui/menu';
import { toast } from '../../ui/messages';
import { drawBrowser } from '../document/hooks';
import { rebuild } from '../document/rebuild';
import { orSay } from '../document/say';
import { markChanged } from '../document/title';
import type { ConfigColumn, ConfigRow, ConfigTable } from '../document/types';
import { exportFile } from '../document/write';
import { pickBinary, textOf } from '../insert/pick';
import { item } from '../shell/menu-items';
import { A } from '../state';
import { addColumn, CANDIDATES, textCell, valueCell } from './columns';
import { configExportAll, FORMATS } from './export-all';
import { configTableCSV, configTableFromCSV } from './spreadsheet';
import { activeRow, cellProblem, cellText, configRuleValues, ensureTable, isUnread } from './table';

export function renderConfigTable(): void {
  const table = A.configOpen ? A.config : null;
  let place = globalThis.document?.getElementById('configtable');
  if (!place) {
    const view = table && globalThis.document?.getElementById('view');
    if (!view) return;
    place = Object.assign(document.createElement('section'), {
      id: 'configtable',
      className: 'float configtable',
    });
    view.append(place);
  }
  place.hidden = !table;
  // A field that goes tells its change first, which would draw again in the middle of this.
  if (!table && place.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
  render(table ? panel(table) : nothing, place);
}

export function showConfigTable(open: boolean): void {
  A.configOpen = open;
  renderConfigTable();
}

/** An edit of the table; the model is rebuilt when it `shows` there. */
function change(edit: () => unknown, shows = false): void {
  edit();
  markChanged();
  renderConfigTable();
  if (shows) rebuild();
  else drawBrowser();
}

// ---------- rows and columns

const selectedRow = ({ rows, sel, active }: ConfigTable): ConfigRow | undefined =>
  rows[sel ?? active] ?? rows[0];

function addRow(table: ConfigTable, name: string): void {
  change(() => (table.sel = table.rows.push({ name, values: { ...selectedRow(table)?.values } }) - 1));
}

function deleteRow(table: ConfigTable) {
  const { rows } = table;
  if (rows.length < 2) return toast('Keep at least one configuration');
  const [active, at] = [activeRow(table), rows.indexOf(selectedRow(table)!)];
  change(() => {
    rows.splice(at, 1);
    table.sel = Math.min(at, rows.length - 1);
    table.active = rows.includes(active) ? rows.indexOf(active) : table.sel;
  }, true);
}

function removeColumn({ items, rows }: ConfigTable): void {
  change(() => {
    const gone = items.pop();
    if (gone) for (const { values } of rows) delete values[gone.key];
  });
}

export function configAddColumn(kind: ConfigColumn['kind']): void {
  ensureTable();
  const [list, none] = CANDIDATES[kind];
  const entries = list().map(one => {
    const add = () => {
      addColumn(one);
      renderConfigTable();
    };
    return item(one.caption ?? one.column.label, add, one.icon);
  });
  if (entries.length) openMenu(entries, innerWidth / 2 - 100, 140);
  else toast(none);
}

// ---------- files

async function importTable(): Promise<void> {
  const file = await pickBinary({ name: 'Spreadsheet (CSV)', extensions: ['csv', 'txt'] });
  if (!file) return;
  if (/\.(xls\w?|ods|numbers)$/i.test(file.path))
    throw new Error(
      `${fileName(file.path)}: save the table as CSV in your spreadsheet program, and import that`,
    );
  const count = configTableFromCSV(textOf(file));
  toast([`Loaded ${count} configurations`, ...bareNumbers()].join('. '));
}

/** As in Change Parameters: a number alone is in the unit of the design everywhere else. */
const bareNumbers = (): string[] =>
  A.units === 'mm'
    ? []
    : [`A number alone is in mm, or a count: write a length with its unit, as in 2 ${A.units}`];

const exportTable = () =>
  exportFile({
    name: `${safeName(A.docName)} Configurations.csv`,
    data: configTableCSV(),
    said: 'Configuration table exported',
  });

// ---------- what it looks like

const button = (caption: string, title: string, run: (event: MouseEvent) => unknown) =>
  html`<button class="btn" title=${title} @click=${run}>${caption}</button>`;

const menuButton = (caption: string, title: string, items: MenuItem[]) =>
  button(`${caption} ▾`, title, event => {
    const by = event.currentTarget as Element;
    const { left, bottom } = by.getBoundingClientRect();
    openMenu(items, left, bottom + 2, { by });
  });

const COLUMN_MENU = [
  item('Parameter…', () => configAddColumn('param')),
  item('Feature Suppression…', () => configAddColumn('suppress')),
  item('Appearance…', () => configAddColumn('appearance')),
  item('Visibility…', () => configAddColumn('visible')),
];
const EXPORT_MENU = FORMATS.map(format =>
  item(`${format.toUpperCase()} files`, () => orSay(configExportAll(format))),
);

const panel = (table: ConfigTable) => html`
  <header class="dhead">
    <nav class="tabs grow" role="tablist">
      <button class="tab" role="tab" aria-selected="true">Configuration Table</button>
      <button class="tab" role="tab" aria-selected="false" disabled title=${NO_EFFECT}>Theme Table</button>
    </nav>
    <button class="ibtn" title="Close" @click=${() => showConfigTable(false)}>${micon('close', 12)}</button>
  </header>
  <div class="acts">
    <span>
      ${button('+ Row', 'Insert configuration', () => addRow(table, freeName('Configuration', table.rows)))}
      ${button('Duplicate', 'Duplicate the selected configuration', () => addRow(table, nameOrNext(`${selectedRow(table)?.name ?? 'Configuration'} copy`, table.rows)))}
      ${button('− Row', 'Delete the selected configuration', () => deleteRow(table))}
    </span>
    <span>
      ${menuButton('+ Column', 'Add a column', COLUMN_MENU)}
      ${button('− Column', 'Remove the last column', () => removeColumn(table))}
    </span>
    <span>
      ${button('Import Table', 'Fill the table from a spreadsheet (CSV): first column = configuration name, other columns = parameter names or column titles', () => orSay(importTable()))}
      ${button('Export Table', 'Save the table as a spreadsheet (CSV)', () => orSay(exportTable()))}
      ${menuButton('Export All', 'Export a STEP or STL file of every configuration', EXPORT_MENU)}
    </span>
  </div>
  <div class="dbody scroll">
    <table class="table">
      <thead>
        <tr><th>Active</th><th>Configuration</th>${table.items.map(({ kind, label }) => html`<th title=${kind}>${label}</th>`)}</tr>
      </thead>
      <tbody>${repeat(
        table.rows,
        row => row,
        (row, i) => line(table, row, i),
      )}</tbody>
    </table>
    ${table.items.some(({ kind }) => kind === 'param') ? bareNumbers().map(text => html`<p class="dim">${text}.</p>`) : nothing}
  </div>`;

function line(table: ConfigTable, row: ConfigRow, index: number) {
  const active = row === activeRow(table);
  const ruled = configRuleValues(table, row.values);
  const select = () => {
    table.sel = index;
    renderConfigTable();
  };
  const cell = (column: ConfigColumn) => {
    const [own, now] = [row.values, ruled].map(values => cellText(values, column.key));
    const problem = cellProblem(table, row, column);
    return html`
      <td><div>
        ${valueCell(column, own, text => change(() => (row.values[column.key] = text), active), problem)}
        ${now === own ? nothing : html`<span class="ruled" title="Changed by a configuration rule">→ ${now}</span>`}
      </div></td>`;
  };
  return html`
    <tr aria-current=${active ? 'true' : nothing} aria-invalid=${isUnread(table, row) ? 'true' : nothing} aria-selected=${row === selectedRow(table)} @click=${select} @focusin=${select}>
      <td><label class="check"><input type="radio" name="configuration" aria-label="Active" .checked=${live(active)}
        @click=${() => active || change(() => (table.active = table.sel = index), true)}></label></td>
      <td>${textCell('Configuration', row.name, text => change(() => (row.name = text.trim() || row.name)))}</td>
      ${repeat(table.items, ({ key }) => key, cell)}
    </tr>`;
}
