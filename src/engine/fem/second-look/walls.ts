// How thick a part is where an edge disturbs its stress.
import type { Vec3 } from '../../../base/vec';
import { cornersOf, triNormal } from '../../meshops/mesh';
import { wallThickness } from '../mesh/thickness';
import { originOf, stepsOf } from '../mesh/voxelize';
import type { Scene } from './box';
import type { Foot } from './edges';

/**
 * How thick the part is round a point of its surface: across its cells, which go by the thinnest way through, and
 * straight in from the surface, which sees what a slot has left.
 */
export function wallsOf({ body, mesh }: Scene): (p: Vec3, triangle: number, foot: Foot) => number {
  const { nx, ny, nz, share, h } = mesh;
  const cell = mesh.cell.slice();
  if (share) for (let c = 0, e = 0; c < cell.length; c++) if (cell[c] && share[e++] < 0.5) cell[c] = 0;
  const thick = wallThickness({ ...mesh, cell, nel: cell.reduce((sum, one) => sum + one, 0) });
  const [origin, step] = [originOf(mesh), stepsOf(mesh)];
  const cellAt = (p: Vec3) => p.map((at, q) => Math.floor((at - origin[q]) / step[q]));
  const thickAt = (i: number, j: number, k: number) =>
    i < 0 || j < 0 || k < 0 || i >= nx || j >= ny || k >= nz ? 0 : thick[(k * ny + j) * nx + i];
  return (p, triangle, foot) => {
    let across = 0;
    // Cells in a corner are thin every way, so those a little farther from the edge are asked.
    const away = (2 * h) / Math.max(foot.distance, 1e-6);
    const [i, j, k] = cellAt(
      foot.distance > 1e-6 ? (p.map((at, q) => at + away * (at - foot.at[q])) as Vec3) : p,
    );
    for (let n = 0; n < 27; n++)
      across = Math.max(
        across,
        thickAt(i + (n % 3) - 1, j + (Math.floor(n / 3) % 3) - 1, k + Math.floor(n / 9) - 1),
      );
    // A point on an edge of the part is moved a little on to its triangle, or the way in would run along the side.
    const corners = cornersOf(body, triangle);
    const inwards = triNormal(body.pos, body.idx, triangle);
    const from = p.map(
      (at, q) => at + 0.01 * (corners[0][q] + corners[1][q] + corners[2][q] - 3 * at),
    ) as Vec3;
    let depth = h / 2;
    let met = false;
    for (let solid = true; depth < 2 * h || solid; depth += h / 2) {
      const [a, b, c] = cellAt(from.map((at, q) => at - depth * inwards[q]) as Vec3);
      solid = thickAt(a, b, c) > 0;
      met ||= solid;
    }
    return met ? Math.min(across, depth) : across;
  };
}
