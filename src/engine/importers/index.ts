export { dxfToEntities } from './dxf';
export { parseTransform, svgToEntities, type Transform } from './svg';
export { type PathOptions, svgPathToPolys } from './svg-path';
