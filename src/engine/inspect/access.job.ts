// What a tool, or one half of a mould, can reach from a direction.
import { job } from '../../base/job';
import { add, dot, norm, scale, type Vec3 } from '../../base/vec';
import { RayTree, type Triangles } from './ray-tree';
import { perTriangle, radiusOf, shareOf } from './triangles';

export interface AccessInput {
  meshes: Triangles[];
  /** Bodies that are not judged, but stand in the way. */
  others: Triangles[];
  /** From the part towards the tool. */
  dir: Vec3;
}

/** `all` and `bad` are areas. */
export const accessibility = job('access', ({ meshes, others, dir }: AccessInput, progress) => {
  const d = norm(dir);
  const trees = [...meshes, ...others].map(mesh => new RayTree(mesh));
  let [all, bad] = [0, 0];
  /** For each mesh and triangle, 1 or 0. */
  const reached = meshes.map((mesh, i) => {
    const hair = 1e-4 * radiusOf(mesh);
    return perTriangle(mesh, shareOf(progress, i, meshes.length), (centroid, n, area) => {
      const start = add(centroid, add(scale(d, hair), scale(n, 2 * hair)));
      const isFree = dot(n, d) > -0.02 && trees.every(tree => tree.cast(start, d, hair, 1e9) === Infinity);
      all += area;
      if (!isFree) bad += area;
      return isFree ? 1 : 0;
    });
  });
  return { reached, all, bad };
});
