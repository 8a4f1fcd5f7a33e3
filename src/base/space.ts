// How far a design reaches. Beyond it no part lies: a number that large comes from a slip or a damaged file.

/** A hundred kilometres, in millimetres. */
export const FARTHEST = 1e8;

/** Whether all numbers of a point are in reach; what is no number is not. */
export const isInReach = (p: readonly number[]): boolean => p.every(v => Math.abs(v) <= FARTHEST);
