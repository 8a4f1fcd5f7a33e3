// Patterns, and sketches of several areas, make one body of parts that lie apart. Lists for the workshop count them.
import { add, cross, dot, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { area, areaOfFace, faceCentre, facesOf, solidsOf, volume } from '../occt';
import type { KernelShape } from '../types';

/** So many parts that are alike; `share` is that of one in the body's volume. */
export interface Alike {
  count: number;
  share: number;
}

const WHOLE: Alike[] = [{ count: 1, share: 1 }];
/** Parts that differ by no more than a hole, a notch or a side have at least this share of the largest one's volume. */
const VARIANT = 0.8;

const known = new WeakMap<KernelShape, Alike[]>();

/** The parts that a body is. Where they are not even variants of each other, it counts as one. */
export function alikeIn(shape: KernelShape): Alike[] {
  const found = known.get(shape) ?? sorted(shape);
  known.set(shape, found);
  return found;
}

function sorted(shape: KernelShape): Alike[] {
  const solids = shape.faceted ? [] : solidsOf(shape);
  if (solids.length < 2) return WHOLE;
  const all = solids.map(measures);
  const volumes = all.map(([size]) => size);
  if (Math.min(...volumes) < VARIANT * Math.max(...volumes)) return WHOLE;
  const total = volumes.reduce((sum, size) => sum + size);
  const kinds: number[][][] = [];
  for (const one of all) {
    const kind = kinds.find(([first]) =>
      one.every((value, i) => Math.abs(value - first[i]) <= 1e-5 * Math.max(1, Math.abs(first[i]))),
    );
    if (kind) kind.push(one);
    else kinds.push([one]);
  }
  return kinds.map(kind => ({ count: kind.length, share: kind[0][0] / total }));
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
