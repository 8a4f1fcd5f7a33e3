// A surface that ends within a solid leaves a line on the faces that it comes to. On a face with many of them the kernel
// finds no triangles.
import type { KernelShape } from '../../../types';
import { oc, R } from '../../runtime';
import { faceLike } from '../../build';
import { bordersOf, hashOf, surfaceType, visit, wiresOf } from '../../shape';

/** The faces around a solid without the lines within them, but for those at which another face ends. */
export function bareFaces(faces: readonly KernelShape[]): KernelShape[] {
  // On a ball the kernel does not find its way without them.
  if (faces.some(face => surfaceType(face) === 'SPHERE')) return [...faces];
  const lines = new Set(faces.flatMap(face => linesOn(face, true)));
  for (const id of faces.flatMap(face => linesOn(face, false))) lines.delete(id);
  return faces.map(face => {
    if (!linesOn(face, true).some(id => lines.has(id))) return face;
    return faceLike(face, wiresOf(face).filter(wire => !isWithin(wire, lines))); // biome-ignore format: one call
  });
}

const linesOn = (face: KernelShape, inside: boolean): number[] =>
  bordersOf(face).flatMap(({ edge, way }) => (!way === inside ? hashOf(edge) : []));

function isWithin(wire: KernelShape, lines: ReadonlySet<number>): boolean {
  const { TopAbs_INTERNAL } = oc().TopAbs_Orientation;
  let found = true;
  visit(wire, 'edge', raw => {
    found &&=
      raw.Orientation() === TopAbs_INTERNAL &&
      lines.has(oc().ReplicadShapeHasher.HashCode(raw, R.HASH_CODE_MAX));
  });
  return found;
}
