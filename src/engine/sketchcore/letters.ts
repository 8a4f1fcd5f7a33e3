// Which letter is which once a text reads otherwise: what is made of one, and done to that, stays with it.
import { type Box2, boxesMeet, boxOf } from '../../base/box2';
import { roundTo } from '../../base/numbers';
import { type Sign, signsOf, textPolys } from './text';
import type { KnownText, LetterPlace, SketchEntity, TextEntity } from './types';

/**
 * The texts of a sketch, with what was known of them. One that is written over a deleted one takes over its letters:
 * that is how people change a text.
 */
export function textsNow(entities: readonly SketchEntity[], known: readonly KnownText[] = []): KnownText[] {
  const texts = entities.filter(e => e.t === 'text');
  const ids = new Set(texts.map(({ id }) => id));
  const left = new Set(known);
  const oldOf = ({ id }: TextEntity, box: Box2) => {
    const isOver = (old: KnownText) => !ids.has(old.id) && boxesMeet(old.box, box);
    const old = [...left].find(one => one.id === id) ?? [...left].find(isOver);
    if (old) left.delete(old);
    return old;
  };
  const now = texts.flatMap((text): KnownText[] => {
    const outlines = textPolys(text).filter(poly => poly.length > 2);
    // Its font has not come yet.
    if (!outlines.length) return [];
    const box = boxOf(outlines.flat()).map(v => roundTo(v, 1)) as Box2;
    const { name = text.id, letters = [] } = oldOf(text, box) ?? {};
    const isSame = readsSo(text, outlines.length, letters);
    return [{ id: text.id, name, box, letters: isSame ? letters : lettersNow(signsOf(text), letters) }];
  });
  return [...now, ...left];
}

/** For each outline of a text its number, and what its letter is called. */
export const outlinesIn = ({ name, letters }: KnownText): { letter: number; called: string }[] =>
  letters.flatMap(([, outlines, isGone]) =>
    isGone ? [] : outlines.map(letter => ({ letter, called: `${name}~${outlines[0]}` })),
  );

/** The text without the letter, by which older picks know it. */
export const textOfLetter = (name: string): string => name.replace(/~\d+$/, '');

/** Whether nothing has changed, as is mostly so. */
function readsSo({ text }: TextEntity, outlines: number, letters: LetterPlace[]): boolean {
  const there = letters.filter(([, , isGone]) => !isGone);
  const count = there.reduce((sum, [, own]) => sum + own.length, 0);
  return count === outlines && there.map(([sign]) => sign).join('') === `${text}\n`;
}

/** Another sign may be written in place of a letter, and keeps its name. One that is gone only comes back itself. */
function lettersNow(signs: Sign[], known: LetterPlace[]): LetterPlace[] {
  let next = Math.max(-1, ...known.flatMap(([, outlines]) => outlines)) + 1;
  const written = ({ sign, outlines }: Sign, before: number[] = []): LetterPlace => [
    sign,
    Array.from({ length: outlines }, (_, i) => before[i] ?? next++),
  ];
  const best = likenesses(signs, known);
  const now: LetterPlace[] = [];
  const fresh: [at: number, sign: Sign][] = [];
  for (let i = 0, j = 0; i < signs.length || j < known.length; ) {
    const [sign, letter] = [signs[i], known[j]];
    if (sign && letter && best[i][j] === best[i + 1][j + 1] + likeness(sign, letter)) {
      now.push(written(sign, letter[1]));
      i++;
      j++;
    } else if (letter && best[i][j] === best[i][j + 1]) {
      now.push([letter[0], letter[1], true]);
      j++;
    } else {
      fresh.push([now.length, sign]);
      now.push([sign.sign, []]);
      i++;
    }
  }
  const back = new Set<LetterPlace>();
  for (const [at, sign] of fresh) {
    // It may have been moved, or written again.
    const old = now.find(one => one[2] && one[0] === sign.sign && !back.has(one));
    if (old) back.add(old);
    now[at] = written(sign, old?.[1]);
  }
  return now.filter(letter => !back.has(letter));
}

/**
 * How much speaks for it that a sign is written in the place of a letter; less than 0 where it cannot be. A space that
 * took over a letter would lose what that is called.
 */
const likeness = ({ sign, outlines }: Sign, [before, known, isGone]: LetterPlace): number => {
  if (sign === before) return isGone ? 6 : 7;
  return isGone || !outlines || !known.length ? -1 : 2;
};

/** From each sign and each letter on: how much can be alike at the most, in the same order. */
function likenesses(signs: Sign[], known: LetterPlace[]): Int32Array[] {
  const best = Array.from({ length: signs.length + 1 }, () => new Int32Array(known.length + 1));
  for (let i = signs.length - 1; i >= 0; i--)
    for (let j = known.length - 1; j >= 0; j--)
      best[i][j] = Math.max(
        best[i + 1][j],
        best[i][j + 1],
        best[i + 1][j + 1] + likeness(signs[i], known[j]),
      );
  return best;
}
