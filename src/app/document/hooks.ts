// Calls from the document to panels and editors. Each is filled by the folder that answers it.
import { hook } from '../../base/hook';
import type { FeatureRecord, SketchFeature } from '../../engine/kernel/types';

const silent = () => hook<() => void>(() => undefined);

/** After every rebuild, but not during a drag or while a script runs. */
export const drawTimeline = silent();
export const drawBrowser = silent();

/** Steps to undo or to redo may have come or gone. */
export const showUndoSteps = silent();

/** Sets parameters, suppression, looks and visibility from the active configuration. */
export const applyConfiguration = silent();
export const displayFaceGroups = silent();
/** The preview with this id has been built. */
export const previewBuilt = hook<(id: string) => void>(() => undefined);

/** End the open command or sketch without keeping it, before another design comes. */
export const dropCommand = silent();
export const dropSketch = silent();
/** Makes the feature whose dialog was confirmed with Enter a moment ago. */
export const finishCommand = silent();

/** The sketch that is being edited, as it stands; null when there is none or nothing was changed. */
export const openSketch = hook<() => SketchFeature | null>(() => null);

/** The form that is being edited, as it stands; null when there is none. */
export const openForm = hook<() => FeatureRecord | null>(() => null);
export const finishForm = silent();

/** Notes all that New replaces; the answer puts it back. */
export const keepDesign = hook<() => () => void>(() => () => undefined);

/** Another design is in place: editors and panels show it. Runs before its first rebuild. */
export const designChanged: (() => void)[] = [];
/** Kept sections and analyses are to be seen, or no longer. */
export const analysesShown: (() => void)[] = [];

/** The workspaces, by name, that hold work of the open design besides the model. */
export const workElsewhere = hook<() => string[]>(() => []);

/** Puts a file at the top of the recent ones. */
export const noteRecent = hook<(path: string) => void>(() => undefined);

/** Saves through the store that others share, and asks for the place where `file` is null. Undefined: not its matter. */
export const shareSave = hook<(file: string | null, scripted: boolean) => Promise<string | null | undefined>>(
  async () => undefined,
);
/** The open design lies in another file than before. */
export const shareAttach = silent();

/** The flat pattern of the sheet metal body as DXF; null when there is none. */
export const flatPatternDxf = hook<() => string | null>(() => null);
/** The name of the sheet whose flat pattern that is. */
export const flatPatternPart = hook<() => string | undefined>(() => undefined);
