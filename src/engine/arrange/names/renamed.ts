// The name of an area whose curves were drawn again: nothing else in it changes, so that it leads back to all the
// sizes that the old one led to.
import type { AreaName, SketchEntity } from '../../sketchcore/types';
import { curveOf, otherSide } from './names';

/** `successors` has for old words the new ones. */
export function renamed(name: AreaName, successors: Map<string, string>): AreaName {
  const now = (word: string) => {
    const same = successors.get(word);
    if (same) return same;
    const other = successors.get(otherSide(word));
    return other ? otherSide(other) : word;
  };
  const { spans, picked, ...rest } = name;
  const made: AreaName = { ...rest, loop: name.loop.map(now), holes: name.holes.map(now) };
  if (spans)
    made.spans = Object.fromEntries(
      Object.entries(spans).filter(([curve]) => curveOf(now(`${curve}+`)) === curve),
    );
  if (picked) made.picked = { ...picked, drawn: picked.drawn.map(e => redrawn(e, now(`${e.id}+`))) };
  return made;
}

function redrawn(e: SketchEntity, word: string): SketchEntity {
  const id = curveOf(word);
  if (word.endsWith('+')) return { ...e, id };
  if (e.t === 'line') return { ...e, id, a: e.b, b: e.a };
  return e.t === 'spline' || e.t === 'spline2' ? { ...e, id, pts: e.pts.toReversed() } : { ...e, id };
}
