// What is evaluated of the timeline, what is saved of it, and where a new feature goes.
import type { FeatureRecord } from '../../engine/kernel/types';
import { A, type AppState } from '../state';
import './ids';
import { openForm, openSketch } from './hooks';

type Timeline = Pick<AppState, 'features' | 'marker'>;

/** The features before the marker, as they were last confirmed. */
export const confirmedFeatures = (): FeatureRecord[] => A.features.slice(0, A.marker ?? A.features.length);

/** The same with what the open command previews. */
export function activeFeatures(): FeatureRecord[] {
  const list = confirmedFeatures();
  const preview = A.cmd?.preview;
  if (!preview) return list;
  const { editId } = A.cmd!;
  return editId ? list.map(f => (f.id === editId ? preview : f)) : [...list, preview];
}

/** The feature that made something: under its own id, or several things under ids that begin with that. */
export const featureBehind = (id: string): FeatureRecord | undefined =>
  A.features.find(f => f.id === id) ??
  A.features.find(f => id.startsWith(f.id) && '_:#'.includes(id[f.id.length]));

/** Puts a feature in at the marker, which stays behind it. The caller has taken an undo step. */
export function insertFeature(f: FeatureRecord, timeline: Timeline = A): void {
  if (timeline.marker === null) timeline.features.push(f);
  else timeline.features.splice(timeline.marker++, 0, f);
}

/** The features that were rolled back stay so. The caller has taken an undo step. */
export function removeFeature(id: string): void {
  const index = A.features.findIndex(f => f.id === id);
  if (index < 0) return;
  A.features.splice(index, 1);
  if (A.marker !== null && A.marker > index) A.marker--;
}

/** The timeline with the open sketch or form as it stands, so that a save in the middle of it holds it. */
export function timelineToSave(): Timeline {
  const { features, marker } = A;
  const open = openSketch() ?? openForm();
  if (!open) return { features, marker };
  if (features.some(f => f.id === open.id))
    return { features: features.map(f => (f.id === open.id ? open : f)), marker };
  const timeline = { features: [...features], marker };
  insertFeature(open, timeline);
  return timeline;
}
