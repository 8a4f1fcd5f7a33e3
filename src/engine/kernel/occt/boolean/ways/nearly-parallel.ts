// Round walls that cross, with axes that are parallel but for rounding, as after a turn by an odd angle. The kernel does
// not find the straight lines in which they meet, takes them for apart, and loses a piece of a solid without an error.
import { cross, dot, len, m4Move, m4Mul, type Mat4, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { standingIn } from './aside';
import { axisOfFace, facesOf, surfaceType, wayOfCylinder } from '../../shape';
import { moved } from '../../build';

/** Directions that are the same differ by less than this, the sine of an angle. */
const SAME = 1e-13;
const NEARLY = 1e-6;

/** What turns the second of two crossing cylinders so that it runs along the first, if it nearly does. */
export function turnAlong(a: KernelShape, b: KernelShape): Vec3 | undefined {
  if (surfaceType(a) !== 'CYLINDRE' || surfaceType(b) !== 'CYLINDRE') return undefined;
  const [one, other] = [axisOfFace(a)!, axisOfFace(b)!];
  if (len(cross(one.d, other.d)) > NEARLY) return undefined;
  const apart = len(cross(sub(other.o, one.o), one.d));
  if (apart > one.r + other.r || apart < Math.abs(one.r - other.r) || apart < NEARLY) return undefined;
  // The axes above are measured on the faces, not as exactly.
  const [way, askew] = [a, b].map(wayOfCylinder);
  const turn = scale(cross(askew, way), Math.sign(dot(askew, way)));
  return len(turn) > SAME ? turn : undefined;
}

/** The shape turned by less than anybody can measure, so that its round walls run along those of the other. */
export function straightened(shape: KernelShape, other: KernelShape): KernelShape {
  const walls = facesOf(other);
  for (const face of facesOf(shape))
    for (const wall of walls) {
      const turn = turnAlong(wall, face);
      if (turn) return standingIn(shape, moved(shape, turnedAbout(axisOfFace(face)!.o, turn)));
    }
  return shape;
}

/** For an angle so small that its sine is the angle. */
function turnedAbout(o: Vec3, [x, y, z]: Vec3): Mat4 {
  const turn: Mat4 = [1, -z, y, 0, z, 1, -x, 0, -y, x, 1, 0, 0, 0, 0, 1];
  return m4Mul(m4Move(o), m4Mul(turn, m4Move(scale(o, -1))));
}
