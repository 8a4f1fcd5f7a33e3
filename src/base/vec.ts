// 3D vectors as lists of three numbers, and 4 x 4 matrices as 16 numbers in row order,
// the translation in elements 3, 7 and 11. Every function returns a new value.
import { clamp, toDegrees, toRadians } from './numbers';

export type Vec3 = [number, number, number];
export type Vec2 = [number, number];
export type Mat4 = number[];

export const add = (a: Vec3, b: Vec3): Vec3 => [a[0] + b[0], a[1] + b[1], a[2] + b[2]];
export const sub = (a: Vec3, b: Vec3): Vec3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
export const scale = (a: Vec3, s: number): Vec3 => [a[0] * s, a[1] * s, a[2] * s];
export const dot = (a: Vec3, b: Vec3): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
export const len = (a: Vec3): number => Math.hypot(a[0], a[1], a[2]);
export const mid = (a: Vec3, b: Vec3): Vec3 => scale(add(a, b), 0.5);
export const dist = (a: Vec3, b: Vec3): number => len(sub(a, b));

export const cross = (a: Vec3, b: Vec3): Vec3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];

/** The unit vector; a zero vector stays zero. */
export function norm(a: Vec3): Vec3 {
  const l = len(a);
  return l ? scale(a, 1 / l) : [0, 0, 0];
}

/** Some unit vector at a right angle to a direction. */
export const squareTo = (d: Vec3): Vec3 => norm(cross(d, Math.abs(d[2]) < 0.9 ? [0, 0, 1] : [1, 0, 0]));

/** The angle in degrees from one direction to another, seen from the tip of the unit vector `n`. */
export const angleAbout = (n: Vec3, a: Vec3, b: Vec3): number =>
  toDegrees(Math.atan2(dot(cross(a, b), n), dot(a, b) - dot(a, n) * dot(b, n)));

/** How far along the segment a-b, from 0 to 1, the point nearest to `p` lies. */
export function partOnSegment(p: Vec3, a: Vec3, b: Vec3): number {
  const d = sub(b, a);
  return clamp(dot(sub(p, a), d) / (dot(d, d) || 1), 0, 1);
}

/** The point of the segment a-b that is nearest to `p`. */
export const onSegment = (p: Vec3, a: Vec3, b: Vec3): Vec3 =>
  add(a, scale(sub(b, a), partOnSegment(p, a, b)));
export const segDist = (p: Vec3, a: Vec3, b: Vec3): number => dist(p, onSegment(p, a, b));

/** True when every coordinate differs by less than `tol`. */
export const near3 = (a: Vec3, b: Vec3, tol: number): boolean =>
  Math.abs(a[0] - b[0]) < tol && Math.abs(a[1] - b[1]) < tol && Math.abs(a[2] - b[2]) < tol;

export const m4I = (): Mat4 => [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

/** True when the matrix leaves every point in its place. */
export const isIdentity = (m: Mat4): boolean => m4I().every((v, i) => Math.abs(v - m[i]) < 1e-9);

export function m4Mul(a: Mat4, b: Mat4): Mat4 {
  const out: Mat4 = new Array(16);
  for (let r = 0; r < 4; r++)
    for (let c = 0; c < 4; c++)
      out[4 * r + c] =
        a[4 * r] * b[c] + a[4 * r + 1] * b[4 + c] + a[4 * r + 2] * b[8 + c] + a[4 * r + 3] * b[12 + c];
  return out;
}

/** The point moved by the matrix. */
export const m4Pt = (m: Mat4, p: Vec3): Vec3 => [
  m[0] * p[0] + m[1] * p[1] + m[2] * p[2] + m[3],
  m[4] * p[0] + m[5] * p[1] + m[6] * p[2] + m[7],
  m[8] * p[0] + m[9] * p[1] + m[10] * p[2] + m[11],
];

/** The direction turned by the matrix. */
export const m4Dir = (m: Mat4, d: Vec3): Vec3 => sub(m4Pt(m, d), [m[3], m[7], m[11]]);

/** Takes back a turn and a move; not for matrices that scale. */
export function m4Inverse(m: Mat4): Mat4 {
  const back = [m[0], m[4], m[8], 0, m[1], m[5], m[9], 0, m[2], m[6], m[10], 0, 0, 0, 0, 1];
  [back[3], back[7], back[11]] = m4Pt(back, [-m[3], -m[7], -m[11]]);
  return back;
}

/** Mirrors in the plane through `o` with the unit normal `n`. */
export const m4Mirror = (o: Vec3, n: Vec3): Mat4 =>
  [0, 1, 2]
    .flatMap(i => [0, 1, 2, 3].map(k => (i === k ? 1 : 0) - 2 * n[i] * (k < 3 ? n[k] : -dot(o, n))))
    .concat(0, 0, 0, 1);

export const m4Move = (d: Vec3): Mat4 => [1, 0, 0, d[0], 0, 1, 0, d[1], 0, 0, 1, d[2], 0, 0, 0, 1];

/** Rotation about the line through `centre` along `axis`; a positive angle turns
 *  counter-clockwise seen from the tip of the axis. */
export function m4Rot(degrees: number, centre: Vec3, axis: Vec3): Mat4 {
  const a = toRadians(degrees);
  const [x, y, z] = norm(axis);
  const c = Math.cos(a);
  const s = Math.sin(a);
  const k = 1 - c;
  const r: Mat4 = [
    c + x * x * k,
    x * y * k - z * s,
    x * z * k + y * s,
    0,
    y * x * k + z * s,
    c + y * y * k,
    y * z * k - x * s,
    0,
    z * x * k - y * s,
    z * y * k + x * s,
    c + z * z * k,
    0,
    0,
    0,
    0,
    1,
  ];
  const moved = sub(centre, m4Pt(r, centre));
  r[3] = moved[0];
  r[7] = moved[1];
  r[11] = moved[2];
  return r;
}

/** The rotation about a point that turns one unit direction onto another. */
export function turnOnto(a: Vec3, b: Vec3, centre: Vec3): Mat4 {
  const axis = cross(a, b);
  const sine = len(axis);
  if (sine > 1e-6) return m4Rot(toDegrees(Math.atan2(sine, dot(a, b))), centre, axis);
  return dot(a, b) > 0 ? m4I() : m4Rot(180, centre, squareTo(a));
}
