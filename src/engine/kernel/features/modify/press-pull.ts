// Faces pushed out and in along their normals.
import { cross, dot, len, scale, sub, type Vec3 } from '../../../../base/vec';
import { applyOp } from '../../bodies';
import { warn } from '../../evaluation';
import { pickGone } from '../../missing';
import { fuse, isFlatFace, normalAt, trianglesOf, wayOfFace } from '../../occt';
import type { FoundFace } from '../../picks';
import type { BodyRecord, KernelShape } from '../../types';
import { piecesOf } from '../picked';
import { describeFeature, feature } from '../registry';
import { callByNeighbours } from '../side-names';
import { bendsAway, GAP_LEFT, leavesRim, RIM_LEFT, withEndMoved, withoutEnd } from './moved-faces/bent-end';

declare module '../../types' {
  interface FeatureFields {
    presspull: { face: { p: Vec3 }; distance: number };
  }
}

describeFeature('presspull', { numbers: ['distance'], wholeFaces: true });
feature('presspull', (f, bodies) => {
  if (!f.face) throw pickGone('Face');
  const pieces = piecesOf(bodies, f.face.p);
  const distance = Number(f.distance) || 0;
  if (Math.abs(distance) < 1e-6) throw new Error('Distance is zero');
  for (const found of pieces) pushFace(bodies, found, distance, f.id);
});

/** Adds what a face passes through on its way along its normal, or removes it when the way leads inwards. */
export function pushFace(
  bodies: BodyRecord[],
  { body, face, point }: FoundFace,
  distance: number,
  key: string,
) {
  const out = normalAt(face, point);
  if (!looksAlong(face, out)) throw new Error('This face bends too far round to be pushed — pick a flat one');
  const isBent = distance < 0 && bendsAway(body.shape, face, distance);
  if (!isBent && leavesRim(body.shape, face, distance)) {
    const moved = withEndMoved(body.shape, face, distance);
    if (moved) {
      body.shape = moved;
      return;
    }
    warn(distance < 0 ? RIM_LEFT : GAP_LEFT);
  }
  const slab = callByNeighbours(wayOfFace(face, scale(out, distance)), face, body.shape);
  if (distance > 0) body.shape = fuse([body.shape, slab]);
  else if (isBent) body.shape = withoutEnd(body.shape, face, distance);
  else applyOp(bodies, slab, 'cut', key, { targets: [body.key] });
}

/** False for a face that would run through itself on its way, such as the whole wall of a hole. */
function looksAlong(face: KernelShape, way: Vec3): boolean {
  if (isFlatFace(face)) return true;
  const { pos, idx } = trianglesOf(face);
  const corner = (i: number) => [...pos.subarray(3 * idx[i], 3 * idx[i] + 3)] as Vec3;
  for (let i = 0; i < idx.length; i += 3) {
    const a = corner(i);
    const n = cross(sub(corner(i + 1), a), sub(corner(i + 2), a));
    if (dot(n, way) < -1e-6 * len(n)) return false;
  }
  return true;
}
