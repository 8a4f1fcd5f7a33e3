export { areasUsed, hasLost } from './kept-areas';
export { arrange } from './arrange';
export { regionHas } from './faces';
export {
  defaultFaces,
  lostText,
  mergeFaces,
  pickIn,
  pickText,
  type ProfileRegion,
  profileIndices,
  profileRegions,
} from './picks';
export type * from './types';
