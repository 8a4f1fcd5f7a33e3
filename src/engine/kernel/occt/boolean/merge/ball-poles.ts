// An edge that ends at the pole of a ball, as every corner cut out of one does, or close by. Its round or chamfer goes
// astray there: the kernel leads its end all the way around the ball, and calls the solid valid.
import { groupBy } from '../../../../../base/maps';
import { add, dist, dot, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo } from '../../measure';
import {
  axisOfFace,
  bordersOf,
  compound,
  edgesOf,
  facesByEdge,
  facesOf,
  isPole,
  partsOf,
  placeOfVertex,
  roundKey,
  solidsOf,
  surfaceType,
} from '../../shape';
import { giveOrigins, isNamed, originsOf } from '../../names';
import { pointsWithin } from '../../meshing';
import { splitBy } from '../run/operate';
import { attempt, KernelFailure, oc } from '../../runtime';
import { isClosed, sew, solidOf, sphere } from '../../build';

/**
 * The same solid with the balls turned round of which a pole is no farther than `reach` from an end of these edges; the solid
 * itself where there are none. Where an edge also runs along such a ball, all mostly goes well as it is: only `withRims` are
 * these turned, too.
 */
export function clearOfPoles(
  solid: KernelShape,
  edges: readonly KernelShape[],
  reach: number,
  withRims = false,
): KernelShape {
  const balls = groupBy(facesOf(solid).filter(face => surfaceType(face) === 'SPHERE'), ballOf); // biome-ignore format: one call
  const made = new Map<KernelShape, readonly KernelShape[]>();
  for (const parts of balls.values()) {
    const corners = cornersAtPoles(parts, edges, reach, withRims);
    if (corners.length)
      for (const [i, part] of parts.entries()) made.set(part, i ? [] : turned(parts, corners));
  }
  return withFaces(solid, made);
}

function withFaces(solid: KernelShape, made: ReadonlyMap<KernelShape, readonly KernelShape[]>): KernelShape {
  if (!made.size) return solid;
  const faces = facesOf(solid).flatMap(face => made.get(face) ?? [face]);
  const shells = partsOf(sew(faces), 'shell');
  if (shells.length !== partsOf(solid, 'shell').length || !shells.every(isClosed))
    throw new KernelFailure('the ball cannot be turned');
  return solidOf(shells);
}

/** The solids with caps in one face that the kernel has cut in two, where a ball closes, unless they were so `before`. */
export function withWholeCaps(shape: KernelShape, before: readonly KernelShape[] = []): KernelShape {
  const old = new Set(before.flatMap(facesOf));
  const solids = solidsOf(shape);
  // Sheets beside them would be lost.
  if (solids.flatMap(facesOf).length !== facesOf(shape).length) return shape;
  const whole = solids.map(solid => attempt(() => withFaces(solid, wholeCaps(solid, old))) ?? solid);
  if (whole.every((solid, i) => solid === solids[i])) return shape;
  return whole.length > 1 ? compound(whole) : whole[0];
}

function wholeCaps(solid: KernelShape, old: ReadonlySet<KernelShape>): Map<KernelShape, KernelShape[]> {
  const made = new Map<KernelShape, KernelShape[]>();
  const round = facesOf(solid).filter(face => surfaceType(face) === 'SPHERE');
  if (round.length < 2) return made;
  for (const parts of groupBy(round, ballOf).values()) {
    if (parts.length < 2 || parts.every(part => old.has(part)) || !meetWhereBallCloses(solid, parts))
      continue;
    const whole = turned(parts, []);
    if (whole.length < parts.length) for (const [i, part] of parts.entries()) made.set(part, i ? [] : whole);
  }
  return made;
}

/** And nowhere else: there they may have been parted on purpose. */
function meetWhereBallCloses(solid: KernelShape, parts: readonly KernelShape[]): boolean {
  const between = [...facesByEdge(solid)].filter(([, [a, b]]) => b && parts.includes(a) && parts.includes(b));
  const closes = (edge: KernelShape, faces: readonly KernelShape[]) =>
    faces.every(face => oc().BRep_Tool.IsClosed(edge.wrapped, face.wrapped));
  return between.length > 0 && between.every(([edge, faces]) => closes(edge, faces));
}

/** Finer than others need it: faces become one here. */
const ballOf = (face: KernelShape): string => roundKey(face, 1e-5);

function cornersAtPoles(
  parts: readonly KernelShape[],
  edges: readonly KernelShape[],
  reach: number,
  withRims: boolean,
): Vec3[] {
  const around = new Set(parts.flatMap(edgesOf));
  const inwards = edges.filter(edge => !around.has(edge));
  if (!withRims && inwards.length < edges.length) return [];
  const onBall = new Set([...around].flatMap(edge => partsOf(edge, 'vertex')));
  const { o, d, r } = axisOfFace(parts[0])!;
  const poles = [r, -r].map(up => add(o, scale(d, up)));
  return inwards
    .flatMap(edge => partsOf(edge, 'vertex').filter(corner => onBall.has(corner)))
    .map(placeOfVertex)
    .filter(p => poles.some(pole => dist(p, pole) < reach));
}

// Askew, so that no part that stands straight has a corner there.
const POLES: Vec3[] = [norm([0.61, 0.13, 0.78]), norm([0.42, -0.83, -0.36]), norm([-0.57, 0.68, 0.46])];

/** The faces of one ball, cut out of another one whose poles lie as far from these corners as they can. */
function turned(parts: readonly KernelShape[], corners: readonly Vec3[]): KernelShape[] {
  const { o, r } = axisOfFace(parts[0])!;
  const nearness = (pole: Vec3) => Math.max(...corners.map(p => Math.abs(dot(norm(sub(p, o)), pole))));
  const pole = POLES.reduce((a, b) => (nearness(b) < nearness(a) ? b : a));
  const within = parts.map(part => pointsWithin(part)[0]);
  // Across a small face, the line at which the ball closes would part it.
  const [ball] = facesOf(sphere(r, o, pole, sub(o, within[0])));
  // Without the lines at which the old ball closed, or came apart.
  const count = new Map<KernelShape, number>();
  for (const { edge } of parts.flatMap(bordersOf)) count.set(edge, (count.get(edge) ?? 0) + 1);
  const outline = [...count.keys()].filter(edge => count.get(edge) === 1 && !isPole(edge));
  const pieces = facesOf(splitBy(ball, outline));
  const own = within.map(p => pieces.reduce((a, b) => (distanceTo(b, p) < distanceTo(a, p) ? b : a)));
  for (const piece of new Set(own)) {
    const names = parts.filter((part, i) => own[i] === piece && isNamed(part)).flatMap(originsOf);
    if (names.length) giveOrigins(piece, names);
  }
  return [...new Set(own)];
}
