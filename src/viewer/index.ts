export { projector } from './cameras';
export { segDist2 } from './picking';
export * from './types';
export { Viewer } from './viewer';
export { placeBody } from './place';
