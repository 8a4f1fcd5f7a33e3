// Which face of the bodies on show lies nearest to a point, measured to its triangles.
import { add, cross, dist, dot, len, partOnSegment, scale, sub, type Vec3 } from '../../base/vec';
import type { DisplayedBody } from '../../viewer/types';

/** Distance of `p` from the triangle a-b-c. */
function triangleDistance(p: Vec3, a: Vec3, b: Vec3, c: Vec3): number {
  const normal = cross(sub(b, a), sub(c, a));
  const size = len(normal);
  const inside = (from: Vec3, to: Vec3) => dot(cross(sub(to, from), sub(p, from)), normal) >= 0;
  if (size && inside(a, b) && inside(b, c) && inside(c, a)) return Math.abs(dot(sub(p, a), normal)) / size;
  return Math.min(segmentDistance(p, a, b), segmentDistance(p, b, c), segmentDistance(p, c, a));
}

const segmentDistance = (p: Vec3, a: Vec3, b: Vec3): number =>
  dist(p, add(a, scale(sub(b, a), partOnSegment(p, a, b))));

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
    const { index, attributes } = body.mesh.geometry;
    if (!index) continue;
    const corner = (entry: number): Vec3 => {
      const i = index.getX(entry);
      const { position } = attributes;
      return [position.getX(i), position.getY(i), position.getZ(i)];
    };
    for (const { start, count, faceId } of body.faceGroups) {
      for (let entry = start; entry < start + count; entry += 3) {
        const d = triangleDistance(p, corner(entry), corner(entry + 1), corner(entry + 2));
        if (d > best || (d === best && found)) continue;
        best = d;
        found = { body, faceId };
      }
    }
  }
  return found;
}

function nearBox({ mesh: { geometry } }: DisplayedBody, [x, y, z]: Vec3, reach: number): boolean {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  const { min, max } = geometry.boundingBox!;
  const off = (v: number, from: number, to: number) => Math.max(from - v, v - to, 0);
  return Math.hypot(off(x, min.x, max.x), off(y, min.y, max.y), off(z, min.z, max.z)) <= reach;
}
