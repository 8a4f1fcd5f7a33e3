// What the pointer, the keys and the drawing ask of files that answer for themselves.
import type { Object3D } from 'three';
import { hook } from '../../base/hook';
import type { SketchConstraint } from '../../engine/sketchcore';
import type { Sketcher2 } from './sketcher';
import type { DragTarget, PointerLike } from './types';

/** One step of a drag, and its end. */
export const dragTo = hook((_s: Sketcher2, _drag: DragTarget, _at: PointerLike): void => undefined);
export const endDrag = hook((_s: Sketcher2): void => undefined);

/** Closes the value box, and the fields that ride along with a shape. */
export const hideInline = hook((_s: Sketcher2): void => undefined);
/** The pointer moved with a create tool: fields nobody typed into show the new values. */
export const updateLive = hook((_s: Sketcher2): void => undefined);
/** Adds the temporary dimensions of the shape being drawn. */
export const drawLiveDims = hook((_s: Sketcher2, _group: Object3D): void => undefined);
/** True when the key was taken. */
export const onKey = hook((_s: Sketcher2, _event: KeyboardEvent): boolean => false);

/** Opens the value of a dimension for typing. */
export const editDim = hook((_s: Sketcher2, _dim: SketchConstraint): void => undefined);
