// The flat sides of a mesh as faces. People pick whole sides, not triangles, and the kernel works on a few faces ten
// times as fast.
import { type TriMesh, withExactSides } from '../../../../meshops';
import type { KernelShape } from '../../../types';
import { mergeFaces } from './merge-seams';
import { attempt } from '../../runtime';
import { exactSolid } from '../../meshing';
import { forgetNames, isNamed } from '../../names';
import { facesOf, goThrough, isValid } from '../../shape';

const known = new WeakMap<KernelShape, KernelShape>();

export function withFlatSides(shape: KernelShape): KernelShape {
  if (!shape.faceted || shape.faceted.dense) return shape;
  if (!known.has(shape)) {
    const made = flattened(shape);
    known.set(shape, made ?? shape);
    if (made)
      nameless.set(
        shape,
        facesOf(made).filter(face => !isNamed(face)),
      );
  }
  const whole = known.get(shape)!;
  behind.set(whole, shape.faceted.mesh);
  return whole;
}

const nameless = new WeakMap<KernelShape, KernelShape[]>();

/** Before a feature: what it calls the sides of a mesh may not depend on what was done to the same mesh before. */
export function forgetSides(shape: KernelShape): void {
  for (const face of nameless.get(shape) ?? []) forgetNames(face);
}

const behind = new WeakMap<KernelShape, TriMesh>();

/** The mesh that a shape is, or of which it has the flat sides. */
export const meshOf = (shape: KernelShape): TriMesh | undefined => shape.faceted?.mesh ?? behind.get(shape);

function flattened(shape: KernelShape): KernelShape | null {
  const whole = withWholeSides(shape);
  return whole && isValid(whole) ? whole : null;
}

/** Also where the kernel finds fault with the result, as it does with corners at which many small sides meet. */
export function withWholeSides(shape: KernelShape): KernelShape | undefined {
  const exact = withExactSides(shape.faceted!.mesh);
  if (!exact) return undefined;
  goThrough(shape);
  return attempt(() => mergeFaces(exactSolid(shape, exact)));
}
