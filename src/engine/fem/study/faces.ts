// Picked faces as triangles: their area and normal, and how they share themselves out to the nodes.
import { add, cross, dist, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import type { Soup } from '../mesh/near';
import { Sampler } from '../mesh/sample';
import type { VoxelMesh } from '../mesh/voxelize';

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

/** Points about `step` apart, each with the area that it stands for; in strips, since triangles may be needles. */
function eachSpot(
  { corners, area }: Facet,
  step: number,
  see: (x: number, y: number, z: number, area: number) => void,
) {
  const sides = corners.map((_, i) => dist(corners[(i + 1) % 3], corners[(i + 2) % 3]));
  const tip = sides.indexOf(Math.min(...sides));
  const [a, b, c] = [0, 1, 2].map(i => corners[(tip + i) % 3]);
  const [down, across] = [sub(b, a), sub(c, b)];
  const strips = Math.ceil(Math.max(...sides) / step);
  for (let strip = 0; strip < strips; strip++) {
    const [from, to] = [strip / strips, (strip + 1) / strips];
    const s = ((2 / 3) * (to ** 3 - from ** 3)) / (to ** 2 - from ** 2);
    const spots = Math.ceil((to * sides[tip]) / step);
    for (let spot = 0; spot < spots; spot++) {
      const t = (s * (spot + 0.5)) / spots;
      const at = (q: number) => a[q] + s * down[q] + t * across[q];
      see(at(0), at(1), at(2), (area * (to ** 2 - from ** 2)) / spots);
    }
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
    eachSpot(facet, mesh.h / 4, (x, y, z, area) => {
      if (!at.moveTo(x, y, z)) return;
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
