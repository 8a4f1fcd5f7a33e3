// The pick that a builder cannot do without; where it is missing, `asked` is said to the user.
import type { Vec3 } from '../../../base/vec';
import type { SelectionItem } from '../../selection/types';
import { profSel } from './profiles';

/** What the dialog still waits for: no mistake until OK is pressed without it. */
export class Wanted extends Error {}

export function needed<K extends SelectionItem['kind']>(
  items: SelectionItem[],
  asked: string,
  ...kinds: K[]
) {
  const item = items.find(one => !kinds.length || kinds.includes(one.kind as K));
  if (!item) throw new Wanted(asked);
  return item as Extract<SelectionItem, { kind: K }>;
}

export const neededFace = (items: SelectionItem[], asked: string): { o: Vec3 } => ({
  o: needed(items, asked, 'face').point,
});

/** The sketch and its picked areas, as a record stores them. */
export function neededAreas(
  { sketch, profiles }: { sketch: string | null; profiles: number[] },
  asked: string,
) {
  if (!sketch || !profiles.length) throw new Wanted(asked);
  return { sketch, profiles: profSel(sketch, profiles) };
}

/** The keys of the picked bodies, each once. */
export function neededBodies(items: SelectionItem[], asked: string): string[] {
  needed(items, asked, 'body');
  return [...new Set(items.flatMap(item => (item.kind === 'body' ? item.body : [])))];
}
