// The project's parts catalog, and the bill that assigns its parts to devices. Neither takes undo steps.
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readNumber } from '../../../base/typed-number';
import { printHTML } from '../../../app/reports/print';
import { row, table } from '../../../ui/table';
import { naturalOrder } from '../../../base/names';
import type { CatalogPart } from '../../../engine/controls';
import {
  assignable,
  BOM_HEADS,
  type BomLine,
  billHTML,
  billOfMaterials,
  CT_KINDS,
  catalogOf,
  FIGURES,
  money,
  newPart,
  partFor,
  restoreParts,
} from '../../../engine/panel';
import { CLOSE, choice, liveWindow } from '../../../ui/form';
import { checkedField } from '../../../ui/number-field';
import { on, ui } from '../core';
import { bold, dim, entry, tickBox } from './parts';

on.carryOver.push(restoreParts);

/** A layout on show takes up the new sizes. */
function changed(redraw: () => void): void {
  ui.changed();
  ui.render();
  redraw();
}

function partRow(part: CatalogPart, catalog: CatalogPart[]) {
  const set = (fields: Partial<CatalogPart>) => {
    Object.assign(part, fields);
    changed(ctCatalog);
  };
  const box = (key: 'mfr' | 'pn' | 'desc') =>
    entry(`${part.id}-${key}`, part[key], { typed: text => set({ [key]: text }) });
  const number = (key: keyof typeof FIGURES) =>
    checkedField(
      `${part.id}-${key}`,
      String(part[key] ?? ''),
      text => (text.trim() ? readNumber(text, FIGURES[key]).problem : undefined),
      text => set({ [key]: text }),
    );
  const remove = () => {
    catalog.splice(catalog.indexOf(part), 1);
    changed(ctCatalog);
  };
  return row([
    choice(`${part.id}-kind`, CT_KINDS, part.kind, kind => set({ kind })),
    ...(['mfr', 'pn', 'desc'] as const).map(box),
    ...(['w', 'h', 'watts', 'price'] as const).map(number),
    tickBox(`${part.id}-verify`, part.verify, verify => set({ verify })),
    html`<button class="ibtn" title="Remove" @click=${remove}>✕</button>`,
  ]);
}

export function ctCatalog(): void {
  const catalog = catalogOf(ui.proj);
  const add = () => {
    const part = newPart();
    catalog.push(part);
    changed(ctCatalog);
    document.getElementById(`${part.id}-mfr`)?.focus();
  };
  const heads = [
    'Type',
    'Manufacturer',
    'Part no.',
    'Description',
    'W',
    'H',
    'Watts',
    'Price $',
    'Verify',
    '',
  ];
  const rows = repeat(
    catalog,
    part => part.id,
    part => partRow(part, catalog),
  );
  const body = html`
    <p class="dim">
      Your parts list. Starter parts are marked <b>verify</b>: check part numbers and sizes with the supplier, then untick
      it. Add your own parts with prices to price jobs from the Bill of Materials. Width × height is the DIN-rail
      footprint in mm (used by the panel layout).
    </p>
    ${table(heads, [html`${rows}`])}`;
  liveWindow('PARTS CATALOG', 'electrical catalog', body, [
    ['Done', CLOSE[1]],
    ['Add part', add],
  ]);
}

function assignment(tag: string, what: string) {
  const { proj } = ui;
  const options = [
    ['', '—'],
    ...catalogOf(proj).map(({ id, pn, desc }) => [id, `${pn || '(no part no.)'} · ${desc}`]),
  ];
  const assign = (id: string) => {
    proj.partsByTag = { ...proj.partsByTag, [tag]: id };
    if (!id) delete proj.partsByTag[tag];
    changed(ctBOM);
  };
  const list = choice(`part-${tag}`, options, partFor(proj, tag)?.id ?? '', assign);
  return html`<label class="field" title=${what}><b class="tag">${tag}</b>${list}</label>`;
}

function billRow({ qty, mfr, pn, desc, tags, price, ext, verify, unassigned }: BomLine) {
  const number = unassigned ? dim('(choose a part)') : `${verify ? '⚠ ' : ''}${pn}`;
  const shown = tags.slice(0, 6).join(', ') + (tags.length > 6 ? '…' : '');
  return row([qty, mfr, number, desc, shown, money(price), money(ext)]);
}

export function ctBOM(): void {
  const { rows, total } = billOfMaterials(ui.proj);
  const devices = [...assignable(ui.proj)].sort(([a], [b]) => naturalOrder(a, b));
  const foot = row(['', '', '', '', '', bold('Total'), bold(money(total) || '$0.00')]);
  const body = html`
    <div class="scroll">
      <p><b>Assign parts</b> — pick a catalog part for each device.</p>
      ${devices.map(([tag, what]) => assignment(tag, what))}
    </div>
    <div class="scroll">
      <p><b>Bill of materials</b>${rows.some(line => line.verify) ? ' — items marked ⚠ still need checking' : nothing}</p>
      ${table(BOM_HEADS, [...rows.map(billRow), foot])}
    </div>`;
  liveWindow('BILL OF MATERIALS', 'electrical halves bill', body, [
    ['Print', () => printHTML(billHTML(ui.proj))],
    CLOSE,
  ]);
}
