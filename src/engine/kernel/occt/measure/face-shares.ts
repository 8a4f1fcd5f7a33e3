// Volume, area and centre of mass of a solid, added up from what each of its faces encloses with a point. Each face is
// measured once, and most operations leave most faces as they are.
import { add, cross, dist, dot, len, mid, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import {
  type Arc,
  arcOf,
  axisOfFace,
  bordersOf,
  curveType,
  edgesOf,
  facesOf,
  middleOf,
  parameterRange,
  planeOfFace,
  segmentOf,
  solidsOf,
  surfaceType,
  take,
  tangentPlane,
  twinsOf,
} from '../shape';
import { integrate } from './face-integral';
import { oc, orElse, scoped } from '../runtime';

interface Share {
  /** A point near the face, and the volume between the two. */
  at: Vec3;
  volume: number;
  /** The area as a vector out of the solid. Those of a closed skin cancel out. */
  way: Vec3;
  area: number;
}

const shares = new WeakMap<KernelShape, Share>();

export function shareOf(face: KernelShape): Share {
  let share = shares.get(face);
  if (!share) shares.set(face, (share = fromBehind(face) ?? measure(face)));
  return share;
}

/** The skin of a cavity is that of the solid which was taken out, seen from the other side. */
function fromBehind(face: KernelShape): Share | undefined {
  const { at, volume, way, area } = twinsOf(face).map(twin => shares.get(twin)).find(known => known) ?? {}; // biome-ignore format: one line
  return at && { at, volume: -volume!, way: scale(way!, -1), area: area! };
}

function measure(face: KernelShape): Share {
  const type = surfaceType(face);
  if (type === 'PLANE' && hasPlainEdges(face)) return ofPlane(face);
  if (type === 'CYLINDRE' && hasPlainEdges(face)) return ofCylinder(face);
  const at = middleOf(face);
  return orElse<Share>(
    () => ({ at, ...integrate(face, at) }),
    () => ({ at, volume: Number.NaN, way: [0, 0, 0], area: closely(face) }),
  );
}

/** For a face whose outline is not known on its surface. */
const closely = (face: KernelShape): number =>
  scoped(keep => {
    const props = keep(new (oc().GProp_GProps)());
    oc().BRepGProp.SurfaceProperties(face.wrapped, props, 1e-6, false);
    return props.Mass();
  });

/** Straight ones and arcs, along which there are formulas. */
const hasPlainEdges = (face: KernelShape): boolean =>
  edgesOf(face).every(edge => segmentOf(edge) || curveType(edge) === 'CIRCLE');

function ofPlane(face: KernelShape): Share {
  const { n } = planeOfFace(face);
  const { area, centre } = withinOutline(face, n) ?? quickly(face);
  return { at: centre, volume: 0, way: scale(n, area), area };
}

/** Between straight edges and arcs, for which the kernel takes its time. */
function withinOutline(face: KernelShape, n: Vec3): { area: number; centre: Vec3 } | null {
  const { o } = planeOfFace(face);
  let area = 0;
  let moment: Vec3 = [0, 0, 0];
  const addUp = (part: number, way: Vec3) => {
    area += part;
    moment = add(moment, way);
  };
  /** The triangle between the middle and a chord. */
  const addChord = (sign: number, a: Vec3, b: Vec3) => {
    const part = (sign * dot(cross(a, b), n)) / 2;
    addUp(part, scale(add(a, b), part / 3));
  };
  const borders = bordersOf(face);
  for (const [end, start] of looseCorners(borders)) addChord(1, sub(end, o), sub(start, o));
  for (const { edge, way: sign } of borders) {
    const ends = segmentOf(edge);
    if (ends) {
      addChord(sign, sub(ends[0], o), sub(ends[1], o));
      continue;
    }
    const { o: centre, n: axis, r, sweep, start, middle, end } = arcOf(edge)!;
    addChord(sign, sub(start, o), sub(end, o));
    // What is left between the chord and the arc.
    const turn = sign * dot(axis, n);
    const part = (turn * r * r * (sweep - Math.sin(sweep))) / 2;
    const aside = (turn * 2 * r * r * Math.sin(sweep / 2) ** 3) / 3;
    addUp(part, add(scale(sub(centre, o), part), scale(sub(middle, centre), aside)));
  }
  return area > 0 ? { area, centre: add(o, scale(moment, 1 / area)) } : null;
}

/**
 * From where an edge ends to where the next begins. The kernel leaves room between them when it rounds many short edges,
 * and what is missing there would count with its distance from the middle.
 */
function looseCorners(borders: ReturnType<typeof bordersOf>): [Vec3, Vec3][] {
  const ways = borders.flatMap(({ edge, way }): [Vec3, Vec3][] => {
    const arc = arcOf(edge);
    const [a, b] = arc ? [arc.start, arc.end] : segmentOf(edge)!;
    return way ? [way > 0 ? [a, b] : [b, a]] : [];
  });
  const starts = new Set(ways.map(([start]) => placeOf(start)));
  return ways
    .filter(([, end]) => !starts.has(placeOf(end)))
    .map(([, end]) => [
      end,
      ways.reduce((best, [start]) => (dist(start, end) < dist(best, end) ? start : best), ways[0][0]),
    ]);
}
const placeOf = (p: Vec3): string => p.map(v => Math.round(v * 1e5)).join();

function ofCylinder(face: KernelShape): Share {
  const { o, d, r } = axisOfFace(face)!;
  const { area, centre } = tubeOf(face, r) ?? quickly(face);
  const at = add(o, scale(d, dot(sub(centre, o), d)));
  const { u, v } = parameterRange(face);
  const inside = tangentPlane(face, (u[0] + u[1]) / 2, (v[0] + v[1]) / 2);
  const isHole = dot(inside.n, sub(inside.o, o)) < 0;
  const out = isHole ? -area : area;
  return { at, volume: (out * r) / 3, way: scale(sub(centre, at), out / r), area };
}

/** Between two circles, or two arcs and the lines that join them. */
function tubeOf(face: KernelShape, r: number): { area: number; centre: Vec3 } | null {
  const edges = edgesOf(face);
  const arcs = edges.filter(edge => !segmentOf(edge)).flatMap(edge => arcOf(edge) ?? []);
  if (arcs.length !== 2) return null;
  const [a, b] = arcs;
  const isWhole = arcs.every(({ sweep }) => sweep > 2 * Math.PI - 1e-9);
  if (edges.length !== (isWhole ? 3 : 4)) return null;
  if (len(cross(a.n, b.n)) > 1e-6) return mitred(a, b);
  const axis = mid(a.o, b.o);
  const out = scale(sub(a.middle, a.o), Math.sin(a.sweep / 2) / (a.sweep / 2));
  return { area: r * a.sweep * dist(a.o, b.o), centre: add(axis, out) };
}

/** Where a rounding turns a little from edge to edge, its arcs do not stand square on the axis. */
function mitred(a: Arc, b: Arc): { area: number; centre: Vec3 } {
  const [start, end] = dist(a.start, b.start) < dist(a.start, b.end) ? [b.start, b.end] : [b.end, b.start];
  let area = 0;
  let moment: Vec3 = [0, 0, 0];
  for (const [p, q, share] of [
    [a.start, start, 1 / 6],
    [a.middle, b.middle, 4 / 6],
    [a.end, end, 1 / 6],
  ] as const) {
    // biome-ignore format: a table
    const part = a.r * a.sweep * share * dist(p, q);
    area += part;
    moment = add(moment, scale(mid(p, q), part));
  }
  return { area, centre: scale(moment, 1 / area) };
}

const quickly = (face: KernelShape): { area: number; centre: Vec3 } =>
  scoped(keep => {
    const props = keep(new (oc().GProp_GProps)());
    oc().BRepGProp.SurfaceProperties(face.wrapped, props, false, false);
    return { area: props.Mass(), centre: take(props.CentreOfMass()) };
  });

/** Undefined where the faces do not close a solid. */
export function enclosedVolume(solid: KernelShape): number | undefined {
  const all = facesOf(solid).map(shareOf);
  const { o, area } = middle(all);
  let volume = 0;
  let way: Vec3 = [0, 0, 0];
  for (const share of all) {
    volume += share.volume + dot(sub(share.at, o), share.way) / 3;
    way = add(way, share.way);
  }
  return Number.isFinite(volume) && len(way) < OPEN * area ? volume : undefined;
}
/** Faces along a free-form line meet less closely than flat ones, and a swept one has gaps within itself. */
const OPEN = 1e-3;

/** Seen from the middle, gaps on either side weigh each other out. */
function middle(all: Share[]): { o: Vec3; area: number } {
  const area = all.reduce((sum, share) => sum + share.area, 0);
  return { o: all.reduce((o, share) => add(o, scale(share.at, share.area / area)), [0, 0, 0] as Vec3), area };
}

/** Of solids of even density; null where they hold no volume. */
export function centreOfMass(shape: KernelShape): Vec3 | null {
  const faces = solidsOf(shape).flatMap(facesOf);
  if (!faces.length) return null;
  const { o } = middle(faces.map(shareOf));
  let volume = 0;
  let moment: Vec3 = [0, 0, 0];
  for (const face of faces) {
    const part = integrate(face, o);
    volume += part.volume;
    moment = add(moment, part.moment);
  }
  return Math.abs(volume) > 1e-9 ? add(o, scale(moment, 1 / volume)) : null;
}
