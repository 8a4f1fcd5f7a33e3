// What the model browser switches and opens in other parts of the program.
import { hook } from '../../base/hook';
import type { MenuItem } from '../../ui/menu';

/** Enters the flat pattern of the sheet metal body, or leaves it. */
export const switchFlatPattern = hook((): void => undefined);
export const flatPatternMenu = hook((): MenuItem[] => []);
/** Cuts away what lies in front of the open sketch. */
export const sliceAtSketch = hook((): void => undefined);
/** Opens Drive Joints on one joint, and may set it swinging. */
export const driveJoint = hook((_id: string, _swinging: boolean): void => undefined);
