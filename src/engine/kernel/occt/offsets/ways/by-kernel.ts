// The kernel's own wall. It makes one also where none fits, without an error: too thick a wall gives the solid back as it was,
// or cavities turned inside out. So each result is measured.
import { add, dot, scale, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { common, cut, fuse } from '../../boolean';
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
} from '../../build';
import { areaOfFace, distance, distanceTo, FEW_FACES, plainSign, volume } from '../../measure';
import { pointsWithin } from '../../meshing';
import { carry, giveOrigins, nameNew, originsOf } from '../../names';
import { attempt, KernelFailure, oc, scoped, withPatience } from '../../runtime';
import {
  bulgeOf,
  edgesOf,
  facesByEdge,
  facesOf,
  isFlatFace,
  isKind,
  isSeamless,
  isValid,
  listOf,
  partsOf,
  placeOfVertex,
  planeOfFace,
  surfaceKey,
  surfaceType,
  turnAt,
  unpack,
  wiresOfFace,
  wrap,
} from '../../shape';
import { carvedWall, isFreeForm } from '../carved/carve';
import { finless, hasKeenCorner } from '../carved/lips';
import { slopesAround } from '../proof/flat-borders';
import { isWall, proved } from '../proof/plain-wall';
import { endAtCorners } from '../proof/edge-ends';
import type { Wanted } from '../proof/proof';
import { bendsTightly } from '../rebuilt/parallel';
import type { Asked } from './asked';
import { endedAtRims } from './loose-rims';
import { isWhole, openedThrough, under } from './through-flats';
import { roundUnderNeck } from './under-neck';

const NO_ROOM = 'the wall does not fit into the solid';

/** Asked to make a round smaller than nothing, the kernel fails, crashes or never ends. */
export const isTooTight = ({ solid, open, wall }: Wanted): boolean =>
  facesOf(solid).some(face => !open.includes(face) && bulgeOf(face) < wall + 1e-6);

/** With round corners outside where the kernel finds such. */
export function byOffset(asked: Asked): KernelShape {
  const { solid, open, reach, wall } = asked;
  if (isTooTight(asked)) throw new KernelFailure(NO_ROOM);
  if (!open.length) return closedShell(asked);
  const through =
    foldsAtFlat(asked) &&
    attempt(() => openedThrough(solid, open, reach, fewer => byOffset({ ...asked, open: fewer })));
  if (through) return through;
  const round = byCorners(asked, [['Arc', false]]);
  if (round) return round;
  // Round outer corners do not work out beside inner corners. Sharp ones do, but beside free-form faces
  // these fail too, after half a minute.
  if (isFreeForm(solid)) return byCorners(asked, [['Arc', true]]) ?? openedShell(asked);
  const sharp = () => byCorners(asked, [['Intersection', false], ['Intersection', true]]); // biome-ignore format: one list
  if (!(wall > 0 && hasKeenCorner(solid, open))) return sharp() ?? openedShell(asked);
  return finless(solid, open, wall, withoutFins(asked) ?? sharp() ?? openedShell(asked));
}

/** Some seconds. */
const PATIENCE = 300_000;

/** True corners would stand far into the hollow. Where the wall is as thick as a ledge is wide, only carving gives round ones. */
const withoutFins = (asked: Asked): KernelShape | undefined =>
  byCorners(asked, [['Arc', true]]) ??
  attempt(() => withPatience(PATIENCE, () => carvedWall(asked.solid, asked.open, asked.reach, [{}]))) ??
  roundUnderNeck(asked);

/** Outer corners round or sharp, and whether faces are crossed with all others, as behind a boss that stands on a round. */
type Corners = [corners: 'Arc' | 'Intersection', crossing: boolean];

/** Ten times what a wall takes that works out; twice that for one without an opening. */
export function enoughFor(shape: KernelShape): number {
  const edges = edgesOf(shape).length;
  return 30_000 + 1000 * edges + 5 * edges * edges;
}

export function byCorners(wanted: Wanted, ways: readonly Corners[]): KernelShape | undefined {
  const { solid, open } = wanted;
  // A face without a corner around it the kernel leaves closed, unless it is a piece of an opening.
  const planes = new Set(open.map(surfaceKey));
  if (planes.size === open.length && open.some(face => isFlatFace(face) && slopesAround(solid, face).every(isSeamless))) return undefined; // biome-ignore format: one test
  for (const way of ways) {
    const hollow = attempt(() => withPatience(enoughFor(solid), () => thickSolid(wanted, ...way)));
    if (hollow && isWall(wanted, hollow)) return refitted(hollow);
  }
  return undefined;
}

/** The solids inside the outer and the inner side of a closed wall. */
function skinsOf({ solid, wall }: Wanted, crossing: boolean): [outer: KernelShape, inner: KernelShape] {
  const made = () => refitted(endedAtRims(offsetSheet(solid, -wall, false, '>in', crossing)));
  const other = attempt(() => withPatience(2 * enoughFor(solid), made));
  const [outer, inner] = wall > 0 ? [solid, other] : [other, solid];
  if (!outer || !inner || !(volume(inner) > 0)) throw new KernelFailure(NO_ROOM);
  return [outer, inner];
}

/**
 * Whether the rounded edge of a flat face is smaller than the wall, beside a free form. The other side of a closed wall turns
 * back on itself there, and the kernel leaves it so.
 */
const foldsAtFlat = ({ solid, reach }: Wanted): boolean =>
  isFreeForm(solid) &&
  [...facesByEdge(solid)].some(([edge, sides]) => {
    const [flat, round] = [isFlatFace, isSpline].map(is => sides.find(is));
    if (!flat || !round) return false;
    return turnAt(edge, 0.5, [round, flat]) > 0.999 && bendsTightly(round, reach);
  });
const isSpline = (face: KernelShape): boolean => surfaceType(face) === 'BSPLINE_SURFACE';

/** An open wall has a true corner behind such a round: it is opened elsewhere, and closed again. */
function withLid(asked: Asked): KernelShape {
  const { solid, wall } = asked;
  const ends = facesOf(solid).filter(face => isFlatFace(face) && !slopesAround(solid, face).some(isSeamless));
  for (const end of wall > 0 ? ends : []) {
    const cup = attempt(() => byOffset({ ...asked, open: [end] }));
    const lid = cup && extrude(end, scale(planeOfFace(end).n, -wall));
    const closed = lid && attempt(() => proved(asked, fuse([cup, common(solid, [lid])])));
    if (closed) return closed;
  }
  throw new KernelFailure(NO_ROOM);
}

export function closedShell(asked: Asked, crossing = false): KernelShape {
  if (foldsAtFlat(asked)) return withLid(asked);
  const { wall } = asked;
  const [outer, inner] = skinsOf(asked, crossing);
  if (wall > 0 && isSetIn(outer, inner, wall)) return withCavity(outer, inner);
  const hollow = cut(outer, [inner]);
  const rest = volume(outer) - volume(inner);
  if (Math.abs(volume(hollow) - rest) > 1e-6 * rest) throw new KernelFailure(NO_ROOM);
  return proved(asked, hollow);
}

/**
 * Whether the inner skin is that of a solid with flat faces and no inner corners, set in by so much: what closes, has its
 * faces in those planes and its corners behind all of them can be nothing else.
 */
function isSetIn(outer: KernelShape, inner: KernelShape, wall: number): boolean {
  const [old, made] = [outer, inner].map(facesOf);
  if (old.length > FEW_FACES || ![...old, ...made].every(isFlatFace)) return false;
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

/**
 * Whether the cavity behind flat faces can be opened straight through the wall: where a face goes over
 * into a rounding without an edge to see, and, with the wall inside, also at right angles.
 */
function opensStraight({ solid, open, wall }: Wanted): boolean {
  if (open.some(face => !isFlatFace(face))) return false;
  const slopes = open.flatMap(face => slopesAround(solid, face));
  return (
    slopes.some(isSeamless) &&
    slopes.every(slope => isSeamless(slope) || (wall > 0 && Math.abs(slope) < 1e-6))
  );
}

/**
 * The kernel cannot open a face beside a rounding, but the cavity can be drawn out through the wall, one face after
 * the other: where two of them meet, the second takes the end of the first along.
 */
export function openedShell(wanted: Wanted, crossing = false): KernelShape {
  const { solid, open, wall } = wanted;
  if (!opensStraight(wanted)) throw new KernelFailure(NO_ROOM);
  const [outer, inner] = skinsOf(wanted, crossing);
  const through = Math.abs(wall);
  const cavity = open.reduce((core, face) => {
    const { n } = planeOfFace(face);
    const ways = behind(core, face, Math.max(wall, 0)).map(end => extrude(end, scale(n, through)));
    const own = isWhole(solid, open, face) ? ways : ways.map(way => common(way, [under(face, through)]));
    return fuse([core, ...own]);
  }, inner);
  const hollow = attempt(() => around(outer, cavity, open.length)) ?? cut(outer, [cavity]);
  const rest = volume(outer) - volume(cavity);
  if (!(rest > 0) || Math.abs(volume(hollow) - rest) > 1e-6 * rest) throw new KernelFailure(NO_ROOM);
  return proved(wanted, hollow);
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

const thickSolid = ({ solid, open, wall }: Wanted, ...[corners, crossing]: Corners): KernelShape =>
  scoped(keep => {
    const k = oc();
    const builder = keep(new k.BRepOffsetAPI_MakeThickSolid());
    builder.MakeThickSolidByJoin(
      solid.wrapped,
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
    if (facesOf(hollow).every(face => facesOf(solid).includes(face) || isFilled(face)))
      throw new KernelFailure(NO_ROOM);
    const made = carry(inOrder(hollow), [solid], builder, '>in');
    return endedAtRims(isKind(made, 'solid') && plainSign(made) > 0 ? made : rightWayOut(made));
  });
