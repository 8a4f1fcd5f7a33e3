// A hole that is open is a part of the area around it, which lies almost as it lay and has its old name.
import { inPoly, polyArea } from '../../base/polygon';
import type { AreaName } from '../sketchcore/types';
import { regionHas } from './faces';
import { isUnmoved, pointsOf, successors, UNMOVED } from './laid-over';
import { curveOf, type Named, wordsOf } from './names';

/** Whether a hole has opened: a curve around it is gone or ends earlier, while others are there. */
export function hasOpenHole(
  all: Named,
  name: AreaName,
  areas: number[],
  isNew: (id: string) => boolean,
): boolean {
  const { shape = [], beside = [] } = name;
  const { arr, ids, names } = all;
  const taken = beside.filter(p => areas.some(i => regionHas(arr.regions[i], p)));
  if (!taken.length) return false;
  const holes = shape.filter(loop => {
    const pts = pointsOf(loop);
    return polyArea(pts) < 0 && taken.some(p => inPoly(p, pts));
  });
  if (!holes.length || !isUnmoved(all, name, UNMOVED)) return false;
  const again = successors(all, holes, isNew);
  const around = new Set(areas.flatMap(i => wordsOf(names[i])));
  // Without any of its curves it was deleted, and is filled.
  return holes.some(loop => {
    const left = loop.flatMap(({ word }) => (ids.has(curveOf(word)) ? word : (again.get(word) ?? [])));
    return left.some(word => !around.has(word));
  });
}
