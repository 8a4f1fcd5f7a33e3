import { dist, dot, m4Inverse, scale, sub, type Vec3 } from '../../../base/vec';
import { notThere } from '../missing';
import {
  bounds,
  common,
  faceCentre,
  facesOf,
  isFlatFace,
  moved,
  normalAt,
  roughBounds,
  translated,
} from '../occt';
import { frameMatrix, planeFromNormal } from '../planes';
import type { BodyRecord, KernelShape } from '../types';

/** The body of a key or a name, or at a position of the list; without a key the last one. */
export function findBody(bodies: BodyRecord[], key?: string | number | null): BodyRecord | null {
  if (key == null) return bodies.at(-1) ?? null;
  return (
    bodies.find(b => b.key === key) ??
    bodies.find(b => b.name === key) ??
    (typeof key === 'number' ? bodies[key] : null) ??
    null
  );
}

/** A body, if it is there, and behind it the pieces and copies that were made of it, and what it was made of itself. */
export function kinOf(bodies: readonly BodyRecord[], body: Pick<BodyRecord, 'key' | 'from'>): BodyRecord[] {
  const rootOf = ({ key, from }: Pick<BodyRecord, 'key' | 'from'>): string => {
    const source = from === undefined ? undefined : bodies.find(one => one.key === from);
    return source ? rootOf(source) : (from ?? key);
  };
  const root = rootOf(body);
  const kin = bodies.filter(one => rootOf(one) === root);
  return [...kin.filter(({ key }) => key === body.key), ...kin.filter(({ key }) => key !== body.key)];
}

export function existingBody(bodies: BodyRecord[], key?: string | number | null): BodyRecord {
  const body = findBody(bodies, key);
  if (!body) throw notThere(key, 'Body not found');
  return body;
}

/** How far the box of a shape goes on from a point. */
export function depthOfBox(shape: KernelShape, p: Vec3, along: Vec3): number {
  const box = bounds(shape);
  const farthest = along.map((v, i) => box[v > 0 ? 1 : 0][i]) as Vec3;
  return dot(sub(farthest, p), along);
}

/**
 * How long a tool has to be that goes through everything from any of the points. One that is far longer takes the
 * kernel minutes on free-form walls. In steps, so that tools stay alike while the model grows a little.
 */
export function lengthThrough(bodies: readonly BodyRecord[], ...points: Vec3[]): number {
  const corners = [...bodies.flatMap(({ shape }) => roughBounds(shape)), ...points];
  const [min, max] = [Math.min, Math.max].map(pick => [0, 1, 2].map(i => pick(...corners.map(p => p[i]))) as Vec3); // biome-ignore format: one line
  return 2 ** Math.ceil(Math.log2(dist(min, max) + 1));
}

/** Whether a body lies wholly before a plane: it rests on the face into which a tool goes from there. */
export function restsOn({ shape }: BodyRecord, p: Vec3, into: Vec3): boolean {
  if (depthOfBox(shape, p, into) < 1e-4) return true;
  // Around a body that stands askew, the box reaches farther than the body itself.
  const isUpright = into.some(v => Math.abs(v) > 1 - 1e-12);
  return !isUpright && bounds(moved(shape, m4Inverse(frameMatrix(planeFromNormal(p, into)))))[1][2] < 1e-4;
}

/**
 * Whether a tool that begins a little above the face at `p` meets a body above it alone: a lid rests on that face, and
 * has a rim or a hinge that goes on down beside it.
 */
export function meetsAbove({ shape }: BodyRecord, tool: KernelShape, p: Vec3, into: Vec3): boolean {
  const rests = (face: KernelShape) =>
    isFlatFace(face) &&
    dot(normalAt(face), into) > 1 - 1e-9 &&
    Math.abs(dot(sub(faceCentre(face), p), into)) < 1e-4;
  if (shape.faceted || !facesOf(shape).some(rests)) return false;
  return !facesOf(common(shape, [translated(tool, scale(into, BELOW))])).length;
}
/** More than tools stand out. */
const BELOW = 0.02;

/** What the bodies of a circuit board have before their own names, if this is its copper. */
export const boardUnder = ({ key }: Pick<BodyRecord, 'key'>): string | undefined =>
  /^.+:(?=cu_(top|bottom)$)/.exec(key)?.[0];
