// The other side of a wall behind a free-form face that was joined onto others: it has to go on until it meets theirs.
import { inSteps } from '../../../../../base/numbers';
import { dot, len, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo, nearestTo } from '../../measure';
import {
  compound,
  edgesOf,
  facesByEdge,
  normalAt,
  parameterRange,
  parametersAt,
  pointOnEdge,
  pointsOnEdge,
} from '../../shape';
import { KernelFailure, scoped } from '../../runtime';
import { wholeSurface } from '../proof/extend';
import { type Sheet, sheetOf } from '../rebuilt/parallel';
import { isRing } from '../rebuilt/skin-model';
import { faceThroughNet, missedBetween } from '../../build';

/** Pieces one way: as few as describe it. */
const STEPS = [16, 32, 64];
const EXACT = 0.002;
/** The cosine below which two faces meet in an edge. */
const SHARP = 0.999;
/** How much further it goes on at an edge, in depths. */
const FURTHER = 2;

/** The other side of each face. It fails where two of them would run along each other: the kernel finds no end there. */
export function longFormsBehind(
  solid: KernelShape,
  faces: readonly KernelShape[],
  depth: number,
): KernelShape[] {
  const forms = new Map(faces.map(face => [face, longFormBehind(solid, face, depth)]));
  for (const [edge, sides] of facesByEdge(solid)) {
    const [one, other] = sides.map(face => forms.get(face));
    if (one && other && one !== other && !areApart(edge, sides, [one, other], depth))
      throw new KernelFailure('two sides of the wall run along each other');
  }
  return [...forms.values()];
}

/** Whether the other sides of two faces cross behind their edge or, where these go over into each other, end together. */
function areApart(
  edge: KernelShape,
  sides: readonly KernelShape[],
  forms: readonly KernelShape[],
  depth: number,
): boolean {
  const [rim, otherRim] = forms.map(form => compound(edgesOf(form)));
  return pointsOnEdge(edge, [0.1, 0.5, 0.9]).every(p => {
    const [n, m] = sides.map(face => normalAt(face, p));
    return dot(n, m) < SHARP || distanceTo(otherRim, nearestTo(rim, sub(p, scale(n, depth))).a) < 1e-6;
  });
}

/** The whole surface `depth` behind a face of a solid, longer where the face ends at an edge. */
const longFormBehind = (solid: KernelShape, face: KernelShape, depth: number): KernelShape =>
  scoped(keep => {
    const sheet = sheetOf(keep, face);
    const ranges = lengthened(solid, face, sheet, FURTHER * Math.abs(depth));
    // The fewer there are, the sooner the kernel finds where two of them cross.
    const fineness = [0, 0];
    while (fineness.every(i => i < STEPS.length)) {
      const [us, vs] = ranges.map(([from, to], way) =>
        inSteps(STEPS[fineness[way]]).map(t => from + t * (to - from)),
      );
      const rows = us.map(u => vs.map(v => sheet.behind(u, v, depth).p));
      const columns = vs.map((_, j) => rows.map(row => row[j]));
      const areCoarse = [columns, rows].map(lines => lines.some(isCoarse));
      if (!areCoarse.includes(true))
        return faceThroughNet(rows, { rows: isRing(rows[0]), columns: isRing(columns[0]) });
      for (const way of [0, 1]) fineness[way] += Number(areCoarse[way]);
    }
    throw new KernelFailure('the skin is too uneven');
  });

/** A spline through every other point misses the rest by 16 times as much as one through all misses the surface. */
const isCoarse = (line: readonly Vec3[]): boolean => !(missedBetween(line, isRing(line)) < 16 * EXACT);

function lengthened(solid: KernelShape, face: KernelShape, sheet: Sheet, room: number): number[][] {
  const own = Object.values(parameterRange(wholeSurface(face, 0)));
  const sides = own.map(range => [...range]);
  for (const edge of edgesOf(face)) {
    const p = pointOnEdge(edge, 0.5);
    if (!isSharp(solid, face, edge, p)) continue;
    const at = parametersAt(face, p);
    const { du, dv } = sheet.on(...at);
    [du, dv].forEach((way, i) => {
      const [from, to] = own[i];
      const near = 1e-3 * (to - from);
      if (at[i] - from < near) sides[i][0] = from - room / len(way);
      if (to - at[i] < near) sides[i][1] = to + room / len(way);
    });
  }
  return sides;
}

const isSharp = (solid: KernelShape, face: KernelShape, edge: KernelShape, p: Vec3): boolean =>
  facesByEdge(solid)
    .get(edge)!
    .some(other => other !== face && dot(normalAt(other, p), normalAt(face, p)) < SHARP);
