// Areas that were picked side by side are one to whoever picked them: a curve around all of them that has come to run
// across one still ends them there.
import type { Vec2 } from '../../../base/vec';
import type { AreaName, AreaShape } from '../../sketchcore/types';
import { besideOf, isIn, pointsOf } from '../names/shapes';
import { curveOf, type Named, otherSide, wordOf, wordsOf } from '../names/names';

/** The same text for both sides of a piece of a curve. */
const borderOf = ({ word, pts }: AreaShape[number][number]): string =>
  curveOf(word) + JSON.stringify(word.endsWith('+') ? pts : pts.toReversed());

const bordersOf = (shapes: (AreaShape | undefined)[]): Map<string, string>[] =>
  shapes.map(shape => new Map(shape?.flat().map(side => [borderOf(side), side.word])));

/** A shape and those beside it. */
function jointWith(borders: Map<string, string>[], i: number): Set<number> {
  const joint = new Set([i]);
  // A set also runs through what is added on the way.
  for (const one of joint)
    borders.forEach((own, k) => {
      if (!joint.has(k) && [...own.keys()].some(border => borders[one].has(border))) joint.add(k);
    });
  return joint;
}

/** Whether a piece of an outline lies within some areas: they are on its other side, too. */
function isWithin(pts: Vec2[], areas: Vec2[][][]): boolean {
  const beyond = besideOf(pts.toReversed());
  return areas.some(loops => isIn(beyond, loops));
}

/**
 * The curves around a shape and those beside it, each with the side on which they lie; none where it was alone. One
 * may also hold another, as long as nothing says which part of it is meant.
 */
export function aroundAll(
  shapes: (AreaShape | undefined)[],
  i: number,
  isMeant: (side: AreaShape[number][number]) => boolean = () => true,
): Set<string> {
  const joint = jointWith(bordersOf(shapes), i);
  if (joint.size < 2) return new Set();
  const own = [...joint].map(k => shapes[k]!);
  const sides = own.flat(2);
  const words = new Set(sides.map(({ word }) => word));
  const areas = own.map(shape => shape.map(pointsOf));
  const isOutside = ({ word, pts }: (typeof sides)[number]) =>
    !words.has(otherSide(word)) && !isWithin(pts, areas);
  return new Set(sides.filter(side => isOutside(side) && isMeant(side)).map(({ word }) => word));
}

const edgesOf = ({ arr }: Named, area: number): number[] =>
  [arr.regions[area].outer, ...arr.regions[area].holes].flatMap(({ halfEdges }) => halfEdges!);

/**
 * The pieces of an area that lie within what was picked together: a curve around all of that now runs across this
 * area. Where such a curve only lies between two of the areas, it may bound both.
 */
export function withinAll(all: Named, pieces: number[], around: Set<string>): number[] {
  const isAcross = (h: number) =>
    around.has(otherSide(wordOf(all, h))) && pieces.includes(all.arr.hFace[h ^ 1]);
  const within = pieces.filter(k => !edgesOf(all, k).some(isAcross));
  return within.length ? within : pieces;
}

/**
 * Whether nothing is missing between the outlines `around` what was picked side by side, although one of the areas is
 * not there: its neighbours have taken its place. `words` are all that bounded any of these areas.
 */
export function isClosed(all: Named, found: Set<number>, around: Set<string>, words: Set<string>): boolean {
  const { hFace } = all.arr;
  const isBetween = (h: number) => {
    const word = wordOf(all, h);
    return !found.has(hFace[h ^ 1]) && words.has(word) && words.has(otherSide(word));
  };
  const isOutside = (name: AreaName) => {
    const own = wordsOf(name);
    return own.some(word => around.has(otherSide(word))) || !own.some(word => words.has(word));
  };
  return all.names.every((name, i) => (found.has(i) ? !edgesOf(all, i).some(isBetween) : isOutside(name)));
}

/**
 * Whether areas that lie side by side are all that is between the outlines around them: no border is left within.
 * Where such outlines cross each other, there may be more between them at other sizes.
 */
function isWhole({ outlines }: Named, joint: AreaShape[], words: Set<string>): boolean {
  const loops = joint.map(shape => shape.map(pointsOf));
  const ends = new Map<string, unknown>();
  return joint.flat(2).every(({ word, pts }) => {
    if (words.has(otherSide(word))) return isWithin(pts, loops);
    const outline = outlines!.of.get(curveOf(word)) ?? word;
    return [pts[0], pts.at(-1)!].every(p => {
      const other = ends.get(p.join()) ?? outline;
      ends.set(p.join(), outline);
      return other === outline;
    });
  });
}

/**
 * Where everything between some curves was picked side by side, it stays so. What the curves within now cut off, such
 * as a corner beside a hole, goes with the area next to it; what they enclose in a hole is not meant. Areas that are
 * just what they were when they were picked have nothing missing: two corners may have been one for a while.
 */
export function wholeAgain(
  all: Named,
  shapes: (AreaShape | undefined)[],
  found: number[][],
  isAsNamed: (i: number) => boolean,
): number[][] {
  const { hFace } = all.arr;
  const known = new Set(shapes.flatMap(shape => shape?.flat().map(({ word }) => word) ?? []));
  const owners = new Map(found.flatMap((areas, i) => areas.map(area => [area, i] as const)));
  const ownersBeside = (area: number) => edgesOf(all, area).flatMap(h => owners.get(hFace[h ^ 1]) ?? []);
  // One that is meant and lies beside no other, or one that is not and lies beside one that is.
  const isOdd = (area: number) => {
    const isFound = owners.has(area);
    const isKnown = (word: string) => known.has(word) && (!isFound || known.has(otherSide(word)));
    return wordsOf(all.names[area]).every(isKnown) && isFound !== ownersBeside(area).length > 0;
  };
  const odd = [...all.names.keys()].filter(isOdd);
  if (!odd.length) return found;
  const borders = bordersOf(shapes);
  const now = [...found];
  for (const area of odd) {
    const i = owners.get(area) ?? ownersBeside(area)[0];
    const joint = jointWith(borders, i);
    if (joint.size < 2 || (!owners.has(area) && [...joint].every(isAsNamed))) continue;
    const own = [...joint].map(k => shapes[k]!);
    const words = new Set(own.flat(2).map(({ word }) => word));
    if (!isWhole(all, own, words)) continue;
    const isBetween = (h: number) => words.has(otherSide(wordOf(all, h)));
    const isOwn = (h: number) =>
      words.has(wordOf(all, h)) && (!isBetween(h) || joint.has(owners.get(hFace[h ^ 1])!));
    const edges = edgesOf(all, area);
    if (!owners.has(area) && edges.every(isOwn)) now[i] = [...now[i], area];
    if (owners.has(area) && edges.every(isBetween))
      for (const k of joint) now[k] = now[k].filter(one => one !== area);
  }
  return now;
}
