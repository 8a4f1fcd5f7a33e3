export { areasUsed, hasLost, type KnownAreas } from './kept-areas';
export { arrange } from './arrange';
export { regionHas } from './faces';
export { defaultFaces, mergeFaces, type ProfileRegion, profileIndices, profileRegions } from './picks';
export type * from './types';
