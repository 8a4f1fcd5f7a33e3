// The tools of holes: a bore, with what widens it at its mouth, its tip and its thread.
import { toRadians } from '../../../../base/numbers';
import { dot, sub, type Vec3 } from '../../../../base/vec';
import { threadBore } from '../../bodies';
import { lengthOr, sizeOr, warn } from '../../evaluation';
import { facesOf, isCrash, isFlatFace, namesOf, normalAt, surfacePoint } from '../../occt';
import { planeFromNormal, toWorld } from '../../planes';
import type { FeatureOf, KernelShape } from '../../types';
import { type Stage, turned } from './turned';

/** Tools begin this far above the face, so that no skin is left on it. */
const ABOVE = 0.01;

/** Slanting and hollow faces rise beside the centre of a hole: what stands in its way there goes too. */
export function wayIn(face: KernelShape, p: Vec3, into: Vec3, r: number): Stage[] {
  if (isFlatFace(face) && dot(normalAt(face), into) < 1e-12 - 1) return [];
  const mouth = planeFromNormal(p, into);
  const heights = Array.from({ length: 16 }, (_, i) => {
    const a = (Math.PI * i) / 8;
    // A little wider, for the highest point may lie between two of these.
    const q = toWorld(mouth, [1.05 * r * Math.cos(a), 1.05 * r * Math.sin(a)]);
    const above = surfacePoint(face, q);
    const n = normalAt(face, above);
    const slope = -dot(n, into);
    return slope > 0.1 ? dot(sub(above, q), n) / slope : 0;
  });
  const height = Math.max(...heights);
  return height > 1e-6 ? [{ from: -height - ABOVE, to: 0, r0: r, r1: r }] : [];
}

/** A hole through everything is threaded as far as there is material. */
export function threadLength(f: FeatureOf<'hole'>, reach: () => number): number {
  const depth = f.through ? reach() : Number(f.depth) || 10;
  return Math.min(depth, sizeOr(f.threadLength, depth, 'thread length'));
}

export interface Drill {
  shape: KernelShape;
  /** Threading names the faces: how the names begin that the bore got then. */
  bore?: string;
}

/** The bore is called as without its thread. */
export const partOf = (key: string, part: string, bore: string): string =>
  part.startsWith(bore) ? `${key}#${part.slice(bore.length)}` : `${key}/${part}`;

/** The tool of a hole at the origin, with a thread of a length when that is not 0. */
export function makeDrill(f: FeatureOf<'hole'>, form: Stage[], into: Vec3, thread: number): Drill {
  const drill = turned(form, [0, 0, 0], into);
  if (!thread) return { shape: drill };
  try {
    const axis = { o: [0, 0, 0] as Vec3, d: into };
    const [{ r0: r }] = form;
    const shape = threadBore(drill, {
      axis,
      r,
      pitch: sizeOr(f.pitch, 1, 'pitch'),
      length: thread,
      external: false,
    });
    const [name] = namesOf(facesOf(drill)[0]);
    return { shape, bore: name && /\.([^.#]*#)/.exec(name)![1] };
  } catch (error) {
    if (isCrash(error)) throw error;
    console.warn('A hole is left without its thread:', error);
    warn('The thread could not be cut, so the hole is plain — try another pitch or thread length');
    return { shape: drill };
  }
}

/** The radii of the tool along its way in, 0 at the face. The bore comes first. */
export function stages(f: FeatureOf<'hole'>, diameter: number, depth: number): Stage[] {
  const { cbore, csink } = f;
  const r = diameter / 2;
  const all: Stage[] = [{ from: -ABOVE, to: depth, r0: r, r1: r }];
  if (f.drillpoint === 'angle' && !f.through)
    all.push({ from: depth, to: depth + r / Math.tan(toRadians(59)), r0: r, r1: 0 });
  if (cbore && cbore.d > diameter)
    all.push({ from: -ABOVE, to: cbore.depth, r0: cbore.d / 2, r1: cbore.d / 2 });
  if (csink && csink.d > diameter) {
    const slope = Math.tan(toRadians(lengthOr(csink.angle, 90, 'angle of the countersink') / 2));
    all.push({ from: -ABOVE, to: csink.d / 2 / slope, r0: csink.d / 2 + ABOVE * slope, r1: 0 });
  }
  return all;
}
