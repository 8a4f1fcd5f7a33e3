// The cells that a shape may use: the box around the preserve bodies, less the obstacles.
import { sub, type Vec3 } from '../../base/vec';
import { boxBody } from '../fem/mesh/box';
import { eachFilledCell, elementFinder } from '../fem/mesh/neighbours';
import { subMesh } from '../fem/mesh/pieces';
import { countsOf, filledCells, stepsOf, type VoxelMesh, voxelize } from '../fem/mesh/voxelize';
import { meshBounds, type TriMesh } from '../meshops/mesh';

export interface DesignSpace {
  mesh: VoxelMesh;
  /** 1 for the elements of preserve bodies. */
  keep: Uint8Array;
  /** 1 for those of them that an obstacle reaches into, such as a bolt in its hole. */
  crowded: Uint8Array;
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
  return [low.map(at => at - margin) as Vec3, high.map(at => at + margin) as Vec3];
}

/** Flat boxes become thick. */
function withRoom([low, high]: DesignSpace['box'], margin: number): DesignSpace['box'] {
  const room = low.map((from, q) => (high[q] - from < 1e-6 ? Math.max(margin, 5) : 0));
  return [low.map((at, q) => at - room[q]) as Vec3, high.map((at, q) => at + room[q]) as Vec3];
}

/** Obstacles are looked for at this many places along each edge of a cell. */
const PROBES = 4;

/** 1 for the elements that an obstacle reaches into, though it may miss their centres. */
function reachedBy(obstacles: TriMesh[], mesh: VoxelMesh): Uint8Array {
  const reached = new Uint8Array(mesh.nel);
  if (!obstacles.length) return reached;
  const [nx, ny, nz] = countsOf(mesh).map(count => count * PROBES);
  const [hx, hy, hz] = stepsOf(mesh).map(step => step / PROBES);
  const at = elementFinder(mesh);
  const { cell } = filledCells({ ...mesh, nx, ny, nz, hx, hy, hz }, obstacles, true);
  eachFilledCell({ nx, ny, nz, cell }, (_, i, j, k) => {
    reached[at(Math.floor(i / PROBES), Math.floor(j / PROBES), Math.floor(k / PROBES))] = 1;
  });
  return reached;
}

export interface SpaceOptions {
  /** mm around the preserve bodies. */
  margin?: number;
  maxCells?: number;
  maxAlong?: number;
  /** In place of the one around the preserve bodies. */
  box?: DesignSpace['box'];
}

export function designSpace(
  preserve: TriMesh[],
  obstacles: TriMesh[],
  { margin = 0, maxCells = 12_000, maxAlong = 80, box: given }: SpaceOptions = {},
): DesignSpace {
  if (!preserve.length)
    throw new Error(
      'Pick at least one preserve body (the parts that must stay: mounting points, where the load goes in)',
    );
  const around = Math.max(0, margin);
  const box = withRoom(given ?? boxAround(preserve, around), around);
  const room = boxBody(sub(box[1], box[0]), box[0]);
  // The first body that claims a cell owns it.
  const all = voxelize([...obstacles, ...preserve, room], {
    maxCells,
    minAcross: 1,
    maxAlong,
    perBody: true,
  });
  const owners = all.elemBody!;
  const kept = Uint8Array.from(owners, owner => Number(preserve[owner - obstacles.length] !== undefined));
  const reached = reachedBy(obstacles, all);
  const inSpace = (_: number, e: number) => kept[e] || (owners[e] >= obstacles.length && !reached[e]);
  return {
    box,
    mesh: subMesh(all, inSpace),
    keep: kept.filter(inSpace),
    crowded: reached.filter(inSpace),
  };
}
