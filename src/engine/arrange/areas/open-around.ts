// Where an outline is open that looks closed: somebody clicked inside it and there is no area.
import { polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { add, dist, mul, sub, unit } from '../../../base/vec2';
import { polyOf } from '../../sketchcore/curves';
import { nearestOn } from '../../sketchcore/edit/nearest';
import type { SketchEntity } from '../../sketchcore/types';
import { arrange } from './arrange';
import { idsAround, regionHas } from './faces';
import { deadEnds } from './loose-ends';
import { TOL } from './sources';
import type { Arrangement } from './types';

/** Of a curve's length: what is farther from its end than that was not meant to be met by it. */
const REACH = 0.5;

const found = new WeakMap<Arrangement, { at: Vec2; ends: Vec2[] }>();

/** The ends to be joined before there is an area at `p`; none where one is there, or where nothing nearly is. */
export function openAround(arr: Arrangement, entities: SketchEntity[], p: Vec2): Vec2[] {
  const known = found.get(arr);
  if (known && dist(known.at, p) < TOL) return known.ends;
  const ends = arr.regions.some(region => regionHas(region, p)) ? [] : findOpen(arr, entities, p);
  found.set(arr, { at: p, ends });
  return ends;
}

/** Nobody joins a curve to a letter. */
const nearPoint = (e: SketchEntity, p: Vec2): Vec2[] => {
  const near = e.t === 'text' ? null : nearestOn(e, p);
  return near ? [near] : [];
};

/** Closes every small gap, and looks which of them lie around the place. */
function findOpen({ src }: Arrangement, entities: SketchEntity[], p: Vec2): Vec2[] {
  const curves = entities.filter(e => !e.cons);
  const ends = deadEnds(src);
  const bridges = ends.flatMap((end, i) => {
    const own = curves.find(({ id }) => id === src[end.s].id)!;
    const others = [
      ...ends.filter(other => other !== end).map(other => other.p),
      ...curves.filter(e => e !== own).flatMap(e => nearPoint(e, end.p)),
    ];
    const [to] = others.sort((a, b) => dist(a, end.p) - dist(b, end.p));
    if (!to || dist(to, end.p) > REACH * polyLength(polyOf(own))) return [];
    // A little farther, so that it surely crosses.
    const b = add(to, mul(unit(sub(to, end.p)), 100 * TOL));
    return [{ line: { id: `bridge ${i}`, t: 'line' as const, a: end.p, b }, to }];
  });
  const { regions } = arrange([...curves, ...bridges.map(({ line }) => line)]);
  const area = regions.find(region => regionHas(region, p));
  const border = area ? idsAround(area) : new Set();
  const crossed = bridges.filter(({ line }) => border.has(line.id));
  const isCrossed = (q: Vec2) => crossed.some(({ line, to }) => dist(line.a, q) < TOL || dist(to, q) < TOL);
  return ends.map(end => end.p).filter(isCrossed);
}
