// The stretches of a loop that may be cut.
import type { Vec2 } from '../../../base/vec';
import { closed, densify, simplifyLine } from './regions';
import type { Loop } from '../types';

/** Polylines through the good points, tried `spacing` apart. A loop that is good all round gives itself, closed. */
export function goodRuns(
  loop: Loop,
  spacing: number,
  good: (point: Vec2) => boolean,
): { whole: boolean; runs: Vec2[][] } {
  const points = densify(closed(loop), spacing).slice(0, -1);
  const marks = points.map(good);
  const start = marks.indexOf(false);
  if (start < 0) return { whole: true, runs: [closed(loop)] };
  const runs: Vec2[][] = [[]];
  for (let k = 1; k < points.length; k++) {
    const i = (start + k) % points.length;
    if (marks[i]) runs.at(-1)!.push(points[i]);
    else if (runs.at(-1)!.length) runs.push([]);
  }
  return { whole: false, runs: runs.filter(run => run.length > 1).map(run => simplifyLine(run, 1e-6)) };
}
