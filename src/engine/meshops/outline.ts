// Where the outline of a mesh lies, seen from a direction.
import { dot, mid, type Vec3 } from '../../base/vec';
import { edgeMap } from './edges';
import { nextCorner, type TriMesh, triangleOf, triNormal, vertexAt } from './mesh';

/** The cosine below which a triangle is seen from its side. */
const SIDE_ON = 1e-3;

/**
 * The heights along the unit vector `d` of the edges between triangles that face the viewer and those
 * that face away; where there is none, of the edges around all that face the viewer.
 */
export function outlineHeights({ pos, idx }: TriMesh, d: Vec3): number[] {
  const facing = new Int8Array(idx.length / 3).map((_, t) => {
    const [x, y, z] = triNormal(pos, idx, t);
    const cosine = dot([x, y, z], d);
    return Math.abs(cosine) > SIDE_ON ? Math.sign(cosine) : 0;
  });
  const { edgeOf, first } = edgeMap(idx);
  const where = (isOutline: (a: number, b: number) => boolean) => {
    const heights: number[] = [];
    edgeOf.forEach((edge, side) => {
      if (isOutline(facing[triangleOf(first[edge])], facing[triangleOf(side)]))
        heights.push(dot(d, mid(vertexAt(pos, idx[side]), vertexAt(pos, idx[nextCorner(side)]))));
    });
    return heights;
  };
  const sharp = where((a, b) => a * b < 0);
  return sharp.length ? sharp : where((a, b) => a !== b && (a === 1 || b === 1));
}
