import { regenerate } from '../../../engine/kernel';
import type { RegenResult } from '../../../engine/kernel/types';
import { A } from '../../state';

/** The model as the feature of an open dialog meets it: without its preview, and without what follows. */
export function modelBefore({ editId }: { editId: string | null }, defer = false): RegenResult {
  const edited = A.features.findIndex(f => f.id === editId);
  const upto = edited < 0 ? (A.marker ?? A.features.length) : edited;
  return regenerate(A.features, upto, { smRules: A.smRules, smActive: A.smActive, defer });
}
