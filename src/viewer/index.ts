export { trustNormals } from './bodies';
export { projector } from './cameras';
export { nearestLine, segDist2 } from './picking';
export * from './types';
export { Viewer } from './viewer';
export { placeBody, ride, seenAt } from './place';
export { matrixOf } from './matrix';
