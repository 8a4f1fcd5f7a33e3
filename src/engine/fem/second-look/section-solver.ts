// One kind of movement of a section, in it or along the way: its matrix is factorised once for all places.
import { Arena } from '../solver/arena';
import { narrowBytes, narrowMatrix, outlineOf } from '../solver/narrow';
import { FLAT_NODES, type SectionCells } from './section-cells';

/** Fills in what is not held of the displacements, under forces. */
export type SectionSolver = (u: Float64Array, forces: Float64Array) => void;

/** `stiffness` has a square matrix for each live cell, with `comps` rows a node. */
export function sectionSolver(cells: SectionCells, comps: number, stiffness: Float64Array[]): SectionSolver {
  const { nodes } = cells;
  const { row, rows } = rowsOf(cells, comps);
  const size = FLAT_NODES * comps;
  const entries = stiffness.map((_, e) =>
    Int32Array.from(
      { length: size },
      (__, i) => comps * nodes[FLAT_NODES * e + Math.floor(i / comps)] + (i % comps),
    ),
  );
  const rowsIn = entries.map(own => own.map(at => row[at]));
  const outline = outlineOf(rows, see => rowsIn.forEach(see));
  const matrix = narrowMatrix(outline, new Arena(narrowBytes(outline) + 4096));
  for (const [e, K] of stiffness.entries()) matrix.add(rowsIn[e], K);
  const atEdge = [...rowsIn.keys()].filter(e => rowsIn[e].includes(-1));
  const { x, solve } = matrix.factorise();
  return (u, forces) => {
    for (let i = 0; i < row.length; i++) if (row[i] >= 0) x[row[i]] = forces[i];
    // What is held pulls at what is not.
    for (const e of atEdge)
      for (let j = 0; j < size; j++) {
        const moved = rowsIn[e][j] < 0 ? u[entries[e][j]] : 0;
        if (moved)
          for (let i = 0; i < size; i++) {
            const r = rowsIn[e][i];
            if (r >= 0) x[r] -= stiffness[e][i * size + j] * moved;
          }
      }
    solve();
    for (let i = 0; i < row.length; i++) if (row[i] >= 0) u[i] = x[row[i]];
  };
}

/** The row of each displacement, or -1; along the shorter side first, for a narrow band. */
function rowsOf({ nodes, held, n }: SectionCells, comps: number) {
  const used = new Uint8Array(held.length);
  for (const node of nodes) used[node] = 1;
  const row = new Int32Array(held.length * comps).fill(-1);
  const [wide, high] = [2 * n[0] + 1, 2 * n[1] + 1];
  let rows = 0;
  for (let k = 0; k < held.length; k++) {
    const node = wide <= high ? k : (k % high) * wide + Math.floor(k / high);
    if (used[node] && !held[node]) for (let q = 0; q < comps; q++) row[comps * node + q] = rows++;
  }
  return { row, rows };
}
