// For tests: solids as functions of a point, below 0 inside, that never fall or rise faster than the distance.
import { dice } from '../../base/dice.test-kit';
import { add, dot, norm, scale, sub, type Vec2, type Vec3 } from '../../base/vec';

export type Field = (p: Vec3) => number;

export const or =
  (...parts: Field[]): Field =>
  p => {
    let least = Infinity;
    for (const part of parts) least = Math.min(least, part(p));
    return least;
  };
export const and =
  (...parts: Field[]): Field =>
  p => {
    let most = -Infinity;
    for (const part of parts) most = Math.max(most, part(p));
    return most;
  };
export const not =
  (part: Field): Field =>
  p =>
    -part(p);
export const less = (whole: Field, ...parts: Field[]): Field => and(whole, ...parts.map(not));
export const grown =
  (part: Field, by: number): Field =>
  p =>
    part(p) - by;

/** What lies behind a plane, seen along its normal. */
export const behind = (o: Vec3, normal: Vec3): Field => {
  const n = norm(normal);
  const far = dot(o, n);
  return p => dot(p, n) - far;
};

export const ball =
  (r: number, [x, y, z]: Vec3): Field =>
  p =>
    Math.hypot(p[0] - x, p[1] - y, p[2] - z) - r;

/** Standing on the middle of its base. Upright edges may be rounded. */
export const block =
  ([w, d, h]: Vec3, [x, y, z]: Vec3, round = 0): Field =>
  p => {
    const [u, v] = [Math.abs(p[0] - x) - w / 2 + round, Math.abs(p[1] - y) - d / 2 + round];
    const beside = Math.hypot(Math.max(u, 0), Math.max(v, 0)) + Math.min(0, Math.max(u, v)) - round;
    return Math.max(beside, Math.abs(p[2] - z - h / 2) - h / 2);
  };

export const rod = (r: number, h: number, base: Vec3, way: Vec3 = [0, 0, 1]): Field => {
  const n = norm(way);
  return p => {
    const from = sub(p, base);
    const along = dot(from, n);
    const beside = Math.sqrt(Math.max(0, dot(from, from) - along * along));
    return Math.max(beside - r, Math.abs(along - h / 2) - h / 2);
  };
};

export const ring =
  (R: number, r: number, [x, y, z]: Vec3): Field =>
  p =>
    Math.hypot(Math.hypot(p[0] - x, p[1] - y) - R, p[2] - z) - r;

export function polygon(points: Vec2[]): (x: number, y: number) => number {
  const sides = points.map((a, i) => [a, points[(i + 1) % points.length]]);
  return (x, y) => {
    let [near, inside] = [Infinity, false];
    for (const [a, b] of sides) {
      const [ex, ey, wx, wy] = [b[0] - a[0], b[1] - a[1], x - a[0], y - a[1]];
      const t = Math.max(0, Math.min(1, (wx * ex + wy * ey) / (ex * ex + ey * ey)));
      near = Math.min(near, Math.hypot(wx - t * ex, wy - t * ey));
      if (a[1] > y !== b[1] > y && x < a[0] + ((y - a[1]) / (b[1] - a[1])) * (b[0] - a[0])) inside = !inside;
    }
    return inside ? -near : near;
  };
}

/** An outline in the plane across an axis, from one height to another. */
export const prism = (points: Vec2[], from: number, to: number, axis: 'x' | 'y' | 'z' = 'z'): Field => {
  const flat = polygon(points);
  const [u, v, w] = { x: [1, 2, 0], y: [0, 2, 1], z: [0, 1, 2] }[axis];
  return p => Math.max(flat(p[u], p[v]), from - p[w], p[w] - to);
};

/** An outline of radii and heights, turned about z. */
export const turnedSolid = (points: Vec2[]): Field => {
  // The axis is no wall.
  const flat = polygon(points.map(([r, z]) => [r || -999, z]));
  return p => flat(Math.hypot(p[0], p[1]), p[2]);
};

/** Within a distance of a chain of lines. */
export const hose = (r: number, points: Vec3[]): Field => {
  const sides = points.slice(1).map((b, i) => ({ a: points[i], way: sub(b, points[i]) }));
  return p => {
    let near = Infinity;
    for (const { a, way } of sides) {
      const t = Math.max(0, Math.min(1, dot(sub(p, a), way) / dot(way, way)));
      near = Math.min(near, Math.hypot(...sub(p, add(a, scale(way, t)))));
    }
    return near - r;
  };
};

export const shifted =
  (part: Field, by: Vec3): Field =>
  p =>
    part(sub(p, by));
/** Turned about an upright axis, by degrees. */
export const spun = (part: Field, degrees: number, [x, y]: Vec2 = [0, 0]): Field => {
  const [c, s] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  return p => {
    const [u, v] = [p[0] - x, p[1] - y];
    return part([x + c * u + s * v, y - s * u + c * v, p[2]]);
  };
};
export const around = (part: Field, n: number): Field =>
  or(...Array.from({ length: n }, (_, i) => spun(part, (360 * i) / n)));

export interface Sum {
  volume: number;
  /** How far the volume may be off. */
  error: number;
  /** Something is there at the least between these, and nothing beyond `within`. */
  min: Vec3;
  max: Vec3;
  within: [Vec3, Vec3];
}

/** The volume and the bounds of a solid within a cube, by halving the cells that its skin crosses. A field of 0 is one that says nothing. */
export function weigh(field: Field, middle: Vec3, half: number, depth = 7): Sum {
  const none = (): [Vec3, Vec3] => [
    [Infinity, Infinity, Infinity],
    [-Infinity, -Infinity, -Infinity],
  ];
  const [min, max] = none();
  const { next } = dice(1);
  let [cells, unknown] = [0, 0];
  const sum: Sum = { volume: 0, error: 0, min, max, within: none() };
  const enter = ([least, most]: [Vec3, Vec3], p: Vec3, h: number) => {
    for (let i = 0; i < 3; i++) {
      least[i] = Math.min(least[i], p[i] - h);
      most[i] = Math.max(most[i], p[i] + h);
    }
  };
  const look = (x: number, y: number, z: number, h: number, left: number): void => {
    const f = field([x, y, z]);
    if (f > h * 1.7321) return;
    if (f < -h * 1.7321) {
      sum.volume += 8 * h ** 3;
      enter([min, max], [x, y, z], h);
      enter(sum.within, [x, y, z], h);
      return;
    }
    if (!left) {
      // By chance, for the middles of cells like to lie in faces.
      for (let i = 0; i < 4; i++) {
        const q: Vec3 = [
          x + h * (2 * next() - 1),
          y + h * (2 * next() - 1),
          z + h * (i / 2 - 1 + next() / 2),
        ];
        const there = field(q);
        if (there <= 0) sum.volume += (there ? 2 : 1) * h ** 3;
        if (!there) unknown += h ** 3;
        if (there < 0) enter([min, max], q, 0);
      }
      cells++;
      enter(sum.within, [x, y, z], h);
      return;
    }
    const q = h / 2;
    for (let i = 0; i < 8; i++)
      look(x + (i & 1 ? q : -q), y + (i & 2 ? q : -q), z + (i & 4 ? q : -q), q, left - 1);
  };
  look(...middle, half, depth);
  sum.error = unknown + 2 * Math.sqrt(cells) * (half / 2 ** depth) ** 3 * 4;
  return sum;
}
