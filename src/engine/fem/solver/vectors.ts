// Sums over long vectors.

export function inner(a: Float64Array, b: Float64Array): number {
  let sum = 0;
  for (let i = 0; i < a.length; i++) sum += a[i] * b[i];
  return sum;
}

export const norm2 = (a: Float64Array): number => Math.sqrt(inner(a, a));

/** y += factor · x */
export function addScaled(y: Float64Array, factor: number, x: Float64Array): void {
  for (let i = 0; i < y.length; i++) y[i] += factor * x[i];
}

export function scaleBy(x: Float64Array, factor: number): Float64Array {
  for (let i = 0; i < x.length; i++) x[i] *= factor;
  return x;
}

export function clearWhere(x: Float64Array, mask: Uint8Array): Float64Array {
  for (let i = 0; i < x.length; i++) if (mask[i]) x[i] = 0;
  return x;
}

/** The places of the first smallest and the first largest value. */
export function extremesAt(values: ArrayLike<number>): [min: number, max: number] {
  let [low, high] = [0, 0];
  for (let i = 1; i < values.length; i++) {
    if (values[i] < values[low]) low = i;
    if (values[i] > values[high]) high = i;
  }
  return [low, high];
}

export const smallest = (values: ArrayLike<number>): number => values[extremesAt(values)[0]] ?? 0;
export const largest = (values: ArrayLike<number>): number => values[extremesAt(values)[1]] ?? 0;

/** The length of each three in a row. */
export function lengths(u: Float64Array): Float64Array {
  const out = new Float64Array(u.length / 3);
  for (let n = 0; n < out.length; n++)
    out[n] = Math.sqrt(u[3 * n] ** 2 + u[3 * n + 1] ** 2 + u[3 * n + 2] ** 2);
  return out;
}

/** Values between -0.5 and 0.5, the same for the same seed. */
export function startVector(length: number, seed: number): Float64Array {
  const x = new Float64Array(length);
  for (let i = 0; i < length; i++) {
    seed = (Math.imul(seed, 1103515245) + 12345) & 0x7fffffff;
    x[i] = seed / 2147483647 - 0.5;
  }
  return x;
}
