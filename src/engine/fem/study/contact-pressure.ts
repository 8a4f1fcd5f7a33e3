import { nodesNearTriangles, type Soup } from '../mesh/near';
import type { VoxelMesh } from '../mesh/voxelize';

/** The compression at the nodes that lie on both bodies of a pair; `p3` is the third principal stress. */
export function contactPressure(mesh: VoxelMesh, p3: Float64Array, pairs: [Soup, Soup][]) {
  const contactP = new Float64Array(mesh.nnode);
  const contactInfo = { pairs: pairs.length, nodes: 0, peak: 0 };
  for (const [a, b] of pairs) {
    const onFirst = new Set(nodesNearTriangles(mesh, a));
    for (const node of nodesNearTriangles(mesh, b).filter(node => onFirst.has(node))) {
      contactP[node] = Math.max(0, -p3[node]);
      contactInfo.nodes++;
      contactInfo.peak = Math.max(contactInfo.peak, contactP[node]);
    }
  }
  return { contactP, contactInfo };
}
