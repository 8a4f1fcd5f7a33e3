// Triangles of flat faces, from the lines along their edges. The kernel takes seconds for a plate with
// many holes; and neighbours that share a line leave no gap.
import { addTo } from '../../../../base/maps';
import { polyArea } from '../../../../base/polygon';
import { triangulate } from '../../../../base/triangulate';
import type { Vec2, Vec3 } from '../../../../base/vec';

/** Points one after another, each as x, y, z. */
export type Points = ArrayLike<number>;

export interface FacePiece {
  vertices: Float32Array;
  normals: Float32Array;
  triangles: Uint32Array;
}

const at = (line: Points, i: number): Vec3 => [line[3 * i], line[3 * i + 1], line[3 * i + 2]];
const count = (line: Points) => line.length / 3;

/** Null where the lines do not close. */
export function fillFlat(lines: readonly Points[], normal: Vec3): FacePiece | null {
  const rings = ringsOf(lines);
  if (!rings) return null;
  const place = flattened(normal);
  const flat = rings.map(ring => ring.map(place));
  const areas = flat.map(area);
  const outline = areas.indexOf(Math.max(...areas));
  const order = [outline, ...rings.keys()].filter((ring, i) => !i || ring !== outline);
  const triangles = triangulate(order.map(i => flat[i]));

  const corners = order.flatMap(i => flat[i]);
  let filled = 0;
  for (let t = 0; t < triangles.length; t += 3)
    filled += area([corners[triangles[t]], corners[triangles[t + 1]], corners[triangles[t + 2]]]);
  const whole = order.reduce((rest, i) => (i === outline ? rest : rest - areas[i]), areas[outline]);
  if (!(Math.abs(filled - whole) <= 1e-4 * areas[outline])) return null;

  const vertices = Float32Array.from(order.flatMap(i => rings[i]).flat());
  return {
    vertices,
    normals: vertices.map((_, i) => normal[i % 3]),
    triangles: Uint32Array.from(triangles),
  };
}

/** Leaves out the direction in which the face looks most; what runs to the left seen from outside still does. */
function flattened(n: Vec3): (p: Vec3) => Vec2 {
  const k = [0, 1, 2].reduce((most, i) => (Math.abs(n[i]) > Math.abs(n[most]) ? i : most));
  const [u, v] = n[k] > 0 ? [(k + 1) % 3, (k + 2) % 3] : [(k + 2) % 3, (k + 1) % 3];
  return p => [p[u], p[v]];
}

const area = (ring: readonly Vec2[]): number => Math.abs(polyArea(ring));

// An odd scale, so that the borders between two keys do not fall on round numbers.
const key = (p: Vec3) => p.map(v => Math.round(v * 1234.567)).join();

/**
 * Joins lines end to end until each ring is closed; the last point of one is the first of the next. Where a face touches
 * itself, as between two holes, more than two lines meet: a ring is closed as soon as it comes back to a corner.
 */
function ringsOf(lines: readonly Points[]): Vec3[][] | null {
  const rings: Vec3[][] = [];
  const ends = new Map<string, number[]>();
  const keys = lines.map(line => [key(at(line, 0)), key(at(line, count(line) - 1))]);
  keys.forEach(([a, b], i) => {
    if (a !== b) for (const end of [a, b]) addTo(ends, end, i);
  });
  if ([...ends.values()].some(meeting => meeting.length % 2)) return null;

  const used = new Set<number>();
  for (let start = 0; start < lines.length; start++) {
    const path: { from: string; points: Vec3[] }[] = [];
    const passed = new Map<string, number>();
    let from = keys[start][0];
    for (let i: number | undefined = start; i !== undefined && !used.has(i); ) {
      used.add(i);
      const [line, n, forward] = [lines[i], count(lines[i]), keys[i][0] === from];
      passed.set(from, path.length);
      path.push({ from, points: Array.from({ length: n - 1 }, (_, j) => at(line, forward ? j : n - 1 - j)) });
      from = keys[i][forward ? 1 : 0];
      const back = passed.get(from) ?? -1;
      if (path[back]?.from === from) rings.push(path.splice(back).flatMap(({ points }) => points));
      i = ends.get(from)?.find(other => !used.has(other));
    }
  }
  return rings.length && rings.every(ring => ring.length > 2) ? rings : null;
}
