// What other editors and tools do with the pointer on the 3D view. The sketch editor is `A.sketcher`
// and answers `onDown`, `onMove`, `onUp`, `onDouble`, `hoverPlane`, `pickPlaneAt`, `pickCurve` and
// `pickProfile`.
import { hook } from '../../base/hook';

/** A press of the left button that nothing else took, until it is released. */
export interface Press {
  x: number;
  y: number;
  /** Shift or Control was held. */
  shift: boolean;
  /** The pointer has moved far enough that this is no click. */
  drag: boolean;
  /** What a drag tool remembers of this drag. */
  [scratch: string]: any;
}

/** The last press on the view, in page pixels. */
export const pressedAt: [x: number, y: number] = [-1, -1];

export interface DragTool {
  move(press: Press, event: PointerEvent): void;
  end(press: Press, event: PointerEvent): void;
}

/** Selection by dragging, by the names of `A.selTool`. Outside the model the window tool draws its box. */
export const dragTools: Partial<Record<'window' | 'freeform' | 'paint', DragTool>> = {};

export const showMarkingMenu = hook((_x: number, _y: number): void => undefined);
