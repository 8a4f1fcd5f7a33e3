// Whole surfaces that run at a distance behind the faces of a solid.
import { add, dist, dot, mid, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import { planeFromNormal } from '../../../planes';
import type { KernelShape } from '../../../types';
import { arcThrough, line, offsetSheet, planeFace, revolve, rotated, sphere, torus } from '../../build';
import type { Bounds } from '../../measure';
import {
  awayFrom,
  axisOfFace,
  endsOf,
  facesOf,
  middleOf,
  normalAt,
  parameterRange,
  planeOfFace,
  ringOf,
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

/** 1 for a face that bulges out of the solid around `centre`, -1 for a hollow one. */
const bulge = (face: KernelShape, centre: Vec3): number =>
  Math.sign(dot(normalAt(face), sub(middleOf(face), centre)));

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
