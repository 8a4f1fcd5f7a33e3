// The forms in which records refer to planes, axes, points, faces and edges.
import type { Vec3 } from '../../base/vec';

/**
 * The name of an origin plane, the id of a construction plane, or a point with a normal; `face` is the face that
 * the plane goes with, and `x` the way along it once that has turned.
 */
export type PlaneRef = string | { o: Vec3; n: Vec3; x?: Vec3; face?: { p: Vec3 } };
/** "x", "y" or "z", a construction axis, a line through two points, or a point with a direction. */
export type AxisRef =
  string | { ref: string; o?: Vec3; d?: Vec3 } | { a: Vec3; b: Vec3; r?: number } | { o?: Vec3; d: Vec3 };
/** Beside the id of a construction point may stand where it lay last. */
export type PointRef = Vec3 | { ref: string; p?: Vec3 };
/** A face by a point on it. */
export type FaceRef = { o: Vec3 };
export type EdgeRef = { mid: Vec3; point?: Vec3 };

/** What a split cuts with: one of these, or else the XY plane. */
export interface SplitTool {
  plane?: PlaneRef;
  /** The plane is that of a face, and goes with it. */
  onFaces?: boolean;
  curve?: { sketch: string; entity?: string | null };
  /** A body. */
  tool?: string;
  face?: { p: Vec3 };
}

/** What construction geometry is made through; each kind takes some of them. */
export interface Through {
  face?: FaceRef;
  face2?: FaceRef;
  face3?: FaceRef;
  edge?: EdgeRef;
  edge2?: EdgeRef;
  /** Only in older designs: of an arc, its centre line is meant. */
  centred?: boolean;
  p1?: PointRef;
  p2?: PointRef;
  p3?: PointRef;
  /** How far along the edge, from 0 to 1. */
  t?: number;
}

/** Points as records hold them: bare, or in one of the given fields. */
export const pointsIn = (picks: unknown, ...keys: string[]): Vec3[] =>
  (Array.isArray(picks) ? picks : [])
    .map(pick => keys.map(key => pick?.[key]).find(Boolean) ?? pick)
    .filter(Array.isArray) as Vec3[];
