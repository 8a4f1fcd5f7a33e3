// What the model browser switches and opens in other parts of the program.
import { hook } from '../../base/hook';
import type { PlaneFrame } from '../../engine/kernel/types';
import type { Row } from './row';

/** Null activates none: new bodies then belong to no component. */
export const activateComponent = hook((_id: string | null): void => undefined);
/** Enters the flat pattern of the sheet metal body, or leaves it. */
export const switchFlatPattern = hook((): void => undefined);
/** Cuts the model open at the plane in the view; null closes it again. */
export const showSection = hook((_plane: PlaneFrame | null): void => undefined);
export const applyAnalyses = hook((): void => undefined);
export const drawCanvases = hook((): void => undefined);

/** The right-click menus of the rows, by the kind that a row names. */
export const rowMenus: Record<string, (about: any, x: number, y: number) => void> = {};

/** The trees of other workspaces: rows or a template; null leaves the place to the design's tree. */
export const trees: Record<string, () => Row[] | object | null> = {};
