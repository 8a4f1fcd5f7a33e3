// Whether a wall is where it has to be. The kernel's own measures agree with a wrong wall, so points beside every
// face are looked up in the triangles of the solid and of the wall.
import { add, cross, dist, dot, len, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo, holdsPoint, nearestTo, roughBounds } from '../../measure';
import {
  axisOfFace,
  compound,
  edgesOf,
  edgeTolerance,
  facesByEdge,
  facesOf,
  isFlatFace,
  isFlatOrCylinder,
  isPole,
  normalAt,
  partsOf,
  placeOfVertex,
  planeOfFace,
  pointOnEdge,
  pointsOnEdge,
  surfacePoint,
  surfaceType,
  take,
  turnAt,
  visit,
} from '../../shape';
import { pointsWithin, Skin, STRAYS, trianglesOf, trianglesOfEach } from '../../meshing';
import { oc, R } from '../../runtime';

/** How far a wall reaches into a solid, and out of it. */
export interface Reach {
  inwards: number;
  outwards: number;
}

/** A wall on one side of a solid. */
export interface Wanted {
  solid: KernelShape;
  /** The faces behind which there is none. */
  open: readonly KernelShape[];
  reach: Reach;
  /** How thick it is: negative where it grows outwards. */
  wall: number;
}

export interface WallProof {
  /** False where every point of the solid is nearer to its skin than the wall is thick. */
  hasRoom: () => boolean;
  holds: (wall: KernelShape) => boolean;
}

interface Place {
  p: Vec3;
  filled: boolean;
}

/** Some hundred points, and a few more on each face. */
const POINTS = 300;

interface Known extends Reach {
  open: readonly KernelShape[];
  proof: WallProof;
}
/** Of the last solid: several walls are tried on it, one after the other. */
let last = new WeakMap<KernelShape, Known>();

export function wallProof(solid: KernelShape, open: readonly KernelShape[], reach: Reach): WallProof {
  const known = last.get(solid);
  const isSame =
    known?.inwards === reach.inwards &&
    known.outwards === reach.outwards &&
    known.open.length === open.length &&
    open.every(face => known.open.includes(face));
  if (isSame) return known.proof;
  const proof = makeProof(solid, open, reach);
  last = new WeakMap([[solid, { ...reach, open: [...open], proof }]]);
  return proof;
}

function makeProof(
  solid: KernelShape,
  open: readonly KernelShape[],
  { inwards, outwards }: Reach,
): WallProof {
  const wall = inwards + outwards;
  const fine = Math.max(0.05 * wall, 0.0003 * dist(...roughBounds(solid)));
  const skinOf = (shape: KernelShape) => new Skin(trianglesOf(shape, fine, 0.3));
  const faces = facesOf(solid).filter(face => !open.includes(face));
  const sheet = compound(faces);
  const [whole, kept, mouth] = trianglesOfEach(solid, [facesOf(solid), faces, open], fine, 0.3).map(mesh => new Skin(mesh)); // biome-ignore format: one line

  const placeAt = (p: Vec3): Place | null => {
    const isInside = whole.has(p);
    const reach = isInside ? inwards : outwards;
    if (kept.isNear(p, 2 * fine)) return null;
    // Where a wall ends, its rim may lie one way or another.
    if (kept.isNear(p, 0.9 * reach)) return mouth.isNear(p, 1.5 * reach) ? null : { p, filled: true };
    return kept.isNear(p, 1.15 * reach) ? null : { p, filled: false };
  };
  /** Whether a point is as deep as its place was taken for. */
  const isClear = (p: Vec3, filled: boolean): boolean => {
    const gap = distanceTo(sheet, p);
    const reach = whole.has(p) ? inwards : outwards;
    return filled ? gap < 0.95 * reach : gap > 1.1 * reach;
  };
  const feet = [
    ...kept.points(POINTS),
    ...faces.flatMap(face =>
      pointsWithin(face, isFlatFace(face) ? 1 : 3).map(p => ({ p, n: normalAt(face, p) })),
    ),
  ];
  /** Under an opening there is nothing but the ends of the walls beside it. */
  const placesInMouth = () => {
    const rims = compound(leaningRims(solid, faces, open));
    const isAtRim = (p: Vec3) => edgesOf(rims).length > 0 && distanceTo(rims, p) < 5 * wall;
    const depths = [0.5 * inwards, -0.5 * outwards].filter(depth => depth);
    return open.filter(isFlatFace).flatMap(face => {
      const below = scale(planeOfFace(face).n, -1);
      const points = pointsWithin(face, 3).flatMap(p => depths.map(depth => add(p, scale(below, depth))));
      return points.flatMap(p => {
        const place = placeAt(p);
        return place && !place.filled && !isAtRim(p) ? place : [];
      });
    });
  };
  const placesAt = (depths: readonly number[]) =>
    feet.flatMap(({ p, n }) => depths.flatMap(depth => placeAt(add(p, scale(n, -depth))) ?? []));
  const [within, beyond] = [inwards || outwards, outwards || inwards];
  let places: Place[] | undefined;
  let corners: Spike[] | undefined;
  const isUnder = (face: KernelShape, p: Vec3, depth: number) =>
    surfaceType(face) === 'BSPLINE_SURFACE' || heightOver(face, p) < depth;
  /** Beyond the end of an edge, the other faces there bound the corner too. */
  const facesPast = (edge: KernelShape, p: Vec3) => {
    const foot = nearestTo(edge, p).a;
    const end = partsOf(edge, 'vertex').find(corner => dist(placeOfVertex(corner), foot) < 1e-6);
    return end ? faces.filter(face => partsOf(face, 'vertex').includes(end)) : [];
  };
  const isInCorner = (p: Vec3) => {
    corners ??= spikesOf(solid, faces, inwards > 0, p => whole.has(p), 4 * fine);
    const depth = 1.1 * (whole.has(p) ? inwards : outwards);
    return corners.some(
      ([edge, sides]) =>
        sides.every(face => isUnder(face, p, depth)) &&
        distanceTo(edge, p) < 5 * wall &&
        facesPast(edge, p).every(face => isUnder(face, p, depth)),
    );
  };

  const old = new Set(facesOf(solid));
  /** A side of the wall far from all that it should lie beside: it stops up a neck, or cuts a cavity short. */
  const isAstray = (face: KernelShape) =>
    !old.has(face) && pointsWithin(face).some(p => !kept.isNear(p, 3 * wall + fine));

  /** Just within the wall behind the middle of each face: behind a shallow flat the kernel leaves that of the round beside it. */
  const depthsWithin = () =>
    faces.flatMap(face =>
      pointsWithin(face).flatMap(p => {
        const deep = add(p, scale(normalAt(face, p), -0.96 * inwards));
        return whole.has(deep) && !mouth.isNear(deep, 1.5 * inwards) ? [deep] : [];
      }),
    );
  let deepest: Vec3[] | undefined;

  return {
    hasRoom: () =>
      !inwards || placesAt([1.2 * inwards, 3 * inwards]).some(({ p, filled }) => !filled && whole.has(p)),
    holds: result => {
      const faces = facesOf(result);
      if (!endAtCorners(edgesOf(result)) || !reachEdges(faces) || faces.some(isAstray)) return false;
      const made = skinOf(result);
      places ??= [
        ...placesAt([0.5 * within, 1.25 * within, -0.5 * beyond, -1.25 * beyond]),
        ...placesInMouth(),
      ];
      // A cavity that is inside out looks as empty as it should be.
      const isOff = ({ p, filled }: Place) =>
        made.has(p) !== filled || (made.isAskew(p) && !whole.isAskew(p));
      const doubtful = places.filter(
        place => isOff(place) && !made.isNear(place.p, 2 * fine) && (place.filled || !isInCorner(place.p)),
      );
      if (doubtful.filter(({ p }) => made.isAskew(p)).length > STRAYS) return false;
      deepest ??= inwards ? depthsWithin() : [];
      if (!deepest.every(p => made.has(p) || holdsPoint(result, p))) return false;
      // The triangles may miss a small piece of a face, or cut it short. The kernel itself knows better where a point lies.
      return (
        doubtful.length <= 0.05 * places.length &&
        doubtful.every(({ p, filled }) => holdsPoint(result, p) === filled || !isClear(p, filled))
      );
    },
  };
}

interface Corner {
  /** A hash: it counts within this session only. */
  id: number;
  p: Vec3;
}
const corners = new WeakMap<KernelShape, Corner[]>();

/** The two sides of a wall are asked for many of the same edges. `places` holds what is known of other edges' corners. */
export function cornersOf(edge: KernelShape, places = new Map<number, Vec3>()): readonly Corner[] {
  let found = corners.get(edge);
  if (found) return found;
  corners.set(edge, (found = []));
  const { BRep_Tool, ReplicadShapeHasher, TopoDS } = oc();
  visit(edge, 'vertex', raw => {
    const id = ReplicadShapeHasher.HashCode(raw, R.HASH_CODE_MAX);
    let p = places.get(id);
    if (!p) {
      const vertex = TopoDS.Vertex(raw);
      places.set(id, (p = take(BRep_Tool.Pnt(vertex))));
      vertex.delete();
    }
    found.push({ id, p });
  });
  return found;
}

/** The kernel now and then leaves an edge as long as the one that it was made from. */
export function endAtCorners(edges: readonly KernelShape[]): boolean {
  const places = new Map<number, Vec3>();
  return edges.every(edge => {
    if (isPole(edge)) return true;
    const corners = cornersOf(edge, places);
    return pointsOnEdge(edge, [0, 1]).every(end => corners.some(({ p }) => dist(p, end) < LOOSE));
  });
}
/** Where free forms meet, an edge may end beside its corner, though within the tolerance of that. */
const LOOSE = 0.1;

/** Where a side of a wall ends before it comes to the plane of an opening, the kernel closes the rest by tolerance. */
export const reachEdges = (faces: readonly KernelShape[]): boolean =>
  faces.every(face =>
    edgesOf(face).every(
      edge =>
        edgeTolerance(edge) < LOOSE ||
        pointsOnEdge(edge, [0.1, 0.3, 0.6, 0.9]).every(p => heightOver(face, p) < LOOSE),
    ),
  );

/**
 * Where two rounded edges end at one that is not, the kernel fills the gap between them with a free form that has but
 * two sides. Nothing is missed without it.
 */
export const isPatch = (face: KernelShape): boolean =>
  surfaceType(face) === 'BSPLINE_SURFACE' && edgesOf(face).length === 2;

/** An edge, and the faces that meet there. */
type Spike = [KernelShape, readonly KernelShape[]];

/** Edges at which the sides of a wall, gone on with until they meet, make a corner far from the skin. */
export function spikesOf(
  solid: KernelShape,
  kept: readonly KernelShape[],
  inwards: boolean,
  isInside: (p: Vec3) => boolean,
  step: number,
): Spike[] {
  const neighbours = facesByEdge(solid);
  /** Behind a patch nothing lies: what it fills the gap between does meet there. */
  const across = (face: KernelShape, edge: KernelShape): KernelShape => {
    const other = isPatch(face) && edgesOf(face).find(one => one !== edge);
    return (other && neighbours.get(other)!.find(one => one !== face)) || face;
  };
  const border = [...neighbours]
    .filter(([, faces]) => faces.length === 2)
    .map(([edge, faces]): Spike => [edge, faces.map(face => across(face, edge))]);
  return border.filter(([edge, faces]) => {
    if (!faces.every(face => kept.includes(face))) return false;
    const p = pointOnEdge(edge, 0.5);
    const [a, b] = faces.map(face => normalAt(face, p));
    return dot(a, b) < 0.97 && isInside(add(p, scale(sub(a, b), step))) === inwards;
  });
}

/** Where the surface goes on beyond the edges of the face, and the way from a point to it is told by arithmetic. */

/** How far a point lies from the surface of a face, also beyond its edges. */
export function heightOver(face: KernelShape, p: Vec3): number {
  if (!isFlatOrCylinder(face)) return dist(surfacePoint(face, p), p);
  if (!isFlatFace(face)) {
    const { o, d, r } = axisOfFace(face)!;
    return Math.abs(len(cross(sub(p, o), d)) - r);
  }
  const { o, n } = planeOfFace(face);
  return Math.abs(dot(sub(p, o), n));
}

/** Edges at which the wall behind a leaning face reaches far under an opening before it comes to its plane. */
const leaningRims = (
  solid: KernelShape,
  kept: readonly KernelShape[],
  open: readonly KernelShape[],
): KernelShape[] =>
  [...facesByEdge(solid)].flatMap(([edge, faces]) => {
    const [side, mouth] = [kept, open].map(group => faces.find(face => group.includes(face)));
    if (!side || !mouth) return [];
    const slope = turnAt(edge, 0.5, [side, mouth]);
    return slope > 0.3 && slope < 0.9999 ? edge : [];
  });
