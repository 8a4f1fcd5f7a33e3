// One scan of a project: every program sheet once, in sheet order; ladder sheets rung by rung, by power flow.
import { scanFBD } from '../fbd/scan';
import { runST } from '../plcst';
import { scanSFC } from '../sfc/scan';
import { applyData } from './data/apply';
import { envOf } from './data/environment';
import { stProgram } from './data/function-blocks';
import { conducts, execute } from './ladder/execute';
import { nodeAt, type Rung, type RungCell, wiringOf } from './ladder/wiring';
import { learnNames } from './lists/names';
import { declaredBits } from './lists/tag-list';
import { COLS, cellKey, ladders, programs } from './project';
import { getBit } from './tags/access';
import { entryOf, type PlcSimState, remember } from './tags/state';
import type { ControlProject, LadderSheet, ProgramSheet, StSheet } from './types';

export interface ScanResult {
  /** By sheet id: the "row:boundary" points that carried power. */
  power: Map<string, Set<string>>;
  /** By "sheet:row:column": whether an input passed power, or an output was energised. */
  truth: Map<string, boolean>;
}

interface Scan extends ScanResult {
  project: ControlProject;
  st: PlcSimState;
}

const MAX_JUMPS = 500;
const MAX_CALL_DEPTH = 4;

/** Made once: a scan would otherwise write and hash thousands of these texts. */
const POINTS: string[] = [];

function sawEdge({ e, T, key }: RungCell, st: PlcSimState): boolean {
  const now = getBit(st, e.tag);
  return (remember(st, `__e_${key}`, now) ?? now) !== now && now === (T.edge === 1);
}

/** Spreads power from the nets in `live` until nothing more can be reached. */
function flow({ ins }: Rung, live: Set<number>, { st, truth }: Scan): void {
  // Nothing is written while power spreads, so every input is asked once.
  const closed = ins.map(cell => {
    const edge = !!cell.T.edge && sawEdge(cell, st);
    const fault = st.wfault.get(cell.key);
    return fault ? fault === 'short' : conducts(cell.e, st, true, edge);
  });
  for (let size = 0; size < live.size; ) {
    size = live.size;
    ins.forEach(({ e, left, right }, i) => {
      if (!closed[i]) return;
      if (live.has(left)) live.add(right);
      else if (live.has(right) && e.type !== 'ons') live.add(left);
    });
  }
  ins.forEach(({ e, key, left }, i) => {
    const oneShot = e.type === 'ons';
    truth.set(key, closed[i] && (!oneShot || live.has(left)));
    if (oneShot && e.tag) st.ons.set(e.tag, live.has(left));
  });
}

const labelled = (rungs: Rung[], label = '') =>
  rungs.findIndex(({ ins }) =>
    ins.some(({ e }) => e.type === 'lbl' && (e.label ?? '').toUpperCase() === label.toUpperCase()),
  );

function scanSheet(scan: Scan, sheet: LadderSheet, dt: number, depth: number): void {
  const { st, truth } = scan;
  const { rungs, nets, rail } = wiringOf(sheet);
  const power = entryOf(scan.power, sheet.id, () => new Set());
  let zone: 'none' | 'on' | 'off' = 'none';
  for (let at = 0, jumps = 0; at < rungs.length; ) {
    const rung = rungs[at];
    const live = new Set<number>();
    if (zone !== 'off') live.add(rail);
    flow(rung, live, scan);
    let target = -1;
    for (const { e, key, left } of rung.outs) {
      const on: boolean = live.has(left) && !st.wfault.has(key);
      truth.set(key, on);
      if (e.type === 'mcr') zone = zone !== 'none' ? 'none' : on ? 'on' : 'off';
      else if (e.type === 'jsr' && on) callRoutine(scan, e.routine, sheet, dt, depth);
      else if (e.type === 'jmp' && on && target < 0) target = labelled(rungs, e.label);
      else execute(e, on, st, dt, key);
    }
    for (const r of rung.rows) {
      for (let b = 0; b <= COLS; b++)
        if (live.has(nets[nodeAt(r, b)])) power.add((POINTS[nodeAt(r, b)] ??= cellKey(r, b)));
    }
    if (target >= 0 && ++jumps > MAX_JUMPS) {
      st.fault = `${sheet.name}: a jump keeps looping back (the PLC would fault on its watchdog)`;
      return;
    }
    at = target < 0 ? at + 1 : target;
  }
}

/** The sheet that a JSR with this name runs. */
export const routineCalled = (project: ControlProject, name: string | undefined): ProgramSheet | undefined =>
  programs(project).find(sheet => sheet.routine && (sheet.name === name || sheet.id === name));

function callRoutine(
  scan: Scan,
  name: string | undefined,
  from: LadderSheet,
  dt: number,
  depth: number,
): void {
  const routine = routineCalled(scan.project, name);
  if (routine && routine !== from && depth < MAX_CALL_DEPTH) runSheet(scan, routine, dt, depth + 1);
}

export function scanST(sheet: StSheet, st: PlcSimState, dtMs: number): void {
  const program = stProgram(sheet);
  // A function block runs only through its instances.
  const result = program.ok && !program.fb ? runST(program.ast, envOf(st, dtMs)) : program;
  if (result.ok) st.stErr.delete(sheet.id);
  else {
    st.stErr.set(sheet.id, { line: result.line, error: result.error });
    // The rest of the project runs without a text that cannot be read.
    if (program.ok) st.fault = `${sheet.name}, line ${result.line}: ${result.error}`;
  }
}

function runSheet(scan: Scan, sheet: ProgramSheet, dt: number, depth: number): void {
  if (sheet.kind === 'sfc') scanSFC(sheet, scan.st, dt);
  else if (sheet.kind === 'fbd') scanFBD(sheet, scan.st, dt);
  else if (sheet.kind === 'st') scanST(sheet, scan.st, dt);
  else scanSheet(scan, sheet, dt, depth);
}

/** The time step of a sheet in this scan; null for a timed task that is not due. */
function stepOf({ id, period = 0 }: ProgramSheet, st: PlcSimState, dtMs: number): number | null {
  if (period <= 0) return dtMs;
  const gathered = (st.tasks.get(id) ?? 0) + dtMs;
  const due = !st.tasks.has(id) || gathered >= period;
  st.tasks.set(id, due ? 0 : gathered);
  return due ? gathered : null;
}

export function simulate(project: ControlProject, st: PlcSimState, dtMs = 50): ScanResult {
  const scan: Scan = { project, st, power: new Map(), truth: new Map() };
  learnNames(project, st);
  st.decl ??= declaredBits(project);
  applyData(project, st);
  for (const sheet of programs(project)) {
    const dt = sheet.routine ? null : stepOf(sheet, st, dtMs);
    if (dt !== null) runSheet(scan, sheet, dt, 0);
  }
  for (const sheet of ladders(project)) entryOf(scan.power, sheet.id, () => new Set());
  st.scans++;
  st.ms += dtMs;
  return { power: scan.power, truth: scan.truth };
}
