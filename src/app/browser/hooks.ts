// What the model browser switches and opens in other parts of the program.
import { hook } from '../../base/hook';
import type { PlaneFrame } from '../../engine/kernel/types';
import type { MenuItem } from '../../ui/menu';

/** Enters the flat pattern of the sheet metal body, or leaves it. */
export const switchFlatPattern = hook((): void => undefined);
export const flatPatternMenu = hook((): MenuItem[] => []);
/** Cuts the model open at the plane in the view; null closes it again. */
export const showSection = hook((_plane: PlaneFrame | null): void => undefined);
export const applyAnalyses = hook((): void => undefined);
/** Cuts away what lies in front of the open sketch. */
export const sliceAtSketch = hook((): void => undefined);
/** Opens Drive Joints on one joint, and may set it swinging. */
export const driveJoint = hook((_id: string, _swinging: boolean): void => undefined);
