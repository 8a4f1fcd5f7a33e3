// The faces and edges that features refer to.
import { clamp } from '../../../base/numbers';
import { add, dist, dot, scale, sub, type Vec3 } from '../../../base/vec';
import { warn } from '../evaluation';
import { normalAt, surfaceType } from '../occt';
import { type EdgePick, type FoundFace, findEdge, findFaceAt, findFacesAt } from '../picks';
import { namedPick } from '../picks/by-name';
import type { BodyRecord, FeatureRecord, KernelShape, PlaneFrame } from '../types';

export function faceOf(bodies: BodyRecord[], pick: { o: Vec3 }): FoundFace {
  const found = findFaceAt(bodies, pick.o);
  if (!found) throw new Error('Face not found');
  return found;
}

/** All pieces of a picked face. */
export function piecesOf(bodies: BodyRecord[], p: Vec3): FoundFace[] {
  const found = findFacesAt(bodies, p);
  if (!found.length) throw new Error('Face not found');
  return found;
}

/** Without the picks whose faces have become one with those of others, so that nothing is moved twice. */
export function eachOnce(bodies: BodyRecord[], picks: readonly (Vec3 | { p: Vec3 })[]): Vec3[] {
  const met = new Set<KernelShape>();
  const points = picks.map(pick => (Array.isArray(pick) ? pick : pick.p));
  return points.filter(p => {
    const faces = piecesOf(bodies, p).map(({ face }) => face);
    const isOther = faces.some(face => !met.has(face));
    for (const face of faces) met.add(face);
    return isOther;
  });
}

/** The face at a point; where two bodies touch there, that of the body that was picked. */
export const faceOnBody = (
  bodies: BodyRecord[],
  p: Vec3 | undefined,
  key?: string | null,
): FoundFace | null => findFaceAt(narrowed(bodies, key), p);

/** The named body alone; all of them when it is not there. */
export function narrowed(bodies: BodyRecord[], key?: string | null): BodyRecord[] {
  const named = bodies.filter(b => b.key === key || b.name === key);
  return named.length ? named : bodies;
}

/**
 * Where something that was put on a face stands now: it goes with a face that has moved. It joins only
 * the picked body, since the other half of a housing is often within its reach.
 */
export function footing(bodies: BodyRecord[], p: Vec3, key?: string | null): { p: Vec3; targets?: string[] } {
  const found = faceOnBody(bodies, p, key);
  return { p: found?.point ?? p, targets: found && key ? [found.body.key] : undefined };
}

/** A plane taken from the face at `p` goes with it along its normal, but does not tilt with it. */
export function onItsFace(
  plane: PlaneFrame,
  p: Vec3 | undefined,
  bodies: BodyRecord[],
  what: string,
  /** Told how far the face has moved sideways under the plane. */
  slid?: (by: number) => void,
): PlaneFrame {
  if (!p) return plane;
  // In the plane itself nothing may move, or what is sketched on it would go along.
  const risen = (q: Vec3, { face, point }: FoundFace): Vec3 =>
    liesAlong(face, point, plane) ? add(q, scale(plane.n, dot(sub(point, q), plane.n))) : q;
  const found = findFaceAt(bodies, p, one => risen(p, one));
  if (!found) {
    warn(`The face under this ${what} is no longer there — the ${what} stays where it was`);
    return plane;
  }
  const by = dist(found.point, risen(p, found));
  if (slid && by > 1e-3 && namedPick(p, 'f')) slid(by);
  return { ...plane, o: risen(plane.o, found) };
}

const liesAlong = (face: KernelShape, p: Vec3, { n }: PlaneFrame): boolean =>
  surfaceType(face) === 'PLANE' && dot(normalAt(face, p), n) > 0.999;

export function edgeOf(bodies: BodyRecord[], pick: EdgePick): KernelShape {
  const edge = findEdge(bodies, pick);
  if (!edge) throw new Error('Edge not found');
  return edge;
}

/** How far along an edge, from 0 at its start to 1 at its end. */
export const clampedT = (f: FeatureRecord): number => clamp(Number(f.t) || 0, 0, 1);
