// The smooth faces that the triangles of a body make, and erasing some of them.
import { sizeOr, warnLost } from '../../evaluation';
import type { Vec3 } from '../../../../base/vec';
import {
  eraseAndFill,
  meshArea,
  meshVolume,
  nearestTriangle,
  piecesOf,
  segmentMesh,
  subMesh,
  triangleAt,
  type TriMesh,
  weld,
} from '../../../meshops';
import { existingBody } from '../../bodies';
import { shapeFromTriangles } from '../../occt';
import { findFaceAt, missing, notedOf } from '../../picks';
import type { BodyRecord, KernelShape, MeshFaceGroups } from '../../types';
import { pointsIn } from '../../references';
import { feature } from '../registry';
import { setMesh, skinOf, WORKING_TOLERANCE } from './edits';

declare module '../../types' {
  interface FeatureFields {
    facegroups: { angle?: number; minTris?: number; gtype?: string };
    erasefill: { points: Vec3[]; fill?: boolean; angle?: number };
  }
}

function groupsOf(shape: KernelShape, angle: number, minTris: number): MeshFaceGroups {
  const loose = skinOf(shape);
  const { pos, idx } = weld(loose.pos, loose.idx, 1e-4);
  return { pos, idx, ...segmentMesh(pos, idx, angle, minTris), shape, angle, minTris };
}

/** The groups of a body as it is now: it may have been moved or cut since they were made. */
export function faceGroupsOf(body: BodyRecord): MeshFaceGroups | undefined {
  const made = body.meshGroups;
  if (made && made.shape !== body.shape) body.meshGroups = groupsOf(body.shape, made.angle, made.minTris);
  return body.meshGroups;
}

feature('facegroups', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  body.meshGroups = groupsOf(body.shape, sizeOr(f.angle, 20, 'angle'), Math.max(1, Number(f.minTris) || 1));
  body.mesh = true;
});

feature('erasefill', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const picked = pointsIn(f.points, 'p');
  // Those of a mesh that was moved go with it.
  const points = picked.flatMap(p => {
    const found = findFaceAt([body], p);
    return found || !notedOf(p, 'f') ? [found?.point ?? p] : [];
  });
  if (points.length && points.length < picked.length)
    warnLost(missing(picked.length - points.length, 'faces'));
  if (!points.length) throw new Error('Click the faces (or face groups) to erase');
  const groups = faceGroupsOf(body) ?? groupsOf(body.shape, sizeOr(f.angle, 20, 'angle'), 1);
  const { pos, idx, gid } = groups;
  // On a large triangle the centroid of a neighbouring face may be nearer than its own.
  const under = (p: Vec3) => {
    const t = triangleAt(groups, p, 5 * WORKING_TOLERANCE);
    return t < 0 ? nearestTriangle(pos, idx, p) : t;
  };
  const groupsPicked = new Set(points.map(p => gid[under(p)]));
  const erased = new Set([...gid.keys()].filter(t => groupsPicked.has(gid[t])));
  if (erased.size === gid.length) throw new Error('That would erase the whole mesh');
  const rest = withoutLeaves(eraseAndFill(pos, idx, erased, f.fill !== false), f.fill !== false);
  // Without its outer walls a tray is the block that would fit into it.
  if (f.fill !== false && meshVolume({ pos, idx }) > 0 && meshVolume(rest) < 0)
    throw new Error('Without these faces the hollow of this body would become solid — erase fewer of them');
  setMesh(body, shapeFromTriangles(rest.pos, rest.idx));
});

/** A floor whose walls were erased is closed by a lid right on it: both together enclose nothing. */
function withoutLeaves(mesh: TriMesh, isFilled: boolean): TriMesh {
  const pieces = isFilled ? piecesOf(mesh.idx) : [];
  if (pieces.length < 2) return mesh;
  const isLeaf = (piece: number[]) =>
    Math.abs(meshVolume(mesh, piece)) < 1e-4 * meshArea(subMesh(mesh, piece));
  const kept = pieces.filter(piece => !isLeaf(piece));
  return kept.length && kept.length < pieces.length ? subMesh(mesh, kept.flat()) : mesh;
}
