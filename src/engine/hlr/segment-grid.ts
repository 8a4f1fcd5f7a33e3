// The segments of many lines, by the square in which they lie.
import { addTo } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import { add, dist, mul, sub } from '../../base/vec2';

export const between = (a: Vec2, b: Vec2, t: number): Vec2 => add(a, mul(sub(b, a), t));

export class SegmentGrid {
  protected readonly cells = new Map<number, [Vec2, Vec2][]>();

  constructor(private readonly size: number) {}

  /**
   * A neighbouring square's key differs by 1 for the row and by 4096 for the column;
   * `Crossings.first` steps to its neighbours with these same numbers.
   */
  protected cellOf([x, y]: Vec2): number {
    return Math.floor(x / this.size) * 4096 + Math.floor(y / this.size);
  }

  add(pts: readonly Vec2[]): void {
    for (let i = 1; i < pts.length; i++) {
      const segment: [Vec2, Vec2] = [pts[i - 1], pts[i]];
      const steps = Math.ceil((2 * dist(...segment)) / this.size);
      // Samples lie at most half a square apart. NaN equals no key, so the first square is always
      // stored; a segment without length has zero steps and is skipped.
      for (let k = 0, last = NaN; k <= steps && steps; k++) {
        const cell = this.cellOf(between(...segment, k / steps));
        if (cell !== last) addTo(this.cells, cell, segment);
        last = cell;
      }
    }
  }
}
