// Solids hollowed out. The kernel makes a wall also where none fits, without an error: too thick a
// wall gives the solid back as it was, or cavities turned inside out. So each result is measured.
import { add, dist, dot, near3, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { common, cut, fuse } from '../boolean';
import {
  extrude,
  faceIn,
  inOrder,
  isClosed,
  offsetSheet,
  refitted,
  rightWayOut,
  sew,
  solidInside,
  withCavity,
} from '../build';
import {
  areaOfFace,
  distance,
  distanceTo,
  FEW,
  gapToBounds,
  plainSign,
  roughArea,
  roughBounds,
  roughVolume,
  volume,
} from '../measure';
import {
  bulgeOf,
  compound,
  edgesOf,
  faceCentre,
  facesByEdge,
  facesOf,
  isFlatFace,
  isInner,
  isKind,
  isPole,
  isValid,
  listOf,
  normalAt,
  parameterRange,
  partsOf,
  placeOfVertex,
  planeOfFace,
  pointOnEdge,
  segmentOf,
  surfaceKey,
  surfacePoints,
  surfaceType,
  tangentPlane,
  unpack,
  wireCount,
  wiresOfFace,
  wrap,
} from '../shape';
import { attempt, KernelFailure, oc, orElse, scoped, withPatience } from '../runtime';
import { carvedWall, isFreeForm } from './carved/carve';
import { isSmooth, slopesAround } from './proof/flat-borders';
import { wallAround } from './ways/grown';
import { hollowQuilt, isQuilt } from './carved/patch-wall';
import { carry, giveOrigins, isMaking, madeBy, nameNew, originsOf } from '../names';
import { bendsTightly } from './rebuilt/parallel';
import { provenWall } from './rebuilt/rebuilt';
import { finless, hasKeenCorner } from './carved/lips';
import { endedAtRims } from './ways/loose-rims';
import { hasSideInWall } from './proof/merged-walls';
import {
  cornersOf,
  endAtCorners,
  heightOver,
  isPlain,
  reachEdges,
  type Reach,
  wallProof,
} from './proof/proof';
import { isWhole, openedThrough, under } from './ways/through-flats';
import { pointsWithin } from '../meshing';
import { wallUnderNeck } from './ways/under-neck';

const NO_ROOM = 'the wall does not fit into the solid';

/**
 * Leaves a wall and opens the given faces of a solid; without any it stays closed. A positive wall grows inwards.
 */
export function shell(solid: KernelShape, open: readonly KernelShape[], wall: number): KernelShape {
  const reach = { inwards: Math.max(wall, 0), outwards: Math.max(-wall, 0) };
  if (isQuilt(solid)) return hollowQuilt(solid, open, reach);
  const proven = () => provenWall(solid, open, reach);
  if (!isFreeForm(solid))
    return orElse(
      () => byOffset(solid, open, wall),
      failure => {
        const rebuilt = facesOf(solid).every(isFlatFace) && proven();
        if (rebuilt) return rebuilt;
        throw failure;
      },
    );
  const underNeck = () => wall > 0 && hasKeenCorner(solid, open) && roundUnderNeck(solid, open, wall);
  if (hasFreeNeighbours(solid)) {
    const made = underNeck() || proven() || provenWall(solid, open, reach, true);
    if (made) return finless(solid, open, wall, made);
    throw new KernelFailure('the wall does not close');
  }
  const rebuilt = proven();
  if (!rebuilt)
    return orElse(
      () => byOffset(solid, open, wall),
      failure => {
        const made = underNeck();
        if (made) return made;
        throw failure;
      },
    );
  const exact = attempt(() => withPatience(PATIENCE, () => byOffset(solid, open, wall)));
  if (!exact || !isValid(exact)) return underNeck() || finless(solid, open, wall, rebuilt);
  const goesRound = () => wall > 0 && volume(exact) < volume(rebuilt) && hasKeenCorner(solid, open);
  return (isSameWall(exact, rebuilt) || goesRound()) && wallProof(solid, open, reach).holds(exact)
    ? exact
    : underNeck() || finless(solid, open, wall, rebuilt);
}

function roundUnderNeck(
  solid: KernelShape,
  open: readonly KernelShape[],
  wall: number,
): KernelShape | undefined {
  const make = () => wallUnderNeck(solid, open, wall, (neck, ends) => shell(neck, ends, wall));
  const made = attempt(() => (isMaking() ? madeBy('neck', {}, make) : make()));
  const proof = wallProof(solid, open, { inwards: wall, outwards: 0 });
  return made && isValid(made) && proof.holds(made) ? made : undefined;
}

/** A second or so. */
const PATIENCE = 100_000;

/** A rebuilt wall is right to some micrometres, the kernel's own is exact, or else plainly wrong. */
const isSameWall = (exact: KernelShape, rebuilt: KernelShape): boolean =>
  Math.abs(volume(exact) / volume(rebuilt) - 1) < 1e-3;

/** Where free-form faces lie side by side, the kernel's own way ends in a crash, or leaves its memory in disorder. */
const hasFreeNeighbours = (shape: KernelShape): boolean =>
  [...facesByEdge(shape).values()].some(
    faces => faces.length > 1 && faces.every(face => surfaceType(face) === 'BSPLINE_SURFACE'),
  );

/** Asked to make a round smaller than nothing, the kernel fails, crashes or never ends. */
const isTooTight = (shape: KernelShape, open: readonly KernelShape[], wall: number): boolean =>
  facesOf(shape).some(face => !open.includes(face) && bulgeOf(face) < wall + 1e-6);

/** The kernel's own ways. */
function byOffset(shape: KernelShape, open: readonly KernelShape[], wall: number): KernelShape {
  if (isTooTight(shape, open, wall)) throw new KernelFailure(NO_ROOM);
  if (!open.length) return closedShell(shape, wall);
  const reach = { inwards: Math.max(wall, 0), outwards: Math.max(-wall, 0) };
  const through =
    foldsAtFlat(shape, wall) &&
    attempt(() => openedThrough(shape, open, reach, fewer => byOffset(shape, fewer, wall)));
  if (through) return through;
  const round = byWays(shape, open, wall, [['Arc', false]]);
  if (round) return round;
  // Round outer corners do not work out beside inner corners. Sharp ones do, but beside free-form faces
  // these fail too, after half a minute.
  if (isFreeForm(shape)) return byWays(shape, open, wall, [['Arc', true]]) ?? openedShell(shape, open, wall);
  const sharp = () => byWays(shape, open, wall, [['Intersection', false], ['Intersection', true]]); // biome-ignore format: one list
  if (!(wall > 0 && hasKeenCorner(shape, open))) return sharp() ?? openedShell(shape, open, wall);
  const made = withoutFins(shape, open, wall) ?? sharp() ?? openedShell(shape, open, wall);
  return finless(shape, open, wall, made);
}

/** True corners would stand far into the hollow. Where the wall is as thick as a ledge is wide, only carving gives round ones. */
const withoutFins = (
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
): KernelShape | undefined =>
  byWays(shape, open, wall, [['Arc', true]]) ??
  attempt(() =>
    withPatience(3 * PATIENCE, () => carvedWall(shape, open, { inwards: wall, outwards: 0 }, [{}])),
  ) ??
  roundUnderNeck(shape, open, wall);

/** Outer corners round or sharp, and whether faces are crossed with all others, as behind a boss that stands on a round. */
type Way = [corners: 'Arc' | 'Intersection', crossing: boolean];

/** Ten times what a wall takes that works out; twice that for one without an opening. */
function enoughFor(shape: KernelShape): number {
  const edges = edgesOf(shape).length;
  return 30_000 + 1000 * edges + 5 * edges * edges;
}

function byWays(
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  ways: readonly Way[],
): KernelShape | undefined {
  // A face without a corner around it the kernel leaves closed, unless it is a piece of an opening.
  const planes = new Set(open.map(surfaceKey));
  if (planes.size === open.length && open.some(face => isFlatFace(face) && slopesAround(shape, face).every(isSmooth))) return undefined; // biome-ignore format: one test
  for (const way of ways) {
    const hollow = attempt(() => withPatience(enoughFor(shape), () => thickSolid(shape, open, wall, ...way)));
    if (hollow && isWall(shape, open, wall, hollow)) return refitted(hollow);
  }
  return undefined;
}

/**
 * A wall whose faces need all be crossed with each other. What the kernel did before changes by a fifth how long it takes, and
 * now and then whether it finds round corners: around a solid the edges decide whether sharp ones are looked for first.
 */
export function crossedWall(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  // Of two mirror images, the kernel may find the wall of one only between surfaces without an end.
  const ways = reach.outwards ? [{}] : [{}, { throughout: true }];
  const sharp = () => attempt(() => withPatience(AMPLE, () => carvedWall(shape, open, reach, ways)));
  const canBeSharp = !reach.outwards || smoothEdges(shape) < MANY_SMOOTH;
  const isSharpFirst = reach.outwards > 0 && canBeSharp && edgesOf(shape).length <= MANY;
  const first = isSharpFirst && sharp();
  if (first) return first;
  const round = attempt(() => withPatience(2 * enoughFor(shape), () => crossed(shape, open, reach)));
  if (round && wallProof(shape, open, reach).holds(round))
    return (canBeSharp && !isSharpFirst && goesAroundEdges(shape, reach) && sharp()) || round;
  return (reach.outwards && roundAround(shape, open, reach)) || carvedWall(shape, open, reach);
}

/** Half as much again as any sharp wall around a solid with few edges took. */
const AMPLE = 450_000;
/** Sharp corners around a solid with more edges take seconds. */
const MANY = 50;
/** Among so many edges that are rounded off, no sharp corners are found. */
const MANY_SMOOTH = 24;

/** Without an edge that faces away from it, a wall has no corner that could be round or sharp. */
const goesAroundEdges = (shape: KernelShape, { inwards }: Reach): boolean =>
  [...facesByEdge(shape)].some(([edge, [a, b]]) => {
    if (!b || isPole(edge)) return false;
    const p = pointOnEdge(edge, 0.5);
    return !isSmooth(dot(normalAt(a, p), normalAt(b, p))) && isInner(shape, edge) === inwards > 0;
  });

const smoothEdges = (shape: KernelShape): number =>
  [...facesByEdge(shape)].filter(([edge, [a, b]]) => {
    if (!b || isPole(edge)) return false;
    const p = pointOnEdge(edge, 0.5);
    return isSmooth(dot(normalAt(a, p), normalAt(b, p)));
  }).length;

function roundAround(
  shape: KernelShape,
  open: readonly KernelShape[],
  reach: Reach,
): KernelShape | undefined {
  if (isTooTight(shape, open, -reach.outwards)) return undefined;
  const round = attempt(() => withPatience(4 * enoughFor(shape), () => wallAround(shape, open, reach.outwards))); // biome-ignore format: one line
  return round && isValid(round) && wallProof(shape, open, reach).holds(round) ? round : undefined;
}

function crossed(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  const wall = reach.inwards - reach.outwards;
  if (isTooTight(shape, open, wall)) throw new KernelFailure(NO_ROOM);
  if (!open.length) return closedShell(shape, wall, true);
  return byWays(shape, open, wall, [['Arc', true]]) ?? openedShell(shape, open, wall, true);
}

/** The solids inside the outer and the inner side of a closed wall. */
function skinsOf(
  shape: KernelShape,
  wall: number,
  crossing = false,
): [outer: KernelShape, inner: KernelShape] {
  const made = () => refitted(endedAtRims(offsetSheet(shape, -wall, false, '>in', crossing)));
  const other = attempt(() => withPatience(2 * enoughFor(shape), made));
  const [outer, inner] = wall > 0 ? [shape, other] : [other, shape];
  if (!outer || !inner || !(volume(inner) > 0)) throw new KernelFailure(NO_ROOM);
  return [outer, inner];
}

/**
 * Whether the rounded edge of a flat face is smaller than the wall, beside a free form. The other side of a closed wall turns
 * back on itself there, and the kernel leaves it so.
 */
const foldsAtFlat = (shape: KernelShape, wall: number): boolean =>
  isFreeForm(shape) &&
  [...facesByEdge(shape)].some(([edge, sides]) => {
    const [flat, round] = [isFlatFace, isSpline].map(is => sides.find(is));
    if (!flat || !round) return false;
    const p = pointOnEdge(edge, 0.5);
    const reach = { inwards: Math.max(wall, 0), outwards: Math.max(-wall, 0) };
    return dot(normalAt(round, p), normalAt(flat, p)) > 0.999 && bendsTightly(round, reach);
  });
const isSpline = (face: KernelShape): boolean => surfaceType(face) === 'BSPLINE_SURFACE';

/** An open wall has a true corner behind such a round: it is opened elsewhere, and closed again. */
function withLid(shape: KernelShape, wall: number): KernelShape {
  const ends = facesOf(shape).filter(face => isFlatFace(face) && !slopesAround(shape, face).some(isSmooth));
  for (const end of wall > 0 ? ends : []) {
    const cup = attempt(() => byOffset(shape, [end], wall));
    const lid = cup && extrude(end, scale(planeOfFace(end).n, -wall));
    const closed = lid && attempt(() => proved(shape, [], wall, fuse([cup, common(shape, [lid])])));
    if (closed) return closed;
  }
  throw new KernelFailure(NO_ROOM);
}

function closedShell(shape: KernelShape, wall: number, crossing = false): KernelShape {
  if (foldsAtFlat(shape, wall)) return withLid(shape, wall);
  const [outer, inner] = skinsOf(shape, wall, crossing);
  if (wall > 0 && isSetIn(outer, inner, wall)) return withCavity(outer, inner);
  const hollow = cut(outer, [inner]);
  const rest = volume(outer) - volume(inner);
  if (Math.abs(volume(hollow) - rest) > 1e-6 * rest) throw new KernelFailure(NO_ROOM);
  return proved(shape, [], wall, hollow);
}

/**
 * Whether the inner skin is that of a solid with flat faces and no inner corners, set in by so much: what closes, has its
 * faces in those planes and its corners behind all of them can be nothing else.
 */
function isSetIn(outer: KernelShape, inner: KernelShape, wall: number): boolean {
  const [old, made] = [outer, inner].map(facesOf);
  if (old.length > FEW || ![...old, ...made].every(isFlatFace)) return false;
  const isOne = (skin: KernelShape) => partsOf(skin, 'shell').length === 1 && isClosed(partsOf(skin, 'shell')[0]); // biome-ignore format: one test
  const planes = old.map(planeOfFace);
  const liesBehind = (skin: KernelShape, depth: number) => {
    const corners = partsOf(skin, 'vertex').map(placeOfVertex);
    return planes.every(({ o, n }) => corners.every(p => dot(sub(o, p), n) > depth - 1e-6));
  };
  return (
    [outer, inner].every(isOne) &&
    liesBehind(outer, 0) &&
    liesBehind(inner, wall) &&
    made
      .map(planeOfFace)
      .every(({ o, n }) =>
        planes.some(old => dot(old.n, n) > 1 - 1e-9 && Math.abs(dot(sub(old.o, o), n) - wall) < 1e-6),
      ) &&
    endAtCorners(edgesOf(inner)) &&
    isValid(inner)
  );
}

/** The volumes agree also where the other skin is no skin at all. */
function proved(
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  hollow: KernelShape,
): KernelShape {
  const reach = { inwards: Math.max(wall, 0), outwards: Math.max(-wall, 0) };
  const isWhole = (isValid(hollow) || !isValid(shape)) && !hasSideInWall(keptOf(shape, open), wall, hollow);
  const isPlain = () =>
    endAtCorners(edgesOf(hollow)) &&
    reachEdges(facesOf(hollow)) &&
    keepsDistance(shape, open, wall, hollow, beforeOpening(open)) &&
    isUsual(shape, open, wall, hollow);
  if (!isWhole || !(isPlain() || wallProof(shape, open, reach).holds(hollow)))
    throw new KernelFailure('the wall does not close');
  return hollow;
}

/**
 * Whether the cavity behind flat faces can be opened straight through the wall: where a face goes over
 * into a rounding without an edge to see, and, with the wall inside, also at right angles.
 */
function opensStraight(shape: KernelShape, open: readonly KernelShape[], wall: number): boolean {
  if (open.some(face => surfaceType(face) !== 'PLANE')) return false;
  const slopes = open.flatMap(face => slopesAround(shape, face));
  return (
    slopes.some(isSmooth) && slopes.every(slope => isSmooth(slope) || (wall > 0 && Math.abs(slope) < 1e-6))
  );
}

/**
 * The kernel cannot open a face beside a rounding, but the cavity can be drawn out through the wall, one face after
 * the other: where two of them meet, the second takes the end of the first along.
 */
function openedShell(
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  crossing = false,
): KernelShape {
  if (!opensStraight(shape, open, wall)) throw new KernelFailure(NO_ROOM);
  const [outer, inner] = skinsOf(shape, wall, crossing);
  const through = Math.abs(wall);
  const cavity = open.reduce((core, face) => {
    const { n } = planeOfFace(face);
    const ways = behind(core, face, Math.max(wall, 0)).map(end => extrude(end, scale(n, through)));
    const own = isWhole(shape, open, face) ? ways : ways.map(way => common(way, [under(face, through)]));
    return fuse([core, ...own]);
  }, inner);
  const hollow = attempt(() => around(outer, cavity, open.length)) ?? cut(outer, [cavity]);
  const wanted = volume(outer) - volume(cavity);
  if (!(wanted > 0) || Math.abs(volume(hollow) - wanted) > 1e-6 * wanted) throw new KernelFailure(NO_ROOM);
  return proved(shape, open, wall, hollow);
}

/**
 * A solid less a cavity that comes to its skin all over flat faces, or in their middle: put together from the faces of both, in a
 * third of the time that cutting takes.
 */
function around(outer: KernelShape, cavity: KernelShape, mouths: number): KernelShape {
  const flat = new Map(facesOf(outer).filter(isFlatFace).map(face => [surfaceKey(face), face])); // biome-ignore format: one map
  const ends = facesOf(cavity).filter(face => isFlatFace(face) && flat.has(surfaceKey(face)));
  const open = ends.map(end => flat.get(surfaceKey(end))!);
  const wires = [...ends, ...open].map(wiresOfFace);
  if (new Set(open).size !== mouths || ends.length !== mouths || wires.some(({ holes }) => holes.length))
    throw new KernelFailure('the openings run into each other');
  for (const part of [outer, cavity]) nameNew(part);
  const rims = open.flatMap((face, i) => {
    const [small, large] = [wires[i].outer, wires[mouths + i].outer];
    if (Math.abs(areaOfFace(face) - areaOfFace(ends[i])) < 1e-6 * areaOfFace(face)) return [];
    if (distance(small, large) < 1e-3) throw new KernelFailure('the opening comes to the edge of its face');
    const rim = faceIn(large, [small]);
    giveOrigins(rim, originsOf(face));
    return rim;
  });
  const whole = [outer, cavity].flatMap(part => facesOf(part).filter(face => !open.includes(face) && !ends.includes(face))); // biome-ignore format: one list
  const hollow = solidInside(sew([...whole, ...rims]));
  if (!isValid(hollow)) throw new KernelFailure('the wall does not close');
  return hollow;
}

/** The flat ends of the cavity under a face. Those under its neighbours in the same plane only touch it. */
function behind(core: KernelShape, face: KernelShape, depth: number): KernelShape[] {
  const { o, n } = planeOfFace(face);
  const up = scale(n, depth);
  const found = facesOf(core).filter(other => {
    if (!isFlatFace(other)) return false;
    const plane = planeOfFace(other);
    if (dot(plane.n, n) < 1 - 1e-6 || Math.abs(dot(sub(o, plane.o), n) - depth) > 1e-3) return false;
    return (
      pointsWithin(other, 3).some(p => distanceTo(face, add(p, up)) < 1e-3) ||
      pointsWithin(face, 3).some(p => distanceTo(other, sub(p, up)) < 1e-3)
    );
  });
  if (!found.length) throw new KernelFailure(NO_ROOM);
  return found;
}

const thickSolid = (
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  ...[corners, crossing]: Way
): KernelShape =>
  scoped(keep => {
    const k = oc();
    const builder = keep(new k.BRepOffsetAPI_MakeThickSolid());
    builder.MakeThickSolidByJoin(
      shape.wrapped,
      listOf(keep, open),
      -wall,
      1e-3,
      k.BRepOffset_Mode.BRepOffset_Skin,
      crossing,
      false,
      k.GeomAbs_JoinType[`GeomAbs_${corners}`],
      false,
      keep(new k.Message_ProgressRange()),
    );
    const hollow = unpack(wrap(builder.Shape()));
    // Mostly it gives up like this, and that is told before all its faces are named.
    const isFilled = (face: KernelShape) =>
      isFlatFace(face) && open.some(one => surfaceKey(one) === surfaceKey(face));
    if (facesOf(hollow).every(face => facesOf(shape).includes(face) || isFilled(face)))
      throw new KernelFailure(NO_ROOM);
    const made = carry(inOrder(hollow), [shape], builder, '>in');
    return endedAtRims(isKind(made, 'solid') && plainSign(made) > 0 ? made : rightWayOut(made));
  });

/** Roughly, and closely where that leaves open which one is larger, or whether there is anything. */
function weighedTogether(shape: KernelShape, hollow: KernelShape): number[] {
  const rough = [shape, hollow].map(roughVolume);
  const share = rough[1] / rough[0];
  return share > 0.05 && Math.abs(share - 1) > 0.05 ? rough : [shape, hollow].map(volume);
}

const keptOf = (shape: KernelShape, open: readonly KernelShape[]) =>
  facesOf(shape).filter(face => !open.includes(face));

/** Whether the new side of the wall keeps its distance from the old one. */
function isWall(
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  hollow: KernelShape,
): boolean {
  const [before, after] = weighedTogether(shape, hollow);
  if (!(after > 0) || Math.abs(after - before) < 1e-9 * before || (wall > 0 && after > before)) return false;
  if (facesOf(hollow).some(face => roughArea(face) < 1e-9)) return false; // nothing is left between two walls
  if (!isValid(hollow) && isValid(shape)) return false; // faces are missing
  if (open.some(face => isStillThere(face, hollow))) return false; // the cavity runs out through it
  const old = new Set(edgesOf(shape));
  if (!endAtCorners(edgesOf(hollow).filter(edge => !old.has(edge))) || !reachEdges(facesOf(hollow)))
    return false;
  if (!keepsDistance(shape, open, wall, hollow)) return false;
  if (hasSideInWall(keptOf(shape, open), wall, hollow)) return false;
  const reach = { inwards: Math.max(wall, 0), outwards: Math.max(-wall, 0) };
  return isUsual(shape, open, wall, hollow, after) || wallProof(shape, open, reach).holds(hollow);
}

const isOnRim = (open: readonly KernelShape[], p: Vec3) => open.some(face => heightOver(face, p) < 1e-4);

/** Where an edge leads straight out through an opening beside a rounding, it comes near to that: what counts is where it begins. */
const beforeOpening =
  (open: readonly KernelShape[]) =>
  (edge: KernelShape): Vec3 => {
    const [a, b] = segmentOf(edge) ?? [];
    if (a && isOnRim(open, a)) return b!;
    return b && isOnRim(open, b) ? a! : pointOnEdge(edge, 0.5);
  };

function keepsDistance(
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  hollow: KernelShape,
  placeOf = (edge: KernelShape) => pointOnEdge(edge, 0.5),
): boolean {
  const faces = facesOf(shape).filter(face => !open.includes(face));
  const kept = compound(faces);
  const least = Math.abs(wall) * 0.999 - 1e-3;
  const old = new Set(edgesOf(shape));
  let isTouching = false;
  const isFarEnough = edgesOf(hollow).every(edge => {
    if (old.has(edge)) return true;
    const p = placeOf(edge);
    // Nothing of a face lies nearer than the surface that it is part of, or than its box.
    const isFar = (face: KernelShape) =>
      (isPlain(face) && heightOver(face, p) >= least) || gapToBounds(roughBounds(face), p) >= least;
    if (isOnRim(open, p) || faces.every(isFar)) return true;
    const gap = distanceTo(kept, p);
    isTouching ||= gap < 1e-3;
    return gap < 1e-3 || gap >= least;
  });
  return isFarEnough && !(isTouching && liesOnSkin(faces, hollow));
}

/** Behind both sides of a web that is just as thick as the wall, the kernel puts the other side of each onto the other. */
function liesOnSkin(kept: readonly KernelShape[], hollow: KernelShape): boolean {
  const flats = kept.filter(isFlatFace);
  return facesOf(hollow).some(face => {
    if (!isFlatFace(face) || kept.includes(face)) return false;
    const { o, n } = planeOfFace(face);
    const level = flats.filter(one => dot(planeOfFace(one).n, n) > 1 - 1e-9 && heightOver(one, o) < 2e-3);
    return pointsWithin(face).some(p => level.some(one => distanceTo(one, p) < 2e-3));
  });
}

/** Whether a wall is plainly right: about as much as faces that thick weigh, and each of them there twice. */
function isUsual(
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
  hollow: KernelShape,
  weight = roughVolume(hollow),
): boolean {
  const faces = facesOf(shape).filter(face => !open.includes(face));
  const rough = Math.abs(wall) * faces.reduce((sum, face) => sum + roughArea(face), 0);
  return (
    eulerOf(facesOf(hollow)) === 2 * eulerOf(faces) &&
    Math.abs(weight - rough) < 0.5 * rough &&
    isMatched(faces, wall, hollow)
  );
}

/** Whether a flat face that was to be opened is there as before; of an open one at most the rim is left. */
function isStillThere(opened: KernelShape, hollow: KernelShape): boolean {
  if (!isFlatFace(opened)) return false;
  return facesOf(hollow).some(
    face =>
      isFlatFace(face) &&
      Math.abs(roughArea(face) - roughArea(opened)) < 1e-6 * roughArea(opened) &&
      surfaceKey(face) === surfaceKey(opened) &&
      near3(faceCentre(face), faceCentre(opened), 1e-4),
  );
}

/** Corners less edges plus faces: a wall has two sides, and a rim around each opening that counts for nothing. */
function eulerOf(skin: readonly KernelShape[]): number {
  const edges = [...new Set(skin.flatMap(edgesOf))].filter(edge => !isPole(edge));
  const holes = skin.reduce((sum, face) => sum + wireCount(face) - 1, 0);
  const corners = new Set(edges.flatMap(edge => cornersOf(edge).map(({ id }) => id)));
  return corners.size - edges.length + skin.length - holes;
}

/** Whether each face has another one on the other side of the wall, as is quickly seen. */
function isMatched(kept: readonly KernelShape[], wall: number, hollow: KernelShape): boolean {
  const old = new Set(kept);
  const made = facesOf(hollow).filter(face => !old.has(face));
  const [flat, curved] = [true, false].map(wanted => made.filter(face => isFlatFace(face) === wanted));
  const near = 1e-3 * Math.abs(wall);
  return kept.every(face => {
    if (isFlatFace(face)) return flat.some(other => isOtherSide(face, other, wall));
    const places = [0.3, 0.6].map(t => {
      const [u, v] = Object.values(parameterRange(face)).map(([from, to]) => from + (to - from) * t);
      const { o, n } = tangentPlane(face, u, v);
      return { u, v, p: add(o, scale(n, -wall)) };
    });
    // The kernel gives both sides the same parameters, mostly.
    const isBehind = (other: KernelShape) =>
      attempt(() => surfacePoints(other, at => places.every(({ u, v, p }) => dist(at(u, v), p) < near)));
    // A point in the middle of a round face has no nearest one on it.
    const isNear = (other: KernelShape) =>
      attempt(() => places.every(({ p }) => heightOver(other, p) < near));
    return curved.some(isBehind) || curved.some(isNear);
  });
}

function isOtherSide(face: KernelShape, other: KernelShape, wall: number): boolean {
  const [a, b] = [face, other].map(planeOfFace);
  return Math.sign(wall) * dot(a.n, b.n) < 1e-9 - 1 && Math.abs(dot(sub(a.o, b.o), a.n) - wall) < 1e-5;
}
