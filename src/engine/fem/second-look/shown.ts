// The stresses of the second look on the nodes of the whole part's mesh, so that picture, probe and summary agree.
import { Sampler } from '../mesh/sample';
import type { VoxelMesh } from '../mesh/voxelize';
import { vonMises } from '../stress';
import type { SecondLook } from './second-look';

/** Changes the nodal stresses in place: none is then above the peak, and a probe at the peak shows it. */
export function showLook(mesh: VoxelMesh, sNode: Float64Array, { peak, surface }: SecondLook): Float64Array {
  const [at, taken] = [new Sampler(mesh), new Map<number, number>()];
  for (const { at: p, stress, size } of surface) {
    if (!at.moveTo(...p)) continue;
    const node = at.nodes[at.weights.indexOf(Math.max(...at.weights))];
    if ((taken.get(node) ?? 0) >= size) continue;
    taken.set(node, size);
    sNode.set(stress, 6 * node);
  }
  for (let from = 0; from < sNode.length; from += 6) {
    const share = peak.size / vonMises(sNode, from);
    if (share < 1) for (let q = from; q < from + 6; q++) sNode[q] *= share;
  }
  if (at.moveTo(...peak.at)) for (const node of at.nodes) sNode.set(peak.stress, 6 * node);
  return sNode;
}
