// Promises triangles of whole faces: what the kernel leaves out is filled in.
// Is given a shape, and how far the triangles may lie beside it.
// Others call `meshShape` for the screen, `closedMesh` for files and solvers, and `trianglesOf` for looks: `new Skin(trianglesOf(…))` tells what lies within.
export { meshAnew, meshShape } from './display-mesh';
export { type ClosedMesh, closedMesh, usualTolerance } from './closed-mesh';
export { trianglesOf, trianglesOfEach, triCount } from './triangles';
export { Skin, STRAYS } from './membership';
export { pointsWithin, pointWithin } from './within';
// Bodies that are made of triangles.
export { facetFace, FacetFaces, meshOfFacets } from './facets';
export { exactSolid, lumpsOf, shapeFromTriangles, turnedOver } from './mesh-bodies';
