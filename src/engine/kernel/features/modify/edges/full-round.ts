// One round in place of a narrow face, from the face on one side of it to the face on the other.
import { clamp } from '../../../../../base/numbers';
import { dot } from '../../../../../base/vec';
import { warn } from '../../../evaluation';
import {
  areaOfFace,
  distance,
  distanceTo,
  edgesOf,
  facesByEdge,
  facesOf,
  filleted,
  isFlatFace,
  KernelFailure,
  kernelFailure,
  lengthOf,
  normalAt,
  orElse,
  pointOnEdge,
} from '../../../occt';
import { pointsWithin } from '../../../occt/meshing/within';
import { findFacesAt } from '../../../picks';
import type { FaceRef } from '../../../references';
import type { KernelShape } from '../../../types';
import { describeFeature, feature } from '../../registry';
import { toldOf } from './lost-engraving';

declare module '../../../types' {
  interface FeatureFields {
    fullround: { face: FaceRef };
  }
}

/** Two rounds that meet exactly may fail by rounding; a hair smaller they leave a strip too thin to see. */
const SHARES = [1, 1 - 2e-6, 1 - 1e-4];
/** In a bent strip thinner than some ten-thousandths of a millimetre later joins lose their way. */
const bentShares = (radius: number) => [1, 1 - Math.min(2e-4 / radius, 4e-4), ...SHARES.slice(1)];

describeFeature('fullround', { wholeFaces: true });
feature('fullround', (f, bodies) => {
  const pieces = f.face?.o ? findFacesAt(bodies, f.face.o) : [];
  if (!pieces.length) throw new Error('Pick the narrow face to round over');
  for (const { body, face } of pieces) body.shape = roundedOver(body.shape, face);
});

function roundedOver(shape: KernelShape, face: KernelShape): KernelShape {
  const edges = [...edgesOf(face)].sort((a, b) => lengthOf(b) - lengthOf(a)).slice(0, 2);
  if (edges.length < 2) throw new Error('That face has no pair of edges to round between');
  const width = distance(edges[0], edges[1]);
  if (!(width > 1e-6))
    throw new Error(
      'The two long edges of that face meet, so there is no width to round. Pick the narrow face between two side faces',
    );

  // Where the sides lean, a round reaches less or more far than its radius into the face between them.
  const reaches = edges.map(edge => reachOfRound(shape, face, edge));
  const radius = width / (reaches[0] + reaches[1]);
  let reason: string | null = null;
  for (const share of isFlatFace(face) ? SHARES : bentShares(radius)) {
    const round = orElse(
      () => filleted(shape, edges, share * radius),
      failure => {
        reason = failure instanceof KernelFailure ? kernelFailure(failure) : null;
        return null;
      },
    );
    if (!round) continue;
    if (isFlatFace(face) && facesOf(round.shape).some(left => liesOn(left, face)))
      warn(
        'Only the part of that face between its two longest edges was rounded, and the rest is flat still',
      );
    return toldOf(round);
  }
  throw new Error(
    `Could not round that face${reason ? `: ${reason}` : '. Try it on a face with two straight, parallel long edges'}`,
  );
}

/** Whether a face is a part of another one; the strip that a smaller round leaves does not count. */
const liesOn = (part: KernelShape, flat: KernelShape): boolean =>
  isFlatFace(part) &&
  dot(normalAt(part), normalAt(flat)) > 1 - 1e-9 &&
  areaOfFace(part) > 1e-3 * areaOfFace(flat) &&
  distanceTo(flat, pointsWithin(part)[0]) < 1e-6;

/** How far a round of radius 1 at an edge of the face reaches into that face. */
function reachOfRound(shape: KernelShape, face: KernelShape, edge: KernelShape): number {
  const side = facesByEdge(shape)
    .get(edge)
    ?.find(other => other !== face);
  if (!side) return 1;
  const p = pointOnEdge(edge, 0.5);
  const turn = Math.acos(clamp(dot(normalAt(face, p), normalAt(side, p)), -1, 1));
  return Math.tan(turn / 2);
}
