// How much of each cell is material. A cell that the surface cuts counts by its share, so that slanted and round
// parts are as stiff as they are. A slot narrower than the cells would vanish that way, so it is cut open.
import { dot, type Vec3 } from '../../../base/vec';
import { type TriMesh, triNormal } from '../../meshops/mesh';
import { together } from './bodies';
import { byElement } from './neighbours';
import { eachSpan } from './rays';
import {
  countsOf,
  layerAt,
  meshOfCells,
  originOf,
  type PlacedGrid,
  stepsOf,
  type VoxelMesh,
} from './voxelize';

/** Less of a cell would only make the system harder to solve. */
const LEAST = 0.05;
/** Sides closer than this touch, in mm. */
const TOUCH = 1e-3;

/** Two bodies that stand apart, though no cell of the mesh lies between them. */
export interface ClosedGap {
  bodies: [number, number];
  /** mm */
  width: number;
}

export interface Filling {
  /** From 0 to 1 for each cell of the grid. */
  share: Float64Array;
  closed: ClosedGap[];
  /** 1 for the cells that a slot was cut through. */
  slit: Uint8Array;
}

/** `rays` go through each cell along each edge of its sides. */
export function filling(bodies: TriMesh[], grid: PlacedGrid, rays = 4): Filling {
  const [origin, step, count] = [originOf(grid), stepsOf(grid), countsOf(grid)];
  const strides = [1, grid.nx, grid.nx * grid.ny];
  const all = together(bodies);
  const bodyOf = (triangle: number) => {
    let body = 0;
    for (let end = bodies[0].idx.length / 3; triangle >= end; end += bodies[++body].idx.length / 3);
    return body;
  };
  const normal = (triangle: number) => triNormal(all.pos, all.idx, triangle).slice(0, 3) as Vec3;
  const share = new Float64Array(grid.nx * grid.ny * grid.nz);
  /** What slots leave of the cells that they cut. */
  const whole = new Map<number, number>();
  const closed = new Map<number, ClosedGap>();
  const part = 1 / (3 * rays * rays);
  for (const axis of [0, 1, 2]) {
    const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
    const [fine, many] = [[...step] as Vec3, [...count] as Vec3];
    for (const q of [u, v]) [fine[q], many[q]] = [step[q] / rays, count[q] * rays];
    const slots = new Map<number, number>();
    /** The sides of a gap that is narrower than two cells. */
    const gap = (column: number, from: number, to: number, out: number, into: number) => {
      const front = normal(out);
      if (Math.abs(front[axis]) < 0.55 || dot(front, normal(into)) > -0.9) return;
      const [a, b] = [bodyOf(out), bodyOf(into)].sort((p, q) => p - q);
      const inCells = (at: number) => (at - origin[axis]) / step[axis];
      if (a !== b && layerAt(inCells(to)) <= layerAt(inCells(from))) {
        const [pair, width] = [a * bodies.length + b, (to - from) * Math.abs(front[axis])];
        if (width < (closed.get(pair)?.width ?? Infinity)) closed.set(pair, { bodies: [a, b], width });
        return;
      }
      // All rays must agree on the cell, also where the middle lies right between two.
      const cell = column + (layerAt(inCells((from + to) / 2) + 0.5) - 1) * strides[axis];
      slots.set(cell, (slots.get(cell) ?? 0) + 1 / rays ** 2);
    };
    let [last, end, left] = [-1, 0, 0];
    eachSpan(all, { axis, origin, step: fine, count: many }, (ray, from, to, entry, exit) => {
      const [i, j] = [ray % many[u], Math.floor(ray / many[u])];
      const column = Math.floor(i / rays) * strides[u] + Math.floor(j / rays) * strides[v];
      if (ray === last && from - end > TOUCH && from - end < 2 * step[axis])
        gap(column, end, from, left, entry);
      [last, end, left] = [ray, to, exit];
      const [low, high] = [(from - origin[axis]) / step[axis], (to - origin[axis]) / step[axis]];
      const top = Math.min(count[axis], high);
      for (let k = Math.max(0, Math.floor(low)); k < top; k++)
        share[column + k * strides[axis]] += part * (Math.min(1, high - k) - Math.max(0, low - k));
    });
    // A slot that slants passes from one cell into the next: both are cut as far as it crosses their column.
    for (const cell of slots.keys()) {
      const across = [-1, 0, 1].reduce((sum, way) => sum + (slots.get(cell + way * strides[axis]) ?? 0), 0);
      whole.set(cell, Math.min(whole.get(cell) ?? 1, Math.max(0, 1 - across) ** 2));
    }
  }
  for (let c = 0; c < share.length; c++) if (share[c] > 1 - 1e-6) share[c] = 1;
  const slit = new Uint8Array(share.length);
  for (const [cell, left] of whole) {
    share[cell] *= left;
    slit[cell] = 1;
  }
  return { share, slit, closed: [...closed.values()] };
}

/** The elements are the cells with more than crumbs of material. */
export function meshOfShares(grid: PlacedGrid, { share, slit }: Filling): VoxelMesh {
  const cell = new Uint8Array(share.length);
  for (let c = 0; c < cell.length; c++) if (share[c] > LEAST) cell[c] = 1;
  const mesh = meshOfCells(grid, cell);
  return { ...mesh, share: byElement(mesh, share), ...(slit.includes(1) && { slit }) };
}
