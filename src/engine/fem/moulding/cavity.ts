// The space that the melt fills: its cells, how thick it is at each, and how fast the melt runs there.
import { clamp } from '../../../base/numbers';
import { meshVolume, type TriMesh } from '../../meshops/mesh';
import { cellVolume } from '../element';
import { wallDistance } from '../mesh/distance';
import { byElement, type Neighbours, neighboursOf } from '../mesh/neighbours';
import { gauge, gaugedThickness } from '../mesh/sizing';
import { gridOver, stepsOf, type VoxelMesh, voxelize } from '../mesh/voxelize';

/** The arrays have a value for each element. */
export interface Cavity {
  mesh: VoxelMesh;
  neighbours: Neighbours;
  /** mm³ */
  volume: number;
  /** mm, as are the thicknesses. */
  depth: Float64Array;
  thick: Float64Array;
  /** The median, and the thinnest and thickest but for half a per cent. */
  tNom: number;
  tMin: number;
  tMax: number;
  /** 1 in a typical wall. */
  speed: Float64Array;
}

/** Empty cells cost memory too: the grid may have this many for each element allowed. */
const GRID_CELLS = 12;

/**
 * Cooling goes with the square of a wall's thickness, so the thinnest wall is given a whole number of cells:
 * at least two, where about `cells` filled ones allow it.
 */
export function cavityMesh(
  bodies: TriMesh[],
  cells: number,
): { mesh: VoxelMesh; wall: number; across: number } {
  const { wall, volume, box } = gauge(bodies);
  const usual = Math.max(...stepsOf(gridOver(bodies, { maxCells: cells, maxAlong: 300 })));
  const finest = Math.cbrt(Math.max(volume, box / GRID_CELLS) / (1.5 * cells));
  const across = Math.min(Math.max(2, Math.round(wall / usual)), Math.floor(wall / finest));
  return { mesh: voxelize(bodies, { size: across ? wall / across : finest }), wall, across };
}

export function cavityOf(mesh: VoxelMesh, bodies: TriMesh[]): Cavity {
  const thick = byElement(mesh, gaugedThickness(mesh, bodies));
  const sorted = thick.toSorted();
  const [tMin, tNom, tMax] = [0.005, 0.5, 0.995].map(share => sorted[Math.floor(share * mesh.nel)]);
  return {
    ...{ mesh, thick, tMin, tNom, tMax, neighbours: neighboursOf(mesh) },
    // Several bodies may overlap, which only the cells know.
    volume: bodies.length === 1 ? Math.abs(meshVolume(bodies[0])) : mesh.nel * cellVolume(mesh),
    depth: byElement(mesh, wallDistance(mesh)),
    speed: thick.map(wall => clamp(wall / tNom, 0.15, 3) ** 2),
  };
}
