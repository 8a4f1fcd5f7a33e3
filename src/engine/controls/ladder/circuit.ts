// A ladder sheet between both rails: its wire numbers, and what a voltmeter reads on it.
import { Sets } from '../../../base/sets';
import { COLS, cellKey, lineNo } from '../project';
import { entryOf, type PlcSimState } from '../tags/state';
import type { ControlProject, LadderSheet } from '../types';
import { nodeAt, wiringOf } from './wiring';

/** `points` are the terminals of the devices on it. */
export interface LadderNet {
  sheet: string;
  name: string;
  /** A rail is one wire on all sheets. */
  rail?: 'railL' | 'railR';
  points: { r: number; b: number }[];
}
/** Printed over the empty cell in column `b`; with `node`, at the boundary itself. */
export interface WireLabel {
  sheet: string;
  r: number;
  b: number;
  name: string;
  node?: boolean;
}

/** The scan's nets with the right rail added; more can be joined. */
export function circuitOf(sheet: LadderSheet) {
  const { nets, rail, spans, rungs } = wiringOf(sheet);
  const sets = new Sets(nets.length + 1);
  spans.forEach((span, r) => {
    if (span?.hi === COLS) sets.join(nets[nodeAt(r, COLS)], nets.length);
  });
  const netAt = (r: number, b: number) => (r >= 0 && r < sheet.rows ? sets.root(nets[nodeAt(r, b)]) : -1);
  return {
    sets,
    spans,
    netAt,
    cells: rungs.flatMap(rung => rung.cells),
    hot: () => sets.root(rail),
    neutral: () => sets.root(nets.length),
  };
}

/** Nets are numbered after their line, from the left: 100, 100A, 100B. */
export function numberWires(project: ControlProject, sheet: LadderSheet, circuit = circuitOf(sheet)) {
  const { spans, cells, netAt } = circuit;
  const rails = new Map([
    [circuit.hot(), 'railL'],
    [circuit.neutral(), 'railR'],
  ] as const);
  const nets = new Map<number, LadderNet>();
  const begunOn = new Map<number, number>();
  const nextName = (r: number) => {
    const n = begunOn.get(r) ?? 0;
    begunOn.set(r, n + 1);
    return lineNo(sheet, r) + (n ? String.fromCharCode(64 + n) : '');
  };
  // Cells come by row and column, so each net is first met at its own position.
  for (const { r, c } of cells) {
    for (const b of [c, c + 1]) {
      const net = netAt(r, b);
      const rail = rails.get(net);
      entryOf(nets, net, () => ({
        sheet: sheet.id,
        name: rail ? project[rail] : nextName(r),
        rail,
        points: [],
      })).points.push({ r, b });
    }
  }
  const wires: WireLabel[] = [];
  const labelledOn = new Map<number, number>();
  spans.forEach((span, r) => {
    for (let b = span?.lo ?? 0; span && b < span.hi; b++) {
      const net = netAt(r, b);
      if (!nets.has(net) || rails.has(net) || labelledOn.get(net) === r || sheet.cells[cellKey(r, b)])
        continue;
      labelledOn.set(net, r);
      wires.push({ sheet: sheet.id, r, b, name: nets.get(net)!.name });
    }
  });
  for (const [net, { name, points }] of nets) {
    if (!rails.has(net) && !labelledOn.has(net))
      wires.push({ sheet: sheet.id, ...points[0], name, node: true });
  }
  return { nets: [...nets.values()], wires };
}

type Point = { r: number; b: number };

export interface MeterVoltages {
  /** The rails are joined without a load. */
  short: boolean;
  state(r: number, b: number): 'hot' | 'neutral' | 'dead';
  v(r: number, b: number): number;
  /** What a meter reads between two points. One without a way to either rail reads 0 against both. */
  between(one: Point, other: Point): number;
}

/** `truth` is that of the last scan. */
export function voltages(
  sheet: LadderSheet,
  st: PlcSimState,
  truth: Map<string, boolean>,
  supply = 120,
): MeterVoltages {
  const { sets, cells, netAt, hot, neutral } = circuitOf(sheet);
  for (const { T, key, left, right } of cells) {
    if (T.kind === 'out') sets.join(right, neutral());
    else if (truth.get(key)) sets.join(left, right);
  }
  // A sound load carries the neutral to its other terminal.
  const loads = cells.filter(({ T, key }) => T.kind === 'out' && !st.wfault.has(key));
  const neutrals = new Set([neutral(), ...loads.map(({ left }) => sets.root(left))]);
  const state = (r: number, b: number) =>
    netAt(r, b) === hot() ? 'hot' : neutrals.has(netAt(r, b)) ? 'neutral' : 'dead';
  return {
    short: hot() === neutral(),
    state,
    v: (r, b) => (state(r, b) === 'hot' ? supply : 0),
    between(one, other) {
      const ends = [one, other].map(({ r, b }) => state(r, b));
      return ends.includes('hot') && ends.includes('neutral') ? supply : 0;
    },
  };
}

export interface FaultSpot {
  k: string;
  r: number;
  c: number;
  tag: string;
  out: boolean;
  kinds: ('open' | 'short')[];
}

/** The devices in which a practice fault can hide: those that are wired in a real panel. */
export const faultSpots = (sheet: LadderSheet): FaultSpot[] =>
  wiringOf(sheet)
    .rungs.flatMap(rung => (rung.outs.length ? rung.cells : []))
    .filter(({ e, T }) => !T.box && !T.edge && e.type !== 'mcr' && e.type !== 'ons')
    .map(({ key, r, c, e, T }) => ({
      k: key,
      r,
      c,
      tag: e.tag,
      out: T.kind === 'out',
      kinds: T.kind === 'out' ? ['open'] : ['open', 'short'],
    }));
