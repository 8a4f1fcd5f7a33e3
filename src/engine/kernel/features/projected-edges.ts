// An edge that is projected into a sketch again gives the same curve as before, wherever it lies now: what was made
// from the areas around that curve goes on.
import { cross, type Vec2, type Vec3 } from '../../../base/vec';
import { crs, sub } from '../../../base/vec2';
import type { SketchEntity } from '../../sketchcore';
import { evaluation } from '../evaluation';
import { attempt, bordersOf, edgeDir, facesByEdge, normalAt } from '../occt';
import { edgeMid, facesNamed, findPieces, fingerprintOf } from '../picks';
import { toLocal } from '../planes';
import type { BodyRecord, KernelShape, PickFingerprint, PlaneFrame, SketchFeature } from '../types';
import { type CurveSource, edgesOn, heightOver, isAt } from './projected';

type Refs = NonNullable<SketchFeature['refs']>;
type Curve = NonNullable<PickFingerprint['curve']>;

const KEY = 'edge@';

/** The edge that a curve was projected from, while both are in their places. */
function edgeOf(source: CurveSource, plane: PlaneFrame, body?: BodyRecord): KernelShape | undefined {
  const all = body && !source.cut ? edgesOn(body.shape, plane) : undefined;
  if (!all) return undefined;
  const there = all.flatMap(({ edge, place }) => (isAt(source, place) ? [edge] : []));
  // Over and under each other they look alike. Older curves do not know their height: most are of the sketch's own face.
  const level = there.filter(edge => Math.abs(heightOver(edge, plane) - (source.up ?? 0)) < 1e-3);
  const [edge, other] = source.up === undefined && there.length === 1 ? there : level;
  return other ? undefined : edge;
}

/** Of each face at an edge the side of a curve on which it lies, as the sketch sees it. */
function sidesOf(e: SketchEntity, edge: KernelShape, faces: readonly KernelShape[], plane: PlaneFrame) {
  const flat = (v: Vec3): Vec2 => toLocal({ ...plane, o: [0, 0, 0] }, v);
  const [way, mid] = [edgeDir(edge), edgeMid(edge)];
  const along = flat(way);
  const isBack =
    e.t === 'line'
      ? along[0] * (e.b[0] - e.a[0]) + along[1] * (e.b[1] - e.a[1]) < 0
      : (e.t === 'arc' || e.t === 'circle') && crs(sub(toLocal(plane, mid), e.c), along) < 0;
  return faces.map(face => {
    const turn = bordersOf(face).reduce((sum, border) => sum + (border.edge === edge ? border.way : 0), 0);
    const off = crs(along, flat(cross(normalAt(face, mid), way))) / Math.hypot(...along);
    return Math.abs(off) > CLEAR ? Math.sign(off) * turn * (isBack ? -1 : 1) : 0;
  });
}

/** A face that stands steeper on the sketch lies on neither side. */
const CLEAR = 0.3;

/** Notes the edges of new curves. Those of curves that were deleted stay, too: they may be projected again. */
export function noteEdges(f: SketchFeature, plane: PlaneFrame, bodies: readonly BodyRecord[]): void {
  const current = evaluation.CUR;
  if (current?.f !== f) return;
  for (const [key, noted] of Object.entries(f.refs ?? {})) if (noted.curve) current.refs[key] = noted;
  for (const e of f.entities ?? []) {
    const key = KEY + e.id;
    if (!e.proj || !e.source || current.refs[key]) continue;
    const noted = attempt(() => noteOf(e, plane, bodies));
    if (noted) current.refs[key] = noted;
  }
}

function noteOf(
  e: SketchEntity,
  plane: PlaneFrame,
  bodies: readonly BodyRecord[],
): PickFingerprint | undefined {
  const body = bodies.find(({ key }) => key === e.source.body);
  const edge = edgeOf(e.source, plane, body);
  if (!edge) return undefined;
  const p = edgeMid(edge);
  const print = fingerprintOf(body!.shape, 'edge', edge, p);
  if (!print?.w) return undefined;
  const sides = sidesOf(e, edge, facesByEdge(body!.shape).get(edge)!, plane);
  return { ...print, curve: { id: e.id, t: e.t, sides, body: body!.key, p } };
}

/** Curves as they are projected, by the names of those that their edges gave before. `isFree` tells which of these may come back. */
export function asBefore(
  curves: SketchEntity[],
  refs: Refs,
  plane: PlaneFrame,
  bodies: readonly BodyRecord[],
  isFree: (id: string) => boolean,
): SketchEntity[] {
  const known = Object.values(refs).flatMap(noted => {
    const { curve } = noted;
    const pieces = curve && isFree(curve.id) ? findPieces(bodies, curve.body, 'edge', curve.p, noted) : [];
    return pieces.length === 1 ? [{ curve: curve!, w: noted.w!, ...pieces[0] }] : [];
  });
  return curves.map(e => {
    const edge =
      e.source &&
      edgeOf(
        e.source,
        plane,
        bodies.find(({ key }) => key === e.source.body),
      );
    const found = edge ? known.filter(({ part }) => part === edge) : [];
    if (found.length !== 1) return e;
    const [{ curve, w, body }] = found;
    const named = facesNamed(body.shape, w[0]).faces;
    const faces = facesByEdge(body.shape).get(edge!)!;
    const inOrder = named.has(faces[0]) ? faces : faces.toReversed();
    return (e.t === curve.t && turnedAs(e, curve, sidesOf(e, edge!, inOrder, plane))) || e;
  });
}

/** Null where it would have its areas on other sides. */
function turnedAs(e: SketchEntity, { id, sides }: Curve, now: number[]): SketchEntity | null {
  const same = sides.map((side, i) => side * now[i]).filter(Boolean);
  if (!same.length || same.some(one => one !== same[0])) return null;
  if (same[0] > 0) return { ...e, id };
  if (e.t === 'line') return { ...e, id, a: e.b, b: e.a };
  return e.t === 'spline' ? { ...e, id, pts: e.pts.toReversed() } : null;
}
