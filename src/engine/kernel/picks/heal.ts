// Finds a picked face or edge again after an earlier change has moved it away from its point.
// A match that is not certain is none: the feature then says that the pick is gone.
import { dist, dot, type Vec3 } from '../../../base/vec';
import { evaluation } from '../evaluation';
import {
  attempt,
  type Bounds,
  curveType,
  distanceTo,
  edgeDir,
  edgesOf,
  faceCentre,
  normalAt,
  surfacePoint,
  surfaceType,
} from '../occt';
import type { KernelShape, PickFingerprint } from '../types';
import { facesAt, noteEdge, pickKey, placeIn, sameNeighbours } from './fingerprint';
import { edgeMid } from './near';

function storedFingerprint(p: Vec3, kind: 'e' | 'f'): PickFingerprint | undefined {
  const found = evaluation.CUR?.f.refs?.[pickKey(p)];
  return found?.k === kind ? found : undefined;
}

/** Two candidates that are equally near could each be meant. */
const isTie = (best: number, next: number | undefined) => next !== undefined && next - best < 1e-6;

export function healEdge(p: Vec3, shape: KernelShape, box: Bounds): KernelShape | null {
  const stored = storedFingerprint(p, 'e');
  if (!stored) return null;
  let candidates = edgesOf(shape)
    .filter(edge => curveType(edge) === stored.t && Math.abs(dot(edgeDir(edge), stored.d)) >= 0.97)
    .map(edge => ({ edge, score: dist(placeIn(box, edgeMid(edge)), stored.n) }))
    .filter(c => c.score <= 0.45)
    .sort((a, b) => a.score - b.score);
  const { a: neighbours } = stored;
  candidates = neighbours?.length
    ? candidates.slice(0, 8).filter(c => sameNeighbours(facesAt(shape, edgeMid(c.edge), c.edge), neighbours))
    : candidates.filter(c => c.score <= 0.25);
  const [best, next] = candidates;
  if (!best || isTie(best.score, next?.score)) return null;
  const mid = edgeMid(best.edge);
  evaluation.CUR!.remap.push([[...p], [...mid]]);
  noteEdge(mid, best.edge, shape, box);
  return best.edge;
}

export interface HealedFace {
  face: KernelShape;
  score: number;
  point: Vec3;
}

/** The caller reports the move and notes the new fingerprint. */
export function healFace(p: Vec3, faces: readonly KernelShape[], box: Bounds): HealedFace | null {
  const stored = storedFingerprint(p, 'f');
  if (!stored) return null;
  const [min, max] = box;
  const expected = min.map((v, i) => v + stored.n[i] * (max[i] - v)) as Vec3;
  const diagonal = dist(min, max) || 1;
  const candidates = faces
    .flatMap(face => attempt(() => candidate(face, stored, expected, diagonal)) ?? [])
    .sort((a, b) => a.score - b.score);
  const [best, next] = candidates;
  if (!best || best.score > 0.3 || isTie(best.score, next?.score)) return null;
  // As near to the old point as the face allows.
  const nearest = attempt(() => surfacePoint(best.face, p));
  return nearest && pointOnFace2(best.face, nearest) ? { ...best, point: nearest } : best;
}

function candidate(
  face: KernelShape,
  stored: PickFingerprint,
  expected: Vec3,
  diagonal: number,
): HealedFace[] {
  if (surfaceType(face) !== stored.t) return [];
  let point = surfacePoint(face, expected);
  if (!pointOnFace2(face, point)) point = faceCentre(face);
  if (dot(normalAt(face, point), stored.d) < 0.97) return [];
  return [{ face, point, score: dist(point, expected) / diagonal }];
}

/** True when the point lies within the bounds of the face. */
export const pointOnFace2 = (face: KernelShape, p: Vec3): boolean =>
  (attempt(() => distanceTo(face, p)) ?? 0) < 0.001;
