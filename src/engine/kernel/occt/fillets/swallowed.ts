// A round or chamfer wider than a notch at the end of its edge goes on over it, and fills it up without a word.
import type { BRepBuilderAPI_MakeShape } from 'replicad-opencascadejs';
import type { Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { detached } from '../build';
import { distanceTo } from '../measure';
import { cornerPlaces, edgesOf, facesOf } from '../shape';
import { Skin, trianglesOf } from '../meshing';

/** A corner of a face that lies beside these edges, and is now within the material; most often there is none. */
export function swallowedCorner(
  builder: BRepBuilderAPI_MakeShape,
  solid: KernelShape,
  edges: readonly KernelShape[],
  result: KernelShape,
): Vec3 | undefined {
  // Each edge gives a face, so that a solid that loses none has more of them afterwards.
  if (facesOf(result).length > facesOf(solid).length) return undefined;
  const gone = facesOf(solid).filter(
    face => builder.IsDeleted(face.wrapped) && !edgesOf(face).some(edge => edges.includes(edge)),
  );
  if (!gone.length) return undefined;
  const skin = new Skin(trianglesOf(detached(result)));
  return gone.flatMap(cornerPlaces).find(p => skin.has(p) && !skin.isNear(p, 0.05));
}

/**
 * Where a post stands partly over the end of an edge, the kernel may take all of it off: a corner that is gone, farther
 * from the edges than a round or chamfer ever gets.
 */
export const lostCorner = (
  builder: BRepBuilderAPI_MakeShape,
  solid: KernelShape,
  edges: readonly KernelShape[],
  result: KernelShape,
  reach: () => number,
): Vec3 | undefined => {
  const gone = facesOf(solid).filter(face => builder.IsDeleted(face.wrapped));
  if (!gone.length) return undefined;
  const most = 3 * reach();
  return gone
    .flatMap(cornerPlaces)
    .find(p => edges.every(edge => distanceTo(edge, p) > most) && distanceTo(result, p) > 0.05);
};
