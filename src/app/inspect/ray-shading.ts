// Wall thickness and reach: a ray from every triangle, cast in a worker, and a colour for each.
import { clamp } from '../../base/numbers';
import { add, m4Pt, scale, type Vec3 } from '../../base/vec';
import { accessibility } from '../../engine/inspect/access.job';
import { countOf, type Triangles } from '../../engine/inspect/ray-tree';
import { isTooThin, wallThickness } from '../../engine/inspect/thickness.job';
import { MOST_TRIANGLES } from '../../engine/inspect/triangles';
import { covers } from '../../viewer/analysis/shading';
import type { DisplayedBody } from '../../viewer/types';
import { displayFaceGroups } from '../document/hooks';
import { bodyName } from '../document/names';
import { runJob } from '../jobs';
import { A } from '../state';
import { shownBodies, trianglesOf } from './shown';

function bodiesFor(keys: string[]) {
  const covered = shownBodies().filter(body => covers(keys, body.key));
  const bodies = covered.filter(body => countOf(trianglesOf(body)) <= MOST_TRIANGLES);
  /** The names of those that have too many triangles. */
  const skipped = covered.filter(body => !bodies.includes(body)).map(bodyName);
  return { bodies, skipped };
}

function paint(bodies: DisplayedBody[], values: Float32Array[], colour: (value: number) => Vec3): void {
  A.viewer.setPaint(
    bodies.map(({ mesh }, i) => ({ geometry: mesh.geometry, colourOf: t => colour(values[i][t]) })),
  );
  displayFaceGroups();
}

export const clearRayShading = (): void => A.viewer.setPaint([]);

function wallColour(wall: number, min: number): Vec3 {
  if (!Number.isFinite(wall)) return [0.55, 0.58, 0.62];
  if (isTooThin(wall, min)) return [0.9, 0.2, 0.2];
  if (wall < 1.5 * min) return [0.95, 0.78, 0.2];
  const k = clamp((wall - 1.5 * min) / (4 * min), 0, 1);
  return add(scale([0.25, 0.72, 0.32], 1 - k), scale([0.2, 0.45, 0.9], k));
}

/** Null when it was stopped. `thinnest` is infinite where no wall was found. */
export async function setThickness(min: number, keys: string[], signal: AbortSignal) {
  const { bodies, skipped } = bodiesFor(keys);
  const found = await runJob(wallThickness, bodies.map(trianglesOf), {
    label: 'Measuring the walls',
    signal,
  });
  if (!found || signal.aborted) return null;
  paint(bodies, found.walls, wall => wallColour(wall, Math.max(0.01, min || 1)));
  return { thinnest: found.thinnest, skipped };
}

/** Where a drive or a storyboard has put the body. */
function asShown(body: DisplayedBody): Triangles {
  const { pos, idx } = trianglesOf(body);
  if (!body.away) return { pos, idx };
  const moved = new Float32Array(pos.length);
  for (let i = 0; i < pos.length; i += 3) moved.set(m4Pt(body.away, [pos[i], pos[i + 1], pos[i + 2]]), i);
  return { pos: moved, idx };
}

/** Null when it was stopped. */
export async function setAccess(dir: Vec3, keys: string[], signal: AbortSignal) {
  const { bodies, skipped } = bodiesFor(keys);
  const others = shownBodies().filter(body => !bodies.includes(body));
  const input = { meshes: bodies.map(asShown), others: others.map(asShown), dir };
  const found = await runJob(accessibility, input, { label: 'Looking what can be reached', signal });
  if (!found || signal.aborted) return null;
  paint(bodies, found.reached, reached => (reached ? [0.3, 0.75, 0.35] : [0.88, 0.22, 0.22]));
  return { percent: Math.round((100 * (found.all - found.bad)) / (found.all || 1)), skipped };
}
