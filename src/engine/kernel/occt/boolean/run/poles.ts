// A wall that passes a pole of a ball by less than a micrometre: the kernel loses the curve in which the two cross there,
// and cuts nothing, or leaves the solids lying in each other.
import { inSteps } from '../../../../../base/numbers';
import { add, cross, dist, dot, len, mid, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import { polar, TAU } from '../../../../../base/vec2';
import { planeFromNormal, toWorld } from '../../../planes';
import type { KernelShape } from '../../../types';
import { distanceTo, roughBounds } from '../../measure';
import {
  axisOfFace,
  crestsOf,
  edgesOf,
  facesOf,
  isFlatFace,
  isPole,
  partsOf,
  placeOfVertex,
  planeOfFace,
  type RoundAxis,
  surfaceType,
} from '../../shape';

const NEAR = 1e-3;
/** Nothing needs more than this to be taken for touching. */
const ENOUGH = 9e-5;
/** What is nearer the kernel takes for touching, and mostly cuts rightly. */
const SAME = 5e-8;
const TOUCH = 1e-6;

export function grazesPole(inputs: readonly KernelShape[]): boolean {
  const balls = inputs.map(input => facesOf(input).filter(face => surfaceType(face) === 'SPHERE'));
  return balls.some((faces, i) => {
    const walls = faces.length ? inputs.toSpliced(i, 1).flatMap(facesOf).filter(isFlatFace) : [];
    return faces.some(face => {
      const ball = axisOfFace(face);
      if (!ball) return false;
      const poles = [ball.r, -ball.r].map(r => sub(ball.o, scale(ball.d, r)));
      return walls.some(wall => poles.some(pole => isGrazed(pole, ball.d, wall)));
    });
  });
}

function isGrazed(pole: Vec3, axis: Vec3, wall: KernelShape): boolean {
  const { o, n } = planeOfFace(wall);
  const gap = Math.abs(dot(sub(pole, o), n));
  if (gap > SAME) return gap < NEAR;
  // Right through it, only walls that lean are lost.
  const upright = Math.abs(dot(axis, n));
  return upright > 1e-6 && upright < 1 - 1e-6 && isAt(pole, wall);
}

function isAt(p: Vec3, face: KernelShape): boolean {
  const [min, max] = roughBounds(face);
  return p.every((v, i) => v > min[i] - NEAR && v < max[i] + NEAR);
}

/** A flat wall on which a ring lies, and that ends below it: what the two share may be taken for nothing. */
export function endsUnderRing(inputs: readonly KernelShape[]): boolean {
  return inputs.some((input, i) => {
    const crests = facesOf(input).flatMap(face => (surfaceType(face) === 'TORUS' ? crestsOf(face) : []));
    const walls = crests.length ? inputs.toSpliced(i, 1).flatMap(facesOf).filter(isFlatFace) : [];
    return walls.some(wall => crests.some(crest => endsUnder(crest, wall)));
  });
}

function endsUnder(crest: RoundAxis, wall: KernelShape): boolean {
  const { o, n } = planeOfFace(wall);
  if (len(cross(n, crest.d)) > 1e-6 || Math.abs(dot(sub(crest.o, o), n)) > SAME) return false;
  const frame = planeFromNormal(crest.o, crest.d);
  const under = inSteps(12).filter(t => isAt(toWorld(frame, polar([0, 0], crest.r, TAU * t)), wall)).length;
  return under > 0 && under < 13;
}

interface Tip {
  at: Vec3;
  corner: KernelShape;
  /** Of a ball: a wall that is all but square to it only touches the pole. */
  axis?: Vec3;
}

const known = new WeakMap<KernelShape, readonly Tip[]>();

function tipsOf(shape: KernelShape): readonly Tip[] {
  let tips = known.get(shape);
  if (!tips) known.set(shape, (tips = facesOf(shape).flatMap(tipsOfFace)));
  return tips;
}

/** The tip of a cone, the poles of a ball, and where a ring closes. */
function tipsOfFace(face: KernelShape): Tip[] {
  const type = surfaceType(face);
  if (type === 'TORUS') {
    const corners = partsOf(face, 'vertex');
    return corners.length > 2 ? [] : corners.map(corner => ({ at: placeOfVertex(corner), corner }));
  }
  if (type !== 'CONE' && type !== 'SPHERE') return [];
  const axis = type === 'SPHERE' ? axisOfFace(face)?.d : undefined;
  return edgesOf(face)
    .filter(isPole)
    .flatMap(edge => partsOf(edge, 'vertex').slice(0, 1))
    .map(corner => ({ at: placeOfVertex(corner), corner, axis }));
}

/**
 * Whether a solid touches a face of its own with such a place, as a pit does that is as deep as its plate is thick, and
 * another solid is there too: an edge through that place may cut nothing.
 */
export const touchesOwnTip = (inputs: readonly KernelShape[]): boolean =>
  inputs.some((input, i) =>
    ownTouches(input).some(at =>
      inputs.some((other, k) => k !== i && isAt(at, other) && distanceTo(other, at) < TOUCH),
    ),
  );

/** Where a standing ring comes to a flat side of its solid. */
function ringsTouching(shape: KernelShape): Vec3[] {
  const rings = facesOf(shape).filter(face => surfaceType(face) === 'TORUS');
  const walls = rings.length ? facesOf(shape).filter(isFlatFace) : [];
  const sides = walls.map(wall => ({ wall, ...planeOfFace(wall) }));
  return rings.flatMap(ring => {
    const [low, high] = crestsOf(ring);
    const tube = dist(low.o, high.o) / 2;
    return sides.flatMap(({ wall, o, n }) => {
      const across = sub(n, scale(low.d, dot(n, low.d)));
      if (len(across) < 1e-6) return [];
      const reach = add(scale(norm(across), low.r), scale(n, tube));
      return [reach, scale(reach, -1)]
        .map(way => add(mid(low.o, high.o), way))
        .filter(at => Math.abs(dot(sub(at, o), n)) < TOUCH && isAt(at, wall) && distanceTo(ring, at) < TOUCH);
    });
  });
}

const touches = new WeakMap<KernelShape, readonly Vec3[]>();

function ownTouches(shape: KernelShape): readonly Vec3[] {
  if (shape.faceted) return [];
  let found = touches.get(shape);
  const isTouched = ({ at, corner }: Tip) =>
    facesOf(shape).some(
      face => isAt(at, face) && !partsOf(face, 'vertex').includes(corner) && distanceTo(face, at) < TOUCH,
    );
  if (!found)
    touches.set(
      shape,
      (found = [
        ...tipsOf(shape)
          .filter(isTouched)
          .map(({ at }) => at),
        ...ringsTouching(shape),
      ]),
    );
  return found;
}

/**
 * How far flat walls pass beside such places. The kernel follows the curve around the tip of a cone in steps as small as
 * that, for minutes, and loses the curve through the pole of a ball, unless it may take them for points of the wall.
 */
export function gapsAtTips(inputs: readonly KernelShape[]): number[] {
  const solids = inputs.filter(input => !input.faceted);
  return solids.flatMap(solid =>
    tipsOf(solid).flatMap(({ at, axis }) => {
      return (
        solids
          .filter(other => other !== solid)
          .flatMap(other => facesOf(other).filter(face => isFlatFace(face) && isAt(at, face)))
          .map(planeOfFace)
          .map(({ o, n }) => ({ gap: Math.abs(dot(sub(at, o), n)), slope: axis ? len(cross(axis, n)) : 1 }))
          .filter(({ gap, slope }) => gap > SAME && gap < NEAR && slope > 0.1)
          // Along the skin of a ball, a wall that leans passes farther off.
          .map(({ gap, slope }) => Math.max(gap, Math.min(gap / slope, ENOUGH)))
      );
    }),
  );
}
