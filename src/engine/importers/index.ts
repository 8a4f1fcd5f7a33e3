export { dxfToEntities } from './dxf';
export { joinEnds } from './join-ends';
export { parseMeshFile } from './mesh';
export { parseTransform, svgToEntities } from './svg';
export { svgPathToPolys } from './svg-path';
export { threeMFtoSTL } from './threemf';
export { type LeftOut, sayLeftOut } from './left-out';
