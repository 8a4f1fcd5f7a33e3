// Heights on a grid: of the part, and of a tool's tip when the tool rests on the part.
import type { TriMesh } from '../../meshops/mesh';
import { millShape, riseAt } from '../tools';
import type { Box, CamTool, HeightField } from '../types';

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

/** Rows are worked in stretches of one point more than this, a power of two. */
const STRETCH = 32;

/** The lowest height of the tip over each grid point at which no grid point pokes into the tool. */
export function toolOffsetField(field: HeightField, tool: CamTool): HeightField {
  const { nx, ny, cell } = field;
  const shape = millShape(tool);
  const reach = shape.radius / cell + 1e-9;
  const rim = Math.floor(reach);
  // The tool's underside, row by row from its middle.
  const profiles = Array.from({ length: rim + 1 }, (_, dj) => {
    const half = Math.floor(Math.sqrt(reach * reach - dj * dj));
    return Float64Array.from({ length: 2 * half + 1 }, (_, k) =>
      riseAt(shape, cell * Math.hypot(k - half, dj)),
    );
  });
  const tips = new Float32Array(nx * ny);
  const [best, contact] = [new Float64Array(STRETCH + 1), new Int32Array(STRETCH + 1)];
  const width = STRETCH + 1 + 2 * rim;
  const row = new Float64Array(width);
  for (let i0 = 0; i0 < nx; i0 += STRETCH + 1) {
    const { strip, tops } = stripOf(field, i0 - rim, width, rim);
    for (let j = 0; j < ny; j++) {
      best.fill(VOID);
      let lowest = VOID;
      for (let dj = 0; dj <= rim; dj++) {
        const profile = profiles[dj];
        const front = j + rim - dj;
        const back = j + rim + dj;
        // Most rows cannot lift the tool above where it rests already.
        if (Math.max(tops[front], tops[back]) - profile[profile.length >> 1] <= lowest) continue;
        for (let k = 0; k < width; k++) row[k] = Math.max(strip[front * width + k], strip[back * width + k]);
        lowest = restOnRow(row, rim, profile, best, contact);
      }
      for (let i = Math.min(STRETCH, nx - 1 - i0); i >= 0; i--)
        tips[j * nx + i0 + i] = best[i] < VOID / 2 ? -Infinity : best[i];
    }
  }
  return { ...field, H: tips };
}

/** Some columns of a field with `rim` empty rows before and behind, and the highest point of each row. */
function stripOf({ H, nx, ny }: HeightField, first: number, width: number, rim: number) {
  const strip = new Float32Array((ny + 2 * rim) * width).fill(VOID);
  const tops = new Float32Array(ny + 2 * rim).fill(VOID);
  const end = Math.min(nx, first + width);
  for (let j = 0; j < ny; j++) {
    let top = VOID;
    for (let i = Math.max(0, first); i < end; i++) {
      const z = H[j * nx + i];
      if (z > VOID) strip[(j + rim) * width + i - first] = z;
      if (z > top) top = z;
    }
    tops[j + rim] = top;
  }
  return { strip, tops };
}

/**
 * Raises `best` to where a convex profile rests on a row, and answers its lowest. Sliding along, the profile
 * never touches further back than before. So the places are taken by halving, and each searches only between
 * the contacts of its two neighbours.
 */
function restOnRow(
  row: Float64Array,
  rim: number,
  profile: Float64Array,
  best: Float64Array,
  contact: Int32Array,
): number {
  const half = profile.length >> 1;
  let lowest = Infinity;
  for (let stride = STRETCH; stride >= 1; stride >>= 1) {
    const ends = stride === STRETCH;
    for (let i = ends ? 0 : stride; i <= STRETCH; i += ends ? stride : 2 * stride) {
      const start = i + rim - half;
      const from = ends ? start : Math.max(start, contact[i - stride]);
      const to = ends ? start + 2 * half : Math.min(start + 2 * half, contact[i + stride]);
      let at = from;
      let rests = row[from] - profile[from - start];
      for (let k = from + 1; k <= to; k++) {
        const z = row[k] - profile[k - start];
        if (z > rests) {
          rests = z;
          at = k;
        }
      }
      contact[i] = at;
      if (rests > best[i]) best[i] = rests;
      if (best[i] < lowest) lowest = best[i];
    }
  }
  return lowest;
}
