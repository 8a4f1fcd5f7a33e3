// Volume, area and centre of mass of a solid, added up from what each of its faces encloses with a point. Each face is
// measured once, and most operations leave most faces as they are.
import { add, dot, len, scale, sub, type Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { type CurveType, curveType } from './edges';
import { integrate } from './face-integral';
import { take } from './points';
import { orElse } from './runtime/errors';
import { oc } from './runtime/kernel';
import { scoped } from './runtime/scope';
import { axisOfFace, middleOf, normalAt, planeOfFace, surfaceType } from './surfaces';
import { edgesOf, facesOf, solidsOf } from './topology';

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
  if (!share) shares.set(face, (share = measure(face)));
  return share;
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

const PLAIN = new Set<CurveType>(['LINE', 'CIRCLE']);

/** The kernel's quick way is exact then. */
const hasPlainEdges = (face: KernelShape): boolean => edgesOf(face).every(edge => PLAIN.has(curveType(edge)));

function ofPlane(face: KernelShape): Share {
  const { area, centre } = quickly(face);
  return { at: centre, volume: 0, way: scale(planeOfFace(face).n, area), area };
}

function ofCylinder(face: KernelShape): Share {
  const { area, centre } = quickly(face);
  const { o, d, r } = axisOfFace(face)!;
  const at = add(o, scale(d, dot(sub(centre, o), d)));
  const isHole = dot(normalAt(face), sub(middleOf(face), o)) < 0;
  const out = isHole ? -area : area;
  return { at, volume: (out * r) / 3, way: scale(sub(centre, at), out / r), area };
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
