// One patch of a form: the bicubic spline through its grid of fine vertices. Neighbours leave their
// common border with the same slopes. Fitted each by itself they would meet at kinks of ten degrees
// and more, and no fillet would run across them.
import { addTo } from '../../base/maps';
import { add, scale, sub, type Vec3 } from '../../base/vec';
import { edgeKey, type FormCage, sidesOf } from './cage';

/**
 * The vertices of a patch's fine quads in rows and columns, found by counting edges from three of its
 * corners. Null where the patch is no regular grid.
 */
export function quadGrid(patch: number[], quads: number[][], n: number): number[][] | null {
  const links = new Map<number, number[]>();
  for (const [a, b] of quads.flatMap(sidesOf)) {
    addTo(links, a, b);
    addTo(links, b, a);
  }
  const [d0, d1, d3] = [patch[0], patch[1], patch[3]].map(corner => edgeCounts(links, corner));
  const grid = Array.from({ length: n + 1 }, (): (number | null)[] => new Array(n + 1).fill(null));
  for (const v of links.keys()) {
    const [i, j] = [d1, d3].map(d => Math.round((d0.get(v)! - d.get(v)! + n) / 2));
    if (grid[i]?.[j] === null) grid[i][j] = v;
  }
  return grid.flat().includes(null) ? null : (grid as number[][]);
}

/** Breadth first: a map visits what is added to it on the way. */
function edgeCounts(links: Map<number, number[]>, from: number): Map<number, number> {
  const counts = new Map([[from, 0]]);
  for (const [v, count] of counts)
    for (const next of links.get(v) ?? []) if (!counts.has(next)) counts.set(next, count + 1);
  return counts;
}

/** The change of position for one step of the grid, at vertex `v` towards `next`, behind which lies `after`. */
export type Slope = (v: number, next: number, after: number) => Vec3;

/** Only at creases and open edges does each side keep to itself. */
export function slopesOf({ verts, faces, creases }: FormCage): Slope {
  /** At each vertex, the neighbour that follows a neighbour counter-clockwise. */
  const turns = verts.map(() => new Map<number, number>());
  for (const face of faces)
    face.forEach((v, i) => {
      turns[v].set(face[(i + 1) % face.length], face.at(i - 1)!);
    });
  const creased = new Set(creases);
  const isSharp = (v: number, u: number) =>
    creased.has(edgeKey(v, u)) || !turns[v].has(u) || !turns[u].has(v);

  return (v, next, after) => {
    const around = [...new Set([...turns[v]].flat())];
    const sharp = around.filter(u => isSharp(v, u));
    if (sharp.length === 2 && sharp.includes(next))
      return scale(sub(verts[next], verts[sharp.find(u => u !== next)!]), 0.5);
    if (sharp.length)
      return add(scale(sub(verts[next], verts[v]), 2), scale(sub(verts[v], verts[after]), 0.5));
    // The first harmonic of the ring: all slopes at a vertex lie in one plane.
    const m = around.length;
    let slope: Vec3 = [0, 0, 0];
    for (let k = 0, u = next; k < m; k++, u = turns[v].get(u)!)
      slope = add(
        slope,
        scale(sub(verts[u], verts[v]), (Math.min(2, m - 1) / m) * Math.cos((2 * Math.PI * k) / m)),
      );
    return slope;
  };
}

/** The poles of the cubic spline through evenly spaced points. The first and last entry are its end slopes. */
function splinePoles([start, ...rest]: Vec3[]): Vec3[] {
  const [points, end] = [rest.slice(0, -1), rest.at(-1)!];
  const n = points.length - 1;
  // d[i-1] + 4 d[i] + d[i+1] = 3 (p[i+1] - p[i-1]), by the Thomas algorithm.
  const d = [start];
  const upper = [0];
  for (let i = 1; i < n; i++) {
    upper[i] = 1 / (4 - upper[i - 1]);
    d[i] = scale(sub(scale(sub(points[i + 1], points[i - 1]), 3), d[i - 1]), upper[i]);
  }
  d[n] = end;
  for (let i = n - 1; i > 0; i--) d[i] = sub(d[i], scale(d[i + 1], upper[i]));
  const inner = points
    .slice(1, -1)
    .map((p, k) => add(sub(scale(p, 2), points[k + 2]), scale(add(scale(d[k + 1], 2), d[k + 2]), 1 / 3)));
  return [
    points[0],
    add(points[0], scale(start, 1 / 3)),
    ...inner,
    sub(points[n], scale(end, 1 / 3)),
    points[n],
  ];
}

const transposed = <T>(rows: T[][]): T[][] => rows[0].map((_, j) => rows.map(row => row[j]));

const NO_TWIST: Vec3 = [0, 0, 0];

export function patchPoles(grid: number[][], verts: Vec3[], slope: Slope): Vec3[][] {
  const atStart = ([v, next, after]: number[]) => slope(v, next, after);
  const atEnd = (line: number[]) => scale(atStart(line.toReversed()), -1);
  const rows = grid.map(row => [atStart(row), ...row.map(v => verts[v]), atEnd(row)]);
  const [first, last] = [atStart, atEnd].map(at => [NO_TWIST, ...transposed(grid).map(at), NO_TWIST]);
  return transposed(transposed([first, ...rows, last].map(splinePoles)).map(splinePoles));
}
