// What follows lines of a sketch remembers which. Where a change lets them close, part or branch, it would go on with
// the others alone, without a word.
import { evaluation, keepInRecord, warn } from '../evaluation';
import type { SketchChain } from '../../sketchcore/types';
import type { BuiltSketch } from '../types';

declare module '../types' {
  interface FeatureBase {
    /**
     * By sketch and picked curve, if there is one: those that were followed at the last build, and those that are left
     * out since though they are still drawn.
     */
    followed?: Record<string, string[]>;
  }
}

const LEFT_OUT =
  'Lines that were followed before are left out: they close into an outline now, no longer meet the others, or another line begins where they do — mend the sketch, or edit this and press OK if that is meant';

/** Notes which curves the feature that is being built follows, and tells where it leaves out some that it followed before. */
export function noteFollowed(
  { feature: { id, entities } }: BuiltSketch,
  chains: SketchChain[],
  picked?: string | null,
): void {
  const current = evaluation.CUR;
  if (!current) return;
  const key = `${id}/${picked ?? ''}`;
  const before = current.f.followed?.[key];
  const now = chains.flatMap(({ ids }) => ids.flatMap(one => one ?? []));
  const lost = (before ?? []).filter(
    one => !now.includes(one) && entities.some(entity => entity.id === one && !entity.cons),
  );
  if (lost.length) warn(LEFT_OUT);
  // A single line can lose nothing.
  if (!before && now.length < 2) return;
  const others = current.now?.followed as Record<string, string[]> | undefined;
  keepInRecord(current.f, { followed: { ...others, [key]: [...now, ...lost] } });
}
