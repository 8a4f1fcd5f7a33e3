// Edges that can be rounded or cut off. The line at which a round face closes is one to the kernel alone.
import { seamIds } from '../../engine/kernel/occt';
import { displayedBody } from '../display/displayed-body';
import type { PickFilter, SelectionItem } from './types';

export const isCorner: NonNullable<PickFilter['takes']> = (edge, body) => !seamIds(body.shape).has(edge.id);

export function isCornerItem(item: SelectionItem): boolean {
  if (item.kind !== 'edge') return false;
  const shape = displayedBody(item.body)?.shape;
  return !shape || item.id === null || !seamIds(shape).has(item.id);
}
