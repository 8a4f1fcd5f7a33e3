// What the tag window shows of each kind of tag, and the edits made there.
import { html, nothing } from 'lit-html';
import type { NumberKind } from '../../../base/typed-number';
import {
  dataOf,
  getBit,
  getNum,
  getStr,
  inputOf,
  type Member,
  membersOf,
  type PlcSimState,
  type StateRecord,
  setNum,
} from '../../../engine/controls';
import { numberField } from '../../../ui/number-field';
import { ui } from '../core';
import { upTo } from './trend';

/**
 * A longer array shows this many elements and then an ellipsis, which keeps its row short.
 */
const MOST_ELEMENTS = 24;

/** Changes the run's state and shows it. */
export function operate(change: () => unknown): void {
  // The change has to come first, since the redraw shows the state as it stands at that moment.
  change();
  ui.redraw();
}

const lamp = (text: string, on: unknown) => html`<span class=${on ? 'bit on' : 'bit'}>${text}</span>`;

/**
 * The data-number mark is what renderTags looks for: while a field inside it has the focus during
 * a run, the tag window is not drawn again.
 */
const liveNumber = (label: string, value: number, set: (value: number) => void, kind: NumberKind = {}) =>
  html`<span data-number>${numberField({ label }, value, kind, set)}</span>`;

const statusBits = (record: StateRecord, ...bits: (keyof StateRecord)[]) =>
  bits.map(bit => lamp(bit.toUpperCase(), record[bit]));

/**
 * The button shows what inputOf reports, but a click flips the entry stored in st.inputs, so the
 * two are read separately.
 */
export function inputValue(st: PlcSimState, name: string) {
  const [on, forced] = [inputOf(st, name), st.forces.get(name)];
  const flip = () => st.inputs.set(name, !st.inputs.get(name));
  // Goes round in three steps: no entry becomes true, true becomes false, and false is deleted. An
  // entry of false is a force as well, so "not forced" has to be tested as undefined.
  const force = () => (forced === false ? st.forces.delete(name) : st.forces.set(name, forced === undefined));
  return html`
    <button class=${on ? 'bit on' : 'bit'} @click=${() => operate(flip)}>${on ? 'ON' : 'OFF'}</button>
    <button class=${forced === undefined ? 'bit' : 'bit forced'} title="Force: off → forced ON → forced OFF"
      @click=${() => operate(force)}>${forced === undefined ? 'Force' : forced ? 'F·ON' : 'F·OFF'}</button>`;
}

export function bitValue(st: PlcSimState, name: string, kind: string) {
  // For the kind ons an entry in st.ons wins even when it is false; getBit answers where there is
  // no entry.
  const on = (kind === 'ons' ? st.ons.get(name) : undefined) ?? getBit(st, name);
  return lamp(on ? '1' : '0', on);
}

export function timerValue(st: PlcSimState, name: string) {
  const timer = st.timers.get(name);
  if (!timer) return 'idle';
  return html`<span>ACC <b>${Math.round(timer.acc)}</b> / ${timer.pre} ms</span>${statusBits(timer, 'en', 'tt', 'dn')}`;
}

export function counterValue(st: PlcSimState, name: string) {
  const counter = st.counters.get(name);
  if (!counter) return '0';
  // Typing a count settles dn at once as well: with a preset of 5, typing 5 sets it and typing 4
  // clears it.
  const set = (value: number) => {
    counter.acc = value;
    counter.dn = counter.acc >= counter.pre;
  };
  return html`ACC ${liveNumber(name, counter.acc, set, { whole: true })} <span>/ ${counter.pre}</span>${statusBits(counter, 'cu', 'cd', 'dn')}`;
}

export function controlValue(st: PlcSimState, name: string) {
  // Control records are kept in st.counters, the same map that counterValue reads; a missing pos
  // shows as 0.
  const control = st.counters.get(name);
  if (!control) return 'idle';
  return html`<span>POS <b>${control.pos ?? 0}</b> / ${control.pre}</span>${statusBits(control, 'en', 'dn', 'em', 'ul')}`;
}

/**
 * The rounding is for display: 2.71828 shows as 2.718, while the state keeps its digits until a
 * value is set.
 */
export const numberValue = (st: PlcSimState, name: string) =>
  liveNumber(name, upTo(3, getNum(st, name)), value => setNum(st, name, value));

export function arrayValue(st: PlcSimState, name: string) {
  const values = st.arrays.get(name) ?? [];
  if (!values.length) return 'empty';
  const element = (value: number, i: number) =>
    html`<span class="bit" title="${name}[${i}]">${upTo(2, value)}</span>`;
  return html`${values.slice(0, MOST_ELEMENTS).map(element)}${values.length > MOST_ELEMENTS ? '…' : nothing}`;
}

export const textValue = (st: PlcSimState, name: string) => `'${getStr(st, name)}'`;

/** Without a run, the members have their starting values. */
export function structValue(st: PlcSimState | undefined, name: string) {
  // The members that the project's data declares come first. Failing those, the names and types
  // held by the run serve, with 0 to start from; with neither, the list is empty.
  const members =
    membersOf(ui.cached(dataOf), name) ??
    [...(st?.udtT.get(name) ?? [])].map(([n, t]): Member => ({ n, t, init: 0 }));
  return members.map(({ n, t, init }) => {
    // A stored 0, false or empty text is a value of its own and must not give way to the starting
    // value, hence ?? and not ||.
    const value = st?.udt.get(name)?.get(n) ?? init;
    const text = t === 'BOOL' ? (value ? 'ON' : 'off') : t === 'STRING' ? `'${value}'` : upTo(3, value);
    return html`<span class="member"><span class="dim">.${n}</span><span>${text}</span></span>`;
  });
}
