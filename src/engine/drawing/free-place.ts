// Room on a sheet for what is put there without a click.
import { type Box2, boxesMeet, boxOf } from '../../base/box2';
import { inSteps } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { add, dist } from '../../base/vec2';
import { annotationPrimitives } from './compose';
import { ANCHOR_SHARE, textWidth } from './compose/pen';
import { roomBox } from './frame';
import { type Sheet, turned } from './sheet';
import type { SheetPrimitive } from './types';

const GAP = 3;
const STEP = 4;

function outlineOf(prim: SheetPrimitive): Vec2[] {
  if (prim.t === 'circle') return [-prim.r, prim.r].map(r => add(prim.c, [r, r]));
  if (prim.t === 'image') return [[prim.x, prim.y], [prim.x + prim.w, prim.y + prim.h]]; // biome-ignore format: corners
  if (prim.t !== 'text') return prim.pts;
  const width = textWidth(prim.s, prim.size, prim.bold);
  const from = -ANCHOR_SHARE[prim.anchor] * width;
  return [from, from + width].map(x => add([prim.x, prim.y], turned([x, 0], prim.rot)));
}

/** The views, and what is written on or beside them. */
function covered(sheet: Sheet): Box2[] {
  const views = sheet.d.views.map((v): Vec2[] => {
    const { x0, y0, x1, y1 } = sheet.viewBounds(v);
    return [[x0, y0], [x1, y1]]; // biome-ignore format: corners
  });
  return [...views, ...annotationPrimitives(sheet).map(outlineOf)].map(pts => boxOf(pts, GAP));
}

/** Tells of a box of this size whether it lies clear of all else with its upper left corner at a place. */
function clearOf(sheet: Sheet, [width, height]: Vec2): (corner: Vec2) => boolean {
  const boxes = covered(sheet);
  return ([x, y]) => !boxes.some(box => boxesMeet(box, [x, y - height, x + width, y]));
}

export const isFree = (sheet: Sheet, size: Vec2, corner: Vec2): boolean => clearOf(sheet, size)(corner);

/** The upper left corner of a free box, as near to `wanted` as there is one. */
export function freePlace(sheet: Sheet, size: Vec2, wanted: Vec2): Vec2 | undefined {
  const [width, height] = size;
  const [x0, y0, x1, y1] = roomBox(sheet.d);
  const along = (from: number, to: number) =>
    to < from ? [] : inSteps(Math.ceil((to - from) / STEP) || 1).map(share => from + share * (to - from));
  const places = along(x0, x1 - width).flatMap(x => along(y0 + height, y1).map((y): Vec2 => [x, y]));
  const nearest = places.sort((p, q) => dist(p, wanted) - dist(q, wanted));
  return (isInside(sheet, size, wanted) ? [wanted, ...nearest] : nearest).find(clearOf(sheet, size));
}

/** Within the frame, and above the title block. */
function isInside({ d }: Sheet, [width, height]: Vec2, [x, y]: Vec2): boolean {
  const [x0, y0, x1, y1] = roomBox(d);
  return x > x0 - 0.01 && y - height > y0 - 0.01 && x + width < x1 + 0.01 && y < y1 + 0.01;
}
