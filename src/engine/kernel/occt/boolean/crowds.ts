// Tools that lie in each other as spokes do in a hub. The kernel crosses each with all others: over 32 bars it takes most of
// a minute and half of its memory, and over 48 it crashes. A few at a time they take a second.
import type { KernelShape } from '../../types';
import { distance, pairsThatMayMeet } from '../measure';
import { attempt } from '../runtime';

/** So many others a tool of a crowd meets on average, at least. */
const CROWDED = 8;
/** So many pairs are looked at: the boxes of slanted bars side by side meet as well. */
const TRIED = 3;
const TOUCHING = 1e-4;

export function isCrowd(tools: readonly KernelShape[]): boolean {
  if (tools.length <= CROWDED) return false;
  const many = (tools.length * CROWDED) / 2;
  const pairs = pairsThatMayMeet(tools, many);
  if (pairs.length < many) return false;
  const tried = Array.from({ length: TRIED }, (_, i) => pairs[Math.floor(((i + 0.5) * many) / TRIED)]);
  return tried.filter(([a, b]) => attempt(() => distance(a, b))! < TOUCHING).length > TRIED / 2;
}
