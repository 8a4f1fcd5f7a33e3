// A hole that lies across the line where a round face closes is no outline of its own: the kernel leads that of the face
// around it.
import { dist, dot } from '../../../../base/vec';
import {
  bordersOf,
  bounds,
  distanceTo,
  facesOf,
  isPole,
  normalAt,
  partsOf,
  reversed,
  splitBy,
  wholeSurface,
} from '../../occt';
import { giveOrigins, isNamed, originsOf } from '../../occt/names';
import { pointsWithin } from '../../occt/meshing/within';
import type { KernelShape } from '../../types';

/** The ends of a face that has holes there, or else nothing. */
export function endsBesideHoles(face: KernelShape): KernelShape[] | undefined {
  const count = new Map<KernelShape, number>();
  for (const { edge } of bordersOf(face)) count.set(edge, (count.get(edge) ?? 0) + 1);
  const edges = [...count.keys()].filter(edge => !isPole(edge));
  const closing = new Set(edges.filter(edge => count.get(edge) === 2).flatMap(cornersOf));
  const loops = loopsOf(edges.filter(edge => count.get(edge) === 1));
  const crossings = (loop: KernelShape[]) =>
    new Set(loop.flatMap(cornersOf).filter(corner => closing.has(corner))).size;
  // An end crosses the line once, and a hole comes back over it.
  const isEnd = (loop: KernelShape[]) => crossings(loop) % 2 === 1;
  return loops.some(loop => crossings(loop) && !isEnd(loop)) ? loops.filter(isEnd).flat() : undefined;
}

const cornersOf = (edge: KernelShape) => partsOf(edge, 'vertex');

function loopsOf(edges: KernelShape[]): KernelShape[][] {
  let loops: KernelShape[][] = [];
  for (const edge of edges) {
    const meets = (loop: KernelShape[]) =>
      loop.some(one => cornersOf(one).some(corner => cornersOf(edge).includes(corner)));
    loops = [...loops.filter(loop => !meets(loop)), [edge, ...loops.filter(meets).flat()]];
  }
  return loops;
}

/** All of the surface of a face between these edges. */
export function wholeBetween(face: KernelShape, ends: KernelShape[]): KernelShape {
  const surface = wholeSurface(face, dist(...bounds(face)));
  const [p] = pointsWithin(face);
  const pieces = ends.length ? facesOf(splitBy(surface, ends)) : [surface];
  const piece = pieces.find(one => distanceTo(one, p) < 1e-6) ?? face;
  const whole = dot(normalAt(piece, p), normalAt(face, p)) < 0 ? reversed(piece) : piece;
  if (isNamed(face)) giveOrigins(whole, originsOf(face));
  return whole;
}
