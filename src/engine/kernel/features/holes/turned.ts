// Solids of revolution described by their radius along the axis, as drills and bores are.
import { add, scale, type Vec2, type Vec3 } from '../../../../base/vec';
import { crs, dist, sub, unit } from '../../../../base/vec2';
import { cylinder, polygonFace, revolve } from '../../occt';
import { planeFromNormal, toWorld } from '../../planes';
import type { KernelShape } from '../../types';

/** A cylinder or cone on the axis: its radius runs from `r0` at `from` to `r1` at `to`. */
export interface Stage {
  from: number;
  to: number;
  r0: number;
  r1: number;
}

const radiusAt = (s: Stage, x: number): number =>
  x < s.from || x > s.to ? 0 : s.r0 + ((s.r1 - s.r0) * (x - s.from)) / (s.to - s.from);

/** Where the wider of two stages changes. */
function crossing(a: Stage, b: Stage): number[] {
  const from = Math.max(a.from, b.from);
  const to = Math.min(a.to, b.to);
  const d0 = radiusAt(a, from) - radiusAt(b, from);
  const d1 = radiusAt(a, to) - radiusAt(b, to);
  return from < to && d0 * d1 < 0 ? [from + ((to - from) * d0) / (d0 - d1)] : [];
}

/** The outline of all stages together, as [radius, place on the axis]. */
function outline(stages: readonly Stage[]): Vec2[] {
  const cuts = stages.flatMap((a, i) => [a.from, a.to, ...stages.slice(i + 1).flatMap(b => crossing(a, b))]);
  const places = [...new Set(cuts)].sort((a, b) => a - b);
  const points: Vec2[] = [[0, places[0]]];
  for (let i = 1; i < places.length; i++) {
    const [a, b] = [places[i - 1], places[i]];
    const middle = (a + b) / 2;
    const widest = stages.reduce((s, t) => (radiusAt(t, middle) > radiusAt(s, middle) ? t : s));
    drawTo(points, [radiusAt(widest, a), a]);
    drawTo(points, [radiusAt(widest, b), b]);
  }
  drawTo(points, [0, places[places.length - 1]]);
  return points;
}

/** Goes on to a point; a straight line stays one line, and so becomes one face. */
function drawTo(points: Vec2[], p: Vec2): void {
  const last = points[points.length - 1];
  if (dist(p, last) < 1e-7) return;
  const before = points[points.length - 2];
  if (before && Math.abs(crs(unit(sub(last, before)), unit(sub(p, last)))) < 1e-9) points.pop();
  points.push(p);
}

/** The stages as one solid, with the axis from `base` along the unit vector `along`. */
export function turned(stages: readonly Stage[], base: Vec3, along: Vec3): KernelShape {
  const [{ from, to, r0, r1 }] = stages;
  // Most holes are plain, and this takes a tenth of the time.
  if (stages.length === 1 && r0 === r1) return cylinder(r0, to - from, add(base, scale(along, from)), along);
  const frame = planeFromNormal(base, along);
  const corners = outline(stages).map(([r, x]) => toWorld(frame, [r, 0, x]));
  return revolve(polygonFace(corners), base, frame.n);
}
