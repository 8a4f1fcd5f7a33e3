import { type Mat4, m4Inverse, m4Pt, type Vec3 } from '../../../base/vec';
import { regenerate } from '../../../engine/kernel';
import { along } from '../../../engine/kernel/bodies';
import type { Placement, RegenResult } from '../../../engine/kernel/types';
import type { SelectionItem } from '../../selection/types';
import { A } from '../../state';
import type { Command } from '../types';

/** The model as the feature of an open dialog meets it: without its preview, and without what follows. */
export function modelBefore({ editId }: { editId: string | null }, defer = false): RegenResult {
  const edited = A.features.findIndex(f => f.id === editId);
  const upto = edited < 0 ? (A.marker ?? A.features.length) : edited;
  return regenerate(A.features, upto, { smRules: A.smRules, smActive: A.smActive, defer });
}

type Ids = Pick<Command, 'editId' | 'newId'>;

/** From where something is shown to where the feature of an open dialog meets it. */
export function wayBefore({ editId, newId }: Ids, moves: readonly Placement[] = []): Mat4 {
  const edited = A.features.findIndex(f => f.id === editId);
  const since = edited < 0 ? [newId] : A.features.slice(edited).map(({ id }) => id);
  return m4Inverse(along(moves.filter(({ by }) => since.includes(by))));
}

/** Read once, before the next preview moves what was picked. */
const points = new WeakMap<SelectionItem, Vec3>();

/** A point as the feature of an open dialog meets it: it may have been picked where the preview shows its body. */
export function pointBefore(item: SelectionItem, cmd: Ids): Vec3 {
  if (!points.has(item)) {
    const { point, center, mid, p, body } = item as Record<string, any>;
    const moves = body ? A.result.bodies.find(({ key }) => key === body)?.moves : undefined;
    const seen = point ?? center ?? mid ?? p;
    points.set(item, moves ? m4Pt(wayBefore(cmd, moves), seen) : seen);
  }
  return points.get(item)!;
}
