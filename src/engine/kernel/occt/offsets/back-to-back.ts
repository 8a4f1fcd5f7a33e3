// Two walls on both sides of one skin, as one without it. Crossing their faces would take long along free forms, or fail.
import type { KernelShape } from '../../types';
import { isValid } from '../details';
import { volume } from '../measure';
import { mergeFaces } from '../merge-seams';
import { attempt, KernelFailure } from '../runtime/errors';
import { isClosed } from '../sewing';
import { edgesOf, facesOf, partsOf, twinsOf } from '../topology';
import { solidsAround } from '../touching';

/** `open`: the faces of the solid behind which there is no wall. */
export function backToBack(
  solid: KernelShape,
  open: readonly KernelShape[],
  walls: readonly KernelShape[],
): KernelShape {
  const skin = facesOf(solid).filter(face => !open.includes(face));
  const between = new Set([...skin, ...skin.flatMap(twinsOf)]);
  const rest = walls.map(wall => facesOf(wall).filter(face => !between.has(face)));
  if (walls.some((wall, i) => facesOf(wall).length - rest[i].length !== skin.length))
    throw new KernelFailure('the walls do not have the whole skin in common');
  const whole = solidsAround(rest.flat());
  if (!partsOf(whole, 'shell').every(isClosed) || !isValid(whole))
    throw new KernelFailure('the wall does not close');
  // Around an opening the ends of both walls lie side by side.
  const seams = new Set(open.flatMap(edgesOf));
  const merged = attempt(() => mergeFaces(whole, edgesOf(whole).filter(edge => !seams.has(edge)))); // biome-ignore format: one call
  const isRight = merged && isValid(merged) && Math.abs(volume(merged) / volume(whole) - 1) < 1e-6;
  return isRight ? merged : whole;
}
