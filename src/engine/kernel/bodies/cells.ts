// The closed spaces that bodies and planes enclose.
import { add, dist, dot, mid, norm, sub, type Vec3 } from '../../../base/vec';
import { areAllOf, attempt, bboxOverlap, bounds, boxBetween, common, compound, cut, facesOf, hasFreeFace, holdsPoint, isFlatFace, partedBy, pointWithin, signedVolume, solidsOf, splitSolids, volOf } from '../occt'; // biome-ignore format: one line
import { planeFromNormal } from '../planes';
import type { BodyRecord, KernelShape, PlaneFrame } from '../types';
import { bigPlaneFace, halfSpace, namedPlane } from './cutting-tools';

export interface BoundaryCell {
  shape: KernelShape;
  /** The corners of its box. */
  a: Vec3;
  b: Vec3;
  volume: number;
  center: Vec3;
}
export interface CellTool {
  body?: string;
  plane?: string;
  p?: Vec3;
  n?: Vec3;
}

const LEAST_VOLUME = 1e-6;

/** The cells from low to high, which is the order that records choose them by. */
export function boundaryCells(
  bodies: BodyRecord[],
  tools: readonly CellTool[],
  planes: Record<string, PlaneFrame> = {},
): BoundaryCell[] {
  const solids = tools.flatMap(tool => solidOfTool(tool, bodies) ?? []);
  if (!solids.length)
    throw new Error('Pick at least one body as a tool (planes alone do not enclose anything)');
  const [min, max] = bounds(solids.length > 1 ? compound(solids) : solids[0]);
  const pad = 0.05 * dist(min, max) + 1;
  const surroundings = boxBetween(sub(min, [pad, pad, pad]), add(max, [pad, pad, pad]));
  const cuts = tools.flatMap(tool => planeOfTool(tool, planes) ?? []);
  const inside = ({ a, b }: BoundaryCell) =>
    a.every((v, i) => v > min[i] - pad / 2) && b.every((v, i) => v < max[i] + pad / 2);
  return spacesBetween(surroundings, solids, cuts)
    .map(describe)
    .filter(cell => cell.volume > LEAST_VOLUME && inside(cell))
    .sort(fromLowToHigh);
}

/**
 * Where each cell lies, whatever the sizes are: in which of the tool bodies, above which of the planes, and which of
 * those that lie alike it is. Their order changes with the sizes.
 */
export function cellNames(
  cells: readonly BoundaryCell[],
  bodies: BodyRecord[],
  tools: readonly CellTool[],
  planes: Record<string, PlaneFrame> = {},
): string[] {
  const holds = tools.map(tool => {
    const solid = solidOfTool(tool, bodies);
    const plane = planeOfTool(tool, planes);
    return (p: Vec3) => (solid ? holdsPoint(solid, p) : !!plane && dot(sub(p, plane.o), plane.n) > 0);
  });
  const met = new Map<string, number>();
  return cells.map(({ shape }) => {
    const p = pointWithin(shape);
    const place = holds.map(isIn => (isIn(p) ? 1 : 0)).join('');
    const nth = met.get(place) ?? 0;
    met.set(place, nth + 1);
    return `${place}#${nth}`;
  });
}

function solidOfTool({ body }: CellTool, bodies: BodyRecord[]): KernelShape | undefined {
  const found = body ? bodies.find(b => b.key === body || b.name === body) : undefined;
  return found?.surface ? undefined : found?.shape;
}

/** Where round skins just touch, the kernel may lose a space or leave two as one: then one tool after the other parts them. */
function spacesBetween(
  surroundings: KernelShape,
  solids: readonly KernelShape[],
  planes: readonly PlaneFrame[],
): KernelShape[] {
  const planesNow = planes.map(plane => bigPlaneFace(plane, surroundings));
  const atOnce = () =>
    splitSolids(surroundings, ...solids).flatMap(space => partedByPlanes(planesNow, space));
  if (solids.some(solid => solid.faceted) || solids.flatMap(facesOf).every(isFlatFace)) return atOnce();
  const spaces = attempt(atOnce);
  const tools = [...solids, ...planes.map(plane => halfSpace(plane, surroundings))];
  const isRight = (found: readonly KernelShape[]) =>
    addUp(found, surroundings, solids, EXACT) && found.every(partedBy(tools));
  if (spaces && attempt(() => isRight(spaces))) return spaces;
  const halves = (space: KernelShape, tool: KernelShape) =>
    bboxOverlap(space, tool) ? [common(space, [tool]), cut(space, [tool])].flatMap(solidsOf) : [space];
  const inTurn = tools.reduce((parts, tool) => parts.flatMap(part => halves(part, tool)), [surroundings]);
  if (addUp(inTurn, surroundings, solids, CLOSE)) return inTurn;
  throw new Error('The cells cannot be told apart just here — move or turn one of the tools a little');
}

/** What spaces may weigh more or less than they should, as a share of the solids. */
const EXACT = 1e-6;
/** Free forms are measured less exactly, and what is cut in turn may have been moved by a hair. */
const CLOSE = 1e-4;

/** Whether spaces weigh as much as the surroundings, and those within each solid as much as that solid. */
function addUp(
  spaces: readonly KernelShape[],
  surroundings: KernelShape,
  solids: readonly KernelShape[],
  share: number,
): boolean {
  const weigh = (shapes: readonly KernelShape[]) =>
    shapes.reduce((sum, shape) => sum + signedVolume(shape), 0);
  const room = (solids.some(hasFreeFace) ? CLOSE : share) * weigh(solids);
  const lost = weigh([surroundings]) - weigh(spaces);
  // Any more of large surroundings could hide a small cell.
  if (!(Math.abs(lost) < room + 1e-7 * weigh([surroundings]))) return false;
  const places = spaces.map(pointWithin);
  return solids.flatMap(solidsOf).every(solid => {
    const isIn = (space: KernelShape, i: number) => bboxOverlap(space, solid) && holdsPoint(solid, places[i]);
    return Math.abs(weigh(spaces.filter(isIn)) - weigh([solid])) < room;
  });
}

/** Each space by itself: of solids that touch in the plane, the kernel loses one when it cuts along all at once. */
function partedByPlanes(planes: readonly KernelShape[], space: KernelShape): KernelShape[] {
  if (!planes.length) return [space];
  const parts = splitSolids(space, ...planes);
  if (!areAllOf(parts, space))
    throw new Error('The cells cannot be told apart just here — move the plane a little');
  return parts;
}

function planeOfTool({ body, plane, p, n }: CellTool, planes: Record<string, PlaneFrame>): PlaneFrame | null {
  if (body) return null;
  if (plane) return namedPlane(plane, planes);
  return p && n ? planeFromNormal(p, norm(n)) : null;
}

function describe(shape: KernelShape): BoundaryCell {
  const [a, b] = bounds(shape);
  return { shape, a, b, volume: volOf(shape) || 0, center: mid(a, b) };
}

function fromLowToHigh(one: BoundaryCell, other: BoundaryCell): number {
  const order = ({ center: [x, y, z], volume }: BoundaryCell) => [z, y, x, volume].map(step);
  const [a, b] = [order(one), order(other)];
  const i = a.findIndex((v, k) => v !== b[k]);
  return i < 0 ? 0 : a[i] - b[i];
}

// Centres that differ by the kernel's noise alone are level with each other.
const step = (v: number): number => Math.round(v * 1e5 + 0.271);
