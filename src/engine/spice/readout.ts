// A result in words and as a table for a spreadsheet.
import { csvCell } from '../../base/csv';
import { roundTo } from '../../base/numbers';
import type { AcResult, CircuitSimResult, DeviceReport, TranResult } from './types';
import { fmtEng } from './values';

/** What leaks through gmin reads as nothing. */
export const reading = (value: number, unit: string, digits = 3): string =>
  fmtEng(Math.abs(value) < 1e-12 ? 0 : value, digits) + unit;

/** Without the nodes of pins that are on no net, such as R1.2. */
export const shownNodes = (result: CircuitSimResult): string[] =>
  [...result.v.keys()].filter(name => !/^[A-Z]+\d+\.\w+$/.test(name));

/** The stored probes that still exist; else a few nodes that are likely to move. */
export function probesOf(result: CircuitSimResult, stored: string[] | null): string[] {
  const shown = shownNodes(result);
  const kept = shown.filter(name => stored?.includes(name));
  const moving = shown.filter(name => !/^([+-]?\d+V\d*|VCC)$/i.test(name));
  return kept.length ? kept : (moving.length ? moving : shown).slice(0, 4);
}

export function stateOf({ lit, regulating, closed, state }: DeviceReport): string {
  if (lit !== undefined) return lit ? 'lit' : 'dark';
  if (regulating !== undefined) return regulating ? 'regulating' : 'input too low to regulate';
  if (closed !== undefined) return closed ? 'closed' : 'open';
  return state ?? '';
}

export function rangeOf(series: number[][]): [low: number, high: number] {
  let [low, high] = [Infinity, -Infinity];
  for (const values of series)
    for (const value of values) [low, high] = [Math.min(low, value), Math.max(high, value)];
  return low <= high ? [low, high] : [0, 0];
}

/** Levels are against 1 V, which is the input only when that drives with 1 V. */
export function zeroLevelOf({ source, drive }: AcResult): string {
  if (drive.every(({ size, unit }) => size === 1 && unit === 'V'))
    return `same as the input ${source.join(', ')}`;
  return `1 V; ${drive.map(({ size, unit }, k) => `the input ${source[k]} is ${reading(size, unit)}`).join(', ')}`;
}

const HALF_POWER = 3.0103;

/** A net that another source holds does not move with the input: there is no level to speak of. */
export const isHeld = (result: AcResult, node: string): boolean =>
  result.v.get(node)!.mag.every(size => size < 1e-12);

export function summaryOf(result: TranResult | AcResult, node: string): string {
  if (result.type === 'tran') {
    const volts = result.v.get(node)!;
    const [low, high, last] = [...rangeOf([volts]), volts.at(-1)!].map(v => reading(v, 'V'));
    return `${node}: ${low} to ${high}, ends at ${last}`;
  }
  if (isHeld(result, node)) return `${node}: held by another source`;
  const { db } = result.v.get(node)!;
  const first = `${node}: ${roundTo(db[0], 1).toFixed(1)} dB at ${reading(Number(result.f[0].toPrecision(2)), 'Hz')}`;
  const down = db.findIndex(level => level < db[0] - HALF_POWER);
  return down > 0 ? `${first}, 3 dB down by ${reading(result.f[down], 'Hz')}` : first;
}

/** Named columns of one length, beside a first one. */
function columns(title: string, first: number[], rest: [name: string, values: number[]][]): unknown[][] {
  const header = [title, ...rest.map(([name]) => csvCell(name))];
  return [header, ...first.map((x, k) => [x, ...rest.map(([, values]) => values[k])])];
}

function rowsOf(result: CircuitSimResult): unknown[][] {
  if (result.type === 'op')
    return [
      ['Net,Volts'],
      ...[...result.v].map(([name, volts]) => [csvCell(name), volts]),
      [],
      ['Part,Volts,Amps,Watts'],
      ...[...result.devices].map(([ref, { v, i, p }]) => [csvCell(ref), v, i, p]),
    ];
  type Column = [string, number[]];
  if (result.type === 'tran')
    return columns('Time (s)', result.t, [
      ...[...result.v].map(([name, volts]): Column => [`V(${name})`, volts]),
      ...[...result.i].map(([ref, amps]): Column => [`I(${ref})`, amps]),
    ]);
  const levels = [...result.v].flatMap(([name, { db, ph }]): Column[] => [
    [`${name} (dB)`, db],
    [`${name} (deg)`, ph],
  ]);
  return columns('Frequency (Hz)', result.f, levels);
}

export const elecSimCSV = (result: CircuitSimResult): string =>
  rowsOf(result)
    .map(row => `${row.join(',')}\r\n`)
    .join('');
