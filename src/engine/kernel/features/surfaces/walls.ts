// The solid between two offsets of a surface, in whichever way it comes out right.
import { add, cross, dist, dot, len, scale, sub, type Vec3 } from '../../../../base/vec';
import { warn } from '../../evaluation';
import {
  attempt,
  detached,
  distanceTo,
  edgesOf,
  edgeTolerance,
  faceIn,
  facesByEdge,
  facesOf,
  freeEdges,
  fuse,
  holdsPoint,
  isElementary,
  isFlatFace,
  isValid,
  KernelFailure,
  lengthOf,
  line,
  nameNew,
  normalAt,
  offsetSheet,
  parameterRange,
  partsOf,
  pointAt,
  pointOnEdge,
  pointsOnEdge,
  seamIds,
  sew,
  sheetBetween,
  sheetProof,
  shellOf,
  simpleOffset,
  solidInside,
  solidOf,
  surfaceType,
  thickenShell,
  wireOf,
  withPatience,
} from '../../occt';
import { pointsWithin } from '../../occt/meshing/within';
import type { KernelShape } from '../../types';
import { hollow } from '../modify/hollow/hollow';
import { coneBeside } from './cone-beside';
import { FIT, foldsAt, hollowRadius, SEAM } from './edges';
import { isSharp, mitredSheet } from './mitre';
import { turnedWall } from './turned-wall';
import { nameWall } from './wall-names';

/**
 * How far in front of a surface its wall begins and ends; behind it is negative. Where it lies on one side,
 * the surface itself, 0, comes first.
 */
export type Range = readonly [near: number, far: number];

/** For each way, some seconds; for all of them, a few more. */
const PATIENCE = 200_000;
const WHOLE_PATIENCE = 1_000_000;

export const wallOn = (sheet: KernelShape, range: Range): KernelShape =>
  withPatience(WHOLE_PATIENCE, () => wallOrReason(sheet, range));

function wallOrReason(sheet: KernelShape, range: Range): KernelShape {
  const tight = Math.min(...facesOf(sheet).map(face => roomOn(face, range, hollowRadius)));
  if (tight < 1 + 1e-6) throw tooTight(tight, range);
  // On free forms the kernel would make a wall that runs through itself, or crash.
  const folded = Math.min(
    ...facesOf(sheet).map(face => (isElementary(face) ? 1 : roomOn(face, range, foldsAt))),
  );
  if (folded < 0.9) throw tooTight(folded, range);
  const wall = madeOn(sheet, range);
  if (wall) return wall;
  const faces = facesOf(sheet);
  const pieces = faces.length > 1 ? faces.map(face => madeOn(face, range)) : [null];
  const whole = pieces.every(piece => !!piece) && attempt(() => withPatience(PATIENCE, () => fuse(pieces)));
  if (!whole || !sheetProof(sheet, range, !hasCorners(sheet))(whole)) throw reasonFor(sheet, range);
  warn('The faces were thickened one by one, so corners may have notches');
  return whole;
}

/** Null where no way leads to a wall that is right. */
function madeOn(sheet: KernelShape, range: Range): KernelShape | null {
  if (!freeEdges(sheet).length)
    return attempt(() => skinWall(solidOf([shellOf([sheet])]), [], sheet, range)) ?? null;
  const copy = detached(sheet);
  // The walls on it have its faces, and need no other triangles for these. Around corners it is sewn, which spoils it.
  const proofOf = (reach: Range) =>
    hasCorners(sheet) ? sheetProof(sheet, reach, false) : sheetProof(copy, reach, true);
  const isRight = proofOf(range);
  const isGood = (wall: KernelShape) => isSound(wall, range) && isRight(wall);
  const sideOf = (t: number) => plainWall(sheet, t, copy, range[0] ? proofOf([0, t]) : isRight);
  const sides = range.flatMap((t, i) => {
    const side = t ? sideOf(t) : null;
    if (side) nameWall(side, sheet, i ? [0, t] : [t, 0], [], copy);
    return side ?? [];
  });
  // Joining free forms along their middle may take minutes.
  const plain = sides.length < 2 || facesOf(sheet).every(isElementary) ? () => fuse(sides) : null;
  const wall = plain && sides.length && firstGood([plain], range[0] ? isGood : one => isSound(one, range));
  if (wall) {
    nameNew(wall);
    return wall;
  }
  const other = firstGood(otherWays(sheet, range), isGood);
  if (other) nameWall(other, sheet, range, sides);
  return other;
}

function firstGood(
  ways: readonly (() => KernelShape)[],
  isGood: (wall: KernelShape) => boolean,
): KernelShape | null {
  for (const make of ways) {
    const wall = attempt(() => withPatience(PATIENCE, make));
    if (wall && isGood(wall)) return wall;
  }
  return null;
}

/** The kernel may let edges lie a millimetre beside their faces: such a wall is shown, and joined, wrongly. */
function isSound(wall: KernelShape, [near, far]: Range): boolean {
  const most = Math.max(5 * SEAM, 0.05 * Math.abs(far - near));
  return edgesOf(wall).every(edge => edgeTolerance(edge) < most) && isValid(wall);
}

const isTight = (wall: KernelShape): boolean => edgesOf(wall).every(edge => edgeTolerance(edge) < FIT);

/**
 * The kernel's own wall on one side, which may not be sound. Faces are known by their number on it, so others are
 * named like it.
 */
function plainWall(
  sheet: KernelShape,
  t: number,
  copy: KernelShape,
  isRight: (wall: KernelShape) => boolean,
): KernelShape | null {
  if (hasCorners(sheet)) {
    // Around the tip of a cone the kernel's wall cannot even be shown: it finds no end.
    if (facesOf(sheet).some(hasTip)) return null;
    const mitred = () => between(copy, [0, t], far => offsetSheet(copy, far, true), true);
    // The kernel takes long to find no way around the corners of free forms.
    const patience = facesOf(sheet).every(isElementary) ? PATIENCE : PATIENCE / 8;
    const wall = firstGood([() => withPatience(patience, mitred)], isRight);
    if (!wall || isTight(wall)) return wall;
    // Faces almost in line the kernel lets end beside the line where they meet.
    return firstGood([() => turnedWall(sheet, [0, t])], one => isTight(one) && isRight(one)) ?? wall;
  }
  const isBowl = has(sheet, 'REVOLUTION_SURFACE') && facesOf(sheet).every(face => seamIds(face).size);
  // The kernel's rims of a wavy bowl rise and fall. Its wall on a cone may come to lie on the other side.
  const bowl = isBowl ? [() => turnedWall(sheet, [0, t])] : [];
  const [face, ...others] = facesOf(copy);
  const cone = others.length ? undefined : coneBeside(face, t);
  const tipped = cone ? [() => between(copy, [0, t], () => cone, true)] : [];
  return firstGood([...bowl, ...tipped, ...[t, -t].map(side => () => thickenShell(copy, side))], isRight);
}

function hasTip(face: KernelShape): boolean {
  if (surfaceType(face) !== 'CONE') return false;
  const { u, v } = parameterRange(face);
  return v.some(at => dist(pointAt(face, u[0], at), pointAt(face, (u[0] + u[1]) / 2, at)) < 1e-6);
}

function otherWays(sheet: KernelShape, range: Range): (() => KernelShape)[] {
  const turned = () => turnedWall(sheet, range);
  // Sewing loosens the edges of what it fails to close, so each way has a sheet of its own.
  const onCopy = (beside: (copy: KernelShape, t: number) => KernelShape) => () => {
    const copy = detached(sheet);
    return between(copy, range, t => beside(copy, t));
  };
  const moved = onCopy(simpleOffset);
  if (!hasCorners(sheet)) return has(sheet, 'REVOLUTION_SURFACE') ? [turned, moved] : [moved, turned];
  return [turned, onCopy(mitredSheet), moved, () => cappedWall(detached(sheet), range)];
}

const has = (sheet: KernelShape, type: string): boolean =>
  facesOf(sheet).some(face => surfaceType(face) === type);

// ---------- why there is none

/** By how many times a face has more room than its wall takes, on the side where it has the least. */
const roomOn = (face: KernelShape, range: Range, radius: (face: KernelShape, side: number) => number) =>
  Math.min(...range.filter(t => t).map(t => radius(face, t) / Math.abs(t)));

function tooTight(room: number, [near, far]: Range): Error {
  const most = Math.floor(98 * room * Math.abs(far - near)) / 100;
  const hints = [most > 0 ? `use ${most} mm or less` : '', near ? '' : 'the other side'].filter(hint => hint);
  return new Error(
    `The surface bends too tightly for this thickness — ${hints.join(', or ') || 'draw it with wider bends'}`,
  );
}

function reasonFor(sheet: KernelShape, range: Range): Error {
  const room = Math.min(...facesOf(sheet).map(face => roomOn(face, range, foldsAt)));
  return room < 1 ? tooTight(room, range) : new KernelFailure('no wall closes around the surface');
}

// ---------- from one side to the other

/** The solid between two sides of a sheet. */
function between(
  sheet: KernelShape,
  range: Range,
  beside: (t: number) => KernelShape,
  isPlain = false,
): KernelShape {
  const sides = range.map(t => (t ? beside(t) : sheet));
  const ends = sides.map(side => freeEdges(side).map(({ edge }) => edge));
  const rims = freeEdges(sheet).map(({ edge, face }) => {
    const p = pointOnEdge(edge, 0.5);
    const [a, b] = range.map((t, i) => (t ? nearestOf(ends[i], add(p, scale(normalAt(face, p), t))) : edge));
    return isPlain ? ruled(a, b) : rimBetween(a, b);
  });
  return solidInside(sew([...sides, ...rims], isPlain ? 1e-4 : SEAM));
}

function nearestOf(edges: readonly KernelShape[], p: Vec3): KernelShape {
  const gaps = edges.map(edge => distanceTo(edge, p));
  return edges[gaps.indexOf(Math.min(...gaps))];
}

function rimBetween(a: KernelShape, b: KernelShape): KernelShape {
  const [near, far] = [a, b].map(edge => pointsOnEdge(edge, [0, 0.2, 0.4, 0.6, 0.8, 1]));
  const n = cross(sub(near[2], near[0]), sub(far[2], near[0]));
  const isFlat =
    len(n) > 1e-9 && [...near, ...far].every(p => Math.abs(dot(sub(p, near[0]), n)) < 1e-6 * len(n));
  return (isFlat && attempt(() => flatRim(a, b, near, far))) || ruled(a, b);
}

const ruled = (a: KernelShape, b: KernelShape): KernelShape => sheetBetween(wireOf([a]), wireOf([b]));

function flatRim(a: KernelShape, b: KernelShape, near: Vec3[], far: Vec3[]): KernelShape {
  const isRing = dist(near[0], near[5]) < 1e-6;
  if (isRing) {
    const [outer, inner] = [a, b].sort((one, other) => lengthOf(other) - lengthOf(one));
    return faceIn(wireOf([outer]), [wireOf([inner])]);
  }
  const way = dist(near[0], far[0]) < dist(near[0], far[5]) ? far : far.toReversed();
  return faceIn(wireOf([a, line(near[5], way[5]), b, line(way[0], near[0])]));
}

// ---------- around corners

const corners = new WeakMap<KernelShape, boolean>();

function hasCorners(sheet: KernelShape): boolean {
  let sharp = corners.get(sheet);
  if (sharp === undefined)
    corners.set(sheet, (sharp = [...facesByEdge(sheet)].some(([edge, faces]) => isSharp(edge, faces))));
  return sharp;
}

/** So far apart, in millimetres, a surface and what closes it are sewn together. */
const SEWN = 1e-4;

/** A surface that goes round, such as a duct, is the skin of a solid without its ends. */
function cappedWall(sheet: KernelShape, range: Range): KernelShape {
  const caps = loopsOf(freeEdges(sheet).map(({ edge }) => edge)).map(loop => faceIn(wireOf(loop)));
  const solid = solidInside(sew([sheet, ...caps], SEWN));
  const isCap = (face: KernelShape) =>
    isFlatFace(face) && pointsWithin(face).some(p => caps.some(cap => distanceTo(cap, p) < SEWN));
  const ends = facesOf(solid).filter(isCap);
  if (ends.length !== caps.length) throw new KernelFailure('an end of the surface would stay closed');
  return skinWall(solid, ends, sheet, range);
}

/** Edges that hang together. */
function loopsOf(edges: readonly KernelShape[]): KernelShape[][] {
  const left = new Set(edges);
  const loops: KernelShape[][] = [];
  for (const first of left) {
    const loop = [first];
    left.delete(first);
    for (const edge of loop) {
      const ends = partsOf(edge, 'vertex');
      for (const next of left)
        if (partsOf(next, 'vertex').some(corner => ends.includes(corner))) {
          loop.push(next);
          left.delete(next);
        }
    }
    loops.push(loop);
  }
  return loops;
}

/** Behind some faces of a solid, which may look out of it or into it. */
function skinWall(solid: KernelShape, open: KernelShape[], sheet: KernelShape, range: Range): KernelShape {
  const [from, to] = [Math.min(...range), Math.max(...range)];
  const [face] = facesOf(sheet);
  const [p] = pointsWithin(face);
  const looksIn = holdsPoint(solid, add(p, scale(normalAt(face, p), 1e-3)));
  const reach = looksIn ? { inwards: to, outwards: -from } : { inwards: -from, outwards: to };
  return hollow(solid, open, reach);
}
