// A hole that is open is a part of the area around it, which lies almost as it lay and has its old name.
import { inPoly, polyArea } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import type { AreaName, AreaShape } from '../../sketchcore/types';
import { regionHas } from '../areas/faces';
import { besideOf, pointsOf } from '../names/shapes';
import { isThere, isUnmoved, successors, UNMOVED } from './old-places';
import { curveOf, type Named, otherSide, wordsOf } from '../names/names';
import { areasUnder } from '../areas/under-point';

/** The pieces of an area that have become one with a hole: they are on both sides of what is left of its outline. */
function joinedHoles(all: Named, holes: AreaShape, beside: Vec2[], areas: number[]): number[] {
  const { arr, ids, names } = all;
  return holes.flatMap(loop => {
    const pts = pointsOf(loop);
    const under = beside.flatMap(p => (inPoly(p, pts) ? (areasUnder(arr, p).next().value ?? []) : []));
    // An arc that is cut elsewhere has other chords, and a place close beside it may be on the wrong side of them. So it
    // may where the hole has moved by a hair.
    const isAround = (i: number) => {
      const own = wordsOf(names[i]);
      return loop.some(
        side =>
          regionHas(arr.regions[i], besideOf(side.pts)) &&
          (own.includes(side.word) || (!isThere(all, side) && !own.includes(otherSide(side.word)))),
      );
    };
    const old = new Set(loop.map(({ word }) => word).filter(word => ids.has(curveOf(word))));
    // Another hole may have been drawn in its place.
    const isOld = (i: number) => wordsOf(names[i]).some(word => old.has(word) || old.has(otherSide(word)));
    return [...new Set(under)].filter(i => !areas.includes(i) && isOld(i) && isAround(i));
  });
}

/** The areas with what is one with a hole now: a curve around that is gone or ends earlier, while others are there. */
export function withOpenHoles(
  all: Named,
  name: AreaName,
  areas: number[],
  isNew: (id: string) => boolean,
): number[] | null {
  const { shape = [], beside = [] } = name;
  const { arr, ids, names } = all;
  const inner = shape.filter(loop => polyArea(pointsOf(loop)) < 0);
  if (!inner.length || !areas.length) return null;
  const whole = [...areas, ...joinedHoles(all, inner, beside, areas)];
  const taken = beside.filter(p => whole.some(i => regionHas(arr.regions[i], p)));
  const holes = inner.filter(loop => taken.some(p => inPoly(p, pointsOf(loop))));
  if (!holes.length || !isUnmoved(all, name, UNMOVED)) return null;
  const again = successors(all, holes, isNew);
  const around = new Set(whole.flatMap(i => wordsOf(names[i])));
  // Without any of its curves it was deleted, and is filled.
  const isOpen = holes.some(loop => {
    const left = loop.flatMap(({ word }) => (ids.has(curveOf(word)) ? word : (again.get(word) ?? [])));
    return left.some(word => !around.has(word));
  });
  return isOpen || whole.length > areas.length ? whole : null;
}
