// Ratings that drawings show as they were written: voltages and interrupting currents.
import { readNumber } from '../../base/typed-number';

const VOLTS = { unit: 'V', above: 0, commas: 'thousands' } as const;
const WITH_UNIT = /[\d.,]*\d\s*[km]?V/i;
const NUMBER = /[\d.,]*\d(?=$|[\s,/])/;

/** The volts in "24 VDC", "AC 230 V" or "3-phase, 480 V"; undefined when there are none. */
export function voltsIn(text: string): number | undefined {
  const [found] = WITH_UNIT.exec(text) ?? NUMBER.exec(text) ?? [];
  return found ? readNumber(found, VOLTS).value || undefined : undefined;
}

/** A winding may have two voltages, "240/480". In words when one of them is none. */
export function readWinding(text: string): { volts: string; problem?: string } {
  const parts = text.split(/[/×x]/i).map(part => readNumber(part, VOLTS));
  const problem = parts.find(part => part.problem)?.problem;
  return { volts: problem ? text : parts.map(({ value }) => value).join('/'), problem };
}

/** Why a text is no interrupting rating. People write "22,000", "22k", "22 kA" and "22 kAIC". */
export function interruptingProblem(text: string): string | undefined {
  const amps = text.replace(/\s*AIC\s*$/i, 'A').replace(/(\d)\s*k$/i, '$1 kA');
  return readNumber(amps, { unit: 'A', above: 0, empty: 0, commas: 'thousands' }).problem;
}
