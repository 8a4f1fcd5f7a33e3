export { arrange } from './arrange';
export { insidePoint, regionHas } from './faces';
export {
  arrOf,
  defaultFaces,
  legacyRegions,
  mergeFaces,
  type ProfileRegion,
  profileIndices,
  profileRegions,
} from './picks';
export type * from './types';
