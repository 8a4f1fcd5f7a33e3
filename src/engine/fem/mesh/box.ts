import type { Vec3 } from '../../../base/vec';
import type { TriMesh } from '../../meshops/mesh';
import { SGN } from '../element';

// biome-ignore format: two triangles for each of -x, +x, -y, +y, -z, +z
const SIDES = [0,4,7, 0,7,3, 1,2,6, 1,6,5, 0,1,5, 0,5,4, 3,7,6, 3,6,2, 0,3,2, 0,2,1, 4,5,6, 4,6,7];

/** With its lowest corner at `at`. */
export const boxBody = (size: Vec3, at: Vec3 = [0, 0, 0]): TriMesh => ({
  pos: new Float64Array(SGN.flatMap(corner => corner.map((side, q) => at[q] + (side > 0 ? size[q] : 0)))),
  idx: new Uint32Array(SIDES),
});
