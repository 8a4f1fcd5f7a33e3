// Promises triangles of whole faces: what the kernel leaves out is filled in.
// Is given a shape, and how far the triangles may lie beside it.
// Others call `meshShape` for the screen, `closedMesh` for files and solvers, and `new Skin(trianglesOf(…))` to look points up.
export { type ClosedMesh, closedMesh, usualTolerance } from './closed-mesh';
export { facetFace, FacetFaces, meshOfFacets } from './facets';
export { Skin, STRAYS } from './membership';
export { meshAnew, meshByKernel, meshShape } from './mesh';
export {
  exactSolid,
  lumpsOf,
  shapeFromTriangles,
  trianglesOf,
  trianglesOfEach,
  triCount,
  turnedOver,
} from './triangles';
export { pointsWithin, pointWithin } from './within';
