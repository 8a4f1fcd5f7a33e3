// What a run says about one ladder sheet, for its drawing. Without a run it answers nothing.
import { rect } from '../../../base/svg';
import { isNumeric } from '../../plcst';
import { isField, presetOf, typeOf } from '../ladder/instructions';
import { cellKey } from '../project';
import type { PlcSimSession } from '../session';
import { getNum, inputOf } from '../tags/access';
import type { PlcSimState, StateRecord } from '../tags/state';
import type { LadderDevice, LadderSheet, Operand } from '../types';
import { BOLD, centredText } from './lettering';

/**
 * Turns a simulator session into a few questions that drawing code can ask about a sheet, and into
 * the short texts beside its devices. `simView` captures the session's state and last result, and
 * the text functions take the view it returns. They use `st` as the sign of a run: while it is
 * null, operands appear by name, timers and counters show their preset, and no badge is drawn.
 */
export interface SimView {
  /** Null unless a scan has run. */
  st: PlcSimState | null;
  /** Whether the node carried power. */
  on(r: number, b: number): boolean;
  /** Whether an input conducted, or an output was energised. */
  truth(r: number, c: number): boolean;
}

export const STOPPED: SimView = { st: null, on: () => false, truth: () => false };

export function simView(sheet: LadderSheet, sim: PlcSimSession | null): SimView {
  if (!sim?.res) return STOPPED;
  const { st, res, blind } = sim;
  const power = blind ? undefined : res.power.get(sheet.id);
  // In a blind session only outputs may report their truth, and no node reports power. The cell is
  // read without a check for its existence, so `truth` has to test the stored result first and
  // call this second.
  const seen = (r: number, c: number) => !blind || typeOf(sheet.cells[cellKey(r, c)].type).kind === 'out';
  return {
    st,
    on: (r, b) => !!power?.has(cellKey(r, b)),
    truth: (r, c) => !!res.truth.get(`${sheet.id}:${r}:${c}`) && seen(r, c),
  };
}

/**
 * Whatever is not a timer box is looked up among the counters.
 */
export const recordOf = ({ st }: SimView, { tag, type }: LadderDevice): StateRecord | undefined =>
  (typeOf(type).box === 'timer' ? st?.timers : st?.counters)?.get(tag);

/** Null for a number, and while nothing runs. */
export function liveValue({ st }: SimView, operand: Operand | undefined, decimals: number): string | null {
  if (!st || typeof operand !== 'string' || !operand || isNumeric(operand)) return null;
  const value = getNum(st, operand);
  return Number.isInteger(value) ? String(value) : value.toFixed(decimals);
}

/** An instruction's operands in one short line. */
export function detailText(e: LadderDevice, view: SimView): string {
  const { box, op } = typeOf(e.type);
  // A tag with a live value reads like "Level=2.5". Numbers, empty operands and a stopped
  // simulator leave the operand as written, and a missing one becomes an empty text.
  const [a, b, low, high, dest] = [e.a, e.b, e.low, e.high, e.dest].map(operand => {
    const value = liveValue(view, operand, 1);
    return value === null ? String(operand ?? '') : `${operand}=${value}`;
  });
  if (box === 'timer' || box === 'counter') {
    // No record exists until the state holds one for this tag, so the preset stands in. With one,
    // a timer at 1499.6 of 3000 reads "1500/3000ms".
    const record = recordOf(view, e);
    const text = record ? `${Math.round(record.acc)}/${record.pre}` : `PRE ${presetOf(e)}`;
    return box === 'timer' ? `${text}ms` : text;
  }
  if (box === 'cmp') return `${a} ${op} ${b}`;
  if (box === 'lim') return `${low}≤${a}≤${high}`;
  // Operators of more than one character get spaces, so that they don't run into the operand
  // names.
  if (box === 'math') return `${a}${op!.length > 1 ? ` ${op} ` : op}${b}→${dest}`;
  if (box === 'mov') return `${a}→${dest}`;
  return box === 'clr' ? `0→${dest}` : '';
}

const STATE_WORDS: Record<string, string> = {
  pbno: 'PRESSED',
  pbnc: 'PRESSED',
  estop: 'PRESSED',
  ss: 'ON',
  lsno: 'ACTUATED',
  lsnc: 'ACTUATED',
  ol: 'TRIPPED',
  fuse: 'BLOWN',
};

/** The amber label of a field device that has been operated. */
export function stateBadge({ type, tag }: LadderDevice, x: number, y: number, { st }: SimView): string {
  if (!st || !isField(type)) return '';
  const badge = (word: string, w: number) =>
    rect([x - w / 2, y - 8, w, 11, 2], { fill: '#f59e0b' }) + centredText(x, y, word, 7.5, '#111', BOLD);
  // The input is an index into L, C, R. A missing input counts as 1, the centre, and an index
  // outside 0 to 2 shows C as well.
  if (type === 'ss3') return badge(`AT ${'LCR'[Number(st.inputs.get(tag) ?? 1)] ?? 'C'}`, 36);
  return inputOf(st, tag) ? badge(STATE_WORDS[type], 50) : '';
}
