export { projector } from './cameras';
export { meshRegions } from './mesh-regions';
export { segDist2 } from './picking';
export { THEMES, type Theme } from './themes';
export * from './types';
export { Viewer } from './viewer';
export { placeBody } from './place';
