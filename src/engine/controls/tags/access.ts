// Reading and writing a value through its reference. What names nothing reads as off, 0 or "" and is not written.
import { clamp } from '../../../base/numbers';
import { clip, isNumeric, numberOf, type Value } from '../../plcst';
import { BOOL_MEMBERS, isBitNumber, isSystem, type TagRef } from './refs';
import { type BaseType, entryOf, type PlcSimState } from './state';

/**
 * A number stands for itself in getNum, and undefined is what a widget without a tag hands over.
 */
type Reference = string | number | undefined;

/**
 * A time set in the state takes the place of the computer's clock, which makes a run repeatable.
 */
const clock = (st: PlcSimState) => new Date(st.now ?? Date.now());

/**
 * Worked out at each read and never stored. The pulses follow simulated time: at 1400 ms S.P1S is
 * on, since 400 is below 500, and at 1600 ms it is off. CLK.DOW counts from 0 for Sunday.
 */
const SYSTEM = new Map(
  Object.entries<(st: PlcSimState) => number | boolean>({
    'S.FS': st => st.scans === 0,
    'S.ON': () => true,
    'S.OFF': () => false,
    'S.P1S': st => st.ms % 1000 < 500,
    'S.P100MS': st => st.ms % 200 < 100,
    'S.SCAN': st => st.scans,
    'S.MS': st => Math.round(st.ms),
    'S.FAULT': st => !!st.fault,
    'CLK.YEAR': st => clock(st).getFullYear(),
    'CLK.MONTH': st => clock(st).getMonth() + 1,
    'CLK.DAY': st => clock(st).getDate(),
    'CLK.HOUR': st => clock(st).getHours(),
    'CLK.MIN': st => clock(st).getMinutes(),
    'CLK.SEC': st => clock(st).getSeconds(),
    'CLK.DOW': st => clock(st).getDay(),
  }),
);

/**
 * The member may be in any case, but the name must match the capitals of the table. Both false and
 * 0 are proper results, so callers compare with undefined.
 */
export const sysVal = (st: PlcSimState, name: string, member: string | null): number | boolean | undefined =>
  member && isSystem(name) ? SYSTEM.get(`${name}.${member.toUpperCase()}`)?.(st) : undefined;

/**
 * A force wins even when it is off, because only a missing entry lets the input through.
 */
export const inputOf = (st: PlcSimState, name: string): boolean =>
  !!(st.forces.get(name) ?? st.inputs.get(name));

const isInput = (st: PlcSimState, name: string) => st.inputs.has(name) || st.forces.has(name);
/**
 * An index may itself be a reference. It is cut to a whole number within 0 to 9999, so 2.9 gives 2
 * and -3 gives 0; the upper limit also bounds how far setNum can lengthen an array.
 */
const indexOf = (st: PlcSimState, text: string) => clamp(Math.trunc(getNum(st, text)), 0, 9999);
/**
 * The declared type of a structure member; undefined sends the callers on to bits, timers and
 * counters.
 */
const memberType = (st: PlcSimState, { b, m }: TagRef) =>
  m === null ? undefined : st.udtT.get(b)?.get(m.toUpperCase());
/**
 * Returns the live record, so setInRecord changes the timer or counter itself. A timer comes
 * before a counter of the same name.
 */
const recordOf = (st: PlcSimState, name: string) =>
  (st.timers.get(name) ?? st.counters.get(name)) as Record<string, Value> | undefined;

// Shifts work on the signed 32-bit view of a number, and take the bit number modulo 32.
const bitOf = (value: number, bit: string) => (value >> Number(bit)) & 1;
/**
 * With bit 1 set, 8 becomes 10; with bit 3 cleared, 10 becomes 2. Setting bit 31 makes the number
 * negative.
 */
const withBit = (value: number, bit: string, on: number) =>
  on ? value | (1 << Number(bit)) : value & ~(1 << Number(bit));

/** The value of a reference that has an index or a member. */
function partOf(st: PlcSimState, ref: TagRef): Value | undefined {
  const { b, idx, m } = ref;
  const system = sysVal(st, b, m);
  if (system !== undefined) return system;
  if (idx !== null) {
    const element = st.arrays.get(b)?.[indexOf(st, idx)] ?? 0;
    return isBitNumber(m) ? bitOf(element, m) : element;
  }
  // A declared member ends the search even if it was never written, so a member is not mistaken
  // for a bit or a timer value.
  if (memberType(st, ref)) return st.udt.get(b)?.get(m!.toUpperCase());
  if (isBitNumber(m)) return bitOf(st.nums.get(b) ?? 0, m);
  // Timer and counter fields are in small letters, structure members in capitals. The own-key test
  // keeps inherited names such as constructor from being read as values.
  const [record, key] = [recordOf(st, b), String(m).toLowerCase()];
  return record && Object.hasOwn(record, key) ? record[key] : undefined;
}

const isPlain = (ref: TagRef) => ref.idx === null && ref.m === null;

export function getBit(st: PlcSimState, text: Reference): boolean {
  const ref = st.names.refOf(text);
  if (!ref) return false;
  if (!isPlain(ref)) return !!partOf(st, ref);
  // A stored bit wins, even when off; then comes an input or force, and last a number, which is on
  // unless it is 0.
  return st.bits.get(ref.b) ?? (isInput(st, ref.b) ? inputOf(st, ref.b) : !!st.nums.get(ref.b));
}

export function getNum(st: PlcSimState, text: Reference): number {
  if (typeof text !== 'string') return text ?? 0;
  // A relay may be called 101; among operands that is a number.
  if (isNumeric(text)) return Number(text);
  const ref = st.names.refOf(text);
  if (!ref) return 0;
  if (!isPlain(ref)) return numberOf(partOf(st, ref));
  // A text comes before a number, and getBit is asked only when neither is stored.
  return numberOf(st.strs.get(ref.b) ?? st.nums.get(ref.b) ?? getBit(st, text));
}

export function getStr(st: PlcSimState, text: Reference): string {
  const ref = st.names.refOf(text);
  if (!ref) return '';
  // A plain name that holds only a number gives '', while a number in a structure member is
  // written out as text.
  return String((ref.m === null ? st.strs.get(ref.b) : st.udt.get(ref.b)?.get(ref.m.toUpperCase())) ?? '');
}

/**
 * Adding 0 turns the -0 that truncating -0.5 gives into 0.
 */
function converted(value: number, type: BaseType): Value {
  if (type === 'BOOL') return value !== 0;
  if (type === 'STRING') return String(value);
  return type === 'REAL' ? value : Math.trunc(value) + 0;
}

/**
 * Converts nothing, so the caller must bring a value of the declared type.
 */
const setMember = (st: PlcSimState, { b, m }: TagRef, value: Value) =>
  entryOf(st.udt, b, () => new Map()).set(m!.toUpperCase(), value);

function setInRecord(st: PlcSimState, { b, m }: TagRef, value: number | boolean): void {
  const record = recordOf(st, b);
  if (record) record[m!.toLowerCase()] = value;
}

export function setNum(st: PlcSimState, text: Reference, given: number): void {
  const ref = st.names.refOf(text);
  if (!ref || isSystem(ref.b)) return;
  const { b, idx, m } = ref;
  // NaN and the infinities are stored as 0.
  const value = Number.isFinite(given) ? given + 0 : 0;
  const type = memberType(st, ref);
  if (idx !== null) {
    const [array, at] = [entryOf(st.arrays, b, () => []), indexOf(st, idx)];
    // Fills the gap with zeros: writing element 3 of an empty array makes it four long.
    while (array.length <= at) array.push(0);
    array[at] = isBitNumber(m) ? withBit(array[at], m, value) : value;
  } else if (m === null) st.nums.set(b, st.whole.has(b) ? Math.trunc(value) + 0 : value);
  else if (type) setMember(st, ref, converted(value, type));
  else if (isBitNumber(m)) st.nums.set(b, withBit(st.nums.get(b) ?? 0, m, value));
  else setInRecord(st, ref, value);
}

/**
 * A plain name is stored as a bit. Elements, numbered bits and declared members go through setNum
 * as 1 or 0, and the flags of timers and counters stay booleans.
 */
export function setBit(st: PlcSimState, text: Reference, on: boolean): void {
  const ref = st.names.refOf(text);
  if (!ref) return;
  if (isPlain(ref)) st.bits.set(ref.b, on);
  else if (ref.idx !== null || isBitNumber(ref.m) || memberType(st, ref)) setNum(st, text, Number(on));
  else setInRecord(st, ref, on);
}

/** Makes a plain name a text tag. */
export function setStr(st: PlcSimState, text: Reference, value: Value | null | undefined): void {
  const ref = st.names.refOf(text);
  if (!ref || ref.idx !== null || isSystem(ref.b)) return;
  const cut = clip(String(value ?? ''));
  if (ref.m === null) {
    st.strs.set(ref.b, cut);
    // The old number and bit go, so that the name has one kind; getBit would otherwise still find
    // them.
    st.nums.delete(ref.b);
    st.bits.delete(ref.b);
  } else if (memberType(st, ref) === 'STRING') setMember(st, ref, cut);
}

export function isStrRef(st: PlcSimState, text: Reference): boolean {
  const ref = st.names.refOf(text);
  if (!ref || ref.idx !== null) return false;
  return ref.m === null ? st.strs.has(ref.b) : memberType(st, ref) === 'STRING';
}

export function isBitRef(st: PlcSimState, text: Reference): boolean {
  const ref = st.names.refOf(text);
  if (!ref) return false;
  const { b, idx, m } = ref;
  if (isSystem(b)) return typeof sysVal(st, b, m) === 'boolean';
  const type = memberType(st, ref);
  if (type) return type === 'BOOL';
  if (m !== null) return BOOL_MEMBERS.has(m.toLowerCase()) || isBitNumber(m);
  // An array element is not a bit, but a numbered bit of one was accepted above. A stored number
  // outweighs a declaration.
  if (idx !== null || st.nums.has(b)) return false;
  return st.bits.has(b) || isInput(st, b) || !!st.decl?.has(b);
}

/** A plain name that holds a number. */
export function isNumberRef(st: PlcSimState, text: Reference): boolean {
  const ref = st.names.refOf(text);
  return !!ref && isPlain(ref) && st.nums.has(ref.b);
}

/** What an operator's click does. A declared bit that no program has written changes only as an input. */
export function writeBool(st: PlcSimState, text: string, on: boolean): void {
  const ref = st.names.refOf(text);
  if (!ref) return;
  // Setting the input alone would not show where a bit is stored, because getBit reads the bit
  // first; hence the second write below.
  if (isPlain(ref)) st.inputs.set(ref.b, on);
  if (!isPlain(ref) || st.bits.has(ref.b) || !st.decl?.has(ref.b)) setBit(st, text, on);
}
