// Straight edges at which two flat faces meet in a hollow.
import { add, cross, dist, dot, mid, norm, scale, sub, type Vec3 } from '../../base/vec';
import { attempt, facesByEdge, hashOf, isFlatFace, normalAt, segmentOf } from '../kernel/occt';
import { isNear } from '../kernel/picks/near/near';
import type { KernelShape } from '../kernel/types';

export interface Corner {
  dir: Vec3;
  len: number;
  faces: number[];
}

/** Which way a face goes on is asked this near to the edge: its centre may lie on the other side. */
const BESIDE = 0.005;

export function insideCorners(shape: KernelShape): Corner[] {
  return [...facesByEdge(shape)].flatMap(([edge, faces]) => {
    const ends = faces.length === 2 && faces.every(isFlatFace) && segmentOf(edge);
    if (!ends) return [];
    const dir = norm(sub(ends[1], ends[0]));
    const across = cross(normalAt(faces[1]), dir);
    const rise = dot(normalAt(faces[0]), across);
    const outside = add(mid(...ends), scale(across, Math.sign(rise) * BESIDE));
    const isHollow = Math.abs(rise) > 0.05 && attempt(() => isNear(faces[1], outside, BESIDE / 4));
    return isHollow ? [{ dir, len: dist(...ends), faces: faces.map(hashOf) }] : [];
  });
}
