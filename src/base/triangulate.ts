// Fills an outline with triangles, around its holes: the holes are tied to the outline by bridges, then
// corners are cut off until nothing is left. Only corners that point inwards can lie in the way of a cut,
// so these alone stand in a grid.
import { clamp } from './numbers';
import { polyArea } from './polygon';
import type { Vec2 } from './vec';

interface Corner {
  /** Place among all points of all rings. */
  i: number;
  x: number;
  y: number;
  before: Corner;
  next: Corner;
  inward: boolean;
  gone: boolean;
}

/** All fields from the start, since engines are slow with records that grow. */
function corner(i: number, x: number, y: number): Corner {
  const made = {
    i,
    x,
    y,
    before: null as unknown as Corner,
    next: null as unknown as Corner,
    inward: false,
    gone: false,
  };
  return (made.before = made.next = made);
}

/** Twice the signed area; positive when the turn is to the left. */
const turn = (a: Corner, b: Corner, c: Corner): number =>
  (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);

/** Three places for each triangle, counter-clockwise; the points are numbered through all rings, the outline first. */
export function triangulate(rings: readonly (readonly Vec2[])[]): number[] {
  let first = 0;
  const [outline, ...holes] = rings.map((ring, k) => {
    first += ring.length;
    return ringOf(ring, first - ring.length, k === 0);
  });
  const rightmost = holes.map(hole => corners(hole).reduce((a, b) => (b.x > a.x ? b : a)));
  for (const hole of rightmost.sort((a, b) => b.x - a.x)) bridge(outline, hole);
  return cutCorners(outline);
}

/** The outline runs to the left, holes to the right. */
function ringOf(ring: readonly Vec2[], first: number, left: boolean): Corner {
  const all = ring.map(([x, y], i) => corner(first + i, x, y));
  if (polyArea(ring) > 0 !== left) all.reverse();
  for (let i = 0; i < all.length; i++) join(all[i], all[(i + 1) % all.length]);
  return all[0];
}

function join(a: Corner, b: Corner): void {
  a.next = b;
  b.before = a;
}

function corners(start: Corner): Corner[] {
  const all = [start];
  for (let c = start.next; c !== start; c = c.next) all.push(c);
  return all;
}

/** Ties a hole, by its rightmost corner, to a corner of the outline that it sees. */
function bridge(outline: Corner, hole: Corner): void {
  const seen = visibleFrom(outline, hole);
  if (!seen) return;
  const [a, b] = [seen, hole].map(c => corner(c.i, c.x, c.y));
  join(a, seen.next);
  join(hole.before, b);
  join(b, a);
  join(seen, hole);
}

function visibleFrom(outline: Corner, { x, y }: Corner): Corner | null {
  // The first edge to the right of the hole, and its end that lies further out.
  let reach = Infinity;
  let best: Corner | null = null;
  let c = outline;
  do {
    const d = c.next;
    if (c.y <= y && d.y >= y && c.y !== d.y) {
      const at = c.x + ((y - c.y) / (d.y - c.y)) * (d.x - c.x);
      if (at >= x && at < reach) {
        reach = at;
        best = c.x > d.x ? c : d;
      }
    }
    c = d;
  } while (c !== outline);
  if (!best) return null;

  // What stands between the hole and that end is seen in its place: of all, the one nearest to the ray.
  const end = best;
  let slope = Math.abs(end.y - y) / (end.x - x || Number.MIN_VALUE);
  const low = Math.min(y, end.y);
  const high = Math.max(y, end.y);
  do {
    if (
      c !== end &&
      c.x >= x &&
      c.x <= end.x &&
      c.y >= low &&
      c.y <= high &&
      inTriangle(c, x, y, reach, end)
    ) {
      const own = Math.abs(c.y - y) / (c.x - x || Number.MIN_VALUE);
      if ((own < slope || (own === slope && c.x < best.x)) && opensTo(c, x, y)) [best, slope] = [c, own];
    }
    c = c.next;
  } while (c !== outline);
  return best;
}

/** Between the ray from (x, y) to the right, as far as `reach`, and the corner `end`. */
function inTriangle(c: Corner, x: number, y: number, reach: number, end: Corner): boolean {
  const side = (ax: number, ay: number, bx: number, by: number) =>
    (bx - ax) * (c.y - ay) - (by - ay) * (c.x - ax);
  const up = end.y >= y ? 1 : -1;
  return (
    up * side(x, y, reach, y) >= 0 &&
    up * side(reach, y, end.x, end.y) >= 0 &&
    up * side(end.x, end.y, x, y) >= 0
  );
}

/** Whether the way from the corner to (x, y) begins inside the outline. */
function opensTo(c: Corner, x: number, y: number): boolean {
  const p = corner(-1, x, y);
  const left = turn(c.before, c, p) >= 0;
  const right = turn(c, c.next, p) >= 0;
  return turn(c.before, c, c.next) >= 0 ? left && right : left || right;
}

// ---------- cutting

function cutCorners(start: Corner): number[] {
  const all = corners(start);
  for (const c of all) c.inward = turn(c.before, c, c.next) <= 0;
  const near = gridOf(
    all.filter(c => c.inward),
    all,
  );
  const cut: number[] = [];
  let left = all.length;
  let c = start;
  /** Corners looked at since the last cut. */
  let idle = 0;
  while (left > 3 && idle <= left) {
    const { before, next } = c;
    if (!c.inward && !blocked(c, near)) {
      cut.push(before.i, c.i, next.i);
      remove(c);
      left--;
      idle = 0;
      // Going on behind the next corner keeps the triangles from becoming a fan.
      c = next.next;
    } else {
      // A spike or a corner on a straight line has no area, but may have to go before others can.
      if (turn(before, c, next) === 0 && idle > left / 2) {
        cut.push(before.i, c.i, next.i);
        remove(c);
        left--;
        idle = 0;
      } else idle++;
      c = next;
    }
  }
  if (left === 3) cut.push(c.before.i, c.i, c.next.i);
  return cut;
}

function remove(c: Corner): void {
  const { before, next } = c;
  c.gone = true;
  join(before, next);
  for (const side of [before, next]) if (side.inward) side.inward = turn(side.before, side, side.next) <= 0;
}

type Near = (low: Vec2, high: Vec2, meet: (c: Corner) => boolean) => boolean;

/** Whether another part of the outline reaches into the triangle at the corner. */
function blocked(c: Corner, near: Near): boolean {
  const { before: a, next: b } = c;
  const low: Vec2 = [Math.min(a.x, b.x, c.x), Math.min(a.y, b.y, c.y)];
  const high: Vec2 = [Math.max(a.x, b.x, c.x), Math.max(a.y, b.y, c.y)];
  const same = (p: Corner, q: Corner) => p.x === q.x && p.y === q.y;
  return near(low, high, p => {
    if (p === a || p === b || same(p, a) || same(p, b) || same(p, c)) return false;
    return turn(a, c, p) >= 0 && turn(c, b, p) >= 0 && turn(b, a, p) >= 0;
  });
}

function gridOf(inward: Corner[], all: Corner[]): Near {
  const range = (of: (c: Corner) => number) => {
    let [low, high] = [Infinity, -Infinity];
    for (const c of all) [low, high] = [Math.min(low, of(c)), Math.max(high, of(c))];
    return [low, high - low || 1];
  };
  const [x0, width] = range(c => c.x);
  const [y0, height] = range(c => c.y);
  const n = Math.max(1, Math.ceil(Math.sqrt(inward.length / 2)));
  const place = (value: number, start: number, length: number) =>
    clamp(Math.floor(((value - start) / length) * n), 0, n - 1);
  const cells: Corner[][] = Array.from({ length: n * n }, () => []);
  for (const c of inward) cells[place(c.y, y0, height) * n + place(c.x, x0, width)].push(c);
  return (low, high, meet) => {
    const [left, right] = [place(low[0], x0, width), place(high[0], x0, width)];
    const top = place(high[1], y0, height);
    for (let row = place(low[1], y0, height); row <= top; row++)
      for (let column = left; column <= right; column++)
        for (const c of cells[row * n + column]) if (c.inward && !c.gone && meet(c)) return true;
    return false;
  };
}
