export type { Vec2 } from '../../base/vec';
export { add, crs, dot, len, mul, normAng, perp, sub, TAU, unit, V4 } from '../../base/vec2';
export { polyArea } from '../../base/polygon';
export { buildChains } from './chains';
export * from './curves';
export { buildLoops, loopSample } from './loops';
export * from './edit';
export * from './points';
export { arcMid, arcSegPts, segmentPoints } from './segments';
export {
  adapt,
  changesSides,
  curveRes,
  distPtLine,
  dofInfo,
  gaussSolve,
  redundant,
  residuals,
  resize,
  solve,
  turnedOver,
} from './solver';
export { setTextOutliner, type TextOutliner, textPolys } from './text';
export { refreshTextPaths } from './curves';
export type * from './types';
