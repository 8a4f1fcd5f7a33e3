// The wires between a machine and the program. A blank slot reads off or 0, and is not written.
import { getBit } from '../../controls/tags/access';
import type { PlcSimState } from '../../controls/tags/state';
import type { MachineSheet } from '../../controls/types';
import type { MachineState } from '../state';

/** What every stage of one step works on. */
export interface Step {
  sheet: MachineSheet;
  state: MachineState;
  sim: PlcSimState;
  dt: number;
}

export const bit = (sim: PlcSimState, tag: string): boolean => !!tag && getBit(sim, tag);

/** The program reads the machine's value even where it wrote a bit of that name; a force still wins. */
export function setIn(sim: PlcSimState, tag: string, on: boolean): void {
  const ref = sim.names.refOf(tag);
  if (!ref || ref.idx !== null || ref.m !== null) return;
  sim.inputs.set(ref.b, on);
  sim.bits.delete(ref.b);
}

/** Limit switches of a travel from 0 to 1. */
export const atEnd = (position: number): boolean => position >= 0.999;
export const atStart = (position: number): boolean => position <= 0.001;

export const towards = (from: number, to: number, most: number): number =>
  Math.abs(to - from) <= most ? to : from + Math.sign(to - from) * most;
