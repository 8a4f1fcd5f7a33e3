/**
 * Solves a dense square system, overwriting both arguments. Unknowns that a singular system leaves
 * open become 0, so that there always is an answer.
 */
export function gaussSolve(A: number[][], b: number[]): number[] {
  const n = b.length;
  for (let k = 0; k < n; k++) {
    let pivot = k;
    for (let r = k + 1; r < n; r++) if (Math.abs(A[r][k]) > Math.abs(A[pivot][k])) pivot = r;
    if (Math.abs(A[pivot][k]) < 1e-14) continue;
    [A[k], A[pivot]] = [A[pivot], A[k]];
    [b[k], b[pivot]] = [b[pivot], b[k]];
    for (let r = k + 1; r < n; r++) {
      const factor = A[r][k] / A[k][k];
      if (!factor) continue;
      for (let c = k; c < n; c++) A[r][c] -= factor * A[k][c];
      b[r] -= factor * b[k];
    }
  }
  const x = new Array<number>(n).fill(0);
  for (let k = n - 1; k >= 0; k--) {
    if (Math.abs(A[k][k]) < 1e-14) continue;
    let sum = b[k];
    for (let c = k + 1; c < n; c++) sum -= A[k][c] * x[c];
    x[k] = sum / A[k][k];
  }
  return x;
}
