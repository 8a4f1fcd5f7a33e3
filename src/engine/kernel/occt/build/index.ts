// Promises edges, faces, sheets and solids from numbers, and copies of shapes elsewhere. No input is changed.
// Is given points, directions and shapes that fit together: what does not is refused, never mended.
// Others call `line`, `circle` and `faceIn`, `extrude` and `revolve`, `sew` and `solidInside`, `moved` and `detached`.
export { outlineAlong } from './beside-outlines';
export {
  arcThrough,
  circle,
  faceIn,
  helix,
  joinedCubics,
  line,
  partOfEdge,
  planeFace,
  polygonFace,
  splineThrough,
  wireAlong,
  wireOf,
} from './curves';
export { detached, scaled } from './detached';
export { flatFace, offsetOutlines, outlineCentre } from './faces';
export { besideHollows, filledUp, hollowsIn } from './hollows';
export { inOrder } from './in-order';
export { closedWire, faceLike, innermostAround, type Loop, loopsOf, type Piece } from './loops';
export { offsetSheet, simpleOffset } from './offset-sheets';
export { bicubicFace, faceThroughGrid, triangleFace } from './patches';
export { polyhedron } from './polyhedron';
export { redrawnOn } from './redrawn';
export { refitted } from './refit';
export { piercings, planeSection, section } from './sections';
export { isClosed, rightWayOut, sew, shellOf, solidInside, solidOf, solidWithin, withCavity } from './sewing';
export { boxBetween, cone, cylinder, sphere, torus } from './solids';
export {
  edgeThrough,
  endSlopes,
  faceThroughNet,
  foundOn,
  missedBetween,
  placeOn,
  polesThrough,
} from './spline-net';
export { extrude, revolve, sweep, type SweepOptions, wayOfFace } from './sweeps';
export { mirrored, moved, rotated, translated } from './transform';
export {
  circleWire,
  ellipseWire,
  polylineWire,
  reversed,
  smoothWire,
  type Stroke,
  strokeWire,
} from './wires';
