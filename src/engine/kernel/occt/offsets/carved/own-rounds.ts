// The other side of a wall behind a rounding. Where that runs smoothly into its neighbours, nothing of its surface beyond
// them belongs to the wall, and would only touch theirs.
import { add, cross, dot, scale, sub } from '../../../../../base/vec';
import { toDegrees } from '../../../../../base/numbers';
import type { KernelShape } from '../../../types';
import { line, revolve, simpleOffset } from '../../build';
import {
  axisOfFace,
  bulgeOf,
  edgeDir,
  edgesOf,
  facesByEdge,
  isFlatFace,
  isPole,
  isSeamless,
  parameterRange,
  segmentOf,
  surfaceType,
  tangentPlane,
  turnAt,
} from '../../shape';
import { attempt } from '../../runtime';

/** Nothing for a face that has to be gone on with until it meets others. */
export function roundBehind(
  solid: KernelShape,
  kept: readonly KernelShape[],
  face: KernelShape,
  depth: number,
  reach: number,
): { face: KernelShape; sheet: KernelShape } | undefined {
  if (isFlatFace(face) || bulgeOf(face) < depth + 1e-3) return undefined;
  const axis = axisOfFace(face);
  if (depth < 0 && bulgeOf(face) === Infinity && axis && axis.r < 1e-3 - depth) return undefined;
  const sharp = edgesOf(face).filter(edge => !runsOn(edge, facesByEdge(solid).get(edge)!, kept));
  const sheet = attempt(() => {
    if (!sharp.length) return simpleOffset(face, -depth);
    const isAlong = (edge: KernelShape) => segmentOf(edge) && Math.abs(dot(edgeDir(edge), axis!.d)) > 0.999;
    return surfaceType(face) === 'CYLINDRE' && !sharp.some(isAlong) ? strip(face, depth, reach) : undefined;
  });
  return sheet && { face, sheet };
}

function runsOn(edge: KernelShape, faces: readonly KernelShape[], kept: readonly KernelShape[]): boolean {
  if (isPole(edge)) return true;
  if (faces.length < 2 || !faces.every(face => kept.includes(face))) return false;
  return isSeamless(turnAt(edge, 0.5, faces));
}

/** As wide as the face, and long enough to meet whatever there is. */
function strip(face: KernelShape, depth: number, reach: number): KernelShape {
  const { u, v } = parameterRange(face);
  const { o, d } = axisOfFace(face)!;
  const { o: p, n } = tangentPlane(face, u[0], v[0]);
  const from = sub(p, scale(n, depth));
  const way = scale(d, reach);
  const next = tangentPlane(face, u[0] + 0.01, v[0]).n;
  const turn = Math.sign(dot(d, cross(n, next)));
  return revolve(line(sub(from, way), add(from, way)), o, d, turn * toDegrees(u[1] - u[0]));
}
