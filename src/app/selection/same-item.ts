import { near3 } from '../../base/vec';
import type { SelectionItem } from './types';

/** Whether two picks mean the same thing of the model. */
export function sameItem(a: SelectionItem, b: SelectionItem): boolean {
  // Picks that a dialog read back from a record know their place only.
  if (a.kind === 'edge' && b.kind === 'edge' && (a.id === null || b.id === null))
    return near3(a.mid, b.mid, 1e-3);
  if (a.kind === 'face' && b.kind === 'face' && (a.faceId === null || b.faceId === null)) {
    return near3(a.point, b.point, 1e-3);
  }
  return key(a) === key(b);
}

/** The list, followed by those of `more` that it does not hold. */
export function joined(list: SelectionItem[], more: SelectionItem[]): SelectionItem[] {
  const byPlace = (item: SelectionItem) => identity(item)[0] === null;
  const keys = new Set(list.map(key));
  const placed = list.filter(byPlace);
  const held = (item: SelectionItem) =>
    byPlace(item)
      ? list.some(one => sameItem(one, item))
      : keys.has(key(item)) || placed.some(one => sameItem(one, item));
  return [...list, ...more.filter(item => !held(item))];
}

export const distinct = (items: SelectionItem[]): SelectionItem[] => [
  ...new Map(items.map(item => [key(item), item])).values(),
];

function key(item: SelectionItem): string {
  const body = 'body' in item ? item.body : null;
  return JSON.stringify([item.kind, body, ...identity(item)]);
}

function identity(item: SelectionItem): unknown[] {
  switch (item.kind) {
    case 'body':
      return [];
    case 'face':
      return [item.faceId];
    case 'point':
      return item.point;
    case 'curve':
      return [item.sketch, item.entity];
    case 'profile':
      return [item.sketch, item.region];
    default:
      return [item.id];
  }
}
