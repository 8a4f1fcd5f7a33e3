// What is done to one feature of the timeline, whichever menu it was chosen from.
import type { FeatureRecord } from '../../engine/kernel/types';
import { ask } from '../../ui/messages';
import { A } from '../state';
import { rebuild } from './rebuild';
import { snapshot } from './undo';

/** The features that were rolled back stay so. */
export function deleteFeature(id: string): void {
  const index = A.features.findIndex(f => f.id === id);
  if (index < 0) return;
  snapshot();
  A.features.splice(index, 1);
  if (A.marker !== null && A.marker > index) A.marker--;
  rebuild();
}

export async function renameFeature(f: FeatureRecord | undefined): Promise<void> {
  const name = f && (await ask('Name', f.name || f.type));
  // Undo may have put other records in place while the question stood.
  const now = name && A.features.find(one => one.id === f.id);
  if (!now) return;
  snapshot();
  now.name = name;
  rebuild();
}
