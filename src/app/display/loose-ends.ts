// An outline with loose ends is no area and cannot be picked. Their number is said, and the view marks them.
import { SAME_IN_SKETCHES } from '../../base/same-point';
import { counted } from '../../base/words';
import type { Vec2 } from '../../base/vec';
import { dist, dot, len, sub } from '../../base/vec2';
import { type Arrangement, looseEnds, openAround } from '../../engine/arrange';
import type { SketchConstraint, SketchEntity } from '../../engine/sketchcore/types';
import { A } from '../state';

/** Sketches whose loose ends stay marked until somebody has mended them. */
export const endsMarked = new Set<string>();

/** Where somebody wanted to pick an area in a sketch and none is closed. */
export const wantedAt = new Map<string, Vec2>();

export const looseEndsOf = (sketch: string | null | undefined): Vec2[] => {
  const { arr, feature } = (sketch && A.result.sketches[sketch]) || {};
  return arr && feature ? endsToMark(arr, feature.entities, feature.id, feature.constraints) : [];
};

export function endsToMark(
  arr: Arrangement,
  entities: SketchEntity[],
  sketch: string | undefined,
  constraints: SketchConstraint[] = [],
): Vec2[] {
  const known = looseEnds(arr);
  const short = constraints.flatMap(c => shortOfRound(c, entities));
  const ends = [...known, ...short.filter(p => !known.some(end => dist(end, p) < SAME_IN_SKETCHES))];
  const place = sketch ? wantedAt.get(sketch) : undefined;
  const more = place ? openAround(arr, entities, place) : [];
  return [...ends, ...more.filter(p => !ends.some(end => dist(end, p) < SAME_IN_SKETCHES))];
}

/** The end of a tangent line that does not reach its circle: by itself such a line may be meant as it is. */
function shortOfRound({ t, refs, off }: SketchConstraint, entities: SketchEntity[]): Vec2[] {
  const tied = t === 'tangent' && !off ? refs.map(({ e }) => entities.find(({ id }) => id === e)) : [];
  const line = tied.find(e => e?.t === 'line' && !e.cons);
  const round = tied.find(e => e && (e.t === 'circle' || e.t === 'arc') && !e.cons);
  if (!line || !round) return [];
  const { a, b } = line;
  const along = sub(b, a);
  const share = dot(sub(round.c, a), along) / dot(along, along);
  const gap = Math.max(-share, share - 1) * len(along);
  return gap > SAME_IN_SKETCHES ? [share < 0 ? a : b] : [];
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
