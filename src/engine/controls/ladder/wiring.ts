// A ladder grid as a circuit: the spans of its lines, its nets and its rungs. The scan, the analysis, the
// meter, the conversions and the import's proof all read this one result, so that they cannot drift apart.
import { addTo } from '../../../base/maps';
import { Sets } from '../../../base/sets';
import { COLS, cellKey } from '../project';
import type { Grid, LadderDevice } from '../types';
import { type InstructionType, typeOf } from './instructions';

/** The wired stretch of a line, in boundaries. */
export interface LineSpan {
  lo: number;
  hi: number;
}

export interface RungCell {
  r: number;
  c: number;
  e: LadderDevice;
  T: InstructionType;
  /** "sheet:row:column". */
  key: string;
  /** The nets of its two terminals. */
  left: number;
  right: number;
}

/** Cells line by line, column by column. */
export interface Rung {
  rows: number[];
  cells: RungCell[];
  ins: RungCell[];
  outs: RungCell[];
}

export interface Wiring {
  spans: (LineSpan | null)[];
  /** By node. The right rail is no part of the nets: power never comes from there. */
  nets: Int32Array;
  /** The net of the left rail. */
  rail: number;
  rungs: Rung[];
}

type Sheet = Grid & { id?: string };

export const nodeAt = (r: number, b: number): number => r * (COLS + 1) + b;

function spanOf(line: (LadderDevice | undefined)[], links: number[]): LineSpan | null {
  const [first, last] = [line.findIndex(Boolean), line.findLastIndex(Boolean)];
  const [lo, hi] = [Math.min(...links), Math.max(...links)];
  if (first < 0) return links.length ? { lo, hi } : null;
  const endsInOutput = last === COLS - 1 && typeOf(line[last]!.type).kind === 'out';
  return { lo: first < lo ? 0 : lo, hi: endsInOutput || hi <= last ? COLS : hi };
}

function wire(sheet: Sheet): Wiring {
  const railNode = nodeAt(sheet.rows, 0);
  const sets = new Sets(railNode + 1);
  const down = new Map<number, number[]>();
  for (const { r, b } of sheet.links) {
    addTo(down, r, b);
    if (r + 1 < sheet.rows) sets.join(nodeAt(r, b), nodeAt(r + 1, b));
  }
  const lines = Array.from({ length: sheet.rows }, (_, r) =>
    Array.from({ length: COLS }, (_, c) => sheet.cells[cellKey(r, c)]),
  );
  const spans = lines.map((line, r) => spanOf(line, [...(down.get(r - 1) ?? []), ...(down.get(r) ?? [])]));
  spans.forEach((span, r) => {
    if (!span) return;
    if (span.lo === 0) sets.join(nodeAt(r, 0), railNode);
    for (let c = span.lo; c < span.hi; c++) if (!lines[r][c]) sets.join(nodeAt(r, c), nodeAt(r, c + 1));
  });
  const nets = new Int32Array(railNode + 1).map((_, node) => sets.root(node));
  const rungs: Rung[] = [];
  lines.forEach((line, r) => {
    if (!spans[r]) return;
    if (!r || !down.has(r - 1)) rungs.push({ rows: [], cells: [], ins: [], outs: [] });
    const rung = rungs.at(-1)!;
    rung.rows.push(r);
    line.forEach((e, c) => {
      if (!e) return;
      const cell = {
        r,
        c,
        e,
        T: typeOf(e.type),
        key: `${sheet.id}:${r}:${c}`,
        left: nets[nodeAt(r, c)],
        right: nets[nodeAt(r, c + 1)],
      };
      rung.cells.push(cell);
      (cell.T.kind === 'out' ? rung.outs : rung.ins).push(cell);
    });
  });
  return { spans, nets, rail: nets[railNode], rungs };
}

/** Everything that the wiring depends on. Sheets are edited in place, so their identity says nothing. */
function shapeOf({ id, rows, cells, links }: Sheet): unknown[] {
  const shape: unknown[] = [id, rows];
  for (const key in cells) shape.push(key, cells[key], cells[key].type);
  for (const { r, b } of links) shape.push(r, b);
  return shape;
}

const known = new WeakMap<Sheet, { shape: unknown[]; wiring: Wiring }>();

export function wiringOf(sheet: Sheet): Wiring {
  const shape = shapeOf(sheet);
  const kept = known.get(sheet);
  if (kept?.shape.length === shape.length && kept.shape.every((item, i) => item === shape[i]))
    return kept.wiring;
  const wiring = wire(sheet);
  known.set(sheet, { shape, wiring });
  return wiring;
}

/** The outputs to which nothing leads from the left rail, were all contacts closed. */
export function unreached({ ins, outs }: Rung, rail: number): RungCell[] {
  const live = new Set([rail]);
  for (let size = 0; size < live.size; ) {
    size = live.size;
    for (const { left, right } of ins) if (live.has(left) || live.has(right)) live.add(left).add(right);
  }
  return outs.filter(({ left }) => !live.has(left));
}

/** For many lines of one sheet, take `wiringOf(sheet).spans` once. */
export const rowSpan = (sheet: Sheet, r: number): LineSpan | null => wiringOf(sheet).spans[r] ?? null;

/** The rows of each rung: lines that links join. */
export const rungsOf = (sheet: Sheet): number[][] => wiringOf(sheet).rungs.map(rung => [...rung.rows]);
