// Hollowing out a solid whose skin is a quilt of B-spline patches, as a form's is. The kernel's own
// offset fails at the slightest kink between two of them, so the other side of the wall is
// fitted patch by patch through points that are moved along a blended normal.
import { clamp, inSteps } from '../../../../../base/numbers';
import { add, cross, dot, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { cut, fuse } from '../../boolean';
import {
  compound,
  facesByEdge,
  facesOf,
  isFlatFace,
  isValid,
  parameterRange,
  planeOfFace,
  pointsOnEdge,
  surfaceType,
  tangentPlane,
} from '../../shape';
import { bounds, volume } from '../../measure';
import { faceThroughGrid, sew, solidInside } from '../../build';
import { KernelFailure, oc, scoped } from '../../runtime';
import { carvedWall } from './carve';
import { wholeSurface } from '../proof/extend';
import type { Reach } from '../proof/proof';

/** A point of the skin, with the normal out of the solid. */
interface Sample {
  o: Vec3;
  n: Vec3;
}
type Shift = (p: Vec3) => Vec3;

/** The other side of a wall, patch by patch. */
interface Fitted {
  skin: KernelShape[];
  shift: Shift;
  /** How far the patches may lie apart. */
  tolerance: number;
}

const ALONG = inSteps(4);
const isPatch = (face: KernelShape): boolean => surfaceType(face) === 'BSPLINE_SURFACE';

/** A loft has a few large free-form faces, which five points a side would not describe. */
export function isQuilt(solid: KernelShape): boolean {
  const faces = facesOf(solid);
  const patches = faces.filter(isPatch);
  return patches.length >= 12 && 2 * patches.length > faces.length && patches.every(isBicubicPiece);
}

const isBicubicPiece = (face: KernelShape): boolean =>
  scoped(keep => {
    const surface = keep(new (oc().BRepAdaptor_Surface)(face.wrapped, false));
    return (
      surface.UDegree() === 3 && surface.VDegree() === 3 && !surface.IsURational() && !surface.IsVRational()
    );
  });

/** How far the inner skin goes on through a flat opening, for a wall of 1. */
const OVERRUNS = [1 / 4, 3 / 4, 1 / 2, 1 / 10];

export function hollowQuilt(solid: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  const kept = facesOf(solid).filter(face => !open.includes(face));
  const patches = kept.filter(isPatch);
  const grids = patches.map(sampled);
  const mouths = open.filter(isFlatFace).map(planeOfFace);
  const fitted = (wall: number, overrun: number): Fitted => {
    const shift = shifter(grids.flat(2), wall, mouths, overrun * Math.abs(wall));
    const moved = grids.map(grid => grid.map(row => row.map(({ o }) => shift(o))));
    if (grids.some((grid, i) => isFolded(grid, moved[i]))) throw new KernelFailure('the wall is too thick');
    return { skin: moved.map(faceThroughGrid), shift, tolerance: Math.abs(wall) / 10 };
  };
  const { inwards, outwards } = reach;
  if (facesOf(solid).every(isPatch)) {
    const sides = [inwards, -outwards].filter(wall => wall);
    return fuse(sides.map(wall => sewnWall(solid, kept, fitted(wall, OVERRUNS[0]), wall)));
  }
  // Where the border of two patches comes to lie in the opening, the kernel finds no clean rim. Another overrun shifts it.
  const ways = (mouths.length ? OVERRUNS : OVERRUNS.slice(0, 1)).map(overrun => ({
    roof: {
      patches,
      sheetBehind: (depth: number) => {
        const { skin, tolerance } = fitted(depth, overrun);
        return sew(skin, tolerance);
      },
    },
  }));
  return carvedWall(solid, open, reach, ways);
}

/** A rim that is not flat reaches out of the opening. */
function sticksOut(hollow: KernelShape, solid: KernelShape): boolean {
  const [[min, max], [low, high]] = [bounds(hollow), bounds(solid)];
  return min.some((v, i) => v < low[i] - 0.01) || max.some((v, i) => v > high[i] + 0.01);
}

/** Over the whole patch, also where a cut has taken a part of it away. */
function sampled(face: KernelShape): Sample[][] {
  const { u, v } = parameterRange(wholeSurface(face, 0));
  const at = ([from, to]: [number, number], t: number) => from + (to - from) * t;
  return ALONG.map(s => ALONG.map(t => tangentPlane(face, at(u, s), at(v, t))));
}

/** Where a point of the skin lies on the other side of the wall. It depends on the place alone, so patches stay joined. */
const shifter =
  (samples: Sample[], wall: number, mouths: Sample[], overrun: number): Shift =>
  p => {
    const n = blendedNormal(samples, p, wall);
    // The blend is shorter than 1 at a kink, where the wall has to be mitred.
    const behind = add(p, scale(n, -wall / Math.max(dot(n, n), 0.25)));
    return mouths.reduce(
      (q, mouth) => add(q, slideThrough(mouth, p, q, norm(n), Math.abs(wall), overrun)),
      behind,
    );
  };

/** Shepard's inverse distance weighting. */
function blendedNormal(samples: Sample[], [x, y, z]: Vec3, reach: number): Vec3 {
  let [nx, ny, nz, total] = [0, 0, 0, 0];
  for (const { o, n } of samples) {
    const square = (o[0] - x) ** 2 + (o[1] - y) ** 2 + (o[2] - z) ** 2 + reach * reach;
    const weight = 1 / (square * square * square);
    nx += weight * n[0];
    ny += weight * n[1];
    nz += weight * n[2];
    total += weight;
  }
  return [nx / total, ny / total, nz / total];
}

/** Near a flat opening the inner skin slides along itself, so that it is sure to reach through the plane. */
function slideThrough(mouth: Sample, p: Vec3, moved: Vec3, n: Vec3, wall: number, overrun: number): Vec3 {
  const downhill = sub(mouth.n, scale(n, dot(mouth.n, n)));
  const lift = Math.max(0, dot(sub(p, moved), mouth.n) + overrun);
  const nearness = clamp(1 - dot(sub(mouth.o, p), mouth.n) / (4 * wall), 0, 1);
  return scale(downhill, (nearness * lift) / Math.max(dot(downhill, downhill), 0.25));
}

/** Behind a bend that is tighter than the wall is thick, the cells of the grid turn over. */
function isFolded(grid: Sample[][], moved: Vec3[][]): boolean {
  const turn = (at: (i: number, j: number) => Vec3, i: number, j: number) =>
    cross(sub(at(i + 1, j + 1), at(i, j)), sub(at(i, j + 1), at(i + 1, j)));
  const before = (i: number, j: number) => grid[i][j].o;
  const after = (i: number, j: number) => moved[i][j];
  const cells = ALONG.slice(1).map((_, i) => i);
  return cells.some(i => cells.some(j => dot(turn(before, i, j), turn(after, i, j)) <= 0));
}

/** The two skins, and a rim between them around each opening. */
function sewnWall(
  solid: KernelShape,
  kept: readonly KernelShape[],
  { skin, shift, tolerance }: Fitted,
  wall: number,
): KernelShape {
  const rim = [...facesByEdge(compound(kept))]
    .filter(([, faces]) => faces.length === 1)
    .map(([edge]) => pointsOnEdge(edge, ALONG).map(p => [p, shift(p)]))
    .map(rungs => faceThroughGrid(rungs.map(([p, q]) => ALONG.map(t => add(p, scale(sub(q, p), t))))));
  const hollow = rim.length
    ? solidInside(sew([...kept, ...skin, ...rim], tolerance))
    : between(wall, ...([kept, skin].map(faces => solidInside(sew(faces, tolerance))) as [KernelShape, KernelShape])); // biome-ignore format: one choice
  const left = volume(hollow);
  if (!(left > 0) || (wall > 0 && (left >= volume(solid) || sticksOut(hollow, solid))) || !isValid(hollow))
    throw new KernelFailure('the wall does not close');
  return hollow;
}

const between = (wall: number, old: KernelShape, fitted: KernelShape): KernelShape =>
  wall > 0 ? cut(old, [fitted]) : cut(fitted, [old]);
