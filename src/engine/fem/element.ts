// The eight-node box element. Strains and stresses run xx, yy, zz, xy, yz, zx, with engineering shear.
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

/** 24 × 24, fully integrated. */
export function hexStiffness(size: CellSize, E: number, nu: number): Float64Array {
  const { lambda, G } = lame({ E, nu });
  const Q = gradientProducts(size);
  return Q.map((own, at) => {
    const [a, k, b, l] = [Math.floor(at / 72), Math.floor(at / 24) % 3, Math.floor((at % 24) / 3), at % 3];
    return lambda * own + G * (Q[24 * (3 * a + l) + 3 * b + k] + (k === l ? trace(Q, a, b) : 0));
  });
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

/** Adds `weight` · Bᵀ s to the forces at the element's nodes: the transpose of `elemStrain`. */
export function addStressForces(
  elems: Int32Array,
  forces: Float64Array,
  e: number,
  g: Float64Array,
  s: Float64Array,
  weight: number,
): void {
  for (let a = 0; a < 8; a++) {
    const n = 3 * elems[8 * e + a];
    // biome-ignore format: a vector
    const dx = weight * g[3 * a], dy = weight * g[3 * a + 1], dz = weight * g[3 * a + 2];
    forces[n] += dx * s[0] + dy * s[3] + dz * s[5];
    forces[n + 1] += dx * s[3] + dy * s[1] + dz * s[4];
    forces[n + 2] += dx * s[5] + dy * s[4] + dz * s[2];
  }
}
