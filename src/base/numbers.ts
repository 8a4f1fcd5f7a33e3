/** The value, or the bound that it lies beyond; `low` where the bounds cross. */
export const clamp = (value: number, low: number, high: number): number =>
  Math.max(low, Math.min(high, value));
