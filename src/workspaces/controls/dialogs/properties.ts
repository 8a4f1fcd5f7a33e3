// The window DRAWING PROPERTIES: the project's title block and look, and the sheet on show.
import { html } from 'lit-html';
import {
  type ControlProject,
  type ControlSheet,
  devicesOf,
  isProgram,
  type ProgramSheet,
  routineCalled,
  sheetsOf,
} from '../../../engine/controls';
import { voltsIn } from '../../../engine/panel';
import { choice, field, form, textBox, tick, ticked, typed } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { numberField, numberIn } from '../../../ui/number-field';
import { kindOf, type SheetSettings, ui } from '../core';

/**
 * Project key, label, and the value stored when the field is left empty: an emptied left rail goes
 * back to X1, an emptied title stays blank.
 */
const TITLE_BLOCK = [
  ['name', 'Title', ''],
  ['drawingNo', 'Drawing no.', ''],
  ['company', 'Company', ''],
  ['drawnBy', 'Drawn by', ''],
  ['voltage', 'Control voltage', ''],
  ['railL', 'Left rail', 'X1'],
  ['railR', 'Right rail', 'X2'],
] as const;

const LOOKS = Object.entries({ plc: 'PLC ladder', nema: 'Wiring schematic (NEMA)' });

/**
 * Whole milliseconds from 0 to 60 000; an empty field counts as 0.
 */
const PERIOD = { whole: true, unit: 'ms', least: 0, most: 60_000, empty: 0 };

/**
 * Rows and apply belong together: apply reads the inputs by the ids that rows gives them.
 */
const schedule = (sheet: ProgramSheet): SheetSettings => ({
  rows: html`
    <div class="wide">
      ${field('Subroutine (runs only from a JSR)', tick('ct-routine', sheet.routine))}
      ${field('Timed task: run every … ms (0 = every scan)', numberField('ct-period', sheet.period ?? 0, PERIOD))}
    </div>`,
  apply() {
    sheet.routine = ticked('ct-routine');
    const period = numberIn('ct-period');
    // No period is kept as a missing key, not as 0; the field shows it as 0 again.
    if (period) sheet.period = period;
    else delete sheet.period;
  },
});

/** A JSR knows its routine by name and a go-to button its screen; they would lead nowhere afterwards. */
function rename(sheet: ControlSheet, name: string): void {
  // Collected before the name changes, because routineCalled looks the sheet up by the old one.
  const calls = devicesOf(ui.proj).filter(
    ({ e }) => e.type === 'jsr' && routineCalled(ui.proj, e.routine) === sheet,
  );
  for (const { e } of calls) e.routine = name;
  const screens = sheetsOf(ui.proj, 'hmi');
  // With two screens of one name the buttons belong to the first, so renaming the second leaves
  // them alone. A sheet that is no screen is never found here.
  if (screens.find(screen => screen.name === sheet.name) === sheet)
    for (const widget of screens.flatMap(({ widgets }) => widgets))
      if (widget.target === sheet.name) widget.target = name;
  sheet.name = name;
}

/** The meter reads what the drawing says. */
function setMeterVolts(project: ControlProject, voltage: string): void {
  // 24 VDC gives 24. Text without volts removes the setting, and so does an empty text, but that
  // one without a message.
  const volts = voltsIn(voltage);
  if (volts) project.controlV = volts;
  else delete project.controlV;
  if (voltage.trim() && !volts)
    toast(`"${voltage}" does not say how many volts, as 24 VDC does: the meter goes by 120 V`, 'err');
}

export function ctProps(): void {
  const { proj, sheet } = ui;
  const own = kindOf(sheet).settings?.(sheet);
  const parts = [isProgram(sheet) ? schedule(sheet) : undefined, own];
  const body = html`
    <div class="ct-form">
      <h3>Project</h3>
      ${field('Look', choice('ct-style', LOOKS, proj.style))}
      ${TITLE_BLOCK.map(([key, label]) => field(label, textBox(`ct-${key}`, proj[key])))}
      <h3>This sheet</h3>
      ${field('Sheet name', textBox('ct-sheet', sheet.name))}
      ${parts.map(part => part?.rows)}
    </div>`;
  const ok = () => {
    // Asked before the snapshot, so a refusal changes nothing and leaves no step to undo.
    const refusal = own?.refuse?.();
    if (refusal) {
      toast(refusal, 'err');
      return false;
    }
    ui.snap();
    proj.style = typed('ct-style') === 'nema' ? 'nema' : 'plc';
    // Has to come before the loop, which overwrites proj.voltage: after it the two would be equal
    // and the meter would keep its old volts.
    if (typed('ct-voltage') !== proj.voltage) setMeterVolts(proj, typed('ct-voltage'));
    for (const [key, , whenEmpty] of TITLE_BLOCK) proj[key] = typed(`ct-${key}`) || whenEmpty;
    if (typed('ct-sheet').trim()) rename(sheet, typed('ct-sheet'));
    for (const part of parts) part?.apply();
    ui.open(sheet);
  };
  form('DRAWING PROPERTIES', body, ok);
}
