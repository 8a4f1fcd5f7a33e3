import { clamp } from '../../base/numbers';
import type { Vec3 } from '../../base/vec';
import * as occt from '../kernel/occt';
import type { KernelShape } from '../kernel/types';
import { extentOf, type FormCage, isClosed } from './cage';
import { cageFault } from './check';
import { patchPoles, quadGrid, slopesOf } from './patch';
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
  const slope = slopesOf(fine);

  let patches = 0;
  let fallback = 0;
  const faces = coarse.faces.flatMap((patch, p) => {
    const quads = fine.faces.slice(p * n * n, (p + 1) * n * n);
    const grid = quadGrid(patch, quads, n);
    const face = grid && occt.attempt(() => occt.bicubicFace(patchPoles(grid, fine.verts, slope)));
    if (face) patches++;
    else fallback += quads.length;
    return face ? [face] : quads.flatMap(quad => twoTriangles(quad.map(v => fine.verts[v])));
  });

  // The straight sides of triangles stand off from the curved edges of their neighbours.
  const sewn = occt.sew(faces, sewingTolerance(cage) * (fallback ? 3 : 1));
  if (!occt.facesOf(sewn).length) throw new Error('The form has no surface — pull its vertices apart');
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
