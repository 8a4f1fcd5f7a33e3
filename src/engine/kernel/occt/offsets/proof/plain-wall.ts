// Whether a wall that the kernel made is right, told as quickly as can be: most are plainly so, and only the others need points
// all over them.
import { add, dist, dot, near3, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo, gapToBounds, roughArea, roughBounds, roughVolume, volume } from '../../measure';
import { pointsWithin } from '../../meshing';
import { attempt, KernelFailure } from '../../runtime';
import {
  compound,
  edgesOf,
  faceCentre,
  facesOf,
  isFlatFace,
  isFlatOrCylinder,
  isPole,
  isValid,
  parameterRange,
  planeOfFace,
  pointOnEdge,
  segmentOf,
  surfaceKey,
  surfacePoints,
  tangentPlane,
  wireCount,
} from '../../shape';
import { hasSideInWall } from './merged-walls';
import { cornersOf, endAtCorners, reachEdges } from './edge-ends';
import { heightOver } from './skin-corners';
import { type Wanted, wallProof } from './proof';

/** The volumes agree also where the other skin is no skin at all. */
export function proved(wanted: Wanted, hollow: KernelShape): KernelShape {
  const { solid, open, reach, wall } = wanted;
  const isWhole = (isValid(hollow) || !isValid(solid)) && !hasSideInWall(keptOf(wanted), wall, hollow);
  const isPlain = () =>
    endAtCorners(edgesOf(hollow)) &&
    reachEdges(facesOf(hollow)) &&
    keepsDistance(wanted, hollow, beforeOpening(open)) &&
    isUsual(wanted, hollow);
  if (!isWhole || !(isPlain() || wallProof(solid, open, reach).holds(hollow)))
    throw new KernelFailure('the wall does not close');
  return hollow;
}

/** Roughly, and closely where that leaves open which one is larger, or whether there is anything. */
function weighedTogether(shape: KernelShape, hollow: KernelShape): number[] {
  const rough = [shape, hollow].map(roughVolume);
  const share = rough[1] / rough[0];
  return share > 0.05 && Math.abs(share - 1) > 0.05 ? rough : [shape, hollow].map(volume);
}

const keptOf = ({ solid, open }: Wanted): KernelShape[] =>
  facesOf(solid).filter(face => !open.includes(face));

/** Whether the new side of the wall keeps its distance from the old one. */
export function isWall(wanted: Wanted, hollow: KernelShape): boolean {
  const { solid, open, reach, wall } = wanted;
  const [before, after] = weighedTogether(solid, hollow);
  if (!(after > 0) || Math.abs(after - before) < 1e-9 * before || (wall > 0 && after > before)) return false;
  if (facesOf(hollow).some(face => roughArea(face) < 1e-9)) return false; // nothing is left between two walls
  if (!isValid(hollow) && isValid(solid)) return false; // faces are missing
  if (open.some(face => isStillThere(face, hollow))) return false; // the cavity runs out through it
  const old = new Set(edgesOf(solid));
  if (!endAtCorners(edgesOf(hollow).filter(edge => !old.has(edge))) || !reachEdges(facesOf(hollow)))
    return false;
  if (!keepsDistance(wanted, hollow)) return false;
  if (hasSideInWall(keptOf(wanted), wall, hollow)) return false;
  return isUsual(wanted, hollow, after) || wallProof(solid, open, reach).holds(hollow);
}

const isOnRim = (open: readonly KernelShape[], p: Vec3) => open.some(face => heightOver(face, p) < 1e-4);

/** Where an edge leads straight out through an opening beside a rounding, it comes near to that: what counts is where it begins. */
const beforeOpening =
  (open: readonly KernelShape[]) =>
  (edge: KernelShape): Vec3 => {
    const [a, b] = segmentOf(edge) ?? [];
    if (a && isOnRim(open, a)) return b!;
    return b && isOnRim(open, b) ? a! : pointOnEdge(edge, 0.5);
  };

function keepsDistance(
  wanted: Wanted,
  hollow: KernelShape,
  placeOf = (edge: KernelShape) => pointOnEdge(edge, 0.5),
): boolean {
  const { solid, open, wall } = wanted;
  const faces = keptOf(wanted);
  const kept = compound(faces);
  const least = Math.abs(wall) * 0.999 - 1e-3;
  const old = new Set(edgesOf(solid));
  let isTouching = false;
  const isFarEnough = edgesOf(hollow).every(edge => {
    if (old.has(edge)) return true;
    const p = placeOf(edge);
    // Nothing of a face lies nearer than the surface that it is part of, or than its box.
    const isFar = (face: KernelShape) =>
      (isFlatOrCylinder(face) && heightOver(face, p) >= least) || gapToBounds(roughBounds(face), p) >= least;
    if (isOnRim(open, p) || faces.every(isFar)) return true;
    const gap = distanceTo(kept, p);
    isTouching ||= gap < 1e-3;
    return gap < 1e-3 || gap >= least;
  });
  return isFarEnough && !(isTouching && liesOnSkin(faces, hollow));
}

/** Behind both sides of a web that is just as thick as the wall, the kernel puts the other side of each onto the other. */
function liesOnSkin(kept: readonly KernelShape[], hollow: KernelShape): boolean {
  const flats = kept.filter(isFlatFace);
  return facesOf(hollow).some(face => {
    if (!isFlatFace(face) || kept.includes(face)) return false;
    const { o, n } = planeOfFace(face);
    const level = flats.filter(one => dot(planeOfFace(one).n, n) > 1 - 1e-9 && heightOver(one, o) < 2e-3);
    return pointsWithin(face).some(p => level.some(one => distanceTo(one, p) < 2e-3));
  });
}

/** Whether a wall is plainly right: about as much as faces that thick weigh, and each of them there twice. */
function isUsual(wanted: Wanted, hollow: KernelShape, weight = roughVolume(hollow)): boolean {
  const { wall } = wanted;
  const faces = keptOf(wanted);
  const rough = Math.abs(wall) * faces.reduce((sum, face) => sum + roughArea(face), 0);
  return (
    eulerOf(facesOf(hollow)) === 2 * eulerOf(faces) &&
    Math.abs(weight - rough) < 0.5 * rough &&
    isMatched(faces, wall, hollow)
  );
}

/** Whether a flat face that was to be opened is there as before; of an open one at most the rim is left. */
function isStillThere(opened: KernelShape, hollow: KernelShape): boolean {
  if (!isFlatFace(opened)) return false;
  return facesOf(hollow).some(
    face =>
      isFlatFace(face) &&
      Math.abs(roughArea(face) - roughArea(opened)) < 1e-6 * roughArea(opened) &&
      surfaceKey(face) === surfaceKey(opened) &&
      near3(faceCentre(face), faceCentre(opened), 1e-4),
  );
}

/** Corners less edges plus faces: a wall has two sides, and a rim around each opening that counts for nothing. */
function eulerOf(skin: readonly KernelShape[]): number {
  const edges = [...new Set(skin.flatMap(edgesOf))].filter(edge => !isPole(edge));
  const holes = skin.reduce((sum, face) => sum + wireCount(face) - 1, 0);
  const corners = new Set(edges.flatMap(edge => cornersOf(edge).map(({ id }) => id)));
  return corners.size - edges.length + skin.length - holes;
}

/** Whether each face has another one on the other side of the wall, as is quickly seen. */
function isMatched(kept: readonly KernelShape[], wall: number, hollow: KernelShape): boolean {
  const old = new Set(kept);
  const made = facesOf(hollow).filter(face => !old.has(face));
  const [flat, curved] = [true, false].map(wanted => made.filter(face => isFlatFace(face) === wanted));
  const near = 1e-3 * Math.abs(wall);
  return kept.every(face => {
    if (isFlatFace(face)) return flat.some(other => isOtherSide(face, other, wall));
    const places = [0.3, 0.6].map(t => {
      const [u, v] = Object.values(parameterRange(face)).map(([from, to]) => from + (to - from) * t);
      const { o, n } = tangentPlane(face, u, v);
      return { u, v, p: add(o, scale(n, -wall)) };
    });
    // The kernel gives both sides the same parameters, mostly.
    const isBehind = (other: KernelShape) =>
      attempt(() => surfacePoints(other, at => places.every(({ u, v, p }) => dist(at(u, v), p) < near)));
    // A point in the middle of a round face has no nearest one on it.
    const isNear = (other: KernelShape) =>
      attempt(() => places.every(({ p }) => heightOver(other, p) < near));
    return curved.some(isBehind) || curved.some(isNear);
  });
}

function isOtherSide(face: KernelShape, other: KernelShape, wall: number): boolean {
  const [a, b] = [face, other].map(planeOfFace);
  return Math.sign(wall) * dot(a.n, b.n) < 1e-9 - 1 && Math.abs(dot(sub(a.o, b.o), a.n) - wall) < 1e-5;
}
