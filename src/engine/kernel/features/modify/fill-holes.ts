// Round holes filled up: one by one at their walls, or all up to a diameter.
import { pickGone } from '../../missing';
import { sizeOr, warn } from '../../evaluation';
import { addTo } from '../../../../base/maps';
import { roundTo } from '../../../../base/numbers';
import { cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import { existingBody } from '../../bodies';
import {
  axisOfFace,
  type Circle,
  circleOf,
  cone,
  cut,
  cylinder,
  distance,
  distanceTo,
  edgesOf,
  facesByEdge,
  facesOf,
  fuse,
  tidied,
  middleOf,
  normalAt,
  parameterRange,
  partsOf,
  pointsOnEdge,
  solidsOf,
  isSameWall,
  surfaceKey,
  surfaceType,
} from '../../occt';
import { findFacesAt } from '../../picks';
import { pointsIn } from '../../references';
import type { BodyRecord, KernelShape } from '../../types';
import { feature } from '../registry';

declare module '../../types' {
  interface FeatureFields {
    fillhole: { faces: { o: Vec3 }[] };
    defeature: { maxd: number };
  }
}

feature('fillhole', (f, bodies) => {
  const points = pointsIn(f.faces, 'o', 'point');
  if (!points.length) throw new Error('Pick the wall of a hole');
  const walls = new Map<BodyRecord, KernelShape[]>();
  for (const p of points) {
    const found = findFacesAt(bodies, p);
    if (!found.length) throw pickGone('Hole face');
    for (const { body, face } of found) if (!walls.get(body)?.includes(face)) addTo(walls, body, face);
  }
  for (const [body, faces] of walls) fillHoles(body, faces);
});

feature('defeature', (f, bodies) => {
  const body = existingBody(bodies, f.body);
  const largest = sizeOr(f.maxd, 10, 'largest hole diameter');
  const round = facesOf(body.shape).filter(
    face => isRoundHole(face, body.shape) && 2 * axisOfFace(face)!.r <= largest + 1e-6,
  );
  const walls = round.filter(face => rimsOf(face).length > 1);
  if (walls.length) fillHoles(body, walls);
  if (!round.length)
    warn(`No round hole has a diameter of ${roundTo(largest, 3)} mm or less — nothing was filled`);
  else if (walls.length < round.length)
    warn(
      'Holes that end on a round or sloping face, or in another hole, were not filled — fill them with a solid, such as a cylinder',
    );
});

export function fillHoles(body: BodyRecord, walls: readonly KernelShape[]): void {
  const { shape } = body;
  const holes: KernelShape[][] = [];
  for (const wall of walls) if (!holes.flat().includes(wall)) holes.push(wholeWall(wall, shape));
  const filled = fuse([shape, ...holes.flatMap(pieces => plugs(pieces, shape))]);
  if (hollowsIn(filled) > hollowsIn(shape))
    warn('What is left of a hole is closed up inside the body now — fill its other walls, too');
  if (walls.some(wall => sticksOut(wall, filled)))
    throw new Error(
      'That hole is open at its side, so it cannot be filled — fill it with a solid, such as a box',
    );
  body.shape = tidied(filled);
}

const hollowsIn = (shape: KernelShape): number => partsOf(shape, 'shell').length - solidsOf(shape).length;

/** All faces in which the wall of one hole came, as it does beside a step. */
function wholeWall(wall: KernelShape, shape: KernelShape): KernelShape[] {
  const key = surfaceKey(wall);
  const pieces = new Set([wall]);
  // Grows while it is gone through.
  for (const piece of key ? pieces : [])
    for (const edge of edgesOf(piece))
      for (const beside of facesByEdge(shape).get(edge) ?? [])
        if (surfaceKey(beside) === key) pieces.add(beside);
  return [...pieces];
}

/** Whether a part of the round plug is to be seen beside the hole that it should fill. */
function sticksOut(wall: KernelShape, filled: KernelShape): boolean {
  if (surfaceType(wall) !== 'CYLINDRE') return false;
  const { o, d, r } = axisOfFace(wall)!;
  return facesOf(filled).some(face => {
    if (surfaceType(face) !== 'CYLINDRE') return false;
    const own = axisOfFace(face)!;
    const isSame = Math.abs(own.r - r) < 1e-5 * r && len(cross(own.d, d)) < 1e-6;
    if (!isSame || len(cross(sub(own.o, o), d)) > 1e-5) return false;
    const p = middleOf(face);
    const out = sub(sub(p, o), scale(d, dot(sub(p, o), d)));
    return dot(normalAt(face), out) > 0 && distanceTo(wall, p) > 1e-3;
  });
}

const rimsOf = (face: KernelShape) => edgesOf(face).flatMap(edge => circleOf(edge) ?? []);

/** Round, between two rims, with its normal towards the axis; that of a shaft points away. */
export function isHoleWall(face: KernelShape, shape: KernelShape): boolean {
  const [rim, other] = ['CYLINDRE', 'CONE'].includes(surfaceType(face)) ? rimsOf(face) : [];
  return !!other && goesAround(face, shape) && looksInward(face, rim.o, rim.n);
}

function looksInward(face: KernelShape, o: Vec3, d: Vec3): boolean {
  const out = sub(middleOf(face), o);
  return dot(sub(out, scale(d, dot(out, d))), normalAt(face)) < 0;
}

/** Whether a round face lies around a hollow, not around material. */
function isHollow(face: KernelShape): boolean {
  const axis = axisOfFace(face);
  return !!axis && looksInward(face, axis.o, axis.d);
}

/** Of a round hole, however it ends. */
export const isRoundHole = (face: KernelShape, shape: KernelShape): boolean =>
  surfaceType(face) === 'CYLINDRE' && isHollow(face) && goesAround(face, shape);

/** A wall may come in halves; a rounded inner corner is less than one. */
function goesAround(face: KernelShape, shape: KernelShape): boolean {
  const parts = facesOf(shape).filter(one => one === face || isSameWall(one, face));
  const turn = parts.reduce((sum, part) => {
    const [from, to] = parameterRange(part).u;
    return sum + to - from;
  }, 0);
  return turn > 2 * Math.PI - 1e-3;
}

/** What fills the hole between its rims, and the tip of the drill behind them. */
function plugs(pieces: readonly KernelShape[], shape: KernelShape): KernelShape[] {
  if (!['CYLINDRE', 'CONE'].includes(surfaceType(pieces[0])))
    throw new Error('Fill Hole works on round hole walls');
  const rims = pieces.flatMap(rimsOf);
  if (rims.length < 2) throw new Error('That hole has no clear rims to fill between');
  const farFrom = ({ o }: Circle) => rims.reduce((a, b) => (dist(b.o, o) > dist(a.o, o) ? b : a));
  const first = farFrom(rims[0]);
  const far = farFrom(first);
  const length = dist(first.o, far.o);
  if (length < 1e-6) throw new Error('That hole has no depth');
  // A hair wider, so that no skin is left at the wall.
  const radius = Math.max(first.r, far.r) * (1 + 1e-6);
  const along = norm(sub(far.o, first.o));
  const plug = cylinder(radius, length, first.o, along);
  const tipOf = (face: KernelShape) => pieces.flatMap(wall => tipBehind(face, wall) ?? []).slice(0, 1);
  const tips = facesOf(shape).flatMap(tipOf);
  const isInPlug = (p: Vec3) => {
    const height = dot(sub(p, first.o), along);
    const off = len(sub(sub(p, first.o), scale(along, height)));
    return height > -1e-6 && height < length + 1e-6 && off < radius * (1 - 1e-4);
  };
  const isAlone = !edgesOf(shape).some(edge => pointsOnEdge(edge, [0, 0.5, 1]).some(isInPlug));
  if (isAlone) return [plug, ...tips];
  // A cone is narrower than its plug, and a groove may run around a pin with a hole of its own.
  const hollow = solidsOf(cut(plug, [shape])).filter(piece =>
    pieces.some(wall => distance(piece, wall) < 1e-6),
  );
  return [...hollow, ...tips];
}

/** The cone at the bottom of a drilled hole, which would stay behind as a hollow. */
function tipBehind(face: KernelShape, wall: KernelShape): KernelShape | null {
  if (face === wall || surfaceType(face) !== 'CONE') return null;
  const shared = edgesOf(face).find(edge => edgesOf(wall).includes(edge));
  const rim = shared && circleOf(shared);
  const tip = rimsOf(face).find(({ r }) => r < 1e-6);
  return rim && tip ? cone(rim.o, norm(sub(tip.o, rim.o)), rim.r, dist(tip.o, rim.o)) : null;
}
