// What is evaluated of the timeline, and where a new feature goes.
import type { FeatureRecord } from '../../engine/kernel/types';
import { A } from '../state';
import './ids';

/** The features before the marker, with what the open command previews. */
export function activeFeatures(): FeatureRecord[] {
  const list = A.features.slice(0, A.marker ?? A.features.length);
  const preview = A.cmd?.preview;
  if (!preview) return list;
  const { editId } = A.cmd!;
  return editId ? list.map(f => (f.id === editId ? preview : f)) : [...list, preview];
}

/** Puts a feature in at the marker, which stays behind it. The caller has taken an undo step. */
export function insertFeature(f: FeatureRecord): void {
  if (A.marker === null) A.features.push(f);
  else A.features.splice(A.marker++, 0, f);
}
