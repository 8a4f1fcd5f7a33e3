// The section of a face that runs on, in small quadratic cells that the true surface cuts. Along the way, stress
// changes little: so two dimensions tell it exactly, and one factorised matrix serves all places along the face.
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import type { TriMesh } from '../../meshops/mesh';
import type { Elastic } from '../element';
import type { Moves } from './box';
import type { StressAt } from './field';
import { shapes9 } from './quadratic';
import {
  heldNodes,
  FLAT_NODES as NODES,
  nearestLive,
  nodeAt,
  type SectionBox,
  sectionCells,
} from './section-cells';
import { type Stretch, type StressesAt, stressesAlong } from './section-stress';
import type { Sweep } from './sweep';

export interface Section {
  stressAt: StressAt;
  /** How far a point lies from where the section was cut out, in mm; negative beside it. */
  roomAt(p: Vec3): number;
}

/** Null where the section holds no material that can be solved. */
export function solveSection(
  body: TriMesh,
  mat: Elastic,
  sweep: Sweep,
  box: SectionBox,
  stretch: Stretch,
  moves: Moves,
): Section | null {
  const cells = sectionCells(body, sweep, box);
  const { n, side, low, slot, nodes } = cells;
  const stressesAt = stressesAlong(cells, mat, sweep, stretch, moves);
  if (!stressesAt) return null;
  const stations = stationsOn(sweep, stretch, stressesAt);
  const [place, shapes]: [Vec3, Float64Array] = [[0, 0, 0], new Float64Array(NODES)];
  const [local, within] = [new Float64Array(6), new Float64Array(6)];
  const nearest = nearestLive(cells);
  const cellAt = (x: number, y: number) =>
    clamp(Math.floor(y), 0, n[1] - 1) * n[0] + clamp(Math.floor(x), 0, n[0] - 1);
  /** Of a cell that is solved, or its rim; the place across is in cells. */
  const read = (cell: number, x: number, y: number, to: Float64Array) => {
    const [s, t] = [x - (cell % n[0]), y - Math.floor(cell / n[0])];
    shapes9(2 * clamp(s, 0, 1) - 1, 2 * clamp(t, 0, 1) - 1, shapes);
    to.fill(0);
    const { before, after, beyond } = stations(place[2]);
    for (let a = 0; a < NODES; a++) {
      const from = 6 * nodes[NODES * slot[cell] + a];
      for (let q = from, k = 0; k < 6; q++, k++)
        to[k] += shapes[a] * (before[q] + beyond * (after[q] - before[q]));
    }
  };
  const isBeside = (at: Vec3) =>
    low.some((from, q) => at[q] < from || at[q] > box.high[q]) ||
    // The part may go on wider than the face.
    (!sweep.round && (at[2] < stretch.from - stretch.reach || at[2] > stretch.to + stretch.reach));
  const stressAt: StressAt = (x, y, z, out) => {
    sweep.into(x, y, z, place);
    if (isBeside(place)) return false;
    const [s, t] = [(place[0] - low[0]) / side[0], (place[1] - low[1]) / side[1]];
    const cell = nearest[cellAt(s, t)];
    read(cell, s, t, local);
    const [i, j] = [cell % n[0], Math.floor(cell / n[0])];
    const [rimX, rimY] = [clamp(s, i, i + 1), clamp(t, j, j + 1)];
    if (rimX !== s || rimY !== t) {
      // Beside the material, the stress goes on as it comes from within.
      const [backX, backY] = [2 * rimX - s, 2 * rimY - t];
      read(nearest[cellAt(backX, backY)], backX, backY, within);
      for (let q = 0; q < 6; q++) local[q] = 2 * local[q] - within[q];
    }
    inModel(sweep.waysAt(place[2]), local, out);
    return true;
  };
  const cutOff = heldNodes(cells).map(node => nodeAt(cells, node));
  const roomAt = (p: Vec3): number => {
    sweep.into(...p, place);
    if (isBeside(place)) return -1;
    let least = Infinity;
    for (const [x, y] of cutOff) least = Math.min(least, (x - place[0]) ** 2 + (y - place[1]) ** 2);
    return Math.sqrt(least);
  };
  return { stressAt, roomAt };
}

/** The stresses at the solved places before and after a point, and how far it lies from one to the other. */
interface Between {
  before: Float64Array;
  after: Float64Array;
  beyond: number;
}

function stationsOn(sweep: Sweep, { from, to, step }: Stretch, stressesAt: StressesAt) {
  const length = sweep.round || to - from;
  // Both halves of a symmetric part have the same places.
  const fours = 4 * Math.max(3, Math.round(length / step / 4));
  const many = sweep.round ? fours : Math.max(2, Math.round(length / step));
  const start = sweep.round ? 0 : from;
  const solved: (Float64Array | undefined)[] = [];
  const solvedAt = (k: number) => {
    const own = sweep.round ? ((k % many) + many) % many : clamp(k, 0, many);
    return (solved[own] ??= stressesAt(start + (own * length) / many));
  };
  const none = new Float64Array(0);
  // One record for all answers: millions of points are read.
  const found: Between = { before: none, after: none, beyond: 0 };
  return (along: number): Between => {
    const station = ((along - start) * many) / length;
    const last = Math.floor(station);
    found.beyond = station - last;
    found.before = solvedAt(last);
    found.after = found.beyond < 1e-6 ? found.before : solvedAt(last + 1);
    return found;
  };
}

const PAIRS = [[0, 0], [1, 1], [2, 2], [0, 1], [1, 2], [2, 0]]; // biome-ignore format: the six components

function inModel([a, b, c]: Vec3[], s: Float64Array, out: Float64Array): void {
  for (let k = 0; k < 6; k++) {
    const [i, j] = PAIRS[k];
    out[k] =
      s[0] * a[i] * a[j] +
      s[1] * b[i] * b[j] +
      s[2] * c[i] * c[j] +
      s[3] * (a[i] * b[j] + b[i] * a[j]) +
      s[4] * (b[i] * c[j] + c[i] * b[j]) +
      s[5] * (a[i] * c[j] + c[i] * a[j]);
  }
}
