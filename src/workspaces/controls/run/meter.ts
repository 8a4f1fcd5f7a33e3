// The voltmeter on a running ladder, and the practice in which one hidden fault is to be found with it.
import { line, circle, stroked } from '../../../base/svg';
import {
  cellKey,
  type FaultSpot,
  faultSpots,
  isLadder,
  type LadderSheet,
  lineNo,
  rowSpan,
  voltages,
} from '../../../engine/controls';
import {
  BOLD,
  CW,
  X0,
  Y0,
  centredText,
  rowHeight,
  type Cell,
  xOf,
  yOf,
} from '../../../engine/controls/drawing';
import { toast } from '../../../ui/messages';
import { ui } from '../core';
import { isPushbutton } from './press';

/** Boundary `b` of row `r`. */
export interface ProbePoint {
  r: number;
  /**
   * Counts the edges between cells, not the cells: it is the nearest whole number of cell widths
   * from X0.
   */
  b: number;
}

export interface TroubleshootExercise extends Cell {
  /** "sheet:row:column". */
  k: string;
  /**
   * Counts lead placements that leave both leads on the circuit, up to the moment the exercise is
   * done.
   */
  measures: number;
  wrong: number;
  /** The next click on a device is a guess. */
  guessing: boolean;
  /**
   * Set with `won` when the fault was found, and without it when the answer was shown.
   */
  done: boolean;
  won: boolean;
  /**
   * The explanation, composed at the start and held back until the end.
   */
  text: string;
}

interface MeterLeads {
  /** The red and the black lead. */
  a: ProbePoint | null;
  b: ProbePoint | null;
  /**
   * The lead that the next click on a wire puts down; the two take turns.
   */
  next: 'a' | 'b';
}

export const LEADS = [
  { lead: 'a', name: 'red', colour: '#e5484d' },
  { lead: 'b', name: 'black', colour: '#111827' },
] as const;

/** Both are null while put away, and end with the run. */
export const bench = { meter: null as MeterLeads | null, ts: null as TroubleshootExercise | null };

/**
 * A control voltage that is missing or 0 counts as 120.
 */
export const supplyVolts = (): number => ui.proj.controlV || 120;

/**
 * Also brings the meter out, since a meter without leads is still a meter; both toggleMeter and
 * startTroubleshoot end up here.
 */
export function clearLeads(): void {
  bench.meter = { a: null, b: null, next: 'a' };
  ui.redraw();
}

/**
 * Called without an argument it switches over. Putting the meter away also ends a practice and
 * removes its fault. The run is started before the leads are made, because meterDown takes a
 * simulator for granted whenever there is a meter.
 */
export function toggleMeter(on = !bench.meter): void {
  if (!on) return void endTroubleshoot(false);
  if (!isLadder(ui.sheet)) return void toast('The meter works on a ladder sheet: open one first', 'err');
  ui.startSim();
  clearLeads();
  ui.hint(
    'Meter: click a wire for the red lead, then another for the black lead. Click a pushbutton to hold it in, click again to let go.',
  );
}

function probeAt(event: PointerEvent, sheet: LadderSheet): ProbePoint | null {
  const [{ x, y }, RH] = [ui.toSheet(event), rowHeight(ui.proj)];
  // Rounds to the nearest row and boundary. Math.round gives -0 for a click slightly above or left
  // of the first one, and adding 0 makes that a plain 0.
  const [r, b] = [Math.round((y - Y0) / RH) + 0, Math.round((x - X0) / CW) + 0];
  const span = rowSpan(sheet, r);
  // A click must be close in both directions: 0.25 of a cell width from the boundary counts, 0.4
  // does not and is left for the device in the cell.
  const near = Math.abs(x - xOf(b)) <= 0.3 * CW && Math.abs(y - yOf(r, RH)) <= 0.32 * RH;
  // Boundaries outside the row's span carry no wire, so the leads cannot be put there.
  return near && span && span.lo <= b && b <= span.hi ? { r, b } : null;
}

/** True when the meter used the press. */
export function meterDown(event: PointerEvent, sheet: LadderSheet, cell: Cell | null): boolean {
  // The order of the cases matters. While guessing, a click is a guess or is swallowed, and moves
  // no lead; next comes a wire, then a pushbutton, which flips its input and so stays held until
  // clicked again. Any other press returns false and is left to the caller.
  const { meter, ts } = bench;
  if (!meter) return false;
  const [device, point] = [cell && sheet.cells[cellKey(cell.r, cell.c)], probeAt(event, sheet)];
  const { inputs } = ui.sim!.st;
  if (ts?.guessing) {
    if (cell && device) guess(ts, `${sheet.id}:${cell.r}:${cell.c}`);
  } else if (point) {
    meter[meter.next] = point;
    meter.next = meter.next === 'a' ? 'b' : 'a';
    // The first click places one lead and counts nothing, the second gives 1 measurement, and a
    // third moves the red lead and gives 2.
    if (ts && !ts.done && meter.a && meter.b) ts.measures++;
  } else if (device?.tag && isPushbutton(device)) inputs.set(device.tag, !inputs.get(device.tag));
  else return false;
  ui.redraw();
  return true;
}

export function meterReading(sheet: LadderSheet): { volts: number; short: boolean } | null {
  // A default in destructuring replaces undefined but not null, so a null meter is turned into
  // undefined first.
  const [{ a, b } = {}, { sim }] = [bench.meter ?? undefined, ui];
  if (!a || !b || !sim?.res) return null;
  const { between, short } = voltages(sheet, sim.st, sim.res.truth, supplyVolts());
  return { volts: between(a, b), short };
}

export const meterOverlay = (): string =>
  LEADS.map(({ lead, name, colour }) => {
    // A lead that is not placed draws nothing, and neither does a meter that is put away.
    const point = bench.meter?.[lead];
    if (!point) return '';
    const [x, y] = [xOf(point.b), yOf(point.r, rowHeight(ui.proj))];
    return (
      line(x, y - 7, x, y - 23, stroked(colour, 3)) +
      circle(x, y, 7, stroked('#fff', 2, colour)) +
      centredText(x, y - 27, name.toUpperCase(), 9, colour, BOLD)
    );
  }).join('');

/**
 * An output is described as an open coil whatever the kind; for other devices the kind decides
 * between not passing power and passing it all the time.
 */
function faultText(sheet: LadderSheet, { tag, r, out }: FaultSpot, kind: string): string {
  const name = tag || `the device on line ${lineNo(sheet, r)}`;
  if (out)
    return `${name} has an open coil (burned out, or a wire off its terminal). Voltage reaches it but nothing happens.`;
  return kind === 'open'
    ? `${name} does not pass power even when it should (a bad contact, or a broken wire at it). You read full voltage across it when it ought to read 0.`
    : `${name} passes power all the time (a welded contact, or a jumper left across it). You read 0 across it even when it ought to be open.`;
}

/**
 * Picks one possible spot on the sheet, then one of the kinds that spot allows. The random source
 * can be passed in for a repeatable choice; it must stay below 1.
 */
export function startTroubleshoot(random = Math.random): void {
  const { sheet } = ui;
  if (!isLadder(sheet))
    return void toast('Troubleshooting practice works on a ladder sheet: open one first', 'err');
  const spots = faultSpots(sheet);
  if (!spots.length)
    return void toast(
      'This sheet needs at least one complete rung (contacts and an output) to practise on. Sheet › Start/Stop Circuit makes one.',
      'err',
    );
  // With 4 entries and a random number of 0.5 the index is 2. An empty list would give undefined,
  // hence the check of the spots above.
  const pick = <T>(list: T[]) => list[Math.floor(random() * list.length)];
  const spot = pick(spots);
  const [{ k, r, c }, kind] = [spot, pick(spot.kinds)];
  // Starts a new run for the practice. The exercise is stored further down, after this, because
  // the bench is meant to end with the run.
  ui.stopSim();
  ui.startSim();
  // The fault and the hidden power flow must be set before the reset below, and this relies on the
  // reset keeping both.
  ui.sim!.st.wfault.set(k, kind);
  ui.sim!.blind = true;
  // The first scan ran without the fault, and may have sealed something in.
  ui.resetSim();
  bench.ts = {
    k,
    r,
    c,
    measures: 0,
    wrong: 0,
    guessing: false,
    done: false,
    won: false,
    text: faultText(sheet, spot, kind),
  };
  // Gives the practice a meter with both leads free; without one meterDown ignores every click,
  // guesses included.
  clearLeads();
  ui.hint(
    'Something in this circuit is broken. The power flow is hidden, like on a real panel: use the meter.',
  );
}

export function toggleGuessing(ts: TroubleshootExercise): void {
  ts.guessing = !ts.guessing;
  ui.hint(ts.guessing ? 'Click the device you think is faulty.' : 'Keep measuring.');
  ui.redraw();
}

/**
 * Either way the guess is used up, so another try needs the button again. A right guess shows the
 * power flow but leaves the fault in the circuit, where its effect can be studied.
 */
function guess(ts: TroubleshootExercise, key: string): void {
  ts.guessing = false;
  if (key === ts.k) {
    ts.done = ts.won = true;
    ui.sim!.blind = false;
    toast('Correct: that is the faulty device');
  } else {
    ts.wrong++;
    toast('That one is fine. Keep measuring.', 'err');
  }
  ui.hint(ts.won ? ts.text : 'Keep measuring.');
}

/** Shows the fault, or takes it out and puts the meter away. */
export function endTroubleshoot(show: boolean): void {
  const { sim, sheet } = ui;
  const { ts } = bench;
  // Without a run there is nothing to undo, and the bench is left as it is.
  if (!sim) return;
  sim.blind = false;
  // Showing keeps the meter, the exercise and the fault, so the result can still be measured.
  // Asking to show when there is no exercise falls through to putting the meter away.
  if (show && ts) {
    Object.assign(ts, { done: true, guessing: false });
    // Another sheet may be open by now. The key is rebuilt with the open sheet's id, so the device
    // is pointed out only on the sheet that holds it.
    if (ts.k === `${sheet.id}:${ts.r}:${ts.c}`) ui.pointOut(ts);
    ui.hint(ts.text);
    ui.redraw();
  } else {
    // Removes the fault from the simulator itself; dropping the exercise alone would leave the
    // circuit broken for the rest of the run.
    sim.st.wfault.clear();
    bench.meter = bench.ts = null;
    ui.setTool('select');
  }
}
