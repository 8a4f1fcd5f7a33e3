// Where a ruled sheet folds over, it begins to run through itself in a single point. There its normal vanishes: those at the
// two ends of a line are opposite, and from one line to the next the turn between them jumps from one side to the other,
// however thin the fold is.
import { inSteps } from '../../../../base/numbers';
import { add, cross, dist, dot, len, mid, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { distanceTo } from '../measure';
import { isFreeFace, parameterRange, surfacePoints } from '../shape';

const LINES = 128;
/** At the very end of a line may be a tip, where there is no normal. */
const ENDS = [0.01, 0.99];

export function isFoldedRuling(face: KernelShape): boolean {
  if (!isFreeFace(face)) return false;
  const { u, v } = parameterRange(face);
  const at = ([from, to]: [number, number], share: number) => from + (to - from) * share;
  const linesAt = (us: readonly number[], vs: readonly number[]): Vec3[][] =>
    surfacePoints(face, point => us.map(s => vs.map(t => point(at(u, s), at(v, t)))));
  const isStraight = (line: Vec3[]) =>
    [1, 2, 3].every(i => dist(line[i], mid(line[i - 1], line[i + 1])) < 1e-6);
  if (!linesAt([0.11, 0.48, 0.78], inSteps(4)).every(isStraight)) return false;
  const lines = linesAt(inSteps(LINES), ENDS);
  const turns = lines.slice(1, -1).map((line, i) => turnAlong(line, lines[i], lines[i + 2]));
  return turns.some(
    // What the surface does beside its face is no matter.
    ({ angle, p }, i) =>
      i > 0 && Math.abs(angle - turns[i - 1].angle) > Math.PI && distanceTo(face, p) < 1e-3,
  );
}

/** By how much the normal turns along a line, and where it is the shortest if it turns right round. */
function turnAlong([start, end]: Vec3[], before: Vec3[], after: Vec3[]): { angle: number; p: Vec3 } {
  const way = sub(end, start);
  const [a, b] = [0, 1].map(i => cross(sub(after[i], before[i]), way));
  const angle = Math.atan2(dot(cross(a, b), norm(way)), dot(a, b));
  return { angle, p: add(start, scale(way, len(a) / (len(a) + len(b)))) };
}
