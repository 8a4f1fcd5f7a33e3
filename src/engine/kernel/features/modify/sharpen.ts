// Fillets and chamfers taken back: the flat faces beside them meet in a corner again.
import { add, cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import { halfSpace, threePlanes } from '../../bodies';
import {
  axisOfFace,
  bounds,
  cut,
  cylinder,
  distanceTo,
  edgesOf,
  extrude,
  facesByEdge,
  fuse,
  isFlatFace,
  tidied,
  middleOf,
  normalAt,
  planeOfFace,
  pointOnEdge,
  pointsOnEdge,
  polygonFace,
  type RoundAxis,
} from '../../occt';
import { findFacesAt } from '../../picks';
import { planeFromNormal } from '../../planes';
import type { BodyRecord, KernelShape } from '../../types';
import { pointsIn } from '../../references';
import { fillHoles, isHoleWall, isRoundHole } from './fill-holes';
import { describeFeature, feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    removefaces: { faces: { p: Vec3 }[] };
  }
}

describeFeature('removefaces', { wholeFaces: true });
feature('removefaces', (f, bodies) => {
  const points = pointsIn(f.faces, 'p', 'point');
  if (!points.length) throw new Error('Pick the faces to remove');
  const picked = new Map<BodyRecord, Set<KernelShape>>();
  for (const p of points) {
    for (const { body, face } of findFacesAt(bodies, p))
      picked.set(body, (picked.get(body) ?? new Set()).add(face));
  }
  if (!picked.size)
    throw new Error('The picked faces are no longer there — edit this feature and pick them again');
  for (const [body, faces] of picked) {
    const walls = [...faces].filter(face => isHoleWall(face, body.shape));
    const edges = [...faces].filter(face => !walls.includes(face));
    if (edges.length) body.shape = sharpened(body.shape, edges);
    if (walls.length) fillHoles(body, walls);
  }
});

/** The wedge between a rounded or cut edge and the corner that was there. */
interface Wedge {
  shape: KernelShape;
  /** Material is missing here; else there is too much. */
  outside: boolean;
}

/** A solid without some of its fillets and chamfers. */
export function sharpened(shape: KernelShape, picked: KernelShape[]): KernelShape {
  const beside = neighbours(shape);
  // Where three rounded edges meet there is a face without flat neighbours: it goes with them.
  const corners = picked.filter(face => beside(face).every(other => picked.includes(other)));
  const wedges = picked
    .filter(face => !corners.includes(face))
    .map(face => wedgeAt(face, shape, picked, beside));
  const missing = wedges.filter(wedge => wedge.outside).map(wedge => wedge.shape);
  const surplus = wedges.filter(wedge => !wedge.outside).map(wedge => wedge.shape);
  const filled = missing.length ? fuse([shape, ...missing]) : shape;
  const sharp = surplus.length ? cut(filled, surplus) : filled;
  return tidied(sharp);
}

type Beside = (face: KernelShape) => KernelShape[];

function neighbours(shape: KernelShape): Beside {
  const around = facesByEdge(shape);
  return face =>
    [...new Set(edgesOf(face).flatMap(edge => around.get(edge) ?? []))].filter(one => one !== face);
}

const NO_ROUND = 'That face is not a fillet or chamfer between two faces';

function wedgeAt(face: KernelShape, shape: KernelShape, picked: KernelShape[], beside: Beside): Wedge {
  const q = middleOf(face);
  const [a, b] = sidesOf(face, beside(face).filter(isFlatFace));
  const [pa, pb] = [a, b].map(planeOfFace);
  const [above, over] = [pa, pb].map(plane => dot(sub(q, plane.o), plane.n));
  if (above * over <= 0) throw new Error(NO_ROUND);

  // The cross-section, in the plane through the middle of the face.
  const along = norm(cross(pa.n, pb.n));
  const corner = threePlanes(pa, pb, { o: q, n: along });
  const [toA, toB] = [a, b].map(side => touch(face, side, corner, along));
  // A hollow groove along the edge lies on the other side of the line between its rims.
  const rims = sub(toB, toA);
  const up = sub(sub(corner, toA), scale(rims, dot(sub(corner, toA), rims) / dot(rims, rims)));
  if (dot(sub(q, toA), up) < -1e-3 * len(up)) throw new Error(NO_ROUND);
  const reach = dist(...bounds(face)) + dist(corner, q);
  const turned = dot(cross(sub(toA, corner), sub(toB, corner)), along) < 0;
  const outline = turned ? [corner, toB, toA] : [corner, toA, toB];
  const section = polygonFace(outline.map(p => sub(p, scale(along, 2 * reach))));
  const whole = extrude(section, scale(along, 4 * reach));
  const ends = endsOf(face, q, along, [a, b], picked, beside);
  const beyond = ends.map(({ o, n }) =>
    halfSpace(planeFromNormal(o, dot(sub(q, o), n) > 0 ? scale(n, -1) : n), whole),
  );
  const outside = above < 0;
  const inTheWay = beside(face).filter(
    other => ![a, b, ...picked].includes(other) && !isEnd(face, other, along),
  );
  const drills = throughCorner(face, inTheWay, shape, outside).map(({ o, d, r }) => {
    const middle = add(o, scale(d, dot(sub(q, o), d)));
    return cylinder(r, 4 * reach, sub(middle, scale(d, 2 * reach)), d);
  });
  return { shape: cut(whole, [...beyond, ...drills]), outside };
}

/** Whether the face stops where it meets the other one, and does not go on beside it. */
function isEnd(face: KernelShape, other: KernelShape, along: Vec3): boolean {
  const outline = edgesOf(face).flatMap(edge => pointsOnEdge(edge, [0, 0.5, 1]));
  const isAtRim = (points: Vec3[], o: Vec3, n: Vec3) => {
    const level = points.map(p => dot(sub(p, o), n));
    const all = outline.map(p => dot(sub(p, o), n));
    return Math.min(...level) > Math.max(...all) - 1e-4 || Math.max(...level) < Math.min(...all) + 1e-4;
  };
  const shared = edgesOf(face).filter(edge => edgesOf(other).includes(edge));
  const points = shared.flatMap(edge => pointsOnEdge(edge, [0, 0.5, 1]));
  if (!isFlatFace(other)) return isAtRim(points, points[0], along);
  const { o, n } = planeOfFace(other);
  return isAtRim(points, o, n);
}

/**
 * The round holes that come out through the face: they go on through the corner. What else is cut into the face, or
 * stands on a hollow one, has no clear way on.
 */
function throughCorner(
  face: KernelShape,
  inTheWay: KernelShape[],
  shape: KernelShape,
  outside: boolean,
): RoundAxis[] {
  const isCutIn = (wall: KernelShape) => {
    const edge = edgesOf(face).find(one => edgesOf(wall).includes(one))!;
    const p = pointOnEdge(edge, 0.5);
    const [n, out] = [normalAt(wall, p), normalAt(face, p)];
    const step = scale(norm(sub(n, scale(out, dot(n, out)))), 0.01);
    return distanceTo(face, add(p, step)) > 0.005;
  };
  const holes = inTheWay.filter(isCutIn);
  if (!outside && holes.length < inTheWay.length)
    throw new Error(
      'Something stands on that face, and would be cut into — remove the face before it is made',
    );
  if (!outside) return [];
  if (holes.some(wall => !isRoundHole(wall, shape)))
    throw new Error(
      'Something that is not a round hole is cut into that face — fill it first, or cut it later',
    );
  return holes.map(wall => axisOfFace(wall)!);
}

/** The two flat neighbours between which the face looks out. */
function sidesOf(face: KernelShape, flat: KernelShape[]): [KernelShape, KernelShape] {
  const out = normalAt(face);
  let best: [KernelShape, KernelShape] | undefined;
  let hasCorner = false;
  let most = 1e-6; // a face that only ends at both, as the top of a box, lies between none
  flat.forEach((a, i) => {
    for (const b of flat.slice(i + 1)) {
      const [na, nb] = [planeOfFace(a).n, planeOfFace(b).n];
      const fit = dot(out, norm(add(na, nb)));
      if (Math.abs(dot(na, nb)) > 0.999 || fit <= most + 1e-9) continue;
      hasCorner = true;
      const along = norm(cross(na, nb));
      if ([a, b].every(side => runsAlong(face, side, along))) [best, most] = [[a, b], fit];
    }
  });
  if (!best)
    throw new Error(
      hasCorner
        ? NO_ROUND
        : 'Remove Faces works on fillets and chamfers between flat faces, and on round holes',
    );
  return best;
}

/** Whether a face meets its neighbour in an edge of that direction, more or less. */
const runsAlong = (face: KernelShape, side: KernelShape, along: Vec3): boolean =>
  edgesOf(face)
    .filter(edge => edgesOf(side).includes(edge))
    .map(edge => pointsOnEdge(edge, [0, 1]))
    .some(([a, b]) => Math.abs(dot(norm(sub(b, a)), along)) > 0.7);

interface Plane {
  o: Vec3;
  n: Vec3;
}

/** Where the face ends on a side, seen along the corner; for one that widens, at its widest. */
function touch(face: KernelShape, side: KernelShape, corner: Vec3, along: Vec3): Vec3 {
  const shared = edgesOf(face).filter(edge => edgesOf(side).includes(edge));
  const points = shared
    .flatMap(edge => pointsOnEdge(edge, [0, 0.5, 1]))
    .map(p => sub(p, scale(along, dot(sub(p, corner), along))));
  return points.reduce((far, p) => (dist(p, corner) > dist(far, corner) ? p : far));
}

/** The planes at both ends of the edge: of the faces it runs into, or else where it stops. */
function endsOf(
  face: KernelShape,
  q: Vec3,
  along: Vec3,
  sides: KernelShape[],
  picked: KernelShape[],
  beside: Beside,
): Plane[] {
  const others = beside(face).filter(
    other => !sides.includes(other) && (picked.includes(other) || isEnd(face, other, along)),
  );
  const behind = others.flatMap(other => {
    if (isFlatFace(other)) return [other];
    if (!picked.includes(other)) return [];
    // A corner that goes too: what lies behind the other edges that meet there.
    const edges = beside(other).filter(next => next !== face && picked.includes(next));
    return edges.flatMap(next => beside(next).filter(isFlatFace));
  });
  const planes = [...new Set(behind)].filter(other => !sides.includes(other)).map(planeOfFace);
  const height = (p: Vec3) => dot(sub(p, q), along);
  const heights = edgesOf(face).flatMap(edge => pointsOnEdge(edge, [0, 0.5, 1]).map(height));
  return [Math.min(...heights), Math.max(...heights)].flatMap(end => {
    const o = add(q, scale(along, end));
    const met = planes.filter(
      ({ o: p, n }) =>
        Math.abs(dot(n, along)) > 1e-6 && Math.sign(dot(sub(p, q), n) / dot(n, along)) === Math.sign(end),
    );
    return met.length ? met : [{ o, n: along }];
  });
}
