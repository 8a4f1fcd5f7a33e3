export type { Vec2 } from '../../base/vec';
export { add, crs, dot, len, mul, normAng, perp, sub, TAU, unit, V4 } from '../../base/vec2';
export * from './curves';
export * from './points';
export { refreshTextPaths, setTextOutliner, type TextOutliner, textPolys } from './text';
export type * from './types';
