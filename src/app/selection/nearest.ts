// Which face of the bodies on show lies nearest to a point, measured to its triangles.
import { add, cross, dot, len, scale, segDist, sub, type Vec3 } from '../../base/vec';
import type { FaceGroup } from '../../engine/kernel/types';
import type { DisplayedBody } from '../../viewer/types';
import { faceGroup } from '../display/displayed-body';

/** Distance of `p` from the triangle a-b-c. */
function triangleDistance(p: Vec3, a: Vec3, b: Vec3, c: Vec3): number {
  const normal = cross(sub(b, a), sub(c, a));
  const size = len(normal);
  const inside = (from: Vec3, to: Vec3) => dot(cross(sub(to, from), sub(p, from)), normal) >= 0;
  if (size && inside(a, b) && inside(b, c) && inside(c, a)) return Math.abs(dot(sub(p, a), normal)) / size;
  return Math.min(segDist(p, a, b), segDist(p, b, c), segDist(p, c, a));
}

/** Hands the triangles of a face to the visitor. */
function eachTriangle(
  body: DisplayedBody,
  { start, count }: FaceGroup,
  see: (a: Vec3, b: Vec3, c: Vec3) => void,
): void {
  const {
    index,
    attributes: { position },
  } = body.mesh.geometry;
  if (!index) return;
  const corner = (entry: number): Vec3 => {
    const i = index.getX(entry);
    return [position.getX(i), position.getY(i), position.getZ(i)];
  };
  for (let entry = start; entry < start + count; entry += 3)
    see(corner(entry), corner(entry + 1), corner(entry + 2));
}

/** The point itself where it lies on the face, else the middle of the face's largest triangle. */
export function pointWithin(body: DisplayedBody, faceId: number, p: Vec3): Vec3 {
  const group = faceGroup(body, faceId);
  let [on, largest, middle] = [false, 0, p];
  if (group)
    eachTriangle(body, group, (a, b, c) => {
      if ((on ||= triangleDistance(p, a, b, c) < 1e-4)) return;
      const size = len(cross(sub(b, a), sub(c, a)));
      if (size > largest) [largest, middle] = [size, scale(add(add(a, b), c), 1 / 3)];
    });
  return on ? p : middle;
}

/** The nearest face within `reach`; of equally near ones the first. */
export function nearestGroup(
  bodies: readonly DisplayedBody[],
  p: Vec3,
  reach: number,
): { body: DisplayedBody; faceId: number } | null {
  let best = reach + 1e-9;
  let found: { body: DisplayedBody; faceId: number } | null = null;
  for (const body of bodies) {
    if (!body.visible || !nearBox(body, p, best)) continue;
    for (const group of body.faceGroups)
      eachTriangle(body, group, (a, b, c) => {
        const d = triangleDistance(p, a, b, c);
        if (d > best || (d === best && found)) return;
        best = d;
        found = { body, faceId: group.faceId };
      });
  }
  return found;
}

function nearBox({ mesh: { geometry } }: DisplayedBody, [x, y, z]: Vec3, reach: number): boolean {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  const { min, max } = geometry.boundingBox!;
  const off = (v: number, from: number, to: number) => Math.max(from - v, v - to, 0);
  return Math.hypot(off(x, min.x, max.x), off(y, min.y, max.y), off(z, min.z, max.z)) <= reach;
}
