// One step of a machine: it reads what the program drives, moves, and writes what its sensors report.
import { learnNames } from '../../controls/lists/names';
import { sheetsOf } from '../../controls/project';
import { entryOf, type PlcSimState } from '../../controls/tags/state';
import type { ControlProject, MachineSheet } from '../../controls/types';
import type { PartType } from '../parts';
import { doorwayBlocked, type MachineState, newState, stateOf } from '../state';
import { BEHAVIOURS, type Behaviour } from './behaviours';
import { feed, moveBoxes, movePusher } from './boxes';
import { setIn } from './signals';

/** `dt` is in seconds, and is taken in one piece. */
export function step(sheet: MachineSheet, state: MachineState, sim: PlcSimState, dt: number): void {
  const now = { sheet, state, sim, dt };
  state.t += dt;
  for (const part of sheet.parts) if (part.type === 'source') feed(now, part);
  for (const part of sheet.parts) if (part.type === 'pusher') movePusher(now, part);
  moveBoxes(now);
  for (const part of sheet.parts)
    (BEHAVIOURS[part.type] as Behaviour<PartType> | undefined)?.(now, part, stateOf(state, part));
  // Last, so that the eye wins over a switch that has the same tag.
  for (const part of sheet.parts)
    if (part.type === 'door') setIn(sim, part.eye, doorwayBlocked(sheet, state));
}

/** A run that is reset or stopped lets go of its tags, and with them of its machines. */
const running = new WeakMap<PlcSimState, Map<string, MachineState>>();

/** The state of a machine in a run, made on first use. */
export function runningState(sim: PlcSimState, sheet: MachineSheet): MachineState {
  if (!running.has(sim)) running.set(sim, new Map());
  return entryOf(running.get(sim)!, sheet.id, () => newState(sheet));
}

/** What the simulator does before each scan. */
export function stepMachines(project: ControlProject, sim: PlcSimState, dtMs: number): void {
  learnNames(project, sim);
  for (const sheet of sheetsOf(project, 'machine')) step(sheet, runningState(sim, sheet), sim, dtMs / 1000);
}
