// Many polylines in two arrays, which go from worker to worker at no cost.
import type { Vec2 } from '../../base/vec';

export interface Lines {
  /** How many points each one has. */
  counts: Uint32Array;
  /** All points, x and y by turns. */
  at: Float64Array;
}

export function packed(lines: Vec2[][]): Lines {
  const counts = Uint32Array.from(lines, line => line.length);
  const at = new Float64Array(2 * counts.reduce((sum, n) => sum + n, 0));
  let i = 0;
  for (const line of lines)
    for (const [x, y] of line) {
      at[i++] = x;
      at[i++] = y;
    }
  return { counts, at };
}

export function unpacked({ counts, at }: Lines): Vec2[][] {
  let i = 0;
  return Array.from(counts, length => Array.from({ length }, (): Vec2 => [at[i++], at[i++]]));
}
