// Affine maps of the plane, in the order of a canvas transform: (a·x + c·y + e, b·x + d·y + f).
import type { Vec2 } from '../../base/vec';
import { mul, sub, unit } from '../../base/vec2';
import type { Block, Insert } from './types';

export type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number];

export const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0];
const ORIGIN: Vec2 = [0, 0];

/** The image of a direction. */
export const turnM = (M: Matrix, v: Vec2): Vec2 => [M[0] * v[0] + M[2] * v[1], M[1] * v[0] + M[3] * v[1]];
export const applyM = (M: Matrix, p: readonly number[]): Vec2 => [
  M[0] * p[0] + M[2] * p[1] + M[4],
  M[1] * p[0] + M[3] * p[1] + M[5],
];

/** First `B`, then `A`. */
export const mulM = (A: Matrix, B: Matrix): Matrix => [
  ...turnM(A, [B[0], B[1]]),
  ...turnM(A, [B[2], B[3]]),
  ...applyM(A, [B[4], B[5]]),
];

const about = (p: Vec2, a: number, b: number, c: number, d: number): Matrix => [
  ...([a, b, c, d] as const),
  ...sub(p, turnM([a, b, c, d, 0, 0], p)),
];

export const moveM = (v: Vec2): Matrix => [1, 0, 0, 1, v[0], v[1]];
export const rotM = (c: Vec2, a: number) => about(c, Math.cos(a), Math.sin(a), -Math.sin(a), Math.cos(a));
export const scaleM = (c: Vec2, k: number, ky = k) => about(c, k, 0, 0, ky);

export function mirrorM(p: Vec2, q: Vec2): Matrix {
  const [x, y] = unit(sub(q, p));
  return about(p, x * x - y * y, 2 * x * y, 2 * x * y, y * y - x * x);
}

export function insertMatrix({ p, sx = 1, sy = sx, rot = 0 }: Insert, block: Block): Matrix {
  const turned = mulM(rotM(ORIGIN, rot), scaleM(ORIGIN, sx, sy));
  return mulM(moveM(p), mulM(turned, moveM(mul(block.base ?? ORIGIN, -1))));
}

export const detM = (M: Matrix): number => M[0] * M[3] - M[2] * M[1];
export const lengthFactor = (M: Matrix): number => Math.sqrt(Math.abs(detM(M)));
export const rotationOf = (M: Matrix): number => Math.atan2(M[1], M[0]);

/** Circles stay circles. Columns of one length are not enough: they may be sheared. */
export function isUniform([a, b, c, d]: Matrix): boolean {
  const [xx, yy] = [a * a + b * b, c * c + d * d];
  return Math.abs(xx - yy) + Math.abs(a * c + b * d) <= 1e-9 * xx;
}

/** Nothing changes its size. */
export const isRigid = (M: Matrix): boolean => isUniform(M) && Math.abs(lengthFactor(M) - 1) <= 1e-9;

export function invertM(M: Matrix): Matrix {
  const turn = [M[3], -M[1], -M[2], M[0], 0, 0].map(value => value / (detM(M) || 1)) as Matrix;
  return mulM(turn, moveM([-M[4], -M[5]]));
}
