// Power sheets in the editor: adding, picking and removing motors, and the ready-made reversing circuit.
import { html } from 'lit-html';
import { counted } from '../../../base/words';
import { freeLines, isLadder, lineNo, nextTag, type PowerSheet, TRANSFORMER } from '../../../engine/controls';
import { doublePresses } from '../../../engine/controls/sheet-host';
import {
  forwardReverse,
  MOTORS_ON_A_SHEET,
  motorColumn,
  nextPowerSheet,
  POWER_H,
  powerSVG,
  proposeMotor,
  readWinding,
  SHEET_W,
} from '../../../engine/panel';
import { field, textBox, tick, ticked, typed } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { checkedField, numberField, numberIn } from '../../../ui/number-field';
import { addSheetKind, type SheetSettings, ui } from '../core';
import { named, showKind } from '../logic';
import { ctEditMotor } from './motor-dialog';

/**
 * The id of the picked motor, shared by the drawing, the keys and the mouse. There is one for all
 * power sheets, so it may name a motor of another sheet; onKey then finds no match and leaves the
 * key alone.
 */
let selected: string | null = null;
const isDouble = doublePresses();

/**
 * Puts the motor on a power sheet with fewer than MOTORS_ON_A_SHEET motors, and otherwise on a new
 * sheet. showKind has to come first in the test, because the cast of ui.sheet relies on its having
 * answered true.
 */
export function ctAddMotor(): void {
  const hasRoom = showKind(ui, 'power') && (ui.sheet as PowerSheet).motors.length < MOTORS_ON_A_SHEET;
  const sheet = hasRoom ? (ui.sheet as PowerSheet) : ui.addSheet(named(ui.proj, nextPowerSheet(ui.proj)));
  const motor = proposeMotor(ui.proj);
  ui.snap();
  sheet.motors.push(motor);
  selected = motor.id;
  ui.fit();
  ui.refresh();
  ctEditMotor(motor.id, true);
}

/**
 * Both refusals come before ui.snap, so a failed attempt leaves the project as it was. A negative
 * answer from freeLines means that no run of 5 free lines was found.
 */
export function ctFwdRev(): void {
  const { sheet, proj } = ui;
  if (!isLadder(sheet)) return void toast('Open a ladder sheet first', 'err');
  const r = freeLines(sheet, 5);
  if (r < 0) return void toast('No room on this sheet — add a sheet first', 'err');
  ui.snap();
  forwardReverse(proj, sheet, r, nextTag(proj, 'MF'), nextTag(proj, 'MR'), nextTag(proj, 'OL'));
  ui.refresh();
  toast(`Added a forward / reverse circuit with interlocks on line ${lineNo(sheet, r)}`);
}

/**
 * Returns true when the key was used. Without a picked motor on this sheet it returns false for
 * every key, Delete included.
 */
function onKey({ key }: KeyboardEvent, sheet: PowerSheet): boolean {
  const at = sheet.motors.findIndex(motor => motor.id === selected);
  if (at < 0) return false;
  if (key === 'Enter') ctEditMotor(selected!);
  else if (key === 'Delete' || key === 'Backspace') {
    ui.snap();
    sheet.motors.splice(at, 1);
    // The motor is gone, so a second Delete does nothing until another one is picked.
    selected = null;
    ui.refresh();
  } else return false;
  return true;
}

const winding = (id: string, volts: string) =>
  checkedField({ id, unit: 'V' }, volts, text => readWinding(text).problem);

/**
 * The rows and apply are tied together by the ids of the boxes alone: an id changed in one must be
 * changed in the other.
 */
const settings = (sheet: PowerSheet): SheetSettings => ({
  rows: html`
    ${field('Supply', textBox('pw-supply', sheet.supply))}
    ${field('Control transformer', tick('pw-on', sheet.xfmr.on))}
    ${field('Transformer tag', textBox('pw-tag', sheet.xfmr.tag))}
    ${field('Size (VA)', numberField('pw-va', sheet.xfmr.va, { unit: 'VA', above: 0, commas: 'thousands' }))}
    ${field('Primary V', winding('pw-pri', sheet.xfmr.pri))}
    ${field('Secondary V', winding('pw-sec', sheet.xfmr.sec))}`,
  apply() {
    sheet.supply = typed('pw-supply');
    // The transformer is replaced whole, so a property added to it later must be listed here too
    // or it is lost on apply. A tag of blanks trims to nothing and becomes TRANSFORMER.tag.
    sheet.xfmr = {
      on: ticked('pw-on'),
      tag: typed('pw-tag').trim() || TRANSFORMER.tag,
      va: numberIn('pw-va'),
      pri: readWinding(typed('pw-pri')).volts,
      sec: readWinding(typed('pw-sec')).volts,
    };
  },
});

addSheetKind('power', {
  icon: 'ct_motor',
  note: ({ motors }) => counted(motors.length, 'motor'),
  size: () => [SHEET_W, POWER_H],
  svg: (sheet, print) => powerSVG(ui.proj, sheet, ui.analysis, print, selected),
  hint: 'Power sheet: Motor Circuit adds a motor. Click a motor to select it, double-click to edit, Delete removes it.',
  press(event, { motors }) {
    // The column under the pointer serves as the index into motors. With two motors, a press in
    // column 2 finds undefined, which becomes null and so clears the selection.
    selected = motors[motorColumn(ui.toSheet(event).x)]?.id ?? null;
    ui.redraw();
    // The selection is redrawn before the dialog opens. The `!` holds as long as isDouble answers
    // false for a null id.
    if (isDouble(selected, event.timeStamp)) ctEditMotor(selected!);
  },
  key: onKey,
  deselect: () => (selected = null),
  settings,
});
