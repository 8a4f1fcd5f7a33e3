// A wall found by cutting space up along both of its sides, and looking which pieces lie within it. It takes a
// few times as long as the kernel's own way, which fails where two faces meet in more than one line.
import { add, dist, dot, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { cut, fuse, mergeFacesOfCopy, solidsAround, splitSolids } from '../../boolean';
import { type Bounds, distanceTo, nearestTo, roughBounds, volume } from '../../measure';
import {
  bordersOf as linesOf,
  bulgeOf,
  compound,
  cornerPlaces,
  edgesOf,
  facesByEdge,
  facesOf,
  hashOf,
  isElementary,
  isFlatFace,
  isSeamless,
  isValid,
  normalAt,
  planeOfFace,
  pointsOnEdge,
  roundKey,
  surfaceType,
  turnAt,
  wrap,
} from '../../shape';
import { pointsWithin, Skin, trianglesOf } from '../../meshing';
import { giveOrigins, isMaking, madeBy, nameNew, originsOf } from '../../names';
import { attempt, KernelFailure, oc, withPatience } from '../../runtime';
import { boxBetween, extrude } from '../../build';
import { bareFaces } from './bare-faces';
import { surfaceBehind } from './behind';
import { goesOnThrough } from '../proof/flat-borders';
import { bendsAround, lipsAround, staysShut } from './lips';
import { longFormsBehind } from './long-form';
import { roundBehind } from './own-rounds';
import { bendsTightly } from '../rebuilt/parallel';
import { cornersOf } from '../proof/edge-ends';
import { isPatch } from '../proof/skin-corners';
import { type Reach, wallProof } from '../proof/proof';

/** Faces behind which one sheet was fitted, at its distance only roughly. */
export interface Roof {
  patches: readonly KernelShape[];
  sheetBehind: (depth: number) => KernelShape;
}

export interface Way {
  /** Surfaces through the whole space, also where their faces are far: into many more pieces. */
  throughout?: boolean;
  /** One surface after the other: slower, but the kernel finds crossings that it else passes over. */
  inTurn?: boolean;
  /** The same, but only where the kernel passes over some of them at once. */
  inTurnAtNeed?: boolean;
  /** Faces that were cut up stay in their pieces: now and then the kernel joins them wrongly. */
  keepsSeams?: boolean;
  /** Edges of a piece are looked at too: behind an inner corner a piece may reach into the wall with no more. */
  closely?: boolean;
  roof?: Roof;
  /** Free-form faces that meet others at edges: their other sides are made long enough to meet. */
  longForms?: boolean;
  /** Behind a round that runs smoothly into its neighbours only what lies behind it, not all of its surface. */
  ownRounds?: boolean;
  /** The wall ends round at its openings, where else it would close over them. */
  lips?: boolean;
  /** Nothing lies behind the patches between rounds that nearly meet: the rounds do meet there. */
  dropsPatches?: boolean;
  /** The wall goes round behind inner edges at which its two sides would never meet. */
  bends?: boolean;
}
const WAYS: readonly Way[] = [
  { ownRounds: true },
  { inTurnAtNeed: true },
  { closely: true },
  { throughout: true },
  { throughout: true, inTurn: true },
  { keepsSeams: true },
];
/** For each of them, some seconds. */
const PATIENCE = 1_500_000;

export const isFreeForm = (shape: KernelShape): boolean =>
  facesOf(shape).some(face => surfaceType(face) === 'BSPLINE_SURFACE');

/** Whether all free forms of a solid are such patches. */
export const hasOnlyPatches = (shape: KernelShape): boolean =>
  facesOf(shape).every(face => surfaceType(face) !== 'BSPLINE_SURFACE' || isPatch(face));

export function carvedWall(
  solid: KernelShape,
  open: readonly KernelShape[],
  reach: Reach,
  ways: readonly Way[] = WAYS,
): KernelShape {
  // Free-form faces beside each other have no sides that meet.
  if (ways === WAYS && isFreeForm(solid)) throw new KernelFailure('the wall does not close');
  // Behind a keel a free-form sheet would turn over, which the kernel may not outlive.
  const isFolded = (face: KernelShape) => !open.includes(face) && bendsTightly(face, reach);
  if (ways.some(way => way.longForms) && facesOf(solid).some(isFolded))
    throw new KernelFailure('a face bends more tightly than the wall is thick');
  const proof = wallProof(solid, open, reach);
  if (!proof.hasRoom()) throw new KernelFailure('no room is left inside the wall');
  const made = (way: Way) => {
    const make = () => (way.roof ? unitedWall : cutWall)(solid, open, reach, way);
    const wall = attempt(() => withPatience(PATIENCE, make));
    return wall && isValid(wall) && volume(wall) > 0 && proof.holds(wall) ? wall : undefined;
  };
  const canHaveLips = reach.inwards > 0 && lipsAround(solid, open, reach.inwards).length > 0;
  const kept = facesOf(solid).filter(face => !open.includes(face));
  const hasRounds = () => kept.some(face => roundBehind(solid, kept, face, reach.inwards || -reach.outwards, 1)); // biome-ignore format: one test
  const isPlainWay = ways.every(way => !way.longForms && !way.roof && !way.dropsPatches);
  const canBend = isPlainWay && reach.inwards > 0 && bendsAround(solid, kept, reach.inwards).length > 0;
  const usual = ways === WAYS && !hasRounds() ? ways.slice(1) : ways;
  const tries = canBend ? [{ bends: true }, ...usual] : usual;
  for (const way of tries) {
    const wall = made(way);
    if (wall && !staysShut(open, wall, reach) && !touchesItself(wall)) return wall;
    const opened = canHaveLips && way === tries[0] && made({ longForms: way.longForms, lips: true });
    if (opened || wall) return opened || wall!;
  }
  throw new KernelFailure('the wall does not close');
}

/** Whether a groove behind an opening has but an edge in common with the hollow: nothing gets through there. */
const touchesItself = (solid: KernelShape): boolean =>
  [...facesByEdge(solid).values()].some(faces => faces.length > 2);

/** Cut out, so that the outside stays as it was. */
function cutWall(
  solid: KernelShape,
  open: readonly KernelShape[],
  { inwards, outwards }: Reach,
  way: Way,
): KernelShape {
  const freeOf = (space: KernelShape, wall: number) =>
    united(parted(space, solid, open, wall, way).free, way.keepsSeams);
  const carve = () => {
    nameNew(solid);
    const hollow = inwards ? freeOf(solid, inwards) : solid;
    if (!outwards) return cut(solid, [hollow]);
    const block = around(solid, 3 * outwards);
    return cut(block, [hollow, freeOf(cut(block, [solid]), -outwards)]);
  };
  // The surfaces take no name that a solid of the feature would have.
  return isMaking() ? madeBy('wall', {}, carve) : carve();
}

/** Put together from its pieces: cutting along free-form faces takes long, and may find no end. */
function unitedWall(
  solid: KernelShape,
  open: readonly KernelShape[],
  { inwards, outwards }: Reach,
  way: Way,
): KernelShape {
  const sides: KernelShape[] = [];
  if (inwards) sides.push(united(parted(solid, solid, open, inwards, way).walled));
  if (outwards)
    sides.push(united(parted(cut(around(solid, 3 * outwards), [solid]), solid, open, -outwards, way).walled));
  return fuse(sides);
}

function around(solid: KernelShape, room: number): KernelShape {
  const [min, max] = roughBounds(solid);
  return boxBetween(sub(min, [room, room, room]), add(max, [room, room, room]));
}

/** The pieces of a space that belong to the wall behind the faces that stay closed, and what it leaves free. */
function parted(
  space: KernelShape,
  solid: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  { throughout, inTurn, inTurnAtNeed, closely, roof, longForms, ownRounds, lips, bends, dropsPatches }: Way,
): Parted {
  const kept = facesOf(solid).filter(face => !open.includes(face) && !roof?.patches.includes(face));
  const box = roughBounds(space);
  const rounds = ownRounds
    ? kept.flatMap(face => roundBehind(solid, kept, face, wall, dist(...box)) ?? [])
    : [];
  const long = longForms ? kept.filter(face => !isElementary(face)) : [];
  const plain = kept.filter(
    face =>
      !long.includes(face) && !rounds.some(round => round.face === face) && !(dropsPatches && isPatch(face)),
  );
  const sides = [
    ...rounds.map(({ face, sheet }) => named(sheet, [face], '>in')),
    ...longFormsBehind(solid, long, wall).map((form, i) => named(form, [long[i]], '>in')),
    ...surfacesBehind(plain, wall, box, '>in', throughout ? Infinity : 4 * Math.abs(wall)),
    ...(roof ? [roof.sheetBehind(wall)] : []),
    // The wall ends where an open face would go on.
    ...surfacesBehind(open.filter(face => goesOnThrough(space, face)), 0, box, ''),
    ...open.flatMap(face => curtainsBelow(solid, open, face, wall)),
    ...(lips && wall > 0 ? lipsAround(solid, open, wall) : []),
    ...(bends && wall > 0 ? bendsAround(solid, kept, wall) : []),
  ]; // biome-ignore format: a list
  const isBelow = roof ? underRoof(roof, Math.abs(wall)) : () => false;
  const toldApart = (pieces: readonly KernelShape[]): Parted => {
    trianglesOf(compound(pieces), 0.1 * Math.abs(wall), 0.5);
    const isBehind = kept.length
      ? withinWall(kept, lips && wall > 0 ? [] : open, wall, closely)
      : () => false;
    const walled = pieces.filter(piece => isBelow(piece) || isBehind(piece));
    return { walled, free: pieces.filter(piece => !walled.includes(piece)) };
  };
  const atOnce = inTurn ? undefined : toldApart(splitSolids(space, ...sides));
  const parts =
    atOnce && !(inTurnAtNeed && isPassedOver(atOnce, kept, wall))
      ? atOnce
      : toldApart(sides.reduce((pieces, side) => splitSolids(compound(pieces), side), [space]));
  if (!parts.walled.length || !parts.free.length) throw new KernelFailure('the wall does not close');
  return parts;
}

interface Parted {
  walled: KernelShape[];
  free: KernelShape[];
}

/**
 * Whether the kernel cut nothing, lost the hollow, or left a side of the wall standing within a piece: that is the wall and
 * the hollow in one.
 */
function isPassedOver({ walled, free }: Parted, kept: readonly KernelShape[], wall: number): boolean {
  if (!walled.length || !free.length) return true;
  const skin = compound(kept);
  const { TopAbs_FORWARD } = oc().TopAbs_Orientation;
  const isSide = (face: KernelShape) =>
    // What looks neither way has no triangles.
    pointsWithin(wrap(face.wrapped.Oriented(TopAbs_FORWARD))).some(
      p => distanceTo(skin, p) > 0.99 * Math.abs(wall),
    );
  return walled.some(piece => {
    const borders = bordersOf(piece);
    return facesOf(piece).some(face => !borders.includes(face) && isSide(face));
  });
}

function underRoof({ patches }: Roof, wall: number): (piece: KernelShape) => boolean {
  const skin = new Skin(trianglesOf(compound(patches), wall / 20, 0.5));
  return piece =>
    [...bordersOf(piece).flatMap(face => pointsWithin(face)), ...cornerPlaces(piece)].some(p =>
      skin.isNear(p, 0.75 * wall),
    );
}

/** Where a flat open face goes over smoothly into a round one, the end of the wall is behind neither of them. */
function curtainsBelow(
  solid: KernelShape,
  open: readonly KernelShape[],
  face: KernelShape,
  wall: number,
): KernelShape[] {
  if (!isFlatFace(face)) return [];
  const { n } = planeOfFace(face);
  const neighbours = facesByEdge(solid);
  const runsOn = (edge: KernelShape) =>
    neighbours
      .get(edge)!
      .some(
        other =>
          !open.includes(other) &&
          bulgeOf(other) > wall + 1e-6 &&
          isSeamless(turnAt(edge, 0.5, [other, face])),
      );
  return edgesOf(face)
    .filter(runsOn)
    .map(edge => extrude(edge, scale(n, -wall)));
}

function surfacesBehind(
  faces: readonly KernelShape[],
  depth: number,
  box: Bounds,
  mark: string,
  beyond = Infinity,
): KernelShape[] {
  const alike = new Map<string, KernelShape[]>();
  faces.forEach((face, i) => {
    const key = roundKey(face) || String(i);
    alike.set(key, [...(alike.get(key) ?? []), face]);
  });
  return [...alike.values()].flatMap(same => {
    const sheet = surfaceBehind(same[0], depth, shared(box, roughBounds(compound(same)), beyond));
    if (!sheet) return [];
    return named(sheet, same, mark);
  });
}

function named(sheet: KernelShape, old: readonly KernelShape[], mark: string): KernelShape {
  const names = old.flatMap(originsOf).map(origin => ({ ...origin, name: origin.name + mark }));
  if (names.length) for (const face of facesOf(sheet)) giveOrigins(face, names);
  return sheet;
}

/** What two boxes have in common, the second one made larger. */
const shared = ([min, max]: Bounds, [low, high]: Bounds, room: number): Bounds => [
  min.map((v, i) => Math.max(v, low[i] - room)) as Vec3,
  max.map((v, i) => Math.min(v, high[i] + room)) as Vec3,
];

/** Tells of pieces between the sides of a wall whether they belong to it. A positive wall grows inwards. */
function withinWall(
  kept: readonly KernelShape[],
  open: readonly KernelShape[],
  wall: number,
  closely = false,
): (piece: KernelShape) => boolean {
  const skin = compound(kept);
  const reach = 0.99 * Math.abs(wall);
  const ends = open.map(face => endOfWall(face, 1.5 * Math.abs(wall)));
  const isInFrontOf = (face: KernelShape, p: Vec3) => {
    const { distance, a } = nearestTo(face, p);
    return distance < reach && wall * dot(sub(a, p), normalAt(face, a)) > -1e-6;
  };
  const isBehind = (p: Vec3) => {
    const { distance, a } = nearestTo(skin, p);
    if (distance >= reach || ends.some(isPast => isPast(a, p))) return false;
    // Through an open face the back of another one can be near.
    return kept.some(face => isInFrontOf(face, p));
  };
  const known = new Map<number, boolean>();
  const once = (id: number, look: () => boolean): boolean => {
    if (!known.has(id)) known.set(id, look());
    return known.get(id)!;
  };
  const isOfWall = (face: KernelShape) => {
    const [p] = pointsWithin(face);
    // A sliver may have no triangles. The rest of its piece tells as much.
    return !!p && (distanceTo(skin, p) < 1e-6 || isBehind(p));
  };
  return piece =>
    bordersOf(piece).some(face => once(hashOf(face), () => isOfWall(face))) ||
    cornersAround(piece).some(({ id, p }) => once(id, () => isBehind(p))) ||
    (closely && edgesOf(piece).some(edge => once(hashOf(edge), () => pointsOnEdge(edge, [0.25, 0.5, 0.75]).some(isBehind)))); // biome-ignore format: one test
}

/** A wall ends in the plane of an open face, also where it leans over it. */
function endOfWall(face: KernelShape, near: number): (foot: Vec3, p: Vec3) => boolean {
  const rim = compound(edgesOf(face));
  const plane = isFlatFace(face) ? planeOfFace(face) : null;
  const side = (p: Vec3) => dot(sub(p, plane!.o), plane!.n);
  return (foot, p) => {
    const gap = distanceTo(rim, foot);
    if (gap < 1e-4) return true;
    return !!plane && (Math.abs(side(p)) < 1e-4 || side(foot) * side(p) < 1e-7) && gap < near;
  };
}

/** The faces around a piece, without surfaces that ended within it and were left standing there. */
function bordersOf(piece: KernelShape): KernelShape[] {
  const { TopAbs_INTERNAL } = oc().TopAbs_Orientation;
  return facesOf(piece).filter(face => face.wrapped.Orientation() !== TopAbs_INTERNAL);
}

/** Without those of lines where a surface ends: the kernel may hang them on a piece that they are not part of. */
const cornersAround = (piece: KernelShape) =>
  bordersOf(piece).flatMap(face => linesOf(face).flatMap(({ edge, way }) => (way ? cornersOf(edge) : [])));

/** Pieces that share their faces, as one solid or several. */
function united(pieces: readonly KernelShape[], keepsSeams = false): KernelShape {
  const faces = pieces.flatMap(bordersOf);
  const uses = new Map<number, number>();
  for (const face of faces) uses.set(hashOf(face), (uses.get(hashOf(face)) ?? 0) + 1);
  const rough = solidsAround(bareFaces(faces.filter(face => uses.get(hashOf(face)) === 1)));
  // A merger that fails spoils the faces that it was given, and those that share their edges.
  const merged = !keepsSeams && attempt(() => mergeFacesOfCopy(rough));
  return merged && isValid(merged) ? merged : rough;
}
