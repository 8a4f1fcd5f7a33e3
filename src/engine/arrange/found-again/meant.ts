// The areas that a pick means, by what is known of them.
import { inPoly } from '../../../base/polygon';
import { dist } from '../../../base/vec2';
import type { AreaName, AreaShape, KnownAreas, SketchEntity, SketchRegion } from '../../sketchcore/types';
import { idsAround, regionHas } from '../areas/faces';
import { arrangeCurves } from '../areas/arrange';
import { inFull } from '../names/brief-shapes';
import { exact, findArea } from './find-area';
import { aroundAll, isClosed, wholeAgain, withinAll } from './side-by-side';
import { asItLay, isLike, isOpened, laidOver, partOf, ROUNDING } from './laid-over';
import { hasLeft, isOnItsWay, isThere, successors, vacated } from './old-places';
import { pointsOf, sizeOfAll } from '../names/shapes';
import {
  corners,
  curveOf,
  type KnownNames,
  type Named,
  named,
  otherSide,
  wordOf,
  wordsOf,
} from '../names/names';
import { withOpenHoles } from './open-hole';
import { isBeside, joined, outlinesOf, outlinesWithin, ringOf, withoutHoles } from '../names/outlines';
import { renamed } from '../names/renamed';
import { asResized } from './resized-circle';
import type { ArrangementSource } from '../areas/sources';
import type { Arrangement } from '../areas/types';
import { asUsed, facesUnder } from '../areas/under-point';

export interface Meant {
  /** Empty where it is open or gone, or where nothing says which it is. */
  areas: number[];
  /**
   * Curves around it were drawn anew, so that it needs another name; or one is gone, and it is one with its
   * neighbour; or they are two again; or another curve came since, and may have been drawn in its place. A hole
   * that is filled is no area of its own any more; one that is closed has shrunk to nothing between others that are
   * meant, too.
   */
  change?: 'anew' | 'merged' | 'parted' | 'unclear' | 'filled' | 'closed';
  /** What it is called now, where only that has changed. */
  name?: AreaName;
}

/** A sketch, and what was known of its areas at the last build. */
interface Edit {
  entities: SketchEntity[];
  all: Named;
  known: KnownNames;
  /** Whether a curve was drawn since. */
  isNew(id: string): boolean;
  /** What names have for such curves. */
  newWords: Set<string>;
}

const before = new WeakMap<KnownAreas, { arr: Arrangement; found: Meant[] }>();

/** For areas that have just got their names. */
export const areFound = (known: KnownAreas, arr: Arrangement, found: Meant[]): void =>
  void before.set(inFull(known), { arr, found: found.map(({ areas, change }) => ({ areas, change })) });

export function meant(entities: SketchEntity[], arr: Arrangement, stored: KnownNames): Meant[] {
  const known = inFull(stored);
  const last = before.get(known);
  if (last?.arr === arr) return last.found;
  const resized = asResized(named(arr), known);
  const found = findAll(entities, arr, resized ?? known);
  if (resized)
    found.forEach((one, i) => {
      if (resized.names[i] !== known.names[i]) found[i] = { name: resized.names[i], ...one };
    });
  before.set(known, { arr, found });
  return found;
}

function findAll(entities: SketchEntity[], arr: Arrangement, known: KnownNames): Meant[] {
  const old = new Set([...known.curves, ...(known.others ?? [])]);
  const isNew = (id: string) => !old.has(id);
  const all = named(arr);
  all.outlines ??= joined(entities, all);
  const newWords = new Set(
    all.curves.flatMap(({ name }, i) => (isNew(arr.src[i].id) ? [`${name}+`, `${name}-`] : [])),
  );
  const edit = { entities, all, known, isNew, newWords };
  const found = known.names.map((_, i) => findOne(edit, i));
  const shapes = known.names.map(({ shape }) => shape);
  found.forEach((one, i) => {
    if (one.areas.length < 2 || isWholeOutline(all, known.names[i])) return;
    // What runs across since the last build or longer, and lies where it lay, ends nothing.
    const around = shapes[i]
      ? aroundAll(shapes, i, side => !isThere(all, side))
      : new Set(known.names[i].around);
    found[i] = { ...one, areas: withinAll(all, one.areas, around) };
  });
  const areas = found.map(one => one.areas);
  const isAsNamed = (i: number) => areas[i].length === 1 && `${exact(all, known.names[i])}` === `${areas[i]}`;
  wholeAgain(all, shapes, areas, isAsNamed).forEach((now, i) => {
    if (now !== areas[i]) found[i] = { ...found[i], areas: now };
  });
  return found.map((one, i) =>
    one.areas.length ? one : (filledBy(edit, i, found) ?? closedBy(edit, i, found) ?? one),
  );
}

/** Whether an area is all that one outline encloses. Then what lies beside it does not bound it, wherever it moves. */
function isWholeOutline({ outlines }: Named, { loop }: AreaName): boolean {
  const outline = outlines!.of.get(curveOf(loop[0]));
  const own = new Set(loop.map(curveOf));
  return !!outline && own.size === outline.names.length && outline.names.every(name => own.has(name));
}

/** Where an area lay; nowhere when it was in pieces. */
const placeOf = ({ names, used }: KnownNames, i: number): Partial<KnownAreas['used'][number]> =>
  used.length === names.length ? used[i] : {};

/** A hole that was deleted is a part of the area around it, and nothing is lost where that is meant too. */
function filledBy({ all, known, isNew }: Edit, i: number, found: Meant[]): Meant | undefined {
  const name = known.names[i];
  if (wordsOf(name).some(word => all.ids.has(curveOf(word)))) return undefined;
  const sidesOf = ({ holes, shape }: AreaName) => [...holes, ...wordsIn(shape)];
  const around = found.flatMap(({ areas }, k) =>
    areas.length ? [{ areas, sides: sidesOf(known.names[k]) }] : [],
  );
  const hosts = name.loop.map(word => around.filter(({ sides }) => sides.includes(otherSide(word))));
  if (hosts.some(own => !own.length)) return undefined;
  const areas = [...new Set(hosts.flat().flatMap(host => host.areas))];
  // What has new curves around it may have another hole in place of this one.
  const hasNew = areas.some(area => [...idsAround(all.arr.regions[area])].some(isNew));
  return hasNew ? undefined : { areas, change: 'filled' };
}

/** Where areas were picked side by side, one of them may have no room at some sizes. */
function closedBy({ all, known }: Edit, i: number, found: Meant[]): Meant | undefined {
  const { names } = known;
  if (!isWhole(all, names[i])) return undefined;
  const shapes = names.map(({ shape }) => shape);
  const around = aroundAll(shapes, i);
  const areas = new Set(found.flatMap(one => one.areas));
  const words = new Set(names.flatMap(one => [...wordsOf(one), ...wordsIn(one.shape)]));
  const isSo = around.size && areas.size && isClosed(all, areas, around, words);
  return isSo ? { areas: [], change: 'closed' } : undefined;
}

const wordsIn = (shape: AreaShape = []): string[] => shape.flat().map(({ word }) => word);

/** Whether all curves of a name are there. */
const isWhole = (all: Named, name: Pick<AreaName, 'loop' | 'holes'>): boolean =>
  wordsOf(name).every(word => all.ids.has(curveOf(word)));

function findOne(edit: Edit, i: number): Meant {
  const { all, known, newWords, isNew } = edit;
  const name = known.names[i];
  const { part, shape, was } = name;
  if (was && isWhole(all, was)) return { name: was, ...findWhole(edit, was) };
  const lying = findLying(edit, name);
  const isSame = lying && !newWords.size;
  const again = part && !isSame && isWhole(all, part) && exact(all, part);
  if (again && again.length === 1) return { areas: again, change: 'parted' };
  if (!lying && shape && !exact(all, name) && isOpened(all, shape, isNew)) return { areas: [] };
  const found = lying ?? (isWhole(all, name) ? findWhole(edit, name) : findChanged(edit, i));
  const opened =
    !found.change || found.change === 'anew' ? withOpenHoles(all, name, found.areas, isNew) : null;
  if (opened) return { areas: opened, change: 'merged' };
  if (!part) return !lying && hasJoined(edit, name, found) ? { areas: found.areas, change: 'merged' } : found;
  // It has been divided again, and its name does not tell on which side the part lies that was picked.
  const isHalf = found.areas.length === 1 && !lying && !found.name && isWhole(all, name) && !exact(all, name);
  if (isHalf) return { areas: [] };
  // Other curves may have run across it before it became one.
  if (found.areas.length < 2 || (isSame && found.areas.length === part.pieces)) return found;
  const side = partOf(all.arr, part, found.areas);
  if (side.length === found.areas.length) return found;
  return side.length && !isSame ? { areas: side, change: 'parted' } : { ...found, change: 'unclear' };
}

/**
 * Whether an area has become one with what lay behind a neighbour, which a rounding has moved away from a line: it is
 * larger, and at curves at which it was not, although its own lie where they lay.
 */
function hasJoined({ all, newWords }: Edit, name: AreaName, { areas, change }: Meant): boolean {
  const { shape } = name;
  // Without anything new the sizes have changed, and a curve may have turned.
  if (!newWords.size || change || !shape || !areas.length || !isOnItsWay(all, shape)) return false;
  const size = areas.reduce((sum, i) => sum + all.arr.regions[i].area, 0);
  if (size < (1 + ROUNDING) * sizeOfAll(shape.map(pointsOf))) return false;
  const before = new Set([...wordsOf(name), ...wordsIn(shape)]);
  const now = new Set(areas.flatMap(i => wordsOf(all.names[i])));
  return [...now].some(word => !before.has(word) && !newWords.has(word) && !now.has(otherSide(word)));
}

export const isLost = ({ areas, change }: Meant): boolean => !areas.length && change !== 'closed';

/** An area that lies where it lay. Curves may have come across it, or been drawn anew in their old places. */
function findLying(edit: Edit, name: AreaName): Meant | null {
  const { entities, all, isNew } = edit;
  const { shape } = name;
  if (!shape) return null;
  const lying = asItLay(all, name);
  if (!lying?.length) return null;
  const inside = lying.length > 1 ? withinOutlines(edit, name, lying) : lying;
  const { words, left } = newHoles(edit, withoutHoles(entities, all, inside));
  if (isCutByOld(edit, name, left)) return { areas: [] };
  const isThere = shape.flat().every(({ word }) => all.ids.has(curveOf(word)));
  const now = isThere ? name : renamed(name, successors(all, shape, isNew));
  if (!isThere && !isWhole(all, now)) return { areas: left, change: 'anew' };
  return { areas: left, ...((words.length || !isThere) && { name: withHoles(now, words) }) };
}

/** A corner that was cut off may be closed by other curves, and is no part of the area any more. */
function withinOutlines({ entities, all }: Edit, name: AreaName, areas: number[]): number[] {
  const words = wordsOf(name);
  const rings = outlinesOf(entities, all, new Set(words.map(curveOf))).flatMap(one => ringOf(one, words));
  const within = areas.filter(i => rings.every(ring => isBeside(all, i, ring)));
  const sizeOf = (some: number[]) => some.reduce((sum, i) => sum + all.arr.regions[i].area, 0);
  return sizeOf(within) > (1 - 2 * ROUNDING) * sizeOf(areas) ? within : areas;
}

/** An area that has all its curves, and maybe more. */
function findWhole(edit: Edit, name: AreaName): Meant {
  const areas = findArea(edit.entities, edit.all.arr, name) ?? [];
  if (!edit.newWords.size) return { areas };
  const { words, left } = newHoles(edit, areas);
  return words.length ? { areas: left, name: withHoles(name, words) } : { areas };
}

const withHoles = (name: AreaName, words: string[]): AreaName => ({
  ...name,
  holes: [...new Set([...name.holes, ...words])],
});

/** Outlines that were drawn inside an area are holes in it, also where another curve runs across both. */
function newHoles({ entities, all, isNew, newWords }: Edit, areas: number[]) {
  const { regions, hFace } = all.arr;
  const rims = areas.flatMap(i => regions[i].holes).flatMap(({ halfEdges }) => halfEdges!);
  const isHole = (h: number) => newWords.has(wordOf(all, h)) && !areas.includes(hFace[h ^ 1]);
  const words = [...new Set(rims.filter(isHole).map(h => wordOf(all, h)))];
  const across = outlinesWithin(entities, all, areas, outline => outline.every(({ id }) => isNew(id)));
  const inside = new Set(across.flatMap(one => one.inside));
  return {
    words: [...words, ...across.flatMap(one => one.words.map(otherSide))],
    left: areas.filter(i => !inside.has(i)),
  };
}

/** An area that has lost curves. */
function findChanged(edit: Edit, i: number): Meant {
  const { entities, all, known, isNew, newWords } = edit;
  const name = known.names[i];
  const { shape } = name;
  const now = shape && renamed(name, successors(all, shape, isNew));
  const isAnew = now && isWhole(all, now);
  if (isAnew && exact(all, now)) return { name: now, ...findWhole(edit, now) };
  const laid = shape && laidOver(entities, all, name, newWords);
  const isGone = wordsOf(name).every(word => !all.ids.has(curveOf(word)));
  if (laid?.isMerged) return { areas: newHoles(edit, laid.found).left, change: 'merged' };
  if (laid?.found.length) {
    const areas = newHoles(edit, laid.found).left;
    if (isCutByOld(edit, name, areas)) return { areas: [] };
    if (isAnew) return { areas, name: now };
    if (hasOtherBorder(edit, name, areas)) return { areas: [] };
    return areas.every(area => hasSameSides(all, name, all.names[area]))
      ? { areas }
      : { areas, change: 'anew' };
  }
  if (isAnew) return { name: now, ...findWhole(edit, now) };
  if (isGone) return inPlace(edit, i);
  if (laid) return { areas: [] };
  const same = shape ? -1 : asUsed(all.arr, placeOf(known, i));
  if (same >= 0) return { areas: [same], change: 'anew' };
  // Others have moved as well: no more than a round corner or a hole may be gone.
  const areas = findArea(entities, all.arr, name) ?? [];
  // What else runs across it does not matter.
  const own = outlinesOf(entities, all, new Set(wordsOf(name).map(curveOf)));
  const alone = named(arrangeCurves(own.flat()));
  const isSame = (area: number) => {
    const { pt } = all.arr.regions[area];
    const i = alone.arr.regions.findIndex(region => regionHas(region, pt!));
    return i >= 0 && hasSameSides(all, name, alone.names[i]);
  };
  return { areas: areas.every(isSame) ? areas : [] };
}

/** Whether what was drawn across some areas may be the border that is gone, or the hole, in another place. */
function hasOtherBorder(edit: Edit, { loop, holes, shape }: AreaName, areas: number[]): boolean {
  const { entities, all, isNew, newWords } = edit;
  const across = between(all, newWords, areas);
  const gone = across.length && shape ? vacated(all, shape, isNew) : new Set();
  if (loop.some(word => gone.has(word))) return true;
  const isClosed = (outline: ArrangementSource[]) => arrangeCurves(outline).regions.length > 0;
  return (
    holes.some(word => gone.has(word)) &&
    outlinesOf(entities, all, new Set(across.map(curveOf))).some(isClosed)
  );
}

/** Whether what runs across some areas may be a curve that lay beside them before, and was drawn again. */
const isCutByOld = ({ all, newWords, isNew }: Edit, name: AreaName, areas: number[]): boolean =>
  between(all, newWords, areas).length > 0 && hasLeft(all, name, isNew);

/** The curves with one of some areas on each side. */
function between({ names }: Named, words: Set<string>, areas: number[]): string[] {
  const around = new Set(areas.flatMap(i => wordsOf(names[i])));
  return [...around].filter(word => words.has(word) && around.has(otherSide(word)));
}

/** All its curves were deleted: only what was drawn in their place can be meant. */
function inPlace({ entities, all, known, isNew }: Edit, i: number): Meant {
  const { arr } = all;
  const { pt, area = 0 } = placeOf(known, i);
  const { shape } = known.names[i];
  // Among curves that stayed, one shape may take the place of another.
  const isAmongOld = arr.src.some(({ id }) => !isNew(id));
  // A piece of a shape that is not alike may be, where a line runs across.
  const isPiece = (region: SketchRegion) =>
    outlinesOf(entities, all, new Set(wordsOf(all.names[arr.regions.indexOf(region)]).map(curveOf))).some(
      outline =>
        arrangeCurves(outline).regions.some(
          ({ outer }) => outer.area > 1.01 * region.outer.area && inPoly(region.pt!, outer.pts),
        ),
    );
  const isAlike = (region: SketchRegion) =>
    shape
      ? isLike(arr, region, shape, isPiece(region) ? 0.97 : isAmongOld ? 0.6 : 0.9)
      : dist(region.pt!, pt!) < 0.15 * Math.sqrt(area) &&
        Math.abs(Math.log(region.area / area)) < (isAmongOld ? 0.8 : 0.2);
  const isMeant = (k: number) => {
    const region = arr.regions[k];
    return (
      [...idsAround(region)].every(isNew) && ((known.alone && arr.regions.length === 1) || isAlike(region))
    );
  };
  const areas = pt ? facesUnder(arr, pt).filter(isMeant) : [];
  return { areas: areas.length === 1 ? areas : [], change: 'anew' };
}

/** Whether the sides that are left around an area follow on each other as they did. */
function hasSameSides({ ids }: Named, before: AreaName, now: AreaName): boolean {
  const left = before.loop.filter(word => ids.has(curveOf(word)));
  const meet = new Set(corners(now.loop));
  return left.length > 2 && corners(left).every(corner => meet.has(corner));
}
