// The properties window, and the list of what is selected.
import { html, nothing } from 'lit-html';
import { capital } from '../../base/words';
import { dimensionOf } from '../../engine/draft/document';
import type { DraftEntity, Shape } from '../../engine/draft/types';
import { choice, field, form, textBox, tick, ticked, typed } from '../../ui/form';
import { closeModal, modal, toast } from '../../ui/messages';
import { checkedField } from '../../ui/number-field';
import { BY_LAYER, colorOptions, colorValue, MIXED, type Option } from './colors';
import type { DraftUI } from './command-line';
import { type Field, fieldsOf, infoOf, shown } from './fields';

const KIND_NAMES: Partial<Record<Shape['t'], string>> = {
  pline: 'Polyline',
  mtext: 'Text (multi-line)',
  dim: 'Dimension',
  insert: 'Block',
};
const kindName = (e: Shape) => KIND_NAMES[dimensionOf(e) ? 'dim' : e.t] ?? capital(e.t);

/** What the controls hold, by their ids. */
type Entries = Record<string, string | boolean>;

const startOf = (one: Field) => (one.type === 'number' ? shown(one.value) : one.value);

function control(ui: DraftUI, e: Shape, one: Field, id: string, value: string | boolean) {
  if (typeof value === 'boolean') return tick(id, value);
  if (one.type === 'number') {
    const problem = (text: string) => {
      const { value: typed, problem } = ui.read(text, one.plain);
      return problem ?? (one.set(typed, e) === false ? 'The object cannot have this value' : undefined);
    };
    return checkedField({ id, unit: one.unit }, value, problem);
  }
  if (one.type !== 'text') return textBox(id, value);
  if (one.options) return choice(id, one.options, value);
  return one.lines
    ? html`<textarea id=${id} class="draft-note" rows=${one.lines} .value=${value}></textarea>`
    : textBox(id, value);
}

/** A field that was not touched changes nothing: it shows only six decimals. */
function edited(ui: DraftUI, e: Shape, entries: Entries): Shape {
  const touched = [...fieldsOf(e).entries()].filter(([i, one]) => entries[`df-${i}`] !== startOf(one));
  // A picture that came with a dimension stays until something else is to be shown.
  const now = { ...((touched.length && dimensionOf(e)) || e) };
  for (const [i, one] of touched) {
    const entry = entries[`df-${i}`];
    const value = one.type === 'number' ? ui.num(String(entry), one.plain) : entry;
    if (!Number.isNaN(value)) Object.assign(now, one.set(value as never, now));
  }
  return now;
}

export function draftProps(ui: DraftUI, chosen: DraftEntity[], kept?: Entries): void {
  const ents = chosen.filter(ui.editable);
  if (!ents.length) return void toast('Select an object first');
  const [{ D }, [first]] = [ui, ents];
  const common = (of: (e: Shape) => unknown) =>
    ents.every(e => of(e) === of(first)) ? String(of(first) ?? '') : MIXED[0];
  const fields = ents.length === 1 ? fieldsOf(first) : [];
  const start: Entries = {
    'df-layer': common(e => e.layer || '0'),
    'df-color': common(e => (e.color === 256 ? undefined : e.color)),
    'df-lt': common(e => e.lt),
    ...Object.fromEntries(fields.map((one, i) => [`df-${i}`, startOf(one)])),
  };
  const values = kept ?? start;
  const list = (label: string, id: string, options: Option[]) => {
    const now = String(start[id]);
    const extra: Option[] =
      now === MIXED[0] ? [MIXED] : options.some(([value]) => value === now) ? [] : [[now, now]];
    return field(label, choice(id, [...extra, ...options], String(values[id])));
  };
  const named = (names: string[]) => names.map((name): Option => [name, name]);
  const info = ents.length === 1 && infoOf(first, D);
  const infoLine = info ? html`<div class="message info">${info}</div>` : nothing;
  const rows = html`
    <b class="draft-heading">${ents.length > 1 ? `${ents.length} objects` : kindName(first)}</b>
    ${list('Layer', 'df-layer', named(D.layers.map(({ name }) => name)))}
    ${list('Colour', 'df-color', [BY_LAYER, ...colorOptions(first.color === 256 ? undefined : first.color)])}
    ${list('Line type', 'df-lt', [BY_LAYER, ...named(Object.keys(D.ltypes))])}
    ${first.t === 'insert' ? infoLine : nothing}
    ${fields.map((one, i) => field(one.label, control(ui, first, one, `df-${i}`, values[`df-${i}`])))}
    ${first.t === 'insert' ? nothing : infoLine}`;
  form('PROPERTIES', rows, async () => {
    const read = (id: string) => [id, typeof start[id] === 'boolean' ? ticked(id) : typed(id)];
    const entries: Entries = Object.fromEntries(Object.keys(start).map(read));
    await null; // this window goes first: a question for the colour takes its place
    const [layer, colour, lt] = ['df-layer', 'df-color', 'df-lt'].map(id => String(entries[id]));
    const color = colour === MIXED[0] ? undefined : await colorValue(colour);
    if (color === null) return draftProps(ui, ents, entries);
    ui.rep(ents, e => ({
      ...(ents.length === 1 ? edited(ui, e, entries) : e),
      ...(layer !== MIXED[0] && { layer }),
      ...(colour !== MIXED[0] && { color }),
      ...(lt !== MIXED[0] && { lt: lt || undefined }),
    }));
    ui.after();
  });
}

export function showList(rows: string[][], more: number): void {
  modal(
    'List',
    html`
      <div class="mbody scroll draft-table">
        <table class="table">
          <thead><tr><th>Object</th><th>Layer</th><th></th><th class="num">Length</th><th class="num">Area</th></tr></thead>
          <tbody>${rows.map(cells => html`<tr>${cells.map((cell, i) => html`<td class=${i > 2 ? 'num' : ''}>${cell}</td>`)}</tr>`)}</tbody>
        </table>
        ${more ? html`<p class="faint">…and ${more} more</p>` : nothing}
      </div>
      <footer class="mfoot"><button class="btn primary" @click=${closeModal}>Close</button></footer>`,
  );
}
