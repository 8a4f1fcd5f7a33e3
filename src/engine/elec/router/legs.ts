// Straight and 45° legs between points, and string pulling with them.
import type { Vec2 } from '../../../base/vec';
import { crs, dist, dot, sub } from '../../../base/vec2';

const TINY = 1e-9;

export type IsClear = (a: Vec2, b: Vec2) => boolean;

/** The points after `a` on a clear way to `b`: straight first if that is clear, else diagonally first. */
export function connection(a: Vec2, b: Vec2, isClear: IsClear): Vec2[] | null {
  const [dx, dy] = sub(b, a);
  const d = Math.min(Math.abs(dx), Math.abs(dy));
  if (d < TINY || Math.abs(Math.abs(dx) - Math.abs(dy)) < TINY) return isClear(a, b) ? [b] : null;
  const [sx, sy] = [Math.sign(dx) * d, Math.sign(dy) * d];
  const bends: Vec2[] = [
    [b[0] - sx, b[1] - sy],
    [a[0] + sx, a[1] + sy],
  ];
  const bend = bends.find(p => isClear(a, p) && isClear(p, b));
  return bend ? [bend, b] : null;
}

/** Each piece of `run` must be clear already. From every point it goes to the furthest one it can reach. */
export function smooth(run: Vec2[], isClear: IsClear): Vec2[] {
  const pulled = [run[0]];
  for (let i = 0; i < run.length - 1; ) {
    let j = run.length - 1;
    let way: Vec2[] | null = null;
    while (j > i + 1 && !(way = connection(run[i], run[j], isClear))) j--;
    pulled.push(...(way ?? [run[j]]));
    i = j;
  }
  return corners(pulled);
}

function corners(points: Vec2[]): Vec2[] {
  const kept = [points[0]];
  for (const p of points) {
    const last = kept.at(-1)!;
    if (dist(last, p) < TINY) continue;
    const [before, after] = [sub(last, kept.at(-2) ?? last), sub(p, last)];
    if (dot(before, after) && Math.abs(crs(before, after)) <= TINY) kept.pop();
    kept.push(p);
  }
  return kept;
}
