// What is noted of a picked face or edge, so that it can be found again when the model has changed.
import { roundTo } from '../../../base/numbers';
import { add, cross, dot, m4Inverse, m4Pt, near3, norm, scale, type Vec3 } from '../../../base/vec';
import { type CurrentFeature, evaluation } from '../evaluation';
import {
  attempt,
  type Bounds,
  bounds,
  centredFrame,
  curveType,
  edgeDir,
  facesByEdge,
  normalAt,
  originsOf,
  surfaceType,
} from '../occt';
import type { KernelShape, PickFingerprint } from '../types';
import { edgesNamed, facesNamed, nameText, namesAround, namesAtEnds } from './names';
import { edgeMid, facesNear, isNear } from './near';

type Neighbours = NonNullable<PickFingerprint['a']>;
type Lasting = Pick<PickFingerprint, 'w' | 'v' | 'o' | 'i' | 'c'>;

const rounded = (v: Vec3, digits: number): Vec3 => v.map(x => roundTo(x, digits)) as Vec3;

/** The text under which the fingerprint of a picked point is kept. */
export const pickKey = (p: Vec3): string => rounded(p, 4).join(',');

/** What was noted of a point when it was picked, or at a rebuild since. */
export function notedOf(p: Vec3, kind: 'e' | 'f'): PickFingerprint | undefined {
  const found = evaluation.CUR?.f.refs?.[pickKey(p)];
  return found?.k === kind ? found : undefined;
}

/** Where a point lies in a box, from 0 to 1 along each axis. */
export const placeIn = ([min, max]: Bounds, p: Vec3): Vec3 =>
  p.map((v, i) => (max[i] - min[i] > 1e-9 ? (v - min[i]) / (max[i] - min[i]) : 0.5)) as Vec3;

/** `picked` is the point as the record has it, where the edge was found at another one. */
export const noteEdge = (p: Vec3, edge: KernelShape, shape: KernelShape, picked = p): void =>
  note(
    p,
    picked,
    () => edgePrint(edge, shape),
    () => lastingEdge(edge, shape),
  );

export const noteFace = (p: Vec3, face: KernelShape, shape: KernelShape, picked = p): void =>
  note(
    p,
    picked,
    () => facePrint(p, face, shape),
    () => lastingFace(p, face, shape),
  );

const placeOf = (edge: KernelShape, shape: KernelShape): Vec3 =>
  rounded(placeIn(bounds(shape), edgeMid(edge)), 9);

const edgePrint = (edge: KernelShape, shape: KernelShape): PickFingerprint => ({
  k: 'e',
  n: placeOf(edge, shape),
  d: rounded(edgeDir(edge), 5),
  t: curveType(edge),
  a: facesAt(shape, edgeMid(edge), edge),
});

function lastingEdge(edge: KernelShape, shape: KernelShape): Lasting {
  const sides = shape.faceted ? [] : (facesByEdge(shape).get(edge) ?? []);
  const w = sides.map(nameText);
  if (!w.length || w.includes('')) return {};
  const isOnly = edgesNamed(shape, w).edges.length < 2;
  const inner = isInner(edge, sides) ? { i: true } : {};
  return { w, o: placeOf(edge, shape), ...inner, ...(!isOnly && { v: namesAtEnds(shape, edge) }) };
}

const facePrint = (p: Vec3, face: KernelShape, shape: KernelShape): PickFingerprint => ({
  k: 'f',
  n: rounded(placeIn(bounds(shape), p), 9),
  d: rounded(normalAt(face, p), 5),
  t: surfaceType(face),
});

function lastingFace(p: Vec3, face: KernelShape, shape: KernelShape): Lasting {
  const w = shape.faceted ? '' : nameText(face);
  if (!w) return {};
  const isOnly = facesNamed(shape, w).faces.size < 2;
  const o = rounded(m4Pt(m4Inverse(centredFrame(frameOf(face, w)!)), p), 9);
  return { w: [w], o, c: true, ...(!isOnly && { v: namesAround(shape, face) }) };
}

/** For whoever keeps a pick in a form of its own. */
export const printOf = (p: Vec3, part: KernelShape, shape: KernelShape, isEdge: boolean): PickFingerprint =>
  isEdge
    ? { ...edgePrint(part, shape), ...lastingEdge(part, shape) }
    : { ...facePrint(p, part, shape), ...lastingFace(p, part, shape) };

/** The frame of the feature whose name stands first. */
export const frameOf = (face: KernelShape, text: string) =>
  originsOf(face).find(({ name }) => name === text.split('+')[0])?.frame;

function note(p: Vec3, picked: Vec3, look: () => PickFingerprint, last: () => Lasting): void {
  if (!evaluation.CUR) return;
  const now = attempt(look);
  if (!now) return;
  const noted = notedOf(picked, now.k);
  const lasting = noted?.w ? kept(noted) : (attempt(last) ?? {});
  const { refs } = evaluation.CUR;
  if (noted && refs[pickKey(picked)] === noted) delete refs[pickKey(picked)];
  refs[pickKey(p)] = { ...now, ...lasting };
}

/** A lost pick keeps its names: what it means may come back. */
export function keepLost(p: Vec3, noted: PickFingerprint): void {
  const current = evaluation.CUR;
  if (!current) return;
  current.refs[pickKey(p)] ??= noted;
  (current.lost ??= []).push(p);
}

/** For dialogs, which show a pick at each of its pieces. They may be on several bodies, and be asked for again. */
export function notePieces(p: Vec3, places: readonly Vec3[]): void {
  if (!evaluation.CUR) return;
  const known = ((evaluation.CUR.pieces ??= {})[pickKey(p)] ??= []);
  known.push(...places.filter(place => !known.some(other => near3(other, place, 1e-3))));
}

/** Picks that were found on no body: nothing new is noted of them. */
export const lostPicks = ({ f, refs, lost = [] }: CurrentFeature): Vec3[] =>
  lost.filter((p, i) => refs[pickKey(p)] === f.refs?.[pickKey(p)] && lost.indexOf(p) === i);

const kept = ({ w, v, o, i, c }: PickFingerprint): Lasting => ({
  w,
  ...(v && { v }),
  ...(o && { o }),
  ...(i && { i }),
  ...(c && { c }),
});

/** Far enough from an edge to tell on which side of it a face lies. */
const ASIDE = 0.01;

/** Whether the solid has an inner corner at an edge between two faces. */
export function isInner(edge: KernelShape, [face, other]: readonly KernelShape[]): boolean {
  if (!other) return false;
  const mid = edgeMid(edge);
  const way = norm(cross(normalAt(face, mid), edgeDir(edge)));
  const isThere = isNear(face, add(mid, scale(way, ASIDE)), ASIDE / 4);
  return dot(way, normalAt(other, mid)) * (isThere ? 1 : -1) > 1e-6;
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
