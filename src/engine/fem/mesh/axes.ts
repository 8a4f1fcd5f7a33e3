// The part's own axes. Cells whose faces lie on those of a part show it best, so a part that stands askew in the
// model is meshed along its own flat faces and reads as it does when it stands straight.
import { cross, dot, norm, scale, squareTo, sub, type Vec3 } from '../../../base/vec';
import { type TriMesh, triNormal } from '../../meshops/mesh';

/** Three directions at right angles, right-handed. */
export type Axes = [Vec3, Vec3, Vec3];

export const MODEL_AXES: Axes = [[1, 0, 0], [0, 1, 0], [0, 0, 1]]; // biome-ignore format: a table

/** Points or vectors as they are along some axes. */
export function seenAlong(points: Float64Array, axes: Vec3[]): Float64Array {
  const out = new Float64Array(points.length);
  for (let from = 0; from < points.length; from += 3)
    for (let q = 0; q < 3; q++) {
      const [x, y, z] = axes[q];
      out[from + q] = x * points[from] + y * points[from + 1] + z * points[from + 2];
    }
  return out;
}

/** The model's axes as they are along these, which is the way back. */
export const wayBack = (axes: Axes): Axes => [0, 1, 2].map(q => axes.map(axis => axis[q])) as Axes;

/** A direction, whichever way it looks, and the area of the flat faces square to it. */
interface Flat {
  way: Vec3;
  area: number;
}

/** Directions within this are one, and within that belong to a round face if both have much of it. */
const [SAME, ROUND] = [Math.cos(0.002), Math.cos(0.45)];
/** A facet of a round face has others of about its size beside it. */
const LIKE = 0.4;
/** Directions with less of the whole surface decide nothing. */
const LEAST = 0.02;

const along = (a: Vec3, b: Vec3) => Math.abs(dot(a, b));

/** The largest first. */
export function flatsOf(bodies: TriMesh[]): Flat[] {
  const sums = new Map<string, Flat>();
  let all = 0;
  for (const { pos, idx } of bodies)
    for (let t = 0; t < idx.length / 3; t++) {
      const [x, y, z, area] = triNormal(pos, idx, t);
      all += area;
      const side = (Math.abs(x) > 0.01 ? x : Math.abs(y) > 0.01 ? y : z) < 0 ? -1 : 1;
      const way = scale([x, y, z], side);
      const key = way.map(part => Math.round(500 * part)).join();
      const known = sums.get(key);
      if (known) known.area += area;
      else sums.set(key, { way, area });
    }
  const found: Flat[] = [];
  for (const flat of [...sums.values()].sort((a, b) => b.area - a.area)) {
    if (flat.area < (LEAST * all) / 4) break;
    const same = found.find(({ way }) => along(way, flat.way) > SAME);
    if (same) same.area += flat.area;
    else found.push({ ...flat });
  }
  const isRound = (flat: Flat) =>
    found.some(one => one !== flat && one.area > LIKE * flat.area && along(one.way, flat.way) > ROUND);
  return found.filter(flat => flat.area > LEAST * all && !isRound(flat)).sort((a, b) => b.area - a.area);
}

/** The area that is square to one of some axes. */
const fitOf = (flats: Flat[], axes: Axes) =>
  flats.reduce((sum, { way, area }) => sum + (axes.some(axis => along(axis, way) > SAME) ? area : 0), 0);

/** The axes in the order, and looking the way, of those of the model that they lie nearest to. */
function inOrder(axes: Axes): Axes {
  const left = [...axes];
  const [x, y] = MODEL_AXES.slice(0, 2).map(own => {
    const nearest = left.reduce((best, axis) => (along(axis, own) > along(best, own) ? axis : best));
    left.splice(left.indexOf(nearest), 1);
    return dot(nearest, own) < 0 ? scale(nearest, -1) : nearest;
  });
  return [x, y, cross(x, y)];
}

/** How much of the flat faces the axes have to suit, and how much more than those of the model. */
const [MOST_OF_ALL, BETTER] = [0.7, 1.1];

/**
 * Null where the model's axes suit the bodies as well as any. `kept` is one of these that has to stay; `pushes` are
 * directions in which a part that is round about its axis is loaded.
 */
export function ownAxes(bodies: TriMesh[], kept: number | null, pushes: Vec3[]): Axes | null {
  const flats = flatsOf(bodies);
  const all = flats.reduce((sum, { area }) => sum + area, 0);
  const firsts = kept === null ? flats.slice(0, 6).map(({ way }) => way) : [MODEL_AXES[kept]];
  let [best, most] = [MODEL_AXES, BETTER * fitOf(flats, MODEL_AXES)];
  for (const first of firsts) {
    const across = (way: Vec3) => sub(way, scale(first, dot(way, first)));
    const second =
      flats.find(({ way }) => along(way, first) < 1e-3)?.way ??
      pushes.find(way => Math.hypot(...across(way)) > 0.1) ??
      squareTo(first);
    const axes: Axes = [first, norm(across(second)), [0, 0, 0]];
    axes[2] = cross(axes[0], axes[1]);
    const fit = fitOf(flats, axes);
    if (fit > most + 1e-9 && fit > MOST_OF_ALL * all) [best, most] = [inOrder(axes), fit];
  }
  return best === MODEL_AXES ? null : best;
}
