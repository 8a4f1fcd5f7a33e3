// Faces extended up to a plane or another face, and trimmed back to it where they lie beyond it.
import { warn } from '../../../evaluation';
import { pickGone } from '../../../missing';
import { add, cross, dist, dot, len, mid, scale, sub, type Vec3 } from '../../../../../base/vec';
import { halfSpace, namedPlane } from '../../../bodies';
import {
  bounds,
  boxBetween,
  common,
  cut,
  distance,
  distanceTo,
  edgesOf,
  extrude,
  fuse,
  isFlatFace,
  normalAt,
  solidsOf,
  translated,
  wayOfFace,
} from '../../../occt';
import { findFaceAt, type FoundFace } from '../../../picks';
import { planeFromNormal } from '../../../planes';
import type { BodyRecord, KernelShape, PlaneFrame } from '../../../types';
import { eachOnce, piecesOf } from '../../picked';
import { GAP_LEFT, leavesRim, RIM_LEFT, withEndMoved } from './bent-end';
import { describeFeature, feature } from '../../registry';

declare module '../../../types' {
  interface FeatureFields {
    replaceface: { faces: (Vec3 | { p: Vec3; n?: Vec3 })[]; target: { plane?: string; p?: Vec3 } };
  }
}

/** A plane, or a point of a curved face with the normal there. */
interface Target {
  o: Vec3;
  n: Vec3;
  curved?: FoundFace;
}

const TOUCH = 1e-6;

describeFeature('replaceface', { wholeFaces: true });
feature('replaceface', (f, bodies, _sketches, ctx) => {
  const target = targetOf(f.target, bodies, ctx.planes);
  if (!f.faces?.length) throw new Error('Pick the faces to replace');
  for (const p of eachOnce(bodies, f.faces))
    for (const source of piecesOf(bodies, p)) source.body.shape = replaced(source, target);
});

function targetOf(
  given: { plane?: string; p?: Vec3 } | undefined,
  bodies: BodyRecord[],
  planes: Record<string, PlaneFrame>,
): Target {
  const plane = given?.plane ? namedPlane(given.plane, planes) : null;
  if (plane) return plane;
  if (!given?.p) throw new Error('Pick the target plane or flat face');
  const found = findFaceAt(bodies, given.p);
  if (!found) throw pickGone('Target face');
  const curved = isFlatFace(found.face) ? undefined : found;
  return { o: found.point, n: normalAt(found.face, found.point), curved };
}

function replaced(source: FoundFace, target: Target): KernelShape {
  const { body, face, point } = source;
  const n = normalAt(face, point);
  const height = dot(sub(target.o, point), n);
  const isLevel = !target.curved && len(cross(target.n, n)) < 1e-9 && Math.abs(height) > TOUCH;
  const whole = isLevel && leavesRim(body.shape, face, height) && withEndMoved(body.shape, face, height);
  if (whole) return whole;
  const reach = 4 * dist(...bounds(body.shape)) + 2 * Math.abs(dot(sub(target.o, point), target.n)) + 100;
  const way = scale(n, reach);
  const column = extrude(translated(face, scale(way, -1)), scale(way, 2));
  const beyond = regionBeyond(target, source, way, column);

  // Both columns go on behind other walls: only what starts at the face is added or taken away.
  const fromFace = (pieces: KernelShape) => solidsOf(pieces).filter(piece => distance(piece, face) < TOUCH);
  const added = fromFace(cut(wayOfFace(face, way), [beyond]));
  const farEnd = translated(face, way);
  if (added.some(piece => distance(piece, farEnd) < TOUCH))
    throw new Error('The target does not lie across the whole face — pick a larger one');
  const surplus = fromFace(common(wayOfFace(face, scale(way, -1)), [beyond]));
  const leavesOn = (pieces: KernelShape[], way: number) => {
    const edges = edgesOf(face).filter(edge => pieces.some(piece => distance(piece, edge) < TOUCH));
    return leavesRim(body.shape, face, way, edges);
  };
  if (leavesOn(surplus, -1)) warn(RIM_LEFT);
  if (leavesOn(added, 1)) warn(GAP_LEFT);
  const extended = added.length ? fuse([body.shape, ...added]) : body.shape;
  const shape = surplus.length ? cut(extended, surplus) : extended;
  if (!solidsOf(shape).length)
    throw new Error('The target lies behind the whole body — nothing would be left');
  return shape;
}

/** The space on the far side of the target, seen from the source face. */
function regionBeyond(target: Target, source: FoundFace, way: Vec3, column: KernelShape): KernelShape {
  const { o, n, curved } = target;
  if (!curved) return halfSpace(planeFromNormal(o, dot(n, way) < 0 ? scale(n, -1) : n), column);
  const { shape } = curved.body;
  if (curved.body === source.body || !solidsOf(shape).length) return wayOfFace(curved.face, way);
  const probe = sub(source.point, scale(normalAt(source.face, source.point), 0.05));
  if (solidsOf(shape).every(solid => distanceTo(solid, probe) > TOUCH)) return shape;
  // The face lies within the target's body: beyond is all that surrounds it.
  const centre = mid(...bounds(column));
  const half = scale([1, 1, 1], dist(...bounds(column)));
  return cut(boxBetween(sub(centre, half), add(centre, half)), [shape]);
}
