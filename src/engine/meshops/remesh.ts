// Triangles of a more even size: long edges are halved, in both of their triangles so that no crack opens.
import { dist } from '../../base/vec';
import { edgeMap } from './edges';
import { nextCorner, type TriMesh, vertexAt } from './mesh';
import { smooth } from './smooth';
import { weld } from './weld';

const LONG = 1.33;

/** `length` is the edge length to aim at. */
export function remesh(pos: Float64Array, idx: Uint32Array, length: number, iterations = 2): TriMesh {
  let mesh = weld(pos, idx);
  for (let i = 0; i < iterations; i++) {
    const finer = splitLongEdges(mesh, LONG * length);
    if (!finer) break;
    mesh = finer;
  }
  return smooth(mesh.pos, mesh.idx, 2, 0.3, true);
}

/** Null when no edge is longer than the limit. */
function splitLongEdges({ pos, idx }: TriMesh, limit: number): TriMesh | null {
  const edges = edgeMap(idx);
  const points = new Float64Array(pos.length + 3 * edges.count);
  points.set(pos);
  const between = (a: number, b: number) => dist(vertexAt(points, a), vertexAt(points, b));
  let vertices = pos.length / 3;
  const middles = edges.first.map(side => {
    const [a, b] = [idx[side], idx[nextCorner(side)]];
    if (!(between(a, b) > limit)) return -1;
    for (let k = 0; k < 3; k++) points[3 * vertices + k] = (pos[3 * a + k] + pos[3 * b + k]) / 2;
    return vertices++;
  });
  if (vertices === pos.length / 3) return null;

  const corners: number[] = [];
  const middle = (side: number) => middles[edges.edgeOf[side]];
  for (let t = 0; t < idx.length; t += 3) {
    // Turned so that the split sides come first.
    const start = [t, t + 1, t + 2].find(s => middle(s) >= 0 && middle(nextCorner(nextCorner(s))) < 0) ?? t;
    const sides = [start, nextCorner(start), nextCorner(nextCorner(start))];
    const [a, b, c] = sides.map(side => idx[side]);
    const [ab, bc, ca] = sides.map(middle);
    if (ab < 0) corners.push(a, b, c);
    else if (bc < 0) corners.push(a, ab, c, ab, b, c);
    else if (ca >= 0) corners.push(a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca);
    else if (between(ab, c) <= between(a, bc)) corners.push(a, ab, c, ab, b, bc, ab, bc, c);
    else corners.push(a, ab, bc, ab, b, bc, a, bc, c);
  }
  return { pos: points.slice(0, 3 * vertices), idx: Uint32Array.from(corners) };
}
