// An edge that is projected into a sketch again gives the same curve as before, wherever it lies now: what was made
// from the areas around that curve goes on.
import { cross, type Vec2, type Vec3 } from '../../../base/vec';
import { crs, sub } from '../../../base/vec2';
import type { SketchEntity } from '../../sketchcore';
import { evaluation } from '../evaluation';
import { attempt, bordersOf, edgeDir, facesByEdge, normalAt } from '../occt';
import { edgeMid, facesNamed, facesNear, findPieces, fingerprintOf } from '../picks';
import { toLocal } from '../planes';
import type { BodyRecord, KernelShape, PickFingerprint, PlaneFrame, SketchFeature } from '../types';
import { type CurveSource, edgesOn, heightOver, isAt } from './projected';

type Refs = NonNullable<SketchFeature['refs']>;
type Curve = NonNullable<PickFingerprint['curve']>;

const KEY = 'edge@';

/** What a curve came from: an edge of the body, or the face whose section it is. */
interface Origin {
  body: BodyRecord;
  edge: KernelShape;
  part: KernelShape;
  kind: 'edge' | 'face';
  faces: readonly KernelShape[];
}

function originOf({ source }: SketchEntity, plane: PlaneFrame, bodies: readonly BodyRecord[]): Origin | null {
  const body = source && bodies.find(({ key }) => key === source.body);
  const edge = body && edgeOf(source, plane, body);
  if (!edge) return null;
  if (!source.cut) return { body, edge, part: edge, kind: 'edge', faces: facesByEdge(body.shape).get(edge)! };
  const faces = [...facesNear(body.shape, edgeMid(edge), 1e-4)];
  return faces.length === 1 ? { body, edge, part: faces[0], kind: 'face', faces } : null;
}

/** The edge that a curve was projected from, while both are in their places. */
function edgeOf(source: CurveSource, plane: PlaneFrame, { shape }: BodyRecord): KernelShape | undefined {
  const all = edgesOn(shape, plane, source.cut);
  if (!all) return undefined;
  const there = all.flatMap(({ edge, place }) => (isAt(source, place) ? [edge] : []));
  // Over and under each other they look alike. Older curves do not know their height: most are of the sketch's own face.
  const level = there.filter(edge => Math.abs(heightOver(edge, plane) - (source.up ?? 0)) < 1e-3);
  const [edge, other] = source.up === undefined && there.length === 1 ? there : level;
  return other ? undefined : edge;
}

/** Of each face at an edge the side of a curve on which it lies, as the sketch sees it. */
function sidesOf(e: SketchEntity, { edge, kind }: Origin, faces: readonly KernelShape[], plane: PlaneFrame) {
  const flat = (v: Vec3): Vec2 => toLocal({ ...plane, o: [0, 0, 0] }, v);
  const [way, mid] = [edgeDir(edge), edgeMid(edge)];
  const along = flat(way);
  const isBack =
    e.t === 'line'
      ? along[0] * (e.b[0] - e.a[0]) + along[1] * (e.b[1] - e.a[1]) < 0
      : (e.t === 'arc' || e.t === 'circle') && crs(sub(toLocal(plane, mid), e.c), along) < 0;
  const offBy = (v: Vec3) => crs(along, flat(v)) / Math.hypot(...along);
  return faces.map(face => {
    const n = normalAt(face, mid);
    // A section has the solid behind its face.
    const turn =
      kind === 'face'
        ? -1
        : bordersOf(face).reduce((sum, border) => sum + (border.edge === edge ? border.way : 0), 0);
    const off = offBy(kind === 'face' ? n : cross(n, way));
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
  const origin = originOf(e, plane, bodies);
  if (!origin) return undefined;
  const { body, edge, part, kind, faces } = origin;
  const p = edgeMid(edge);
  const print = fingerprintOf(body.shape, kind, part, p);
  if (!print?.w) return undefined;
  return {
    ...print,
    curve: { id: e.id, t: e.t, sides: sidesOf(e, origin, faces, plane), body: body.key, p },
  };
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
    if (!curve || !isFree(curve.id)) return [];
    // Of an edge that has come apart the nearest piece goes on as the curve, and the others are new.
    const [piece] = findPieces(bodies, curve.body, noted.k === 'e' ? 'edge' : 'face', curve.p, noted);
    return piece ? [{ curve, w: noted.w!, ...piece }] : [];
  });
  const named = curves.map(e => {
    const origin = originOf(e, plane, bodies);
    const found = known.filter(({ part }) => part === origin?.part);
    if (!origin || found.length !== 1 || found[0].curve.t !== e.t) return e;
    const [{ curve, w, body }] = found;
    const { faces } = origin;
    const first = facesNamed(body.shape, w[0]).faces;
    const inOrder = first.has(faces[0]) ? faces : faces.toReversed();
    return turnedAs(e, curve, sidesOf(e, origin, inOrder, plane)) ?? e;
  });
  // A face that is cut twice now gives two curves, and nothing says which of them is meant.
  return named.map((e, i) => (named.filter(({ id }) => id === e.id).length > 1 ? curves[i] : e));
}

/** Null where it would have its areas on other sides. */
function turnedAs(e: SketchEntity, { id, sides }: Curve, now: number[]): SketchEntity | null {
  const same = sides.map((side, i) => side * now[i]).filter(Boolean);
  if (!same.length || same.some(one => one !== same[0])) return null;
  if (same[0] > 0) return { ...e, id };
  if (e.t === 'line') return { ...e, id, a: e.b, b: e.a };
  return e.t === 'spline' ? { ...e, id, pts: e.pts.toReversed() } : null;
}
