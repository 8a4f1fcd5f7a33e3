// Patterns, and sketches of several areas, make one body of parts that lie apart. Lists for the workshop count them.
import { add, cross, dot, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { area, areaOfFace, faceCentre, facesOf, solidsOf, volume } from '../occt';
import type { KernelShape } from '../types';

interface Count {
  /** What lists say: parts that are not all alike count as one. */
  listed: number;
  /** More than one where they are variants of each other, such as legs of which one has a notch. */
  variants: number;
}

/** The smallest variant has at least this share of the largest one's volume. */
const VARIANT = 0.8;

const counted = new WeakMap<KernelShape, Count>();

export function countParts(shape: KernelShape): Count {
  const known = counted.get(shape) ?? count(shape);
  counted.set(shape, known);
  return known;
}

function count(shape: KernelShape): Count {
  const solids = shape.faceted ? [] : solidsOf(shape);
  if (solids.length < 2) return { listed: 1, variants: 1 };
  const all = solids.map(measures);
  const [first, ...others] = all;
  const isAlike = (other: number[]) =>
    other.every((value, i) => Math.abs(value - first[i]) <= 1e-5 * Math.max(1, Math.abs(first[i])));
  if (others.every(isAlike)) return { listed: solids.length, variants: 1 };
  const volumes = all.map(([size]) => size);
  const areVariants = Math.min(...volumes) > VARIANT * Math.max(...volumes);
  return { listed: 1, variants: areVariants ? solids.length : 1 };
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
