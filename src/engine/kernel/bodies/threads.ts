// Screw threads. A boolean with a helical solid may leave the whole body, or nothing of it, without
// an error, so the volume that went is compared with the one that the thread's shape takes.
import { cross, norm, scale, sub, type Vec3 } from '../../../base/vec';
import {
  common,
  cut,
  cylinder,
  edgesOf,
  fuse,
  helix,
  KernelFailure,
  pointOnEdge,
  polylineWire,
  rotated,
  sweep,
  volOf,
} from '../occt';
import { toWorld } from '../planes';
import type { KernelShape, PlaneFrame } from '../types';

export interface Thread {
  /** Where the thread begins on its axis, and which way it runs. */
  axis: { o: Vec3; d: Vec3 };
  r: number;
  pitch: number;
  length: number;
  /** Cut into a shaft from outside, or else into the wall of a hole. */
  external: boolean;
  lefthand?: boolean;
}

type Sizes = Pick<Thread, 'r' | 'pitch'>;

export const threadDepth = ({ r, pitch }: Sizes): number => Math.min(0.6134 * pitch, 0.45 * r);

/** The section reaches this far out of the wall, so that the two surfaces truly cross. It is narrower at the wall for that. */
const threadOverlap = (t: Sizes): number => Math.min(0.05, threadDepth(t) / 12);

/** The solid that forms a thread: cut from a shaft, or from a body together with its hole. */
function threadTool(
  axis: Thread['axis'],
  r: number,
  pitch: number,
  length: number,
  external = true,
  lefthand = false,
): KernelShape {
  const t = { axis: { o: axis.o, d: norm(axis.d) }, r, pitch, length, external, lefthand };
  const { o, d } = t.axis;
  const stretch = cylinder(2 * r + pitch, length + 0.001, sub(o, scale(d, 0.001)), d);
  return common(helicalRidge(t), [stretch]);
}

/** Longer than the thread by half a turn or more at either end. */
function helicalRidge(t: Thread): KernelShape {
  const {
    axis: { o, d },
    r,
    pitch,
    length,
  } = t;
  const turns = Math.max(1, Math.ceil(length / pitch)) + 1;
  const base = sub(o, scale(d, pitch / 2));
  const path = helix(pitch, turns * pitch, r, base, d, t.lefthand);
  const start = pointOnEdge(edgesOf(path)[0], 0);
  const out = norm(sub(start, base));
  const section: PlaneFrame = { o: start, x: out, n: norm(cross(out, d)) };
  const half = 0.45 * pitch;
  const inwards = t.external ? -1 : 1;
  const corner = (x: number, y: number) => toWorld(section, [inwards * x, y]);
  const overlap = threadOverlap(t);
  const foot = corner(-overlap, -half);
  return sweep(polylineWire([foot, corner(-overlap, half), corner(threadDepth(t), 0), foot]), path, {
    frenet: true,
  });
}

/** What the thread takes from a wall without other features, by the path of its section's centre. */
export function threadVolume(t: Thread): number {
  const depth = threadDepth(t);
  const area = (0.45 * t.pitch * depth ** 2) / (depth + threadOverlap(t));
  const centre = t.r + ((t.external ? -1 : 1) * depth) / 3;
  return area * 2 * Math.PI * centre * (t.length / t.pitch);
}

/** Cuts a thread into a shaft, or into the wall of a hole that is there. */
export const cutThread = (body: KernelShape, t: Thread): KernelShape =>
  verified(body, t, tool => cut(body, [tool]));

/** Adds an inner thread to the solid that a hole is cut with. */
export const threadBore = (bore: KernelShape, t: Thread): KernelShape =>
  verified(bore, t, tool => fuse([bore, tool]));

function verified(shape: KernelShape, t: Thread, combine: (tool: KernelShape) => KernelShape): KernelShape {
  const { axis, r, pitch, length, external, lefthand } = t;
  const tool = threadTool(axis, r, pitch, length, external, lefthand);
  // A thread may start at any angle; where one fails, another will do.
  for (const degrees of [0, 50, 100]) {
    const result = combine(degrees ? rotated(tool, degrees, axis.o, axis.d) : tool);
    const part = Math.abs(volOf(result) - volOf(shape)) / threadVolume(t);
    // Bevelled ends and cross holes leave less to cut.
    if (part > 0.2 && part < 1.01) return result;
  }
  throw new KernelFailure('the thread does not fit on this face');
}
