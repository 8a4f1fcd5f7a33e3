// Calls from commands to parts of the window that show or edit something of their own.
import { hook } from '../../base/hook';
import type { SketchFeature } from '../../engine/kernel/types';
import type { SelectionItem } from '../selection/types';
import type { Command } from './types';

/** The dialog or its preview has changed, or is gone: the handles in the view follow. */
export const onDialogDrawn = hook((): void => undefined);
/** What the buttons of the dialog, and Enter in one of its boxes, do. */
export const closeDialog = hook((_ok: boolean): void => undefined);
export const enterPressed = hook((_cmd: Command): void => undefined);
/** The free edges that are joined end to end with the picked one, itself included. */
export const openEdgeLoop = hook((_edge: SelectionItem): SelectionItem[] => []);

export const editSketch = hook((_sketch: SketchFeature): void => undefined);

/** A command has opened: notices that lie over its dialog go, and driven parts may have to rest. */
export const afterOpening: (() => void)[] = [];

/** False while the user wants no taper angles in Extrude. */
export const taperShown = hook(() => true);
