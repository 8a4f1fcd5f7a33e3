// One pick stands for all pieces of a face or edge that a change has split.
import { m4Inverse, m4Pt, type Vec3 } from '../../base/vec';
import { findPieces, pickKey } from '../../engine/kernel';
import { hashOf } from '../../engine/kernel/occt';
import { itemBefore, wayOf } from '../commands/kit/before';
import type { KeptItem } from '../document/types';
import { A } from '../state';
import { sameItem } from './same-item';
import type { SelectionItem } from './types';

const placeOf = (item: SelectionItem): Vec3 | undefined =>
  item.kind === 'edge' ? item.mid : item.kind === 'face' ? item.point : undefined;

/** By its names; null for a pick that has none to go by. */
function namedPieces(item: KeptItem): SelectionItem[] | null {
  if ((item.kind !== 'face' && item.kind !== 'edge') || !item.ref?.w || !item.body) return null;
  if (A.result.bodies.some(({ key, shape }) => key === item.body && shape.faceted)) return null;
  return findPieces(A.result.bodies, item.body, item.kind, placeOf(item)!, item.ref).map(
    ({ body: { key: body }, part, point }): SelectionItem =>
      item.kind === 'edge'
        ? { kind: 'edge', body, id: hashOf(part), mid: point }
        : { kind: 'face', body, faceId: hashOf(part), point },
  );
}

/** What a kept pick means in the model on show. One that has no names means itself. */
export function piecesOf(item: KeptItem): SelectionItem[] {
  const pieces = namedPieces(item);
  return pieces?.length ? pieces : [item];
}

/** Whether the model no longer has any piece of a kept pick. */
export const isGone = (item: KeptItem): boolean => namedPieces(item)?.length === 0;

/** Whether what was clicked is a piece of a pick. */
export const isPieceOf = (item: SelectionItem, pick: SelectionItem): boolean =>
  sameItem(pick, item) || piecesOf(pick).some(piece => sameItem(piece, item));

/** The places of all pieces of a pick that the feature in the open dialog holds. */
export function placesOf(item: SelectionItem): Vec3[] {
  const at = placeOf(item);
  const stored = A.cmd && placeOf(itemBefore(item, A.cmd));
  const places = stored && A.result.notes[A.cmd?.editId ?? '']?.pieces?.[pickKey(stored)];
  if (!places || places.length < 2) return at ? [at] : [];
  const way = wayOf(item, A.cmd);
  return way ? places.map(place => m4Pt(m4Inverse(way), place)) : places;
}
