// What stands on a face that falls away on both sides would touch it in a line only: it goes on down to the face.
import { dist, scale, type Vec3 } from '../../../../base/vec';
import { cut, distance, extrude, fuse, roughBounds, solidsOf, translated } from '../../occt';
import type { KernelShape } from '../../types';

/** `footOf` gives the flat end of what stands there, and `n` points out of the ground. */
export function grounded(
  standing: KernelShape,
  footOf: () => KernelShape,
  n: Vec3,
  ground: KernelShape | undefined,
): KernelShape {
  if (!ground) return standing;
  const foot = footOf();
  const down = scale(n, -dist(...roughBounds(foot)) / 2);
  const end = translated(foot, down);
  const touches = (piece: KernelShape, face: KernelShape) => distance(piece, face) < 1e-6;
  const gaps = solidsOf(cut(extrude(foot, down), [ground])).filter(piece => touches(piece, foot));
  // Beyond the edge of the ground there is nothing to stand on.
  const rests = gaps.filter(piece => !touches(piece, end));
  return rests.length ? fuse([standing, ...rests]) : standing;
}
