// A cage as kernel shapes: one bicubic B-spline face for each quad of the once-subdivided cage, sewn
// into shells, and those of a closed cage made solids.
import { addTo } from '../../base/maps';
import { clamp } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import * as occt from '../kernel/occt';
import type { KernelShape } from '../kernel/types';
import { extentOf, type FormCage, isClosed, sidesOf } from './cage';
import { cageFault } from './check';
import { subdivide, subdivideN } from './subdivide';

export interface FormShapes {
  shapes: KernelShape[];
  /** How many B-spline faces were made. */
  patches: number;
  /** How many fine quads became flat triangles, because their patch could not be fitted. */
  fallback: number;
  closed: boolean;
}

/** Each level takes four times the memory of the one before. */
const MOST_LEVELS = 7;

export function cageToBRep(cage: FormCage, { levels = 3 }: { levels?: number } = {}): FormShapes {
  const fault = cageFault(cage);
  if (fault) throw new Error(fault);
  const steps = clamp(Math.ceil(levels) || 1, 2, MOST_LEVELS) - 1;
  const n = 2 ** steps;
  const coarse = subdivide(cage);
  const fine = subdivideN(coarse, steps);

  let patches = 0;
  let fallback = 0;
  const faces = coarse.faces.flatMap((patch, p) => {
    const quads = fine.faces.slice(p * n * n, (p + 1) * n * n);
    const grid = quadGrid(patch, fine, quads, n);
    const face = grid && occt.attempt(() => occt.faceThroughGrid(grid));
    if (face) patches++;
    else fallback += quads.length;
    return face ? [face] : quads.flatMap(quad => twoTriangles(quad.map(v => fine.verts[v])));
  });
  if (!faces.length) throw new Error('The form has no surface — pull its vertices apart');

  // The straight sides of triangles stand off from the curved edges of their neighbours.
  const sewn = occt.sew(faces, sewingTolerance(cage) * (fallback ? 3 : 1));
  const closed = isClosed(cage);
  const shells = occt.partsOf(sewn, 'shell').map(shell => (closed && solidIn(shell)) || occt.copyOf(shell));
  return { shapes: shells.length ? shells : [sewn], patches, fallback, closed };
}

/** A shell with a gap stays a surface: as a solid it would pass for a sound one. */
const solidIn = (shell: KernelShape) => occt.attempt(() => occt.solidInside(shell));

/** The quads of a curved surface are never flat enough for the kernel. */
const twoTriangles = ([a, b, c, d]: Vec3[]): KernelShape[] =>
  [
    [a, b, c],
    [a, c, d],
  ].flatMap(corners => occt.attempt(() => occt.triangleFace(corners)) ?? []);

export function sewingTolerance(cage: FormCage): number {
  const sides = (['x', 'y', 'z'] as const).map(axis => extentOf(cage, axis)).map(({ min, max }) => max - min);
  return Math.max(0.001, 0.002 * (Math.hypot(...sides) || 1));
}

/**
 * The points of a patch's fine quads in rows and columns, found by counting edges from three of its
 * corners. Null where the patch is no regular grid.
 */
export function quadGrid(patch: number[], fine: FormCage, quads: number[][], n: number): Vec3[][] | null {
  const links = new Map<number, number[]>();
  for (const [a, b] of quads.flatMap(sidesOf)) {
    addTo(links, a, b);
    addTo(links, b, a);
  }
  const [d0, d1, d3] = [patch[0], patch[1], patch[3]].map(corner => edgeCounts(links, corner));
  const grid = Array.from({ length: n + 1 }, (): (Vec3 | null)[] => new Array(n + 1).fill(null));
  for (const v of links.keys()) {
    const [i, j] = [d1, d3].map(d => Math.round((d0.get(v)! - d.get(v)! + n) / 2));
    if (grid[i]?.[j] === null) grid[i][j] = fine.verts[v];
  }
  return grid.every(row => row.every(Boolean)) ? (grid as Vec3[][]) : null;
}

/** Breadth first: a map visits what is added to it on the way. */
function edgeCounts(links: Map<number, number[]>, from: number): Map<number, number> {
  const counts = new Map([[from, 0]]);
  for (const [v, count] of counts)
    for (const next of links.get(v) ?? []) if (!counts.has(next)) counts.set(next, count + 1);
  return counts;
}
