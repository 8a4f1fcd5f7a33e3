// Sizes at which a rounded or cut edge ends just where another one lies, as whole numbers often do.
import { cross, dot, len, norm, sub, type Vec3 } from '../../../../../base/vec';
import {
  cornerPlaces,
  edgesOf,
  facesByEdge,
  isFlatFace,
  normalAt,
  pointOnEdge,
  segmentOf,
} from '../../../occt';
import type { KernelShape } from '../../../types';

/** Whether beside a straight edge a corner lies just as far away as the fillet or chamfer reaches. */
export function endsAtCorner(
  type: string,
  shape: KernelShape,
  edges: readonly KernelShape[],
  size: number,
): boolean {
  const sides = facesByEdge(shape);
  return edges.some(edge => {
    const line = segmentOf(edge);
    const faces = sides.get(edge) ?? [];
    if (!line || faces.length !== 2) return false;
    const [from, to] = line;
    const along = norm(sub(to, from));
    const [a, b] = faces.map(face => normalAt(face, pointOnEdge(edge, 0.5)));
    const reach = type === 'fillet' ? size * Math.tan(Math.acos(dot(a, b)) / 2) : size;
    const isThere = (corner: Vec3) => Math.abs(len(cross(sub(corner, from), along)) - reach) < JUST;
    return faces.some(face => isFlatFace(face) && edgesOf(face).some(rim => cornerPlaces(rim).some(isThere)));
  });
}
const JUST = 1e-6;
