// Screw threads. Cutting a helical solid straight from a shaft leaves the shaft whole, or takes all
// of it, at most start angles and without an error. The tools made here cut reliably.
import { add, cross, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { common, cut, cylinder, fuse, helix, pointOnEdge, polylineWire, sweep } from '../occt';
import { toWorld } from '../planes';
import type { KernelShape, PlaneFrame } from '../types';

export interface ThreadAxis {
  o: Vec3;
  d: Vec3;
}

/** How deep the thread goes into the wall. */
export const threadDepth = (r: number, pitch: number): number => Math.min(0.6134 * pitch, 0.45 * r);

/**
 * What a thread takes away, from the axis' origin over the length: around a shaft of radius `r`
 * when external, else a bore of that radius with the thread in its wall.
 */
export function threadTool(
  axis: ThreadAxis,
  r: number,
  pitch: number,
  length: number,
  external = true,
  lefthand = false,
): KernelShape {
  const d = norm(axis.d);
  const o = axis.o;
  const ridge = helicalRidge({ o, d }, r, pitch, length, external, lefthand);
  const before = sub(o, scale(d, 3 * pitch));
  const over = length + 6 * pitch;
  if (external) return cut(cylinder(r + 0.5, length, o, d), [cut(cylinder(r, over, before, d), [ridge])]);
  return common(fuse([cylinder(r, over, before, d), ridge]), [cylinder(2 * r + pitch, length, o, d)]);
}

function helicalRidge(
  { o, d }: ThreadAxis,
  r: number,
  pitch: number,
  length: number,
  external: boolean,
  lefthand: boolean,
): KernelShape {
  const turns = Math.max(1, Math.ceil(length / pitch - 1e-9)) + 1;
  const base = sub(o, scale(d, pitch / 2));
  const path = helix(pitch, turns * pitch, r, base, d, lefthand);
  const start = pointOnEdge(path, 0);
  const out = norm(sub(start, base));
  const section: PlaneFrame = { o: start, x: out, n: norm(cross(out, d)) };
  const [w, e, depth] = [0.45 * pitch, 0.05, threadDepth(r, pitch)];
  const side = external ? 1 : -1;
  const corners = [[e, -w], [e, w], [-depth, 0], [e, -w]].map(([x, y]) => toWorld(section, [side * x, y])); // biome-ignore format: one triangle
  return sweep(polylineWire(corners), path, { frenet: true });
}
