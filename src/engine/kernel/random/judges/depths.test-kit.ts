// What lies inside the random solids, and inside what is made of them: told by sizes, by arithmetic or by a shape.
import type { Dice } from '../../../../base/dice.test-kit';
import { add, dot, m4Pt, m4Rot, scale, sub, type Vec3 } from '../../../../base/vec';
import { distanceTo, roughBounds, solidsOf, trianglesOf } from '../../occt';
import { Skin } from '../../occt/meshing/membership';
import type { KernelShape } from '../../types';

/**
 * At most so far inside a solid a point lies, or outside where it is negative; 0 where nothing is known. What only says
 * yes or no is infinitely sure (`whether`).
 */
export type Depth = (p: Vec3) => number;

export const whether = (isIn: boolean): number => (isIn ? Infinity : -Infinity);

export const shared =
  (a: Depth, b: Depth): Depth =>
  p => {
    const depth = a(p);
    return depth === -Infinity ? depth : Math.min(depth, b(p));
  };
const outside =
  (a: Depth): Depth =>
  p =>
    -a(p);
export const without = (a: Depth, b: Depth): Depth => shared(a, outside(b));
export const joined = (a: Depth, b: Depth): Depth => outside(shared(outside(a), outside(b)));
export const together =
  (solids: readonly Depth[]): Depth =>
  p =>
    Math.max(-Infinity, ...solids.map(solid => solid(p)));
export const unsureWhere =
  (isUnsure: (p: Vec3) => boolean, solid: Depth): Depth =>
  p =>
    isUnsure(p) ? 0 : solid(p);

/** Seen through the way back of a move, turn or mirror. */
export const placed =
  (a: Depth, back: (p: Vec3) => Vec3): Depth =>
  p =>
    a(back(p));
export const mirroredIn = (a: Depth, n: Vec3): Depth => placed(a, p => sub(p, scale(n, 2 * dot(p, n))));
export const turned = (a: Depth, degrees: number): Depth => {
  const back = m4Rot(-degrees, [0, 0, 0], [0, 0, 1]);
  return placed(a, p => m4Pt(back, p));
};

/** How far from a skin its triangles decide nothing. */
export const NEAR = 0.08;

let isExact = false;

/** Only within `NEAR` of its skin it is known how deep a point lies: too little to count. */
export function depthInShape(shape: KernelShape): Depth {
  const solids = shape.faceted ? [] : solidsOf(shape);
  const skinOf = (one: KernelShape) => new Skin(trianglesOf(one, NEAR / 4, 0.15));
  const skins = (solids.length ? solids : [shape]).map(skinOf);
  // In two solids of one body it would count twice.
  const holds = (p: Vec3) => solids.filter(solid => distanceTo(solid, p) < 1e-9).length === 1;
  // The skin turns twice around what lies in a hollow that is inside out, which the kernel takes for filled.
  const isAround = (p: Vec3) => skins.filter(skin => skin.turnsAround(p) > 0).length === 1;
  const seems = (p: Vec3) => (solids.length ? isAround(p) : skins[0].has(p));
  return p => {
    if (isExact && !shape.faceted) return whether(holds(p));
    const depth = skins.some(skin => skin.isNear(p, NEAR)) ? NEAR / 2 : Infinity;
    return seems(p) ? depth : -depth;
  };
}

/** Beside the skins, where a wall may be missing or too much, and some from all around. */
export function pointsBeside(d: Dice, shapes: readonly KernelShape[]): Vec3[] {
  return shapes.flatMap(shape => {
    const [low, high] = roughBounds(shape);
    const beside = new Skin(trianglesOf(shape, 0.1, 0.3))
      .points(300)
      .flatMap(({ p, n }) => [3, -3, -8].map(t => add(p, scale(n, t * NEAR))));
    const around = Array.from({ length: 300 }, () => low.map((v, i) => d.between(v, high[i], 1e-4)) as Vec3);
    return [...beside, ...around];
  });
}

/**
 * The points at which two solids differ, farther than `NEAR` from where either ends. Triangles may be torn where the solid
 * is whole: of more than `missed` points, those count that the kernel confirms.
 */
export function differences(points: readonly Vec3[], a: Depth, b: Depth, missed: number): Vec3[] {
  const isOff = (p: Vec3) => {
    const [one, other] = [a(p), b(p)];
    return one > 0 !== other > 0 && Math.min(Math.abs(one), Math.abs(other)) >= NEAR;
  };
  const suspects = points.filter(isOff);
  if (suspects.length <= missed) return [];
  isExact = true;
  try {
    return suspects.slice(0, 40).filter(isOff);
  } finally {
    isExact = false;
  }
}

/** What lies so near behind faces that a wall holds it. Around inner edges it may be up to `most` thick. */
export const wallBehind =
  (faces: Skin, thickness: number, most: number): Depth =>
  p => {
    if (faces.isNear(p, thickness - NEAR)) return Infinity;
    return faces.isNear(p, most + NEAR) ? 0 : -Infinity;
  };
