// An outline with loose ends is no area and cannot be picked. Their number is said, and the view marks them.
import { SAME_IN_SKETCHES } from '../../base/same-point';
import { counted } from '../../base/words';
import type { Vec2 } from '../../base/vec';
import { dist } from '../../base/vec2';
import { type Arrangement, looseEnds, openAround } from '../../engine/arrange';
import type { SketchEntity } from '../../engine/sketchcore/types';
import { A } from '../state';

/** Sketches whose loose ends stay marked until somebody has mended them. */
export const endsMarked = new Set<string>();

/** Where somebody wanted to pick an area in a sketch and none is closed. */
export const wantedAt = new Map<string, Vec2>();

export const looseEndsOf = (sketch: string | null | undefined): Vec2[] => {
  const { arr, feature } = (sketch && A.result.sketches[sketch]) || {};
  return arr && feature ? endsToMark(arr, feature.entities, feature.id) : [];
};

export function endsToMark(arr: Arrangement, entities: SketchEntity[], sketch: string | undefined): Vec2[] {
  const ends = looseEnds(arr);
  const place = sketch ? wantedAt.get(sketch) : undefined;
  const more = place ? openAround(arr, entities, place) : [];
  return [...ends, ...more.filter(p => !ends.some(end => dist(end, p) < SAME_IN_SKETCHES))];
}

/** The ends to be joined before there is an area in this place. They stay marked. */
export function lookForEnds(sketch: string, place: Vec2): Vec2[] {
  const { arr, feature } = A.result.sketches[sketch];
  const ends = arr ? openAround(arr, feature.entities, place) : [];
  if (ends.length) {
    wantedAt.set(sketch, place);
    endsMarked.add(sketch);
  }
  return ends;
}

/** Empty where every outline is closed. */
export const looseText = (ends: Vec2[]): string =>
  ends.length
    ? `An outline is open: ${counted(ends.length, 'loose end')} ${ends.length === 1 ? 'is' : 'are'} marked in the sketch.`
    : '';
