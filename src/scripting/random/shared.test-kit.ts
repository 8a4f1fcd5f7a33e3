// For tests: what all makers of parts draw with.
import type { Dice } from '../../base/dice.test-kit';
import type { Vec2, Vec3 } from '../../base/vec';
import type { ScriptApi } from '../api';
import type { Field } from './fields.test-kit';

// biome-ignore format: a list

/** One field for each body. `kind` draws what the part is, `size` only its numbers. */
export type Maker = (kn: ScriptApi, kind: Dice, size: Dice) => Field[];

export const Z: Vec3 = [0, 0, 1];
export const circle = (n: number, r: number, from = 0): Vec2[] =>
  Array.from({ length: n }, (_, i) => {
    const a = from + (2 * Math.PI * i) / n;
    return [r * Math.cos(a), r * Math.sin(a)];
  });
export const line = (a: Vec3, b: Vec3): [number, Vec3] => {
  const way: Vec3 = [b[0] - a[0], b[1] - a[1], b[2] - a[2]];
  return [Math.hypot(...way), way];
};
