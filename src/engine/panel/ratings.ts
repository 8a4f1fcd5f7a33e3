// Ratings that drawings show as they were written: voltages and interrupting currents.
import { readNumber } from '../../base/typed-number';

const VOLTS = { unit: 'V', above: 0, commas: 'thousands' } as const;
const WITH_UNIT = /(?:[1-9]\d{0,2}(?:\s\d{3})+|[\d.,]*\d)\s*[km]?V(?=[AD]C|[^a-z]|$)/i;
/** Further on, a number without a unit is that of a sheet or a phase. */
const FIRST = /(?<=^\s*(?:[AD]C\s*|[~=⎓]\s*)?)[\d.,]*\d(?=$|[\s,/])/i;

/** The volts in "24 VDC", "AC 230 V" or "3-phase, 480 V"; undefined when there are none. */
export function voltsIn(text: string): number | undefined {
  const [found] = WITH_UNIT.exec(text) ?? FIRST.exec(text) ?? [];
  return found ? readNumber(found.replace(/\s/g, ''), VOLTS).value || undefined : undefined;
}

/** The amperes in "20 A", "20/3" or "FRS-R-20": what has the unit, else the largest that is no voltage. */
export function fuseAmps(text: string | number): number {
  const typed = String(text);
  const found = typed.match(/[\d.,]*\d(?=\s*A\b)/i) ?? typed.match(/[\d.,]*\d(?![\d.,]|\s*V)/gi) ?? [];
  return Math.max(0, ...found.map(one => readNumber(one, { commas: 'thousands' }).value || 0));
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
