import { materialFor } from '../fem/materials';
import { boxBody, dofsAt, nodesAt } from '../fem/samples.test-kit';
import type { TriMesh } from '../meshops/mesh';
import { designSpace, type GenerativeContext } from '.';

/** A pad on a wall at x = 0, and a block on the floor 60 mm from it that is pushed down; by default in cells of 2.5 mm. */
export function bracket(force = 500, cells = 1728, obstacles: TriMesh[] = []): GenerativeContext {
  const [coarse, finer] = [cells, 8 * cells].map(maxCells => {
    const ends = [boxBody([5, 15, 30]), boxBody([5, 5, 5], [55, 5, 0])];
    const { mesh, keep, crowded } = designSpace(ends, obstacles, { maxCells, maxAlong: 160 });
    const F = new Float64Array(3 * mesh.nnode);
    const loaded = nodesAt(mesh, 0, 60).filter(
      node => Math.abs(mesh.nodes[3 * node + 1] - 7.5) < 2.6 && mesh.nodes[3 * node + 2] < 5.1,
    );
    for (const node of loaded) F[3 * node + 2] = -force / loaded.length;
    return { mesh, keep, crowded, F, fixed: dofsAt(mesh, 0, 0) };
  });
  return { ...coarse, finer, mat: materialFor('Aluminum') };
}
