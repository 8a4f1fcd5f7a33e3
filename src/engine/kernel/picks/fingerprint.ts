// What is noted of a picked face or edge, so that it can be found again when the model has changed.
import { roundTo } from '../../../base/numbers';
import { dot, type Vec3 } from '../../../base/vec';
import { evaluation } from '../evaluation';
import { attempt, type Bounds, curveType, edgeDir, normalAt, surfaceType } from '../occt';
import type { KernelShape, PickFingerprint } from '../types';
import { edgeMid, facesNear } from './near';

type Neighbours = NonNullable<PickFingerprint['a']>;

const rounded = (v: Vec3, digits: number): Vec3 => v.map(x => roundTo(x, digits)) as Vec3;

/** The text under which the fingerprint of a picked point is kept. */
export const pickKey = (p: Vec3): string => rounded(p, 4).join(',');

/** Where a point lies in a box, from 0 to 1 along each axis. */
export const placeIn = ([min, max]: Bounds, p: Vec3): Vec3 =>
  p.map((v, i) => (max[i] - min[i] > 1e-9 ? (v - min[i]) / (max[i] - min[i]) : 0.5)) as Vec3;

export function noteEdge(p: Vec3, edge: KernelShape, shape: KernelShape, box: Bounds): void {
  note(p, () => ({
    k: 'e',
    n: rounded(placeIn(box, edgeMid(edge)), 9),
    d: rounded(edgeDir(edge), 5),
    t: curveType(edge),
    a: facesAt(shape, edgeMid(edge), edge),
  }));
}

export function noteFace(p: Vec3, face: KernelShape, box: Bounds): void {
  note(p, () => ({
    k: 'f',
    n: rounded(placeIn(box, p), 9),
    d: rounded(normalAt(face, p), 5),
    t: surfaceType(face),
  }));
}

function note(p: Vec3, make: () => PickFingerprint): void {
  if (!evaluation.CUR) return;
  const fingerprint = attempt(make);
  if (fingerprint) evaluation.CUR.refs[pickKey(p)] = fingerprint;
}

/** Normals and types of the faces through a point, which may be one of an edge. */
export const facesAt = (shape: KernelShape, p: Vec3, edge?: KernelShape): Neighbours =>
  [...facesNear(shape, p, 0.0001, edge)].flatMap(
    face => attempt(() => [{ d: rounded(normalAt(face, p), 5), t: surfaceType(face) }]) ?? [],
  );

export function sameNeighbours(a: Neighbours, b: Neighbours): boolean {
  const within = (some: Neighbours, all: Neighbours) =>
    some.every(x => all.some(y => x.t === y.t && dot(x.d, y.d) > 0.9));
  return a.length === b.length && within(a, b) && within(b, a);
}
