// Frames that lie on a face and are no feature, as that of a decal. They go with the face as features do.
import { m4Dir, type Vec3 } from '../../../../base/vec';
import { normalAt } from '../../occt';
import type { KernelShape, PickFingerprint, PlaneFrame } from '../../types';
import { faceByName, headingNow, type Noted } from '../found/by-name';
import { frameOf, notedAt } from '../noted/fingerprint';
import { pointOnFace2 } from '../found/heal';
import { findKept, fingerprintOf } from './kept';

export interface FrameOnFace extends PlaneFrame {
  /** To be kept with the frame, for the next change. */
  on?: PickFingerprint;
  /** The face does not reach so far any more. */
  isBeside: boolean;
  /** That the face is on now. */
  shape: KernelShape;
}

/**
 * Where a frame lies now; null when its face is gone. `on` is what was noted of it. `others` may have come apart
 * from the body.
 */
export function frameOnFace(
  shape: KernelShape,
  frame: PlaneFrame,
  on?: PickFingerprint,
  others: readonly KernelShape[] = [],
): FrameOnFace | null {
  const isFollowed = on?.w && on.o && on.b;
  const bodies = [shape, ...others].map((one, i) => ({ key: `${i}`, name: '', shape: one }));
  const named = isFollowed && faceByName(bodies, on as Noted, frame.o);
  if (named) {
    const { face, point, body } = named;
    const n = normalAt(face, point);
    const x = headingNow(named, frame.x, frame.n, n);
    return {
      ...{ o: point, n, x, shape: body.shape },
      on: notedAt(point, face, body.shape, on),
      isBeside: !pointOnFace2(face, point),
    };
  }
  const kept = isFollowed ? null : findKept(shape, 'face', frame.o, on);
  if (!kept) return null;
  const { part, point, turn } = kept;
  const noted = fingerprintOf(shape, 'face', part, point);
  return {
    o: point,
    n: normalAt(part, point),
    x: olderWay(part, on) ?? (turn ? m4Dir(turn, frame.x) : frame.x),
    on: noted,
    isBeside: false,
    shape,
  };
}

/** Older designs keep it in the frame of the feature that made the face. */
function olderWay(face: KernelShape, on?: PickFingerprint): Vec3 | undefined {
  const frame = on?.w && frameOf(face, on.w[0]);
  return frame && on?.s && m4Dir(frame, on.s.n);
}
