/** The value, or the bound that it lies beyond; `low` where the bounds cross. */
export const clamp = (value: number, low: number, high: number): number =>
  Math.max(low, Math.min(high, value));

export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;
export const toDegrees = (radians: number): number => (radians * 180) / Math.PI;

/** Rounded to a number of decimals; never minus zero, which would be written as another text. */
export const roundTo = (value: number, decimals: number): number => Number(value.toFixed(decimals)) + 0;

/** The numbers from 0 to 1 in `n` equal steps, both ends included. */
export const inSteps = (n: number): number[] => Array.from({ length: n + 1 }, (_, i) => i / n);
