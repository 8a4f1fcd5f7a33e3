// Shift registers, queues, stacks, and the copying and filling of arrays.
import { clamp } from '../../../base/numbers';
import { getBit, getNum, setNum } from '../tags/access';
import { entryOf, type PlcSimState, type StateRecord } from '../tags/state';
import type { LadderDevice, Operand } from '../types';
import { presetOf } from './instructions';
import type { Action } from './timers';

/**
 * Runs the array instructions on shared simulator state: the data lives in `st.arrays`, the
 * position and flags in `st.counters` under the device's tag. Shifts, loads and unloads act once
 * when power arrives, so they must also be called without power to be ready again. Loads remember
 * power in `en` and unloads in `eu`, which lets a pair with the same tag share one position. Copy
 * and fill keep no record and act on every powered call.
 */
const lengthOf = (e: LadderDevice) => clamp(Math.trunc(presetOf(e)), 1, 1024);

/**
 * Returns the stored array itself, so writes to it change the state. It is only ever lengthened,
 * with zeros.
 */
function arrayOf(st: PlcSimState, name: Operand | undefined, least = 0): number[] {
  const array = entryOf(st.arrays, st.names.baseOf(name), () => []);
  while (array.length < least) array.push(0);
  return array;
}

function controlOf(e: LadderDevice, st: PlcSimState) {
  const control = entryOf(st.counters, e.tag, () => ({
    pre: 0,
    acc: 0,
    en: false,
    eu: false,
    dn: false,
    em: true,
    ul: false,
  }));
  // A program can write any number to POS.
  return Object.assign(control, { pre: lengthOf(e), pos: clamp(Math.trunc(control.pos ?? 0), 0, 1024) });
}

const showFill = (c: StateRecord & { pos: number }) =>
  Object.assign(c, { acc: c.pos, dn: c.pos >= c.pre, em: c.pos === 0 });

const shift =
  (left: boolean): Action =>
  (e, on, st) => {
    const c = controlOf(e, st);
    const array = arrayOf(st, e.dest, c.pre);
    if (on && !c.en) {
      // Only the first `pre` entries move. With [1, 0, 0, 1] and a source of 0, a left shift puts
      // 1 into `ul` and leaves [0, 1, 0, 0].
      const bits = array.slice(0, c.pre).map(entry => Number(!!entry));
      const source = Number(getBit(st, e.a));
      c.ul = !!(left ? bits.pop() : bits.shift());
      array.splice(0, c.pre, ...(left ? [source, ...bits] : [...bits, source]));
      c.dn = true;
    }
    Object.assign(c, { dn: on && c.dn, en: on, pos: c.pre, acc: c.pre });
  };

const load: Action = (e, on, st) => {
  const c = controlOf(e, st);
  const array = arrayOf(st, e.dest, c.pos);
  // A full array ignores the load. `en` is updated only afterwards, as the test needs its previous
  // value.
  if (on && !c.en && c.pos < c.pre) array[c.pos++] = getNum(st, e.a);
  c.en = on;
  showFill(c);
};

const unload =
  (oldest: boolean): Action =>
  (e, on, st) => {
    const c = controlOf(e, st);
    const array = arrayOf(st, e.a, c.pos);
    if (on && !c.eu && c.pos > 0) {
      // The value is read before anything moves. From [5, 7, 9] the oldest is 5, leaving [7, 9,
      // 0]; the newest is 9, leaving [5, 7, 0].
      setNum(st, e.dest, array[oldest ? 0 : c.pos - 1]);
      if (oldest) array.copyWithin(0, 1, c.pos);
      array[--c.pos] = 0;
    }
    c.eu = on;
    showFill(c);
  };

export const ARRAYS: Record<string, Action> = {
  bsl: shift(true),
  bsr: shift(false),
  ffl: load,
  lfl: load,
  ffu: unload(true),
  lfu: unload(false),
  cop(e, on, st) {
    if (!on) return;
    const [from, to, n] = [arrayOf(st, e.a), arrayOf(st, e.dest), lengthOf(e)];
    for (let i = 0; i < n; i++) to[i] = from[i] ?? 0;
  },
  fll(e, on, st) {
    if (on) arrayOf(st, e.dest, lengthOf(e)).fill(getNum(st, e.a), 0, lengthOf(e));
  },
};
