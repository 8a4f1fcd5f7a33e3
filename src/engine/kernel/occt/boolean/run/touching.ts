// Solids that touch along a line, as a bar does that lies on a plate. The kernel takes two of them
// for one, and turns the faces until they fit together: one of the solids ends up inside out.
import type { BRepAlgoAPI_BuilderAlgo } from 'replicad-opencascadejs';
import { addTo } from '../../../../../base/maps';
import type { KernelShape } from '../../../types';
import { areaOfAll, bboxOverlap, bounds, distance, plainSign, volume } from '../../measure';
import { giveOrigins, isNamed, originsOf } from '../../names';
import { oc, scoped } from '../../runtime';
import { shellOf, solidOf } from '../../build';
import {
  bordersOf,
  compound,
  edgesOf,
  facesByEdge,
  facesOf,
  hashOf,
  partsOf,
  solidsOf,
  visit,
  wrap,
} from '../../shape';

/** What a face of the result was made of. */
interface Source {
  solid: KernelShape;
  /** The face as it has to lie in the result. */
  face: KernelShape;
  /** It was taken away, and is the wall of a hollow now. */
  turned: boolean;
}
type Sources = Map<number, Source>;

/** The result of a boolean with each solid by itself, and the right way round. `removed` are the tools of a cut. */
export function separated(
  result: KernelShape,
  inputs: readonly KernelShape[],
  removed: readonly KernelShape[],
  builder: BRepAlgoAPI_BuilderAlgo,
  joins: boolean,
): KernelShape {
  const old = new Set([...inputs, ...removed].flatMap(facesOf));
  // A line at which a face is touched lies inside that face.
  const touched = (face: KernelShape) => !old.has(face) && hasLineInside(face);
  const meet = joins ? haveLineInCommon(result) : removed.length > 0 && solidsOf(result).some(hollowsMeet);
  if (!facesOf(result).some(touched) && !meet) return result;

  const sources: Sources = new Map();
  for (const solid of inputs.flatMap(solidsOf)) trace(sources, solid, builder, false);
  for (const solid of removed.flatMap(solidsOf)) trace(sources, solid, builder, true);
  const faces = solidsOf(result).flatMap(facesOf);
  const rightWay = faces.map(face => sources.get(hashOf(face))?.face ?? face);
  return compound(
    bodiesOf(groupsOf(rightWay).map(shellOf)).map(
      shells => asBefore(shells, sources) ?? solidOf(withHollowsAsBefore(shells, sources)),
    ),
  );
}

/** Whether solids touch along an edge of both: it may part a round wall in two. */
export const haveLineInCommon = (result: KernelShape): boolean => shareEdges(solidsOf(result));

/** Whether another solid comes to a line at which one touches itself: walls that cross there may stay in the way. */
export const meetAtOwnLine = (inputs: readonly KernelShape[]): boolean =>
  inputs.some((input, i) => {
    const others = inputs.toSpliced(i, 1);
    return ownLines(input).some(line =>
      others.some(other => bboxOverlap(line, other) && distance(line, other) < TOUCH),
    );
  });
const TOUCH = 1e-6; // millimetres

/** Bars, balls and rings have too few faces to touch themselves, and a pattern of holes is made of many. */
const ownLines = (shape: KernelShape): KernelShape[] =>
  shape.faceted || facesOf(shape).length < 4 * solidsOf(shape).length
    ? []
    : [...facesByEdge(shape)].filter(([, faces]) => faces.length > 2).map(([edge]) => edge);

function hollowsMeet(solid: KernelShape): boolean {
  const skins = partsOf(solid, 'shell');
  return skins.length > 2 && shareEdges(skins) && shareEdges(skins.filter(skin => !looksOut(skin)));
}

const shareEdges = (parts: readonly KernelShape[]): boolean =>
  parts.length > 1 && new Set(parts.flatMap(edgesOf)).size < parts.flatMap(edgesOf).length;

/** Asked of every new face, most of whose edges nobody needs. */
function hasLineInside(face: KernelShape): boolean {
  const { TopAbs_FORWARD, TopAbs_REVERSED } = oc().TopAbs_Orientation;
  let found = false;
  visit(face, 'edge', raw => {
    const turn = raw.Orientation();
    if (turn !== TopAbs_FORWARD && turn !== TopAbs_REVERSED) found = true;
  });
  return found;
}

/** The solids between faces that are the right way round, each with its hollows. */
export function solidsAround(faces: readonly KernelShape[]): KernelShape {
  const solids = bodiesOf(groupsOf(faces).map(shellOf)).map(solidOf);
  return solids.length > 1 ? compound(solids) : solids[0];
}

/** Of tools that lie in each other the kernel shares out each part by itself. Those with a wall between them are one. */
export function withoutInnerWalls(result: KernelShape): KernelShape {
  const walls = solidsOf(result).flatMap(facesOf);
  if (walls.length <= facesOf(result).length) return result;
  const byHash = new Map<number, KernelShape[]>();
  for (const wall of walls) addTo(byHash, hashOf(wall), wall);
  return solidsAround(walls.filter(wall => byHash.get(hashOf(wall))!.length === 1));
}

function trace(
  sources: Sources,
  solid: KernelShape,
  builder: BRepAlgoAPI_BuilderAlgo,
  turned: boolean,
): void {
  for (const before of facesOf(solid))
    for (const image of imagesOf(before, builder)) {
      const face = turned ? reversed(image) : image;
      sources.set(hashOf(face), { solid, face, turned });
    }
}

const imagesOf = (face: KernelShape, builder: BRepAlgoAPI_BuilderAlgo): KernelShape[] =>
  scoped(keep => {
    const list = keep(builder.Modified(face.wrapped));
    const images: KernelShape[] = [];
    for (; list.Size(); list.RemoveFirst()) images.push(wrap(list.First()));
    return images.length ? images : [face];
  });

const reversed = (part: KernelShape): KernelShape => wrap(part.wrapped.Reversed());

/** Faces that hang together across edges where just two of them meet. */
function groupsOf(faces: readonly KernelShape[]): KernelShape[][] {
  const around = new Map<number, number[]>();
  faces.forEach((face, i) => {
    for (const { edge, way } of bordersOf(face)) if (way) addTo(around, hashOf(edge), i);
  });
  const group = faces.map((_, i) => i);
  const find = (i: number): number => (group[i] === i ? i : (group[i] = find(group[i])));
  const unite = (of: readonly number[]) => {
    for (const i of of) group[find(i)] = find(of[0]);
  };
  for (const uses of around.values()) if (uses.length === 2) unite(uses);
  // Where a group would stay open, its faces go on across a line that others touch.
  for (const uses of around.values())
    if (uses.some(i => uses.filter(j => find(j) === find(i)).length % 2)) unite(uses);
  const groups = new Map<number, KernelShape[]>();
  faces.forEach((face, i) => {
    addTo(groups, find(i), face);
  });
  return [...groups.values()];
}

const looksOut = (skin: KernelShape): boolean => (plainSign(skin) || volume(skin)) > 0;

/** Each outer skin with the skins of the hollows in it. */
function bodiesOf(skins: readonly KernelShape[]): KernelShape[][] {
  const bodies = skins.filter(looksOut).map(skin => [skin]);
  const holds = ([skin]: KernelShape[], hollow: KernelShape) => {
    const [[min, max], [low, high]] = [bounds(skin), bounds(hollow)];
    return min.every((v, i) => v < low[i] + 1e-6) && max.every((v, i) => v > high[i] - 1e-6);
  };
  for (const hollow of skins.filter(skin => !looksOut(skin))) {
    const around = bodies.filter(body => holds(body, hollow)).sort((a, b) => volume(a[0]) - volume(b[0]));
    around[0]?.push(hollow);
  }
  return bodies;
}

/** A solid that was only touched stays the one that it was, without a line where it was. */
function asBefore(shells: readonly KernelShape[], sources: Sources): KernelShape | undefined {
  const faces = shells.flatMap(facesOf);
  const made = faces.map(face => sources.get(hashOf(face))?.solid);
  const [solid] = made;
  if (!solid || made.some(other => other !== solid)) return undefined;
  const [before, after] = [facesOf(solid), faces].map(areaOfAll);
  return Math.abs(after - before) < 1e-6 * before ? solid : undefined;
}

/**
 * Hollows that whole solids left touch each other no more: a line on the seam of a round wall would keep the kernel from
 * finding its way along that wall. Where one touches the skin, the line tells that it does.
 */
function withHollowsAsBefore([skin, ...hollows]: readonly KernelShape[], sources: Sources): KernelShape[] {
  const alone = hollows.map(hollow =>
    shareEdges([skin, hollow]) ? hollow : (hollowAsBefore(hollow, sources) ?? hollow),
  );
  return [skin, ...alone];
}

function hollowAsBefore(shell: KernelShape, sources: Sources): KernelShape | undefined {
  const faces = facesOf(shell);
  const [first, ...others] = faces.map(face => sources.get(hashOf(face)));
  if (!first?.turned || others.some(other => other?.solid !== first.solid)) return undefined;
  const skins = partsOf(first.solid, 'shell');
  const [before, after] = [facesOf(first.solid), faces].map(areaOfAll);
  return skins.length === 1 && Math.abs(after - before) < 1e-6 * before ? insideOut(skins[0]) : undefined;
}

function insideOut(skin: KernelShape): KernelShape {
  const walls = reversed(skin);
  const before = facesOf(skin);
  for (const [i, face] of facesOf(walls).entries())
    if (!isNamed(face) && isNamed(before[i])) giveOrigins(face, originsOf(before[i]));
  return walls;
}
