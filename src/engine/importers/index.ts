export { dxfToEntities } from './dxf';
export { parseMeshFile } from './mesh';
export { parseTransform, svgToEntities, type Transform } from './svg';
export { type PathOptions, svgPathToPolys } from './svg-path';
export { threeMFtoSTL } from './threemf';
export { type LeftOut, sayLeftOut } from './left-out';
