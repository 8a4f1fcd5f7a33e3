// Dovetail slots: pairs of flat walls that lean over a slot which opens upward.
import { toDegrees } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { add, dot, mul, perp, unit } from '../../../base/vec2';
import { cornersOf } from '../../meshops/mesh';
import { shadowOf, sliceLoops } from '../geometry/outlines';
import type { CamBody, CamFace, DovetailSlot } from '../types';
import { Zone } from '../geometry/zone';

/** Less than this is no wall and no gap. */
const LEAST = 0.05;

/** The point `along` the slot and `across` it. */
export const slotPoint = ({ u, h }: Pick<DovetailSlot, 'u' | 'h'>, along: number, across: number): Vec2 =>
  add(mul(u, along), mul(h, across));

/** Whether a cutter's angle is that of a slot. */
export const sameAngle = (a: number, b: number): boolean => Math.abs(a - b) <= 0.5;

function wallOf({ mesh }: CamBody, { normal, triangles, box }: CamFace) {
  if (!normal || !(normal[2] > -0.985 && normal[2] < -0.05)) return [];
  const h = unit([normal[0], normal[1]]);
  const u = perp(h);
  const points = triangles.flatMap(t => cornersOf(mesh, t));
  const along = points.map(([x, y]) => dot([x, y], u));
  const [t0, t1, z0, z1] = [Math.min(...along), Math.max(...along), box.min[2], box.max[2]];
  if (z1 - z0 < LEAST || t1 - t0 < LEAST) return [];
  const [bottom, top] = [z0, z1].map(height => {
    const [x, y] = points.find(([, , z]) => Math.abs(z - height) < 1e-4)!;
    return dot([x, y], h);
  });
  return [{ u, h, t0, t1, z0, z1, bottom, top, angle: toDegrees(Math.acos(-normal[2])) }];
}

function slotsOf(body: CamBody): DovetailSlot[] {
  const walls = body.faces.flatMap(face => wallOf(body, face));
  return walls.flatMap((a, i) => {
    // A wall that faces `a` counts its positions the other way round.
    const [pair] = walls
      .map(b => ({ b, gap: -b.bottom - a.bottom, t0: Math.max(a.t0, -b.t1), t1: Math.min(a.t1, -b.t0) }))
      .filter(
        ({ b }) => dot(a.h, b.h) <= -0.999 && Math.abs(a.z0 - b.z0) <= 0.01 && sameAngle(a.angle, b.angle),
      )
      .filter(({ gap, t0, t1 }) => gap > LEAST && t1 - t0 >= LEAST)
      .sort((p, q) => p.gap - q.gap);
    if (!pair || walls.indexOf(pair.b) < i) return [];
    const { b, gap, t0, t1 } = pair;
    const { u, h, z0, angle } = a;
    const [top, z1, centre] = [-b.top - a.top, Math.min(a.z1, b.z1), a.bottom + gap / 2];
    if (top <= LEAST || gap <= top + 1e-3) return [];
    if (new Zone(shadowOf(body.mesh)(z1 + 1e-3)).has(slotPoint(a, (t0 + t1) / 2, centre))) return [];
    const section = new Zone(sliceLoops(body.mesh, (z0 + z1) / 2));
    const [open0, open1] = [t0 - 0.2, t1 + 0.2].map(t => !section.has(slotPoint(a, t, centre)));
    return {
      u,
      h,
      sA: a.bottom,
      sB: -b.bottom,
      t0,
      t1,
      z0,
      z1,
      top,
      bottom: gap,
      depth: z1 - z0,
      angle,
      open0,
      open1,
    };
  });
}

/** From the highest floor down. */
export const findDovetails = (bodies: CamBody[]): DovetailSlot[] =>
  bodies.flatMap(slotsOf).sort((a, b) => b.z0 - a.z0 || a.t0 - b.t0);
