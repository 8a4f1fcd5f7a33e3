// The small dense eigenproblem that a large one is projected on.

export type Matrix = number[][];

export const squareOf = (n: number, entry: (i: number, j: number) => number): Matrix =>
  Array.from({ length: n }, (_, i) => Array.from({ length: n }, (_, j) => entry(i, j)));

function sum(n: number, term: (k: number) => number): number {
  let total = 0;
  for (let k = 0; k < n; k++) total += term(k);
  return total;
}

/** L⁻¹ of M = L Lᵀ. */
function inverseFactor(M: Matrix): Matrix {
  const [L, inverse] = [squareOf(M.length, () => 0), squareOf(M.length, () => 0)];
  for (let i = 0; i < M.length; i++) {
    for (let j = 0; j < i; j++) L[i][j] = (M[i][j] - sum(j, k => L[i][k] * L[j][k])) / L[j][j];
    L[i][i] = Math.sqrt(Math.max(M[i][i] - sum(i, k => L[i][k] ** 2), 1e-15 * M[i][i], 1e-300));
    for (let j = 0; j <= i; j++)
      inverse[i][j] = (+(i === j) - sum(i, k => L[i][k] * inverse[k][j])) / L[i][i];
  }
  return inverse;
}

/** Cyclic Jacobi rotations make A diagonal; the rows of V turn with it. */
function diagonalise(A: Matrix, V: Matrix): void {
  for (let sweep = 0, turned = true; turned && sweep < 60; sweep++) {
    turned = false;
    for (let p = 0; p < A.length; p++)
      for (let r = p + 1; r < A.length; r++) {
        if (!(A[p][r] ** 2 > 1e-28 * Math.abs(A[p][p] * A[r][r]))) continue;
        turned = true;
        const theta = (A[r][r] - A[p][p]) / (2 * A[p][r]);
        const t = (theta < 0 ? -1 : 1) / (Math.abs(theta) + Math.hypot(theta, 1));
        const [c, s] = [1 / Math.hypot(t, 1), t / Math.hypot(t, 1)];
        for (const row of A) [row[p], row[r]] = [c * row[p] - s * row[r], s * row[p] + c * row[r]];
        for (const rows of [A, V])
          [rows[p], rows[r]] = [
            rows[p].map((value, k) => c * value - s * rows[r][k]),
            rows[p].map((value, k) => s * value + c * rows[r][k]),
          ];
      }
  }
}

/** K v = λ M v for symmetric K and positive definite M: ascending values, and vectors with vᵀ M v = 1. */
export function genEig(K: Matrix, M: Matrix): { vals: number[]; vecs: Matrix } {
  const n = K.length;
  const V = inverseFactor(M);
  const half = squareOf(n, (i, j) => sum(n, k => V[i][k] * K[k][j]));
  const A = squareOf(n, (i, j) => sum(n, k => half[i][k] * V[j][k]));
  diagonalise(A, V);
  const order = A.map((_, i) => i).sort((i, j) => A[i][i] - A[j][j]);
  return { vals: order.map(i => A[i][i]), vecs: order.map(i => V[i]) };
}
