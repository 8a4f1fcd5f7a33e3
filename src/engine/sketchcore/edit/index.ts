export {
  arc3,
  type CircleResult,
  circle3,
  type NewArc,
  solve3,
  tangentCircle2,
  tangentCircle3,
} from './circles';
export { type CornerResult, chamferCorner2, chamferCornerAngle, filletCorner } from './corners';
export { intersectionsOn, lineLineInf, refine, type SegmentHit, segInt } from './crossings';
export { paramOn } from './nearest';
export { breakAt, extendAt, type TrimResult, trimAt } from './cut';
export { nearestOn } from './nearest';
export { offsetCurves, offsetEnts, type OffsetCurve } from './offset';
export { type ChainPiece, chainFrom, type OrderedChain, orderChain } from './runs';
export { type PointMap, reflectFn, rotateFn, scaledEnt, transformEnt } from './transform';
