// The faces of constraints and loads: how a pick is stored, and how it is found again in a model that was
// opened anew or has changed.
import type { BufferGeometry } from 'three';
import { cornersOf, displayedBody, distinctFaces, faceGroup } from '../../app/display/displayed-body';
import { nearestGroup } from '../../app/selection/nearest';
import { keptFaces, meshMove, refOf } from '../../app/selection/kept';
import type { SelectionItem } from '../../app/selection/types';
import { dot, m4Dir, m4Pt, type Mat4 } from '../../base/vec';
import { pointTriDist, type Soup } from '../../engine/fem/mesh/near';
import { facetAt, facetsOf } from '../../engine/fem/study/faces';
import type { StudyFace } from '../../engine/fem/study/types';
import type { FaceGroup } from '../../engine/kernel/types';
import type { DisplayedBody } from '../../viewer/types';

export type FacePick = SelectionItem & { kind: 'face' };
export interface FoundFace {
  body: DisplayedBody;
  group: FaceGroup;
}

/** A curved face that is meshed anew lies a little beside its old triangles. */
const SAME_PLACE = 0.2;

/** An attribute for each corner of each triangle: of all, or of those given. */
export function byCorner(
  geometry: BufferGeometry,
  name: string,
  corners: ArrayLike<number> | undefined = geometry.index?.array,
): Float64Array {
  const attribute = geometry.getAttribute(name);
  if (!corners) return Float64Array.from(attribute.array);
  return new Float64Array(3 * corners.length).map((_, i) =>
    attribute.getComponent(corners[Math.floor(i / 3)], i % 3),
  );
}

const soupOf = ({ body, group }: FoundFace): Soup =>
  byCorner(body.mesh.geometry, 'position', cornersOf(body, group));

function markOf(found: FoundFace): StudyFace['mark'] {
  const { centre, normal } = facetsOf(soupOf(found)).reduce((best, facet) =>
    facet.area > 1.001 * best.area ? facet : best,
  );
  const all = distinctFaces(found.body);
  const index = all.findIndex(group => (group.region ?? group) === (found.group.region ?? found.group));
  return { at: centre, normal, index, of: all.length };
}

const shownFace = ({ body: key, faceId }: Pick<FacePick, 'body' | 'faceId'>): FoundFace[] => {
  const body = faceId === null ? undefined : displayedBody(key);
  const group = body && faceGroup(body, faceId);
  return group ? [{ body, group }] : [];
};

/** All pieces of a face, the nearest first. */
function piecesOf(face: StudyFace | FacePick): FoundFace[] {
  const named = keptFaces(face);
  if (named) return named.flatMap(shownFace);
  const found = shownFace(face)[0] ?? faceAtMark(face);
  return found ? [found] : [];
}

export const findFace = (face: StudyFace | FacePick): FoundFace | undefined => piecesOf(face)[0];

const markNow = ({ mark }: StudyFace, move?: Mat4): StudyFace['mark'] =>
  mark && move ? { ...mark, at: m4Pt(move, mark.at), normal: m4Dir(move, mark.normal) } : mark;

/** As older studies know it, and those on meshes. */
function faceAtMark(face: StudyFace | FacePick): FoundFace | undefined {
  const body = displayedBody(face.body);
  if (!body) return undefined;
  const move = meshMove(face);
  const mark = markNow(face as StudyFace, move);
  const place = mark?.at ?? (move ? m4Pt(move, face.point) : face.point);
  const near = nearestGroup([{ ...body, visible: true }], place, SAME_PLACE);
  const there = near ? { body, group: faceGroup(body, near.faceId)! } : undefined;
  if (!mark) return there;
  if (there && facesAlike(soupOf(there), mark)) return there;
  // The body has other sizes now, but is built as before.
  const all = distinctFaces(body);
  const moved = all.length === mark.of && all[mark.index] ? { body, group: all[mark.index] } : undefined;
  return moved && facetsOf(soupOf(moved)).some(({ normal }) => dot(normal, mark.normal) > 0.9)
    ? moved
    : undefined;
}

function facesAlike(tris: Soup, { at, normal }: NonNullable<StudyFace['mark']>): boolean {
  for (let t = 0; t < tris.length; t += 9)
    if (pointTriDist(...at, tris, t) <= SAME_PLACE && dot(facetAt(tris, t / 9).normal, normal) > 0.9)
      return true;
  return false;
}

export function storedFace(pick: FacePick): StudyFace {
  const found = findFace(pick);
  const ref = refOf(pick);
  return structuredClone({
    ...pick,
    faceId: null,
    ...(found && { mark: markOf(found) }),
    ...(ref && { ref }),
  });
}

/** For a dialog. Those that are gone stay in the list, and count again when the face is back. */
export const picksOf = (faces: StudyFace[]): FacePick[] =>
  faces.map(face => ({ ...face, faceId: findFace(face)?.group.faceId ?? null }));

/** All pieces of all faces, each once, however often it was picked. */
export function foundFaces(faces: (StudyFace | FacePick)[]): FoundFace[] {
  const found = faces.flatMap(piecesOf);
  return [...new Map(found.map(one => [one.group.region ?? one.group, one])).values()];
}

export const faceTris = (faces: (StudyFace | FacePick)[]): Soup =>
  new Float64Array(foundFaces(faces).flatMap(found => Array.from(soupOf(found))));
