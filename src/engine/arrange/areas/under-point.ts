// Finds the areas under a point, also among thousands.
import { type Box2, boxOf } from '../../../base/box2';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { regionHas } from './faces';
import type { KnownAreas } from '../../sketchcore/types';
import type { Arrangement } from './types';

const bySize = new WeakMap<Arrangement, { i: number; box: Box2 }[]>();

/** The places of the areas, the smallest first: a hole is found before the plate with all its holes is asked. */
export function sorted(arr: Arrangement) {
  const before = bySize.get(arr);
  if (before) return before;
  const made = arr.regions
    .map(({ outer, area }, i) => ({ i, area, box: boxOf(outer.pts) }))
    .sort((a, b) => a.area - b.area);
  bySize.set(arr, made);
  return made;
}

/** The places of the areas that hold the point. Texts may lie over each other: the smallest comes first. */
export function* areasUnder(arr: Arrangement, p: Vec2): Generator<number, undefined> {
  for (const { i, box } of sorted(arr))
    if (p[0] >= box[0] && p[0] <= box[2] && p[1] >= box[1] && p[1] <= box[3] && regionHas(arr.regions[i], p))
      yield i;
}

const AROUND: Vec2[] = [
  [1e-6, 3e-7],
  [-3e-7, 1e-6],
  [-1e-6, -3e-7],
  [3e-7, -1e-6],
];

/** A curve drawn right through the point has cut the area that was picked: both sides are meant. */
export const facesUnder = (arr: Arrangement, [x, y]: Vec2): number[] => [
  ...new Set(AROUND.flatMap(([dx, dy]) => areasUnder(arr, [x + dx, y + dy]).next().value ?? [])),
];

/**
 * The place of the area that is there as it was, or -1. Its point follows from its shape: a square that is halved
 * the other way has halves as large as before.
 */
export function asUsed(arr: Arrangement, { pt, area }: Partial<KnownAreas['used'][number]>): number {
  if (!pt || !area) return -1;
  for (const i of areasUnder(arr, pt)) {
    const now = arr.regions[i];
    if (Math.abs(now.area - area) < 1e-6 * area && dist(now.pt!, pt) < 1e-3 * Math.sqrt(area)) return i;
  }
  return -1;
}
