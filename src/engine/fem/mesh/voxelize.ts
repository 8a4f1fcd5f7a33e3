// The mesh of every study: a regular grid over the bodies' box, whose cells inside the bodies are the elements.
import { clamp } from '../../../base/numbers';
import { sub, type Vec3 } from '../../../base/vec';
import { meshBounds, type TriMesh } from '../../meshops/mesh';
import type { Axes } from './axes';
import { type CellSize, cellVolume, SGN } from '../element';
import { eachSpan } from './rays';

export interface CellGrid extends CellSize {
  nx: number;
  ny: number;
  nz: number;
}

export interface PlacedGrid extends CellGrid {
  x0: number;
  y0: number;
  z0: number;
}

export interface FinerCell {
  /** Where its points begin among all those behind the nodes, x first. */
  from: number;
  /** How many times each edge is split. */
  split: number;
}

export interface FinerCells {
  /** By the cell's place in the grid. */
  cells: Map<number, FinerCell>;
  /** Three coordinates for each point. */
  points: Float64Array;
}

export interface VoxelMesh extends PlacedGrid {
  /** The shortest edge of a cell. */
  h: number;
  /** 1 where filled; cell (k · ny + j) · nx + i. The elements are the filled cells in this order. */
  cell: Uint8Array;
  /** The node at each grid point, or -1. */
  nodeId: Int32Array;
  nodes: Float64Array;
  /** Along which the grid lies, where these are not the model's. What has coordinates is in the model. */
  axes?: Axes;
  /** Eight nodes an element, in the order of `SGN`. */
  elems: Int32Array;
  nel: number;
  nnode: number;
  /** The body that owns each element, where that was asked for. */
  elemBody: Int16Array | null;
  /** How much of each element is material; all of it where this is absent. */
  share?: Float64Array;
  /** 1 for the cells that a slot narrower than they are was cut through, where there are any. */
  slit?: Uint8Array;
  /** Cells in which stress is known at more points than their corners. */
  finer?: FinerCells;
}

export interface VoxelOptions {
  /** Cells aimed at for the whole box. */
  maxCells?: number;
  minAcross?: number;
  /** Wins over `minAcross`. */
  maxAlong?: number;
  /** In place of those three: no edge of a cell is longer. */
  size?: number;
  /** Records owners, the first body winning, and gives a body thinner than a cell one layer. */
  perBody?: boolean;
}

export const originOf = ({ x0, y0, z0 }: PlacedGrid): Vec3 => [x0, y0, z0];
export const stepsOf = ({ hx, hy, hz }: CellSize): Vec3 => [hx, hy, hz];
export const countsOf = ({ nx, ny, nz }: CellGrid): Vec3 => [nx, ny, nz];

/** kg, with `rho` in kg/mm³. */
export const mass = (mesh: VoxelMesh, rho: number): number =>
  (mesh.share?.reduce((sum, own) => sum + own, 0) ?? mesh.nel) * cellVolume(mesh) * rho;

export function gridOver(bodies: TriMesh[], options: VoxelOptions): PlacedGrid {
  const { maxCells = 60_000, minAcross = 2, maxAlong = 120, size } = options;
  const boxes = bodies.filter(body => body.idx.length).map(meshBounds);
  const [low, high] = [Math.min, Math.max].map(
    (pick, end) => [0, 1, 2].map(q => (boxes.length ? pick(...boxes.map(box => box[end][q])) : 0)) as Vec3,
  );
  const extent = sub(high, low).map(side => Math.max(side, 1e-6));
  const even = Math.cbrt((extent[0] * extent[1] * extent[2]) / maxCells);
  const h = Math.max(Math.min(even, Math.min(...extent) / minAcross), Math.max(...extent) / maxAlong);
  const [nx, ny, nz] = extent.map(side =>
    Math.max(1, size ? Math.ceil(side / size - 1e-3) : Math.round(side / h)),
  );
  const [x0, y0, z0] = low;
  return { nx, ny, nz, hx: extent[0] / nx, hy: extent[1] / ny, hz: extent[2] / nz, x0, y0, z0 };
}

export const voxelize = (bodies: TriMesh[], options: VoxelOptions = {}): VoxelMesh =>
  fillGrid(gridOver(bodies, options), bodies, options.perBody);

export function fillGrid(grid: PlacedGrid, bodies: TriMesh[], perBody = false): VoxelMesh {
  const { cell, owner } = filledCells(grid, bodies, perBody);
  return meshOfCells(grid, cell, owner);
}

/**
 * The first cell whose centre lies beyond a coordinate, given in cells. For a face right at a centre, bodies that
 * meet there must agree, and so must the rays that pass along it.
 */
export const layerAt = (cells: number): number => Math.round(cells - 1.7e-4);

/** A cell is filled where its centre lies in a body. There may be none. */
export function filledCells(grid: PlacedGrid, bodies: TriMesh[], perBody: boolean) {
  const [origin, step, count] = [originOf(grid), stepsOf(grid), countsOf(grid)];
  const strides = [1, grid.nx, grid.nx * grid.ny];
  const cell = new Uint8Array(grid.nx * grid.ny * grid.nz);
  const owner = perBody ? new Int16Array(cell.length) : null;
  function fill(body: TriMesh, index: number, axis: number): void {
    const [u, v, stride] = [(axis + 1) % 3, (axis + 2) % 3, strides[axis]];
    const inCells = (at: number) => (at - origin[axis]) / step[axis];
    const layer = (at: number) => clamp(layerAt(inCells(at)), 0, count[axis]);
    eachSpan(body, { axis, origin, step, count }, (ray, from, to) => {
      let [k, end] = [layer(from), layer(to)];
      if (owner && end <= k && to - from > 1e-9) {
        k = clamp(Math.floor(inCells((from + to) / 2)), 0, count[axis] - 1);
        end = k + 1;
      }
      const first = (ray % count[u]) * strides[u] + Math.floor(ray / count[u]) * strides[v];
      for (let c = first + k * stride; k < end; k++, c += stride) {
        if (owner && !cell[c]) owner[c] = index;
        cell[c] = 1;
      }
    });
  }
  // Upright rays pass beside a thin fin or wall.
  for (const [index, body] of bodies.entries())
    for (const axis of owner ? [2, 0, 1] : [2]) fill(body, index, axis);
  return { cell, owner };
}

/** Nodes are numbered as the elements first use them. `owner` is by cell. */
export function meshOfCells(grid: PlacedGrid, cell: Uint8Array, owner: Int16Array | null = null): VoxelMesh {
  const { nx, ny, nz, hx, hy, hz, x0, y0, z0 } = grid;
  const [row, sheet] = [nx + 1, (nx + 1) * (ny + 1)];
  const corners = SGN.map(([i, j, k]) => (i + 1 + (j + 1) * row + (k + 1) * sheet) / 2);
  let [nel, nnode] = [0, 0];
  for (let c = 0; c < cell.length; c++) if (cell[c]) nel++;
  const nodeId = new Int32Array(sheet * (nz + 1)).fill(-1);
  const elems = new Int32Array(8 * nel);
  for (let k = 0, c = 0, at = 0; k < nz; k++)
    for (let j = 0; j < ny; j++)
      for (let i = 0; i < nx; i++, c++)
        if (cell[c])
          for (let a = 0; a < 8; a++) {
            const g = i + j * row + k * sheet + corners[a];
            if (nodeId[g] < 0) nodeId[g] = nnode++;
            elems[at++] = nodeId[g];
          }
  const nodes = new Float64Array(3 * nnode);
  for (let k = 0, g = 0; k <= nz; k++)
    for (let j = 0; j <= ny; j++)
      for (let i = 0; i <= nx; i++, g++) {
        const at = 3 * nodeId[g];
        if (at < 0) continue;
        nodes[at] = x0 + i * hx;
        nodes[at + 1] = y0 + j * hy;
        nodes[at + 2] = z0 + k * hz;
      }
  const elemBody = owner?.filter((_, c) => cell[c]) ?? null;
  const h = Math.min(hx, hy, hz);
  return { nx, ny, nz, hx, hy, hz, h, x0, y0, z0, cell, nodeId, nodes, elems, nel, nnode, elemBody };
}
