// Whether a point lies within a flat face. Each of many holes in a face asks, and the kernel looks at all its edges anew.
import { dist, onSegment, type Vec3 } from '../../../../base/vec';
import { arcOf, curveType, edgesOf, planeOfFace, pointsOnEdge, segmentOf } from '../../occt';
import type { KernelShape } from '../../types';
import { boxedEdges } from './boxes';
import { boxesOf, courseOf } from './boxes';

/** Nearer to an edge than this, the kernel decides. */
const CLEAR = 0.0011;
/** A ray that runs beside the round numbers of drawings meets no corner. */
const ASIDE = 1.234567e-5;

const ends = new WeakMap<KernelShape, Vec3[]>();

function endsOf(edge: KernelShape): Vec3[] {
  let points = ends.get(edge);
  if (!points) ends.set(edge, (points = segmentOf(edge) ?? pointsOnEdge(edge, [0, 1])));
  return points;
}

/** For a point in the plane of the face. False also where it lies too near to an edge to tell. */
export function liesClearlyWithin(face: KernelShape, p: Vec3): boolean {
  const rim = edgesOf(face).length === 1 && arcOf(edgesOf(face)[0]);
  if (rim) return dist(p, rim.o) < rim.r - CLEAR;
  const { n } = planeOfFace(face);
  const k = [0, 1, 2].reduce((most, i) => (Math.abs(n[i]) > Math.abs(n[most]) ? i : most));
  const [u, v] = [(k + 1) % 3, (k + 2) % 3];
  const { parts, boxes } = boxesOf(boxedEdges, face, edgesOf);
  const height = p[v] + ASIDE;
  const isAbove = (q: Vec3) => q[v] > height;
  let inside = false;
  for (let i = 0, b = 0; i < parts.length; i++, b += 6) {
    if (boxes[b + 3 + u] < p[u] - CLEAR || boxes[b + v] > p[v] + CLEAR || boxes[b + 3 + v] < p[v] - CLEAR)
      continue;
    // Of an edge that lies wholly to one side, its ends tell how often the ray goes through it.
    const beside = boxes[b + u] > p[u] + CLEAR;
    const straight = beside || curveType(parts[i]) === 'LINE';
    const course = straight ? endsOf(parts[i]) : courseOf(parts[i]);
    for (let s = 1; s < course.length; s++) {
      const [from, to] = [course[s - 1], course[s]];
      if (!beside && isNear(p, from, to, course.length > 2)) return false;
      if (isAbove(from) === isAbove(to)) continue;
      const t = (height - from[v]) / (to[v] - from[v]);
      if (beside || from[u] + t * (to[u] - from[u]) > p[u]) inside = !inside;
    }
  }
  return inside;
}

/** A curve bulges out of the line between two of its points by less than half their distance. */
function isNear(p: Vec3, a: Vec3, b: Vec3, curved: boolean): boolean {
  const foot = onSegment(p, a, b);
  return dist(p, foot) < CLEAR + (curved ? dist(a, b) / 2 : 0);
}
