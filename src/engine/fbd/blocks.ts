// The block types of a diagram, and new sheets and blocks.
import { clamp } from '../../base/numbers';
import { type NumberKind, readNumber } from '../../base/typed-number';
import { blankSheet, newId } from '../controls/blank';
import type { FbdBlock, FbdSheet } from '../controls/types';
import { numberOf } from '../plcst';

/** A bit, a number, or anything. */
export type PinKind = 'b' | 'n' | 'a';

/**
 * `ins` pairs with `inKinds` and `outs` with `outKinds` by position, so a pin is known by its
 * index and its name may be empty.
 */
export interface FbdBlockType {
  name: string;
  group: 'io' | 'logic' | 'timer' | 'compare' | 'math';
  ins: string[];
  inKinds: PinKind[];
  outs: string[];
  outKinds: PinKind[];
  help: string;
  /** Has 2 to 8 inputs, all like the first. */
  multi?: boolean;
  /**
   * Starting values of inputs, keyed by pin index.
   */
  def?: Record<number, number>;
  width?: number;
}

/** Pins are written "NAME:kind"; the name may be empty. */
function row(
  name: string,
  group: FbdBlockType['group'],
  ins: string,
  outs: string,
  help: string,
  more?: Partial<FbdBlockType>,
): FbdBlockType {
  // An empty text must give no pins, but splitting it would give one nameless pin, hence the test.
  // ":n :n" gives the names "" and "" with the kinds n and n.
  const part = (pins: string, at: number) => (pins ? pins.split(' ').map(pin => pin.split(':')[at]) : []);
  return {
    name,
    group,
    ins: part(ins, 0),
    inKinds: part(ins, 1) as PinKind[],
    outs: part(outs, 0),
    outKinds: part(outs, 1) as PinKind[],
    help,
    ...more,
  };
}

const multi = { multi: true };
/**
 * Key 1 is the index of PT, so a new timer starts with 1000 ms.
 */
const timer = (name: string, help: string) =>
  row(name, 'timer', 'IN:b PT:n', 'Q:b ET:n', help, { def: { 1: 1000 } });
/**
 * `ins` must name exactly two pins, because the default of 10 is keyed to index 2, where PV then
 * stands.
 */
const counter = (name: string, ins: string, help: string) =>
  row(name, 'timer', `${ins} PV:n`, 'Q:b CV:n', help, { def: { 2: 10 } });
const compare = (name: string, help: string) => row(name, 'compare', ':n :n', ':b', help);

// biome-ignore format: one block to a line
export const BLOCKS: Readonly<Record<string, FbdBlockType>> = Object.assign(Object.create(null), {
  in: row('Tag in', 'io', '', ':a', 'Brings a tag into the diagram.', { width: 120 }),
  const: row('Constant', 'io', '', ':a', 'A fixed number, or TRUE / FALSE.', { width: 80 }),
  out: row('Tag out', 'io', ':a', '', 'Writes the signal to a tag.', { width: 120 }),
  and: row('AND', 'logic', ':b', ':b', 'On when every input is on.', multi),
  or: row('OR', 'logic', ':b', ':b', 'On when any input is on.', multi),
  xor: row('XOR', 'logic', ':b :b', ':b', 'On when exactly one input is on.'),
  not: row('NOT', 'logic', ':b', ':b', 'Turns on into off and off into on.'),
  sr: row('SR', 'logic', 'S:b R:b', 'Q:b', 'Latch: S switches Q on, R switches it off. S wins if both are on.'),
  rs: row('RS', 'logic', 'S:b R:b', 'Q:b', 'Latch: S switches Q on, R switches it off. R wins if both are on.'),
  rtrig: row('R_TRIG', 'logic', 'CLK:b', 'Q:b', 'On for one scan when the input turns on.'),
  ftrig: row('F_TRIG', 'logic', 'CLK:b', 'Q:b', 'On for one scan when the input turns off.'),
  ton: timer('TON', 'On-delay: Q comes on after IN has been on for PT milliseconds.'),
  tof: timer('TOF', 'Off-delay: Q stays on for PT milliseconds after IN goes off.'),
  tp: timer('TP', 'Pulse: Q is on for PT milliseconds each time IN turns on.'),
  ctu: counter('CTU', 'CU:b R:b', 'Counts up each time CU turns on. Q is on at PV. R sets it back to 0.'),
  ctd: counter('CTD', 'CD:b LD:b', 'Counts down each time CD turns on. LD loads PV. Q is on at 0.'),
  gt: compare('>', 'On when the top input is greater than the bottom one.'),
  ge: compare('>=', 'On when the top input is greater than or equal to the bottom one.'),
  lt: compare('<', 'On when the top input is less than the bottom one.'),
  le: compare('<=', 'On when the top input is less than or equal to the bottom one.'),
  eq: compare('=', 'On when both inputs are equal.'),
  ne: compare('<>', 'On when the inputs differ.'),
  add: row('ADD', 'math', ':n', ':n', 'Adds the inputs.', multi),
  sub: row('SUB', 'math', ':n :n', ':n', 'Top input minus the bottom one.'),
  mul: row('MUL', 'math', ':n', ':n', 'Multiplies the inputs.', multi),
  div: row('DIV', 'math', ':n :n', ':n', 'Top input divided by the bottom one (0 if that is 0).'),
  sel: row('SEL', 'math', 'G:b IN0:n IN1:n', ':n', 'Passes IN0 while G is off and IN1 while G is on.'),
  limit: row('LIMIT', 'math', 'MN:n IN:n MX:n', ':n', 'Keeps IN between MN and MX.', { def: { 0: 0, 2: 100 } }),
  min: row('MIN', 'math', ':n', ':n', 'The smallest input.', multi),
  max: row('MAX', 'math', ':n', ':n', 'The largest input.', multi),
});

/**
 * Stands in for a type that is not in the table. It has no pins, so a sheet holding such a block
 * can still be walked without special cases.
 */
const UNKNOWN = row('?', 'logic', '', '', '');

/**
 * `BLOCKS` has no prototype, so a type named "constructor" also misses and falls back to
 * `UNKNOWN`.
 */
export const blockType = (block: { type: string }): FbdBlockType => BLOCKS[block.type] ?? UNKNOWN;
export const namesTag = (block: { type: string }): boolean => block.type === 'in' || block.type === 'out';

/**
 * A multi type lists a single pin in the table, and the block's own `n` decides how many there
 * are: a missing count gives 2, and 12 is held to 8. These pins are all nameless.
 */
export const insOf = (block: FbdBlock): string[] =>
  blockType(block).multi ? Array(clamp(block.n ?? 2, 2, 8)).fill('') : blockType(block).ins;

/**
 * Past the end of the list the last kind counts, which is how the fifth input of an AND is still a
 * bit. A type without pins gives "a".
 */
const kindAt = (kinds: PinKind[], pin: number) => kinds[pin] ?? kinds.at(-1) ?? 'a';
export const kindIn = (block: FbdBlock, i: number): PinKind => kindAt(blockType(block).inKinds, i);
export const kindOut = (block: FbdBlock, o: number): PinKind => kindAt(blockType(block).outKinds, o);

/** What a number pin takes that nothing is wired to. */
export const pinNumber = (block: FbdBlock, i: number): NumberKind =>
  insOf(block)[i] === 'PT' ? { unit: 'ms', least: 0, commas: 'thousands' } : {};

/**
 * Ignores case and surrounding spaces, so " true " is a bit and is kept as TRUE.
 */
const BIT = /^\s*(TRUE|FALSE)\s*$/i;

/** Why a text cannot be the value of a constant. */
export const constProblem = (text: string): string | undefined =>
  BIT.test(text) ? undefined : readNumber(text, {}).problem;

/** The value of a constant as it is kept. */
export const constText = (text: string): string =>
  BIT.test(text) ? text.trim().toUpperCase() : String(readNumber(text, {}).value || 0);

/**
 * FALSE makes the bracket false, and any text other than the two bit words goes to `numberOf`. A
 * missing value is treated as empty text.
 */
export function constVal(block: FbdBlock): number | boolean {
  const text = (block.value ?? '').trim().toUpperCase();
  return text === 'TRUE' || (text !== 'FALSE' && numberOf(text));
}

/**
 * Steps of 10, with halves rounded upward: 14 gives 10, 15 gives 20, and -15 gives -10.
 */
export const onGrid = (length: number): number => Math.round(length / 10) * 10;

/**
 * The blank sheet is spread first so that the diagram's own kind and empty lists win over anything
 * it brings.
 */
export const newFbdSheet = (n = 1): FbdSheet => ({
  ...blankSheet(`FBD ${n}`),
  kind: 'fbd',
  blocks: [],
  wires: [],
});

export function newBlock(type: string, x: number, y: number): FbdBlock {
  const block: FbdBlock = { id: newId('fb'), type, x: onGrid(x), y: onGrid(y) };
  const { multi, def } = blockType(block);
  if (namesTag(block)) block.tag = '';
  if (type === 'const') block.value = '1';
  if (multi) block.n = 2;
  // Copied, because the type's object is shared by all blocks of that type, and editing one
  // block's defaults would otherwise change the table.
  if (def) block.def = { ...def };
  return block;
}

/**
 * Should two blocks share an id, the later one is found. The map is a snapshot, so blocks added to
 * the sheet afterwards are missing from it.
 */
export const blocksById = (sheet: FbdSheet): Map<string, FbdBlock> =>
  new Map(sheet.blocks.map(block => [block.id, block]));

/** Finds the wire at an input pin; of two, the later counts. */
export function feedsOf(sheet: FbdSheet) {
  // Indexed once so that each lookup avoids a search through the wires. The returned function
  // keeps this index, so call `feedsOf` again after wires are added or removed.
  const wires = new Map(sheet.wires.map(wire => [`${wire.b}:${wire.i}`, wire]));
  // Undefined means that nothing is wired to the pin.
  return (block: FbdBlock, i: number) => wires.get(`${block.id}:${i}`);
}
