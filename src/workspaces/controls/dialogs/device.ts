// The window INSTRUCTION PROPERTIES, for the selected ladder device.
import { html } from 'lit-html';
import { listInWords } from '../../../base/words';
import {
  deviceProblem,
  devicesOf,
  exprOf,
  isField,
  isHardware,
  type LadderDevice,
  LIGHT_COLORS,
  namesOf,
  presetOf,
  programs,
  SELECTOR_POSITIONS,
  sheetsUsing,
  storeDevice,
  type TagNames,
  typeOf,
  writesItsTag,
} from '../../../engine/controls';
import { keepPart } from '../../../engine/panel';
import { choice, field, form, typed } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { checkedField } from '../../../ui/number-field';
import { ui } from '../core';
import { refuse } from '../logic/parts';
import { helpFor } from './device-help';
import { alikeTypes, type DeviceRow, deviceRows, fieldProblem, storedValue } from './device-rows';

type Options = [value: string, caption: string][];

/**
 * Tags offered while typing: what some device writes, plus the members of timers and counters. A
 * timer TR1 gives TR1, TR1.DN, TR1.TT, TR1.EN and TR1.ACC. The Set leaves one entry for a tag with
 * several writers.
 */
function suggestions(): string[] {
  const writers = devicesOf(ui.proj).filter(({ e }) => writesItsTag(e) && e.tag);
  const counted = writers.filter(({ e }) => ['timer', 'counter'].includes(typeOf(e.type).box ?? ''));
  const members = counted.flatMap(({ e }) => ['DN', 'TT', 'EN', 'ACC'].map(member => `${e.tag}.${member}`));
  return [...new Set([...writers.map(({ e }) => e.tag), ...members])];
}

function routines(): Options {
  const names = programs(ui.proj).flatMap(({ name, routine }): Options => (routine ? [[name, name]] : []));
  // The hint has an empty value, so leaving it chosen stores no name.
  return names.length ? names : [['', '(tick "Subroutine" on a sheet first)']];
}

/**
 * The id made here is the one by which the OK handler reads the input back.
 */
function control(e: LadderDevice, key: DeviceRow[0]) {
  const id = `ct-${key}`;
  if (key === 'routine') return choice(id, routines(), e.routine);
  if (key === 'color') return choice(id, Object.entries(LIGHT_COLORS), e.color);
  if (key === 'pos') return choice(id, Object.entries(SELECTOR_POSITIONS), e.pos ?? 'C');
  const free = key === 'desc' || key === 'addr' || key === 'expr';
  const example = key === 'addr' ? 'e.g. Local:1:I.Data.0 or I1' : undefined;
  // An address that the analysis holds for this device is shown before the stored one.
  const counts = key === 'addr' && ui.analysis.addresses.get(e);
  return checkedField(
    { id, example, list: free ? undefined : 'ctOpts' },
    String(key === 'preset' ? presetOf(e) : counts || (e[key] ?? '')),
    text => fieldProblem(key, text, e.type, ui.cached(namesOf)),
  );
}

/** What a program text calls a device whose name it cannot write. */
function inTexts(tag: string): string {
  const names = ui.cached(namesOf);
  const form = names.textOf(tag);
  // The text starts with a blank because it follows the help sentence directly.
  return form === names.fullOf(tag) ? '' : ` In formulas and Structured Text, ${tag} is called ${form}.`;
}

/** After a new name: a screen, a text or a contact that still asks for the old one finds nothing there. */
function sayWhereItStands(before: string, renamed: LadderDevice, names: TagNames): void {
  // Runs after the change is stored, so the renamed device no longer answers to the old name
  // itself: a hit is another device that still carries it.
  const twins = devicesOf(ui.proj).some(({ e }) => e.tag === before && (writesItsTag(e) || isHardware(e)));
  // A coil beside it may be another relay; a button that stands on two lines is one button.
  const places = before && (!twins || isField(renamed.type)) ? sheetsUsing(ui.proj, before, names) : [];
  if (places.length)
    toast(`${before} is still asked for in ${listInWords(places)}: write the new name there`, 'err');
}

/**
 * Opens the window on the selected device and does nothing without one. On OK the fields go into a
 * copy, the copy is checked as a whole, and only a copy without a problem is written over the
 * device.
 */
export function ctEditDevice(): void {
  const e = ui.selected();
  if (!e) return;
  const rows = deviceRows(e.type);
  const types: Options = alikeTypes(e.type).map(type => [type, typeOf(type).name || type]);
  const body = html`
    <div class="ct-form">
      ${field('Instruction', choice('ct-type', types, e.type))}
      ${rows.map(([key, label]) => field(label, control(e, key)))}
      <p class="dim">${helpFor(e.type)}${inTexts(e.tag)}</p>
      <datalist id="ctOpts">${suggestions().map(tag => html`<option value=${tag}></option>`)}</datalist>
    </div>`;
  form('INSTRUCTION PROPERTIES', body, () => {
    const entries = rows.map(([key]) => [key, storedValue(key, typed(`ct-${key}`), e.type)]);
    const changed = { ...e, type: typed('ct-type'), ...Object.fromEntries(entries) };
    const problem = deviceProblem(ui.proj, changed);
    if (problem) return refuse(problem);
    // Comes after the check, so a refused change leaves no step to undo, and before storeDevice,
    // so undo can bring the old state back.
    ui.snap();
    // Both must be taken before storeDevice, which changes e in place: afterwards e.tag is the new
    // tag.
    const [{ tag }, names] = [e, namesOf(ui.proj)];
    storeDevice(ui.proj, e, changed);
    if (writesItsTag(e) || isField(e.type)) keepPart(ui.proj, tag, e.tag);
    // A formula that gets this far with a mistake is already stored; the message only tells of it.
    const formula = e.type === 'cpt' ? exprOf(e.expr!) : undefined;
    if (formula && !formula.ok) toast(`The formula has a mistake: ${formula.error}`, 'err');
    ui.refresh();
    if (e.tag !== tag && (writesItsTag(e) || isHardware(e))) sayWhereItStands(tag, e, names);
  });
}
