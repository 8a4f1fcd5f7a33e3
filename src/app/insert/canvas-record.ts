// Pictures that lie on a plane or a face of the design.
import { type Check, either, having, isNumber, isPoint, isText, maybe } from '../../base/checks';
import type { Vec3 } from '../../base/vec';
import type { PickFingerprint } from '../../engine/kernel/types';
import { isFingerprint } from '../../engine/kernel/picks/noted/check';
import { addState } from '../state';

/** A place on a face; the rest says which face it is, and how the picture lies in its frame. */
export interface OnFace {
  o: Vec3;
  n: Vec3;
  x?: Vec3;
  body?: string | null;
  on?: PickFingerprint;
  /** The face is no longer there. */
  lost?: boolean;
}

export interface CanvasRecord {
  id: string;
  name: string;
  /** An origin plane, a construction plane, or a point of a face with its normal. */
  plane: string | { ref: string } | OnFace;
  /** The picture itself, as a data address. */
  url: string;
  w: number;
  h: number;
  opacity?: number;
  /** Drawn over the model, wherever it lies. */
  through?: boolean;
  decal?: boolean;
  hidden?: boolean;
}

declare module '../state' {
  interface AppState {
    canvases: CanvasRecord[];
  }
}
addState({ canvases: [] });

export const isCanvas: Check = having({
  name: isText,
  plane: either(
    isText,
    having({ ref: isText }),
    having({ o: isPoint(3), n: isPoint(3), x: maybe(isPoint(3)), on: maybe(isFingerprint) }),
  ),
  // Any other address would have a received design fetch something.
  url: url => typeof url === 'string' && /^data:image\/(png|jpeg|gif|webp);base64,/.test(url),
  w: isNumber,
  h: isNumber,
  opacity: maybe(isNumber),
});
