// Flat faces in place of free-form ones that are flat. The kernel describes the sides of a loft between polygons as
// free forms, and then finds no wall behind them, nor a plane to draw on.
import { cross, dist, dot, len, near3, norm, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { faceIn, polygonFace, polyhedron, rightWayOut, sew, solidInside } from '../../build';
import {
  bordersOf,
  edgesOf,
  faceCentre,
  facesOf,
  isFlatFace,
  isFreeFace,
  isValid,
  parameterRange,
  pointsOnEdge,
  surfacePoints,
  surfaceType,
  tangentPlane,
  wiresOfFace,
} from '../../shape';
import { roughVolume, volume } from '../../measure';
import { giveOrigins, isNamed, originsOf } from '../../names';
import { attempt } from '../../runtime';
import { isSeenWhole } from '../../check';

const FLAT = 1e-6; // millimetres

/** The same solid, or the one that was given where nothing is flat or the faces do not close it again. */
export function withPlainFaces(solid: KernelShape): KernelShape {
  const plain = withPolygons(solid);
  return flattened(plain) ?? plain;
}

/** Their edges become straight lines, too. */
function withPolygons(solid: KernelShape): KernelShape {
  const faces = facesOf(solid);
  const plain = faces.map(face => (surfaceType(face) === 'BSPLINE_SURFACE' && flatCorners(face)) || null);
  if (!plain.some(corners => corners)) return solid;
  // What is a little off in the rough sizes is so in both, as the bent faces are the same.
  const weighsSame = (made: KernelShape, weigh = roughVolume) =>
    Math.abs(weigh(made) - weigh(solid)) < 1e-5 * weigh(solid);
  const simple = attempt(() => betweenFlat(faces, plain));
  if (simple && weighsSame(simple) && isSeenWhole(simple)) return simple;
  const made = attempt(() =>
    rightWayOut(
      solidInside(
        sew(
          faces.map((face, i) => (plain[i] ? polygonFace(plain[i]) : face)),
          1e-5,
        ),
      ),
    ),
  );
  return made && (weighsSame(made) || weighsSame(made, volume)) && isValid(made) ? made : solid;
}

/** The solid inside, where nothing is bent and no flat face has a hole. */
function betweenFlat(
  faces: readonly KernelShape[],
  known: readonly (Vec3[] | null)[],
): KernelShape | undefined {
  if (!faces.every((face, i) => known[i] || isFlatFace(face))) return undefined;
  const outlines = faces.flatMap((face, i) => {
    const corners = known[i] ?? flatCorners(face);
    return corners ? { corners, way: bordersOf(face)[0].way } : [];
  });
  return outlines.length === faces.length ? polyhedron(outlines) : undefined;
}

/** The same with all that is flat, also between bent edges. Its faces keep their order and names. None where nothing is flat. */
export function flattened(solid: KernelShape): KernelShape | undefined {
  const faces = facesOf(solid);
  const flat = new Set(faces.filter(face => isFreeFace(face) && isFlat(face)));
  if (!flat.size) return undefined;
  const plain = (face: KernelShape) => {
    const { outer, holes } = wiresOfFace(face);
    return faceIn(outer, holes);
  };
  return attempt(() => {
    const made = rightWayOut(
      solidInside(
        sew(
          faces.map(face => (flat.has(face) ? plain(face) : face)),
          1e-5,
        ),
      ),
    );
    const now = facesOf(made);
    const isSame = now.length === faces.length && now.every((face, i) => near3(faceCentre(face), faceCentre(faces[i]), 1e-3)); // biome-ignore format: one test
    if (!isSame || !isValid(made)) return undefined;
    for (const [i, face] of now.entries()) if (isNamed(faces[i])) giveOrigins(face, originsOf(faces[i]));
    return made;
  });
}

/** Also within its borders: a flat outline may have a dome in it. */
function isFlat(face: KernelShape): boolean {
  const { u, v } = parameterRange(face);
  const at = ([from, to]: [number, number], t: number) => from + (to - from) * t;
  const { o, n } = tangentPlane(face, at(u, 0.5), at(v, 0.5));
  return surfacePoints(face, point =>
    SHARES.every(s => SHARES.every(t => Math.abs(dot(sub(point(at(u, s), at(v, t)), o), n)) < FLAT)),
  );
}
const SHARES = Array.from({ length: 9 }, (_, i) => i / 8);

/** The corners of a face with straight edges that all lie in one plane, along the first of them. */
function flatCorners(face: KernelShape): Vec3[] | null {
  const sides = edgesOf(face).map(edge => pointsOnEdge(edge, [0, 0.3, 0.7, 1]));
  if (sides.length < 3 || !sides.every(isStraight)) return null;
  const corners = inARow(sides.map(side => [side[0], side[3]]));
  if (!corners) return null;
  const [a, b] = corners;
  const n = norm(cross(sub(b, a), sub(corners.at(-1)!, a)));
  return corners.every(p => Math.abs(dot(sub(p, a), n)) < FLAT) ? corners : null;
}

const isStraight = ([a, p, q, b]: Vec3[]): boolean =>
  [p, q].every(at => len(cross(sub(at, a), sub(b, a))) < FLAT * dist(a, b));

function inARow([first, ...rest]: [Vec3, Vec3][]): Vec3[] | null {
  const corners = [...first];
  while (rest.length) {
    const end = corners.at(-1)!;
    const i = rest.findIndex(side => side.some(p => dist(p, end) < FLAT));
    if (i < 0) return null;
    const [[a, b]] = rest.splice(i, 1);
    corners.push(dist(a, end) < FLAT ? b : a);
  }
  return dist(corners.pop()!, corners[0]) < FLAT ? corners : null;
}
