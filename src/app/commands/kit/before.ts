import { type Mat4, m4Inverse } from '../../../base/vec';
import { regenerate } from '../../../engine/kernel';
import { along } from '../../../engine/kernel/bodies';
import type { Placement, RegenResult } from '../../../engine/kernel/types';
import { A } from '../../state';

/** The model as the feature of an open dialog meets it: without its preview, and without what follows. */
export function modelBefore({ editId }: { editId: string | null }, defer = false): RegenResult {
  const edited = A.features.findIndex(f => f.id === editId);
  const upto = edited < 0 ? (A.marker ?? A.features.length) : edited;
  return regenerate(A.features, upto, { smRules: A.smRules, smActive: A.smActive, defer });
}

/** From where something is shown to where the feature of an open dialog meets it. */
export function wayBefore({ editId }: { editId: string | null }, moves: readonly Placement[] = []): Mat4 {
  const edited = A.features.findIndex(f => f.id === editId);
  const since = edited < 0 ? ['preview'] : A.features.slice(edited).map(({ id }) => id);
  return m4Inverse(along(moves.filter(({ by }) => since.includes(by))));
}
