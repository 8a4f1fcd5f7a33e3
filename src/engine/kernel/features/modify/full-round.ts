// One round in place of a narrow face, from the face on one side of it to the face on the other.
import { distance, edgesOf, fillet, KernelFailure, kernelFailure, lengthOf, orElse } from '../../occt';
import { findFacesAt } from '../../picks';
import type { FaceRef } from '../../references';
import type { KernelShape } from '../../types';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    fullround: { face: FaceRef };
  }
}

/** Two rounds that meet exactly may fail by rounding; a hair smaller they leave a strip too thin to see. */
const SHARES = [1, 1 - 2e-6, 1 - 1e-4];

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

  let reason: string | null = null;
  for (const share of SHARES) {
    const round = orElse(
      () => fillet(shape, edges, (share * width) / 2),
      failure => {
        reason = failure instanceof KernelFailure ? kernelFailure(failure) : null;
        return null;
      },
    );
    if (round) return round;
  }
  throw new Error(
    `Could not round that face${reason ? `: ${reason}` : '. Try it on a face with two straight, parallel long edges'}`,
  );
}
