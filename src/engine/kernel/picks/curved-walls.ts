// The curved walls that stand square on the edges of a flat face. A chamfer or a fillet all around that face leaves
// them where they are, and so they tell how the face was moved.
import { add, dot, m4Dir, type Mat4, m4Pt, near3, scale, type Vec3 } from '../../../base/vec';
import { roundTo } from '../../../base/numbers';
import { axisOfFace, isFlatFace, rowsOfSurface } from '../occt';
import type { FaceStand, KernelShape } from '../types';
import { moveBetween } from './rigid-move';
import { type Level, wallsNamed } from './walls';

type Points = Required<FaceStand>['around'];

const SAME = 1e-4;
const MOST = 6;

/** Points of those walls at the level of the face. One that leans has none. */
export function curvedWalls(
  solids: readonly KernelShape[],
  names: string[],
  level: Level,
): Points | undefined {
  const all = [...new Set(names)].sort().flatMap(name => {
    const points = pointsOf(solids, name, level);
    return points ? [[name, points] as const] : [];
  });
  const some = all.slice(0, MOST);
  return some.flatMap(([, points]) => points).length > 1 ? Object.fromEntries(some) : undefined;
}

function pointsOf(solids: readonly KernelShape[], name: string, level: Level): Vec3[] | undefined {
  const [first, ...others] = wallsNamed(solids, name).map(wall => pointsOn(wall, level));
  const isSame = (points?: Vec3[]) => points?.every((p, i) => first?.[i] && near3(p, first[i], SAME));
  return others.every(isSame) ? first : undefined;
}

function pointsOn(wall: KernelShape, { back, n, height }: Level): Vec3[] | undefined {
  if (!n || isFlatFace(wall)) return undefined;
  const [low, high] = rowsOf(wall)?.map(row => row.map(p => m4Pt(back, p))) ?? [];
  const atLevel = (p: Vec3) => add(p, scale(n, height - dot(p, n)));
  const points = low?.map(atLevel);
  return points?.every((p, i) => near3(p, atLevel(high[i]), SAME)) ? points.map(rounded) : undefined;
}

const rounded = (p: Vec3): Vec3 => p.map(v => roundTo(v, 9)) as Vec3;

const rows = new WeakMap<KernelShape, Vec3[][] | null>();

function rowsOf(wall: KernelShape): Vec3[][] | null {
  let known = rows.get(wall);
  if (known === undefined) {
    const axis = axisOfFace(wall);
    known = axis ? [[axis.o], [add(axis.o, axis.d)]] : (rowsOfSurface(wall) ?? null);
    rows.set(wall, known);
  }
  return known;
}

/**
 * How a face was moved with those walls; undefined where they have another form now, or have turned: the end of a
 * thread turns when the rod grows.
 */
export function movedWith(
  { around, n }: FaceStand,
  solids: readonly KernelShape[],
  level: Level,
): Mat4 | undefined {
  const now = around && level.n && curvedWalls(solids, Object.keys(around), level);
  const move = now && moveBetween(marksOf(around, n), marksOf(now, level.n!));
  return move && [X, Y].every(way => near3(m4Dir(move, way), way, SAME)) ? move : undefined;
}
const X: Vec3 = [1, 0, 0];
const Y: Vec3 = [0, 1, 0];

/** With a second one above each, two are enough. */
const marksOf = (around: Points, n: Vec3): Record<string, Vec3> =>
  Object.fromEntries(
    Object.entries(around).flatMap(([name, points]) =>
      points.flatMap((p, i) => [
        [`${name} ${i}`, p],
        [`${name} ${i} above`, add(p, n)],
      ]),
    ),
  );
