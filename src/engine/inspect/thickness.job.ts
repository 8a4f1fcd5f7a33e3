// Wall thickness: how far a ray goes from each triangle straight into its body.
import { job } from '../../base/job';
import { toRadians } from '../../base/numbers';
import { scale } from '../../base/vec';
import { RayTree, type Triangles } from './ray-tree';
import { perTriangle, radiusOf, shareOf } from './triangles';

/**
 * A wall lies between two faces that look away from each other. Beside a sharp edge a ray leaves through the face
 * that meets its own one there, and what it measures is no wall.
 */
const OPPOSITE = Math.cos(toRadians(50));

export const wallThickness = job('thickness', (meshes: Triangles[], progress) => {
  let thinnest = Infinity;
  /** For each mesh and triangle; infinite where no wall lies behind. */
  const walls = meshes.map((mesh, i) => {
    const tree = new RayTree(mesh);
    const size = radiusOf(mesh);
    return perTriangle(mesh, shareOf(progress, i, meshes.length), (centroid, n) => {
      const into = scale(n, -1);
      const wall = tree.cast(centroid, into, 2e-5 * size, 4 * size);
      if (tree.squareness(into) < OPPOSITE) return Infinity;
      thinnest = Math.min(thinnest, wall);
      return wall;
    });
  });
  return { walls, thinnest };
});

/** Triangles cut the corners of round walls, so a wall may measure a little less than it is. */
export const isTooThin = (wall: number, min: number): boolean => wall < min - Math.max(0.001, 0.01 * min);
