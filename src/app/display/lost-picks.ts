// Picks of the open command whose face or edge the model no longer has.
import { near3 } from '../../base/vec';
import { itemBefore } from '../commands/kit/before';
import { isGone } from '../selection/pieces';
import type { SelectionItem } from '../selection/types';
import { A } from '../state';

/** Picked areas of a sketch are numbers: they are known by their sketch. */
export function isLost(item: SelectionItem | number): boolean {
  if (typeof item === 'number') return false;
  if (isGone(item)) return true;
  const id = A.cmd?.editId;
  const stored = A.cmd ? itemBefore(item, A.cmd) : item;
  const at = 'mid' in stored ? stored.mid : 'point' in stored ? stored.point : null;
  return !!id && !!at && !!A.result.notes[id]?.lost?.some(p => near3(p, at, 1e-3));
}
