// The references of a record as the picks of its dialog. Each gives a field's whole list, empty where
// the record has no such reference; built again without a new pick, the reference is the same.
import { add, mid, type Vec3 } from '../../../base/vec';
import type { SelectionItem } from '../../selection/types';
import type { PlaneRef } from '../../../engine/kernel/references';
import { noteEdgeAxis, noteFacePlane, storedEdge, storedFace } from './picks';

export const curvePicks = (sketch?: string | null, entity?: string | null): SelectionItem[] =>
  sketch ? [{ kind: 'curve', sketch, entity: entity as string }] : [];

export const facePicks = (point?: Vec3 | null, body?: string | null): SelectionItem[] =>
  point ? [{ ...storedFace(point), body: body ?? null } as SelectionItem] : [];

export function edgePicks(
  edge?: Vec3 | { mid?: Vec3; point?: Vec3 } | null,
  body?: string | null,
): SelectionItem[] {
  const point = Array.isArray(edge) ? edge : (edge?.mid ?? edge?.point);
  return point ? [{ ...storedEdge(point), body: body ?? null } as SelectionItem] : [];
}

export function pointPicks(
  point?: Vec3 | { ref: string } | null,
  normal?: Vec3,
  body: string | null = null,
): SelectionItem[] {
  if (!point) return [];
  return [Array.isArray(point) ? { kind: 'point', body, point, normal } : { kind: 'cpoint', id: point.ref }];
}

export function planePicks(plane?: PlaneRef | null): SelectionItem[] {
  if (!plane) return [];
  if (typeof plane === 'string') return [{ kind: 'plane', id: plane }];
  const face = storedFace(plane.face?.p ?? plane.o, { normal: plane.n, planar: true });
  noteFacePlane(face, plane);
  return [face];
}

type StoredAxis = string | { ref?: string; a?: Vec3; b?: Vec3; r?: number; o?: Vec3; d?: Vec3 };

/** The letter of an axis of the origin; nothing for any other. */
export const originAxis = (axis?: StoredAxis | null): string | undefined =>
  typeof axis === 'string' && /^[xyz]$/i.test(axis) ? axis.toLowerCase() : undefined;

/** Empty for an axis of the origin, which is chosen from a list. */
export function axisPicks(axis?: StoredAxis | null): SelectionItem[] {
  if (!axis || originAxis(axis)) return [];
  if (typeof axis === 'string') return [{ kind: 'axis', id: axis }];
  if (axis.ref) return [{ kind: 'axis', id: axis.ref }];
  const a = axis.a ?? axis.o ?? [0, 0, 0];
  const b = axis.b ?? add(a, axis.d ?? [0, 0, 1]);
  const edge = storedEdge(axis.r ? a : mid(a, b));
  noteEdgeAxis(edge, { a, b, ...(axis.r && { r: axis.r }) });
  return [edge];
}
