// Parts curves into the stretches that show and those that are covered.
import type { Vec2 } from '../../base/vec';
import { crs, dist, sub } from '../../base/vec2';
import type { Curve } from './curves';
import type { DepthImage } from './depth';
import { between, SegmentGrid } from './segment-grid';

export interface Run {
  pts: Vec2[];
  visible: boolean;
  curve: Curve;
}

// All in pixels.
const SAMPLE = 2.5;
/** The sine of about 6°. Where a curve runs into an outline, the two have no exact crossing. */
const TOUCHING = 0.1;
/** The nine pixels show a line for a little while after it has gone behind an outline. */
const OVERSHOOT = 12;
const CELL = 32;

class Crossings extends SegmentGrid {
  constructor(curves: Curve[], size: number) {
    super(size);
    for (const { pts } of curves) this.add(pts);
  }

  /** Where between `from` and `to` another segment crosses a-b, as near to `from` as there is one. */
  first(a: Vec2, b: Vec2, from: number, to: number): { t: number; sharp: boolean } | null {
    const d = sub(b, a);
    const centre = this.cellOf(between(a, b, from));
    let best: { t: number; sharp: boolean } | null = null;
    for (const column of [-4096, 0, 4096])
      for (const row of [-1, 0, 1])
        for (const [p, q] of this.cells.get(centre + column + row) ?? []) {
          const e = sub(q, p);
          const det = crs(d, e);
          if (Math.abs(det) < 0.01 * dist(a, b) * dist(p, q)) continue;
          const [t, u] = [crs(sub(p, a), e) / det, crs(sub(p, a), d) / det];
          if (u < -1e-4 || u > 1.0001 || t < Math.min(from, to) - 1e-5 || t > Math.max(from, to) + 1e-5)
            continue;
          if (best === null || Math.abs(t - from) < Math.abs(best.t - from))
            best = { t, sharp: Math.abs(det) > TOUCHING * dist(a, b) * dist(p, q) };
        }
    return best;
  }
}

/** A line comes out from behind the body exactly where it crosses another: that point becomes a corner. */
export function runsOf(curves: Curve[], image: DepthImage): Run[] {
  const { pixel } = image;
  let crossings: Crossings | undefined;
  return curves.flatMap(curve => {
    const { pts, heights } = curve;
    const runs: Run[] = [];
    for (let i = 1; i < pts.length; i++) {
      const [a, b] = [pts[i - 1], pts[i]];
      const length = dist(a, b);
      if (length < 1e-6) continue;
      const steps = Math.ceil(length / (SAMPLE * pixel));
      const [dx, dy, z, dz] = [b[0] - a[0], b[1] - a[1], heights[i - 1], heights[i] - heights[i - 1]];
      const shows = (t: number) => image.shows(a[0] + dx * t, a[1] + dy * t, z + dz * t, [dx, dy]);
      if (!runs.length) runs.push({ pts: [a], visible: shows(0), curve });
      let run = runs.at(-1)!;
      for (let k = 1, passed = 0; k <= steps; k++) {
        if (shows(k / steps) === run.visible) continue;
        const [covered, sense] = run.visible ? [k / steps, -1] : [(k - 1) / steps, 1];
        const limit = Math.min(1, Math.max(passed, covered + (sense * OVERSHOOT * pixel) / length));
        crossings ??= new Crossings(curves, CELL * pixel);
        const exact = crossings.first(a, b, covered, limit);
        passed = Math.max(passed, exact?.t ?? (k - 0.5) / steps);
        const p = between(a, b, passed);
        if (exact?.sharp) curve.corners.add(p);
        run.pts.push(p);
        runs.push((run = { pts: [p], visible: !run.visible, curve }));
      }
      run.pts.push(b);
    }
    return withoutSpecks(runs, SAMPLE * pixel);
  });
}

/** A stretch of a single sample says nothing: it goes with the one beside it. */
function withoutSpecks(runs: Run[], least: number): Run[] {
  const isSpeck = ({ pts }: Run) => pts.every(p => dist(p, pts[0]) < least);
  const kept: Run[] = [];
  for (const run of runs) {
    const last = kept.at(-1);
    if (!last || (last.visible !== run.visible && !isSpeck(run) && !isSpeck(last))) kept.push(run);
    else {
      if (isSpeck(last)) last.visible = run.visible;
      last.pts.pop();
      last.pts.push(...run.pts.slice(1));
    }
  }
  return kept;
}
