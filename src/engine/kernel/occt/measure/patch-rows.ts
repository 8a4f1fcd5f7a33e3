// What rows across a patch of surface add to the sums over its face. An outline may have thousands of places on a patch
// of many smooth pieces: what lies in the whole ones before each place is then read from a table.
import type { Vec3 } from '../../../../base/vec';
import { gaussPoints, HALVINGS, isRough } from '../shape';
import { SMOOTH, type SmoothPatch } from './smooth-patch';
import type { AddRow } from './tube-integral';

/** Over a small part of a smooth piece, fewer Gauss points are as exact. */
export const enough = (points: number, part: number): number =>
  part < 0.25 ? Math.min(points, Math.max(SMOOTH, Math.ceil(2 * part * points))) : points;

/** The smooth piece in which a parameter lies. What lies beyond them belongs to the outer ones. */
export function pieceAt(breaks: readonly number[], value: number): number {
  let i = 0;
  while (i < breaks.length - 2 && value > breaks[i + 1]) i++;
  return i;
}

const SIZES = 8;
/** With fewer breaks, as balls and rings have them, a table saves nothing. */
const FEW = 6;

/** Rows from the first parameter `start`, with sizes as seen from `o`. */
export function patchRows(patch: SmoothPatch, start: number, o: Vec3): AddRow {
  const { us } = patch;
  const first = pieceAt(us, start);
  const addPart = partsOf(patch, o);
  const addWhole: AddWhole = (from, to, v, weight, sum) => {
    for (let i = from; i < to; i++) addPart(i, Math.max(us[i], start), us[i + 1], v, weight, sum);
  };
  const addBefore: AddBefore =
    us.length > FEW
      ? tabled(patch, first, addWhole)
      : (last, v, weight, sum) => addWhole(first, last, v, weight, sum);
  return (u, v, weight, sum) => {
    const last = pieceAt(us, u);
    if (last > first) addBefore(last, v, weight, sum);
    addPart(last, last > first ? us[last] : start, u, v, weight, sum);
  };
}

type AddPart = (i: number, from: number, to: number, v: number, weight: number, sum: Float64Array) => void;

/** Adds up a row between two parameters in one smooth piece. */
function partsOf({ us, evaluate, points, isFree }: SmoothPatch, o: Vec3): AddPart {
  const at = new Float64Array(6);
  const before = new Float64Array(SIZES);
  const areas: number[] = [];
  const addPart = (
    i: number,
    from: number,
    to: number,
    v: number,
    weight: number,
    sum: Float64Array,
    halvings: number,
  ): void => {
    if (to === from) return;
    const share = Math.abs(to - from) / (us[i + 1] - us[i]);
    const gauss = gaussPoints(enough(points[0], share));
    if (halvings) before.set(sum);
    for (let k = 0; k < gauss.length; k++) {
      const [x, part] = gauss[k];
      evaluate(from + (to - from) * x, v, at);
      const [, , , nx, ny, nz] = at;
      const w = weight * part * (to - from);
      const [x0, x1, x2] = [at[0] - o[0], at[1] - o[1], at[2] - o[2]];
      const out = w * (x0 * nx + x1 * ny + x2 * nz);
      areas[k] = Math.sqrt(nx * nx + ny * ny + nz * nz);
      sum[0] += w * areas[k];
      sum[1] += w * nx;
      sum[2] += w * ny;
      sum[3] += w * nz;
      sum[4] += out;
      sum[5] += out * x0;
      sum[6] += out * x1;
      sum[7] += out * x2;
    }
    if (!halvings || share < 0.1 || !isRough(areas, gauss.length)) return;
    sum.set(before);
    const middle = (from + to) / 2;
    addPart(i, from, middle, v, weight, sum, halvings - 1);
    addPart(i, middle, to, v, weight, sum, halvings - 1);
  };
  const most = isFree ? HALVINGS : 0;
  return (i, from, to, v, weight, sum) => addPart(i, from, to, v, weight, sum, most);
}

/** Adds up whole smooth pieces of a row. */
type AddWhole = (from: number, to: number, v: number, weight: number, sum: Float64Array) => void;
type AddBefore = (last: number, v: number, weight: number, sum: Float64Array) => void;

type Place = [x: number, weight: number];
const known: Place[][] = [];

/** Where a polynomial through the values there is nearest to a smooth function (Chebyshev), with its weights. */
const placesOf = (count: number): Place[] =>
  (known[count] ??= Array.from({ length: count }, (_, k): Place => {
    const angle = (Math.PI * (k + 0.5)) / count;
    return [(1 - Math.cos(angle)) / 2, (k % 2 ? -1 : 1) * Math.sin(angle)];
  }));

/**
 * Adds up all whole pieces of a row before the piece `last`: from a table for each piece the other way, once they have
 * cost as much as the table does.
 */
function tabled({ us, vs, points }: SmoothPatch, first: number, addWhole: AddWhole): AddBefore {
  const places = placesOf(2 * points[1]);
  const width = us.length - 1 - first;
  const spent = new Float64Array(vs.length);
  const tables: Float64Array[][] = [];

  /** At each place, the sums before each of the pieces. */
  const tableOf = (j: number): Float64Array[] =>
    places.map(([x]) => {
      const v = vs[j] + (vs[j + 1] - vs[j]) * x;
      const sums = new Float64Array(SIZES * width);
      for (let i = 1; i < width; i++) {
        sums.copyWithin(SIZES * i, SIZES * (i - 1), SIZES * i);
        addWhole(first + i - 1, first + i, v, 1, sums.subarray(SIZES * i, SIZES * (i + 1)));
      }
      return sums;
    });

  return (last, v, weight, sum) => {
    const j = pieceAt(vs, v);
    const t = (v - vs[j]) / (vs[j + 1] - vs[j]);
    spent[j] += last - first;
    if (!(t >= 0 && t <= 1) || spent[j] < places.length * width) return addWhole(first, last, v, weight, sum);
    const table = (tables[j] ??= tableOf(j));
    const shares = places.map(([x, part]) => part / (t - x));
    const hit = shares.findIndex(share => !Number.isFinite(share));
    const whole = shares.reduce((total, share) => total + share, 0);
    for (let k = 0; k < table.length; k++) {
      const share = hit < 0 ? shares[k] / whole : Number(k === hit);
      for (let c = 0; c < SIZES; c++) sum[c] += weight * share * table[k][SIZES * (last - first) + c];
    }
  };
}
