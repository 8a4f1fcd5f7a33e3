// A wall around a solid, as what lies between it and a larger one, with the space in front of its openings taken away.
import { add, dot, near3, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { cut, fuse, splitSolids } from '../../boolean';
import { extrude, offsetSheet, polygonFace, refitted, wayOfFace } from '../../build';
import { roughBounds, volume } from '../../measure';
import {
  edgesOf,
  facesByEdge,
  isFlatFace,
  isSeamless,
  isValid,
  normalAt,
  partsOf,
  placeOfVertex,
  planeOfFace,
  pointOnEdge,
  rise,
  segmentOf,
  surfaceKey,
  turnAt,
} from '../../shape';
import { attempt, KernelFailure } from '../../runtime';
import { surfaceBehind } from '../carved/behind';
import { goesOnThrough, runsOnSmoothly } from '../proof/flat-borders';

export function wallAround(solid: KernelShape, open: readonly KernelShape[], wall: number): KernelShape {
  if (!open.every(isFlatFace)) throw new KernelFailure('an opening is not flat');
  return cut(grown(solid, wall), [solid, ...open.flatMap(face => inFrontOf(solid, face, wall))]);
}

function offset(solid: KernelShape, by: number): KernelShape {
  for (const crossing of [true, false]) {
    const made = attempt(() => refitted(offsetSheet(solid, by, false, '>in', crossing)));
    if (made && isValid(made) && volume(made) > volume(solid)) return made;
  }
  throw new KernelFailure('the skin has no offset');
}

/** What stands on flat faces grows by itself where the kernel does not find how it runs into the rest. */
const grown = (solid: KernelShape, by: number): KernelShape =>
  attempt(() => offset(solid, by)) ?? fuse(withoutInnerCorners(solid).map(part => offset(part, by)));

function withoutInnerCorners(solid: KernelShape): KernelShape[] {
  const planes = new Map<string, KernelShape>();
  for (const [edge, faces] of facesByEdge(solid))
    for (const face of faces)
      if (isFlatFace(face) && faces.some(other => other !== face && isInnerCorner(edge, face, other)))
        planes.set(surfaceKey(face), planeThrough(face, solid));
  if (!planes.size) throw new KernelFailure('the skin has no offset');
  return splitSolids(solid, ...planes.values());
}

function planeThrough(face: KernelShape, solid: KernelShape, beyond = 0): KernelShape {
  const [min, max] = roughBounds(solid);
  const room: Vec3 = [beyond, beyond, beyond];
  return surfaceBehind(face, 0, [sub(min, room), add(max, room)])!;
}

/** Along the plane of a face, away from the solid beside it. */
function asideAt(edge: KernelShape, face: KernelShape, other: KernelShape): Vec3 {
  const { n } = planeOfFace(face);
  const across = normalAt(other, pointOnEdge(edge, 0.5));
  return norm(sub(across, scale(n, dot(n, across))));
}

const isInnerCorner = (edge: KernelShape, ...sides: KernelShape[]): boolean =>
  !isSeamless(turnAt(edge, 0.5, sides)) && rise(edge, sides) > 0;

/** A little more than the wall reaches. */
const BEYOND = 1.1;

/** A wall ends in the plane of a flat opening, and beside it where the skin runs on smoothly. */
function inFrontOf(solid: KernelShape, face: KernelShape, wall: number): KernelShape[] {
  const { n } = planeOfFace(face);
  const up = scale(n, BEYOND * wall);
  if (!runsOnSmoothly(solid, face) && !goesOnThrough(solid, face))
    return [extrude(planeThrough(face, solid, 2 * wall), up)];
  const neighbours = facesByEdge(solid);
  const sharp = edgesOf(face).filter(edge =>
    neighbours.get(edge)!.some(other => other !== face && !isSeamless(turnAt(edge, 0.5, [other, face]))),
  );
  const strips = sharp.flatMap(edge => {
    const other = neighbours.get(edge)!.find(one => one !== face)!;
    if (isInnerCorner(edge, face, other)) return [];
    const line = segmentOf(edge);
    if (!line) throw new KernelFailure('the opening has a round corner');
    const aside = scale(asideAt(edge, face, other), 3 * wall);
    const way = scale(norm(sub(line[1], line[0])), 3 * wall);
    const corners = partsOf(edge, 'vertex');
    const [a, b] = line.map((p, i) => {
      const corner = corners.find(one => near3(placeOfVertex(one), p, 1e-5))!;
      const goesOn = sharp.some(one => one !== edge && partsOf(one, 'vertex').includes(corner));
      return goesOn ? add(p, scale(way, i ? 1 : -1)) : p;
    });
    return extrude(polygonFace([a, b, add(b, aside), add(a, aside)]), up);
  });
  return [wayOfFace(face, up), ...strips];
}
