// Heights on a grid: of the part, and of a tool's tip when the tool rests on the part.
import type { TriMesh } from '../meshops/mesh';
import { millShape, riseAt } from './tools';
import type { Box, CamTool, HeightField } from './types';

const MOST_POINTS = 1e8;

/** The highest surface exactly under each grid point. */
export function heightField(
  bodies: readonly { mesh: TriMesh }[],
  { min, max }: Box,
  cell: number,
): HeightField {
  const [nx, ny] = [0, 1].map(i => Math.max(2, Math.ceil((max[i] - min[i]) / cell) + 1));
  if (!(nx * ny <= MOST_POINTS))
    throw new Error('The part is too large for so fine a step. Use a larger stepover.');
  const field = { H: new Float32Array(nx * ny).fill(-Infinity), nx, ny, cell, x0: min[0], y0: min[1] };
  for (const { mesh } of bodies) for (let t = 0; t < mesh.idx.length; t += 3) raise(field, mesh, t);
  return field;
}

/** A point on the side between two triangles belongs to both. */
const EDGE = 1e-7;

function raise({ H, nx, ny, cell, x0, y0 }: HeightField, { pos, idx }: TriMesh, t: number): void {
  const a = 3 * idx[t];
  const b = 3 * idx[t + 1];
  const c = 3 * idx[t + 2];
  const ax = (pos[a] - x0) / cell;
  const ay = (pos[a + 1] - y0) / cell;
  const ux = (pos[b] - pos[a]) / cell;
  const uy = (pos[b + 1] - pos[a + 1]) / cell;
  const vx = (pos[c] - pos[a]) / cell;
  const vy = (pos[c + 1] - pos[a + 1]) / cell;
  const area = ux * vy - uy * vx;
  if (Math.abs(area) < 1e-12) return;
  const i0 = Math.max(0, Math.ceil(ax + Math.min(0, ux, vx) - EDGE));
  const i1 = Math.min(nx - 1, ax + Math.max(0, ux, vx) + EDGE);
  const j1 = Math.min(ny - 1, ay + Math.max(0, uy, vy) + EDGE);
  for (let j = Math.max(0, Math.ceil(ay + Math.min(0, uy, vy) - EDGE)); j <= j1; j++)
    for (let i = i0; i <= i1; i++) {
      const u = ((i - ax) * vy - (j - ay) * vx) / area;
      const v = (ux * (j - ay) - uy * (i - ax)) / area;
      if (u < -EDGE || v < -EDGE || u + v > 1 + EDGE) continue;
      const z = pos[a + 2] + u * (pos[b + 2] - pos[a + 2]) + v * (pos[c + 2] - pos[a + 2]);
      if (z > H[j * nx + i]) H[j * nx + i] = z;
    }
}

export function fieldAt({ H, nx, ny, cell, x0, y0 }: HeightField, x: number, y: number): number {
  const i = Math.round((x - x0) / cell);
  const j = Math.round((y - y0) / cell);
  return i < 0 || j < 0 || i >= nx || j >= ny ? -Infinity : H[j * nx + i];
}

/** Stands for minus infinity while heights are compared. */
const VOID = -1e9;

/** The lowest height of the tip over each grid point at which no grid point pokes into the tool. */
export function toolOffsetField(field: HeightField, tool: CamTool): HeightField {
  const { H, nx, ny, cell } = field;
  const shape = millShape(tool);
  const reach = shape.radius / cell + 1e-9;
  // The tool's underside, row by row from its middle.
  const profiles = Array.from({ length: Math.floor(reach) + 1 }, (_, dj) => {
    const half = Math.floor(Math.sqrt(reach * reach - dj * dj));
    return Float64Array.from({ length: 2 * half + 1 }, (_, k) =>
      riseAt(shape, cell * Math.hypot(k - half, dj)),
    );
  });
  const tips = new Float32Array(H.length).fill(-Infinity);
  const [row, rested, contact] = [new Float64Array(nx), new Float32Array(nx), new Int32Array(nx)];
  for (let j = 0; j < ny; j++) {
    for (let i = 0; i < nx; i++) row[i] = Math.max(VOID, H[j * nx + i]);
    profiles.forEach((profile, dj) => {
      restOnRow(row, profile, rested, contact);
      if (j + dj < ny) keepHigher(tips, (j + dj) * nx, rested);
      if (dj && j >= dj) keepHigher(tips, (j - dj) * nx, rested);
    });
  }
  return { ...field, H: tips.map(z => (z < VOID / 2 ? -Infinity : z)) };
}

function keepHigher(tips: Float32Array, start: number, row: Float32Array): void {
  for (let i = 0; i < row.length; i++) if (row[i] > tips[start + i]) tips[start + i] = row[i];
}

/**
 * A convex profile that slides along a row never touches it further back than before. So the places are
 * taken by halving, and each searches only between the contacts of its two neighbours.
 */
function restOnRow(
  row: Float64Array,
  profile: Float64Array,
  rested: Float32Array,
  contact: Int32Array,
): void {
  const n = row.length;
  const half = profile.length >> 1;
  for (let stride = 16; stride >= 1; stride >>= 1) {
    const first = stride === 16;
    for (let i = first ? 0 : stride; i < n; i += first ? stride : 2 * stride) {
      const from = Math.max(i - half, first ? 0 : contact[i - stride]);
      const to = Math.min(i + half, first || i + stride >= n ? n - 1 : contact[i + stride]);
      let at = from;
      let best = row[from] - profile[from - i + half];
      for (let k = from + 1; k <= to; k++) {
        const z = row[k] - profile[k - i + half];
        if (z > best) {
          best = z;
          at = k;
        }
      }
      rested[i] = best;
      contact[i] = at;
    }
  }
}
