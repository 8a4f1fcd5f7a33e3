// Whether the wall on an open surface is where it has to be: points on both sides of the surface are looked up in the
// triangles of both.
import { add, dist, scale, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { type Bounds, distanceTo, holdsPoint, roughBounds } from '../../measure';
import { pointsWithin, Skin, trianglesOf } from '../../meshing';
import { freeEdges } from '../../lofts';
import {
  compound,
  edgesOf,
  facesOf,
  isFlatFace,
  normalAt,
  parameterRange,
  runsThroughTip,
  surfaceType,
} from '../../shape';

const POINTS = 120;
/** Points that the kernel itself is asked for, at some tenths of a millisecond each. */
const MOST = 60;

/** Beside such faces the kernel's walls are exact as long as they are on the right side. */
const EXACT = ['PLANE', 'CYLINDRE', 'SPHERE', 'CONE'];

/** Whether no part of a smooth sheet of such faces can come so near to another one that their walls meet. */
function keepsClear(faces: readonly KernelShape[], thick: number): boolean {
  if (!faces.every(face => EXACT.includes(surfaceType(face)))) return false;
  if (faces.length === 1) return true;
  const isBent = (face: KernelShape) => {
    const { u } = parameterRange(face);
    return !isFlatFace(face) && u[1] - u[0] > Math.PI + 1e-6;
  };
  if (faces.length > FEW || faces.some(isBent)) return false;
  return faces.every((face, i) => {
    const edges = new Set(edgesOf(face));
    return faces
      .slice(i + 1)
      .every(other => edgesOf(other).some(edge => edges.has(edge)) || gapBetween(face, other) > 2 * thick);
  });
}
const FEW = 8;

/** Between the boxes of two faces. */
function gapBetween(one: KernelShape, other: KernelShape): number {
  const [[min, max], [low, high]] = [roughBounds(one), roughBounds(other)];
  return Math.max(...min.map((v, i) => Math.max(v - high[i], low[i] - max[i])));
}

/** Each face of the sheet has another one on each side of the wall. */
function exactProof(
  faces: readonly KernelShape[],
  heights: readonly number[],
): (wall: KernelShape) => boolean {
  const places = faces.flatMap(face => {
    const [p] = pointsWithin(face);
    const n = normalAt(face, p);
    return heights.flatMap(height =>
      height ? { type: surfaceType(face), p: add(p, scale(n, height)) } : [],
    );
  });
  return wall => {
    const made = facesOf(wall);
    const isThere = ({ type, p }: (typeof places)[0]) =>
      made.some(
        face => surfaceType(face) === type && holds(roughBounds(face), p) && distanceTo(face, p) < 1e-5,
      );
    return places.every(isThere) && !made.some(runsThroughTip);
  };
}

const holds = ([min, max]: Bounds, p: Vec3): boolean =>
  p.every((v, i) => v > min[i] - 1e-4 && v < max[i] + 1e-4);

/** `range`: how far in front of the surface the wall begins and ends; behind it is negative. */
export function sheetProof(
  sheet: KernelShape,
  range: readonly [number, number],
  isSmooth: boolean,
): (wall: KernelShape) => boolean {
  const faces = facesOf(sheet);
  if (!isSmooth || !keepsClear(faces, Math.abs(range[1] - range[0]))) return proofByPoints(sheet, range);
  const exact = exactProof(faces, range);
  if (faces.length === 1 && surfaceType(faces[0]) !== 'CONE') return exact;
  // A wall as thick as a cone is round there may be right without having all its faces.
  let byPoints: ((wall: KernelShape) => boolean) | undefined;
  return wall => exact(wall) || (byPoints ??= proofByPoints(sheet, range))(wall);
}

function proofByPoints(sheet: KernelShape, range: readonly [number, number]): (wall: KernelShape) => boolean {
  const [from, to] = [Math.min(...range), Math.max(...range)];
  const thick = to - from;
  const fine = Math.max(0.15 * thick, 0.001 * dist(...roughBounds(sheet)));
  const skinOf = (shape: KernelShape) => new Skin(trianglesOf(shape, fine, 0.4));
  const skin = skinOf(sheet);
  /** A point at a height, unless another part of the surface is as near. */
  const placeAt = (foot: Vec3, n: Vec3, height: number, filled: boolean) => {
    const p = add(foot, scale(n, height));
    return skin.isNear(p, 0.9 * Math.abs(height)) ? [] : [{ p, filled }];
  };
  const places = skin.points(POINTS).flatMap(({ p, n }) => [
    ...[0.25, 0.75].flatMap(t => placeAt(p, n, from + t * thick, true)),
    // What lies behind one part of the surface may lie in front of another.
    ...(skin.isNear(add(p, scale(n, from - 1.2 * thick)), thick)
      ? []
      : placeAt(p, n, from - 0.3 * thick, false)),
    ...placeAt(p, n, to + 0.3 * thick, false),
  ]);
  // At a keen corner a wall reaches farther out.
  const isStray = ({ p }: { p: Vec3 }) => !skin.isNear(p, 5 * Math.max(-from, to) + fine);
  // Where a corner ends, the rim of its wall may lean.
  const rims = compound(freeEdges(sheet).map(({ edge }) => edge));
  return wall => {
    const made = skinOf(wall);
    // Such as a lid over an opening.
    if (made.points(POINTS).filter(isStray).length > 0.02 * POINTS) return false;
    const turns = places.map(({ p }) => made.turnsAround(p));
    const isClear = (p: Vec3) => !made.isNear(p, Math.max(0.2 * thick, 1.2 * fine));
    const doubled = places.filter(({ p }, i) => ![0, 1].includes(turns[i]) && isClear(p));
    // It runs through itself.
    if (doubled.length > 0.01 * places.length) return false;
    const doubtful = places.filter(({ p, filled }, i) => turns[i] !== Number(filled) && isClear(p));
    // The triangles of a twisted face may lie off it. The kernel itself knows better where a point lies.
    return doubtful
      .slice(0, MOST)
      .every(({ p, filled }) => holdsPoint(wall, p) === filled || distanceTo(rims, p) < 1.2 * thick);
  };
}
