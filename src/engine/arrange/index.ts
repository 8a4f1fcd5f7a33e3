export { arrange } from './arrange';
export { regionHas } from './faces';
export { defaultFaces, mergeFaces, type ProfileRegion, profileIndices, profileRegions } from './picks';
export type * from './types';
