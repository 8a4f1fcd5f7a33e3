// Loops from the triangles of a closed mesh: sections, outlines of faces, and the shadow of all that
// stands above a height. Pieces are joined by the numbers of their corners, so no tolerance is needed.
import { addTo } from '../../../base/maps';
import type { Vec2 } from '../../../base/vec';
import type { TriMesh } from '../../meshops/mesh';
import { simplifyLoop, unite } from './regions';
import type { Loop, Region } from '../types';

/** Directed pieces between numbered points, which become loops. */
export class Chains {
  private readonly next = new Map<number, number[]>();

  add(from: number, to: number): void {
    addTo(this.next, from, to);
  }

  loops(pointOf: (id: number) => Vec2): Loop[] {
    const loops: Loop[] = [];
    for (const [start, ways] of this.next)
      while (ways.length) {
        const loop = [pointOf(start)];
        for (let at = ways.pop(); at !== undefined && at !== start; at = this.next.get(at)?.pop())
          loop.push(pointOf(at));
        if (loop.length > 2) loops.push(loop);
      }
    return loops;
  }
}

/** Numbers for the corners of a mesh and, below zero, for the points where its edges cross a height. */
function pointsAt({ pos }: TriMesh, z: number) {
  const n = pos.length / 3;
  return {
    above: (v: number) => pos[3 * v + 2] > z,
    crossing: (a: number, b: number) => -1 - (Math.min(a, b) * n + Math.max(a, b)),
    pointOf(id: number): Vec2 {
      if (id >= 0) return [pos[3 * id], pos[3 * id + 1]];
      const [a, b] = [3 * Math.floor((-1 - id) / n), 3 * ((-1 - id) % n)];
      const t = (z - pos[a + 2]) / (pos[b + 2] - pos[a + 2]);
      return [pos[a] + t * (pos[b] - pos[a]), pos[a + 1] + t * (pos[b + 1] - pos[a + 1])];
    },
  };
}

/** The cut through each triangle, running so that the triangle's upper part lies to its left from outside. */
function cuts({ idx }: TriMesh, triangles: Iterable<number>, at: ReturnType<typeof pointsAt>): Chains {
  const chains = new Chains();
  for (const t of triangles) {
    let down = 0;
    let up = 0;
    for (let k = 0; k < 3; k++) {
      const a = idx[3 * t + k];
      const b = idx[3 * t + ((k + 1) % 3)];
      if (at.above(a) === at.above(b)) continue;
      if (at.above(a)) down = at.crossing(a, b);
      else up = at.crossing(a, b);
    }
    if (down) chains.add(down, up);
  }
  return chains;
}

const everyTriangle = ({ idx }: TriMesh) => Array.from({ length: idx.length / 3 }, (_, t) => t);

export function sliceLoops(mesh: TriMesh, z: number): Region {
  const at = pointsAt(mesh, z);
  return unite(cuts(mesh, everyTriangle(mesh), at).loops(at.pointOf));
}

/** The place of the first of some rising heights that is not below `z`, by bisection. */
export function firstFrom(heights: number[], z: number): number {
  let from = 0;
  for (let to = heights.length; from < to; ) {
    const middle = (from + to) >> 1;
    if (heights[middle] < z) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** For each of the rising heights, the triangles that reach it. */
function sortedInto(heights: number[], { pos, idx }: TriMesh): number[][] {
  const lists = heights.map((): number[] => []);
  for (let t = 0; t < idx.length / 3; t++) {
    const [a, b, c] = [pos[3 * idx[3 * t] + 2], pos[3 * idx[3 * t + 1] + 2], pos[3 * idx[3 * t + 2] + 2]];
    const [low, high] = [Math.min(a, b, c), Math.max(a, b, c)];
    for (let k = firstFrom(heights, low); heights[k] < high; k++) lists[k].push(t);
  }
  return lists;
}

/** The sections at many rising heights. Where meshes overlap, they are one. */
export function sectionsOf(meshes: TriMesh[], heights: number[]): Region[] {
  const reaching = meshes.map(mesh => sortedInto(heights, mesh));
  return heights.map((z, k) =>
    unite(
      meshes.flatMap((mesh, m) => {
        const at = pointsAt(mesh, z);
        // Points in line cost the union time, and add nothing.
        return cuts(mesh, reaching[m][k], at)
          .loops(at.pointOf)
          .map(loop => simplifyLoop(loop, 1e-3));
      }),
    ),
  );
}

/** The sides of some triangles that none of the others shares. */
export function rimOf({ pos, idx }: TriMesh, triangles: number[]): [number, number][] {
  const n = pos.length / 3;
  const sides = new Map<number, number>();
  for (const t of triangles)
    for (let k = 0; k < 3; k++) {
      const [a, b] = [idx[3 * t + k], idx[3 * t + ((k + 1) % 3)]];
      const key = a < b ? a * n + b : b * n + a;
      sides.set(key, (sides.get(key) ?? 0) + (a < b ? 1 : -1));
    }
  const rim: [number, number][] = [];
  for (const [key, count] of sides) {
    const [a, b] = [Math.floor(key / n), key % n];
    for (let i = Math.abs(count); i > 0; i--) rim.push(count > 0 ? [a, b] : [b, a]);
  }
  return rim;
}

/** What some triangles cover from above, as far as they lie above a height. */
export function coverOf(mesh: TriMesh, triangles: number[]): (z: number) => Region {
  const rim = rimOf(mesh, triangles);
  return z => {
    const at = pointsAt(mesh, z);
    const chains = cuts(mesh, triangles, at);
    for (const [a, b] of rim)
      if (at.above(a) || at.above(b))
        chains.add(at.above(a) ? a : at.crossing(a, b), at.above(b) ? b : at.crossing(a, b));
    return unite(chains.loops(at.pointOf));
  };
}

/** The unit normal of a triangle. */
export function triangleNormal({ pos, idx }: TriMesh, t: number): [number, number, number] {
  const [a, b, c] = [3 * idx[3 * t], 3 * idx[3 * t + 1], 3 * idx[3 * t + 2]];
  const [ux, uy, uz] = [pos[b] - pos[a], pos[b + 1] - pos[a + 1], pos[b + 2] - pos[a + 2]];
  const [vx, vy, vz] = [pos[c] - pos[a], pos[c + 1] - pos[a + 1], pos[c + 2] - pos[a + 2]];
  const [x, y, z] = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
  const length = Math.sqrt(x * x + y * y + z * z) || 1;
  return [x / length, y / length, z / length];
}

/** Over all material there is a triangle that looks up, so these give the union of every section from z up. */
export const shadowOf = (mesh: TriMesh): ((z: number) => Region) =>
  coverOf(
    mesh,
    everyTriangle(mesh).filter(t => triangleNormal(mesh, t)[2] > 1e-5),
  );
