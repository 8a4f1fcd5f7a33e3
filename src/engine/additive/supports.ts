// Supports: on a grid, whatever hangs over too far is carried down to the bed or to the part.
import { boxOf } from '../../base/box2';
import { clamp, toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { closed, offsetRegion, rect, regionCommon, regionMinus } from '../cam/geometry/regions';
import type { PrintSettings, Region } from '../cam/types';
import { type CellGrid, raster } from './scan';

const PRINTED = 1;
/** Too near the part to be printed, but carried on downwards. */
const HELD_BACK = 2;

/** The cells that lie within `by` cells of a set one, along X and along Y. */
function spread(cells: Uint8Array, { nx }: CellGrid, by: number): Uint8Array {
  const spread = cells.slice();
  const rim = (k: number) => !(cells[k - 1] && cells[k + 1] && cells[k - nx] && cells[k + nx]);
  for (let k = 0; k < cells.length; k++) {
    if (!cells[k] || !rim(k)) continue;
    const [left, right] = [Math.min(by, k % nx), Math.min(by, nx - 1 - (k % nx))];
    for (let at = k - nx * Math.min(by, Math.floor(k / nx)); at <= k + nx * by && at < cells.length; at += nx)
      spread.fill(1, at - left, at + right + 1);
  }
  return spread;
}

/** Sections are simplified, so two of one wall differ a little. */
const NOISE = 0.02;

/**
 * All that juts out where a layer juts out by more than `reach`. It is read from the outlines: a cell is
 * wider than a slope runs in one layer.
 */
export function overhang(above: Region, below: Region, reach: number): Region {
  const loose = regionMinus(above, offsetRegion(below, reach + NOISE));
  return loose.length ? regionCommon(offsetRegion(loose, reach + 2 * NOISE), above) : [];
}

/** How far a layer may jut out over the one below. */
export const overhangReach = ({ layerHeight, supportAngle }: PrintSettings): number =>
  layerHeight * Math.tan(toRadians(clamp(supportAngle, 0, 89)));

/**
 * The cells of each layer; nothing for a layer without support. `reach` is a length, `gap` counts cells.
 * `hanging` is what of the next layer up has to be carried.
 */
export function supportCells(
  layers: Region[],
  grid: CellGrid,
  reach: number,
  gap: number,
  hanging = (k: number) => overhang(layers[k + 1], layers[k], reach),
) {
  const supports: (Uint8Array | undefined)[] = layers.map(() => undefined);
  for (let k = layers.length - 2; k >= 0; k--) {
    const carried = supports[k + 1];
    if (layers[k] === layers[k + 1]) {
      supports[k] = carried;
      continue;
    }
    const part = raster(layers[k], grid);
    const [hangs, near] = [raster(hanging(k), grid), spread(part, grid, gap)];
    const cells = new Uint8Array(part.length);
    for (let i = 0; i < cells.length; i++)
      if (!part[i] && (carried?.[i] || hangs[i])) cells[i] = near[i] ? HELD_BACK : PRINTED;
    if (cells.includes(PRINTED) || cells.includes(HELD_BACK)) supports[k] = cells;
  }
  return supports;
}

function rowLines(cells: Uint8Array, { x0, y0, cell, nx, ny }: CellGrid, step: number): Vec2[][] {
  const lines: Vec2[][] = [];
  for (let j = 0; j < ny; j += step) {
    const row: Vec2[][] = [];
    const centre = (i: number): Vec2 => [x0 + (i + 0.5) * cell, y0 + (j + 0.5) * cell];
    for (let i = 0; i < nx; i++) {
      if (cells[j * nx + i] !== PRINTED) continue;
      const first = i;
      while (i + 1 < nx && cells[j * nx + i + 1] === PRINTED) i++;
      if (i > first) row.push([centre(first), centre(i)]);
    }
    lines.push(...((j / step) % 2 ? row.reverse().map(line => line.reverse()) : row));
  }
  return lines;
}

function posts(cells: Uint8Array, { x0, y0, cell, nx, ny }: CellGrid, step: number, half: number): Vec2[][] {
  const squares: Vec2[][] = [];
  for (let j = 0; j < ny; j += step)
    for (let i = 0; i < nx; i += step) {
      const [x, y] = [x0 + (i + 0.5) * cell, y0 + (j + 0.5) * cell];
      if (cells[j * nx + i] === PRINTED) squares.push(closed(rect(x - half, y - half, x + half, y + half)));
    }
  return squares;
}

/** The polylines of support in each layer. */
export function supportLines(layers: Region[], hangs: Region[], settings: PrintSettings): Vec2[][][] {
  const { support, supportGap, supportSpacing, lineWidth } = settings;
  const points = support === 'none' ? [] : [...new Set(layers)].flat(2);
  if (!points.length) return layers.map(() => []);
  const [x0, y0, x1, y1] = boxOf(points);
  const cell = clamp(Math.max(x1 - x0, y1 - y0) / 240, 0.4, 1);
  const [nx, ny] = [x1 - x0, y1 - y0].map(size => Math.ceil(size / cell) + 2);
  const grid = { x0: x0 - cell, y0: y0 - cell, cell, nx, ny };
  const inCells = (length: number) => Math.max(1, Math.round(length / cell));
  const step = inCells(supportSpacing);
  const gap = inCells(supportGap);
  return supportCells(layers, grid, overhangReach(settings), gap, k => hangs[k]).map(cells =>
    !cells
      ? []
      : support === 'bar'
        ? posts(cells, grid, 2 * step, 0.8 * lineWidth)
        : rowLines(cells, grid, step),
  );
}
