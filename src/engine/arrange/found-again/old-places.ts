// Whether the curves around an area still lie where they lay, are gone, or were drawn again in their old places.
import { type Box2, boxAround } from '../../../base/box2';
import { groupBy } from '../../../base/maps';
import { polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { add, dist, mul, segDist, sub } from '../../../base/vec2';
import type { AreaName, AreaShape } from '../../sketchcore/types';
import { type ArrangementSource, pointAt, TOL } from '../areas/sources';
import { curveOf, type Named, sourcesOf, wordsOf } from '../names/names';
import { sizeOf } from '../names/shapes';
import { besideArc, besideLine } from './beside';

/** Places along a piece, without its ends: these may have been rounded off or moved on. */
function middleOf(pts: Vec2[]): Vec2[] {
  const at = (t: number): Vec2 => {
    const k = Math.min(pts.length - 2, Math.floor(t));
    return add(pts[k], mul(sub(pts[k + 1], pts[k]), t - k));
  };
  return [0.25, 0.4, 0.5, 0.6, 0.75].map(part => at(part * (pts.length - 1)));
}

/** The nearest place on a curve, as a share of it, and how far away that is. */
function nearest(s: ArrangementSource, p: Vec2): { at: number; off: number } {
  if (s.k === 'A') {
    const [at, off] = besideArc(p, s);
    if (at <= 1) return { at, off: Math.abs(off) };
    const [start, end] = [dist(p, pointAt(s, 0)), dist(p, pointAt(s, 1))];
    return start < end ? { at: 0, off: start } : { at: 1, off: end };
  }
  const n = s.k === 'P' ? s.T : 1;
  let found = { at: 0, off: Infinity };
  for (let i = 0, a = pointAt(s, 0); i < n; i++) {
    const b = pointAt(s, ((i + 1) * s.T) / n);
    const off = segDist(p, a, b);
    if (off < found.off) found = { at: (i + Math.min(1, dist(p, a) / dist(a, b))) / n, off };
    a = b;
  }
  return found;
}

/** How far along a curve a point lies, as a share of it, or -1. */
function placeOn(s: ArrangementSource, p: Vec2, near: number): number {
  const { at, off } = nearest(s, p);
  return off < near ? at : -1;
}

export const isOn = (pts: Vec2[], curve: ArrangementSource[], near: number): boolean =>
  middleOf(pts).every(p => curve.some(s => placeOn(s, p, near) >= 0));

/** Whether a curve was drawn again in the place of a piece. A short one is soon near another curve. */
const isAgainOn = (pts: Vec2[], curve: ArrangementSource[], near: number): boolean =>
  isOn(pts, curve, Math.min(near, polyLength(pts) / 5));

/** How far a curve may be from its old place and still count as there, as a share of the size of the area. */
export const DRAWN_AGAIN = 0.03;
export const UNMOVED = 0.005;

/** Whether a curve still lies where it bounded an area. */
export const isThere = (all: Named, { word, pts }: AreaShape[number][number]): boolean =>
  !!sourcesOf(all)
    .get(curveOf(word))
    ?.some(s => pts.every(p => placeOn(s, p, 10 * TOL) >= 0));

/**
 * Whether the curves that are left of an area lie where they lay, with those that did not reach it any more: when
 * one of these moves or is back, the area may be what it was before.
 */
export function isUnmoved(all: Named, name: AreaName, most: number): boolean {
  const { shape = [], away } = name;
  const near = most * sizeOf(shape);
  const sources = sourcesOf(all);
  const now = placesAway(all, name, shape);
  const own = new Set(wordsOf(name).map(curveOf));
  return (
    shape.flat().every(({ word, pts }) => {
      const curve = sources.get(curveOf(word));
      return !curve || isOn(pts, curve, near);
    }) &&
    (!away ||
      Object.entries(now).every(([curve, box]) =>
        away[curve] ? isAt(box, away[curve], near) : !own.has(curve),
      ))
  );
}

const placeOf = (curve: ArrangementSource[]): Box2 =>
  boxAround(curve.map(({ box }) => box)).map(v => Math.round(v * 1e4) / 1e4) as Box2;

const isAt = (a: Box2, b: Box2, near: number): boolean => a.every((v, i) => Math.abs(v - b[i]) < near);

/** Whether a curve that did not reach an area is gone, and none was drawn in its place. */
export function hasLeft(
  all: Named,
  { away = {}, shape = [] }: AreaName,
  isNew: (id: string) => boolean,
): boolean {
  const near = DRAWN_AGAIN * sizeOf(shape);
  const gone = Object.keys(away).filter(curve => !all.ids.has(curve));
  if (!gone.length) return false;
  const fresh = [...sourcesOf(all).values()].filter(([s]) => isNew(s.id)).map(placeOf);
  return gone.some(curve => !fresh.some(box => isAt(box, away[curve], near)));
}

/** Where those curves lie that do not reach an area, but belong to the outlines around it. */
export function placesAway(all: Named, name: AreaName, shape: AreaShape): Record<string, Box2> {
  const around = new Set(shape.flat().map(({ word }) => curveOf(word)));
  const own = new Set(
    [...wordsOf(name).map(curveOf), ...around].flatMap(curve => all.outlines?.of.get(curve)?.names ?? curve),
  );
  const sources = sourcesOf(all);
  return Object.fromEntries(
    [...own].flatMap(curve => {
      const there = !around.has(curve) && sources.get(curve);
      return there ? [[curve, placeOf(there)]] : [];
    }),
  );
}

/** How far a place is from a curve, or from where that would run on beyond its ends. */
function besideWay(s: ArrangementSource, p: Vec2): number {
  if (s.k === 'L') return Math.abs(besideLine(p, s.a, s.b)[1]);
  return s.k === 'A' ? Math.abs(besideArc(p, s)[1]) : nearest(s, p).off;
}

/** Whether the curves that are left of an outline lie on their old ways, however far they reach now. */
export function isOnItsWay(all: Named, shape: AreaShape): boolean {
  const near = UNMOVED * sizeOf(shape);
  const sources = sourcesOf(all);
  return shape.flat().every(({ word, pts }) => {
    const curve = sources.get(curveOf(word));
    return !curve || middleOf(pts).every(p => curve.some(s => besideWay(s, p) < near));
  });
}

/** How far beside their old places the curves around an area were drawn again. */
export function offOf(
  { arr, curves, ids }: Named,
  shape: AreaShape,
  newWords: Set<string>,
  near: number,
): number {
  const fresh = arr.src.filter((_, i) => newWords.has(`${curves[i].name}+`));
  const again = shape
    .flat()
    .filter(({ word, pts }) => !ids.has(curveOf(word)) && isAgainOn(pts, fresh, near));
  const offs = again.flatMap(({ pts }) =>
    middleOf(pts).map(p => Math.min(...fresh.map(s => nearest(s, p).off))),
  );
  return Math.max(0, ...offs);
}

/** Whether curves that are in both states of a sketch lie elsewhere in one of them. */
export function hasMoved(before: Named, now: Named): boolean {
  const then = sourcesOf(before);
  return now.arr.src.some((s, i) => {
    const same = then.get(now.curves[i].name);
    if (!same) return false;
    const near = UNMOVED * Math.max(s.box[2] - s.box[0], s.box[3] - s.box[1]);
    const isBeside = (a: ArrangementSource, b: ArrangementSource) =>
      [0.3, 0.5, 0.7].every(part => placeOn(b, pointAt(a, part * a.T), near) >= 0);
    return !same.some(old => isBeside(s, old) || isBeside(old, s));
  });
}

/** For the curves around an area that are gone, those that were drawn again in their old places. */
export function successors(
  { arr, ids, curves }: Named,
  shape: AreaShape,
  isNew: (id: string) => boolean,
): Map<string, string> {
  const near = DRAWN_AGAIN * sizeOf(shape);
  const gone = groupBy(
    shape.flat().filter(({ word }) => !ids.has(curveOf(word))),
    ({ word }) => word,
  );
  const found = new Map<string, string>();
  for (const [word, pieces] of gone) {
    const i = arr.src.findIndex(s => isNew(s.id) && pieces.every(({ pts }) => isAgainOn(pts, [s], near)));
    if (i < 0) continue;
    const [from, to] = middleOf(pieces[0].pts).map(p => placeOn(arr.src[i], p, near));
    const isBack = arr.src[i].closed ? (to - from + 1) % 1 > 0.5 : to < from;
    found.set(word, curves[i].name + (isBack ? '-' : '+'));
  }
  const taken = [...found.values()].map(curveOf);
  return new Map([...found].filter(([, word]) => taken.filter(one => one === curveOf(word)).length === 1));
}

/** The curves around an area that are gone, with nothing drawn in their places. */
export function vacated({ arr, ids }: Named, shape: AreaShape, isNew: (id: string) => boolean): Set<string> {
  const near = DRAWN_AGAIN * sizeOf(shape);
  const fresh = arr.src.filter(s => isNew(s.id));
  const gone = shape.flat().filter(({ word }) => !ids.has(curveOf(word)));
  return new Set(gone.filter(({ pts }) => !isAgainOn(pts, fresh, near)).map(({ word }) => word));
}
