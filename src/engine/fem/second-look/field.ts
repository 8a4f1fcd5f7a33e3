// Stresses at points of the surface.
import type { Vec3 } from '../../../base/vec';
import { Sampler } from '../mesh/sample';
import type { VoxelMesh } from '../mesh/voxelize';
import type { Hollows } from './surface';

/** Writes the six stresses at a point; false where there is no material. */
export type StressAt = (x: number, y: number, z: number, out: Float64Array) => boolean;

export interface Peak {
  at: Vec3;
  /** Six, in MPa. */
  stress: Float64Array;
  /** Von Mises. */
  size: number;
}

export const highest = <Found extends Peak>(peaks: Found[]): Found | undefined =>
  peaks.reduce((best, one) => (one.size > best.size ? one : best), peaks[0]);

/** Of a field with six values a node. */
export function fieldOf(mesh: VoxelMesh, field: Float64Array): StressAt {
  const at = new Sampler(mesh);
  return (x, y, z, out) => {
    const known = at.moveTo(x, y, z);
    for (let q = 0; q < 6; q++) out[q] = known ? at.read(field, 6, q) : 0;
    return known;
  };
}

/** Samples across a facet. */
const ACROSS = 6;

/**
 * Facets meet in little corners that the true surface does not have, and small cells see them. The mean over the
 * width of a facet is the stress of the round face.
 */
export function smoothed({ curvature, facet }: Hollows, stressAt: StressAt, triangle: number): StressAt {
  if (!curvature[triangle]) return stressAt;
  const [dx, dy, dz] = facet.subarray(3 * triangle, 3 * triangle + 3);
  const own = new Float64Array(6);
  return (x, y, z, out) => {
    const sum = new Float64Array(6);
    for (let n = 0; n < ACROSS; n++) {
      const by = (n + 0.5) / ACROSS - 0.5;
      if (!stressAt(x + by * dx, y + by * dy, z + by * dz, own)) return false;
      for (let q = 0; q < 6; q++) sum[q] += own[q] / ACROSS;
    }
    out.set(sum);
    return true;
  };
}
