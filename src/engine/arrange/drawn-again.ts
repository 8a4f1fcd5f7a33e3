// Finds an area whose curves were deleted, and drawn again in another edit.
import type { Vec2 } from '../../base/vec';
import { segDist } from '../../base/vec2';
import type { AreaName, SketchRegion } from '../sketchcore/types';
import { arrangeCurves } from './arrange';
import { regionHas } from './faces';
import { sources } from './sources';
import type { Arrangement } from './types';
import { areasUnder, asUsed } from './under';

/** What is drawn by hand lies a little beside what it replaces; this share of an area's size is no other place. */
const BY_HAND = 0.01;

/** The place of the area that lies just where the picked one lay, or -1. */
export function drawnAgain(arr: Arrangement, { picked, last }: AreaName): number {
  const same = last ? asUsed(arr, last) : -1;
  if (same >= 0) return same;
  if (!picked) return -1;
  const first = arrangeCurves(sources(picked.drawn)).regions.find(region => regionHas(region, picked.pt));
  if (first) for (const i of areasUnder(arr, picked.pt)) if (isOver(arr.regions[i], first)) return i;
  return -1;
}

function isOver(now: SketchRegion, before: SketchRegion): boolean {
  const near = BY_HAND * Math.sqrt(before.area);
  const isNear = (p: Vec2, outline: Vec2[]) =>
    outline.some((b, i) => segDist(p, outline.at(i - 1)!, b) < near);
  const [a, b] = [now.outer.pts, before.outer.pts];
  return (
    Math.abs(now.area - before.area) < 2 * BY_HAND * before.area &&
    a.every(p => isNear(p, b)) &&
    b.every(p => isNear(p, a))
  );
}
