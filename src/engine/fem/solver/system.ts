// The stiffness of a constrained mesh, ready to be solved for any number of loads.
import { type Elastic, hexKFor } from '../element';
import type { VoxelMesh } from '../mesh/voxelize';
import { type MultigridSystem, mgSystem } from './multigrid';

export interface StiffnessSystem extends MultigridSystem {
  n: number;
  /** Of the mesh's own cells, without factors. */
  Ke: Float64Array;
  /** 1 for each DOF that is constrained or floats. */
  fixed: Uint8Array;
  /** Nodes that are held because no constraint reaches them. */
  floating: number;
}

/** 1 at the nodes of those pieces of the mesh that have no anchored node. */
export function floatingNodes({ elems, nnode }: VoxelMesh, anchored: (node: number) => unknown): Uint8Array {
  const up = new Int32Array(nnode).map((_, node) => node);
  const root = (node: number) => {
    while (up[node] !== node) node = up[node] = up[up[node]];
    return node;
  };
  for (let at = 0; at < elems.length; at += 8) {
    const first = root(elems[at]);
    for (let a = 1; a < 8; a++) up[root(elems[at + a])] = first;
  }
  const reached = new Uint8Array(nnode);
  for (let node = 0; node < nnode; node++) if (anchored(node)) reached[root(node)] = 1;
  return reached.map((_, node) => 1 - reached[root(node)]);
}

/** Fixes the nodes that no constraint reaches, and counts them. */
export function holdFloating(mesh: VoxelMesh, fixed: Uint8Array): number {
  const loose = floatingNodes(mesh, node => fixed[3 * node] | fixed[3 * node + 1] | fixed[3 * node + 2]);
  let count = 0;
  for (let node = 0; node < loose.length; node++)
    if (loose[node]) {
      fixed.fill(1, 3 * node, 3 * node + 3);
      count++;
    }
  return count;
}

/** A DOF is 3 · node + axis. `factors` scale the stiffness of each element. */
export function system(
  mesh: VoxelMesh,
  { E, nu }: Elastic,
  fixedDofs: Iterable<number>,
  factors: ArrayLike<number> | null = null,
): StiffnessSystem {
  const fixed = new Uint8Array(3 * mesh.nnode);
  for (const dof of fixedDofs) fixed[dof] = 1;
  const floating = holdFloating(mesh, fixed);
  const element = hexKFor(E, nu);
  const bare = mgSystem(mesh, fixed, factors, element);
  return {
    ...bare,
    n: fixed.length,
    Ke: element(mesh.hx, mesh.hy, mesh.hz),
    fixed,
    floating,
    solve: (b, x, options) =>
      bare.solve(b, x, { ...options, maxIter: Math.min(options?.maxIter ?? 600, 1500) }),
  };
}
