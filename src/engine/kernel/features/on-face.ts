// Marks on a flat face, made without a boolean where nothing else is near them.
import { dot, scale, sub } from '../../../base/vec';
import {
  bboxOverlap,
  type Bounds,
  bounds,
  distance,
  extrude,
  facesOf,
  isFlatFace,
  planeOfFace,
  polygonFace,
  relief,
} from '../occt';
import { toWorld } from '../planes';
import { onPlane } from '../profiles';
import type { BodyRecord, KernelShape, PlaneFrame } from '../types';

/** Nearer than this, shapes may touch. */
const CLEAR = 1e-3;

/**
 * Raises the drawings out of the face they lie on, or sinks them for a negative height. False, and
 * nothing changed, where they do not all lie well within one flat face of one body.
 */
export function markFace(
  bodies: BodyRecord[],
  plane: PlaneFrame,
  drawings: KernelShape[],
  height: number,
): boolean {
  const block = blockAround(drawings, plane, height);
  const near = bodies.filter(body => bboxOverlap(body.shape, block));
  if (near.length !== 1 || !areApart(drawings)) return false;
  const [body] = near;
  if (!facesOf(body.shape).some(face => liesIn(plane, face))) return false;
  // The rim of the face belongs to its neighbours too: if the block meets none, it lies within.
  const met = facesOf(body.shape).filter(face => bboxOverlap(face, block) && distance(face, block) < CLEAR);
  if (met.length !== 1 || !liesIn(plane, met[0])) return false;
  const areas = drawings.map(drawing => onPlane(drawing, plane));
  const shape = relief(body.shape, met[0], areas, height);
  if (shape) body.shape = shape;
  return !!shape;
}

/** The space that the marks take up, as a box on the plane. */
function blockAround(drawings: KernelShape[], plane: PlaneFrame, height: number): KernelShape {
  const corners = drawings.flatMap(bounds);
  const [xs, ys] = [0, 1].map(i => corners.map(p => p[i]));
  const [x0, x1] = [Math.min(...xs), Math.max(...xs)];
  const [y0, y1] = [Math.min(...ys), Math.max(...ys)];
  const base = polygonFace([
    toWorld(plane, [x0, y0]),
    toWorld(plane, [x1, y0]),
    toWorld(plane, [x1, y1]),
    toWorld(plane, [x0, y1]),
  ]);
  return extrude(base, scale(plane.n, height));
}

export const liesIn = (plane: PlaneFrame, face: KernelShape): boolean => {
  if (!isFlatFace(face)) return false;
  const { o, n } = planeOfFace(face);
  return dot(n, plane.n) > 1 - 1e-12 && Math.abs(dot(sub(o, plane.o), n)) < 1e-7;
};

/** False also where one lies in a hole of another. */
const areApart = (drawings: KernelShape[]): boolean =>
  drawings.every((a, i) =>
    drawings
      .slice(i + 1)
      .every(
        b =>
          !bboxOverlap(a, b) ||
          (!within(bounds(a), bounds(b)) && !within(bounds(b), bounds(a)) && distance(a, b) > CLEAR),
      ),
  );

const within = ([low, high]: Bounds, [min, max]: Bounds): boolean =>
  [0, 1].every(i => low[i] >= min[i] && high[i] <= max[i]);
