// Finds an area that has other curves around it than when it was picked, by following it from there.
import type { AreaName, SketchEntity } from '../../sketchcore/types';
import { arrange, arrangeCurves } from '../areas/arrange';
import { regionHas } from '../areas/faces';
import { follow, movers, reversed } from './moving-curves';
import { corners, curveOf, type Named, named, otherSide, wordsOf } from '../names/names';
import { isBeyond } from './likely';
import { isBeside, outlinesOf, type Ring, ringOf, withHosts } from '../names/outlines';
import { type ArrangementSource, pointAt, sources } from '../areas/sources';
import { stages } from './stages';

/** Of an area with more curves around it, their shapes are not kept. */
const MOST = 60;

/** The shapes around an area as they are now, to follow it from here. */
export function remembered(entities: SketchEntity[], all: Named, i: number): AreaName {
  const { arr, names } = all;
  const name = names[i];
  const { pt, outer, holes } = arr.regions[i];
  const edges = [outer, ...holes].flatMap(loop => loop.halfEdges!.map(h => arr.edges[arr.H[h].e]));
  const around = new Set(edges.map(({ s }) => arr.src[s].id));
  // The areas of one shape alone have their names whatever its size.
  if (around.size < 2 || around.size > MOST) return name;
  const own = withHosts(outlinesOf(entities, all, new Set([...name.loop, ...name.holes].map(curveOf))), all);
  const ids = new Set(own.flatMap(outline => outline.map(({ id }) => id)));
  if (ids.size > MOST) return name;
  const drawn = entities.filter(({ id }) => ids.has(id));
  return { ...name, picked: { pt: pt!, drawn: structuredClone(drawn) } };
}

/**
 * The areas that lead back to the one that was picked, as it was then; or the one that it grew into with what came
 * from nowhere. Null where curves have come since.
 */
export function followed(all: Named, name: AreaName, rings: Ring[]): number[] | null {
  const { arr } = all;
  if (!name.picked) return null;
  const { pt, drawn } = name.picked;
  const moving = movers(sources(drawn), arr.src);
  if (!moving) return null;
  const { regions } = arrangeCurves(moving.flatMap(({ first }) => first ?? []));
  const picked = regions.find(region => regionHas(region, pt));
  if (!picked) return [];
  const forward = stages(moving);
  if (!forward) return null;
  const back = reversed(forward);
  const able = [...arr.regions.keys()].filter(i => rings.every(ring => isBeside(all, i, ring)));
  const origins = able.map(i => follow(back, arr.regions[i].pt!));
  const isSure = (areas: number[]) =>
    !(forward.length === 1 ? isOutdone(all, areas, able, name) : hasRival(all, areas, name)) &&
    !areas.some(i => isOpen(all, i, name, rings));
  const found = able.filter((_, k) => origins[k] && regionHas(picked, origins[k]));
  // The way back may be lost on one side of a curve that has come across.
  const at = follow(forward, pt);
  const grown = able.find((i, k) => at && !origins[k] && regionHas(arr.regions[i], at));
  if (grown !== undefined) {
    const others = regions.filter(region => region !== picked).map(region => follow(forward, region.pt!));
    if (others.some(p => p && regionHas(arr.regions[grown], p))) return [];
    found.push(grown);
  }
  if (isSure(found)) return found;
  // One that leads back to a neighbour has taken this one in.
  const isNeighbour = !found.length && !!origins[0];
  return able.length === 1 && (isAlone(name, rings) || (!isNeighbour && isAlike(all, able[0], name, rings)))
    ? able
    : [];
}

/** Whether an area has half the corners of that name, and no other has more of them. */
const isAlike = (all: Named, i: number, name: AreaName, rings: Ring[]): boolean =>
  !name.spans &&
  2 * cornersKept(all, [i], name) >= corners(name.loop).length &&
  corners(name.loop).length > 1 &&
  !hasRival(all, [i], name) &&
  !isOpen(all, i, name, rings) &&
  !isBeyond(all, i, openWords(all, i, name, rings));

/** Whether an area was the only one on its side of all the outlines around it, which are closed, when it was picked. */
function isAlone({ loop, holes, picked }: AreaName, rings: Ring[]): boolean {
  const words = [...loop, ...holes];
  const closed = new Set(rings.flatMap(ring => ring.words));
  if (!words.every(word => closed.has(word))) return false;
  const { drawn } = picked!;
  const then = named(arrange(drawn));
  const own = outlinesOf(drawn, then, new Set(words.map(curveOf))).flatMap(one => ringOf(one, words));
  return then.names.filter((_, i) => own.every(ring => isBeside(then, i, ring))).length === 1;
}

/** How many of the corners that an area had each of some others has. */
function cornersKept({ names }: Named, areas: number[], name: AreaName): number {
  const before = new Set(corners(name.loop));
  return Math.max(0, ...areas.map(i => corners(names[i].loop).filter(corner => before.has(corner)).length));
}

/** What turns could have turned the other way: whether another area has more of the corners that this one had. */
function hasRival(all: Named, found: number[], name: AreaName): boolean {
  const others = [...all.names.keys()].filter(i => !found.includes(i));
  return cornersKept(all, others, name) > cornersKept(all, found, name);
}

/**
 * Two areas may have become one on the way, and parted elsewhere: whether all corners that are left of this one are
 * at another on the same sides.
 */
const isOutdone = (all: Named, found: number[], able: number[], name: AreaName): boolean =>
  !cornersKept(all, found, name) && cornersKept(all, able, name) > 0;

/** The open curves that bounded an area and do not any more. */
function openWords({ names }: Named, i: number, name: AreaName, rings: Ring[]): string[] {
  const others = new Set([...wordsOf(names[i]), ...rings.flatMap(ring => ring.words)]);
  return wordsOf(name).filter(word => !others.has(word));
}

/** Whether a line that bounded an area now ends in it, or lies on its other side. */
function isOpen(all: Named, i: number, name: AreaName, rings: Ring[]): boolean {
  const { arr, curves, names } = all;
  const now = new Set(wordsOf(names[i]));
  const gone = openWords(all, i, name, rings);
  const reachesIn = (s: ArrangementSource) =>
    [0, 0.25, 0.5, 0.75, 1].some(part => regionHas(arr.regions[i], pointAt(s, part * s.T)));
  return gone.some(
    word =>
      now.has(otherSide(word)) || arr.src.some((s, k) => curves[k].name === curveOf(word) && reachesIn(s)),
  );
}
