// Plane frames and the way between their coordinates and the world's.
import { add, cross, dot, norm, scale, sub, type Mat4, type Vec2, type Vec3 } from '../../base/vec';
import type { PlaneFrame } from './types';

export const ORIGIN_PLANES: Readonly<Record<'XY' | 'XZ' | 'YZ', PlaneFrame>> = {
  XY: { o: [0, 0, 0], x: [1, 0, 0], n: [0, 0, 1] },
  XZ: { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] },
  YZ: { o: [0, 0, 0], x: [0, 1, 0], n: [1, 0, 0] },
};

export const isOriginPlane = (name: string): name is keyof typeof ORIGIN_PLANES =>
  Object.hasOwn(ORIGIN_PLANES, name);

export const planeY = (f: PlaneFrame): Vec3 => cross(f.n, f.x);

export const offsetPlane = (f: PlaneFrame, d: number): PlaneFrame => ({ ...f, o: add(f.o, scale(f.n, d)) });

export function planeFromNormal(o: Vec3, normal: Vec3): PlaneFrame {
  const n = norm(normal);
  // Near the vertical the world's X leads, laid into the plane so that the frame stays square.
  const x: Vec3 = Math.abs(n[2]) > 0.9 ? sub([1, 0, 0], scale(n, n[0])) : cross([0, 0, 1], n);
  return { o, x: norm(x), n };
}

export function toWorld(f: PlaneFrame, p: Vec2 | Vec3): Vec3 {
  const flat = add(add(f.o, scale(f.x, p[0])), scale(planeY(f), p[1]));
  return p[2] ? add(flat, scale(f.n, p[2])) : flat;
}

export function toLocal3(f: PlaneFrame, w: Vec3): Vec3 {
  const d = sub(w, f.o);
  return [dot(d, f.x), dot(d, planeY(f)), dot(d, f.n)];
}

export function toLocal(f: PlaneFrame, w: Vec3): Vec2 {
  const [x, y] = toLocal3(f, w);
  return [x, y];
}

/** The matrix that takes sketch coordinates to the world. */
export function frameMatrix(f: PlaneFrame): Mat4 {
  const y = planeY(f);
  return [0, 1, 2].flatMap(i => [f.x[i], y[i], f.n[i], f.o[i]]).concat(0, 0, 0, 1);
}
