// One of several pieces was picked, and later cuts went through it as well: which pieces belong to it now.
import type { Among } from '../../types';

const MOST = 6;

/** What only the picked piece touches, and what only the others do. */
export function tellApart(mine: string[], theirs: string[][]): Among {
  const [own, others] = [new Set(mine), new Set(theirs.flat())];
  return {
    own: [...own].filter(name => !others.has(name)).slice(0, MOST),
    others: [...new Set(theirs.flatMap(names => names.filter(name => !own.has(name)).slice(0, 2)))],
  };
}

/** The features and copies by which faces were made. */
const makersOf = (names: string[]): Set<string> =>
  new Set(names.flatMap(name => name.split(/[|+]/)).map(name => name.replace(/\.[^@]*/, '')));

/** None when only the others are left; null when that cannot be told. */
export function ownPieces<T>(
  pieces: readonly T[],
  { own, others }: Among,
  around: (piece: T) => string[],
): T[] | null {
  const [ownParts, otherParts] = [own, others].map(names => new Set(names.flatMap(name => name.split('+'))));
  // The end of a new flange may have become one with a face beside the piece.
  const isPartly = (name: string, some: Set<string>, not: Set<string>) => {
    const parts = name.split('+');
    return parts.some(part => some.has(part)) && !parts.some(part => not.has(part));
  };
  const told = pieces.map(piece => {
    const names = around(piece);
    const isOwn = names.some(name => own.includes(name) || isPartly(name, ownParts, otherParts));
    const isOther = names.some(name => others.includes(name) || isPartly(name, otherParts, ownParts));
    return { piece, makers: makersOf(names), isOwn, isOther };
  });
  const mine = told.filter(one => one.isOwn);
  const theirs = told.filter(one => one.isOther && !one.isOwn);
  if (!mine.length) return own.length && theirs.length === told.length ? [] : null;
  // Between two later cuts a piece touches neither: it belongs to those with which it shares more cuts.
  const known = makersOf([...own, ...others]);
  let between = told.filter(one => !one.isOwn && !one.isOther);
  const ties = ({ makers }: (typeof told)[0], side: typeof told) =>
    [...makers].filter(maker => !known.has(maker) && side.some(one => one.makers.has(maker))).length;
  for (let next = true; next; ) {
    const joining = between.filter(one => ties(one, mine) > ties(one, theirs));
    const leaving = between.filter(one => ties(one, mine) < ties(one, theirs));
    mine.push(...joining);
    theirs.push(...leaving);
    between = between.filter(one => !joining.includes(one) && !leaving.includes(one));
    next = joining.length + leaving.length > 0;
  }
  return mine.map(one => one.piece);
}
