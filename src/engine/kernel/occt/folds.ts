// Where a ruled sheet folds over, it begins to run through itself in a single point: there its lines run alongside the way
// from one to the next. On a round about that point one turns once around the other, however thin the fold is.
import { add, cross, dist, dot, mid, norm, scale, squareTo, sub, type Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { distanceTo } from './distance';
import { isFreeFace, parameterRange, surfacePoints } from './surfaces';

const STEPS = 64;

export function isFoldedRuling(face: KernelShape): boolean {
  if (!isFreeFace(face)) return false;
  const { u, v } = parameterRange(face);
  const at = ([from, to]: [number, number], step: number) => from + ((to - from) * step) / STEPS;
  const steps = Array.from({ length: STEPS + 1 }, (_, i) => i);
  const netOf = (lines: number[]) =>
    surfacePoints(face, point => lines.map(i => steps.map(j => point(at(u, i), at(v, j)))));
  const isStraight = (line: Vec3[]) =>
    [16, 32, 48].every(i => dist(line[i], mid(line[i - 16], line[i + 16])) < 1e-6);
  if (!netOf([7, 31, 50]).every(isStraight)) return false;
  const net = netOf(steps);
  const inner = steps.slice(1, -2);
  // What the surface does beside its face is no matter.
  const isOnFace = (i: number, j: number) =>
    distanceTo(face, net[i][j]) < 0.1 * dist(net[i][j], net[i + 1][j + 1]);
  return inner.some(i => inner.some(j => isTurning(net, i, j) && isOnFace(i, j)));
}

/** Whether the ways across turn around those along, once around a mesh of the net. */
function isTurning(net: readonly Vec3[][], i: number, j: number): boolean {
  const corners = [[i, j], [i + 1, j], [i + 1, j + 1], [i, j + 1]]; // biome-ignore format: a round
  const along = norm(corners.map(([i, j]) => sub(net[i][j + 1], net[i][j - 1])).reduce(add));
  const [x, y] = [squareTo(along), cross(along, squareTo(along))];
  const angles = corners.map(([i, j]) => {
    const own = norm(sub(net[i][j + 1], net[i][j - 1]));
    const across = sub(net[i + 1][j], net[i - 1][j]);
    const aside = sub(across, scale(own, dot(across, own)));
    return Math.atan2(dot(aside, y), dot(aside, x));
  });
  const turns = angles.map((angle, k) => Math.round((angles[(k + 1) % 4] - angle) / (2 * Math.PI)));
  return turns.reduce((a, b) => a + b) !== 0;
}
