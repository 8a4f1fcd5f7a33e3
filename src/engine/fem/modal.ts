// Natural frequencies by subspace iteration with lumped masses. A whole block of vectors is iterated, so
// both of two equal modes are found.
import { genEig, squareOf } from './eigen';
import { cellVolume, type Elastic } from './element';
import type { VoxelMesh } from './mesh/voxelize';
import { system } from './solver/system';
import { addScaled, clearWhere, inner, largest, lengths, startVector } from './solver/vectors';

export interface ModeShape {
  /** Hz */
  freq: number;
  /** Of unit modal mass. */
  u: Float64Array;
  disp: Float64Array;
  maxDisp: number;
}

export interface ModalSolution {
  modes: ModeShape[];
  floating: number;
  converged: boolean;
}

export interface PassOptions<Estimate> {
  iterations?: number;
  /** After each pass; true stops. */
  progress?: (pass: number, estimate: Estimate) => unknown;
}

/** Tonnes on each DOF, which agree with N, mm and s. `rho` in kg/mm³. */
export function lumpedMass(mesh: VoxelMesh, rho: number): Float64Array {
  const M = new Float64Array(3 * mesh.nnode);
  const share = (cellVolume(mesh) * rho) / 8000;
  for (const [at, node] of mesh.elems.entries())
    for (let q = 0; q < 3; q++) M[3 * node + q] += share * (mesh.share?.[at >> 3] ?? 1);
  return M;
}

export function combine(vectors: Float64Array[], shares: number[]): Float64Array {
  const sum = new Float64Array(vectors[0].length);
  for (const [i, vector] of vectors.entries()) addScaled(sum, shares[i], vector);
  return sum;
}

export const hertz = (eigenvalue: number): number => Math.sqrt(Math.max(0, eigenvalue)) / (2 * Math.PI);

export function solveModal(
  mesh: VoxelMesh,
  mat: Elastic & { rho: number },
  fixedDofs: Iterable<number>,
  nModes = 6,
  { iterations = 12, progress }: PassOptions<number[]> = {},
): ModalSolution {
  const sys = system(mesh, mat, fixedDofs);
  const M = lumpedMass(mesh, mat.rho);
  const inertia = (x: Float64Array) => {
    const f = new Float64Array(x.length);
    for (let i = 0; i < f.length; i++) f[i] = M[i] * x[i];
    return f;
  };
  const elastic = (x: Float64Array) => {
    const f = new Float64Array(x.length);
    sys.K(x, f);
    return f;
  };
  const size = Math.min(nModes + 4, sys.n - sys.fixed.reduce((sum, held) => sum + held, 0));
  let block = Array.from({ length: size }, (_, j) =>
    clearWhere(startVector(sys.n, 1234 + 97 * j), sys.fixed),
  );
  let [values, converged] = [[] as number[], false];
  for (let pass = 0; pass < iterations && !converged; pass++) {
    let solved = true;
    const [next, masses]: Float64Array[][] = [[], []];
    block.forEach((x, j) => {
      // A vector that is nearly a mode is nearly its own answer.
      const y = pass ? combine([x], [1 / values[j]]) : new Float64Array(sys.n);
      solved = sys.solve(inertia(x), y, { tol: 1e-4, maxIter: 400 }).residual < 1e-3 && solved;
      // Else all would lean towards the lowest mode, beyond what rounding can take apart.
      for (const [i, other] of next.entries())
        addScaled(y, -inner(y, masses[i]) / inner(other, masses[i]), other);
      next.push(y);
      masses.push(inertia(y));
    });
    const projected = (forces: Float64Array[]) => {
      const lower = squareOf(size, (i, j) => (j > i ? 0 : inner(next[i], forces[j])));
      return squareOf(size, (i, j) => lower[Math.max(i, j)][Math.min(i, j)]);
    };
    const { vals, vecs } = genEig(projected(next.map(elastic)), projected(masses));
    block = vecs.map(shares => combine(next, shares));
    const wanted = vals.slice(0, nModes);
    converged =
      solved && pass >= 2 && wanted.every((value, j) => Math.abs(value - values[j]) <= 0.001 * value);
    values = vals;
    if (progress?.(pass, wanted) === true || !solved) break;
  }
  const modes = block.slice(0, nModes).map((u, j) => {
    const disp = lengths(u);
    return { freq: hertz(values[j]), u, disp, maxDisp: largest(disp) };
  });
  return { modes, floating: sys.floating, converged };
}
