// The grids of a multigrid hierarchy: which points each has, which of them are free, and how they hang on
// the next coarser one. Only points beside material get a slot, so thin parts in large boxes stay small.
// A vector holds all x components, then all y, then all z.
import type { CellGrid, VoxelMesh } from '../mesh/voxelize';

export interface Grid extends CellGrid {
  /** Values at a point: 3 displacements, or 1 temperature. */
  dim: number;
  /** Stiffness factor of each cell; 0 where it is empty. */
  rho: Float64Array;
  /** Slot of each grid point or -1. Rows are one point longer than the grid, for the last of an odd count. */
  slot: Int32Array;
  slots: number;
  /** Cells go in pairs along x: the first slots of a pair's four rows of three points, and its two factors. */
  pairs: Int32Array;
  factors: Float64Array;
  /** 1 at the slots that an element touches. */
  real: Uint8Array;
  /** 1 at each constrained entry of a vector. */
  hard: Uint8Array;
  /** Added to the diagonal: convection. */
  springs?: Float64Array;
  /** The slots of the coarser grid that each slot takes equal shares of, from `start[s]` to `start[s + 1]`. */
  parents?: { start: Int32Array; list: Int32Array };
}

export const pointOf = ({ nx, ny }: CellGrid, i: number, j: number, k: number): number =>
  (k * (ny + 1) + j) * (nx + 2) + i;

function makeGrid({ nx, ny, nz, hx, hy, hz }: CellGrid, rho: Float64Array, dim: number): Grid {
  const size = { nx, ny, nz, hx, hy, hz };
  const rows = [0, nx + 2, (nx + 2) * (ny + 1), (nx + 2) * (ny + 2)];
  const slot = new Int32Array((nx + 2) * (ny + 1) * (nz + 1));
  const [firsts, both]: number[][] = [[], []];
  for (let k = 0; k < nz; k++)
    for (let j = 0; j < ny; j++)
      for (let i = 0, c = (k * ny + j) * nx; i < nx; i += 2, c += 2) {
        const second = i + 1 < nx ? rho[c + 1] : 0;
        if (!rho[c] && !second) continue;
        const g = pointOf(size, i, j, k);
        firsts.push(g);
        both.push(rho[c], second);
        for (let r = 0; r < 4; r++) slot[g + rows[r]] = slot[g + rows[r] + 1] = slot[g + rows[r] + 2] = 1;
      }
  let slots = 0;
  for (let g = 0; g < slot.length; g++) slot[g] = slot[g] ? slots++ : -1;
  const pairs = new Int32Array(4 * firsts.length);
  const real = new Uint8Array(slots);
  for (let p = 0; p < firsts.length; p++)
    for (let r = 0; r < 4; r++) {
      const s = (pairs[4 * p + r] = slot[firsts[p] + rows[r]]);
      real[s + 1] = 1;
      if (both[2 * p]) real[s] = 1;
      if (both[2 * p + 1]) real[s + 2] = 1;
    }
  const factors = new Float64Array(both);
  return { ...size, dim, rho, slot, slots, pairs, factors, real, hard: new Uint8Array(dim * slots) };
}

/** The mesh's own grid, and where each entry of a mesh vector lies in its vectors. */
export function finestGrid(mesh: VoxelMesh, dim: number, factors?: ArrayLike<number> | null) {
  const { nx, ny, nz, cell, nodeId } = mesh;
  const rho = new Float64Array(cell.length);
  for (let c = 0, e = 0; c < cell.length; c++)
    if (cell[c]) rho[c] = factors ? Math.max(factors[e++], 1e-12) : 1;
  const grid = makeGrid(mesh, rho, dim);
  const place = new Int32Array(dim * mesh.nnode);
  for (let row = 0, g = 0; row < (ny + 1) * (nz + 1); row++)
    for (let i = 0; i <= nx; i++, g++)
      if (nodeId[g] >= 0)
        for (let q = 0; q < dim; q++) place[dim * nodeId[g] + q] = q * grid.slots + grid.slot[g + row];
  return { grid, place };
}

/** Merges two cells along each axis that has two, and links the fine grid to the result. */
export function coarsen(fine: Grid): Grid {
  const [a, b, c] = [fine.nx, fine.ny, fine.nz].map(n => (n > 1 ? 1 : 0));
  const [nx, ny, nz] = [(fine.nx + a) >> a, (fine.ny + b) >> b, (fine.nz + c) >> c];
  const rho = new Float64Array(nx * ny * nz);
  const share = 1 / (1 << (a + b + c));
  for (let k = 0, at = 0; k < fine.nz; k++)
    for (let j = 0; j < fine.ny; j++)
      for (let i = 0; i < fine.nx; i++, at++)
        if (fine.rho[at]) rho[((k >> c) * ny + (j >> b)) * nx + (i >> a)] += share * fine.rho[at];
  const size = { nx, ny, nz, hx: fine.hx * (1 + a), hy: fine.hy * (1 + b), hz: fine.hz * (1 + c) };
  const coarse = makeGrid(size, rho, fine.dim);
  link(fine, coarse, a, b, c);
  const hard = new Float64Array(coarse.hard.length);
  restrict(fine, coarse, new Float64Array(fine.hard), hard);
  for (let i = 0; i < hard.length; i++) if (hard[i]) coarse.hard[i] = 1;
  if (fine.springs) restrict(fine, coarse, fine.springs, (coarse.springs = new Float64Array(hard.length)));
  return coarse;
}

function link(fine: Grid, coarse: Grid, a: number, b: number, c: number): void {
  const start = new Int32Array(fine.slots + 1);
  const list = new Int32Array(8 * fine.slots);
  let n = 0;
  for (let k = 0, g = 0; k <= fine.nz; k++)
    for (let j = 0; j <= fine.ny; j++)
      for (let i = 0; i < fine.nx + 2; i++, g++) {
        const s = fine.slot[g];
        if (s < 0) continue;
        if (fine.real[s])
          for (let z = k >> c; z <= (k + c) >> c; z++)
            for (let y = j >> b; y <= (j + b) >> b; y++)
              for (let x = i >> a; x <= (i + a) >> a; x++) list[n++] = coarse.slot[pointOf(coarse, x, y, z)];
        start[s + 1] = n;
      }
  fine.parents = { start, list };
}

const SHARE = Float64Array.of(0, 1, 1 / 2, 0, 1 / 4, 0, 0, 0, 1 / 8);

/** The transpose of `prolong`. */
export function restrict(fine: Grid, coarse: Grid, from: Float64Array, to: Float64Array): void {
  const { start, list } = fine.parents!;
  const [n, m, three] = [fine.slots, coarse.slots, fine.dim === 3];
  to.fill(0);
  for (let s = 0, p = 0; s < n; s++) {
    const end = start[s + 1];
    const share = SHARE[end - p];
    const x = share * from[s];
    if (three) {
      const y = share * from[s + n];
      const z = share * from[s + 2 * n];
      for (; p < end; p++) {
        const at = list[p];
        to[at] += x;
        to[at + m] += y;
        to[at + 2 * m] += z;
      }
    } else for (; p < end; p++) to[list[p]] += x;
  }
}

/** Adds the coarse values, interpolated trilinearly. */
export function prolong(fine: Grid, coarse: Grid, from: Float64Array, to: Float64Array): void {
  const { start, list } = fine.parents!;
  const [n, m, three] = [fine.slots, coarse.slots, fine.dim === 3];
  for (let s = 0, p = 0; s < n; s++) {
    const end = start[s + 1];
    const share = SHARE[end - p];
    let x = 0;
    if (three) {
      let y = 0;
      let z = 0;
      for (; p < end; p++) {
        const at = list[p];
        x += from[at];
        y += from[at + m];
        z += from[at + 2 * m];
      }
      to[s + n] += share * y;
      to[s + 2 * n] += share * z;
    } else for (; p < end; p++) x += from[list[p]];
    to[s] += share * x;
  }
}

/** Hands over the slots of each element's corners, in corner order, and its factor. */
export function eachElement(
  { pairs, factors }: Grid,
  see: (slots: Int32Array, factor: number) => void,
): void {
  const corners = new Int32Array(8);
  for (let e = 0; e < factors.length; e++) {
    if (!factors[e]) continue;
    for (let layer = 0; layer < 2; layer++) {
      const at = 4 * (e >> 1) + 2 * layer;
      corners[4 * layer + 1] = (corners[4 * layer] = pairs[at] + (e & 1)) + 1;
      corners[4 * layer + 2] = (corners[4 * layer + 3] = pairs[at + 1] + (e & 1)) + 1;
    }
    see(corners, factors[e]);
  }
}

export const isFree = ({ real, hard, slots }: Grid, entry: number): boolean =>
  real[entry % slots] === 1 && !hard[entry];
