// Whole surfaces that run at a distance behind the faces of a solid.
import { add, dist, dot, len, mid, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import { planeFromNormal } from '../../../planes';
import type { KernelShape } from '../../../types';
import { arcThrough, line, offsetSheet, planeFace, revolve, rotated, sphere, torus } from '../../build';
import type { Bounds } from '../../measure';
import {
  axisOfFace,
  facesOf,
  middleOf,
  normalAt,
  parameterRange,
  planeOfFace,
  pointAt,
  surfaceKey,
  surfacePoints,
  surfaceType,
  tangentPlane,
} from '../../shape';
import { wholeSurface } from '../proof/extend';

/** The surface `depth` behind a face, all through a box; null where a round is smaller than that. */
export function surfaceBehind(face: KernelShape, depth: number, [min, max]: Bounds): KernelShape | null {
  const middle = mid(min, max);
  const reach = 0.53 * dist(min, max);
  switch (surfaceType(face)) {
    case 'PLANE': {
      const { o, n } = planeOfFace(face);
      const at = add(middle, scale(n, dot(sub(o, middle), n) - depth));
      return planeFace(planeFromNormal(at, n), [-reach, -reach], [reach, reach]);
    }
    case 'CYLINDRE':
    case 'CONE':
      return turnedLine(face, depth, middle, reach);
    case 'SPHERE': {
      const { o, r } = axisOfFace(face)!;
      const radius = r - depth * bulge(face, o);
      return radius > 1e-6 ? facesOf(sphere(radius, o))[0] : null;
    }
    case 'TORUS': {
      const { o, d, ring, tube } = ringOf(face);
      const out = sub(middleOf(face), o);
      const radius = tube - depth * bulge(face, add(o, scale(norm(awayFrom(out, d)), ring)));
      if (radius < 1e-6) return null;
      if (radius < ring) return facesOf(torus(ring, radius, o, d))[0];
      const way = norm(awayFrom(out, d));
      const isInner = Math.abs(dist(middleOf(face), add(o, scale(way, ring))) - tube) > 1e-4;
      return turnedArc(o, d, scale(way, isInner ? -ring : ring), way, radius);
    }
    default: {
      const whole = wholeSurface(face, reach);
      const p = middleOf(face);
      return offsetSheet(whole, -depth * Math.sign(dot(normalAt(whole, p), normalAt(face, p))));
    }
  }
}

/** A ring thicker than its hole runs through itself, which the kernel may not outlive: this is one side of it. */
function turnedArc(o: Vec3, d: Vec3, aside: Vec3, way: Vec3, radius: number): KernelShape {
  const height = Math.sqrt(radius ** 2 - dot(aside, aside));
  const [top, bottom] = [height, -height].map(at => add(o, scale(d, at)));
  return facesOf(revolve(arcThrough(top, add(add(o, aside), scale(way, radius)), bottom), o, d))[0];
}

/** Equal for faces of one surface that look the same way; empty for a free-form one. */
export function surfaceOf(face: KernelShape): string {
  const axis = axisOfFace(face);
  if (surfaceKey(face) || !axis) return surfaceKey(face);
  const { o, d, r } = axis;
  // The axis of a cone is known at the height of the face, which differs between its pieces.
  const [a, b] = endsOf(face);
  const tip = surfaceType(face) === 'CONE' ? tipOf(a.o, b.o, o, d) : o;
  const shape = surfaceType(face) === 'CONE' ? dot(a.n, d) : r;
  const way = d.find(x => Math.abs(x) > 1e-3)! < 0 ? -1 : 1;
  const size = surfaceType(face) === 'TORUS' ? ringOf(face).tube : 0;
  const turn = surfaceType(face) === 'SPHERE' ? [] : d.map(x => x * way);
  return [
    surfaceType(face),
    ...[...tip, ...turn, Math.abs(shape), size].map(x => Math.round(x * 1e4)),
  ].join();
}

/** The planes that touch a round face at both ends of its first line. In the tip of a cone none does: halfway there. */
function endsOf(face: KernelShape) {
  const { u, v } = parameterRange(face);
  const { o, d } = axisOfFace(face)!;
  const isTip = (at: number) => len(awayFrom(sub(pointAt(face, u[0], at), o), d)) < 1e-6;
  return v.map(at => tangentPlane(face, u[0], isTip(at) ? (v[0] + v[1]) / 2 : at));
}

function tipOf(a: Vec3, b: Vec3, o: Vec3, d: Vec3): Vec3 {
  const [ra, rb] = [a, b].map(p => len(awayFrom(sub(p, o), d)));
  const t = ra / (ra - rb);
  return add(a, scale(sub(b, a), t));
}

/** 1 for a face that bulges out of the solid around `centre`, -1 for a hollow one. */
const bulge = (face: KernelShape, centre: Vec3): number =>
  Math.sign(dot(normalAt(face), sub(middleOf(face), centre)));

const awayFrom = (p: Vec3, d: Vec3): Vec3 => sub(p, scale(d, dot(p, d)));

const ringOf = (face: KernelShape) =>
  surfacePoints(face, at => {
    const across = (u: number) => [at(u, 0), at(u, Math.PI)];
    const [here, there] = [0, Math.PI].map(u => mid(...(across(u) as [Vec3, Vec3])));
    const { d } = axisOfFace(face)!;
    return { o: mid(here, there), d, ring: dist(here, there) / 2, tube: dist(at(0, 0), at(0, Math.PI)) / 2 };
  });

/** It closes away from where the face does, and a cone ends at its tip. */
function turnedLine(face: KernelShape, depth: number, middle: Vec3, reach: number): KernelShape | null {
  const { u, v } = parameterRange(face);
  const { o, d } = axisOfFace(face)!;
  const [a, b] = endsOf(face).map(p => add(p.o, scale(p.n, -depth)));
  const way = norm(sub(b, a));
  const ends = [-reach, reach].map(end => (dot(sub(middle, a), d) + end) / dot(way, d));
  let [low, high] = [Math.min(...ends), Math.max(...ends)];
  const out = norm(awayFrom(sub(tangentPlane(face, u[0], v[0] + 0.37 * (v[1] - v[0])).o, o), d));
  const [radius, slope] = [dot(sub(a, o), out), dot(way, out)];
  if (slope > 1e-9) low = Math.max(low, -radius / slope);
  else if (slope < -1e-9) high = Math.min(high, -radius / slope);
  else if (radius < 1e-6) return null;
  if (high - low < 1e-6) return null;
  const [from, to] = [low, high].map(at => add(a, scale(way, at)));
  return facesOf(revolve(rotated(line(from, to), 47, o, d), o, d))[0];
}
