// What follows the lines of a sketch that are open remembers them: where a change lets some close or part, others
// would be followed alone, without a word.
import { keepInRecord } from '../../evaluation';
import type { SketchChain } from '../../../sketchcore/types';
import type { BuiltSketch, FeatureRecord } from '../../types';

declare module '../../types' {
  interface FeatureBase {
    /** The curves that it followed at its last build, and those that it has lost since though they are still drawn. */
    followed?: string[];
  }
}

/** Notes what the feature follows now, and tells whether it leaves out what it followed before. */
export function leavesOut(f: FeatureRecord, { feature }: BuiltSketch, chains: SketchChain[]): boolean {
  const now = chains.flatMap(({ ids }) => ids.filter(id => !!id));
  const isLost = (id: string) => !now.includes(id) && feature.entities.some(e => e.id === id && !e.cons);
  const lost = (f.followed ?? []).filter(isLost);
  keepInRecord(f, { followed: [...new Set([...now, ...lost])] });
  return lost.length > 0;
}
