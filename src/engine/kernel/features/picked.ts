// The faces and edges that construction geometry refers to.
import type { Vec3 } from '../../../base/vec';
import { type EdgePick, type FoundFace, findEdgeAt, findFaceAt, pointOfPick } from '../picks';
import type { BodyRecord, FeatureRecord, KernelShape } from '../types';

export function faceOf(bodies: BodyRecord[], pick: { o: Vec3 }): FoundFace {
  const found = findFaceAt(bodies, pick.o);
  if (!found) throw new Error('Face not found');
  return found;
}

export function edgeOf(bodies: BodyRecord[], pick: EdgePick): KernelShape {
  const edge = findEdgeAt(bodies, pointOfPick(pick));
  if (!edge) throw new Error('Edge not found');
  return edge;
}

/** How far along an edge, from 0 at its start to 1 at its end. */
export const clampedT = (f: FeatureRecord): number => Math.min(1, Math.max(0, Number(f.t) || 0));
