// A ring whose parts were joined again. The kernel makes nothing sound of them: a whole ring has no outline.
import { dist, mid } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { giveOrigins, isNamed, originsOf } from '../../names';
import { torus } from '../../build';
import {
  axisOfFace,
  compound,
  crestsOf,
  facesOf,
  placesOn,
  sideOf,
  solidsOf,
  surfaceType,
} from '../../shape';

const isOnRing = (face: KernelShape): boolean => surfaceType(face) === 'TORUS';

/** The result of a boolean with such rings in one face each. One that went in divided stays so. */
export function withWholeRings(result: KernelShape, inputs: readonly KernelShape[]): KernelShape {
  const solids = solidsOf(result);
  if (!solids.some(solid => facesOf(solid).length > 1 && facesOf(solid).every(isOnRing))) return result;
  // Sheets beside them would be lost.
  if (solids.flatMap(facesOf).length !== facesOf(result).length) return result;
  if (inputs.flatMap(solidsOf).some(solid => facesOf(solid).every(isOnRing))) return result;
  const whole = solids.map(wholeRing);
  if (whole.every((solid, i) => solid === solids[i])) return result;
  return whole.length > 1 ? compound(whole) : whole[0];
}

function wholeRing(solid: KernelShape): KernelShape {
  const faces = facesOf(solid);
  if (faces.length < 2 || !faces.every(isOnRing)) return solid;
  const side = sideOf(faces[0])!;
  const [low, high] = crestsOf(faces[0]);
  const tube = dist(low.o, high.o) / 2;
  const isOne = faces.every(face => placesOn(face).every(p => Math.abs(side(p)) < 1e-5));
  if (!isOne || low.r <= tube) return solid;
  const ring = torus(low.r, tube, mid(low.o, high.o), axisOfFace(faces[0])!.d);
  const names = faces.filter(isNamed).flatMap(originsOf);
  if (names.length) giveOrigins(facesOf(ring)[0], names);
  return ring;
}
