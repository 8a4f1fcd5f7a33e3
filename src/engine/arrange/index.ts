export { areasUsed, changeOf, hasLost, stillKnown } from './kept-areas';
export { arrange, arrangeAgain } from './arrange';
export { mergeFaces, type ProfileRegion } from './merge';
export { regionHas } from './faces';
export {
  defaultFaces,
  inPieces,
  lostText,
  pickIn,
  pickText,
  profileIndices,
  profileRegions,
  unclearText,
} from './picks';
export type * from './types';
