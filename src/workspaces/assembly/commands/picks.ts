// Picks for joints and constraints. The view shows components where the preview, or the edited record and
// those after it, have put them; a record holds their points from before that.
import { clickedFor, wayBefore } from '../../../app/commands/kit/before';
import type { SelectionItem } from '../../../app/selection/types';
import { A } from '../../../app/state';
import { m4Dir, m4Pt, type Vec3 } from '../../../base/vec';
import type { Placement } from '../../../engine/kernel/types';

export interface Seat {
  point: Vec3;
  normal: Vec3;
  body: string | null;
  comp: string | null;
  /** The joint origin that was picked. */
  at?: string;
}

export const UP: Vec3 = [0, 0, 1];

const bodyRecord = (key: string | null | undefined) => A.result.bodies.find(body => body.key === key);
export const compOf = (key: string | null | undefined): string | null => bodyRecord(key)?.comp ?? null;
export const compsOf = (keys: string[]): string[] => [...new Set(keys.flatMap(key => compOf(key) ?? []))];

/** Read once, before the next preview moves what was picked. */
const seats = new WeakMap<SelectionItem, Seat | null>();

export function seatOf(item: SelectionItem | undefined): Seat | null {
  if (!item) return null;
  if (!seats.has(item)) seats.set(item, read(clickedFor(item)));
  return seats.get(item)!;
}

/** What a record holds, as the content of a field. */
export function storedSeat(kind: 'face' | 'point', seat: Seat): SelectionItem[] {
  const body = seat.body ?? A.result.bodies.find(({ comp }) => comp && comp === seat.comp)?.key ?? null;
  const item: SelectionItem = { kind, body, faceId: null, point: seat.point, normal: seat.normal };
  seats.set(item, seat);
  return [item];
}

function read(item: SelectionItem): Seat | null {
  if (item.kind === 'cpoint') {
    if (!Object.hasOwn(A.result.points, item.id)) return null;
    const { p, n = UP, body = null, comp = null, moves } = A.result.points[item.id];
    const at = A.result.points[item.id].jointOrigin && item.id;
    return unmoved({ point: p, normal: n, body, comp: compOf(body) ?? comp, ...(at && { at }) }, moves);
  }
  if (item.kind !== 'face' && item.kind !== 'point') return null;
  const { body, normal = UP } = item;
  const point = (item.kind === 'face' && item.center) || item.point;
  return unmoved({ point, normal, body, comp: compOf(body) }, bodyRecord(body)?.moves);
}

function unmoved(seat: Seat, moves: Placement[] = []): Seat {
  const back = wayBefore(A.cmd ?? { editId: null, newId: null }, moves);
  return { ...seat, point: m4Pt(back, seat.point), normal: m4Dir(back, seat.normal) };
}

export function movingComp({ comp }: Seat): string {
  if (!comp) throw new Error('Component 2 must be a body inside a component (Assemble › New Component)');
  return comp;
}
