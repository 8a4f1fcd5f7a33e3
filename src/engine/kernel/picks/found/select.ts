// Turns what a feature says about edges or faces (picked points, or a rule such as "top") into a
// test, and finds the bodies that it speaks of.
import { addTo } from '../../../../base/maps';
import { dist, sub, type Vec3 } from '../../../../base/vec';
import { findBody, kinOf } from '../../bodies/find';
import { evaluation, warnLost } from '../../evaluation';
import {
  bounds,
  curveType,
  edgesOf,
  faceCentre,
  facesOf,
  hashOf,
  isFlatFace,
  normalAt,
  pointsOnEdge,
  sameShape,
  seamIds,
} from '../../occt';
import type { BodyRecord, KernelShape } from '../../types';
import { edgesByName, edgesOnBodies, namedPick, pointOn } from './by-name';
import {
  edgeAtPoint,
  faceOnMesh,
  findFaceAt,
  type FoundFace,
  follow,
  followEdge,
  onMovedMesh,
  piecesFrom,
} from './find';
import { keepLost, missing, noteEdge, noteFace, noteFacePieces, notePieces } from '../noted/fingerprint';
import { healEdge, healFace } from './heal';
import { edgeMid, facesNear } from '../near/near';

export interface Rule {
  select?: string;
}
export type Selection = readonly unknown[] | Rule | null | undefined;
export type ShapeTest = (part: KernelShape) => boolean;

const isPoint = (v: unknown): v is Vec3 => Array.isArray(v) && v.length === 3;

export interface PickedEdges {
  chosen: KernelShape[];
  /** How many of the picks were found. One may mean several edges. */
  count: number;
  has: ShapeTest;
}
const picked = new WeakMap<KernelShape, Map<string, PickedEdges>>();

/** The edges at the points of a selection. */
export function pickEdges(selection: readonly unknown[], shape: KernelShape, heal: boolean): PickedEdges {
  if (heal) return searchEdges(selection, shape, true);
  // The same selection is asked for by the choice of the body and by the feature itself.
  let known = picked.get(shape);
  if (!known) picked.set(shape, (known = new Map()));
  const names = selection.map(p => {
    const noted = isPoint(p) && namedPick(p, 'e');
    return noted && [noted.w, noted.piece];
  });
  const key = JSON.stringify([selection, names]);
  let found = known.get(key);
  if (!found) known.set(key, (found = searchEdges(selection, shape, false)));
  return found;
}

function searchEdges(selection: readonly unknown[], shape: KernelShape, heal: boolean): PickedEdges {
  const found = selection.filter(isPoint).map(p => edgesAtPick(p, shape, heal));
  const chosen = found.flat();
  return { chosen, count: found.filter(edges => edges.length).length, has: memberOf(chosen) };
}

/** With `heal`, the record is told of edges that lie elsewhere now. */
function edgesAtPick(p: Vec3, shape: KernelShape, heal: boolean): KernelShape[] {
  const noted = namedPick(p, 'e', shape);
  if (noted) {
    const edges = edgesByName(shape, noted, p, heal);
    if (heal && edges.length) {
      followEdge(p, edges, shape);
      notePieces(p, edges.map(edgeMid));
    } else if (heal) keepLost(p, noted);
    return edges;
  }
  const found = edgeAtPoint(shape, p, edge => !isSeam(shape, edge));
  if (!found && isOnSeam(shape, p)) return [];
  if (found && heal) noteEdge(p, found, shape);
  const edge = found ?? (heal ? healEdge(p, shape, bounds(shape)) : null);
  return edge ? [edge] : [];
}

/** Whether a point means the line at which a round face closes, which can be neither rounded nor cut off. */
export const isOnSeam = (shape: KernelShape, p: Vec3): boolean =>
  !namedPick(p, 'e', shape) &&
  !edgeAtPoint(shape, p, edge => !isSeam(shape, edge)) &&
  !!edgeAtPoint(shape, p);

const isSeam = (shape: KernelShape, edge: KernelShape): boolean => seamIds(shape).has(hashOf(edge));

function memberOf(shapes: readonly KernelShape[]): ShapeTest {
  const hashes = new Set(shapes.map(hashOf));
  return part => hashes.has(hashOf(part)) && shapes.some(other => sameShape(other, part));
}

export function edgePredicate(
  selection: Selection,
  shape?: KernelShape | null,
  options: { heal?: boolean } = {},
): ShapeTest {
  if (shape?.faceted?.dense) return () => false;
  if (!Array.isArray(selection)) return edgeRule((selection as Rule)?.select, shape);
  if (!shape || !edgesOf(shape).length) return () => false;
  return pickEdges(selection, shape, !!evaluation.CUR && options.heal !== false).has;
}

function edgeRule(rule: string | undefined, shape?: KernelShape | null): ShapeTest {
  if (rule === 'circular') return edge => curveType(edge) === 'CIRCLE';
  if (rule === 'vertical')
    return edge => {
      const [a, b] = pointsOnEdge(edge, [0, 1]);
      const [x, y] = sub(b, a);
      return dist(a, b) > 1e-6 && Math.abs(x) < 1e-6 && Math.abs(y) < 1e-6;
    };
  if (rule === 'horizontal') return edge => isLevel(edge, edgeMid(edge)[2], 1e-6);
  if ((rule === 'top' || rule === 'bottom') && shape) {
    const [min, max] = bounds(shape);
    const tolerance = 0.0001 * Math.max(1, max[2] - min[2]);
    return edge => isLevel(edge, rule === 'top' ? max[2] : min[2], tolerance);
  }
  return () => true;
}

const isLevel = (edge: KernelShape, height: number, tolerance: number): boolean =>
  pointsOnEdge(edge, [0, 0.5, 1]).every(p => Math.abs(p[2] - height) < tolerance);

/** The faces of a selection on a body, and on the others that it came apart into. Only an empty list may choose none. */
export function pickFaces(
  selection: Selection,
  body: BodyRecord,
  kin: readonly BodyRecord[] = [body],
): Map<BodyRecord, KernelShape[]> {
  const chosen = new Map<BodyRecord, KernelShape[]>();
  if (!Array.isArray(selection)) {
    const faces = facesOf(body.shape).filter(faceRule((selection as Rule)?.select ?? 'top', body.shape));
    if (!faces.length) throw new Error('The body has no flat face there — pick the faces to open');
    return chosen.set(body, faces);
  }
  if (!selection.length) return chosen.set(body, []);
  const found = selection.filter(isPoint).map(p => facesAtPick(p, body, kin));
  const lost = found.filter(faces => !faces.length).length;
  if (lost === found.length)
    throw new Error('The picked faces are no longer there — edit this feature and pick them again');
  if (lost) warnLost(missing(lost, 'faces'));
  for (const one of found.flat())
    if (!chosen.get(one.body)?.includes(one.face)) addTo(chosen, one.body, one.face);
  return chosen;
}

type FaceOfBody = Pick<FoundFace, 'body' | 'face'>;

function facesAtPick(p: Vec3, body: BodyRecord, kin: readonly BodyRecord[]): FaceOfBody[] {
  const { shape } = body;
  const moved = faceOnMesh([body], p);
  const noted = namedPick(p, 'f', shape);
  if (moved && !noted) {
    follow(p, moved.point);
    noteFace(moved.point, moved.face, shape, p);
    return [moved];
  }
  if (noted) {
    const pieces = piecesFrom(kin, noted, p, moved);
    if (!pieces.length) {
      keepLost(p, noted);
      return [];
    }
    const [{ face, point }] = pieces;
    const now = pointOn(face, point, () => edgeMid(edgesOf(face)[0]));
    follow(p, now);
    noteFace(now, face, pieces[0].body.shape, p);
    noteFacePieces(p, pieces);
    return pieces;
  }
  const faces = [...facesNear(shape, p, 0.001)];
  if (faces.length) noteFace(p, faces[0], shape);
  if (faces.length || !evaluation.CUR) return faces.map(face => ({ body, face }));
  const healed = healFace(p, facesOf(shape), bounds(shape));
  if (!healed) return [];
  evaluation.CUR.remap.push([[...p], [...healed.point]]);
  noteFace(healed.point, healed.face, shape);
  return [{ body, face: healed.face }];
}

function faceRule(rule: string, shape: KernelShape): ShapeTest {
  if (rule !== 'top' && rule !== 'bottom') return () => false;
  const [min, max] = bounds(shape);
  const [height, up] = rule === 'top' ? [max[2], 1] : [min[2], -1];
  return face =>
    isFlatFace(face) && up * normalAt(face)[2] > 0.99 && Math.abs(faceCentre(face)[2] - height) < 0.0001;
}

/** The body that a face selection speaks of. */
export function bodyWithFaces(
  bodies: BodyRecord[],
  selection: Selection,
  key?: string | null,
): BodyRecord | null {
  if (key != null) return findBody(bodies, key);
  for (const p of Array.isArray(selection) ? selection.filter(isPoint) : []) {
    const found = findFaceAt(bodies, p);
    if (found) return found.body;
  }
  return findBody(bodies);
}

/** The one body that an edge selection speaks of. */
function bodyWithEdges(bodies: BodyRecord[], selection: Selection, key?: string | null): BodyRecord | null {
  if (key != null) return findBody(bodies, key);
  if (Array.isArray(selection) && selection.length)
    for (const heal of [false, true])
      for (const body of bodies.filter(b => !b.shape.faceted?.dense)) {
        const moves = evaluation.CUR?.remap.length ?? 0;
        if (edgesOf(body.shape).some(edgePredicate(selection, body.shape, { heal }))) return body;
        evaluation.CUR?.remap.splice(moves);
      }
  return findBody(bodies);
}

export interface EdgeTarget {
  b: BodyRecord;
  sel: Selection;
}

/** The bodies whose edges a feature works on, each with its part of the selection. */
export function edgeTargets(bodies: BodyRecord[], selection: Selection, key?: string | null): EdgeTarget[] {
  const whole = (b: BodyRecord | null): EdgeTarget[] => (b ? [{ b, sel: selection }] : []);
  const home = key == null ? null : findBody(bodies, key);
  if (key != null && (!home || !Array.isArray(selection))) return whole(home);
  if (!Array.isArray(selection)) {
    const passing = bodies.filter(
      b => !b.surface && !b.shape.faceted?.dense && edgesOf(b.shape).some(edgePredicate(selection, b.shape)),
    );
    return passing.length ? passing.flatMap(whole) : whole(findBody(bodies));
  }
  const found = (b: BodyRecord, sel: readonly unknown[]) => pickEdges(sel, b.shape, false).count;
  const among = home ? kinOf(bodies, home) : bodies;
  const points = selection.filter(isPoint).map(p => onMovedMesh(among, p));
  const holding = among.filter(b => found(b, points));
  const all = holding.find(b => found(b, points) === points.length);
  if (all && holding.length === 1) return [{ b: all, sel: points }];
  if (!holding.length) {
    const body = home ?? bodyWithEdges(bodies, points);
    return body ? [{ b: body, sel: points }] : [];
  }
  const first = all ? [all, ...holding.filter(b => b !== all)] : holding;
  return shareOut(bodies, first, points, (b, p) => !!found(b, [p]));
}

/** Of the bodies that hold an edge, the first; all that came apart from it when the edge came apart with them. */
function holdersOf(p: Vec3, holding: BodyRecord[], bodies: BodyRecord[]): BodyRecord[] {
  const noted = namedPick(p, 'e');
  if (holding.length < 2 || !noted) return holding.slice(0, 1);
  const found = edgesOnBodies([...new Set([...holding, ...bodies])], noted, p);
  return holding.filter(b => found.some(({ body }) => body === b));
}

function shareOut(
  bodies: BodyRecord[],
  holding: BodyRecord[],
  points: Vec3[],
  holds: (b: BodyRecord, p: Vec3) => boolean,
): EdgeTarget[] {
  const shares = new Map<BodyRecord, Vec3[]>();
  const give = (b: BodyRecord, ...ps: Vec3[]) => shares.set(b, [...(shares.get(b) ?? []), ...ps]);
  const lost: Vec3[] = [];
  for (const p of points) {
    const holders = holdersOf(
      p,
      holding.filter(b => holds(b, p)),
      bodies,
    );
    for (const body of holders) give(body, p);
    if (!holders.length) lost.push(p);
  }
  if (lost.length) {
    const body = shares.size === 1 ? [...shares.keys()][0] : bodyWithEdges(bodies, lost);
    if (body) give(body, ...lost);
  }
  return [...shares].map(([b, sel]) => ({ b, sel }));
}
