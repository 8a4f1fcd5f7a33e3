// Calls from the document to panels and editors. Each is filled by the folder that answers it.
import { hook } from '../../base/hook';
import type { SketchFeature } from '../../engine/kernel/types';

/** After every rebuild, but not during a drag or while a script runs. */
export const drawTimeline = hook(() => {});
export const drawBrowser = hook(() => {});

/** Sets parameters, suppression, looks and visibility from the active configuration. */
export const applyConfiguration = hook(() => {});
export const displayFaceGroups = hook(() => {});
/** Empty text clears the line. */
export const showDialogError = hook((_text: string) => {});

/** Ends the open command or sketch without keeping it, before another design comes. */
export const dropCommand = hook(() => {});
export const dropSketch = hook(() => {});

/** The sketch that is being edited, as it stands; null when there is none or it is unchanged. */
export const openSketch = hook((): SketchFeature | null => null);
