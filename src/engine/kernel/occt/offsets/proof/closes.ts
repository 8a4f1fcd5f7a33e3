import { dist } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { roughBounds } from '../../measure';
import { closedMesh } from '../../meshing';
import { attempt, KernelFailure } from '../../runtime';
import { curveType, edgesOf, facesOf, isFlatFace, isPole, surfaceType } from '../../shape';

/** Between lines and circles on flats, cylinders, rounds and their corners the triangles always close. */
const isPlain = (shape: KernelShape): boolean =>
  edgesOf(shape).every(edge => ['LINE', 'CIRCLE'].includes(curveType(edge)) || isPole(edge)) &&
  facesOf(shape).every(
    face =>
      isFlatFace(face) ||
      surfaceType(face) === 'CYLINDRE' ||
      (['SPHERE', 'TORUS'].includes(surfaceType(face)) && edgesOf(face).length < 5),
  );

/** Fails where no other program could read the wall: the kernel may call it sound all the same. */
export function closed(solid: KernelShape, wall: KernelShape): KernelShape {
  if (isPlain(wall)) return wall;
  const closes = (one: KernelShape) => !!attempt(() => closedMesh(one, 0.002 * dist(...roughBounds(one)), 0.5)); // biome-ignore format: one call
  if (!closes(wall) && closes(solid)) throw new KernelFailure('the wall does not close');
  return wall;
}
