// Leads a wire over the sheet so that it joins what it should and nothing else: A* along the grid lines, and
// along those through ends that lie off the grid.
import { type Box2, boxOf } from '../../../base/box2';
import type { Vec2 } from '../../../base/vec';
import { SCHEMATIC_GRID } from '../geometry';
import { flagLength, flagSide, partBox } from '../hits';
import { type Islands, ON_WIRE } from '../nets';
import { Heap } from '../router/heap';
import type { Schematic } from '../types';

export type Piece = [a: Vec2, b: Vec2];

/** How far beside what it joins a wire may be led. */
const ROOM = 24 * SCHEMATIC_GRID;
const MOST_NODES = 2e6;
/** Names and values stand about this far beside a symbol. */
const TEXT_ROOM = SCHEMATIC_GRID + 0.1;
const BEND = 2 * SCHEMATIC_GRID;
/** Costs for each mm. A way that was drawn before is kept where another is not much shorter. */
const [AS_BEFORE, NEW, OVER_TEXTS, OVER_A_SYMBOL] = [1, 1.5, 2.5, 6];

// What is known of a crossing of two lines, as bits.
const [FOREIGN_JOINT, FOREIGN_WIRE, START, GOAL, SYMBOL, TEXTS, BEFORE, NOT_RIGHT, NOT_UP] = [
  1, 2, 4, 8, 16, 32, 64, 128, 256,
];

/** Grid lines from `low` to `high`, and a line through each value that lies beside them. */
function linesThrough(values: number[], low: number, high: number): number[] {
  const lines = new Set<number>();
  for (let k = Math.floor(low / SCHEMATIC_GRID); k <= Math.ceil(high / SCHEMATIC_GRID); k++)
    lines.add(k * SCHEMATIC_GRID);
  for (const value of values)
    if (Math.abs(value - Math.round(value / SCHEMATIC_GRID) * SCHEMATIC_GRID) > 5e-4) lines.add(value);
  return [...lines].sort((a, b) => a - b);
}

/** The indices of the lines from `low` to `high`: the first, and the one after the last. */
function span(lines: number[], low: number, high: number): [number, number] {
  const from = (value: number) => {
    let [first, last] = [0, lines.length];
    while (first < last) {
      const middle = (first + last) >> 1;
      if (lines[middle] < value) first = middle + 1;
      else last = middle;
    }
    return first;
  };
  return [from(low), from(high)];
}

class Crossings {
  readonly bits: Uint16Array;

  constructor(
    readonly xs: number[],
    readonly ys: number[],
  ) {
    this.bits = new Uint16Array(xs.length * ys.length);
  }

  place(node: number): Vec2 {
    return [this.xs[node % this.xs.length], this.ys[Math.floor(node / this.xs.length)]];
  }

  markBox([x0, y0, x1, y1]: Box2, bit: number): void {
    const [i0, i1] = span(this.xs, x0, x1);
    const [j0, j1] = span(this.ys, y0, y1);
    for (let j = j0; j < j1; j++) for (let i = i0; i < i1; i++) this.bits[j * this.xs.length + i] |= bit;
  }

  markPoint([x, y]: Vec2, bit: number): void {
    this.markBox([x - ON_WIRE, y - ON_WIRE, x + ON_WIRE, y + ON_WIRE], bit);
  }

  /** A joint that lies between two crossings closes the line there. */
  closeAt([x, y]: Vec2): void {
    this.markPoint([x, y], FOREIGN_JOINT);
    const [i0, i1] = span(this.xs, x - ON_WIRE, x + ON_WIRE);
    const [j0, j1] = span(this.ys, y - ON_WIRE, y + ON_WIRE);
    if (i0 === i1 && i0) for (let j = j0; j < j1; j++) this.bits[j * this.xs.length + i0 - 1] |= NOT_RIGHT;
    if (j0 === j1 && j0) for (let i = i0; i < i1; i++) this.bits[(j0 - 1) * this.xs.length + i] |= NOT_UP;
  }

  markLine([a, b]: Piece, bit: number): void {
    const [x0, y0, x1, y1] = boxOf([a, b]);
    if (x1 - x0 < ON_WIRE || y1 - y0 < ON_WIRE) {
      this.markBox([x0 - ON_WIRE, y0 - ON_WIRE, x1 + ON_WIRE, y1 + ON_WIRE], bit);
      return;
    }
    const [i0, i1] = span(this.xs, x0, x1 + ON_WIRE);
    for (let i = i0; i < i1; i++) {
      const x = this.xs[i];
      this.markPoint([x, a[1] + ((x - a[0]) * (b[1] - a[1])) / (b[0] - a[0])], bit);
    }
  }
}

/** The corners of a wire from an island in `from` to one in `to`; null when there is no room for it. */
export function wireWay(
  sch: Schematic,
  islands: Islands,
  from: Set<number>,
  to: Set<number>,
  before: Piece[] = [],
): Vec2[] | null {
  const own = islands.joints.flatMap(({ p }, i) => {
    const island = islands.ofJoint(i);
    return from.has(island) || to.has(island) ? [p] : [];
  });
  const [x0, y0, x1, y1] = boxOf(own, ROOM);
  if (((x1 - x0) * (y1 - y0)) / SCHEMATIC_GRID ** 2 > MOST_NODES) return null;
  const on = new Crossings(
    linesThrough(
      own.map(p => p[0]),
      x0,
      x1,
    ),
    linesThrough(
      own.map(p => p[1]),
      y0,
      y1,
    ),
  );

  const bitOf = (island: number, foreign: number) =>
    from.has(island) ? START : to.has(island) ? GOAL : foreign;
  islands.joints.forEach(({ p }, i) => {
    const bit = bitOf(islands.ofJoint(i), FOREIGN_JOINT);
    if (bit === FOREIGN_JOINT) on.closeAt(p);
    else on.markPoint(p, bit);
  });
  for (const [i, { a, b }] of sch.wires.entries())
    on.markLine([a, b], bitOf(islands.ofWire(i), FOREIGN_WIRE));
  for (const part of sch.parts) {
    on.markBox(partBox(part, -0.1), SYMBOL);
    on.markBox(partBox(part, TEXT_ROOM), TEXTS);
  }
  for (const label of sch.labels) {
    const side = flagSide(label);
    const ends = [label.x + side, label.x + side * flagLength(label)];
    on.markBox([Math.min(...ends), label.y - 1, Math.max(...ends), label.y + 1], SYMBOL);
  }
  for (const piece of before) on.markLine(piece, BEFORE);
  return search(on);
}

function rateOf(one: number, other: number): number {
  if ((one | other) & SYMBOL) return OVER_A_SYMBOL;
  if (one & other & TEXTS) return OVER_TEXTS;
  return one & other & BEFORE ? AS_BEFORE : NEW;
}

function search(on: Crossings): Vec2[] | null {
  const { bits, xs, ys } = on;
  const goals: Vec2[] = [];
  for (let node = 0; node < bits.length; node++) if (bits[node] & GOAL) goals.push(on.place(node));
  const [gx0, gy0, gx1, gy1] = boxOf(goals);
  const left = (node: number) => {
    const [x, y] = on.place(node);
    return AS_BEFORE * (Math.max(gx0 - x, x - gx1, 0) + Math.max(gy0 - y, y - gy1, 0));
  };

  // A state is a crossing and the axis along which it was reached: 0 is x, 1 is y.
  const cost = new Float64Array(2 * bits.length).fill(Infinity);
  const previous = new Int32Array(2 * bits.length).fill(-1);
  const open = new Heap();
  const reach = (state: number, before: number, total: number) => {
    if (total >= cost[state]) return;
    cost[state] = total;
    previous[state] = before;
    open.push(total + left(state >> 1), state);
  };
  const mayEnd = (node: number) => !(bits[node] & (FOREIGN_JOINT | FOREIGN_WIRE));
  for (let node = 0; node < bits.length; node++)
    if (bits[node] & START && mayEnd(node)) for (const axis of [0, 1]) reach(2 * node + axis, -1, 0);

  const done = new Uint8Array(cost.length);
  for (let state = open.pop(); state !== undefined; state = open.pop()) {
    if (done[state]) continue;
    done[state] = 1;
    const [node, axis] = [state >> 1, state & 1];
    if (bits[node] & GOAL && mayEnd(node)) return cornersOf(on, previous, state);
    if (mayEnd(node)) reach(state ^ 1, state, cost[state] + BEND);
    const stride = axis ? xs.length : 1;
    for (const next of [node + stride, node - stride]) {
      if (next < 0 || next >= bits.length) continue;
      if (!axis && Math.floor(next / xs.length) !== Math.floor(node / xs.length)) continue;
      if (bits[next] & FOREIGN_JOINT || bits[Math.min(node, next)] & (axis ? NOT_UP : NOT_RIGHT)) continue;
      const length = axis
        ? Math.abs(ys[Math.floor(next / xs.length)] - ys[Math.floor(node / xs.length)])
        : Math.abs(xs[next % xs.length] - xs[node % xs.length]);
      reach(2 * next + axis, state, cost[state] + rateOf(bits[node], bits[next]) * length);
    }
  }
  return null;
}

function cornersOf(on: Crossings, previous: Int32Array, last: number): Vec2[] {
  const states: number[] = [];
  for (let state = last; state >= 0; state = previous[state]) states.push(state);
  states.reverse();
  // Where the axis changes there are two states of one crossing.
  const corners = states.filter((state, i) => i && state >> 1 === states[i - 1] >> 1);
  return [states[0], ...corners, last]
    .filter((state, i, all) => !i || state >> 1 !== all[i - 1] >> 1)
    .map(state => on.place(state >> 1));
}
