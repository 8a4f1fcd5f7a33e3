// What is done to one feature of the timeline, whichever menu it was chosen from.
import type { FeatureRecord } from '../../engine/kernel/types';
import { ask } from '../../ui/messages';
import { A } from '../state';
import { rebuild } from './rebuild';
import { removeFeature } from './timeline';
import { snapshot } from './undo';

export function deleteFeature(id: string): void {
  if (!A.features.some(f => f.id === id)) return;
  snapshot();
  removeFeature(id);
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
