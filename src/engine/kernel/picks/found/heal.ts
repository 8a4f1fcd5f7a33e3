// Finds a picked face or edge again after an earlier change has moved it away from its point.
// A match that is not certain is none: the feature then says that the pick is gone.
import { dist, dot, type Vec3 } from '../../../../base/vec';
import { evaluation, warn } from '../../evaluation';
import {
  attempt,
  type Bounds,
  curveType,
  edgeDir,
  edgesOf,
  faceCentre,
  normalAt,
  roughBounds,
  surfacePoint,
  surfaceType,
} from '../../occt';
import type { KernelShape, PickFingerprint } from '../../types';
import { facesAt, notedOf, noteEdge, placeIn, sameNeighbours } from '../noted/fingerprint';
import { edgeMid, isNear } from '../near/near';

const ALIKE = 'A pick without a lasting name was taken for the nearest of several that are alike — check it';

/** Two candidates that are equally near could each be meant. */
const TIE = 1e-6;
const isTie = (best: number, next: number | undefined) => next !== undefined && next - best < TIE;

/** The first few that pass; the others are not asked. */
function firstOf<T>(all: readonly T[], count: number, passes: (item: T) => boolean): T[] {
  const found: T[] = [];
  for (const item of all) {
    if (found.length === count) break;
    if (passes(item)) found.push(item);
  }
  return found;
}

export function healEdge(p: Vec3, shape: KernelShape, box: Bounds): KernelShape | null {
  const stored = notedOf(p, 'e');
  if (!stored || shape.faceted?.dense) return null;
  const byDistance = edgesOf(shape)
    .filter(edge => curveType(edge) === stored.t)
    .map(edge => ({ edge, score: dist(placeIn(box, edgeMid(edge)), stored.n) }))
    .filter(c => c.score <= 0.45)
    .sort((a, b) => a.score - b.score);
  let candidates = firstOf(byDistance, 8, c => Math.abs(dot(edgeDir(c.edge), stored.d)) >= 0.97);
  const { a: neighbours } = stored;
  candidates = neighbours?.length
    ? candidates.filter(c => sameNeighbours(facesAt(shape, edgeMid(c.edge), c.edge), neighbours))
    : candidates.filter(c => c.score <= 0.25);
  const [best, next] = candidates;
  if (!best || isTie(best.score, next?.score)) return null;
  const mid = edgeMid(best.edge);
  evaluation.CUR!.remap.push([[...p], [...mid]]);
  noteEdge(mid, best.edge, shape);
  if (next) warn(ALIKE);
  return best.edge;
}

export interface HealedFace {
  face: KernelShape;
  score: number;
  point: Vec3;
}

/** In diagonals of the body's box. */
const FARTHEST = 0.3;

/** The caller reports the move and notes the new fingerprint. */
export function healFace(p: Vec3, faces: readonly KernelShape[], box: Bounds): HealedFace | null {
  const stored = notedOf(p, 'f');
  if (!stored) return null;
  const [min, max] = box;
  const expected = min.map((v, i) => v + stored.n[i] * (max[i] - v)) as Vec3;
  const diagonal = dist(min, max) || 1;
  const byDistance = faces
    .filter(face => surfaceType(face) === stored.t)
    .map(face => ({
      face,
      least: (attempt(() => gapTo(roughBounds(face), expected)) ?? diagonal) / diagonal,
    }))
    .filter(c => c.least <= FARTHEST)
    .sort((a, b) => a.least - b.least);
  const candidates: HealedFace[] = [];
  for (const { face, least } of byDistance) {
    // No face from here on can come nearer, or as near.
    if (least > (candidates[0]?.score ?? FARTHEST) + TIE) break;
    const found = attempt(() => candidate(face, stored, expected, diagonal));
    if (found) candidates.push(found);
    candidates.sort((a, b) => a.score - b.score);
  }
  const [best, next] = candidates;
  if (!best || best.score > FARTHEST || isTie(best.score, next?.score)) return null;
  // As near to the old point as the face allows.
  const nearest = attempt(() => surfacePoint(best.face, p));
  return nearest && pointOnFace2(best.face, nearest) ? { ...best, point: nearest } : best;
}

/** How far a point lies outside a box. */
const gapTo = ([min, max]: Bounds, p: Vec3): number =>
  Math.hypot(...p.map((v, i) => Math.max(min[i] - v, 0, v - max[i])));

function candidate(
  face: KernelShape,
  stored: PickFingerprint,
  expected: Vec3,
  diagonal: number,
): HealedFace | undefined {
  let point = surfacePoint(face, expected);
  if (!pointOnFace2(face, point)) point = faceCentre(face);
  if (dot(normalAt(face, point), stored.d) < 0.97) return undefined;
  return { face, point, score: dist(point, expected) / diagonal };
}

/** What was put on a face says so when that has shrunk away from under it. */
export function checkReach({ face, point }: { face: KernelShape; point: Vec3 }): void {
  if (!pointOnFace2(face, point)) warn('The face that this was put on no longer reaches so far — check it');
}

/** True when the point lies within the bounds of the face. */
export const pointOnFace2 = (face: KernelShape, p: Vec3): boolean =>
  attempt(() => isNear(face, p, 0.001)) ?? true;
