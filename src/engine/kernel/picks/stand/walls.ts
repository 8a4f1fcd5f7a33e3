// The flat faces that bound another face. One that is cut off at its foot, by a chamfer or a groove, still tells how
// far that face belongs.
import { add, cross, dot, type Mat4, m4Dir, m4Pt, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import { edgesOf, isFlatFace, planeOfFace, segmentOf } from '../../occt';
import type { KernelShape } from '../../types';
import { facesNamed } from '../near/names';

/** What the walls of a face are measured in: the frame, and of a flat face its normal and height there. */
export interface Level {
  back: Mat4;
  n?: Vec3;
  height: number;
}

const SAME = 1e-4;

/**
 * Where a wall that stands square to an axis crosses it, or a corner between two walls lies along it. Of two corners
 * between a flat wall and a curved one, `end` says which is meant: 0 for the first along the axis, 1 for the last.
 */
export function crossing(
  walls: readonly KernelShape[],
  axis: Vec3,
  level: Level,
  end: number,
): number | undefined {
  if (!walls.every(isFlatFace)) return walls.length > 1 ? uprightBetween(walls, axis, level, end) : undefined;
  const planes = walls.map(wall => {
    const { o, n } = planeOfFace(wall);
    const way = m4Dir(level.back, n);
    return { way, off: dot(way, m4Pt(level.back, o)) };
  });
  return planes.length === 1 ? squareTo(planes[0], axis, level) : cornerOf(planes, axis, level);
}

interface Plane {
  way: Vec3;
  off: number;
}

function squareTo({ way, off }: Plane, axis: Vec3, { n, height }: Level): number | undefined {
  const lean = n ? dot(way, n) : 0;
  const along = dot(way, axis);
  const level = Math.sqrt(Math.max(0, 1 - lean * lean));
  if (level < 1e-3 || Math.abs(along) < (1 - 1e-9) * level) return undefined;
  return (off - lean * height) / along;
}

function cornerOf([a, b]: Plane[], axis: Vec3, { n, height }: Level): number | undefined {
  if (!n) return undefined;
  const size = dot(a.way, cross(b.way, n));
  if (Math.abs(size) < 1e-3) return undefined;
  const parts = [
    scale(cross(b.way, n), a.off),
    scale(cross(n, a.way), b.off),
    scale(cross(a.way, b.way), height),
  ];
  return dot(parts.reduce(add), axis) / size;
}

/** The edges that stand square on the face are left when its own are cut off. */
function uprightBetween([a, b]: readonly KernelShape[], axis: Vec3, { back, n }: Level, end: number) {
  if (!n) return undefined;
  const others = edgesOf(b);
  const at = edgesOf(a).flatMap(edge => {
    const line = others.includes(edge) ? segmentOf(edge)?.map(p => m4Pt(back, p)) : null;
    return line && Math.abs(dot(norm(sub(line[1], line[0])), n)) > 1 - 1e-9 ? [dot(line[0], axis)] : [];
  });
  return at.length ? (end ? Math.max(...at) : Math.min(...at)) : undefined;
}

export const wallsNamed = (solids: readonly KernelShape[], name: string): KernelShape[] =>
  solids.flatMap(shape => {
    const { faces, sure } = facesNamed(shape, name);
    return sure ? [...faces.keys()] : [];
  });

/** All pieces of a wall lie alike. */
const common = (all: number[]): number | undefined =>
  all.every(at => Math.abs(at - all[0]) < SAME) ? all[0] : undefined;

/** The same for walls that are known by name, wherever they are on the solid or its pieces now. */
export function crossingOf(
  solids: readonly KernelShape[],
  names: string,
  axis: Vec3,
  level: Level,
  end: number,
): number | undefined {
  const [first, second] = names.split('|').map(name => wallsNamed(solids, name));
  const sets = second ? first.flatMap(a => second.map(b => [a, b])) : first.map(a => [a]);
  return common(sets.flatMap(walls => crossing(walls, axis, level, end) ?? []));
}

/** How far along a line it runs into a wall. */
export function crossingAlong(shape: KernelShape, name: string, from: Vec3, way: Vec3): number | undefined {
  return common(
    wallsNamed([shape], name).flatMap(wall => {
      const { o, n } = planeOfFace(wall);
      const slope = dot(way, n);
      return isFlatFace(wall) && Math.abs(slope) > 1e-3 ? [dot(sub(o, from), n) / slope] : [];
    }),
  );
}
