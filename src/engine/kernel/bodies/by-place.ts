// Pieces of meshes and bodies of free forms have no names to know them by, but a place and a size.
import { roundTo } from '../../../base/numbers';
import { dot, type Vec3 } from '../../../base/vec';
import { keepInRecord } from '../evaluation';
import { area, roughBounds } from '../occt';
import type { FeatureRecord, KernelShape, PiecePlace } from '../types';

/**
 * What the side is called on which each piece lies, by the way to it from a flat cut; also when the plane is turned over.
 * That tells pieces apart when the plane is moved over most of what they were known by.
 */
export const sidesOf = (ways: readonly (Vec3 | undefined)[]): string[] =>
  ways.map(way => (way ? `@${way.map(v => roundTo(v, 2) + 0)}` : ''));

/** A plane that was tilted since has the same two sides. */
export function asBefore(sides: readonly string[], known: readonly string[]): string[] {
  const wayOf = (side: string) => side.slice(1).split(',').map(Number) as Vec3;
  const nearness = (a: string, b: string) => dot(wayOf(a), wayOf(b));
  return sides.map(side => {
    const [nearest] = side ? known.toSorted((a, b) => nearness(side, b) - nearness(side, a)) : [];
    return nearest && nearness(side, nearest) > 0.5 ? nearest : side;
  });
}

/** The number that each piece had when it was first met. */
export function numbersByPlace(
  f: FeatureRecord,
  pieces: readonly KernelShape[],
  sides: readonly string[] = [],
): number[] {
  const known: PiecePlace[] = f.piecePlaces ?? [];
  const called = asBefore(
    sides,
    known.flatMap(({ side }) => side ?? []),
  );
  const now = pieces.map((piece, k) => ({ ...placeOf(piece), ...(called[k] && { side: called[k] }) }));
  const there = [...known.keys()].filter(i => !known[i].isGone);
  const found = bySide(now, known) ?? (isMoved(now, known) ? new Map(there.entries()) : alike(now, known));
  const all = known.map((place): PiecePlace => ({ ...place, isGone: true }));
  const numbers = now.map((place, k) => {
    const i = found.get(k) ?? all.length;
    all[i] = place;
    return i;
  });
  keepInRecord(f, { piecePlaces: all });
  return numbers;
}

const placeOf = (piece: KernelShape): PiecePlace => ({
  box: roughBounds(piece)
    .flat()
    .map(v => roundTo(v, 3)),
  size: roundTo(area(piece), 3),
});

const isAsLarge = (a: PiecePlace, b: PiecePlace): boolean => Math.abs(a.size - b.size) <= 1e-3 * a.size;

/** 1 for the same box, 0 for one beside it. */
function overlap(a: number[], b: number[]): number {
  const slack = 1e-3 * Math.max(a[3] - a[0], a[4] - a[1], a[5] - a[2]);
  let part = 1;
  for (let i = 0; i < 3 && part; i++) {
    const shared = Math.min(a[i + 3], b[i + 3]) - Math.max(a[i], b[i]) + slack;
    const both = Math.max(a[i + 3], b[i + 3]) - Math.min(a[i], b[i]) + slack;
    part *= Math.max(0, shared / both);
  }
  return part;
}
const SAME = 0.95;

/** Two halves, if there were two before: they stay on their sides of the plane, wherever that is. */
function bySide(now: PiecePlace[], known: PiecePlace[]): Map<number, number> | undefined {
  const found = now.map(({ side }) => known.findIndex(old => side && !old.isGone && old.side === side));
  return found.includes(-1) || new Set(found).size < found.length ? undefined : new Map(found.entries());
}

/** Whether all of them were moved, turned or scaled together: their order is the same then. */
function isMoved(now: PiecePlace[], known: PiecePlace[]): boolean {
  const then = known.filter(({ isGone }) => !isGone);
  if (now.length !== then.length) return false;
  const [laid, lay] = [now, then].map(inWhole);
  if (laid.every((box, k) => overlap(box, lay[k]) > SAME)) return true;
  if (!now.every((place, k) => isAsLarge(place, then[k]))) return false;
  const still = now.filter(({ box }) => known.some(old => overlap(box, old.box) > SAME));
  return 2 * still.length < now.length;
}

/** The boxes as parts of the one around them all. */
function inWhole(all: PiecePlace[]): number[][] {
  const ends = [0, 1, 2].map(i => [
    Math.min(...all.map(({ box }) => box[i])),
    Math.max(...all.map(({ box }) => box[i + 3])),
  ]);
  return all.map(({ box }) =>
    box.map((v, i) => {
      const [low, high] = ends[i % 3];
      return (v - low) / (high - low || 1);
    }),
  );
}

/** Which of the known pieces each one is: that in its place, or else one of its size from elsewhere. */
function alike(now: PiecePlace[], known: PiecePlace[]): Map<number, number> {
  const pairs = now.flatMap((place, k) =>
    known.flatMap((old, i) => {
      const shared = overlap(place.box, old.box);
      const isBeside = !!place.side && place.side === old.side;
      const much = shared + (isBeside ? 2 : 0) + (isAsLarge(place, old) ? 1 : 0) + (old.isGone ? 0 : 0.01);
      return shared > 0.1 ? { k, i, much } : [];
    }),
  );
  const found = new Map<number, number>();
  const taken = new Set<number>();
  const take = (k: number, i: number) => {
    if (found.has(k) || taken.has(i)) return;
    found.set(k, i);
    taken.add(i);
  };
  for (const { k, i } of pairs.sort((a, b) => b.much - a.much)) take(k, i);
  for (const [k, place] of now.entries()) {
    const i = found.has(k)
      ? -1
      : known.findIndex((old, i) => !taken.has(i) && !old.isGone && isAsLarge(place, old));
    if (i >= 0) take(k, i);
  }
  return found;
}
