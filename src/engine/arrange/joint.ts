// Areas that were picked side by side are one to whoever picked them: a curve around all of them that has come to run
// across one still ends them there.
import type { AreaShape } from '../sketchcore/types';
import { curveOf, type Named, otherSide, wordsOf } from './names';

/** The same text for both sides of a piece of a curve. */
const borderOf = ({ word, pts }: AreaShape[number][number]): string =>
  curveOf(word) + JSON.stringify(word.endsWith('+') ? pts : pts.toReversed());

/** The curves around a shape and those beside it, each with the side on which they lie; none where it was alone. */
export function aroundAll(shapes: (AreaShape | undefined)[], i: number): Set<string> {
  const borders = shapes.map(shape => new Map(shape?.flat().map(side => [borderOf(side), side.word])));
  const joint = new Set([i]);
  // A set also runs through what is added on the way.
  for (const one of joint)
    borders.forEach((own, k) => {
      if (!joint.has(k) && [...own.keys()].some(border => borders[one].has(border))) joint.add(k);
    });
  if (joint.size < 2) return new Set();
  const words = new Set([...joint].flatMap(k => [...borders[k].values()]));
  return new Set([...words].filter(word => !words.has(otherSide(word))));
}

/** The pieces of an area that lie within what was picked together. */
export function withinAll({ names }: Named, pieces: number[], around: Set<string>): number[] {
  const within = pieces.filter(k => !wordsOf(names[k]).some(word => around.has(otherSide(word))));
  return within.length ? within : pieces;
}
