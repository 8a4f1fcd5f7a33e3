// Cells whose faces lie on the faces of the part. A wall that fills its outer cells only in part would be a little
// too stiff in bending, and most walls stand square to the axes.
import type { Vec3 } from '../../../base/vec';
import { meshArea, type TriMesh, triNormal } from '../../meshops/mesh';
import { countsOf, originOf, type PlacedGrid, stepsOf } from './voxelize';

/** An axis may get so many times the cells. */
const MOST_MORE = 1.3;
/** What another cell costs, as a share of a misfit: the usual grid stays where nothing is won. */
const PRICE = 0.15;

/** Smaller parts of the surface are not worth a cell: facets of round faces. */
const LEAST = 0.02;

/** The heights of flat faces that are square to an axis, within the box, with their shares of those faces. */
function planes(bodies: TriMesh[], axis: number, low: number, high: number): Map<number, number> {
  const areas = new Map<number, number>();
  const least = LEAST * bodies.reduce((sum, body) => sum + meshArea(body), 0);
  for (const { pos, idx } of bodies)
    for (let t = 0; t < idx.length / 3; t++) {
      const facing = triNormal(pos, idx, t);
      if (Math.abs(facing[axis]) < 0.9999) continue;
      const at = Math.round(1e3 * pos[3 * idx[3 * t] + axis]) / 1e3;
      if (at < low + 2e-3 || at > high - 2e-3) continue;
      areas.set(at, (areas.get(at) ?? 0) + facing[3]);
    }
  const large = [...areas].filter(([, area]) => area >= least);
  const all = large.reduce((sum, [, area]) => sum + area, 0);
  return new Map(large.map(([at, area]) => [at, area / all]));
}

export function aligned(grid: PlacedGrid, bodies: TriMesh[]): PlacedGrid {
  const [origin, step] = [originOf(grid), stepsOf(grid)];
  const counts = countsOf(grid).map((usual, axis) => {
    const length = usual * step[axis];
    const heights = [...planes(bodies, axis, origin[axis], origin[axis] + length)];
    if (!heights.length) return usual;
    let [best, least] = [usual, Infinity];
    for (let n = usual; n <= Math.ceil(MOST_MORE * usual); n++) {
      const misfit = heights.reduce((sum, [at, share]) => {
        const cells = ((at - origin[axis]) * n) / length;
        return sum + share * Math.abs(cells - Math.round(cells));
      }, 0);
      const cost = misfit + PRICE * (n / usual - 1);
      if (cost < least - 1e-9) [best, least] = [n, cost];
    }
    return best;
  }) as Vec3;
  const [hx, hy, hz] = counts.map((n, q) => (countsOf(grid)[q] * step[q]) / n);
  return { ...grid, nx: counts[0], ny: counts[1], nz: counts[2], hx, hy, hz };
}
