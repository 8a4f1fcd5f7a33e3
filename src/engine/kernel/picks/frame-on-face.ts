// Frames that lie on a face and are no feature, as that of a decal. They go with the face as features do.
import { m4Dir, type Vec3 } from '../../../base/vec';
import { normalAt } from '../occt';
import type { KernelShape, PickFingerprint, PlaneFrame } from '../types';
import { faceByName, headingNow, type Noted } from './by-name';
import { frameOf, notedAt } from './fingerprint';
import { pointOnFace2 } from './heal';
import { findKept, fingerprintOf } from './kept';

export interface FrameOnFace extends PlaneFrame {
  /** To be kept with the frame, for the next change. */
  on?: PickFingerprint;
  /** The face does not reach so far any more. */
  isBeside: boolean;
}

/** Where a frame lies now; null when its face is gone. `on` is what was noted of it. */
export function frameOnFace(shape: KernelShape, frame: PlaneFrame, on?: PickFingerprint): FrameOnFace | null {
  const isFollowed = on?.w && on.o && on.b;
  const named = isFollowed && faceByName([{ key: '', name: '', shape }], on as Noted, frame.o);
  if (named) {
    const { face, point } = named;
    const n = normalAt(face, point);
    const x = headingNow(named, frame.x, on.d, n);
    return { o: point, n, x, on: notedAt(point, face, shape, on), isBeside: !pointOnFace2(face, point) };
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
  };
}

/** Older designs keep it in the frame of the feature that made the face. */
function olderWay(face: KernelShape, on?: PickFingerprint): Vec3 | undefined {
  const frame = on?.w && frameOf(face, on.w[0]);
  return frame && on?.s && m4Dir(frame, on.s.n);
}
