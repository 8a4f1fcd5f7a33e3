// Two walls on both sides of one skin, as one without it. Crossing their faces would take long along free forms, or fail.
import { dot, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { common, mergeFacesOfCopy, solidsAround } from '../../boolean';
import { areaOfFace, distanceTo, roughVolume, volume } from '../../measure';
import {
  compound,
  edgesOf,
  facesOf,
  isFlatFace,
  isValid,
  partsOf,
  planeOfFace,
  pointOnEdge,
  twinsOf,
} from '../../shape';
import { attempt, KernelFailure } from '../../runtime';
import { isClosed, sew } from '../../build';
import { pointsWithin } from '../../meshing';

/** `open`: the faces of the solid behind which there is no wall. */
export function backToBack(
  solid: KernelShape,
  open: readonly KernelShape[],
  walls: readonly KernelShape[],
): KernelShape {
  const skin = facesOf(solid).filter(face => !open.includes(face));
  const between = new Set([...skin, ...skin.flatMap(twinsOf)]);
  const rest = walls.map(wall => facesOf(wall).filter(face => !between.has(face)));
  if (rest[0].some(end => rest[1].some(other => isAgainst(end, other))))
    throw new KernelFailure('the wall closes over an opening');
  const isShared = walls.every((wall, i) => facesOf(wall).length - rest[i].length === skin.length);
  const onSkin = (p: Vec3) => distanceTo(compound(skin), p) < GAP;
  const whole = isShared ? solidsAround(rest.flat()) : sewn(walls, rest.flat(), onSkin);
  if (!partsOf(whole, 'shell').every(isClosed)) throw new KernelFailure('the wall does not close');
  // Around an opening the ends of both walls lie side by side.
  const border = new Set(open.flatMap(edgesOf));
  const isSeam = (edge: KernelShape) => (isShared ? border.has(edge) : onSkin(pointOnEdge(edge, 0.5)));
  // A merger that fails spoils what it was given.
  const merged = attempt(() => mergeFacesOfCopy(whole, edgesOf(whole).filter(edge => !isSeam(edge)))); // biome-ignore format: one call
  if (merged && isValid(merged) && weighsAsMuch(merged, walls)) return merged;
  if (!isValid(whole)) throw new KernelFailure('the wall does not close');
  return whole;
}

/** Outside, the wall can fill a narrow notch: where it is open, the ends of both walls would be a gap within. */
function isAgainst(one: KernelShape, other: KernelShape): boolean {
  if (!isFlatFace(one) || !isFlatFace(other)) return false;
  const [a, b] = [planeOfFace(one), planeOfFace(other)];
  if (dot(a.n, b.n) > -0.999999 || Math.abs(dot(sub(b.o, a.o), a.n)) > GAP) return false;
  return facesOf(common(one, [other])).some(face => areaOfFace(face) > GAP);
}

/** Where only flats were merged, the quick way is off by the same on both. */
const weighsAsMuch = (whole: KernelShape, walls: readonly KernelShape[]): boolean =>
  [roughVolume, volume].some(measure => {
    const wanted = walls.reduce((sum, wall) => sum + measure(wall), 0);
    return Math.abs(measure(whole) / wanted - 1) < 1e-6;
  });

const GAP = 1e-5;

/** Beside an opening of a ball or a cone, one of the walls has the skin in other faces than the solid. */
function sewn(
  walls: readonly KernelShape[],
  faces: readonly KernelShape[],
  onSkin: (p: Vec3) => boolean,
): KernelShape {
  const rest = faces.filter(face => !pointsWithin(face, 3).every(onSkin));
  const whole = solidsAround(facesOf(sew(rest, GAP)));
  const wanted = walls.reduce((sum, wall) => sum + volume(wall), 0);
  if (!(Math.abs(volume(whole) / wanted - 1) < 1e-6)) throw new KernelFailure('the walls do not meet');
  return whole;
}
