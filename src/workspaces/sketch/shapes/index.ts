export { makePolygon } from './polygon';
export { makeRect } from './rect';
export * from './shape';
export { makeArcSlot, makeSlot } from './slot';
export { tangentArc } from './tangent-arc';
