// Faces that a boolean left side by side on one surface become one face.
import { addTo } from '../../../../../base/maps';
import { dist, type Vec2, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { withWholeCaps } from './ball-poles';
import {
  areOneSurface,
  axisOfFace,
  bordersOf,
  compound,
  curveOnFace,
  curveType,
  edgesOf,
  facesByEdge,
  facesOf,
  isFlatFace,
  isValid,
  parameterRange,
  partsOf,
  pointAt,
  pointsOnEdge,
  solidsOf,
  isSameWall,
  surfaceKey,
  surfaceType,
  unpack,
  wrap,
} from '../../shape';
import { areaOfFace, distanceTo, roughBounds } from '../../measure';
import { onOneSurface } from './one-surface';
import { carryMerged } from '../../names';
import { hasLooseCorner } from '../../check';
import { attempt, KernelFailure, oc, scoped } from '../../runtime';
import { detached } from '../../build';
import { haveLineInCommon } from '../run/touching';
import { withWholeRings } from './whole-rings';

/**
 * Joins faces that came to lie side by side on one surface, so that two boxes in a row become one
 * box. Seams that an input had already stay: a face may have been split on purpose.
 */
export function mergeNewSeams(joined: KernelShape, inputs: readonly KernelShape[]): KernelShape | undefined {
  const result = withWholeCaps(withWholeRings(joined, inputs), inputs);
  const solids = solidsOf(result);
  // At a line where solids touch, the kernel sees the faces of both and joins none.
  if (haveLineInCommon(result) && solids.flatMap(facesOf).length === facesOf(result).length) {
    const merged = solids.map(solid => mergeNewSeams(solid, inputs));
    if (merged.every((one, i) => one === solids[i])) return result;
    return merged.every(one => one !== undefined) ? compound(merged) : undefined;
  }
  // Two faces met anew when one of them changed, or when each came from another input.
  const from = new Map(inputs.flatMap((input, i) => facesOf(input).map(face => [face, i] as const)));
  const surfaces = new Map<string, KernelShape[]>();
  for (const face of facesOf(result)) addTo(surfaces, surfaceKey(face), face);
  surfaces.delete('');
  const mayMerge = [...surfaces.values()].some(faces => {
    const sources = new Set(faces.map(face => from.get(face)));
    return faces.length > 1 && (sources.size > 1 || sources.has(undefined)) && haveCommonEdge(faces);
  });
  const isNew = (edge: KernelShape) => {
    const [a, b] = facesByEdge(result)
      .get(edge)!
      .map(face => from.get(face));
    return a === undefined || a !== b;
  };
  if (!mayMerge && !roundSeamsOf(result, isNew).length) return result;
  return attempt(() => {
    const kept = [...oldSeams(result, inputs), ...rimsOutOfLine(result)];
    const merged = mergeFaces(result, kept);
    const rings = linesOnWalls(merged).some(edge => !kept.includes(edge)) ? ringsOnWalls(merged) : [];
    return rings.length ? mergeFaces(merged, [...kept, ...rings]) : merged;
  });
}

/**
 * Pieces that solids were cut into, with their round faces whole: the kernel also cuts these where their surface closes. A
 * merger that fails has spoilt the pieces, so they are made `again` then.
 */
export function withWholeFaces(
  pieces: readonly KernelShape[],
  again: () => readonly KernelShape[],
  isMeant: IsOne = () => false,
): readonly KernelShape[] {
  const whole = pieces.map(cut => {
    if (cut.faceted) return cut;
    const piece = withWholeCaps(cut);
    const seams = [...seamsOf(piece), ...roundSeamsOf(piece)];
    const kept = seams.filter(edge => isMeant(edge) || !isWhereSurfaceCloses(edge, piece));
    if (kept.length === seams.length) return piece;
    const merged = attempt(() => mergeFaces(piece, [...kept, ...rimsOutOfLine(piece)]));
    return merged && isValid(merged) ? merged : undefined;
  });
  return whole.every(piece => piece !== undefined) ? whole : again();
}

/** Tells which lines of what was cut were drawn by the tool, or parted faces before: not those at which a surface closes. */
export function linesMeant(before: KernelShape, tool: KernelShape): IsOne {
  const closing = [...facesByEdge(before)].filter(([, faces]) => faces.length === 1).map(([edge]) => edge);
  const skin = compound(facesOf(tool));
  return edge => !closing.some(line => line === edge || liesAlong(edge, line)) || liesAlong(edge, skin);
}

/** Lines that the inputs had, and what is left of one that was cut across. */
function oldSeams(result: KernelShape, inputs: readonly KernelShape[]): KernelShape[] {
  const allOf = (shape: KernelShape) =>
    [...seamsOf(shape), ...roundSeamsOf(shape)].filter(edge => !isWhereSurfaceCloses(edge, shape));
  const old = inputs.flatMap(allOf);
  if (!old.length) return [];
  const there = new Set(old);
  const isPart = (edge: KernelShape) => !there.has(edge) && old.some(was => liesAlong(edge, was));
  return [...old, ...allOf(result).filter(isPart)];
}

function liesAlong(edge: KernelShape, other: KernelShape): boolean {
  const [min, max] = roughBounds(other);
  const isNear = (p: Vec3) => p.every((v, i) => v > min[i] - 1e-3 && v < max[i] + 1e-3);
  const points = pointsOnEdge(edge, [0.1, 0.5, 0.8]);
  return points.every(isNear) && points.every(p => distanceTo(other, p) < 1e-5);
}

/** The kernel cuts a face there that goes on beyond. Nobody meant to part it. */
const isWhereSurfaceCloses = (edge: KernelShape, shape: KernelShape): boolean =>
  facesByEdge(shape)
    .get(edge)!
    .every(face => oc().BRep_Tool.IsClosed(edge.wrapped, face.wrapped));

/** Of a round wall in quarters, around and along, the kernel joins none unless a ring stays between them. */
const ringsOnWalls = (shape: KernelShape) => seamsOnWalls(shape, 'CIRCLE');
const linesOnWalls = (shape: KernelShape) => seamsOnWalls(shape, 'LINE');
const seamsOnWalls = (shape: KernelShape, type: string): KernelShape[] =>
  seamsOf(shape).filter(
    edge => curveType(edge) === type && surfaceType(facesByEdge(shape).get(edge)![0]) === 'CYLINDRE',
  );

/**
 * Where a round wall meets a ring of several pieces, and closes at a line that goes on in none of the ring's. The kernel
 * would take the way from line to line for one straight edge, with corners as large as the wall, in the solids that went in
 * as well, and later find nothing of what lies there.
 */
function rimsOutOfLine(shape: KernelShape): KernelShape[] {
  const facesAt = (edge: KernelShape) => facesByEdge(shape).get(edge)!;
  const cornersOf = (edges: readonly KernelShape[]) =>
    new Set(edges.flatMap(edge => partsOf(edge, 'vertex')));
  const seams = new Set(seamsOf(shape).filter(edge => surfaceType(facesAt(edge)[0]) === 'CYLINDRE'));
  return [...new Set([...seams].flatMap(facesAt))].flatMap(wall => {
    const closing = edgesOf(wall).filter(edge => facesAt(edge).length === 1);
    const around = closing.length ? edgesOf(wall).filter(edge => seams.has(edge)) : [];
    const beyond = new Set(around.flatMap(facesAt).filter(face => face !== wall));
    const lines = [...beyond]
      .flatMap(edgesOf)
      .filter(edge => seams.has(edge) && facesAt(edge).every(face => beyond.has(face)));
    const pieces = new Set(lines.flatMap(facesAt));
    const rim = around.filter(edge => facesAt(edge).some(face => pieces.has(face)));
    const [onRim, onLines] = [rim, lines].map(cornersOf);
    return [...cornersOf(closing)].some(end => onRim.has(end) && !onLines.has(end)) ? rim : [];
  });
}

function haveCommonEdge(faces: readonly KernelShape[]): boolean {
  const edges = faces.flatMap(edgesOf);
  return new Set(edges).size < edges.length;
}

/** Joins neighbouring faces of one surface, and edges of one curve, but for the edges to keep. Fails where that loses a part. */
export function mergeFaces(shape: KernelShape, keepEdges: readonly KernelShape[] = []): KernelShape {
  // One that fails spoils the solids that the faces came from: where that is common, a copy goes first.
  const isAtRisk = riskIn(shape, keepEdges);
  if (shape.faceted || !facesOf(shape).some(isAtRisk)) return merged(shape, keepEdges);
  const spoiltIn = spoiltFrom(shape, isAtRisk);
  const copy = triedOnCopy(shape, keepEdges, spoiltIn);
  const whole = merged(shape, copy.kept);
  // The kernel takes the faces of each copy in an order of its own: one may be spoilt, and the other not.
  return facesOf(whole).some(spoiltIn(whole)) ? copy.whole : whole;
}

/** For what is only tidied up: where the kernel cannot merge its faces soundly, a sound solid stays as it is. */
export function tidied(shape: KernelShape): KernelShape {
  const whole = attempt(() => mergeFaces(shape));
  return whole && (isValid(whole) || !isValid(shape)) ? whole : shape;
}

/** The same of a copy, for a solid whose faces nobody else needs to find again. */
export const mergeFacesOfCopy = (shape: KernelShape, keepEdges: readonly KernelShape[] = []): KernelShape =>
  triedOnCopy(shape, keepEdges, spoiltFrom(shape, riskIn(shape, keepEdges))).whole;

/** With more edges kept wherever a face is spoilt: then the next may be. */
function triedOnCopy(
  shape: KernelShape,
  kept: readonly KernelShape[],
  spoiltIn: (whole: KernelShape) => IsOne,
): { whole: KernelShape; kept: readonly KernelShape[] } {
  const whole = mergedCopy(shape, kept);
  const apart = bordersAmong(shape, spoiltIn(whole)).filter(edge => !kept.includes(edge));
  return apart.length ? triedOnCopy(shape, [...kept, ...apart], spoiltIn) : { whole, kept };
}

function mergedCopy(shape: KernelShape, keepEdges: readonly KernelShape[]): KernelShape {
  const copy = detached(shape);
  const [was, kept] = [edgesOf(shape), new Set(keepEdges)];
  return merged(copy, edgesOf(copy).filter((_, i) => kept.has(was[i]))); // biome-ignore format: one call
}

type IsOne = (part: KernelShape) => boolean;

/** Balls and rings, round walls of which pieces are to be joined, and flat ones of which only some are. */
function riskIn(shape: KernelShape, keepEdges: readonly KernelShape[]): IsOne {
  const kept = new Set(keepEdges);
  const pieces = shape.faceted ? [] : [...piecesOfWalls(shape, kept), ...partlyKept(shape, kept)];
  const keys = new Set(pieces.map(surfaceKey));
  return face => ['SPHERE', 'TORUS'].includes(surfaceType(face)) || keys.has(surfaceKey(face));
}

/** Around a piece that stays, the kernel may join two that lie far apart, and leave out the one between them. */
function partlyKept(shape: KernelShape, kept: ReadonlySet<KernelShape>): KernelShape[] {
  if (!kept.size) return [];
  const flat = seamsOf(shape).map(edge => ({ edge, face: facesByEdge(shape).get(edge)![0] }));
  const ofKept = flat.filter(({ edge, face }) => kept.has(edge) && isFlatFace(face));
  const joined = new Set(flat.filter(({ edge }) => !kept.has(edge)).map(({ face }) => surfaceKey(face)));
  return ofKept.map(({ face }) => face).filter(face => joined.has(surfaceKey(face)));
}

/** Tells of mergers of a shape which faces lie on surfaces of which they spoilt one. */
function spoiltFrom(shape: KernelShape, isAtRisk: IsOne): (whole: KernelShape) => IsOne {
  const wasLoose = hasLooseCorner(shape);
  return whole => {
    const spoilt = new Set(
      facesOf(whole)
        .filter(face => isAtRisk(face) && (!isValid(face) || (!wasLoose && hasLooseCorner(face))))
        .map(surfaceKey),
    );
    return face => isAtRisk(face) && spoilt.has(surfaceKey(face));
  };
}

const piecesOfWalls = (shape: KernelShape, kept: ReadonlySet<KernelShape>): KernelShape[] =>
  facesOf(shape).filter(face => {
    if (surfaceType(face) !== 'CYLINDRE') return false;
    return edgesOf(face).some(edge => {
      const other = kept.has(edge)
        ? undefined
        : facesByEdge(shape)
            .get(edge)!
            .find(other => other !== face);
      if (!other || surfaceKey(other) !== surfaceKey(face)) return false;
      return curveType(edge) !== 'CIRCLE' || ![face, other].every(isBetweenArcs);
    });
  });

/** Such walls, one on the other, always become one. */
function isBetweenArcs(wall: KernelShape): boolean {
  const edges = edgesOf(wall);
  const [arcs, lines] = ['CIRCLE', 'LINE'].map(type => edges.filter(edge => curveType(edge) === type).length);
  return arcs === 2 && lines <= 2 && arcs + lines === edges.length;
}

/** In millimetres and radians: as far apart as surfaces of one key. Those of many a file are no more exact. */
const ALIKE = 1e-5;

const merged = (shape: KernelShape, keepEdges: readonly KernelShape[]): KernelShape =>
  scoped(keep => {
    const whole = shape.faceted ? shape : onOneSurface(shape, keepEdges);
    const merger = keep(new (oc().ShapeUpgrade_UnifySameDomain)(whole.wrapped, true, true, false));
    merger.SetAngularTolerance(ALIKE);
    merger.SetLinearTolerance(ALIKE);
    for (const edge of keepEdges) merger.KeepShape(edge.wrapped);
    // On a ring the kernel joins edges the wrong way round, and spoils the solids that the ring came from as well.
    const rings = facesOf(shape).filter(face => isRing(shape, face));
    for (const corner of rings.flatMap(face => partsOf(face, 'vertex'))) merger.KeepShape(corner.wrapped);
    for (const [edge, faces] of facesByEdge(shape))
      if (isWhereOffsetCloses(edge, faces)) merger.KeepShape(edge.wrapped);
    merger.Build();
    const result = carryMerged(unpack(wrap(merger.Shape())), shape);
    if (!shape.faceted && !coversTheSame(result, shape))
      throw new KernelFailure('the faces do not fit together as one');
    return result;
  });

/** Now and then the kernel takes the outline of a round face for a hole in it, or loses that of a whole ring. */
function coversTheSame(merged: KernelShape, shape: KernelShape): boolean {
  /** The size of what the one has and the other has not. */
  const sizeOfNew = (one: KernelShape, other: KernelShape) => {
    const old = new Set(facesOf(other));
    return facesOf(one).reduce((sum, face) => sum + (old.has(face) ? 0 : sizeOfFace(face)), 0);
  };
  const size = sizeOfNew(shape, merged);
  return Math.abs(sizeOfNew(merged, shape) - size) <= 1e-3 * size + 1e-6;
}

function sizeOfFace(face: KernelShape): number {
  if (surfaceType(face) !== 'CYLINDRE' || !isBetweenArcs(face)) return areaOfFace(face);
  const { u, v } = parameterRange(face);
  return axisOfFace(face)!.r * (u[1] - u[0]) * (v[1] - v[0]);
}

const NEVER_RINGS = ['PLANE', 'CYLINDRE', 'CONE', 'SPHERE'];

/** A face that closes on itself both around and along, but for what has been cut out of it. */
const isRing = (shape: KernelShape, face: KernelShape): boolean =>
  !NEVER_RINGS.includes(surfaceType(face)) &&
  edgesOf(face).filter(edge => facesByEdge(shape).get(edge)!.length === 1).length > 1;

/**
 * The kernel does not see that an offset surface comes back to where it began, as the inside of a bottle does, and spoils
 * the faces on either side of that line.
 */
function isWhereOffsetCloses(edge: KernelShape, faces: readonly KernelShape[]): boolean {
  if (faces.length !== 2 || faces.some(face => surfaceType(face) !== 'OFFSET_SURFACE')) return false;
  const [here, there] = faces.map(face => middleOnSurface(edge, face));
  const isOnePlace = dist(pointAt(faces[0], ...here), pointAt(faces[0], ...there)) < 1e-4;
  return isOnePlace && Math.hypot(here[0] - there[0], here[1] - there[1]) > 1e-3;
}

/** The middle of an edge in the parameters of a face beside it. A line at which a surface closes has two, one for each way. */
const middleOnSurface = (edge: KernelShape, face: KernelShape): Vec2 =>
  scoped(keep => {
    const k = oc();
    const raw = keep(k.TopoDS.Edge(edge.wrapped));
    const { way } = bordersOf(face).find(border => border.edge === edge)!;
    const { TopAbs_FORWARD, TopAbs_REVERSED } = k.TopAbs_Orientation;
    const seen = keep(k.TopoDS.Edge(keep(raw.Oriented(way < 0 ? TopAbs_REVERSED : TopAbs_FORWARD))));
    const curve = curveOnFace(keep, seen, face);
    const place = keep(curve.EvalD0((curve.FirstParameter() + curve.LastParameter()) / 2));
    return [place.X(), place.Y()];
  });

const bordersAmong = (shape: KernelShape, isOne: IsOne): KernelShape[] =>
  [...facesByEdge(shape)].filter(([, faces]) => faces.every(isOne)).map(([edge]) => edge);

/** Edges between two faces of one surface. */
export const seamsOf = (shape: KernelShape): KernelShape[] =>
  [...facesByEdge(shape)].filter(([, [a, b]]) => b && isSameWall(a, b)).map(([edge]) => edge);

/** Those on other surfaces, which have no key. */
const roundSeamsOf = (
  shape: KernelShape,
  isWanted: (edge: KernelShape) => boolean = () => true,
): KernelShape[] =>
  [...facesByEdge(shape)]
    .filter(([edge, [a, b]]) => b && isWanted(edge) && areOneSurface(a, b, edge))
    .map(([edge]) => edge);
