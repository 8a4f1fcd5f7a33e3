// Areas that were picked side by side are one to whoever picked them: a curve around all of them that has come to run
// across one still ends them there.
import { mid, polar, TAU } from '../../base/vec2';
import type { AreaShape } from '../sketchcore/types';
import { isIn, pointsOf } from './laid-over';
import { curveOf, type Named, otherSide, wordOf, wordsOf } from './names';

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

/** The curves around a shape and those beside it, each with the side on which they lie; none where it was alone. */
export function aroundAll(shapes: (AreaShape | undefined)[], i: number): Set<string> {
  const borders = bordersOf(shapes);
  const joint = jointWith(borders, i);
  if (joint.size < 2) return new Set();
  const words = new Set([...joint].flatMap(k => [...borders[k].values()]));
  return new Set([...words].filter(word => !words.has(otherSide(word))));
}

/** The pieces of an area that lie within what was picked together. */
export function withinAll({ names }: Named, pieces: number[], around: Set<string>): number[] {
  const within = pieces.filter(k => !wordsOf(names[k]).some(word => around.has(otherSide(word))));
  return within.length ? within : pieces;
}

/**
 * Whether areas that lie side by side are all that is between the outlines around them: no border is left within.
 * Where such outlines cross each other, there may be more between them at other sizes.
 */
function isWhole({ outlines }: Named, joint: AreaShape[], words: Set<string>): boolean {
  const loops = joint.map(shape => shape.map(pointsOf));
  const ends = new Map<string, unknown>();
  return joint.flat(2).every(({ word, pts }) => {
    const [a, b] = pts;
    if (words.has(otherSide(word))) {
      const beyond = polar(mid(a, b), 1e-3, Math.atan2(b[1] - a[1], b[0] - a[0]) - TAU / 4);
      return loops.some(own => isIn(beyond, own));
    }
    const outline = outlines!.of.get(curveOf(word)) ?? word;
    return [a, pts.at(-1)!].every(p => {
      const other = ends.get(p.join()) ?? outline;
      ends.set(p.join(), outline);
      return other === outline;
    });
  });
}

const edgesOf = ({ arr }: Named, area: number): number[] =>
  [arr.regions[area].outer, ...arr.regions[area].holes].flatMap(({ halfEdges }) => halfEdges!);

/**
 * Where everything between some curves was picked side by side, it stays so. What the curves within now cut off, such
 * as a corner beside a hole, goes with the area next to it; what they enclose in a hole is not meant.
 */
export function wholeAgain(all: Named, shapes: (AreaShape | undefined)[], found: number[][]): number[][] {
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
    if (joint.size < 2) continue;
    const own = [...joint].map(k => shapes[k]!);
    const words = new Set(own.flat(2).map(({ word }) => word));
    if (!isWhole(all, own, words)) continue;
    const isBetween = (h: number) => words.has(otherSide(wordOf(all, h)));
    const isWithin = (h: number) =>
      words.has(wordOf(all, h)) && (!isBetween(h) || joint.has(owners.get(hFace[h ^ 1])!));
    const edges = edgesOf(all, area);
    if (!owners.has(area) && edges.every(isWithin)) now[i] = [...now[i], area];
    if (owners.has(area) && edges.every(isBetween))
      for (const k of joint) now[k] = now[k].filter(one => one !== area);
  }
  return now;
}
