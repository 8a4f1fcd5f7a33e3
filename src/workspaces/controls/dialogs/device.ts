// The window INSTRUCTION PROPERTIES, for the selected ladder device.
import { html, nothing } from 'lit-html';
import {
  devicesOf,
  exprOf,
  type LadderDevice,
  LIGHT_COLORS,
  presetOf,
  programs,
  typeOf,
  writesItsTag,
} from '../../../engine/controls';
import { choice, field, form, typed } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { ui } from '../core';
import { helpFor } from './device-help';
import { alikeTypes, type DeviceRow, deviceRows, storedValue } from './device-rows';

type Options = [value: string, caption: string][];

function suggestions(): string[] {
  const tags = new Set(devicesOf(ui.proj).flatMap(({ e }) => (writesItsTag(e) && e.tag ? [e.tag] : [])));
  const members = [...tags]
    .filter(tag => /^(TR|CT)\d+$/.test(tag))
    .flatMap(tag => ['DN', 'TT', 'EN', 'ACC'].map(member => `${tag}.${member}`));
  return [...tags, ...members];
}

function routines(): Options {
  const names = programs(ui.proj).flatMap(({ name, routine }): Options => (routine ? [[name, name]] : []));
  return names.length ? names : [['', '(tick "Subroutine" on a sheet first)']];
}

function control(e: LadderDevice, key: DeviceRow[0]) {
  const id = `ct-${key}`;
  if (key === 'routine') return choice(id, routines(), e.routine);
  if (key === 'color') return choice(id, Object.entries(LIGHT_COLORS), e.color);
  if (key === 'pos') return choice(id, Object.entries({ L: 'Left', C: 'Centre', R: 'Right' }), e.pos ?? 'C');
  const free = key === 'desc' || key === 'addr' || key === 'expr';
  return html`
    <span class="well">
      <input id=${id} .value=${String(key === 'preset' ? presetOf(e) : (e[key] ?? ''))} list=${free ? nothing : 'ctOpts'}
        placeholder=${key === 'addr' ? 'e.g. Local:1:I.Data.0 or I1' : nothing} spellcheck="false" autocomplete="off">
    </span>`;
}

export function ctEditDevice(): void {
  const e = ui.selected();
  if (!e) return;
  const rows = deviceRows(e.type);
  const types: Options = alikeTypes(e.type).map(type => [type, typeOf(type).name || type]);
  const body = html`
    <div class="ct-form">
      ${field('Instruction', choice('ct-type', types, e.type))}
      ${rows.map(([key, label]) => field(label, control(e, key)))}
      <p class="dim">${helpFor(e.type)}</p>
      <datalist id="ctOpts">${suggestions().map(tag => html`<option value=${tag}></option>`)}</datalist>
    </div>`;
  form('INSTRUCTION PROPERTIES', body, () => {
    ui.snap();
    e.type = typed('ct-type');
    for (const [key] of rows) Object.assign(e, { [key]: storedValue(key, typed(`ct-${key}`)) });
    const formula = e.type === 'cpt' ? exprOf(e.expr!) : undefined;
    if (formula && !formula.ok) toast(`The formula has a mistake: ${formula.error}`, 'err');
    ui.refresh();
  });
}
