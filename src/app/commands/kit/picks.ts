// The way from a pick in the view to the reference that a record stores, and back.
import { dot, m4Pt, scale, type Vec3 } from '../../../base/vec';
import { pickKey } from '../../../engine/kernel';
import { edgesOf, hashOf } from '../../../engine/kernel/occt';
import { type Line, lineOf } from '../../../engine/kernel/picks';
import type { PlaneRef, SplitTool } from '../../../engine/kernel/references';
import type { FeatureRecord } from '../../../engine/kernel/types';
import { displayedBody } from '../../display/displayed-body';
import type { Picked, SelectionItem } from '../../selection/types';
import { A } from '../../state';
import type { CommandDef, Values } from '../types';
import { wayOf } from './before';

type Items = SelectionItem[] | null | undefined;

export const mids = (items: Items): Vec3[] => (items ?? []).map(item => (item as Picked<'edge'>).mid);
export const pts = (items: Items): Vec3[] => (items ?? []).map(item => (item as Picked<'point'>).point);
export const bodyOf = (items: Items): string | null =>
  (items?.[0] as { body?: string } | undefined)?.body ?? null;
/** The body that the values hold; without one, `missing` is said to the user. */
export function pickedBody({ body }: Values, missing = 'Select a body'): string {
  const picked = bodyOf(body);
  if (!picked) throw new Error(missing);
  return picked;
}
export const curveOf = (items: Items) => (items?.[0] ?? null) as Picked<'curve'> | null;

type AxisRef = 'z' | { ref: string } | Line;
type Item = SelectionItem | null | undefined;

export function planeRefOf(item: Item): PlaneRef {
  if (item?.kind === 'plane') return item.id;
  return item?.kind === 'face' ? { o: item.point, n: item.normal! } : 'XY';
}

const onFace = new WeakMap<SelectionItem, PlaneRef>();

/** For a face of which a record holds the plane. */
export const noteFacePlane = (item: SelectionItem, plane: PlaneRef): void => void onFace.set(item, plane);

/** The plane of a picked face, with its origin at the foot of the world's, as that of a sketch there. */
export function facePlaneOf(item: Item): PlaneRef {
  const stored = item && onFace.get(item);
  if (stored) return stored;
  const plane = planeRefOf(item);
  if (typeof plane === 'string' || item?.kind !== 'face' || !item.body) return plane;
  return { o: scale(plane.n, dot(plane.o, plane.n)), n: plane.n, face: { p: plane.o } };
}

/** A point and a normal that a script gave belong to no face, until one is picked in their place. */
export const onFaces = (picks: SelectionItem[], record: FeatureRecord | null) =>
  (record?.onFaces || picks.some(item => item.kind === 'face' && item.body)) && { onFaces: true };

export function axisRefOf(item: Item): AxisRef {
  if (item?.kind === 'axis') return { ref: item.id };
  return item?.kind === 'edge' ? edgeAxis(item) : 'z';
}

/** The edge as the view shows it. */
export function shownEdge(item: Item) {
  if (item?.kind !== 'edge') return undefined;
  return displayedBody(item.body)?.edges.find(edge => edge.id === item.id);
}

const axes = new WeakMap<SelectionItem, Line>();

/** For an edge of which a record holds only the line. */
export const noteEdgeAxis = (item: SelectionItem, line: Line): void => void axes.set(item, line);

/** The line through the ends of an edge; of a ring or an arc, the centre line. */
export function edgeAxis(item: Item): 'z' | Line {
  if (item?.kind !== 'edge') return 'z';
  // A preview may change the body, and the picked edge with it: it is looked up once.
  const axis = axes.get(item) ?? findAxis(item);
  if (axis) axes.set(item, axis);
  return axis ?? 'z';
}

function findAxis(item: Picked<'edge'>): Line | undefined {
  const body = A.result.bodies.find(one => one.key === item.body);
  const edge = body && edgesOf(body.shape).find(one => hashOf(one) === item.id);
  const line = edge && lineOf(edge);
  const way = wayOf(item, A.cmd);
  return line && way ? { ...line, a: m4Pt(way, line.a), b: m4Pt(way, line.b) } : line;
}

export const edgeRef = (item: Item) => (item?.kind === 'edge' ? { mid: item.mid, point: item.mid } : null);

export function splitToolOf(item: Item): SplitTool {
  switch (item?.kind) {
    case 'plane':
      return { plane: item.id };
    case 'curve':
      return { curve: { sketch: item.sketch, entity: item.entity } };
    case 'body':
      return { tool: item.body };
    case 'face':
      return item.planar ? { plane: { o: item.point, n: item.normal! } } : { face: { p: item.point } };
    default:
      return {};
  }
}

/** The split tool of a stored record as the dialog's selection. */
export function splitToolItem({ curve, tool, face, plane }: SplitTool): SelectionItem[] {
  if (curve) return [{ kind: 'curve', sketch: curve.sketch, entity: curve.entity as string }];
  if (tool) return [{ kind: 'body', body: tool }];
  if (face) return [storedFace(face.p, { planar: false })];
  if (typeof plane === 'object') return [storedFace(plane.o, { normal: plane.n, planar: true })];
  return [{ kind: 'plane', id: plane || 'XY' }];
}

/** A face of which the record holds only a point; the next pick on it has an id again. */
export const storedFace = (point: Vec3, more: { normal?: Vec3; planar?: boolean } = {}): SelectionItem => ({
  kind: 'face',
  body: null,
  faceId: null,
  point,
  normal: [0, 0, 1],
  ...more,
});

/** Which way the picked face looked when the model was last built. */
export const pickedNormal = ({ refs }: FeatureRecord, point: Vec3): Vec3 | undefined =>
  refs?.[pickKey(point)]?.d;

/** An edge of which the record holds only the midpoint. */
export const storedEdge = (mid: Vec3): SelectionItem => ({ kind: 'edge', body: null, id: null, mid });

export const storedBody = (body: string | null | undefined): SelectionItem[] =>
  body ? [{ kind: 'body', body }] : [];

/** Preselections: what of the selection fills a field of bodies, faces or edges. */
export const bodiesFor = (key: string): CommandDef['presel'] => ({
  key,
  accept: item => 'body' in item && !!item.body,
  map: item => ({ kind: 'body', body: (item as { body: string }).body }),
});
export const picksFor = (key: string, kind: 'face' | 'edge'): CommandDef['presel'] => ({
  key,
  accept: item => item.kind === kind,
});

/** Selected faces as the points where they were clicked. */
export const facePointsFor = (key: string): CommandDef['presel'] => ({
  key,
  accept: item => item.kind === 'face',
  map: item =>
    item.kind === 'face' ? { kind: 'point', body: item.body, point: item.point, normal: item.normal } : item,
});

export function ptRef(item: Item): { ref: string } | Vec3 | null {
  if (!item) return null;
  return item.kind === 'cpoint' ? { ref: item.id } : (item as { point: Vec3 }).point;
}
