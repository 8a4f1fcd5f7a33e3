// The volume of a solid with flat and cylindrical faces, added up from what each face encloses with a point. Each
// face is measured once, and most operations leave most faces as they are.
import { add, dot, len, scale, sub, type Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { take } from './points';
import { oc } from './runtime/kernel';
import { scoped } from './runtime/scope';
import { axisOfFace, middleOf, normalAt, planeOfFace, surfaceType } from './surfaces';
import { facesOf } from './topology';

interface Share {
  /** A point near the face, and the volume between the two. */
  at: Vec3;
  volume: number;
  /** The area as a vector out of the solid. Those of a closed skin cancel out. */
  way: Vec3;
  area: number;
}

const shares = new WeakMap<KernelShape, Share>();

function shareOf(face: KernelShape): Share {
  let share = shares.get(face);
  if (!share) shares.set(face, (share = measure(face)));
  return share;
}

const measure = (face: KernelShape): Share =>
  scoped(keep => {
    const props = keep(new (oc().GProp_GProps)());
    oc().BRepGProp.SurfaceProperties(face.wrapped, props, false, false);
    const [area, centre] = [props.Mass(), take(props.CentreOfMass())];
    if (surfaceType(face) === 'PLANE')
      return { at: centre, volume: 0, way: scale(planeOfFace(face).n, area), area };
    const { o, d, r } = axisOfFace(face)!;
    const at = add(o, scale(d, dot(sub(centre, o), d)));
    const isHole = dot(normalAt(face), sub(middleOf(face), o)) < 0;
    const out = isHole ? -area : area;
    return { at, volume: (out * r) / 3, way: scale(sub(centre, at), out / r), area };
  });

/** Undefined where the faces do not close a solid. */
export function plainVolume(solid: KernelShape): number | undefined {
  const all = facesOf(solid).map(shareOf);
  if (!all.length) return undefined;
  const { at: o } = all[0];
  let [volume, area] = [0, 0];
  let way: Vec3 = [0, 0, 0];
  for (const share of all) {
    volume += share.volume + dot(sub(share.at, o), share.way) / 3;
    way = add(way, share.way);
    area += share.area;
  }
  return len(way) < OPEN * area ? volume : undefined;
}
const OPEN = 1e-9;
