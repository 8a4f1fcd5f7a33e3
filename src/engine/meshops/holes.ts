// The holes of a mesh, and the triangles that close them.
import { addTo } from '../../base/maps';
import { add, cross, dot, norm, scale, sub, type Vec2, type Vec3 } from '../../base/vec';
import { crs, sub as minus, mul, add as plus } from '../../base/vec2';
import { edgeMap, openSides } from './edges';
import { fillOutline, nestLoops } from './lids';
import { nextCorner, type TriMesh, triangleOf, vertexAt } from './mesh';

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

/** Takes triangles out, and closes the holes: mostly with a fan around a new vertex in the middle of each. */
export function eraseAndFill(
  pos: Float64Array,
  idx: Uint32Array,
  erased: ReadonlySet<number>,
  fill = true,
): TriMesh & { holes: number } {
  const kept = idx.filter((_, corner) => !erased.has(triangleOf(corner)));
  const loops = fill ? loopsOf(kept, openSides(edgeMap(kept))) : [];
  const { round, lids } = sortedLoops(pos, loops);
  const points = new Float64Array(pos.length + 3 * round.length);
  points.set(pos);
  const fans = round.flatMap((loop, i) => {
    const middle = pos.length / 3 + i;
    points.set(middleOf(pos, loop), 3 * middle);
    return loop.flatMap((v, j) => [v, loop[(j + 1) % loop.length], middle]);
  });
  return { pos: points, idx: withTriangles(kept, fans.concat(lids)), holes: loops.length };
}

function middleOf(pos: Float64Array, loop: readonly number[]): Vec3 {
  const sum = loop.reduce<Vec3>((all, v) => add(all, vertexAt(pos, v)), [0, 0, 0]);
  return scale(sum, 1 / loop.length);
}

/** Vertices this near lie in the plane of a loop. */
const IN_PLANE = 1e-4;

/** Loops that a fan closes, and the triangles that close the others: where it would fold over, or cover a loop inside. */
function sortedLoops(pos: Float64Array, loops: readonly number[][]): { round: number[][]; lids: number[] } {
  const round: number[][] = [];
  const lids: number[] = [];
  const close = (own: readonly number[][], n: Vec3): void => {
    const { outlines, rest } = nestLoops(pos, own, scale(n, -1));
    for (const outline of outlines) {
      const corners =
        outline.loop.length + outline.holes.reduce((sum, hole) => sum + hole.loop.length + 2, 0);
      const lid = outline.holes.length || foldsOver(outline.flat) ? fillOutline(pos, outline) : [];
      if (lid.length === 3 * (corners - 2)) lids.push(...lid);
      else round.push(outline.loop, ...outline.holes.map(({ loop }) => loop));
    }
    if (outlines.length && rest.length) close(rest, scale(n, -1));
    else round.push(...rest);
  };
  for (const { n, own } of inPlanes(pos, loops)) close(own, n);
  return { round, lids };
}

/** Whether a fan around the middle of an outline would have triangles that look the other way. */
function foldsOver(flat: readonly Vec2[]): boolean {
  const middle = mul(
    flat.reduce((sum, p) => plus(sum, p)),
    1 / flat.length,
  );
  return flat.some((p, i) => crs(minus(p, middle), minus(flat[(i + 1) % flat.length], middle)) < -1e-9);
}

/** Loops that lie in one plane together, each with the normal of the largest. */
function inPlanes(pos: Float64Array, loops: readonly number[][]): { n: Vec3; own: number[][] }[] {
  const sized = loops.map(loop => {
    const first = vertexAt(pos, loop[0]);
    const ways = loop.map(v => sub(vertexAt(pos, v), first));
    return {
      loop,
      first,
      n: ways.slice(1).reduce<Vec3>((sum, way, i) => add(sum, cross(ways[i], way)), [0, 0, 0]),
    };
  });
  const planes: { o: Vec3; n: Vec3; own: number[][] }[] = [];
  for (const { loop, first, n } of sized.sort((a, b) => Math.hypot(...b.n) - Math.hypot(...a.n))) {
    const plane = planes.find(({ o, n }) =>
      loop.every(v => Math.abs(dot(sub(vertexAt(pos, v), o), n)) < IN_PLANE),
    );
    if (plane) plane.own.push(loop);
    else planes.push({ o: first, n: norm(n), own: [loop] });
  }
  return planes;
}

export function withTriangles(idx: Uint32Array, more: readonly number[]): Uint32Array {
  const all = new Uint32Array(idx.length + more.length);
  all.set(idx);
  all.set(more, idx.length);
  return all;
}
