// From what the view was hit on, or from a face or a point, to a selection item. The kernel answers
// for the shapes on show only; where it fails, the values of the hit stay.
import { m4Inverse, m4Pt, type Vec3 } from '../../base/vec';
import { attempt, isFlatFace, normalAt, outlineCentre, surfacePoint } from '../../engine/kernel/occt';
import type { KernelShape } from '../../engine/kernel/types';
import type { DisplayedBody, DisplayedEdge, PickFlags, PickHit } from '../../viewer/types';
import { A } from '../state';
import { isByHole, roundSeat } from './seats';
import { snapPoint } from './snaps';
import { nearestGroup, pointWithin } from './nearest';
import type { PickFilter, SelectionItem } from './types';

type FaceItem = Extract<SelectionItem, { kind: 'face' }>;
type Surface = Required<Pick<FaceItem, 'point' | 'normal' | 'planar' | 'center'>>;

/** Asks in order, and keeps what was answered before a question failed. */
function askSurface(surface: Surface, ...questions: ((s: Surface) => void)[]): Surface {
  try {
    for (const question of questions) question(surface);
  } catch (error) {
    console.warn('A picked face could not be measured:', error);
  }
  return surface;
}

/** What can be selected under the pointer. */
export const pickAt = (x: number, y: number, flags: PickFlags): PickHit | null =>
  A.viewer.pick(x, y, { ...flags, skip: new Set([...A.unselectable, ...(flags.skip ?? [])]) });

export function pickToItem(hit: PickHit | null, want?: string): SelectionItem | null {
  if (!hit) return null;
  const { body } = hit;
  if (want === 'body') return { kind: 'body', body };
  if (hit.kind === 'edge') return edgeItem(body, hit.edge);
  const faceId = hit.faceId ?? null;
  const face = faceId === null ? undefined : hit.bodyRef.faces.get(faceId);
  // A drive or a storyboard may show the body away from its shape.
  const { away } = hit.bodyRef;
  const seen = hit.point.toArray() as Vec3;
  const surface = surfaceAt(face, away ? m4Pt(m4Inverse(away), seen) : seen, hit.normal.toArray() as Vec3);
  if (want !== 'point') return { kind: 'face', body, faceId, ...surface };
  const { point, normal } = surface;
  const { snap: snaps, seat } = A.cmd?.activeField ?? {};
  const snap = face && snaps ? snapPoint(face, point, undefined, away) : null;
  // What is joined is joined at its holes, but for a corner that is nearer. Elsewhere the nearest is meant.
  const nearer = seat === 'rims' || snap?.kind === 'corner' ? snap?.d : undefined;
  const isHole =
    face && (seat === 'pins' || seat === 'rims') && isByHole(hit.bodyRef.shape, face, point, nearer);
  const isMeant = surface.planar && snap && !snap.smooth && !isHole;
  const middle = face && seat && !isMeant && roundSeat(hit.bodyRef, face, point, seat);
  if (middle) return { kind: 'point', body, ...middle, faceId, snap: 'centre' };
  if (!snap) return { kind: 'point', body, point, normal, faceId };
  // A curved face looks another way there.
  const there = surface.planar ? normal : (attempt(() => normalAt(face!, snap.p)) ?? normal);
  return { kind: 'point', body, point: snap.p, normal: there, faceId, snap: snap.kind };
}

export const edgeItem = (body: string, { id, mid, pts }: DisplayedEdge): SelectionItem => ({
  kind: 'edge',
  body,
  id,
  mid: mid ?? (pts[pts.length >> 1].toArray() as Vec3),
});

function surfaceAt(face: KernelShape | undefined, point: Vec3, normal: Vec3): Surface {
  const surface: Surface = { point, normal, planar: false, center: point };
  if (!face) return surface;
  return askSurface(
    surface,
    s => (s.point = surfacePoint(face, point)),
    s => (s.normal = normalAt(face, s.point)),
    s => (s.planar = isFlatFace(face)),
    s => (s.center = outlineCentre(face)),
  );
}

/** What a pick outside a command selects. */
export function plainItem(hit: PickHit | null, filter: PickFilter): SelectionItem | null {
  if (!hit) return null;
  const { want } = filter;
  if (want === 'body' || (A.priority === 'body' && !A.cmd)) return pickToItem(hit, 'body');
  const item = pickToItem(hit, want);
  if (item?.kind === 'face' && filter.noFaces) return pickToItem(hit, 'body');
  return ofKind(item, want);
}

/** Drops what is no face or edge when one is wanted. */
export const ofKind = (item: SelectionItem | null, want?: string): SelectionItem | null =>
  (want === 'face' || want === 'edge') && item?.kind !== want ? null : item;

export function faceItem(body: DisplayedBody, faceId: number): FaceItem | null {
  const face = body.faces.get(faceId);
  if (!face) return null;
  const start: Surface = { point: [0, 0, 0], normal: [0, 0, 1], planar: false, center: [0, 0, 0] };
  const surface = askSurface(
    start,
    s => (s.point = s.center = outlineCentre(face)),
    // Features find a face by its point, and the centre of a ring or a cylinder is not on it.
    s => (s.point = surfacePoint(face, pointWithin(body, faceId, s.center))),
    s => (s.normal = normalAt(face, s.point)),
    s => (s.planar = isFlatFace(face)),
  );
  return { kind: 'face', body: body.key, faceId, ...surface };
}

/** A face of a body at a point on it. */
export const faceItemAt = (body: string, faceId: number, face: KernelShape, point: Vec3): FaceItem => ({
  kind: 'face',
  body,
  faceId,
  ...surfaceAt(face, point, [0, 0, 1]),
});

/** A stored point lies on its face, give or take the triangles that show it. */
const REACH = 1;

/** The shown face nearest to a point of the model. */
export function faceItemAtPoint(point: Vec3, among = A.viewer.bodies): FaceItem | null {
  const found = nearestGroup(among, point, REACH);
  const face = found?.body.faces.get(found.faceId);
  if (!found || !face) return null;
  const surface = askSurface(
    { point, normal: [0, 0, 1], planar: false, center: point },
    s => (s.normal = normalAt(face)),
    s => (s.planar = isFlatFace(face)),
    s => (s.center = outlineCentre(face)),
  );
  return { kind: 'face', body: found.body.key, faceId: found.faceId, ...surface };
}
