// Where a face leans outwards at an opening, a thick wall behind it never comes to the plane of that opening, and would
// close over it. There it ends round: at its thickness from the edge.
import { add, cross, dist, dot, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo, roughArea } from '../../measure';
import {
  circleOf,
  compound,
  edgesOf,
  facesByEdge,
  facesOf,
  isFlatFace,
  normalAt,
  pointOnEdge,
  rise,
  segmentOf,
  surfaceKey,
  surfacePoint,
  tangentAt,
  turnAt,
} from '../../shape';
import { KernelFailure } from '../../runtime';
import { cylinder, torus } from '../../build';
import type { Reach } from '../proof/proof';
import { pointsWithin } from '../../meshing';

/** Tubes around the edges at which a wall of that depth can end round. */
export function lipsAround(solid: KernelShape, open: readonly KernelShape[], wall: number): KernelShape[] {
  const leaning = [...facesByEdge(solid)].flatMap(([edge, faces]) => {
    const mouth = faces.find(face => open.includes(face));
    const kept = faces.find(face => !open.includes(face));
    if (!mouth || !kept) return [];
    const slope = turnAt(edge, 0.5, [mouth, kept]);
    return slope > 0.01 && slope < 0.9999 ? edge : [];
  });
  return leaning.flatMap(edge => tubeAround(edge, wall) ?? []);
}

/**
 * Tubes around the inner edges behind which the two sides of a wall meet far away, such as under a neck that juts out over
 * a shoulder, or never, such as where a boss stands out of a rounded corner.
 */
export function bendsAround(solid: KernelShape, kept: readonly KernelShape[], wall: number): KernelShape[] {
  const parting = [...facesByEdge(solid)].flatMap(([edge, faces]) => {
    if (faces.length !== 2 || !faces.every(face => kept.includes(face))) return [];
    const isOpen = () => isKeen(edge, faces) || !sidesMeet(faces, pointOnEdge(edge, 0.5), wall);
    return isInnerEdge(edge, faces) && isOpen() ? edge : [];
  });
  return parting.flatMap(edge => tubeAround(edge, wall) ?? []);
}

/** Whether a true corner of the wall would reach far into the hollow somewhere. */
export const hasKeenCorner = (solid: KernelShape, open: readonly KernelShape[]): boolean =>
  [...facesByEdge(solid)].some(([edge, faces]) => {
    if (faces.length !== 2 || faces.some(face => open.includes(face))) return false;
    return isKeen(edge, faces) && isInnerEdge(edge, faces);
  });

/** The wall, unless its sides run on into the hollow behind such an edge until they meet. */
export function finless(
  solid: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  hollow: KernelShape,
): KernelShape {
  if (!(wall > 0) || !hasKeenCorner(solid, open)) return hollow;
  const [kept, mouth] = [facesOf(solid).filter(face => !open.includes(face)), open].map(compound);
  const isFar = (p: Vec3) =>
    distanceTo(kept, p) > 2.5 * wall && !(open.length && distanceTo(mouth, p) < 1e-3);
  if (edgesOf(hollow).some(edge => isFar(pointOnEdge(edge, 0.5))))
    throw new KernelFailure('a fin of the wall stands in the hollow');
  return hollow;
}

/** Behind edges that turn by more than 120 degrees a true corner lies at more than twice the wall's thickness. */
const isKeen = (edge: KernelShape, faces: readonly KernelShape[]): boolean => turnAt(edge, 0.5, faces) < -0.5;

/** Nearly smooth ones are none. */
export const isInnerEdge = (edge: KernelShape, faces: readonly KernelShape[]): boolean =>
  rise(edge, faces) > 0.1;

/** Whether there is a point as deep under both surfaces as the wall is thick, looked for by Newton steps from the edge. */
function sidesMeet(faces: readonly KernelShape[], from: Vec3, wall: number): boolean {
  let p = from;
  for (let step = 0; step < 20; step++) {
    const [a, b] = faces.map(face => {
      const n = normalAt(face, p);
      return { n, off: dot(sub(surfacePoint(face, p), p), n) - wall };
    });
    if (Math.hypot(a.off, b.off) < 1e-3 * wall) return true;
    const c = dot(a.n, b.n);
    if (Math.abs(c) > 0.9999) return false;
    const [s, t] = [(a.off - c * b.off) / (1 - c * c), (b.off - c * a.off) / (1 - c * c)];
    p = add(p, add(scale(a.n, s), scale(b.n, t)));
  }
  return false;
}

function tubeAround(edge: KernelShape, radius: number): KernelShape | undefined {
  const line = segmentOf(edge);
  if (line) {
    const way = norm(sub(line[1], line[0]));
    const start = sub(line[0], scale(way, 2 * radius));
    return facesOf(cylinder(radius, dist(...line) + 4 * radius, start, way))[0];
  }
  const round = circleOf(edge);
  return round && round.r > radius ? facesOf(torus(round.r, radius, round.o, round.n))[0] : undefined;
}

/** Whether the wall fills all of a face that was to be opened, and of those beside it. */
export const staysShut = (open: readonly KernelShape[], hollow: KernelShape, { outwards }: Reach): boolean =>
  sideBySide(open).some(faces => {
    // What grows outwards can cover an opening from without.
    if (!outwards && faces.some(face => isPartlyBare(face, hollow))) return false;
    if (faces.some(face => pointsWithin(face).some(p => distanceTo(hollow, p) > crackIn(face) / 2)))
      return false;
    const [mouth, rim] = [compound(faces), compound(faces.flatMap(edgesOf))];
    // However narrow an opening is, its edges lie within the face.
    return !edgesOf(hollow).some(edge => {
      const p = pointOnEdge(edge, 0.5);
      if (distanceTo(mouth, p) > 1e-5 || distanceTo(rim, p) < 1e-4) return false;
      const face = faces.find(one => distanceTo(one, p) < 1e-5)!;
      const aside = norm(cross(normalAt(face, p), tangentAt(edge, 0.5)));
      const crack = crackIn(face);
      return [1, -1].some(side => {
        const beside = add(p, scale(aside, side * crack));
        // From the end of a crack, what is beside lies along it.
        return distanceTo(hollow, beside) > crack / 2 && distanceTo(mouth, beside) < 1e-4;
      });
    });
  });

/**
 * What is no wider is a crack between two walls, and nobody's opening. Up to a thousandth under its skin the kernel takes a
 * point to be outside.
 */
const crackIn = (face: KernelShape): number =>
  isFlatFace(face) ? Math.max(2e-3, Math.min(0.05, 0.01 * Math.sqrt(roughArea(face)))) : 2e-3;

/** Whether only part of a flat face can be covered by the rim that is left of it: mostly that is seen at once. */
function isPartlyBare(face: KernelShape, hollow: KernelShape): boolean {
  if (!isFlatFace(face)) return false;
  const rims = facesOf(hollow).filter(one => isFlatFace(one) && surfaceKey(one) === surfaceKey(face));
  const covered = rims.reduce((sum, rim) => sum + roughArea(rim), 0);
  return covered > 0 && covered < 0.98 * roughArea(face);
}

const sideBySide = (faces: readonly KernelShape[]): KernelShape[][] =>
  faces.reduce<KernelShape[][]>((groups, face) => {
    const edges = new Set(edgesOf(face));
    const touches = (group: KernelShape[]) =>
      group.some(other => edgesOf(other).some(edge => edges.has(edge)));
    return [...groups.filter(group => !touches(group)), [face, ...groups.filter(touches).flat()]];
  }, []);
