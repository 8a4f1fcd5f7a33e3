// The end of a coil or a bent bar moved in: its walls turn aside, so that what lies behind its face is no straight piece.
import { hullOf } from '../../../../base/polygon';
import { add, cross, dist, dot, len, scale, sub, type Vec3 } from '../../../../base/vec';
import {
  circle,
  common,
  compound,
  cutApart,
  distanceTo,
  edgesOf,
  extrude,
  faceCentre,
  faceIn,
  facesByEdge,
  facesOf,
  isFlatFace,
  lengthOf,
  normalAt,
  planeOfFace,
  pointsOnEdge,
  polygonFace,
  solidsOf,
  surfacePoint,
  surfaceType,
  volOf,
  wireOf,
  wiresOfFace,
} from '../../occt';
import { giveOrigins, originsOf } from '../../occt/names';
import { planeFromNormal, toLocal, toWorld } from '../../planes';
import type { KernelShape } from '../../types';

/** Whether the walls behind a face turn aside but keep its size, as those of a coil or a twisted bar do. */
export function bendsAway(shape: KernelShape, face: KernelShape, distance: number): boolean {
  if (!isFlatFace(face)) return false;
  const { n } = planeOfFace(face);
  let turnsAside = false;
  const slopes = edgesOf(face).flatMap(edge => {
    const wall = facesByEdge(shape)
      .get(edge)
      ?.find(other => other !== face);
    if (!wall) return [];
    const isStraight = isFlatFace(wall) || surfaceType(wall) === 'CYLINDRE';
    return pointsOnEdge(edge, ALONG).map(p => {
      const under = add(p, scale(n, distance));
      turnsAside ||= !isStraight && dist(surfacePoint(wall, under), under) > 1e-3;
      return { slope: dot(normalAt(wall, p), n), weight: lengthOf(edge) };
    });
  });
  const sum = (size: (slope: number) => number) =>
    slopes.reduce((total, { slope, weight }) => total + weight * size(slope), 0);
  // A cone narrows all around; the walls of a twisted bar lean to either side.
  return turnsAside && Math.abs(sum(v => v)) <= 0.3 * sum(Math.abs) + 1e-3 * sum(() => 1);
}
const ALONG = [0.1, 0.35, 0.65, 0.9];

const TOO_TIGHT = 'The part bends too tightly for its end to move in so far — try a smaller distance';

/** What is left of a part whose end moves in as far as a plane, at a negative distance from its face. */
export function withoutEnd(shape: KernelShape, face: KernelShape, distance: number): KernelShape {
  const { n } = planeOfFace(face);
  const centre = faceCentre(face);
  const aside = (p: Vec3) => len(cross(sub(p, centre), n));
  const reach = 2 * Math.max(...outlineOf(face).map(aside)) + Math.abs(distance);
  const layer = extrude(faceIn(wireOf([circle(centre, n, reach)])), scale(n, distance));
  const holdsEnd = (piece: KernelShape) => distanceTo(piece, centre) < 1e-6;
  const end = solidsOf(common(shape, [layer])).find(holdsEnd);
  const isFloor = (one: KernelShape) =>
    isFlatFace(one) && Math.abs(dot(sub(planeOfFace(one).o, centre), n) - distance) < 1e-6;
  const floors = end ? facesOf(end).filter(isFloor) : [];
  if (floors.length !== 1) throw new Error(TOO_TIGHT);
  // Cut off with a blade of just this section: the layer touches the wall all around, which leaves splinters.
  for (const width of [1.1, 1.02, 1.3]) {
    const { pieces } = cutApart(shape, bladeThrough(floors[0], width));
    const gone = pieces.find(holdsEnd);
    const rest = pieces.filter(piece => piece !== gone);
    if (gone && rest.length && Math.abs(volOf(gone) - volOf(end!)) < 1e-3 * volOf(end!))
      return rest.length > 1 ? compound(rest) : rest[0];
  }
  // Where the part has turned right round, there is no end to it.
  throw new Error(TOO_TIGHT);
}

const outlineOf = (face: KernelShape): Vec3[] =>
  edgesOf(wiresOfFace(face).outer).flatMap(edge => pointsOnEdge(edge, STEPS));
const STEPS = Array.from({ length: 48 }, (_, i) => i / 48);

/** A flat face wider than a section, and called like it. */
function bladeThrough(section: KernelShape, width: number): KernelShape {
  const plane = planeFromNormal(faceCentre(section), planeOfFace(section).n);
  const hull = hullOf(outlineOf(section).map(p => toLocal(plane, p)));
  const blade = polygonFace(hull.map(([x, y]) => toWorld(plane, [width * x, width * y])));
  giveOrigins(blade, originsOf(section));
  return blade;
}
