// Wall thickness: how far a ray goes from each triangle straight into its body.
import { job } from '../../base/job';
import { scale } from '../../base/vec';
import { RayTree, type Triangles } from './ray-tree';
import { perTriangle, radiusOf, shareOf } from './triangles';

export const wallThickness = job('thickness', (meshes: Triangles[], progress) => {
  let thinnest = Infinity;
  /** For each mesh and triangle; infinite where the ray meets nothing. */
  const walls = meshes.map((mesh, i) => {
    const tree = new RayTree(mesh);
    const size = radiusOf(mesh);
    return perTriangle(mesh, shareOf(progress, i, meshes.length), (centroid, n) => {
      const wall = tree.cast(centroid, scale(n, -1), 2e-5 * size, 4 * size);
      thinnest = Math.min(thinnest, wall);
      return wall;
    });
  });
  return { walls, thinnest };
});

/** Triangles cut the corners of round walls, so a wall may measure a little less than it is. */
export const isTooThin = (wall: number, min: number): boolean => wall < min - Math.max(0.001, 0.01 * min);
