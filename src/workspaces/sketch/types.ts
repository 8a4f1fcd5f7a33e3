// What passes between the pointer, the tools and the drawing of the sketch editor.
import type { Vec2, Vec3 } from '../../base/vec';
import type {
  ConstraintKind,
  SketchConstraint,
  SketchEntity,
  SketchPointRef,
  TiedPart,
} from '../../engine/sketchcore';

/** Where a click of a create tool landed. */
export interface SnapResult {
  p: Vec2;
  /** "chain": not clicked, but the end of the line before. */
  kind: 'point' | 'mid' | 'on' | 'grid' | 'h' | 'v' | 'infer' | 'chain';
  ref?: SketchPointRef;
  /** The line whose midpoint this is. */
  mid?: string;
  /** The curve that the point lies on. */
  on?: string;
  infer?: Alignment[];
  chainRef?: SketchPointRef;
}

export interface Alignment {
  from: Vec2;
  axis: 'h' | 'v';
}

export interface PointHit {
  ref: SketchPointRef;
  p: Vec2;
  /** Pixels from the pointer. */
  d: number;
}
export interface CurveHit {
  id: string;
  d: number;
}

/** A point, or with `e` a whole curve, that a constraint, dimension or pick tool holds. */
export type PickItem = { pt: SketchPointRef; p?: Vec2; e?: undefined } | { e: string; pt?: undefined };

/**
 * `reached`: the last place of the pointer that the sketch could follow to; `held`: the pointer has gone on;
 * `part`: what hangs on the dragged curve; `cuts`: what keeps its chamfers as they are.
 */
export type DragTarget = { reached?: Vec2; held?: boolean; part?: TiedPart; cuts?: SketchConstraint[] } & (
  | { kind: 'pt'; ref: SketchPointRef }
  /** `orig` is the curve as it was at the press. */
  | { kind: 'cv'; id: string; start: Vec2; orig: SketchEntity }
);

export interface PointerPress {
  x: number;
  y: number;
  /** Shift or Control: adds to the selection. */
  shift: boolean;
  moved: boolean;
  drag?: DragTarget;
}

/** What of a pointer event the editor reads. */
export type PointerLike = Pick<MouseEvent, 'clientX' | 'clientY' | 'shiftKey' | 'ctrlKey' | 'button'>;

export interface PendingDimension {
  kind: ConstraintKind;
  refs: SketchPointRef[];
}

export interface SketchOptions {
  grid: boolean;
  profile: boolean;
  points: boolean;
  dims: boolean;
  cons: boolean;
  slice: boolean;
}

/** An open dialog of a sketch tool. */
export interface SketchDialog {
  tool: string;
  /** Shows what was picked or changed outside the dialog. */
  refresh(): void;
  cancel(): void;
  /** The sketch is being finished: what was typed goes into it, or is named. */
  finish(): void;
  /** While it is there, a click in the view goes to the dialog: the curve under it, or null. */
  pickCurve?(id: string | null): void;
}

/** What of a finished sketch lies under the pointer. */
export interface CurveOnShow {
  entity: string;
  sketch: string;
  point: Vec3;
}
export interface ProfileOnShow {
  region: number;
  sk: string;
}
