// Pieces of one round wall. The kernel joins them as long as their surfaces begin alike: else it leaves some apart, or fails.
import type { Geom_Surface } from 'replicad-opencascadejs';
import { normAng, TAU } from '../../../../../base/vec2';
import { add, cross, dot, len, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import {
  axisOfFace,
  compound,
  curveType,
  edgesOf,
  facesByEdge,
  facesOf,
  frame3,
  middleOf,
  normalAt,
  parameterRange,
  partsOf,
  type RoundAxis,
  seamIds,
  solidsOf,
  surfaceKey,
  surfaceType,
  take,
} from '../../shape';
import { extrudedAsOne } from './one-wall';
import { isClosed, redrawnOn, shellOf, solidWithin } from '../../build';
import { type Keep, oc, scoped } from '../../runtime';

/** The same solid with such pieces on one surface, unless it is one of the edges to keep that parts them. */
export function onOneSurface(shape: KernelShape, keptEdges: readonly KernelShape[]): KernelShape {
  const kept = new Set(keptEdges);
  const walls = new Map<string, Set<KernelShape>>();
  for (const [edge, [a, b]] of facesByEdge(shape)) {
    if (!b || kept.has(edge) || surfaceType(a) !== 'CYLINDRE' || surfaceKey(a) !== surfaceKey(b)) continue;
    const pieces = walls.get(surfaceKey(a)) ?? new Set();
    walls.set(surfaceKey(a), pieces.add(a).add(b));
  }
  const now = new Map([
    ...[...walls.values()].flatMap(pieces => [...putOnOne([...pieces])]),
    ...extrudedAsOne(shape, kept),
  ]);
  if (!now.size) return shape;
  const solids = solidsOf(shape).map(solid => withFaces(solid, now));
  const isWhole = solids.flatMap(facesOf).length === facesOf(shape).length;
  if (!isWhole || !solids.every(solid => partsOf(solid, 'shell').every(isClosed))) return shape;
  return solids.length > 1 ? compound(solids) : solids[0];
}

const withFaces = (solid: KernelShape, now: ReadonlyMap<KernelShape, KernelShape>): KernelShape =>
  solidWithin(
    partsOf(solid, 'shell').map(shell => shellOf(facesOf(shell).map(face => now.get(face) ?? face))),
  );

/** A piece with the frame of its surface, which begins at `x`. */
interface Piece {
  face: KernelShape;
  x: Vec3;
  z: Vec3;
  isLeftHanded: boolean;
  closes: boolean;
}

/** A surface whose own normal points away from the axis, or to it. */
interface Home {
  surface: Geom_Surface;
  looksInward: boolean;
  /** Whose surface it is. */
  owner?: Piece;
}

const putOnOne = (faces: readonly KernelShape[]): Map<KernelShape, KernelShape> =>
  scoped(keep => {
    const axis = axisOfFace(faces[0])!;
    const pieces = faces.map(face => pieceOf(keep, face));
    const home = beginAlike(pieces, axis) ? undefined : homeFor(keep, pieces, axis);
    const others = home ? pieces.filter(piece => piece !== home.owner) : [];
    return new Map(
      others.map(({ face }) => [
        face,
        redrawnOn(home!.surface, face, isHole(face, axis) !== home!.looksInward),
      ]),
    );
  });

function pieceOf(keep: Keep, face: KernelShape): Piece {
  const surface = keep(new (oc().BRepAdaptor_Surface)(face.wrapped, true));
  const place = keep(keep(surface.Cylinder()).Position());
  const [x, z] = [take(place.XDirection()), take(place.Direction())];
  return { face, x, z, isLeftHanded: !place.Direct(), closes: seamIds(face).size > 0 };
}

function beginAlike(pieces: readonly Piece[], axis: RoundAxis): boolean {
  const closes = pieces.some(piece => piece.closes);
  if (!closes && pieces.some(endsWhereSurfaceCloses)) return false;
  const [{ face, x, z }, ...others] = pieces;
  return others.every(other => {
    if (dot(z, other.z) > 0) return true;
    return closes ? !isHole(face, axis) : dot(x, other.x) > 1 - 1e-9;
  });
}

const endsWhereSurfaceCloses = ({ face }: Piece): boolean =>
  edgesOf(face).some(edge => oc().BRep_Tool.IsClosed(edge.wrapped, face.wrapped));

/** Other curves can only be drawn anew on another surface, and lie beside their old places there. */
const hasPlainBorders = ({ face }: Piece): boolean =>
  edgesOf(face).every(edge => ['LINE', 'CIRCLE'].includes(curveType(edge)));

const outwards = (p: Vec3, { o, d }: RoundAxis): Vec3 => {
  const away = sub(p, o);
  return norm(sub(away, scale(d, dot(away, d))));
};

const isHole = (face: KernelShape, axis: RoundAxis): boolean =>
  dot(normalAt(face), outwards(middleOf(face), axis)) < 0;

/** The surface of one of them, or else a new one. None where a piece lies across the line at which it would close. */
function homeFor(keep: Keep, pieces: readonly Piece[], axis: RoundAxis): Home | undefined {
  const k = oc();
  const free = pieces.filter(piece => !hasPlainBorders(piece));
  if (free.length > 1) return undefined;
  const fixed = free[0] ?? pieces.find(piece => piece.closes);
  const owner = fixed ?? pieces[0];
  const arcs = pieces.map(({ face }) => arcOf(face, axis));
  const roomAt = roomAround(arcs);
  if (roomAt(owner.x) > -1e-6 && (owner.closes || !endsWhereSurfaceCloses(owner))) {
    const surface = keep(k.BRep_Tool.Surface(owner.face.wrapped));
    return { surface, looksInward: owner.isLeftHanded, owner };
  }
  const ways = betweenEnds(arcs, owner.x, cross(axis.d, owner.x));
  const widest = ways.reduce((best, way) => (roomAt(way) > roomAt(best) ? way : best));
  if (fixed || roomAt(widest) < 1e-3) return undefined;
  const place = frame3(keep, axis.o, axis.d, widest);
  return { surface: keep(new k.Geom_CylindricalSurface(place, axis.r)), looksInward: false };
}

/** How far round a piece goes, in radians, on either side of its middle. */
interface Arc {
  middle: Vec3;
  half: number;
}

function arcOf(face: KernelShape, axis: RoundAxis): Arc {
  const { u } = parameterRange(face);
  return { middle: outwards(middleOf(face), axis), half: (u[1] - u[0]) / 2 };
}

/** Tells how far a way from the axis is from the nearest piece, in radians, and below 0 within one. */
function roomAround(arcs: readonly Arc[]): (way: Vec3) => number {
  const between = (a: Vec3, b: Vec3) => Math.atan2(len(cross(a, b)), dot(a, b));
  return way => Math.min(...arcs.map(({ middle, half }) => between(middle, way) - half));
}

/** The ways in the middle between one end of a piece and the next: one of them leads through a slot, however narrow. */
function betweenEnds(arcs: readonly Arc[], x: Vec3, y: Vec3): Vec3[] {
  const ends = arcs
    .flatMap(({ middle, half }) => [-half, half].map(by => Math.atan2(dot(middle, y), dot(middle, x)) + by))
    .map(normAng)
    .sort((a, b) => a - b);
  return ends.map((end, i) => {
    const angle = (end + (ends[i + 1] ?? ends[0] + TAU)) / 2;
    return add(scale(x, Math.cos(angle)), scale(y, Math.sin(angle)));
  });
}
