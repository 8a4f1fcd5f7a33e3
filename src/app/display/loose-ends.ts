// An outline with loose ends is no area and cannot be picked. Their number is said, and the view marks them.
import { counted } from '../../base/words';
import type { Vec2 } from '../../base/vec';
import { looseEnds } from '../../engine/arrange';
import { A } from '../state';

/** Sketches whose loose ends stay marked until somebody has mended them. */
export const endsMarked = new Set<string>();

export const looseEndsOf = (sketch: string | null | undefined): Vec2[] => {
  const found = sketch ? A.result.sketches[sketch]?.arr : undefined;
  return found ? looseEnds(found) : [];
};

/** Empty where every outline is closed. */
export const looseText = (ends: Vec2[]): string =>
  ends.length
    ? `An outline is open: ${counted(ends.length, 'loose end')} ${ends.length === 1 ? 'is' : 'are'} marked in the sketch.`
    : '';
