// Regions crossed by parallel lines: the fill of a layer, and the cells of a grid that it covers.
import { toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import type { Region } from '../cam/types';

/** Where each of the lines y = first + i · spacing crosses the loops, from left to right. */
function crossings(region: Region, first: number, spacing: number, count: number): number[][] {
  const rows = Array.from({ length: count }, (): number[] => []);
  for (const loop of region) {
    let [ax, ay] = loop[loop.length - 1];
    for (const [bx, by] of loop) {
      const from = Math.max(0, Math.ceil((Math.min(ay, by) - first) / spacing));
      const to = Math.min(count, Math.ceil((Math.max(ay, by) - first) / spacing));
      for (let i = from; i < to; i++) rows[i].push(ax + ((first + i * spacing - ay) * (bx - ax)) / (by - ay));
      [ax, ay] = [bx, by];
    }
  }
  return rows.map(row => row.sort((a, b) => a - b));
}

/** In zig-zag order; the angle is in degrees. */
export function fillLines(region: Region, spacing: number, angle = 0, phase = 0): [Vec2, Vec2][] {
  if (!region.length || !(spacing > 0)) return [];
  const [cos, sin] = [Math.cos(toRadians(angle)), Math.sin(toRadians(angle))];
  let [low, high] = [Infinity, -Infinity];
  const turned = region.map(loop =>
    loop.map(([x, y]): Vec2 => {
      const v = y * cos - x * sin;
      [low, high] = [Math.min(low, v), Math.max(high, v)];
      return [x * cos + y * sin, v];
    }),
  );
  const first = Math.ceil((low - phase) / spacing) * spacing + phase + 1e-7;
  return crossings(turned, first, spacing, Math.ceil((high - first) / spacing)).flatMap((row, i) => {
    const v = first + i * spacing;
    const back = (u: number): Vec2 => [u * cos - v * sin, u * sin + v * cos];
    if (i % 2) row.reverse();
    const lines: [Vec2, Vec2][] = [];
    for (let k = 1; k < row.length; k += 2)
      if (Math.abs(row[k] - row[k - 1]) >= 0.05) lines.push([back(row[k - 1]), back(row[k])]);
    return lines;
  });
}

/** Cell (i, j) has the number j · nx + i, and its corner at x0 + i · cell, y0 + j · cell. */
export interface CellGrid {
  x0: number;
  y0: number;
  cell: number;
  nx: number;
  ny: number;
}

/** 1 where a cell's centre lies in the region. */
export function raster(region: Region, { x0, y0, cell, nx, ny }: CellGrid): Uint8Array {
  const cells = new Uint8Array(nx * ny);
  crossings(region, y0 + cell / 2, cell, ny).forEach((row, j) => {
    for (let k = 1; k < row.length; k += 2) {
      const from = Math.max(0, Math.ceil((row[k - 1] - x0) / cell - 0.5));
      const to = Math.min(nx - 1, Math.floor((row[k] - x0) / cell - 0.5));
      if (from <= to) cells.fill(1, j * nx + from, j * nx + to + 1);
    }
  });
  return cells;
}
