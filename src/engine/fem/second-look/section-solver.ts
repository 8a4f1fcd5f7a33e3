// One kind of movement of a section, in it or along the way: its matrix is factorised once for all places.
import { Arena } from '../solver/arena';
import { FLAT_NODES, type SectionCells } from './section-cells';

/** Fills in what is not held of the displacements, under forces. */
export type SectionSolver = (u: Float64Array, forces: Float64Array) => void;

/** `matrices` has a square one for each live cell, with `comps` rows a node. */
export function sectionSolver(cells: SectionCells, comps: number, matrices: Float64Array[]): SectionSolver {
  const { nodes, held, n } = cells;
  const size = FLAT_NODES * comps;
  const used = new Uint8Array(held.length);
  for (const node of nodes) used[node] = 1;
  const row = new Int32Array(held.length * comps).fill(-1);
  const [wide, high] = [2 * n[0] + 1, 2 * n[1] + 1];
  let rows = 0;
  for (let k = 0; k < held.length; k++) {
    // Along the shorter side first, for a narrow band.
    const node = wide <= high ? k : (k % high) * wide + Math.floor(k / high);
    if (used[node] && !held[node]) for (let q = 0; q < comps; q++) row[comps * node + q] = rows++;
  }
  const entries = new Int32Array(matrices.length * size);
  for (let i = 0; i < entries.length; i++) entries[i] = comps * nodes[Math.floor(i / comps)] + (i % comps);
  const first = new Int32Array(rows).fill(rows);
  for (let from = 0; from < entries.length; from += size) {
    let lowest = rows;
    for (let i = from; i < from + size; i++) {
      const r = row[entries[i]];
      if (r >= 0 && r < lowest) lowest = r;
    }
    for (let i = from; i < from + size; i++) {
      const r = row[entries[i]];
      if (r >= 0 && lowest < first[r]) first[r] = lowest;
    }
  }
  let length = 0;
  const start = first.map((from, r) => (length += r - from + 1) - r - 1);
  const arena = new Arena(8 * (length + rows) + 8 * rows + 4096);
  const matrix = arena.reals(length);
  const atEdge: number[] = [];
  for (const [e, K] of matrices.entries()) {
    const from = e * size;
    let isAtEdge = false;
    for (let i = 0; i < size; i++) {
      const r = row[entries[from + i]];
      if (r < 0) isAtEdge = true;
      else
        for (let j = 0; j < size; j++) {
          const c = row[entries[from + j]];
          if (c >= 0 && c <= r) matrix[start[r] + c] += K[i * size + j];
        }
    }
    if (isAtEdge) atEdge.push(e);
  }
  const firstAt = arena.integers(first).byteOffset;
  const rowsAt = arena.integers(start.map(at => matrix.byteOffset + 8 * at)).byteOffset;
  const x = arena.reals(rows);
  arena.loops.factor(rows, firstAt, rowsAt);
  return (u, forces) => {
    for (let i = 0; i < row.length; i++) if (row[i] >= 0) x[row[i]] = forces[i];
    for (const e of atEdge) {
      const K = matrices[e];
      for (let j = 0; j < size; j++) {
        const at = entries[e * size + j];
        if (row[at] >= 0 || !u[at]) continue;
        for (let i = 0; i < size; i++) {
          const r = row[entries[e * size + i]];
          if (r >= 0) x[r] -= K[i * size + j] * u[at];
        }
      }
    }
    arena.loops.substitute(rows, firstAt, rowsAt, x.byteOffset);
    for (let i = 0; i < row.length; i++) if (row[i] >= 0) u[i] = x[row[i]];
  };
}
