// The closed surface around the nodes whose value reaches a level, by marching tetrahedra.
import { clamp } from '../../../base/numbers';
import { cross, dot, sub, type Vec3 } from '../../../base/vec';
import { type TriMesh, vertexAt } from '../../meshops/mesh';
import { relax } from '../../meshops/smooth';
import { weld } from '../../meshops/weld';
import { eachOuterFace } from './sample';
import { countsOf, originOf, stepsOf, type VoxelMesh } from './voxelize';

/** Six tetrahedra share the diagonal from corner 0 to corner 6; these are their other corners, in a ring. */
const RING = [1, 2, 3, 7, 4, 5];
/** A crossing stays this far from its nodes, so that no triangle is without area. */
const CLEAR = 0.001;

export interface IsoMesh extends TriMesh {
  /** The value at each vertex. */
  val: Float32Array;
}

export function isoShape(mesh: VoxelMesh, nodal: ArrayLike<number>, level: number): IsoMesh {
  const points: Vec3[] = [];
  const val: number[] = [];
  const idx: number[] = [];
  const made = new Map<number, number>();
  const inside = (node: number) => nodal[node] >= level;
  /** Where the level is crossed between a node inside and one outside; the node itself when both are one. */
  const vertex = (from: number, to = from): number => {
    const key = from * mesh.nnode + to;
    if (!made.has(key)) {
      const t = from === to ? 0 : clamp((level - nodal[from]) / (nodal[to] - nodal[from]), CLEAR, 1 - CLEAR);
      const [a, b] = [vertexAt(mesh.nodes, from), vertexAt(mesh.nodes, to)];
      made.set(key, points.push(a.map((at, q) => at + t * (b[q] - at)) as Vec3) - 1);
      val.push(from === to ? nodal[from] : level);
    }
    return made.get(key)!;
  };
  const fan = (polygon: number[]) => {
    for (let i = 2; i < polygon.length; i++) idx.push(polygon[0], polygon[i - 1], polygon[i]);
  };

  function cut(tetrahedron: number[]): void {
    const [kept, lost] = [tetrahedron.filter(inside), tetrahedron.filter(node => !inside(node))];
    const polygon = kept.flatMap((from, i) => (i ? lost.toReversed() : lost).map(to => vertex(from, to)));
    if (!polygon.length) return;
    const [p, q, r] = polygon.map(v => points[v]);
    const outward = dot(cross(sub(q, p), sub(r, p)), sub(vertexAt(mesh.nodes, lost[0]), p)) >= 0;
    fan(outward ? polygon : polygon.reverse());
  }

  /** The part of a triangle of the mesh's own skin that is inside. */
  const cap = (...triangle: number[]) =>
    fan(
      triangle.flatMap((node, i) => {
        const next = triangle[(i + 1) % 3];
        if (!inside(node)) return inside(next) ? [vertex(next, node)] : [];
        return inside(next) ? [vertex(node)] : [vertex(node), vertex(node, next)];
      }),
    );

  for (let at = 0; at < mesh.elems.length; at += 8) {
    const corners = mesh.elems.subarray(at, at + 8);
    if (corners.some(inside) && !corners.every(inside))
      for (const [i, corner] of RING.entries()) cut([0, corner, RING[(i + 1) % 6], 6].map(a => corners[a]));
  }
  eachOuterFace(mesh, ([a, b, c, d]) => {
    cap(a, b, c);
    cap(a, c, d);
  });
  return { pos: new Float64Array(points.flat()), idx: new Uint32Array(idx), val: Float32Array.from(val) };
}

/** Takes the steps of the cells out of a surface, in place. */
export function smoothMesh<Mesh extends TriMesh>(mesh: Mesh, passes = 3): Mesh {
  relax(mesh, passes, [0.5, -0.53]);
  return mesh;
}

/** The material that an optimised shape keeps. */
export function keptSurface(mesh: VoxelMesh, crit: ArrayLike<number>, level = 0.5): TriMesh {
  const rough = isoShape(mesh, crit, level);
  if (!rough.idx.length) return rough;
  const { pos, idx } = weld(rough.pos, rough.idx);
  const smoothed = smoothMesh({ pos: pos.slice(), idx }, 2);
  // Smoothing would make the outer faces bulge: they are what is bolted on, and what stands on a printer's bed.
  const [low, steps] = [originOf(mesh), stepsOf(mesh)];
  const high = countsOf(mesh).map((count, q) => low[q] + count * steps[q]);
  pos.forEach((at, i) => {
    const [from, to] = [low[i % 3], high[i % 3]];
    smoothed.pos[i] = at === from || at === to ? at : clamp(smoothed.pos[i], from, to);
  });
  return smoothed;
}
