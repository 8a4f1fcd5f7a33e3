import { addTo } from '../../../base/maps';
import { roundTo } from '../../../base/numbers';
import { keepInRecord, nextBodyName } from '../evaluation';
import { facesOf, namesOf } from '../occt';
import type { BodyRecord, FeatureRecord, KernelShape } from '../types';
import { asBefore, numbersByPlace } from './by-place';

/** What a copy is made as goes with it: a sheet, a bar of the frame, a screw, a mesh. */
export const copyOfBody = (
  { key: from, surface, mesh, meshBody, sm, weld, bars, route, fastener }: BodyRecord,
  own: Pick<BodyRecord, 'key' | 'name' | 'shape' | 'comp'>,
): BodyRecord => ({ ...own, from, surface, mesh, meshBody, sm, weld, bars, route, fastener });

/**
 * The first piece keeps the body's key and name; the others are keyed by the feature that made them, and by their
 * `numbers`, which are those of the list unless told.
 */
export function replaceByPieces(
  bodies: BodyRecord[],
  body: BodyRecord,
  id: string,
  pieces: readonly KernelShape[],
  flags: Partial<BodyRecord> = {},
  numbers: readonly number[] = pieces.map((_, i) => i),
): void {
  const inOrder = pieces.map((shape, k) => ({ shape, i: numbers[k] })).sort((a, b) => a.i - b.i);
  const made = inOrder.map(
    ({ shape, i }): BodyRecord => ({
      key: i ? `${id}:${i}` : body.key,
      name: i ? nextBodyName() : body.name,
      shape,
      ...(i ? { from: body.key, piece: true as const } : { from: body.from, piece: body.piece }),
      ...(body.comp && { comp: body.comp }),
      ...(body.moves && { moves: body.moves.map(move => ({ ...move, forgotten: true as const })) }),
      ...(body.took && { took: body.took }),
      ...(body.surface && { surface: true }),
      ...(body.bars ? !i && { weld: body.weld, bars: body.bars } : body.weld && { weld: body.weld }),
      ...flags,
    }),
  );
  bodies.splice(bodies.indexOf(body), 1, ...made);
}

/** So many faces are enough to know a piece by. */
const FEW = 8;
/** What the side of the plane counts: more than all of these. */
const SIDE = 10;

/**
 * The number that each piece of a split had when the feature was first built. The kernel lists them in another order as
 * soon as an edge is rounded or a post is gone, and what was done to one piece would be done to the next.
 */
export const lastingNumbers = (
  f: FeatureRecord,
  pieces: readonly KernelShape[],
  { mesh, meshBody }: Partial<BodyRecord>,
  sides: readonly string[] = [],
): number[] =>
  // A cut makes a solid of a mesh: what was known by its place once still is.
  mesh || meshBody || f.piecePlaces || areMeshes(pieces)
    ? numbersByPlace(f, pieces, sides)
    : numbersByNames(
        f,
        // Those of the cut are on every piece.
        pieces.map(piece => namesIn(piece).filter(name => !name.startsWith(`${f.id}.`))),
        sides,
      );

/** The same for the solids that one feature makes of several areas, of which one may go or come. */
export const lastingNumbersOfNew = (f: FeatureRecord, solids: readonly KernelShape[]): number[] =>
  areMeshes(solids) ? numbersByPlace(f, solids) : numbersByNames(f, solids.map(namesIn));

const areMeshes = (pieces: readonly KernelShape[]): boolean => pieces.some(piece => piece.faceted);

/** By what each body is known, which may be a curve that it follows. */
export function numbersByNames(
  f: Pick<FeatureRecord, 'id' | 'pieceNames' | 'firstPieces'>,
  given: string[][],
  sides: readonly string[] = [],
): number[] {
  if (!given.some(own => own.length)) return given.map((_, k) => k);
  // Those without any go by their order, or each rebuild would take them for new ones.
  let unnamed = 0;
  const names = given.map(own => (own.length ? own : [`#${unnamed++}`]));
  const met = new Map<string, number>();
  for (const name of names.flat()) met.set(name, (met.get(name) ?? 0) + 1);
  const known = f.pieceNames ?? [];
  const first = f.firstPieces ?? known.length;
  const called = asBefore(
    sides,
    known.flat().filter(name => name.startsWith('@')),
  );
  const sided = names.map((own, k) => (called[k] ? [...own, called[k]] : own));
  // Of a body that was made anew no piece is known: they go by their order, if there are as many.
  const isAnew = !known.flat().some(name => met.has(name));
  const all = isAnew && names.length === known.length ? [] : [...known];
  const numbers = isAnew ? new Map([[0, 0]]) : sameAs(known, first, sided, met);
  const rarity = (name: string) => met.get(name) ?? 0;
  for (const [k, own] of sided.entries()) {
    const n = numbers.get(k) ?? all.length;
    numbers.set(k, n);
    if (isAnew || n === all.length) all[n] = [...own].sort((a, b) => rarity(a) - rarity(b)).slice(0, FEW);
  }
  // Also when nothing is new: the same design may be opened again as it was before it knew them.
  keepInRecord(f, { pieceNames: all, firstPieces: isAnew ? all.length : first });
  return names.map((_, k) => numbers.get(k)!);
}

/** "p.0#6.4" is face 4 of a solid that had 6, and may get more. */
function namesIn(piece: KernelShape): string[] {
  const names = facesOf(piece).flatMap(namesOf);
  return [...new Set(names.map(name => name.replace(/#[^.#]*\./, '#')))];
}

/**
 * Which of the known pieces each one is: those that are most alike first. A face that many have tells little. The `first`
 * of them were there from the beginning.
 */
function sameAs(
  known: string[][],
  first: number,
  names: string[][],
  met: Map<string, number>,
): Map<number, number> {
  const owners = new Map<string, number[]>();
  for (const [i, name] of known.flatMap((own, i) => own.map(name => [i, name] as const)))
    addTo(owners, name, i);
  const pairs = names.flatMap((own, k) => {
    const alike = new Map<number, number>();
    for (const name of own)
      for (const i of owners.get(name) ?? []) {
        const often = met.get(name);
        if (often) alike.set(i, (alike.get(i) ?? 0) + 1 / often);
        // The side alone tells nothing: something else may stand there.
        else if (alike.has(i)) alike.set(i, alike.get(i)! + SIDE);
      }
    return [...alike].map(([i, much]) => ({ k, i, much: roundTo(much, 6) }));
  });
  // Equal ones, such as the two halves of a line, keep their order.
  pairs.sort((a, b) => b.much - a.much || a.k - b.k || a.i - b.i);
  const found = new Map<number, number>();
  const taken = new Set<number>();
  for (const { k, i } of pairs) {
    if (found.has(k) || taken.has(i)) continue;
    found.set(k, i);
    taken.add(i);
  }
  // What stood alone for a while, as posts do without their wall, is a part of its old piece again.
  for (const [k, i] of found) {
    if (i < first) continue;
    const isTold = (name: string) =>
      met.get(name) === 1 && owners.get(name)!.length === 1 && names[k].includes(name);
    const isOld = (pair: { k: number; i: number }) =>
      pair.k === k && pair.i < first && !taken.has(pair.i) && known[pair.i].some(isTold);
    const old = pairs.find(isOld);
    if (!old) continue;
    found.set(k, old.i);
    taken.add(old.i);
  }
  return found;
}
