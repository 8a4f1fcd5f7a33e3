// A straight prism with many flat sides, such as a letter, taken apart into its outlines.
import { polyArea } from '../../../../../base/polygon';
import { dot, sub, type Vec2, type Vec3 } from '../../../../../base/vec';
import { planeFromNormal, toLocal3 } from '../../../planes';
import type { KernelShape, PlaneFrame } from '../../../types';
import { oc } from '../../runtime';
import {
  edgesOf,
  facesByEdge,
  facesOf,
  isFlatFace,
  partsOf,
  planeOfFace,
  take,
  wiresOfFace,
} from '../../shape';

/** One outline. The material lies on its left, seen from the top: that of a hole runs clockwise. */
export interface Outline {
  /**
   * Runs in step with `sides`: side i goes from corner i to corner i + 1, and the last one back to
   * corner 0.
   */
  corners: { at: Vec2; low: KernelShape; high: KernelShape }[];
  /** From each corner to the next. */
  sides: { face: KernelShape; low: KernelShape; high: KernelShape }[];
}

export interface Prism {
  /** Stands on the lower end, and looks along the sides. */
  frame: PlaneFrame;
  height: number;
  low: KernelShape;
  high: KernelShape;
  /** The outer one first. */
  outlines: Outline[];
}

export const areaOf = ({ outlines }: Prism): Vec2[][] =>
  outlines.map(({ corners }) => corners.map(({ at }) => at));

const pointOf = (vertex: KernelShape): Vec3 => take(oc().BRep_Tool.Pnt(vertex.wrapped));

const sidesOf = (face: KernelShape) => edgesOf(face).length;

/** Null for any other solid. */
export function prismOf(solid: KernelShape): Prism | null {
  const faces = facesOf(solid);
  if (!faces.every(isFlatFace)) return null;
  // The ends are taken to be the two faces with the most edges, those of holes included.
  const [high, low] = [...faces].sort((a, b) => sidesOf(b) - sidesOf(a));
  const [top, bottom] = [high, low].map(planeOfFace);
  const isSide = (face: KernelShape) =>
    face === high ||
    face === low ||
    (sidesOf(face) === 4 && Math.abs(dot(planeOfFace(face).n, top.n)) < 1e-9);
  // Each edge of an end needs one side face: an L has 6 edges at each end and 8 faces, and 8 - 2 =
  // 6.
  if (sidesOf(low) !== sidesOf(high) || sidesOf(low) !== faces.length - 2) return null;
  if (dot(top.n, bottom.n) > 1e-12 - 1 || !faces.every(isSide)) return null;
  // The origin lies on the lower end and the normal points to the upper one, so heights count from
  // 0 up to `height`.
  const frame = planeFromNormal(bottom.o, top.n);
  const { outer, holes } = wiresOfFace(high);
  const outlines = [outer, ...holes].map((wire, i) => outlineOf(solid, wire, high, frame, i > 0));
  if (!outlines.every(outline => outline !== null)) return null;
  return { frame, height: dot(sub(top.o, bottom.o), top.n), low, high, outlines };
}

/** The part that two lists have in common. */
const shared = (a: readonly KernelShape[], b: readonly KernelShape[]) => a.find(part => b.includes(part));

function outlineOf(
  solid: KernelShape,
  wire: KernelShape,
  end: KernelShape,
  frame: PlaneFrame,
  isHole: boolean,
): Outline | null {
  const edges = inOrder(edgesOf(wire));
  if (!edges) return null;
  const around = facesByEdge(solid);
  const placed = (edge: KernelShape, i: number) => {
    // The corner where this edge begins is the one it shares with the edge before; for the first
    // edge, `at(-1)` gives the last.
    const high = shared(partsOf(edge, 'vertex'), partsOf(edges.at(i - 1)!, 'vertex'))!;
    return { edge, high, at: toLocal3(frame, pointOf(high)).slice(0, 2) as Vec2 };
  };
  let ring = edges.map(placed);
  // An outer outline must have a positive area, a hole a negative one. After turning the order
  // round, the corners are worked out anew, since each edge now begins at its other end.
  if (polyArea(ring.map(({ at }) => at)) > 0 === isHole) {
    edges.reverse();
    ring = edges.map(placed);
  }
  const faces = ring.map(({ edge }) => around.get(edge)!.find(face => face !== end)!);
  const corners = ring.map(({ high, at }, i) => {
    // Side faces i - 1 and i meet in the upright edge at corner i. Its other vertex is the lower
    // corner.
    const upright = shared(edgesOf(faces[i]), edgesOf(faces.at(i - 1)!));
    const low = upright && partsOf(upright, 'vertex').find(vertex => vertex !== high);
    return low && { at, low, high };
  });
  const sides = faces.map((face, i) => {
    const ends = [corners[i]?.low, corners[(i + 1) % corners.length]?.low];
    // The lower edge of a side is the one with both vertices among the lower corners; uprights
    // have only one there.
    const low = edgesOf(face).find(edge => partsOf(edge, 'vertex').every(vertex => ends.includes(vertex)));
    return low && { face, low, high: ring[i].edge };
  });
  if (!corners.every(corner => corner !== undefined) || !sides.every(side => side !== undefined)) return null;
  return { corners, sides };
}

/** The edges of a closed wire one after the other. */
function inOrder(edges: readonly KernelShape[]): KernelShape[] | null {
  // With two edges, neighbours would share both vertices, and `outlineOf` could not tell which
  // corner comes first.
  if (edges.length < 3) return null;
  const left = new Set(edges);
  const ring = [edges[0]];
  // The walk may set out either way round, as `outlineOf` corrects the direction afterwards.
  let [, end] = partsOf(edges[0], 'vertex');
  const byEnd = new Map<KernelShape, KernelShape[]>();
  for (const edge of edges)
    for (const vertex of partsOf(edge, 'vertex')) byEnd.set(vertex, [...(byEnd.get(vertex) ?? []), edge]);
  left.delete(edges[0]);
  while (left.size) {
    // Edges already walked are no longer in `left`, so the walk cannot turn back. If it gets stuck
    // while some remain, the edges do not form one ring.
    const next = byEnd.get(end)?.find(edge => left.has(edge));
    if (!next) return null;
    left.delete(next);
    ring.push(next);
    end = partsOf(next, 'vertex').find(vertex => vertex !== end)!;
  }
  return ring;
}
