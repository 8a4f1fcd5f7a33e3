// The cells of a section: flat, quadratic, and cut by the outline of the part.
import { dot, type Vec2, type Vec3 } from '../../../base/vec';
import { subMesh, type TriMesh } from '../../meshops/mesh';
import type { PlacedGrid } from '../mesh/voxelize';
import { trianglesNear } from './box';
import { cutCells } from './cut-cells';
import { WEIGHTS } from './quadratic';
import type { Sweep } from './sweep';

/** A rectangle across the way of a face. */
export interface SectionBox {
  low: Vec2;
  high: Vec2;
  /** Where along the way the outline is taken. */
  at: number;
  /** mm, of a cell. */
  size: number;
}

export interface SectionCells {
  n: Vec2;
  side: Vec2;
  low: Vec2;
  /** The grid's number of each cell that is solved, and the other way round. */
  live: number[];
  slot: Int32Array;
  /** How much of each live cell is material, and the weights of 5 × 5 points that integrate over it. */
  share: Float64Array;
  weights: Float64Array[];
  /** Nine for each live cell, in the grid of all nodes. */
  nodes: Int32Array;
  /** 1 for the nodes at which the material goes on beyond the box. */
  held: Uint8Array;
}

export const FLAT_NODES = 9;
/**
 * Less of a cell is left out, and the empty part of a cell keeps so much of its stiffness. A tip that is left out makes
 * a little step in the surface, beside which the stress is up to a quarter off.
 */
const [LEAST, GHOST] = [0.002, 0.001];
/** A half of a side with less material beside it lies outside. */
const GOES_ON = 0.3;
/** The slab through which the outline is measured is as thick as this share of a cell. */
const SLAB = 0.1;

export function sectionCells(body: TriMesh, sweep: Sweep, { low, high, at, size }: SectionBox): SectionCells {
  const ways = sweep.waysAt(at);
  const origin = sweep.pointAt([0, 0, at]);
  const pos = new Float64Array(body.pos.length);
  for (let i = 0; i < pos.length; i += 3) {
    const p: Vec3 = [body.pos[i] - origin[0], body.pos[i + 1] - origin[1], body.pos[i + 2] - origin[2]];
    for (let q = 0; q < 3; q++) pos[i + q] = dot(ways[q], p);
  }
  const n = low.map((from, q) => Math.max(2, Math.ceil((high[q] - from) / size))) as Vec2;
  const side = low.map((from, q) => (high[q] - from) / n[q]) as Vec2;
  const deep = SLAB * size;
  const grid: PlacedGrid = {
    ...{ nx: n[0], ny: n[1], nz: 1, hx: side[0], hy: side[1], hz: deep },
    ...{ x0: low[0], y0: low[1], z0: -deep / 2 },
  };
  const slab = { ...grid, low: [...low, -deep / 2] as Vec3, high: [...high, deep / 2] as Vec3, open: [] };
  const turned = { pos, idx: body.idx };
  const cut = cutCells(subMesh(turned, trianglesNear(turned, slab, 2)), grid);

  const row = 2 * n[0] + 1;
  const slot = new Int32Array(cut.share.length).fill(-1);
  const held = new Uint8Array(row * (2 * n[1] + 1));
  const [live, weights, nodes]: [number[], Float64Array[], number[]] = [[], [], []];
  const area = (side[0] * side[1]) / 4;
  const whole = Float64Array.from(
    { length: 25 },
    (_, p) => WEIGHTS[p % 5] * WEIGHTS[Math.floor(p / 5)] * area,
  );
  for (let c = 0; c < slot.length; c++) {
    if (cut.share[c] <= LEAST) continue;
    slot[c] = live.push(c) - 1;
    const own = cut.weights[c];
    weights.push(
      own
        ? whole.map(
            (all, p) => GHOST * all + [0, 1, 2, 3, 4].reduce((sum, k) => sum + own[25 * k + p], 0) / deep,
          )
        : whole,
    );
    const quarter = (i: number, j: number) =>
      (cut.parts[8 * c + i + 2 * j] + cut.parts[8 * c + 4 + i + 2 * j]) / 2;
    for (let a = 0; a < FLAT_NODES; a++) {
      const [i, j] = [a % 3, Math.floor(a / 3)];
      const [x, y] = [2 * (c % n[0]) + i, 2 * Math.floor(c / n[0]) + j];
      nodes.push(y * row + x);
      if (x && y && x < 2 * n[0] && y < 2 * n[1]) continue;
      const beside = (k: number) => (k === 1 ? [0, 1] : [k / 2]);
      if (beside(i).some(s => beside(j).some(t => quarter(s, t) > GOES_ON))) held[y * row + x] = 1;
    }
  }
  const share = Float64Array.from(live, c => cut.share[c]);
  return { n, side, low, live, slot, share, weights, nodes: Int32Array.from(nodes), held };
}

/** The place of a node, and of a point of a cell whose own places go from -1 to 1. */
export const nodeAt = ({ n, low, side }: SectionCells, node: number): Vec2 => [
  low[0] + ((node % (2 * n[0] + 1)) / 2) * side[0],
  low[1] + (Math.floor(node / (2 * n[0] + 1)) / 2) * side[1],
];
export const inCell = ({ n, low, side }: SectionCells, cell: number, [x, y]: Vec2): Vec2 => [
  low[0] + ((cell % n[0]) + (x + 1) / 2) * side[0],
  low[1] + (Math.floor(cell / n[0]) + (y + 1) / 2) * side[1],
];

export const heldNodes = ({ held }: SectionCells): number[] => [...held.keys()].filter(node => held[node]);

/** For each cell of the grid, the live one that lies nearest. */
export function nearestLive({ slot, n: [nx, ny] }: SectionCells): Int32Array {
  const found = Int32Array.from(slot, (own, c) => (own < 0 ? -1 : c));
  const apart = (a: number, b: number) =>
    ((a % nx) - (b % nx)) ** 2 + (Math.floor(a / nx) - Math.floor(b / nx)) ** 2;
  for (let changed = true; changed; ) {
    changed = false;
    for (let c = 0; c < found.length; c++) {
      const [i, j] = [c % nx, Math.floor(c / nx)];
      for (const [a, b] of [
        [i - 1, j],
        [i + 1, j],
        [i, j - 1],
        [i, j + 1],
      ]) {
        // biome-ignore format: those beside it
        const other = a < 0 || b < 0 || a >= nx || b >= ny ? -1 : found[b * nx + a];
        if (other < 0 || (found[c] >= 0 && apart(c, other) >= apart(c, found[c]))) continue;
        found[c] = other;
        changed = true;
      }
    }
  }
  return found;
}
