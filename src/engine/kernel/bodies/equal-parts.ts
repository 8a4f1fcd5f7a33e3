// Patterns, and sketches of several areas, make one body of parts that lie apart. Lists for the workshop count them.
import { add, cross, dot, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { area, areaOfFace, faceCentre, facesOf, solidsOf, volume } from '../occt';
import type { KernelShape } from '../types';

const counted = new WeakMap<KernelShape, number>();

/** How many parts a body is, when they are all alike; else it counts as one. */
export function partsIn(shape: KernelShape): number {
  const known = counted.get(shape) ?? count(shape);
  counted.set(shape, known);
  return known;
}

function count(shape: KernelShape): number {
  const solids = shape.faceted ? [] : solidsOf(shape);
  if (solids.length < 2) return 1;
  const [first, ...others] = solids.map(measures);
  const isAlike = (other: number[]) =>
    other.every((value, i) => Math.abs(value - first[i]) <= 1e-5 * Math.max(1, Math.abs(first[i])));
  return others.every(isAlike) ? solids.length : 1;
}

const measures = (solid: KernelShape): number[] => [volume(solid), area(solid), handedness(solid)];

/** The same however a part is turned, with the other sign for its mirror image, and 0 where these are one. */
function handedness(solid: KernelShape): number {
  const whole = area(solid);
  const faces = facesOf(solid).map(face => ({ share: areaOfFace(face) / whole, p: faceCentre(face) }));
  const sum = (way: (p: Vec3) => Vec3) =>
    faces.reduce((all, { share, p }) => add(all, scale(way(p), share)), [0, 0, 0] as Vec3);
  const centre = sum(p => p);
  const size = Math.sqrt(whole);
  for (const face of faces) face.p = scale(sub(face.p, centre), 1 / size);
  const a = sum(p => scale(p, len(p) ** 2));
  const b = sum(p => scale(p, dot(p, a)));
  const c = sum(p => scale(p, dot(p, b)));
  return len(a) < 1e-6 ? 0 : dot(norm(a), cross(norm(b), norm(c)));
}
