// Ambient occlusion for the render look: how much material lies around each point of a coarse grid over the model.
// Corners, holes and the ground beside a part are darkened by it, at the cost of two look-ups a pixel.
import type { Vec3 } from '../../base/vec';

export interface Blocker {
  points: ArrayLike<number>;
  triangles: ArrayLike<number>;
  /** How much light it holds back, from 0 to 1. */
  weight: number;
}

export interface OcclusionGrid {
  origin: Vec3;
  cell: number;
  size: Vec3;
  /** Two bytes a cell, x running fastest: the share of material near by, and in a wider round. */
  data: Uint8Array;
}

/** Along the longest side of the model. */
const CELLS = 64;
/** The two rounds, in cells. */
export const REACH = [2, 8];

export function occlusionGrid(blockers: Blocker[], min: Vec3, max: Vec3): OcclusionGrid {
  const cell = Math.max(...max.map((v, i) => v - min[i]), 1e-6) / CELLS;
  const margin = REACH[1] + 2;
  const origin = min.map(v => v - margin * cell) as Vec3;
  const size = max.map((v, i) => Math.ceil((v - min[i]) / cell) + 2 * margin) as Vec3;
  const filled = new Float32Array(size[0] * size[1] * size[2]);
  for (const blocker of blockers) markCrossings(blocker, { origin, cell, size }, filled);
  const layer = size[0] * size[1];
  for (let i = layer; i < filled.length; i++) filled[i] += filled[i - layer];
  for (let i = 0; i < filled.length; i++) filled[i] = Math.min(1, Math.max(0, filled[i]));

  const data = new Uint8Array(2 * filled.length);
  REACH.forEach((reach, channel) => {
    let spread: Float32Array = filled;
    // Two box filters make a tent.
    for (let pass = 0; pass < 6; pass++) spread = boxFilter(spread, size, pass % 3, reach / 2);
    for (let i = 0; i < spread.length; i++) data[2 * i + channel] = Math.round(255 * spread[i]);
  });
  return { origin, cell, size, data };
}

/** Going up each column, a face that looks down begins material and one that looks up ends it. */
function markCrossings(
  { points, triangles, weight }: Blocker,
  { origin, cell, size }: Omit<OcclusionGrid, 'data'>,
  steps: Float32Array,
): void {
  // A little off the cells' centres, which the edges of round-numbered parts would run through.
  const aside = [0.5013, 0.5029, 0];
  const at = (corner: number, axis: number) =>
    (points[3 * triangles[corner] + axis] - origin[axis]) / cell - aside[axis];
  const layer = size[0] * size[1];
  for (let t = 0; t < triangles.length; t += 3) {
    const [ax, ay, bx, by, cx, cy] = [
      at(t, 0),
      at(t, 1),
      at(t + 1, 0),
      at(t + 1, 1),
      at(t + 2, 0),
      at(t + 2, 1),
    ];
    const area = (bx - ax) * (cy - ay) - (cx - ax) * (by - ay);
    if (!area) continue;
    const step = area < 0 ? weight : -weight;
    for (let y = Math.ceil(Math.min(ay, by, cy)); y <= Math.max(ay, by, cy); y++)
      for (let x = Math.ceil(Math.min(ax, bx, cx)); x <= Math.max(ax, bx, cx); x++) {
        const u = ((x - ax) * (cy - ay) - (cx - ax) * (y - ay)) / area;
        const v = ((bx - ax) * (y - ay) - (x - ax) * (by - ay)) / area;
        if (u < 0 || v < 0 || u + v > 1) continue;
        const z = (1 - u - v) * at(t, 2) + u * at(t + 1, 2) + v * at(t + 2, 2);
        const i = Math.floor(z) * layer + y * size[0] + x;
        steps[i] += step * (1 - (z % 1));
        steps[i + layer] += step * (z % 1);
      }
  }
}

/** The mean over `radius` cells to either side along one axis. */
function boxFilter(from: Float32Array, size: Vec3, axis: number, radius: number): Float32Array {
  const to = new Float32Array(from.length);
  const stride = [1, size[0], size[0] * size[1]][axis];
  const count = size[axis];
  for (let block = 0; block < from.length; block += stride * count)
    for (let start = block; start < block + stride; start++) {
      let sum = 0;
      for (let k = -radius; k < count; k++) {
        if (k + radius < count) sum += from[start + (k + radius) * stride];
        if (k > radius) sum -= from[start + (k - radius - 1) * stride];
        if (k >= 0) to[start + k * stride] = sum / (2 * radius + 1);
      }
    }
  return to;
}
