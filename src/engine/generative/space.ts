// The cells that a shape may use: the box around the preserve bodies, less the obstacles.
import { sub, type Vec3 } from '../../base/vec';
import { boxBody } from '../fem/mesh/box';
import { subMesh } from '../fem/mesh/pieces';
import { type VoxelMesh, voxelize } from '../fem/mesh/voxelize';
import { meshBounds, type TriMesh } from '../meshops/mesh';

export interface DesignSpace {
  mesh: VoxelMesh;
  /** 1 for the elements of preserve bodies. */
  keep: Uint8Array;
  box: [low: Vec3, high: Vec3];
}

/** For each node of one mesh, the node of another on the same grid, or -1. */
export function nodeMap(from: VoxelMesh, to: VoxelMesh): Int32Array {
  const map = new Int32Array(from.nnode);
  from.nodeId.forEach((node, point) => {
    if (node >= 0) map[node] = to.nodeId[point];
  });
  return map;
}

function boxAround(bodies: TriMesh[], margin: number): DesignSpace['box'] {
  const bounds = bodies.map(meshBounds);
  const [low, high] = [0, 1].map(end =>
    [0, 1, 2].map(q => (end ? Math.max : Math.min)(...bounds.map(box => box[end][q]))),
  );
  const room = low.map((from, q) => (high[q] - from + 2 * margin < 1e-6 ? 5 : margin));
  return [low.map((at, q) => at - room[q]) as Vec3, high.map((at, q) => at + room[q]) as Vec3];
}

export function designSpace(
  preserve: TriMesh[],
  obstacles: TriMesh[],
  { margin = 0, maxCells = 12_000, maxAlong = 80 } = {},
): DesignSpace {
  if (!preserve.length)
    throw new Error(
      'Pick at least one preserve body (the parts that must stay: mounting points, where the load goes in)',
    );
  const box = boxAround(preserve, Math.max(0, margin));
  const room = boxBody(sub(box[1], box[0]), box[0]);
  // The first body that claims a cell owns it.
  const all = voxelize([...obstacles, ...preserve, room], {
    maxCells,
    minAcross: 1,
    maxAlong,
    perBody: true,
  });
  const isFree = (owner: number) => owner >= obstacles.length;
  const owners = all.elemBody!.filter(isFree);
  return {
    box,
    mesh: subMesh(all, e => isFree(all.elemBody![e])),
    keep: Uint8Array.from(owners, owner => Number(owner < obstacles.length + preserve.length)),
  };
}
