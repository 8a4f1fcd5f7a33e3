// Which bodies of different components touch, as they are shown: boxes first, then their triangle trees.
import { Box3, type BufferGeometry, Matrix4 } from 'three';
import { MeshBVH } from 'three-mesh-bvh';
import type { DisplayedBody } from '../../../viewer';

type Part = Pick<DisplayedBody, 'key' | 'comp' | 'mesh'>;

const treeOf = (geometry: BufferGeometry) =>
  (geometry.boundsTree ??= new MeshBVH(geometry, { indirect: true })) as MeshBVH;

function boxOf({ mesh }: Part): Box3 {
  if (!mesh.geometry.boundingBox) mesh.geometry.computeBoundingBox();
  return new Box3().copy(mesh.geometry.boundingBox!).applyMatrix4(mesh.matrixWorld);
}

function touch({ mesh: one }: Part, { mesh: other }: Part): boolean {
  const intoOther = new Matrix4().copy(other.matrixWorld).invert().multiply(one.matrixWorld);
  return treeOf(other.geometry).bvhcast(treeOf(one.geometry), intoOther, {
    intersectsTriangles: (a, b) => a.intersectsTriangle(b),
  });
}

/** Each pair as its two keys with "|" between them. Those that are `known` are not looked at. */
export function contactPairs(bodies: Part[], known = new Set<string>()): Set<string> {
  const parts = bodies.filter(body => body.comp && body.mesh.visible);
  const boxes = parts.map(boxOf);
  const pairs = new Set<string>();
  parts.forEach((one, i) => {
    for (let j = i + 1; j < parts.length; j++) {
      if (one.comp === parts[j].comp || !boxes[i].intersectsBox(boxes[j])) continue;
      const pair = `${one.key}|${parts[j].key}`;
      if (!known.has(pair) && touch(one, parts[j])) pairs.add(pair);
    }
  });
  return pairs;
}
