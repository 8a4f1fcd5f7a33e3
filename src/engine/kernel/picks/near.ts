// Which faces and edges lie at a point. One exact distance takes the kernel longer than a thousand
// boxes take here, so the boxes are asked first.
import { near3, type Vec3 } from '../../../base/vec';
import { attempt, bounds, distanceTo, edgesOf, facesOf, pointOnEdge } from '../occt';
import type { KernelShape } from '../types';

/** Parts of a shape with their boxes, six numbers each. A part without a box is left out. */
interface Boxed {
  parts: KernelShape[];
  boxes: Float64Array;
}
const boxedFaces = new WeakMap<KernelShape, Boxed>();
const boxedEdges = new WeakMap<KernelShape, Boxed>();

function boxed(
  known: WeakMap<KernelShape, Boxed>,
  shape: KernelShape,
  partsOf: (shape: KernelShape) => readonly KernelShape[],
): Boxed {
  let found = known.get(shape);
  if (!found) {
    const parts: KernelShape[] = [];
    const boxes: number[] = [];
    for (const part of partsOf(shape)) {
      const box = attempt(() => bounds(part));
      if (!box) continue;
      parts.push(part);
      boxes.push(...box[0], ...box[1]);
    }
    known.set(shape, (found = { parts, boxes: Float64Array.from(boxes) }));
  }
  return found;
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

/** The faces that come closer to the point than `gap`, in the shape's order. */
export function* facesNear(shape: KernelShape, p: Vec3, gap: number): Generator<KernelShape> {
  for (const face of holding(boxed(boxedFaces, shape, facesOf), p, gap))
    if ((attempt(() => distanceTo(face, p)) ?? gap) < gap) yield face;
}

/** The edges whose box, grown by `gap`, holds the point. */
export function edgesAround(shape: KernelShape, p: Vec3, gap: number): KernelShape[] {
  const faces = boxed(boxedFaces, shape, facesOf);
  const around = faces.parts.length ? holding(faces, p, gap) : [shape];
  return [...new Set(around.flatMap(part => holding(boxed(boxedEdges, part, edgesOf), p, gap)))];
}

const mids = new WeakMap<KernelShape, Vec3>();

/** The point in the middle of the edge's parameters. */
export function edgeMid(edge: KernelShape): Vec3 {
  let mid = mids.get(edge);
  if (!mid) mids.set(edge, (mid = pointOnEdge(edge, 0.5)));
  return mid;
}

export const edgeWithMid = (edges: readonly KernelShape[], p: Vec3): KernelShape | undefined =>
  edges.find(edge => near3(edgeMid(edge), p, 0.001));
