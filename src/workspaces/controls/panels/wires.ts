// The windows that list wires: control wiring with its terminals, and the motor feeders.
import { html } from 'lit-html';
import { printHTML } from '../../../app/reports/print';
import { row, table } from '../../../ui/table';
import {
  CABLE_HEADS,
  type CableScheduleRow,
  cableSchedule,
  cablesHTML,
  cableTexts,
  motorsOf,
  TERMINAL_HEADS,
  wireListHTML,
  wiringTables,
} from '../../../engine/panel';
import { CLOSE, field, form, liveWindow } from '../../../ui/form';
import { fieldsReady, numberField } from '../../../ui/number-field';
import { toast } from '../../../ui/messages';
import { on, ui } from '../core';
import { bold, dim, red } from './parts';

/**
 * The tables are worked out once, when the window is opened, whereas Print works out its own from
 * the project as it is at that moment.
 */
export function ctReports(): void {
  const { wires, terminals, warnings, notes } = wiringTables(ui.proj);
  const wireRows = wires.map(([wire, from, a, to, b, line]) =>
    row([bold(wire), from, dim(a), to, dim(b), line]),
  );
  const terminalRows = terminals.map(([name, wire, inside, outside, to]) =>
    row([bold(name), wire, inside, outside, dim(to)]),
  );
  const body = html`
    ${warnings.map(warning => html`<p>${red(`⚠ ${warning}`)}</p>`)}
    <p><b>Wire list</b> — every wire, from terminal to terminal (devices on one wire are listed in a daisy chain, in line order).</p>
    ${notes.map(note => html`<p class="dim">${note}</p>`)}
    ${table(['Wire', 'From', '', 'To', '', 'Line'], wireRows, 'No wires yet')}
    <p><b>Terminal plan</b> — TB1: every wire that leaves the backpanel (door devices, field devices, motor leads) lands on a terminal.</p>
    ${table(TERMINAL_HEADS, terminalRows, 'Nothing leaves the panel yet')}`;
  liveWindow('WIRE LIST & TERMINAL PLAN', 'electrical wires', body, [
    ['Print', () => printHTML(wireListHTML(ui.proj))],
    CLOSE,
  ]);
}

/**
 * The voltage drop limit in percent for a project that has none of its own.
 */
const DROP_LIMIT = 3;
const DROP = { unit: '%', above: 0 };
const RUN = { unit: 'ft', least: 0, empty: 0, commas: 'thousands' } as const;

/**
 * Texts flagged wrong, for the conductors or the drop, are shown in red. A run of 0 feet is passed
 * on as undefined, so that it counts as not entered.
 */
function cableRow(cable: CableScheduleRow, limit: number) {
  const { name, to, conductors, drop, note } = cableTexts(cable, limit);
  const [size, loss] = [conductors, drop].map(({ text, wrong }) => (wrong ? red(text) : text));
  return row([
    bold(name),
    cable.from,
    to,
    size,
    numberField(`run-${cable.id}`, cable.feet || undefined, RUN, feet => setRun(cable.id, feet)),
    cable.amps || '',
    loss,
    dim(note),
  ]);
}

/** Each field is stored when it is left, so that Close keeps it; Update shows what comes of it. */
function setRun(id: string, feet: number): void {
  // A length of 0 is stored as '', and 150 as 150. The motor must still be in the project, since
  // its id comes from a row drawn earlier. There is no ui.snap here, which is why the carry-over
  // at the end of the file is needed.
  motorsOf(ui.proj).find(motor => motor.id === id)!.runFt = feet || '';
  ui.changed();
}

export function ctCables(): void {
  // Opening the window already writes the default into the project when the limit is missing or 0.
  // Printing relies on this when it reads vdMax with `!`.
  const limit = (ui.proj.vdMax ||= DROP_LIMIT);
  const cables = cableSchedule(ui.proj, limit);
  if (!cables.length) return void toast('Add a motor circuit first (PANEL → Motor Circuit)', 'err');
  // Stores the new limit at once, but the rows on screen keep the one they were drawn with until
  // Update.
  const setLimit = (percent: number) => {
    ui.proj.vdMax = percent;
    ui.changed();
  };
  // Opens the window anew, which sizes the cables again from the stored lengths and limit. The
  // false keeps the form from closing.
  const update = () => {
    ctCables();
    return false;
  };
  const print = () => {
    // The class is the one given in `style` below; the two must agree, or the fields are not
    // found. Nothing is printed until the fields are ready.
    if (!fieldsReady(document.querySelector('.cables')!)) return;
    update();
    // Reads the limit from the project because `limit` may be out of date: opened at 3 and changed
    // to 5, it is still 3 here while vdMax is 5.
    printHTML(cablesHTML(ui.proj, ui.proj.vdMax!));
  };
  const body = html`
    <p class="dim">
      Motor feeders from the panel, copper THHN in conduit, sized at 125 % of motor FLA (75 °C column). Enter each run
      length; wires are upsized until the voltage drop is under the limit, and the ground grows with them (NEC 250.122).
      Check with the code and your inspector.
    </p>
    ${field('Voltage drop limit (%)', numberField('vd-limit', limit, DROP, setLimit))}
    ${table(
      CABLE_HEADS,
      cables.map(cable => cableRow(cable, limit)),
    )}`;
  form('CABLE SCHEDULE', body, update, 'Update', {
    style: 'scroll electrical cables',
    others: [['Print', print], CLOSE],
  });
}

// Run lengths take no undo step, so no undo may take them back.
on.carryOver.push((now, restored) => {
  // The lengths of the present state are matched to the restored motors by id. A length that was
  // cleared is '' and is carried over as well; a motor that is absent now, or has no length set,
  // keeps what was restored.
  const runs = new Map(motorsOf(now).map(({ id, runFt }) => [id, runFt]));
  for (const motor of motorsOf(restored))
    if (runs.get(motor.id) !== undefined) motor.runFt = runs.get(motor.id);
});
