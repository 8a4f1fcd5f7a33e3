// The holes of a mesh, and the fans of triangles that close them.
import { addTo } from '../../base/maps';
import { edgeMap, openSides } from './edges';
import { nextCorner, type TriMesh, triangleOf } from './mesh';

/**
 * The closed loops that the given open sides make, each against the run of its triangles. Holes that
 * touch at a vertex are loops of their own; chains that do not close are left out.
 */
export function loopsOf(idx: Uint32Array, sides: Iterable<number>): number[][] {
  const onward = new Map<number, number[]>();
  for (const side of sides) addTo(onward, idx[nextCorner(side)], idx[side]);
  const loops: number[][] = [];
  for (const [start, ways] of onward)
    while (ways.length) {
      const path = [start];
      const places = new Map([[start, 0]]);
      for (let v = ways.pop(); v !== undefined; v = onward.get(v)?.pop()) {
        const place = places.get(v);
        if (place === undefined) {
          places.set(v, path.push(v) - 1);
          continue;
        }
        const rest = path.splice(place + 1);
        for (const passed of rest) places.delete(passed);
        if (rest.length >= 2) loops.push([v, ...rest]);
      }
    }
  return loops;
}

/** Takes triangles out, and closes every hole with a fan around a new vertex in its middle. */
export function eraseAndFill(
  pos: Float64Array,
  idx: Uint32Array,
  erased: ReadonlySet<number>,
  fill = true,
): TriMesh & { holes: number } {
  const kept = idx.filter((_, corner) => !erased.has(triangleOf(corner)));
  const loops = fill ? loopsOf(kept, openSides(edgeMap(kept))) : [];
  const points = new Float64Array(pos.length + 3 * loops.length);
  points.set(pos);
  const fans = loops.flatMap((loop, i) => {
    const middle = pos.length / 3 + i;
    for (let k = 0; k < 3; k++)
      points[3 * middle + k] = loop.reduce((sum, v) => sum + pos[3 * v + k], 0) / loop.length;
    return loop.flatMap((v, j) => [v, loop[(j + 1) % loop.length], middle]);
  });
  return { pos: points, idx: withTriangles(kept, fans), holes: loops.length };
}

export function withTriangles(idx: Uint32Array, more: readonly number[]): Uint32Array {
  const all = new Uint32Array(idx.length + more.length);
  all.set(idx);
  all.set(more, idx.length);
  return all;
}
