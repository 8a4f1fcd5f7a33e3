// Faces moved by a distance: flat ones along their normal, round ones to another radius.
import { inSteps, toDegrees, toRadians } from '../../../../../base/numbers';
import {
  add,
  cross,
  dist,
  dot,
  len,
  m4Rot,
  near3,
  norm,
  scale,
  sub,
  type Vec3,
} from '../../../../../base/vec';
import { applyOp } from '../../../bodies';
import { warn } from '../../../evaluation';
import {
  arcThrough,
  area,
  axisOfFace,
  circle,
  circleOf,
  common,
  cut,
  extrude,
  faceIn,
  facesOf,
  fuse,
  isFlatFace,
  line,
  moved,
  normalAt,
  parameterRange,
  planeOfFace,
  pointAt,
  polygonFace,
  revolve,
  solidsOf,
  surfacePoint,
  surfaceType,
  thickenShell,
  translated,
  wireOf,
} from '../../../occt';
import { pointsWithin } from '../../../occt/meshing/within';
import type { FoundFace } from '../../../picks';
import type { KernelShape } from '../../../types';
import { floorBeside, lacksOtherHalf, reachAlong, reachAround } from './beside-round';
import { layerBetweenWalls } from './between-walls';
import { hasFlatWalls, isPocket, overPieces, runsAlong } from './beside-flats';
import { pushFace } from '../press-pull';
import { eachOnce, piecesOf } from '../../picked';
import { describeFeature, feature } from '../../registry';

declare module '../../../types' {
  interface FeatureFields {
    offsetface: { faces: (Vec3 | { p: Vec3; n?: Vec3 })[]; distance: number };
  }
}

const HALF =
  'Only a part of this round wall moves, which leaves a step beside the rest — pick its other parts, too, if all of it should move';
const NO_RADIUS = 'The radius would become zero';

describeFeature('offsetface', { wholeFaces: true });
feature('offsetface', (f, bodies) => {
  if (!f.faces?.length) throw new Error('Pick a face');
  const distance = Number(f.distance) || 0;
  if (Math.abs(distance) < 1e-6) throw new Error('Distance is zero');
  const points = eachOnce(bodies, f.faces);
  const picked = points.flatMap(p => piecesOf(bodies, p));
  const faces = new Set(picked.map(({ face }) => face));
  if (picked.some(({ body, face }) => axisOfFace(face) && lacksOtherHalf(body.shape, face, faces)))
    warn(HALF);
  for (const p of points)
    for (const found of piecesOf(bodies, p)) {
      const { body, face } = found;
      if (!axisOfFace(face)) {
        pushFace(bodies, found, distance, f.id);
        continue;
      }
      const layer = layerOn(found, distance);
      if (distance > 0) body.shape = fuse([body.shape, layer]);
      else applyOp(bodies, layer, 'cut', f.id, { targets: [body.key] });
    }
});

/**
 * What lies between a round face and its offset: as long as the face, and as far round. A hole goes on through what is
 * put on, and a post stays where the face sinks.
 */
function layerOn(found: FoundFace, distance: number): KernelShape {
  const layer = wholeLayer(found, distance, true);
  const { body, face } = found;
  if (surfaceType(face) === 'REVOLUTION_SURFACE' || !isCutOut(face)) return layer;
  // On its other side a thin layer meets just what has to go on.
  const beside = wholeLayer(found, distance > 0 ? -THIN : THIN);
  const others = distance > 0 ? cut(beside, [body.shape]) : common(beside, [body.shape]);
  const isFlat = (piece: KernelShape) =>
    surfaceType(face) === 'CYLINDRE' && hasFlatWalls(piece, face) && !isPocket(piece);
  const pieces = solidsOf(others);
  const flat = pieces.filter(isFlat);
  const through = [
    ...pieces.flatMap(piece => (flat.includes(piece) ? [] : drawnOn(piece, face, distance, beside))),
    ...(flat.length ? overPieces(layer, face, flat, beside) : []),
  ];
  return through.length ? cut(layer, through) : layer;
}
const THIN = 0.02;

const STRAIGHT =
  'Some cuts or posts on this face go straight on, not quite as they were drawn — drag the timeline marker in front of them, and do this there';

/** A piece of a thin layer, drawn straight on to the other side of the face, the way its walls run. */
function drawnOn(piece: KernelShape, face: KernelShape, distance: number, thin: KernelShape): KernelShape[] {
  const isOn = (one: KernelShape) => pointsWithin(one).every(p => dist(surfacePoint(face, p), p) < 1e-4);
  const foot = facesOf(piece).find(isOn);
  if (!foot) return [];
  const axis = axisOfFace(face)!;
  const walls = facesOf(piece).filter(one => one !== foot && !turnsAbout(one, axis.d));
  const out = normalAt(face, pointsWithin(foot)[0]);
  const way = directionOf(walls) ?? out;
  if (!runsAlong(piece, face, thin, way)) warn(STRAIGHT);
  const along = scale(way, 4 * Math.abs(distance) * Math.sign(dot(way, out) * distance));
  return [extrude(translated(foot, scale(along, -0.1)), scale(along, 1.1))];
}

const turnsAbout = (face: KernelShape, d: Vec3): boolean => {
  const own = axisOfFace(face);
  return !!own && len(cross(own.d, d)) < 1e-6;
};

/** The direction in which all walls run, as those of a round or square hole do. */
function directionOf(walls: KernelShape[]): Vec3 | undefined {
  const round = walls.find(wall => surfaceType(wall) === 'CYLINDRE');
  if (round) return axisOfFace(round)!.d;
  const [first, ...others] = walls.filter(isFlatFace).map(wall => planeOfFace(wall).n);
  const across = others.map(n => cross(first, n)).find(way => len(way) > 1e-3);
  return across && norm(across);
}

/** As large as the face, or going on `beyond` it where the walls beside it lean. */
function wholeLayer(found: FoundFace, distance: number, beyond = false): KernelShape {
  const { body, face } = found;
  const type = surfaceType(face);
  if (type === 'REVOLUTION_SURFACE') return thickenShell(face, distance);
  const { o, d } = axisOfFace(face)!;
  const { u, v } = parameterRange(face);
  const turn = toDegrees(u[1] - u[0]);
  const isWhole = turn > 360 - 1e-6;
  const isBall = type === 'SPHERE' || type === 'TORUS';
  const goesOn = beyond && type === 'CYLINDRE';
  const corners = isBall ? [] : straightSection(found, distance, goesOn);
  const section = isBall ? roundSection(found, distance) : polygonFace(corners);
  if (isWhole) return revolve(section, o, d, 360);
  const ends = u.map(at => pointAt(face, at, v[0])) as [Vec3, Vec3];
  const closed = distance < 0 && goesOn && floorBeside(body.shape, face, section, turn);
  if (closed) return closed;
  const [before, after] = goesOn ? reachAround(body.shape, face, distance, ends) : [0, 0];
  if (goesOn) {
    const radii = [corners[0], corners[3]].map(p => len(cross(sub(p, o), d))) as [number, number];
    const foot = add(o, scale(d, dot(sub(corners[0], o), d)));
    const plane = { o: foot, x: norm(sub(corners[0], foot)), n: d };
    const along = sub(corners[1], corners[0]);
    const reaches = [before, after].map(toRadians);
    const sector = { plane, along, radii, turn: u[1] - u[0], reaches };
    const layer = layerBetweenWalls(body.shape, face, distance, sector);
    if (layer) return layer;
  }
  const from = before ? moved(section, m4Rot(-before, o, d)) : section;
  const around = turn + before + after;
  return revolve(from, o, d, around > 360 - 1e-6 ? 360 : around);
}

/** Whether something stands on a round face or goes into it, or it ends at a slant. */
function isCutOut(face: KernelShape): boolean {
  const { o, d } = axisOfFace(face)!;
  const { u } = parameterRange(face);
  const points = meridian(face, ...inSteps(64));
  const radii = points.map(p => len(cross(sub(p, o), d)));
  const whole = points
    .slice(1)
    .reduce((sum, p, i) => sum + (dist(p, points[i]) * (radii[i] + radii[i + 1])) / 2, 0);
  return area(face) < 0.999 * whole * (u[1] - u[0]);
}

/** Points of the curve that the face is turned from, 0 at one rim and 1 at the other. */
function meridian(face: KernelShape, ...ts: number[]): Vec3[] {
  const { u, v } = parameterRange(face);
  return ts.map(t => pointAt(face, u[0], v[0] + (v[1] - v[0]) * t));
}

function straightSection({ body, face, point }: FoundFace, distance: number, beyond: boolean): Vec3[] {
  const { o, d } = axisOfFace(face)!;
  const outwards = (p: Vec3) => sub(sub(p, o), scale(d, dot(sub(p, o), d)));
  // On a cone the radius changes by more than the distance; in a hole it changes the other way.
  const growth = distance / dot(normalAt(face, point), norm(outwards(point)));
  const [a, middle, b] = meridian(face, 0, 0.5, 1);
  if ([a, b].some(p => len(outwards(p)) + growth <= 1e-6)) throw new Error(NO_RADIUS);
  const shift = scale(norm(outwards(middle)), growth);
  const [below, above] = beyond ? reachAlong(body.shape, face, distance, [a, b]) : [0, 0];
  const along = scale(sub(b, a), 1 / Math.abs(dot(sub(b, a), d)));
  const [from, to] = [sub(a, scale(along, below)), add(b, scale(along, above))];
  return [from, to, add(to, shift), add(from, shift)];
}

function roundSection({ face }: FoundFace, distance: number): KernelShape {
  const [a, third, middle, b] = meridian(face, 0, 1 / 3, 0.5, 1);
  const { o, n, r } = circleOf(arcThrough(a, third, middle))!;
  const radius = r + distance * Math.sign(dot(normalAt(face, third), sub(third, o)));
  if (radius <= 1e-6) throw new Error(NO_RADIUS);
  if (near3(a, b, 1e-6)) {
    const [wide, narrow] = [Math.max(r, radius), Math.min(r, radius)].map(at => wireOf([circle(o, n, at)]));
    return faceIn(wide, [narrow]);
  }
  const [a2, middle2, b2] = [a, middle, b].map(p => add(o, scale(sub(p, o), radius / r)));
  return faceIn(wireOf([arcThrough(a, middle, b), line(b, b2), arcThrough(b2, middle2, a2), line(a2, a)]));
}
