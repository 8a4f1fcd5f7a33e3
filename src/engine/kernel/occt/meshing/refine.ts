// Splits the sides of triangles that do not follow their surface. Those on the outline stay as they are, so that the
// neighbours go on meeting them.
import { dist, mid, type Vec2, type Vec3 } from '../../../../base/vec';
import { mid as middleAt } from '../../../../base/vec2';

/** A corner by the parameters of its surface. */
export interface Corner {
  at: Vec2;
  p: Vec3;
  /** Of any length. */
  n: Vec3;
}

export interface Fineness {
  /** How far the middle of a side may lie from the surface, in millimetres. */
  tolerance: number;
  /** Between the normals at its ends, in radians. */
  angularTolerance: number;
}

/** As many corners as a sound mesh may become; with more, something else is wrong with the face. */
const mostFrom = (corners: number): number => 10 * corners + 2000;
/** A side may be halved so often. Beside one of the outline that lies off its surface there is no end to it. */
const ROUNDS = 16;
const next = (i: number): number => (i % 3 === 2 ? i - 2 : i + 1);

/** A tip has one place for all values of a parameter, so there that of the other corner counts. */
function middleOf(a: Corner, b: Corner, cornerAt: (at: Vec2) => Corner): Corner {
  const half = middleAt(a.at, b.at);
  const tip = [a, b].findIndex(({ n }) => Math.hypot(...n) < 1e-12);
  if (tip < 0) return cornerAt(half);
  const { at } = tip ? a : b;
  const chord = mid(a.p, b.p);
  const ways: Vec2[] = [half, [at[0], half[1]], [half[0], at[1]]];
  return ways.map(cornerAt).reduce((p, q) => (dist(q.p, chord) < dist(p.p, chord) ? q : p));
}

/**
 * Adds to corners and triangles until no side lies farther than `tolerance` from the surface, in its middle. How far the
 * surface turns along a side says nothing: between the straight lines of a twisted wall it would never end.
 */
export function refine(
  corners: Corner[],
  triangles: number[],
  cornerAt: (at: Vec2) => Corner,
  tolerance: number,
): void {
  const most = mostFrom(corners.length);
  // Where the side from one corner to another begins in `triangles`. An inner side is there both ways.
  const key = (from: number, to: number) => from * most * 2 + to;
  const sides = new Map(triangles.map((from, i) => [key(from, triangles[next(i)]), i]));

  const longSide = (a: number, b: number) => {
    const [one, other] = [corners[a], corners[b]];
    const middle = middleOf(one, other, cornerAt);
    if (!(dist(mid(one.p, other.p), middle.p) > tolerance)) return [];
    return [{ a, b, middle, length: dist(one.p, middle.p) + dist(middle.p, other.p) }];
  };
  const put = (t: number, ...three: number[]) => {
    for (let k = 0; k < 3; k++) {
      triangles[3 * t + k] = three[k];
      sides.set(key(three[k], three[(k + 1) % 3]), 3 * t + k);
    }
  };

  let todo = triangles.map((from, i): Vec2 => [from, triangles[next(i)]]).filter(([a, b]) => a < b);
  for (let round = 0; todo.length && round < ROUNDS; round++) {
    const inner = todo.filter(([a, b]) => sides.has(key(a, b)) && sides.has(key(b, a)));
    const long = inner.flatMap(([a, b]) => longSide(a, b)).sort((s, t) => t.length - s.length);
    if (corners.length + long.length > most) return;
    todo = [];
    for (const { a, b, middle } of long) {
      const [i, j] = [sides.get(key(a, b))!, sides.get(key(b, a))!];
      const [c, d] = [i, j].map(side => triangles[next(next(side))]);
      const m = corners.push(middle) - 1;
      sides.delete(key(a, b));
      sides.delete(key(b, a));
      put(Math.floor(i / 3), a, m, c);
      put(Math.floor(j / 3), b, m, d);
      put(triangles.length / 3, m, b, c);
      put(triangles.length / 3, m, a, d);
      todo.push([a, m], [m, b], [m, c], [m, d]);
    }
  }
}
