export type { Vec2 } from '../../base/vec';
export { buildChains } from './chains';
export * from './curves';
export { outlinesIn, textOfLetter, textsNow } from './letters';
export { buildLoops } from './loops';
export * from './edit';
export * from './points';
export { arcMid, segmentPoints } from './segments';
export {
  adapt,
  changesSides,
  Contacts,
  curveRes,
  dofInfo,
  gaussSolve,
  inTheWay,
  keepWidths,
  meetings,
  redundant,
  residuals,
  resize,
  type SizedSketch,
  sizeDrawn,
  solve,
  takeAlong,
  turnedOver,
} from './solver';
export { missingSigns, missingSignsWords, setTextOutliner, textPolys } from './text';
export { refreshTextPaths } from './curves';
export { type TiedPart, tiedTo } from './tied';
export type * from './types';
