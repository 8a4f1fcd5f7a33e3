// Faces moved by a distance: flat ones along their normal, round ones to another radius.
import { inSteps, toDegrees } from '../../../../../base/numbers';
import { add, cross, dist, dot, len, near3, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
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
import { STRAIGHT } from './blades-around';
import { lacksOtherHalf } from './other-half';
import { NO_RADIUS } from './moving-wall';
import { tubeLayer } from './tube-layer';
import { runsAlong } from './straight-on';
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
  const { body, face } = found;
  if (surfaceType(face) === 'CYLINDRE') return tubeLayer(body.shape, face, distance);
  const layer = wholeLayer(found, distance);
  if (surfaceType(face) === 'REVOLUTION_SURFACE' || !isCutOut(face)) return layer;
  // On its other side a thin layer meets just what has to go on.
  const beside = wholeLayer(found, distance > 0 ? -THIN : THIN);
  const others = distance > 0 ? cut(beside, [body.shape]) : common(beside, [body.shape]);
  const through = solidsOf(others).flatMap(piece => drawnOn(piece, face, distance, beside));
  return through.length ? cut(layer, through) : layer;
}
const THIN = 0.02;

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

/** As long as the face, and as far round. */
function wholeLayer(found: FoundFace, distance: number): KernelShape {
  const { face } = found;
  const type = surfaceType(face);
  if (type === 'REVOLUTION_SURFACE') return thickenShell(face, distance);
  const { o, d } = axisOfFace(face)!;
  const { u } = parameterRange(face);
  const turn = toDegrees(u[1] - u[0]);
  const isBall = type === 'SPHERE' || type === 'TORUS';
  const section = isBall ? roundSection(found, distance) : polygonFace(straightSection(found, distance));
  return revolve(section, o, d, turn > 360 - 1e-6 ? 360 : turn);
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

function straightSection({ face, point }: FoundFace, distance: number): Vec3[] {
  const { o, d } = axisOfFace(face)!;
  const outwards = (p: Vec3) => sub(sub(p, o), scale(d, dot(sub(p, o), d)));
  // On a cone the radius changes by more than the distance; in a hole it changes the other way.
  const growth = distance / dot(normalAt(face, point), norm(outwards(point)));
  const [a, middle, b] = meridian(face, 0, 0.5, 1);
  if ([a, b].some(p => len(outwards(p)) + growth <= 1e-6)) throw new Error(NO_RADIUS);
  const shift = scale(norm(outwards(middle)), growth);
  return [a, b, add(b, shift), add(a, shift)];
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
