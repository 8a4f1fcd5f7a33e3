// What each instruction means: whether an input passes power, and what an output does with its rung's condition.
import { clamp, roundTo } from '../../../base/numbers';
import { evalExpr, numberOf, parseExpr, remembering } from '../../plcst';
import { callFB, envOf } from '../data/environment';
import { getBit, getNum, inputOf, setBit, setNum } from '../tags/access';
import { entryOf, type PlcSimState, remember } from '../tags/state';
import type { LadderDevice } from '../types';
import { ARRAYS } from './arrays';
import { typeOf } from './instructions';
import { type Action, TIMING } from './timers';

export const exprOf = remembering(parseExpr, 500);

function selectorPosition(st: PlcSimState, tag: string): number {
  const position = st.forces.get(tag) ?? st.inputs.get(tag) ?? 1;
  return typeof position === 'number' ? position : position ? 2 : 1;
}

/** `edge` is what the scan found for a P or N contact. */
export function conducts(e: LadderDevice, st: PlcSimState, leftOn = true, edge = false): boolean {
  switch (e.type) {
    case 'no':
      return getBit(st, e.tag);
    case 'nc':
      return !getBit(st, e.tag);
    case 'pedge':
    case 'nedge':
      return edge;
    case 'lbl':
      return true;
    case 'tono':
      return !!st.timers.get(st.names.baseOf(e.tag))?.dn;
    case 'tonc':
      return !st.timers.get(st.names.baseOf(e.tag))?.dn;
    case 'pbno':
    case 'lsno':
    case 'ss':
      return inputOf(st, e.tag);
    // Their input means pressed, actuated, tripped or blown.
    case 'pbnc':
    case 'lsnc':
    case 'ol':
    case 'fuse':
    case 'estop':
      return !inputOf(st, e.tag);
    case 'ss3':
      return selectorPosition(st, e.tag) === 'LCR'.indexOf(e.pos || 'C');
    case 'ons':
      return leftOn && !st.ons.get(e.tag);
    case 'equ':
      return getNum(st, e.a) === getNum(st, e.b);
    case 'neq':
      return getNum(st, e.a) !== getNum(st, e.b);
    case 'les':
      return getNum(st, e.a) < getNum(st, e.b);
    case 'grt':
      return getNum(st, e.a) > getNum(st, e.b);
    case 'leq':
      return getNum(st, e.a) <= getNum(st, e.b);
    case 'geq':
      return getNum(st, e.a) >= getNum(st, e.b);
    case 'lim': {
      const [low, x, high] = [getNum(st, e.low), getNum(st, e.a), getNum(st, e.high)];
      return low <= high ? low <= x && x <= high : x >= low || x <= high;
    }
    default:
      return false;
  }
}

const whileOn =
  (act: (e: LadderDevice, st: PlcSimState, dt: number) => void): Action =>
  (e, on, st, dt) => {
    if (on) act(e, st, dt);
  };

const computes = (result: (a: number, b: number) => number) =>
  whileOn((e, st) => setNum(st, e.dest, result(getNum(st, e.a), getNum(st, e.b))));

const pid: Action = (e, on, st, dt) => {
  const loop = entryOf(st.timers, e.tag, () => ({ pre: 0, acc: 0, i: 0, cv: 0 }));
  loop.en = on;
  if (!on) return;
  const [error, seconds] = [getNum(st, e.sp) - getNum(st, e.pv), dt / 1000];
  const slope = (error - (loop.last ?? error)) / (seconds || 1);
  loop.i = clamp((loop.i ?? 0) + error * seconds, -1e6, 1e6);
  loop.last = error;
  loop.cv = clamp(numberOf(e.kp) * error + numberOf(e.ki) * loop.i + numberOf(e.kd) * slope, 0, 100);
  setNum(st, e.dest, roundTo(loop.cv, 3));
};

const ACTIONS: Record<string, Action> = {
  ...TIMING,
  ...ARRAYS,
  pid,
  otl: whileOn((e, st) => setBit(st, e.tag, true)),
  otu: whileOn((e, st) => setBit(st, e.tag, false)),
  tgl({ tag }, on, st, _dt, place = tag) {
    if (!remember(st, `__tg_${place}`, on) && on) setBit(st, tag, !getBit(st, tag));
  },
  srcoil({ tag, reset }, on, st) {
    const pressed = getBit(st, reset);
    const before = remember(st, `__sr_${tag}`, pressed);
    if (!on || (pressed && !before)) setBit(st, tag, on);
  },
  add: computes((a, b) => a + b),
  sub: computes((a, b) => a - b),
  mul: computes((a, b) => a * b),
  div: computes((a, b) => b && (Number.isInteger(a) && Number.isInteger(b) ? Math.trunc(a / b) : a / b)),
  mod: computes((a, b) => b && a % b),
  band: computes((a, b) => a & b),
  bor: computes((a, b) => a | b),
  bxor: computes((a, b) => a ^ b),
  bnot: computes(a => ~a),
  mov: computes(a => a),
  clr: computes(() => 0),
  neg: computes(a => -a),
  abs: computes(a => Math.abs(a)),
  sqr: computes(a => Math.sqrt(Math.max(0, a))),
  cpt: whileOn((e, st, dt) => {
    const formula = exprOf(e.expr ?? '');
    if (formula.ok) setNum(st, e.dest, evalExpr(formula.ast, envOf(st, dt)));
  }),
  scp: whileOn((e, st) => {
    const [inMin, inMax, outMin, outMax] = [e.inMin, e.inMax, e.outMin, e.outMax].map(numberOf);
    const scaled = outMin + ((getNum(st, e.a) - inMin) * (outMax - outMin)) / (inMax - inMin);
    setNum(st, e.dest, inMax === inMin ? outMin : roundTo(scaled, 3));
  }),
  fbc: whileOn(({ tag }, st, dt) => {
    try {
      if (tag && callFB(st, dt, st.names.baseOf(tag), []) === undefined)
        st.fault = `${tag} is not a function block variable. Declare it in Data Types & Variables.`;
    } catch (error) {
      st.fault = (error as Error).message;
    }
  }),
};

/** The scan itself acts on these. */
const PROGRAM_CONTROL = new Set(['jsr', 'jmp', 'mcr']);

export function execute(e: LadderDevice, on: boolean, st: PlcSimState, dtMs: number, place?: string): void {
  if (typeOf(e.type).kind !== 'out' || PROGRAM_CONTROL.has(e.type)) return;
  const action = ACTIONS[e.type];
  if (action) action(e, on, st, dtMs, place);
  else setBit(st, e.tag, on);
}
