import { m4Pt, type Vec3 } from '../../base/vec';
import type { FaceGroup } from '../../engine/kernel/types';
import type { DisplayedBody } from '../../viewer/types';
import { A } from '../state';

/** The body as the view shows it; undefined while it is not shown, or there is no view. */
export const displayedBody = (key: string | null | undefined): DisplayedBody | undefined =>
  A.viewer?.bodies.find(body => body.key === key);

/** Where a point of the design is seen: driven joints show their parts elsewhere. */
export function seenOn(key: string | null | undefined, p: Vec3): Vec3 {
  const away = displayedBody(key)?.away;
  return away ? m4Pt(away, p) : p;
}

/** The body that a finished sketch lies on, and is seen with. One that was moved since has left it behind. */
export function bodyUnder(sketch: string): DisplayedBody | undefined {
  const [key] = A.result.notes[sketch]?.home ?? [];
  const placeOf = (id: string | null) => A.features.findIndex(f => f.id === id);
  const moves = A.result.bodies.find(body => body.key === key)?.moves ?? [];
  return moves.some(({ by }) => placeOf(by) > placeOf(sketch)) ? undefined : displayedBody(key);
}

const groupsById = new WeakMap<FaceGroup[], Map<number | null, FaceGroup>>();

/** The triangles that show a face. */
export function faceGroup({ faceGroups }: DisplayedBody, faceId: number | null): FaceGroup | undefined {
  let byId = groupsById.get(faceGroups);
  if (!byId) groupsById.set(faceGroups, (byId = new Map(faceGroups.map(group => [group.faceId, group]))));
  return byId.get(faceId);
}

/** Vertex numbers, three a triangle. A facet of a mesh body stands for its whole smooth region. */
export const cornersOf = (body: DisplayedBody, { start, count, region }: FaceGroup): number[] =>
  region?.idx ?? [...(body.mesh.geometry.index?.array.subarray(start, start + count) ?? [])];

/** The facets of a smooth region count once, as the first of them. */
export function distinctFaces({ faceGroups }: DisplayedBody): FaceGroup[] {
  const faces = new Map<object, FaceGroup>();
  for (const group of faceGroups)
    if (!faces.has(group.region ?? group)) faces.set(group.region ?? group, group);
  return [...faces.values()];
}
