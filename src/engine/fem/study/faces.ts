// Picked faces as triangles: their area and normal, and how they share themselves out to the nodes.
import { add, cross, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import type { Soup } from '../mesh/near';
import { Sampler } from '../mesh/sample';
import { originOf, stepsOf, type VoxelMesh } from '../mesh/voxelize';

export interface Facet {
  corners: Vec3[];
  centre: Vec3;
  /** Outward. */
  normal: Vec3;
  area: number;
}

export function facetAt(tris: Soup, index: number): Facet {
  const corners = [0, 3, 6].map(at => [...tris.subarray(9 * index + at, 9 * index + at + 3)] as Vec3);
  const [a, b, c] = corners;
  const twice = cross(sub(b, a), sub(c, a));
  return { corners, centre: scale(add(add(a, b), c), 1 / 3), normal: norm(twice), area: len(twice) / 2 };
}

export const facetsOf = (tris: Soup): Facet[] =>
  Array.from({ length: tris.length / 9 }, (_, i) => facetAt(tris, i));

/** About `count` of them, evenly picked. */
export function someFacets(tris: Soup, count: number): Facet[] {
  const all = tris.length / 9;
  const every = Math.max(1, Math.floor(all / count));
  return Array.from({ length: Math.ceil(all / every) }, (_, i) => facetAt(tris, i * every));
}

export const areaOf = (tris: Soup): number => facetsOf(tris).reduce((sum, { area }) => sum + area, 0);

/** The convex pieces into which planes across an axis, `step` apart, cut a convex one. */
function sliced(piece: Vec3[], axis: number, origin: number, step: number): Vec3[][] {
  const inSteps = (p: Vec3) => (p[axis] - origin) / step;
  const [low, high] = [Math.min(...piece.map(inSteps)), Math.max(...piece.map(inSteps))];
  const pieces: Vec3[][] = [];
  let rest = piece;
  for (let plane = Math.floor(low + 1e-6) + 1; plane < high - 1e-6; plane++) {
    const [below, above]: Vec3[][] = [[], []];
    rest.forEach((p, i) => {
      const next = rest[(i + 1) % rest.length];
      const [from, to] = [inSteps(p) - plane, inSteps(next) - plane];
      if (from <= 0) below.push(p);
      if (from >= 0) above.push(p);
      if (from * to >= 0) return;
      const crossing = add(p, scale(sub(next, p), from / (from - to)));
      below.push(crossing);
      above.push(crossing);
    });
    pieces.push(below);
    rest = above;
  }
  return [...pieces, rest];
}

/** Points that each stand for some area, three to a triangle within a cell: so parabolas are summed as they are. */
function eachSpot(mesh: VoxelMesh, { corners }: Facet, see: (p: Vec3, area: number) => void): void {
  const [origin, step] = [originOf(mesh), stepsOf(mesh)];
  let pieces = [corners];
  for (const q of [0, 1, 2]) pieces = pieces.flatMap(piece => sliced(piece, q, origin[q], step[q]));
  for (const piece of pieces)
    for (let i = 2; i < piece.length; i++) {
      const [a, b, c] = [piece[0], piece[i - 1], piece[i]];
      const area = len(cross(sub(b, a), sub(c, a))) / 2;
      const third = scale(add(add(a, b), c), 1 / 6);
      if (area) for (const corner of [a, b, c]) see(add(third, scale(corner, 0.5)), area / 3);
    }
}

export interface NodeShare {
  /** mm² */
  area: number;
  /** The sum of area times outward normal. */
  facing: Vec3;
}

/** Each node's part of the faces. Equal parts would overload rims and corners, and show stress that is not there. */
export function nodeShares(mesh: VoxelMesh, tris: Soup): Map<number, NodeShare> {
  const shares = new Map<number, NodeShare>();
  const at = new Sampler(mesh);
  for (const facet of facetsOf(tris).filter(({ area }) => area > 0))
    eachSpot(mesh, facet, (p, area) => {
      if (!at.moveTo(...p)) return;
      for (let a = 0; a < 8; a++) {
        if (at.weights[a] < 1e-9) continue;
        let share = shares.get(at.nodes[a]);
        if (!share) shares.set(at.nodes[a], (share = { area: 0, facing: [0, 0, 0] }));
        share.area += at.weights[a] * area;
        for (let q = 0; q < 3; q++) share.facing[q] += at.weights[a] * area * facet.normal[q];
      }
    });
  return shares;
}
