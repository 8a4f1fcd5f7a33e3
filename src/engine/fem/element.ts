// The eight-node box element. Strains and stresses run xx, yy, zz, xy, yz, zx, with engineering shear.
// Its straight edges alone would be too stiff in bending, so each displacement also has a parabola over the cell
// along each axis, 0 at the corners' planes. Their heights follow from the corners: the matrix stays 24 × 24.
import type { Vec3 } from '../../base/vec';

export interface CellSize {
  hx: number;
  hy: number;
  hz: number;
}

export interface Elastic {
  /** MPa */
  E: number;
  nu: number;
}

/** Row by row, for a cell of these sizes. */
export type ElementMatrix = (hx: number, hy: number, hz: number) => Float64Array;

/** The corners in natural coordinates: round the bottom, then round the top. */
// biome-ignore format: a table
export const SGN: Vec3[] = [
  [-1, -1, -1], [1, -1, -1], [1, 1, -1], [-1, 1, -1],
  [-1, -1, 1], [1, -1, 1], [1, 1, 1], [-1, 1, 1],
];

const SIDES = [-1 / Math.sqrt(3), 1 / Math.sqrt(3)];
export const GAUSS: Vec3[] = SIDES.flatMap(x => SIDES.flatMap(y => SIDES.map((z): Vec3 => [x, y, z])));

export const cellVolume = ({ hx, hy, hz }: CellSize): number => hx * hy * hz;

/** d/dx, d/dy and d/dz of each corner's shape function at a point in natural coordinates. */
export const gradients = ({ hx, hy, hz }: CellSize, [x, y, z]: Vec3 = [0, 0, 0]): Float64Array =>
  new Float64Array(
    SGN.flatMap(([a, b, c]) => [
      (a * (1 + b * y) * (1 + c * z)) / (4 * hx),
      (b * (1 + a * x) * (1 + c * z)) / (4 * hy),
      (c * (1 + a * x) * (1 + b * y)) / (4 * hz),
    ]),
  );

/** The integrals of ∂N_a/∂x_k · ∂N_b/∂x_l over the cell, at 24 · (3a + k) + 3b + l. */
export function gradientProducts(size: CellSize): Float64Array {
  const Q = new Float64Array(576);
  const weight = cellVolume(size) / 8;
  for (const point of GAUSS) {
    const g = gradients(size, point);
    for (let i = 0; i < 24; i++) for (let j = 0; j < 24; j++) Q[24 * i + j] += weight * g[i] * g[j];
  }
  return Q;
}

export const lame = ({ E, nu }: Elastic) => ({
  lambda: (E * nu) / ((1 + nu) * (1 - 2 * nu)),
  G: E / (2 * (1 + nu)),
  bulk: E / (3 * (1 - 2 * nu)),
});

const trace = (Q: Float64Array, a: number, b: number) =>
  Q[72 * a + 3 * b] + Q[72 * a + 3 * b + 25] + Q[72 * a + 3 * b + 50];

/** The strain that a displacement `q` has from its derivative along an axis, at [q][axis]. */
const STRAIN = [[0, 3, 5], [3, 1, 4], [5, 4, 2]]; // biome-ignore format: a table

/** What follows from the displacements of an element's corners, 24 numbers a row, and from their growth, 8 a row. */
export interface CellMaps {
  /** The strain at each Gauss point: six rows. */
  strain: Float64Array[];
  swelling: Float64Array[];
  /** The heights of the parabolas, in the order 3 · axis + displacement. */
  heights: Float64Array;
}

const plainStrain = (size: CellSize, point: Vec3): Float64Array => {
  const [g, B] = [gradients(size, point), new Float64Array(144)];
  for (let a = 0; a < 8; a++)
    for (let q = 0; q < 3; q++)
      for (let axis = 0; axis < 3; axis++) B[24 * STRAIN[q][axis] + 3 * a + q] += g[3 * a + axis];
  return B;
};

export const shapesAt = (point: Vec3): number[] =>
  SGN.map(corner => corner.reduce((product, side, q) => (product * (1 + side * point[q])) / 2, 1));

export function cellMaps(size: CellSize, mat: Elastic): CellMaps {
  const { lambda, G, bulk } = lame(mat);
  const steps = [size.hx, size.hy, size.hz];
  const strain = GAUSS.map(point => plainStrain(size, point));
  const stress = strain.map(B => hookeRows(mat, B));
  const swelling = strain.map(() => new Float64Array(48));
  const heights = new Float64Array(216);
  for (let mode = 0; mode < 9; mode++) {
    const [axis, q] = [Math.floor(mode / 3), mode % 3];
    const row = STRAIN[q][axis];
    // At this height the parabola's own strain finds no stress to work against.
    const share = (3 * steps[axis]) / (32 * (q === axis ? lambda + 2 * G : G));
    const [height, warm] = [heights.subarray(24 * mode, 24 * mode + 24), new Float64Array(8)];
    for (const [p, point] of GAUSS.entries()) {
      for (let i = 0; i < 24; i++) height[i] += share * point[axis] * stress[p][24 * row + i];
      if (q === axis)
        for (const [a, shape] of shapesAt(point).entries()) warm[a] -= share * point[axis] * 3 * bulk * shape;
    }
    for (const [p, point] of GAUSS.entries()) {
      const slope = (-4 * point[axis]) / steps[axis];
      for (let i = 0; i < 24; i++) strain[p][24 * row + i] += slope * height[i];
      for (let a = 0; a < 8; a++) swelling[p][8 * row + a] += slope * warm[a];
    }
  }
  return { strain, swelling, heights };
}

/** Strains to stresses, for six rows of any length. */
export function hookeRows(mat: Elastic, strain: Float64Array): Float64Array {
  const { lambda, G } = lame(mat);
  const n = strain.length / 6;
  return strain.map((own, at) => {
    if (at >= 3 * n) return G * own;
    const column = at % n;
    return lambda * (strain[column] + strain[column + n] + strain[column + 2 * n]) + 2 * G * own;
  });
}

/** 24 × 24, fully integrated. */
export function hexStiffness(size: CellSize, E: number, nu: number): Float64Array {
  const K = new Float64Array(576);
  const weight = cellVolume(size) / 8;
  for (const B of cellMaps(size, { E, nu }).strain) {
    const S = hookeRows({ E, nu }, B);
    for (let r = 0; r < 144; r += 24)
      for (let i = 0; i < 24; i++) for (let j = 0; j < 24; j++) K[24 * i + j] += weight * B[r + i] * S[r + j];
  }
  return K;
}

export const hexKFor =
  (E: number, nu: number): ElementMatrix =>
  (hx, hy, hz) =>
    hexStiffness({ hx, hy, hz }, E, nu);

/** 8 × 8; `k` in W/(mm·°C). */
export function hexConductivity(size: CellSize, k: number): Float64Array {
  const Q = gradientProducts(size);
  return new Float64Array(64).map((_, at) => k * trace(Q, at >> 3, at & 7));
}

/** Writes the strain of element `e` at the point whose `gradients` are given. */
export function elemStrain(
  elems: Int32Array,
  u: Float64Array,
  e: number,
  g: Float64Array,
  out: Float64Array,
) {
  // biome-ignore format: six sums
  let xx = 0, yy = 0, zz = 0, xy = 0, yz = 0, zx = 0;
  for (let a = 0; a < 8; a++) {
    const n = 3 * elems[8 * e + a];
    // biome-ignore format: two vectors
    const x = u[n], y = u[n + 1], z = u[n + 2], dx = g[3 * a], dy = g[3 * a + 1], dz = g[3 * a + 2];
    xx += dx * x;
    yy += dy * y;
    zz += dz * z;
    xy += dy * x + dx * y;
    yz += dz * y + dy * z;
    zx += dx * z + dz * x;
  }
  out[0] = xx;
  out[1] = yy;
  out[2] = zz;
  out[3] = xy;
  out[4] = yz;
  out[5] = zx;
}

/** As `elemStrain`, from a `strain` of `cellMaps`. */
export function pointStrain(
  elems: Int32Array,
  u: Float64Array,
  e: number,
  B: Float64Array,
  out: Float64Array,
): void {
  out.fill(0);
  for (let a = 0, i = 0; a < 8; a++)
    for (let at = 3 * elems[8 * e + a], end = at + 3; at < end; at++, i++)
      for (let r = 0, from = i; r < 6; r++, from += 24) out[r] += B[from] * u[at];
}

/** Adds `weight` · Bᵀ s to the forces at the element's nodes: the transpose of `pointStrain`. */
export function addStressForces(
  elems: Int32Array,
  forces: Float64Array,
  e: number,
  B: Float64Array,
  s: Float64Array,
  weight: number,
): void {
  for (let a = 0, i = 0; a < 8; a++)
    for (let at = 3 * elems[8 * e + a], end = at + 3; at < end; at++, i++) {
      let force = 0;
      for (let r = 0, from = i; r < 6; r++, from += 24) force += B[from] * s[r];
      forces[at] += weight * force;
    }
}
