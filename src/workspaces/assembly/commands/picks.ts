// Picks for joints and constraints. The view shows components where the preview, or the edited record and
// those after it, have put them; a record holds their points from before that.
import { clickedFor, wayBefore } from '../../../app/commands/kit/before';
import { displayedBody } from '../../../app/display/displayed-body';
import type { SelectionItem } from '../../../app/selection/types';
import { A } from '../../../app/state';
import { dot, len, m4Dir, m4Pt, scale, sub, type Vec3 } from '../../../base/vec';
import { type Circle, circleOf, edgesOf, pointOnEdge, surfaceType } from '../../../engine/kernel/occt';
import { facesAt } from '../../../engine/kernel/picks';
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
  if (item.kind === 'point') Object.assign(item, rimSeat(item));
  const { body, normal = UP } = item;
  const point = (item.kind === 'face' && item.center) || item.point;
  return unmoved({ point, normal, body, comp: compOf(body) }, bodyRecord(body)?.moves);
}

function unmoved(seat: Seat, moves: Placement[] = []): Seat {
  const back = wayBefore(A.cmd ?? { editId: null, newId: null }, moves);
  return { ...seat, point: m4Pt(back, seat.point), normal: m4Dir(back, seat.normal) };
}

const RIM_PIXELS = 12;

/**
 * The centre of a hole cannot be clicked: a click beside its rim stands for it. Where that is on the wall, it looks the
 * way of the flat face around the rim.
 */
function rimSeat(
  item: Extract<SelectionItem, { kind: 'point' }>,
): Pick<Seat, 'point' | 'normal'> | undefined {
  const { faceId, point, normal = UP, snap } = item;
  const body = displayedBody(item.body);
  const face = faceId == null ? undefined : body?.faces.get(faceId);
  if (!body || !face) return undefined;
  const isFlat = surfaceType(face) === 'PLANE';
  if (isFlat && snap === 'centre') return undefined;
  const [nearest] = edgesOf(face)
    .flatMap(edge => {
      const circle = circleOf(edge);
      return circle ? [{ edge, o: circle.o, off: beside(circle, point) }] : [];
    })
    .sort((a, b) => a.off - b.off);
  if (!nearest || nearest.off >= RIM_PIXELS * A.viewer.pixelSize()) return undefined;
  const { edge, o } = nearest;
  const around = isFlat
    ? normal
    : facesAt(body.shape, pointOnEdge(edge, 0.5), edge).find(({ t }) => t === 'PLANE')?.d;
  return around && { point: o, normal: around };
}

/** How far a point lies from a circle. */
function beside({ o, n, r }: Circle, p: Vec3): number {
  const way = sub(p, o);
  const height = dot(way, n);
  return Math.hypot(height, len(sub(way, scale(n, height))) - r);
}

export function movingComp({ comp }: Seat): string {
  if (!comp) throw new Error('Component 2 must be a body inside a component (Assemble › New Component)');
  return comp;
}
