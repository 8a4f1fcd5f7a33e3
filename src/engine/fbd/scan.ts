// One evaluation of a diagram: every block once, each after those that feed it.
import { addTo } from '../../base/maps';
import {
  getBit,
  getNum,
  getStr,
  isBitRef,
  isNumberRef,
  isStrRef,
  setBit,
  setNum,
  setStr,
} from '../controls/tags/access';
import { entryOf, type FbdBlockState, type PlcSimState } from '../controls/tags/state';
import type { FbdBlock, FbdSheet } from '../controls/types';
import { numberOf, type Value } from '../plcst';
import { blocksById, constVal, feedsOf, insOf, kindIn } from './blocks';

/**
 * Blocks at the very same spot compare as equal and keep their order in the sheet, as the sort is
 * stable.
 */
const byPosition = (a: FbdBlock, b: FbdBlock) => a.x - b.x || a.y - b.y;

/** A topological order, leftmost first. What lies on or behind a loop follows by position. */
export function orderOf(sheet: FbdSheet): FbdBlock[] {
  const blocks = blocksById(sheet);
  // Counts wires, not feeding blocks. Two wires from one source count twice, and targets lists the
  // block twice to match, so the count still comes down to 0.
  const waiting = new Map<FbdBlock, number>();
  const targets = new Map<FbdBlock, FbdBlock[]>();
  for (const wire of sheet.wires) {
    const [from, to] = [blocks.get(wire.a), blocks.get(wire.b)];
    // A block wired to itself would wait for itself without end, so that wire is left out of the
    // ordering.
    if (!from || !to || from === to) continue;
    waiting.set(to, (waiting.get(to) ?? 0) + 1);
    addTo(targets, from, to);
  }
  const ready = sheet.blocks.filter(block => !waiting.has(block)).sort(byPosition);
  const order: FbdBlock[] = [];
  for (let block = ready.shift(); block; block = ready.shift()) {
    order.push(block);
    for (const target of targets.get(block) ?? []) {
      waiting.set(target, waiting.get(target)! - 1);
      // Inserted behind the last ready block that is not further right, which keeps the queue
      // sorted without sorting again. If there is none, the index is -1 + 1 = 0 and it goes to the
      // front.
      if (!waiting.get(target))
        ready.splice(ready.findLastIndex(other => byPosition(other, target) <= 0) + 1, 0, target);
    }
  }
  // Blocks already placed have a count of 0 or none, so the filter picks just those still waiting.
  return [...order, ...sheet.blocks.filter(block => waiting.get(block)).sort(byPosition)];
}

function readTag(st: PlcSimState, tag = ''): Value {
  if (!tag.trim()) return false;
  return isStrRef(st, tag) ? getStr(st, tag) : isBitRef(st, tag) ? getBit(st, tag) : getNum(st, tag);
}

/**
 * The tag's kind decides where the two disagree: true into a number tag is stored as 1, and 5 into
 * a bit tag as true. A name that already holds a number in st.nums is not treated as a bit.
 */
function writeTag(st: PlcSimState, tag: string | undefined, x: Value): void {
  if (typeof x === 'string') setStr(st, tag, x);
  else if (
    typeof x === 'boolean' ? !isNumberRef(st, tag) : isBitRef(st, tag) && !st.nums.has(st.names.baseOf(tag))
  )
    setBit(st, tag, !!x);
  else setNum(st, tag, Number(x));
}

/**
 * Advances a timer by one scan and returns its output and elapsed time, which stops at pt. With pt
 * 100 and dt 40, a ton held on counts 40, 80, 100 and switches on in the third scan. A tof is
 * reset for as long as its input is on, while a tp starts on a rising edge and ignores further
 * edges until its pulse is over.
 */
function timed(type: string, m: FbdBlockState, on: boolean, pt: number, dt: number): Value[] {
  const counted = Math.min(pt, m.et + dt);
  if (type === 'ton') {
    m.et = on ? counted : 0;
    m.q = on && m.et >= pt;
  } else if (type === 'tof' ? on : on && !m.q && !m.prev) [m.q, m.et] = [true, 0];
  else if (m.q) [m.q, m.et] = [counted < pt, counted];
  // A finished pulse keeps its elapsed time until the input drops.
  if (type === 'tp' && !m.q && !on) m.et = 0;
  return [m.q, m.et];
}

/**
 * Gives one value per output pin. State that must last between scans is in m, and m.prev still
 * holds the first input of the previous scan here, which is what makes edges visible.
 */
function outputs(block: FbdBlock, ins: Value[], m: FbdBlockState, st: PlcSimState, dt: number): Value[] {
  const numbers = ins.map(numberOf);
  const [a, b, c] = numbers;
  const [first, second] = [!!ins[0], !!ins[1]];
  const rising = first && !m.prev;
  const equal = () =>
    ins.some(value => typeof value === 'string') ? String(ins[0]) === String(ins[1]) : a === b;
  switch (block.type) {
    case 'in':
      return [readTag(st, block.tag)];
    case 'const':
      return [constVal(block)];
    case 'out':
      m.shown = ins[0];
      writeTag(st, block.tag, ins[0]);
      return [];
    case 'and':
      return [ins.every(Boolean)];
    case 'or':
      return [ins.some(Boolean)];
    case 'xor':
      return [first !== second];
    case 'not':
      return [!first];
    case 'sr':
      // With both inputs on, the set wins here and the reset wins in rs below.
      return [(m.q = first || (m.q && !second))];
    case 'rs':
      return [(m.q = !second && (first || m.q))];
    case 'rtrig':
      return [rising];
    case 'ftrig':
      return [!first && m.prev];
    case 'ton':
    case 'tof':
    case 'tp':
      return timed(block.type, m, first, Math.max(0, b), dt);
    case 'ctu':
      // Counts on rising edges and stops at 32767. The second input holds the count at 0 even
      // during an edge.
      m.cv = second ? 0 : m.cv + Number(rising && m.cv < 32767);
      return [m.cv >= c, m.cv];
    case 'ctd':
      m.cv = second ? c : m.cv - Number(rising && m.cv > 0);
      return [m.cv <= 0, m.cv];
    case 'gt':
      return [a > b];
    case 'ge':
      return [a >= b];
    case 'lt':
      return [a < b];
    case 'le':
      return [a <= b];
    case 'eq':
      return [equal()];
    case 'ne':
      return [!equal()];
    case 'add':
      // Without a start value, reduce throws on an empty list, so the block needs at least one
      // input.
      return [numbers.reduce((sum, x) => sum + x)];
    case 'sub':
      return [a - b];
    case 'mul':
      return [numbers.reduce((product, x) => product * x)];
    case 'div':
      return [b ? a / b : 0];
    case 'sel':
      // Passes the raw input on rather than its number, so text and bits keep their kind.
      return [ins[first ? 2 : 1]];
    case 'limit':
      // The inputs are low, value, high: 0, 150, 100 gives 100. If low is above high, high wins.
      return [Math.min(c, Math.max(a, b))];
    case 'min':
      return [Math.min(...numbers)];
    case 'max':
      return [Math.max(...numbers)];
    default:
      return [];
  }
}

/** What an input reads when no value comes. Unwired inputs must not pull an AND off. */
export function idleValue(block: FbdBlock, i: number, wired: boolean): number | boolean {
  if (!wired && block.def?.[i] !== undefined) return numberOf(block.def[i]);
  // A wired pin without a value, as on a loop's first scan, reads false even at an AND.
  return kindIn(block, i) === 'b' ? !wired && block.type === 'and' : 0;
}

export function scanFBD(sheet: FbdSheet, st: PlcSimState, dtMs: number): void {
  const [feedOf, blocks] = [feedsOf(sheet), blocksById(sheet)];
  for (const block of orderOf(sheet)) {
    const memory = entryOf(st.fbd, block.id, () => ({ out: [], q: false, prev: false, et: 0, cv: 0 }));
    // A source later in the order still has its output from the previous scan, which is how loops
    // work. The ?? lets false and 0 through and falls back just where no value exists.
    const ins = insOf(block).map((_, i) => {
      const wire = feedOf(block, i);
      const value =
        (wire && blocks.has(wire.a) ? st.fbd.get(wire.a)?.out[wire.o] : undefined) ??
        idleValue(block, i, !!wire);
      return block.neg?.includes(i) ? !value : value;
    });
    // An overflow is 0 on a wire as it is in a tag; on a loop it would otherwise stay for good.
    memory.out = outputs(block, ins, memory, st, dtMs).map(x =>
      typeof x === 'number' && !Number.isFinite(x) ? 0 : x,
    );
    // Set after the outputs are worked out; earlier, no edge would be seen.
    memory.prev = !!ins[0];
  }
}
