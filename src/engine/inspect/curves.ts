// Lines that show how a face or an edge is built, as the ends of segments, two by two.
import { clamp, inSteps } from '../../base/numbers';
import { add, dist, norm, scale, sub, type Vec3 } from '../../base/vec';
import { attempt, lengthOf, parameterRange, pointAt, pointsOnEdge } from '../kernel/occt';
import type { KernelShape } from '../kernel/types';

const segments = (points: (Vec3 | undefined)[]): Vec3[] =>
  points.flatMap((p, i) => {
    const before = points[i - 1];
    return before && p ? [before, p] : [];
  });

/** Lines of constant u and of constant v that part a face into `count` strips each way. */
export function isocurves(face: KernelShape, count: number): { u: Vec3[]; v: Vec3[] } {
  const { u, v } = parameterRange(face);
  const at = (s: number, t: number) =>
    attempt(() => pointAt(face, u[0] + (u[1] - u[0]) * s, v[0] + (v[1] - v[0]) * t));
  const levels = inSteps(clamp(Math.round(count || 8), 2, 40)).slice(1, -1);
  return {
    u: levels.flatMap(level => segments(inSteps(32).map(part => at(level, part)))),
    v: levels.flatMap(level => segments(inSteps(32).map(part => at(part, level)))),
  };
}

/** Teeth as long as the edge is curved, towards the centre of its bend, and the line through their tips. */
export function comb(edge: KernelShape, density: number, gain: number): { teeth: Vec3[]; envelope: Vec3[] } {
  const n = clamp(Math.round(density || 50), 8, 400);
  const points = pointsOnEdge(edge, inSteps(n));
  const reach = 8 * (gain || 1) * (attempt(() => lengthOf(edge)) ?? 1);
  const inner = points.slice(1, -1).map((p, i) => {
    const [before, after] = [points[i], points[i + 2]];
    const turn = sub(norm(sub(after, p)), norm(sub(p, before)));
    return scale(turn, reach / (dist(before, p) + dist(p, after) || 1e-6));
  });
  // An end has a neighbour on one side only: its tooth carries on from the two before it.
  const beyond = (last: Vec3, second: Vec3) => sub(scale(last, 2), second);
  const teeth = [beyond(inner[0], inner[1]), ...inner, beyond(inner[n - 2], inner[n - 3])];
  const tips = points.map((p, i) => add(p, teeth[i]));
  return { teeth: points.flatMap((p, i) => [p, tips[i]]), envelope: segments(tips) };
}
