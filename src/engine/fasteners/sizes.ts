// Standard hardware by its sizes, in millimetres: which there are, and which one fits a hole.

/** Sizes of a head or a body, in the order that the type's builder reads them. */
type Sizes = number[];
export interface ThreadRow {
  /** Nominal diameter. */
  D: number;
  shcs?: Sizes;
  hex?: Sizes;
  flange?: Sizes;
  button?: Sizes;
  csk?: Sizes;
  setscrew?: Sizes;
  nut?: Sizes;
  nylock?: Sizes;
  washer?: Sizes;
  lockwasher?: Sizes;
}

/** Screws: head diameter, head height, socket (hex and flange: across flats, height, flange
 *  diameter). Nuts: across flats, height. Washers: inside, outside, thickness. */
export const THREADED: Record<string, ThreadRow> = {
  M2: { D: 2, shcs: [3.8, 2, 1.5], hex: [4, 1.4], button: [3.5, 1.1, 1.3], csk: [4.4, 1.2, 1.3], nut: [4, 1.6], washer: [2.2, 5, 0.3] },
  'M2.5': { D: 2.5, shcs: [4.5, 2.5, 2], hex: [5, 1.7], button: [4.7, 1.5, 1.5], csk: [5.5, 1.5, 1.5], nut: [5, 2], washer: [2.7, 6, 0.5] },
  M3: { D: 3, shcs: [5.5, 3, 2.5], hex: [5.5, 2], button: [5.7, 1.65, 2], csk: [6.72, 1.86, 2], setscrew: [1.5], nut: [5.5, 2.4], nylock: [5.5, 4], washer: [3.2, 7, 0.5], lockwasher: [3.1, 6.2, 0.8] },
  M4: { D: 4, shcs: [7, 4, 3], hex: [7, 2.8], button: [7.6, 2.2, 2.5], csk: [8.96, 2.48, 2.5], setscrew: [2], nut: [7, 3.2], nylock: [7, 5], washer: [4.3, 9, 0.8], lockwasher: [4.1, 7.6, 0.9] },
  M5: { D: 5, shcs: [8.5, 5, 4], hex: [8, 3.5], flange: [8, 5.4, 11.8], button: [9.5, 2.75, 3], csk: [11.2, 3.1, 3], setscrew: [2.5], nut: [8, 4.7], nylock: [8, 5], washer: [5.3, 10, 1], lockwasher: [5.1, 9.2, 1.2] },
  M6: { D: 6, shcs: [10, 6, 5], hex: [10, 4], flange: [10, 6.6, 14.2], button: [10.5, 3.3, 4], csk: [13.44, 3.72, 4], setscrew: [3], nut: [10, 5.2], nylock: [10, 6], washer: [6.4, 12, 1.6], lockwasher: [6.1, 11.8, 1.6] },
  M8: { D: 8, shcs: [13, 8, 6], hex: [13, 5.3], flange: [13, 8.1, 17.9], button: [14, 4.4, 5], csk: [17.92, 4.96, 5], setscrew: [4], nut: [13, 6.8], nylock: [13, 8], washer: [8.4, 16, 1.6], lockwasher: [8.1, 14.8, 2] },
  M10: { D: 10, shcs: [16, 10, 8], hex: [16, 6.4], flange: [15, 9.2, 21.8], button: [17.5, 5.5, 6], csk: [22.4, 6.2, 6], setscrew: [5], nut: [16, 8.4], nylock: [16, 10], washer: [10.5, 20, 2], lockwasher: [10.2, 18.1, 2.2] },
  M12: { D: 12, shcs: [18, 12, 10], hex: [18, 7.5], flange: [18, 10.4, 26], button: [21, 6.6, 8], csk: [26.88, 7.44, 8], setscrew: [6], nut: [18, 10.8], nylock: [18, 12], washer: [13, 24, 2.5], lockwasher: [12.2, 21.1, 2.5] },
  M16: { D: 16, shcs: [24, 16, 14], hex: [24, 10], flange: [24, 14.1, 34.5], button: [28, 8.8, 10], csk: [33.6, 8.8, 10], setscrew: [8], nut: [24, 14.8], nylock: [24, 16], washer: [17, 30, 3], lockwasher: [16.2, 27.4, 3.5] },
  M20: { D: 20, shcs: [30, 20, 17], hex: [30, 12.5], csk: [40.32, 10.16, 12], setscrew: [10], nut: [30, 18], nylock: [30, 20], washer: [21, 37, 3], lockwasher: [20.2, 33.6, 4] },
  '#6-32': { D: 3.5052, shcs: [5.74, 3.51, 2.78], hex: [6.35, 2.4], button: [6.65, 1.98, 2.38], csk: [6.98, 1.95, 2.38], setscrew: [1.59], nut: [7.94, 2.38], nylock: [7.94, 4], washer: [3.96, 9.53, 0.81], lockwasher: [3.6, 6.9, 0.9] },
  '#8-32': { D: 4.1656, shcs: [6.86, 4.17, 3.57], hex: [6.35, 2.8], button: [7.9, 2.4, 2.78], csk: [8.28, 2.3, 2.78], setscrew: [1.98], nut: [8.73, 3.18], nylock: [8.73, 4.8], washer: [4.37, 11.11, 1.24], lockwasher: [4.3, 7.6, 1] },
  '#10-24': { D: 4.826, shcs: [7.92, 4.83, 3.97], hex: [7.94, 3.18], button: [9.53, 2.64, 3.18], csk: [9.68, 2.66, 3.18], setscrew: [2.38], nut: [9.53, 3.18], nylock: [9.53, 4.8], washer: [5.16, 12.7, 1.24], lockwasher: [4.9, 9, 1] },
  '1/4-20': { D: 6.35, shcs: [9.53, 6.35, 4.76], hex: [11.11, 4.14], flange: [11.11, 6.1, 14.7], button: [11.1, 3.3, 3.97], csk: [12.7, 3.53, 3.97], setscrew: [3.18], nut: [11.11, 5.56], nylock: [11.11, 7.1], washer: [7.14, 15.88, 1.65], lockwasher: [6.5, 12.1, 1.6] },
  '5/16-18': { D: 7.9375, shcs: [11.91, 7.94, 6.35], hex: [12.7, 5.36], flange: [12.7, 7.4, 17.5], button: [14.3, 4.1, 4.76], csk: [15.88, 4.42, 4.76], setscrew: [3.97], nut: [12.7, 6.75], nylock: [12.7, 8.5], washer: [8.73, 17.46, 1.65], lockwasher: [8.1, 14.8, 2] },
  '3/8-16': { D: 9.525, shcs: [14.29, 9.53, 7.94], hex: [14.29, 6.17], flange: [14.29, 8.6, 20.6], button: [16.7, 5, 5.56], csk: [19.05, 5.3, 5.56], setscrew: [4.76], nut: [14.29, 8.33], nylock: [14.29, 9.9], washer: [10.32, 20.64, 1.65], lockwasher: [9.7, 17.3, 2.4] },
  '1/2-13': { D: 12.7, shcs: [19.05, 12.7, 9.53], hex: [19.05, 8.23], flange: [19.05, 11.4, 27.4], button: [22.2, 6.6, 7.94], csk: [25.4, 7.07, 7.94], setscrew: [6.35], nut: [19.05, 11.11], nylock: [19.05, 12.7], washer: [13.49, 27, 2.41], lockwasher: [12.9, 22.2, 3.2] },
}; // biome-ignore format: a table

/** Clearance holes of metric screws. */
export const HOLE_SIZES: Record<string, number> = {
  M2: 2.4, 'M2.5': 2.9, M3: 3.4, M4: 4.5, M5: 5.5, M6: 6.6, M8: 9, M10: 11,
}; // biome-ignore format: a table

/** The metric screw that a clearance hole is for. */
export const screwThrough = (dia: number): string | undefined =>
  Object.keys(HOLE_SIZES).find(size => Math.abs(HOLE_SIZES[size] - dia) < 0.01);

const DOWELS = [
  '2', '2.5', '3', '4', '5', '6', '8', '10', '12', '1/8"', '3/16"', '1/4"', '5/16"', '3/8"', '1/2"',
]; // biome-ignore format: a table

/** Width and height. */
export const KEYS: Record<string, [number, number]> = {
  '2x2': [2, 2], '3x3': [3, 3], '4x4': [4, 4], '5x5': [5, 5], '6x6': [6, 6], '8x7': [8, 7], '10x8': [10, 8], '12x8': [12, 8],
}; // biome-ignore format: a table

/** Name, bore, outside diameter, width. A list, since names that are numbers would sort themselves. */
export const BEARINGS: [string, number, number, number][] = [
  ['608', 8, 22, 7], ['623', 3, 10, 4], ['625', 5, 16, 5], ['626', 6, 19, 6], ['688', 8, 16, 5], ['6000', 10, 26, 8], ['6001', 12, 28, 8], ['6002', 15, 32, 9], ['6003', 17, 35, 10], ['6004', 20, 42, 12], ['6005', 25, 47, 12], ['6200', 10, 30, 9], ['6201', 12, 32, 10], ['6202', 15, 35, 11], ['6203', 17, 40, 12], ['6204', 20, 47, 14], ['6205', 25, 52, 15], ['6206', 30, 62, 16], ['R8', 12.7, 28.575, 7.938],
]; // biome-ignore format: a table

const MODULES = [0.5, 0.8, 1, 1.25, 1.5, 2, 2.5, 3, 4, 5];

export const LENGTHS = [
  3, 4, 5, 6, 8, 10, 12, 14, 16, 20, 25, 30, 35, 40, 45, 50, 60, 70, 80, 90, 100, 120,
]; // biome-ignore format: a table
/** In inches. */
export const INCH_LENGTHS = [
  0.125, 0.1875, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1, 1.25, 1.5, 1.75, 2, 2.5, 3, 3.5, 4,
]; // biome-ignore format: a table

export const isInch = (size: string): boolean =>
  size.endsWith('"') || (Object.hasOwn(THREADED, size) && !size.startsWith('M'));

/** The diameter of a pin; 0 for a text that is none. */
export function dowelD(size: string): number {
  const [over, under = '1'] = size.replace('"', '').split('/');
  const d = size.endsWith('"') ? (Number(over) / Number(under)) * 25.4 : Number(size);
  return Number.isFinite(d) ? d : 0;
}

/** The sizes that a type is made in. */
export function sizesFor(type: string): string[] {
  if (type === 'dowel') return DOWELS;
  if (type === 'key') return Object.keys(KEYS);
  if (type === 'bearing') return BEARINGS.map(([name]) => name);
  if (type === 'gear' || type === 'rack') return MODULES.map(module => `m${module}`);
  return Object.keys(THREADED).filter(size => type !== 'D' && Object.hasOwn(THREADED[size], type));
}

/** The size that fits a hole of this diameter; of inch or metric threads alone, if that is said and there is one. */
export function fitSize(type: string, hole: number, inch?: boolean): string | undefined {
  if (!(hole > 0) || ['gear', 'rack', 'key'].includes(type)) return undefined;
  if (type === 'bearing')
    return nearest(
      BEARINGS.map(([name, , D]) => [name, D]),
      hole,
      1,
    );
  if (type === 'dowel')
    return nearest(
      DOWELS.map(size => [size, dowelD(size)]),
      hole,
      0.5,
    );
  const fitting = sizesFor(type).filter(size => hole >= 0.95 * THREADED[size].D);
  const own = fitting.filter(size => isInch(size) === inch);
  const thickest = (sizes: string[]) => sizes.reduce((a, b) => (THREADED[b].D > THREADED[a].D ? b : a));
  return fitting.length ? thickest(own.length ? own : fitting) : undefined;
}

function nearest(sizes: [string, number][], hole: number, within: number): string | undefined {
  const off = (size: [string, number]) => Math.abs(size[1] - hole);
  const best = sizes.reduce((a, b) => (off(b) < off(a) ? b : a));
  return off(best) < within ? best[0] : undefined;
}
