export { dxfToEntities } from './dxf';
export { parseMeshFile, type TriMesh, weld } from './mesh';
export { parseTransform, svgToEntities, type Transform } from './svg';
export { type PathOptions, svgPathToPolys } from './svg-path';
