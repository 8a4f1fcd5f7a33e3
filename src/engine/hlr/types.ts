// What goes into a projection and what comes out. Millimetres of the model; y runs upward.
import type { Box2 } from '../../base/box2';
import type { Vec2, Vec3 } from '../../base/vec';

/** `dir` points from the model to the viewer. Neither has to be a unit vector, nor square to the other. */
export interface ViewBasis {
  dir: Vec3;
  up: Vec3;
}

/** Unit axes, and the model point at the origin of the view. */
export interface ViewFrame extends ViewBasis {
  right: Vec3;
  center: Vec3;
}

export interface Arc {
  o: Vec3;
  /** The arc runs counter-clockwise about it. */
  n: Vec3;
  r: number;
  /** Radians. */
  sweep: number;
  /** A full circle, or one of several arcs that make one. */
  closed: boolean;
}

export interface ModelEdge {
  /** Of an arc only its start, middle and end: it is sampled for each view. */
  pts: Vec3[];
  arc?: Arc;
  /** Where it runs round a cylinder and is not flat, as the rim of a hole across a shaft: what is seen along the hole. */
  rim?: Arc;
  name?: EdgeName;
  /** The surface runs on smoothly across it: it can be measured from, and is not drawn. */
  smooth?: boolean;
  /** Where a flat face runs on into a round one, or that into another: square to both, at some of its points. */
  tangent?: Vec3[];
}

/** Lasting names of the faces at an edge; where other edges have the same, also of those at its ends. */
export interface EdgeName {
  w: string[];
  v?: string[];
}

/** The line that a turned surface goes round. */
export interface Axis {
  o: Vec3;
  n: Vec3;
  cylinder: boolean;
}

export interface ProjectionBody {
  meshData: { vertices: ArrayLike<number>; triangles: ArrayLike<number> };
  edges?: ModelEdge[];
  /** For each triangle, the number of the surface it lies on. A body without them is drawn by its creases. */
  surfaces?: Uint32Array;
  /** By the number of the surface. */
  axes?: (Axis | null)[];
  /** By the number of the surface: whether it is one plane. */
  flat?: boolean[];
}

export interface ViewCircle {
  c: Vec2;
  r: number;
  closed: boolean;
}

export interface ViewGeometry {
  visible: Vec2[][];
  hidden: Vec2[][];
  /** The round edges that face the viewer, hidden ones too. They are drawn as part of the lines. */
  circles: ViewCircle[];
  /** Ends of visible edges, and middles of the straight ones: exact, and so fit to measure from. */
  ends: Vec2[];
  mids: Vec2[];
  /** Of the corners of the model's box. */
  bbox: Box2;
  /** An empty projection has none. */
  frame?: ViewFrame;
}
