// The cage functions that scripts know as `FORM`. Lengths are millimetres.
export { bevelEdges } from './bevel';
export { cageToBRep } from './brep';
export {
  appendCage,
  cageEdges,
  cloneCage,
  edgeKey,
  faceCenter,
  faceNormal,
  isClosed,
  newCage,
  transformVerts,
} from './cage';
export { edgeRing, insertEdgeLoop, slideEdges } from './edges';
export { bridgeFaces, extrudeFaces, subdivideFaces } from './faces';
export { flattenVerts, smoothVerts, straightenVerts } from './fit';
export {
  primBox,
  primCylinder,
  primPipe,
  primPlane,
  primQuadball,
  primRevolve,
  primSphere,
  primTorus,
  ringsToCage,
} from './primitives';
export { cageToTriangles, pullToSurface, subdivide, subdivideN } from './subdivide';
export { mirrorCage } from './symmetry';
export { compact, deleteFaces, weldSelected, weldVerts } from './weld';
