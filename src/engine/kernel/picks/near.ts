// Which faces and edges lie at a point. One exact distance takes the kernel longer than a thousand
// boxes take here, so the boxes are asked first.
import { near3, type Vec3 } from '../../../base/vec';
import { type Bounds, bounds, distanceTo, edgesOf, facesOf, pointOnEdge } from '../occt';
import type { KernelShape } from '../types';

const boxesOf = new WeakMap<KernelShape, { face: KernelShape; box: Bounds }[]>();

/** The faces of a shape with their boxes. A face without one is left out. */
export function faceBoxes(shape: KernelShape): { face: KernelShape; box: Bounds }[] {
  let boxes = boxesOf.get(shape);
  if (!boxes) {
    boxes = facesOf(shape).flatMap(face => {
      const box = attempt(() => bounds(face));
      return box ? [{ face, box }] : [];
    });
    boxesOf.set(shape, boxes);
  }
  return boxes;
}

export const inBox = (p: Vec3, [min, max]: Bounds, gap: number): boolean =>
  p.every((v, i) => v >= min[i] - gap && v <= max[i] + gap);

/** The faces that come closer to the point than `gap`, in the shape's order. */
export function* facesNear(shape: KernelShape, p: Vec3, gap: number): Generator<KernelShape> {
  for (const { face, box } of faceBoxes(shape))
    if (inBox(p, box, gap) && (attempt(() => distanceTo(face, p)) ?? gap) < gap) yield face;
}

/** The edges whose box, grown by `gap`, holds the point. */
export function edgesAround(shape: KernelShape, p: Vec3, gap: number): KernelShape[] {
  const faces = faceBoxes(shape);
  const edges = faces.length
    ? new Set(faces.flatMap(({ face, box }) => (inBox(p, box, gap) ? edgesOf(face) : [])))
    : edgesOf(shape);
  return [...edges].filter(edge => {
    const box = attempt(() => bounds(edge));
    return box && inBox(p, box, gap);
  });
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

/** Nothing where the kernel cannot answer: such a face or edge is not the one that was picked. */
export function attempt<T>(ask: () => T): T | undefined {
  try {
    return ask();
  } catch {
    return undefined;
  }
}
