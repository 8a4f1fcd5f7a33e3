// The faces and edges that construction geometry refers to.
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { bounds, edgesOf } from '../occt';
import {
  type EdgePick,
  type FoundFace,
  findEdgeAt,
  findFaceAt,
  healEdge,
  noteEdge,
  pointOfPick,
} from '../picks';
import type { BodyRecord, FeatureRecord, KernelShape } from '../types';

export function faceOf(bodies: BodyRecord[], pick: { o: Vec3 }): FoundFace {
  const found = findFaceAt(bodies, pick.o);
  if (!found) throw new Error('Face not found');
  return found;
}

export function edgeOf(bodies: BodyRecord[], pick: EdgePick): KernelShape {
  const p = pointOfPick(pick);
  const exact = findEdgeAt(bodies, p);
  for (const { shape } of bodies) {
    if (exact && edgesOf(shape).includes(exact)) {
      noteEdge(p, exact, shape, bounds(shape));
      return exact;
    }
    const healed = exact ? null : healEdge(p, shape, bounds(shape));
    if (healed) return healed;
  }
  throw new Error('Edge not found');
}

/** How far along an edge, from 0 at its start to 1 at its end. */
export const clampedT = (f: FeatureRecord): number => clamp(Number(f.t) || 0, 0, 1);
