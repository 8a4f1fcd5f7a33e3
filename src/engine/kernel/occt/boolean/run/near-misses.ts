// Walls of different solids that miss each other by less than a hundredth of a micrometre, as after a file in inches or
// a pick on screen. Below a tenth of that the kernel takes some of their corners for one and others not: it cuts
// nothing, or leaves solids lying in each other, without an error. Above, it leaves a skin or a slit that nobody can see.
import { dist, dot, near3, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { gapsAtTips } from './poles';
import { axisOfFace, facesOf, planeOfFace, surfaceType } from '../../shape';

interface Wall {
  /** How far a flat wall lies from the origin, or a round one from its axis. */
  at: number;
  way: Vec3;
  /** Where the axis of a round wall passes the origin. */
  foot: Vec3;
}

const ORIGIN: Vec3 = [0, 0, 0];
const unsigned = (way: Vec3): Vec3 => (way.find(v => Math.abs(v) > 1e-3)! < 0 ? scale(way, -1) : way);

function wallOf(face: KernelShape): Wall | undefined {
  const type = surfaceType(face);
  if (type === 'PLANE') {
    const { o, n } = planeOfFace(face);
    const way = unsigned(n);
    return { at: dot(o, way), way, foot: ORIGIN };
  }
  if (type !== 'CYLINDRE') return undefined;
  const { o, d, r } = axisOfFace(face)!;
  return { at: r, way: unsigned(d), foot: sub(o, scale(d, dot(o, d))) };
}

const known = new WeakMap<KernelShape, Wall[]>();

/** One for all faces that lie in one another. */
function wallsOf(shape: KernelShape): Wall[] {
  let walls = known.get(shape);
  if (walls) return walls;
  const each = new Map<string, Wall>();
  for (const wall of facesOf(shape).map(wallOf))
    if (wall) each.set([wall.at, ...wall.way, ...wall.foot].map(v => Math.round(v * 1e8)).join(), wall);
  known.set(shape, (walls = [...each.values()]));
  return walls;
}

/** The kernel's own idea of the same place, for two corners. */
const SAME = 1.5e-7;
const TOLERANCES = [0, 1e-6, 1e-5, 1e-4];
/** From each tolerance up to some twice as much, walls are taken for one only in part. */
const isMisjudged = (gap: number, tolerance: number): boolean =>
  gap > tolerance + SAME && gap < 2 * tolerance + NOTHING;
/** So little, in millimetres, nobody leaves between two walls on purpose. */
const NOTHING = 1e-5;
const WIDEST = 3 * NOTHING;
const WIDEST_AT_TIP = TOLERANCES.at(-1)!;

/** What has to be taken for touching, so that all walls that nearly lie in each other do, or none. */
export function toleranceFor(inputs: readonly KernelShape[]): number {
  const walls = inputs.flatMap((shape, of) =>
    shape.faceted ? [] : wallsOf(shape).map(wall => ({ wall, of })),
  );
  walls.sort((a, b) => a.wall.at - b.wall.at);
  const gaps: number[] = [];
  walls.forEach(({ wall, of }, i) => {
    for (let j = i + 1; j < walls.length && walls[j].wall.at - wall.at < WIDEST; j++) {
      const { wall: other, of: otherOf } = walls[j];
      const gap = other.at - wall.at + dist(wall.foot, other.foot);
      if (gap > SAME && gap < WIDEST && of !== otherOf && near3(wall.way, other.way, 1e-6)) gaps.push(gap);
    }
  });
  const tips = gapsAtTips(inputs).filter(gap => gap < WIDEST_AT_TIP);
  const isGood = (tolerance: number) =>
    tips.every(gap => gap < tolerance) && !gaps.some(gap => isMisjudged(gap, tolerance));
  return TOLERANCES.find(isGood) ?? 0;
}
