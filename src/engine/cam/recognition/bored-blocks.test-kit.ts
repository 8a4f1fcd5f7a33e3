// Random blocks with all that a hole can meet on its way: bores from the side, flanges, steps, counterbores and
// grooves. What stands where is known from their sizes, so that no code of the program is asked.
import { dice } from '../../../base/dice.test-kit';
import type { Vec3 } from '../../../base/vec';
import { cone, cut, cylinder } from '../../kernel/occt';
import type { KernelShape } from '../../kernel/types';
import { block, post } from '../parts.test-kit';

interface Cut {
  shape: KernelShape;
  has: (p: Vec3) => boolean;
}

const box = (from: Vec3, to: Vec3): Cut => ({
  shape: block(to[0] - from[0], to[1] - from[1], to[2] - from[2], from),
  has: p => p.every((v, i) => v > from[i] && v < to[i]),
});

const across = (axis: 0 | 1, at: number, z: number, r: number): Cut => ({
  shape: cylinder(r, 2 * CELL + 2, axis ? [at, -1, z] : [-1, at, z], axis ? [0, 1, 0] : [1, 0, 0]),
  has: p => Math.hypot(p[1 - axis] - at, p[2] - z) < r,
});

const down = (x: number, y: number, dia: number, from: number, to: number): Cut => ({
  shape: post(dia, x, y, from, to),
  has: p => Math.hypot(p[0] - x, p[1] - y) < dia / 2 && p[2] > from && p[2] < to,
});

function groove(x: number, y: number, outer: number, inner: number, from: number, to: number): Cut {
  const [all, land] = [down(x, y, outer, from, to), down(x, y, inner, from, to)];
  return { shape: cut(all.shape, [land.shape]), has: p => all.has(p) && !land.has(p) };
}

/** With a bar left standing across its floor. */
function barred(x: number, y: number, dia: number, from: number, to: number, high: number): Cut {
  const [all, bar] = [
    down(x, y, dia, from, to),
    box([x - dia, y - dia / 8, from], [x + dia, y + dia / 8, from + high]),
  ];
  return { shape: cut(all.shape, [bar.shape]), has: p => all.has(p) && !bar.has(p) };
}

/** What the point of a drill of 118° leaves. */
function point(x: number, y: number, dia: number, z: number): Cut {
  const high = dia / 2 / Math.tan((59 * Math.PI) / 180);
  return {
    shape: cone([x, y, z], [0, 0, -1], dia / 2, high),
    has: p =>
      p[2] <= z && p[2] > z - high && Math.hypot(p[0] - x, p[1] - y) < (dia / 2) * (1 - (z - p[2]) / high),
  };
}

const CELL = 34;

export function boredBlock(seed: number) {
  const { between, below, pick } = dice(seed);
  const size = (low: number, high: number) => between(low, high, 0.1);
  const h = size(24, 60);
  const cuts: Cut[] = [];
  const axes: { x: number; y: number; dias: number[]; bar: number }[] = [];
  for (let i = below(3); i > 0; i--) {
    const [axis, r] = [pick([0, 1] as const), size(2, 9)];
    cuts.push(across(axis, CELL * (below(2) + 0.5) + size(-3, 3), size(r + 2, h - r - 2), r));
  }
  if (!below(3)) {
    const low = size(5, h - 12);
    cuts.push(box([-1, -1, low], [2 * CELL + 1, CELL * pick([1, 0.9]), size(low + 2, h - 5)]));
  }
  for (const i of [0, 1])
    for (const j of [0, 1]) {
      const [x, y] = [CELL * (i + 0.5) + size(-2, 2), CELL * (j + 0.5) + size(-2, 2)];
      const top = below(4) ? h : size(0.6 * h, h - 1);
      if (top < h) cuts.push(box([CELL * i, CELL * j, top], [CELL * (i + 1), CELL * (j + 1), h + 1]));
      const dia = size(2, 12);
      const wide = dia + size(1, 8);
      const [land, outer] = [dia + size(2, 6), dia + size(9, 14)];
      const depth = size(3, top - 2);
      const kind = below(9);
      const bar = kind === 8 ? depth * size(0.2, 0.4) : 0;
      if (kind === 1) cuts.push(point(x, y, dia, top - depth), down(x, y, dia, top - depth, h + 1));
      else if (kind === 8) cuts.push(barred(x, y, dia, top - depth, h + 1, bar));
      else if (kind < 7) cuts.push(down(x, y, dia, below(2) ? top - depth : -1, h + 1));
      if (kind === 2) cuts.push(down(x, y, wide, top - size(1, 4), h + 1));
      if (kind === 3) cuts.push(down(x, y, wide, -1, size(1, 4)));
      if (kind === 4) cuts.push(down(x, y, wide, depth / 2, depth / 2 + size(0.5, 1.5)));
      if (kind >= 5 && kind < 8) cuts.push(groove(x, y, outer, land, top - size(1, 3), h + 1));
      axes.push({ x, y, dias: [dia, wide, land, outer], bar });
    }
  const shape = cut(
    block(2 * CELL, 2 * CELL, h),
    cuts.map(one => one.shape),
  );
  const inBlock = ([x, y, z]: Vec3) => x > 0 && x < 2 * CELL && y > 0 && y < 2 * CELL && z > 0 && z < h;
  return { shape, h, axes, solid: (p: Vec3) => inBlock(p) && !cuts.some(one => one.has(p)) };
}

export type BoredBlock = ReturnType<typeof boredBlock>;

export const circle = (x: number, y: number, r: number, z: number, n = 24): Vec3[] =>
  Array.from({ length: n }, (_, i) => {
    const turn = (2 * Math.PI * i) / n;
    return [x + r * Math.cos(turn), y + r * Math.sin(turn), z];
  });

export interface SeenHole {
  x: number;
  y: number;
  dia: number;
  top: number;
  bottom: number;
  /** Open to its whole width above, and right down. */
  reachable: boolean;
  through: boolean;
  /** Cavities have left so little of its wall that it may end there or farther on, or be no hole at all. */
  doubtful: boolean;
}

const STEP = 0.05;
const AROUND = 240;
const WIDTHS = Array.from({ length: 14 }, (_, i) => 0.97 * (1 - i / 14));

/** The holes as one finds them by looking down each axis: open to their whole width, with a wall round them. */
export function seenHoles({ solid, axes, h }: BoredBlock): SeenHole[] {
  const standing = ([x, y, z]: Vec3) => [-0.04, 0, 0.04].filter(off => solid([x, y, z + off])).length;
  /** Upright, and at this width; what stands farther out is no wall. */
  const wallAt = (x: number, y: number, dia: number, z: number) => {
    const inside = circle(x, y, dia / 2 - 0.01, z, AROUND);
    return circle(x, y, dia / 2 + 0.01, z, AROUND).flatMap((p, i) =>
      standing(p) === 3 && !standing(inside[i]) ? [i] : [],
    );
  };
  return axes.flatMap(({ x, y, dias, bar }) =>
    dias.flatMap(dia => {
      const found: SeenHole[] = [];
      let clear: number[] = [];
      const close = (end: number) => {
        const walls = clear.map(z => ({ z, at: wallAt(x, y, dia, z) })).filter(({ at }) => at.length);
        const round = new Set(walls.flatMap(({ at }) => at)).size;
        const [start] = clear;
        clear = [];
        if (round < 0.6 * AROUND) return;
        const [top, bottom] = [walls[0].z + STEP / 2, walls.at(-1)!.z - STEP / 2];
        const [reachable, isOpen] = [start > h - STEP, end < 0];
        // A groove in the wall of a bore has metal at both ends.
        if (!reachable && !isOpen && top > start - STEP && bottom < end + 2 * STEP) return;
        const ends = [walls[0], walls.at(-1)!].map(({ at }) => at.length);
        const doubtful = Math.min(round - 0.6 * AROUND, ...ends) < 0.3 * AROUND || top - bottom < bar;
        found.push({ x, y, dia, top, bottom, reachable, through: reachable && isOpen, doubtful });
      };
      const isFree = (z: number) =>
        !circle(x, y, 0.495 * dia, z, AROUND).some(solid) &&
        WIDTHS.every(part => !circle(x, y, (part * dia) / 2, z, 16).some(solid));
      for (let z = h - STEP / 2; z > 0; z -= STEP)
        if (isFree(z)) clear.push(z);
        else if (clear.length) close(z);
      if (clear.length) close(-1);
      return found;
    }),
  );
}
