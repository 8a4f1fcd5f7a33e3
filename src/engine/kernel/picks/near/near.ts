import { add, cross, dot, len, near3, scale, sub, type Vec3 } from '../../../../base/vec';
import { triangleAt } from '../../../meshops';
import {
  attempt,
  axisOfFace,
  distanceTo,
  edgesOf,
  facesByEdge,
  facesOf,
  facetFace,
  isFlatFace,
  middleOf,
  planeOfFace,
  pointOnEdge,
  roughBounds,
  surfacePoint,
  surfaceType,
  trianglesOf,
  wireCount,
} from '../../occt';
import type { KernelShape } from '../../types';
import { liesClearlyWithin } from './within-flat-face';
import { boxesOf } from './boxes';
import { type Boxed, boxedEdges } from './boxes';

/** The nearest point of a face. From the axis of a round one all are equally near: its middle stands for them. */
export const spotOf = (face: KernelShape, p: Vec3): Vec3 =>
  attempt(() => surfacePoint(face, p)) ?? middleOf(face);

const withins = new WeakMap<KernelShape, Vec3>();

/** A point that lies on no other face: the middle of the largest triangle. */
export function pointWithin(face: KernelShape): Vec3 {
  let within = withins.get(face);
  if (within) return within;
  const { pos, idx } = trianglesOf(face);
  let largest = -1;
  for (let i = 0; i < idx.length; i += 3) {
    const [a, b, c] = [0, 1, 2].map(k => [...pos.subarray(3 * idx[i + k], 3 * idx[i + k] + 3)] as Vec3);
    const size = len(cross(sub(b, a), sub(c, a)));
    if (size > largest) [largest, within] = [size, scale(add(add(a, b), c), 1 / 3)];
  }
  withins.set(face, (within = spotOf(face, within ?? middleOf(face))));
  return within;
}

const boxedFaces = new WeakMap<KernelShape, Boxed>();

const plainFirst = new WeakMap<KernelShape, readonly KernelShape[]>();

/** Of a face with so few edges in its outline, the neighbours are found without asking all faces for their edges. */
const FEW = 12;

/** Tells what lies on the other side of the edges in a face's outline. */
export function facesBeyond(shape: KernelShape, face: KernelShape, outline: readonly KernelShape[]) {
  const isOther = (one: KernelShape) => one !== face;
  if (outline.length > FEW) return outline.map(edge => facesByEdge(shape).get(edge)?.find(isOther));
  const faces = withPiercedLast(shape);
  return outline.map(edge => faces.find(one => isOther(one) && edgesOf(one).includes(edge)));
}

/** Those with hundreds of holes are rarely asked then. */
function withPiercedLast(shape: KernelShape): readonly KernelShape[] {
  let faces = plainFirst.get(shape);
  if (!faces) {
    const [plain, pierced] = [true, false].map(isPlain =>
      facesOf(shape).filter(one => wireCount(one) < 2 === isPlain),
    );
    plainFirst.set(shape, (faces = [...plain, ...pierced]));
  }
  return faces;
}

/** The parts whose box, grown by `gap`, holds the point. */
function holding({ parts, boxes }: Boxed, [x, y, z]: Vec3, gap: number): KernelShape[] {
  const found: KernelShape[] = [];
  for (let i = 0, b = 0; i < parts.length; i++, b += 6)
    if (
      x >= boxes[b] - gap &&
      x <= boxes[b + 3] + gap &&
      y >= boxes[b + 1] - gap &&
      y <= boxes[b + 4] + gap &&
      z >= boxes[b + 2] - gap &&
      z <= boxes[b + 5] + gap
    )
      found.push(parts[i]);
  return found;
}

/** The faces that come closer to the point than `gap`, in the shape's order. Those of `edge` do, if it is given. */
export function* facesNear(
  shape: KernelShape,
  p: Vec3,
  gap: number,
  edge?: KernelShape,
): Generator<KernelShape> {
  const { faceted } = shape;
  if (faceted) {
    // Making the faces of a mesh takes long: only where the point is on it, and of a dense one only that one.
    const t = triangleAt(faceted.mesh, p, gap);
    if (t >= 0 && faceted.dense) yield facetFace(faceted.mesh, t);
    if (t < 0 || faceted.dense) return;
  }
  for (const face of holding(boxesOf(boxedFaces, shape, facesOf), p, gap))
    if ((edge && edgesOf(face).includes(edge)) || attempt(() => isNear(face, p, gap))) yield face;
}

/** True when the face comes closer to the point than `gap`. */
export function isNear(face: KernelShape, p: Vec3, gap: number): boolean {
  if (isFlatFace(face)) {
    const { o, n } = planeOfFace(face);
    if (Math.abs(dot(sub(p, o), n)) >= gap) return false;
    if (liesClearlyWithin(face, p)) return true;
  } else {
    const [min, max] = roughBounds(face);
    if (p.some((v, i) => v < min[i] - gap || v > max[i] + gap)) return false;
    const tube = surfaceType(face) === 'CYLINDRE' && axisOfFace(face);
    if (tube && Math.abs(len(cross(sub(p, tube.o), tube.d)) - tube.r) >= gap) return false;
  }
  return distanceTo(face, p) < gap;
}

/** The edges whose box, grown by `gap`, holds the point. */
export function edgesAround(shape: KernelShape, p: Vec3, gap: number): KernelShape[] {
  if (shape.faceted && (shape.faceted.dense || triangleAt(shape.faceted.mesh, p, gap) < 0)) return [];
  const faces = boxesOf(boxedFaces, shape, facesOf);
  const around = faces.parts.length ? holding(faces, p, gap) : [shape];
  return [...new Set(around.flatMap(part => holding(boxesOf(boxedEdges, part, edgesOf), p, gap)))];
}

const mids = new WeakMap<KernelShape, Vec3>();

/** The point in the middle of the edge's parameters. */
export function edgeMid(edge: KernelShape): Vec3 {
  let mid = mids.get(edge);
  if (!mid) mids.set(edge, (mid = pointOnEdge(edge, 0.5)));
  return mid;
}

/** The edge that passes nearest to the point, if it comes closer than `gap`. */
export function nearestEdge(edges: readonly KernelShape[], p: Vec3, gap: number): KernelShape | null {
  let best: KernelShape | null = null;
  let nearest = gap;
  for (const edge of edges) {
    const d = attempt(() => distanceTo(edge, p)) ?? gap;
    if (d < nearest) [best, nearest] = [edge, d];
  }
  return best;
}

export const edgeWithMid = (edges: readonly KernelShape[], p: Vec3): KernelShape | undefined =>
  edges.find(edge => near3(edgeMid(edge), p, 0.001));
