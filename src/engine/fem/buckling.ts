// Linear buckling: K φ = -λ KG φ. Lanczos vectors find both ends of the spectrum at once, where inverse
// iteration would swing between a load factor and its negative, as a beam bent sideways has them.
import { genEig, squareOf } from './eigen';
import { type Elastic, gradientProducts } from './element';
import type { VoxelMesh } from './mesh/voxelize';
import { combine, type PassOptions } from './modal';
import { system } from './solver/system';
import { addScaled, clearWhere, inner, largest, lengths, scaleBy, startVector } from './solver/vectors';
import { elementStrains, hooke } from './stress';

export interface BucklingSolution {
  /** The loads times this buckle the part; negative when they have to be reversed. */
  lambda: number;
  /** Its largest displacement is 1. */
  mode: Float64Array;
  disp: Float64Array;
  iterations: number;
  floating: number;
  converged: boolean;
}

/** The loads as they are matter more than reversed ones, unless these buckle the part this much sooner. */
const REVERSED_SOONER = 20;
/** Fewer vectors may not have seen the other end of the spectrum. */
const LEAST_VECTORS = 8;

// biome-ignore format: the axes of the six components
const AXES = [[0, 0], [1, 1], [2, 2], [0, 1], [1, 2], [2, 0]];

/** x ↦ -KG x under these element stresses. */
function softening(mesh: VoxelMesh, s: Float64Array): (x: Float64Array) => Float64Array {
  const products = gradientProducts(mesh);
  const Q = new Float64Array(6 * 64).map((_, at) => {
    const [pair, [k, l]] = [Math.floor(at / 6), AXES[at % 6]];
    const corner = 72 * (pair >> 3) + 3 * (pair & 7);
    return products[corner + 24 * k + l] + (k === l ? 0 : products[corner + 24 * l + k]);
  });
  return x => {
    const y = new Float64Array(x.length);
    for (let e = 0; e < mesh.nel; e++)
      for (let a = 0; a < 8; a++)
        for (let b = 0; b < a; b++) {
          let h = 0;
          for (let q = 0; q < 6; q++) h += s[6 * e + q] * Q[6 * (8 * a + b) + q];
          // The rows sum to zero, so only differences count.
          for (let i = 3 * mesh.elems[8 * e + a], j = 3 * mesh.elems[8 * e + b], q = 0; q < 3; q++) {
            const force = h * (x[i + q] - x[j + q]);
            y[i + q] += force;
            y[j + q] -= force;
          }
        }
    return y;
  };
}

/** `u0` are the displacements under the loads. */
export function solveBuckling(
  mesh: VoxelMesh,
  mat: Elastic,
  fixedDofs: Iterable<number>,
  u0: Float64Array,
  { iterations = 40, progress }: PassOptions<number> = {},
): BucklingSolution {
  const sys = system(mesh, mat, fixedDofs);
  const stress = hooke(mat, elementStrains(mesh, u0));
  // A cell that the surface cuts is softened by its share, as it is stiff by it, or it would buckle by itself.
  const { share } = mesh;
  if (share) for (let at = 0; at < stress.length; at++) stress[at] *= share[Math.floor(at / 6)];
  const soften = softening(mesh, stress);
  const basis: Float64Array[] = [];
  const rows: number[][] = [];
  const Ky = new Float64Array(sys.n);
  let load = soften(clearWhere(startVector(sys.n, 99), sys.fixed));
  let [lambda, shares, converged] = [Infinity, [] as number[], false];
  while (basis.length < iterations && !converged) {
    const y = new Float64Array(sys.n);
    if (sys.solve(load, y, { tol: 1e-5, maxIter: 1500 }).residual > 1e-3) break;
    for (let twice = 0; twice < 2; twice++) {
      sys.K(y, Ky);
      for (const other of basis) addScaled(y, -inner(Ky, other), other);
    }
    const energy = inner(y, Ky);
    if (!(energy > 0)) break;
    basis.push(scaleBy(y, 1 / Math.sqrt(energy)));
    load = soften(y);
    rows.push(basis.map(other => inner(other, load)));
    const n = basis.length;
    const { vals, vecs } = genEig(
      squareOf(n, (i, j) => rows[Math.max(i, j)][Math.min(i, j)]),
      squareOf(n, (i, j) => +(i === j)),
    );
    const end = REVERSED_SOONER * vals[n - 1] >= -vals[0] ? n - 1 : 0;
    converged = n >= LEAST_VECTORS && Math.abs(lambda * vals[end] - 1) < 1e-5;
    [lambda, shares] = [1 / vals[end], vecs[end]];
    if (progress?.(n - 1, lambda) === true) break;
  }
  const mode = basis.length ? combine(basis, shares) : new Float64Array(sys.n);
  scaleBy(mode, 1 / (largest(lengths(mode)) || 1));
  return { lambda, mode, disp: lengths(mode), iterations: basis.length, floating: sys.floating, converged };
}
