// The stresses of the second look in the field of the whole part, so that picture, probe and summary agree.
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { type TriMesh, vertexAt } from '../../meshops/mesh';
import { finerCells } from '../mesh/finer';
import { Sampler } from '../mesh/sample';
import type { VoxelMesh } from '../mesh/voxelize';
import { scaleBy } from '../solver/vectors';
import { vonMises } from '../stress';
import type { Round } from './rounds';
import type { SecondLook } from './second-look';
import { fittedTo, skinIn } from './skin-fit';

/** What a radius needs between two points of the picture, and how often a cell is split at the most. */
const [POINTS_A_RADIUS, MOST_SPLIT] = [4.5, 4];
/** Only the peak itself is as high as the peak. */
const BELOW = 0.999;

interface Beside {
  round: Round;
  share: number;
}
const NOTHING = { round: undefined, share: 0 };

/**
 * Six stresses for each node, and behind them those of points between the nodes wherever the surface beside a round
 * face was solved again: the mesh learns of these cells.
 */
export function showLook(
  mesh: VoxelMesh,
  sNode: Float64Array,
  { peak, rounds }: SecondLook,
  body: TriMesh,
): Float64Array {
  /** The face that a node lies beside, and how far it decides there; the hottest come first. */
  const besides = new Map<number, Beside>();
  for (const round of rounds)
    for (const [node, share] of round.nodes) if (!besides.has(node)) besides.set(node, { round, share });
  const found = new Float64Array(6);
  const mixed = (share: number, node: number, q: number) =>
    share * found[q] + (1 - share) * sNode[6 * node + q];
  const atNodes = sNode.slice();
  for (const [node, { round, share }] of besides)
    if (round.stressAt(...vertexAt(mesh.nodes, node), found))
      for (let q = 0; q < 6; q++) atNodes[6 * node + q] = mixed(share, node, q);
  const at = new Sampler(mesh);
  /** Each corner of a cell has its say: what was found beside it, or else its own stress. */
  const stressAt = (p: Vec3, to: Float64Array): void => {
    let last: Round | undefined;
    let known = false;
    to.fill(0);
    for (let a = 0; a < 8; a++) {
      if (!at.weights[a]) continue;
      const { round, share } = besides.get(at.nodes[a]) ?? NOTHING;
      if (round && round !== last) [last, known] = [round, round.stressAt(...p, found)];
      for (let q = 0; q < 6; q++) to[q] += at.weights[a] * mixed(round && known ? share : 0, at.nodes[a], q);
    }
  };
  const most = BELOW * peak.size;
  const skin = skinIn(mesh, body, cellsAround(mesh, besides), at, stressAt);
  mesh.finer = finerCells(mesh, skin.splits);
  const shown = new Float64Array(6 * mesh.nnode + 2 * mesh.finer.points.length);
  shown.set(fittedTo(skin, mesh, atNodes, most), 6 * mesh.nnode);
  shown.set(atNodes);
  for (let from = 0; from < shown.length; from += 6) {
    const share = most / vonMises(shown, from);
    if (share < 1) scaleBy(shown.subarray(from, from + 6), share);
  }
  at.moveTo(...peak.at);
  const { nodes, weights } = at.nearest();
  const beside = [...nodes].filter((_, a) => weights[a] > 0);
  const sizes = beside.map(node => vonMises(shown, 6 * node));
  shown.set(peak.stress, 6 * beside[sizes.indexOf(Math.max(...sizes))]);
  return shown;
}

/** Those with a corner beside a round face, and how many times each edge is to be split. */
function cellsAround(mesh: VoxelMesh, besides: Map<number, Beside>): Map<number, number> {
  const splits = new Map<number, number>();
  const { nx, ny, nz, cell, nodeId } = mesh;
  for (let k = 0, c = 0; k < nz; k++)
    for (let j = 0; j < ny; j++)
      for (let i = 0; i < nx; i++, c++) {
        if (!cell[c]) continue;
        let split = 0;
        for (let a = 0; a < 8; a++) {
          const node = nodeId[((k + (a >> 2)) * (ny + 1) + j + ((a >> 1) & 1)) * (nx + 1) + i + (a & 1)];
          const radius = besides.get(node)?.round.radius;
          if (radius)
            split = Math.max(split, clamp(Math.ceil((POINTS_A_RADIUS * mesh.h) / radius), 2, MOST_SPLIT));
        }
        if (split) splits.set(c, split);
      }
  return splits;
}
