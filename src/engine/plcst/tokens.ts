// Text to tokens, and the blanking of comments by the same rules.
import { STError } from './tree';
import { clip } from './values';

/**
 * For `num`, `v` is the parsed number; for `kw` and `id`, the word in capitals; for `end`, null.
 * Lines count from 1.
 */
export interface Token {
  t: 'num' | 'str' | 'kw' | 'id' | 'op' | 'end';
  v: string | number | null;
  line: number;
}

const KEYWORDS: ReadonlySet<string> = new Set(
  `IF THEN ELSIF ELSE END_IF CASE OF END_CASE FOR TO BY DO END_FOR WHILE END_WHILE REPEAT UNTIL END_REPEAT
  EXIT RETURN AND OR XOR NOT MOD TRUE FALSE`.split(/\s+/),
);

export const isKeyword = (word: string): boolean => KEYWORDS.has(word);

const SKIPPED = /[ \t\r\n]+|\/\/[^\n]*|\(\*[\s\S]*?\*\)/y;
/**
 * The lookahead stops `'a''` from passing as `'a'` with a quote left over, so it is reported as a
 * text that never ends.
 */
const TEXT = /'(?:[^'\n]|'')*'(?!')/y;
const NUMBER = /16#[\da-f_]+|2#[01_]+|\d+(?:\.\d+)?(?:e[+-]?\d+)?/iy;
const WORD = /[a-z_](?:\w|:(?!=))*/iy;
const OPERATOR = /:=|<>|<=|>=|\*\*|=>|[-+*/=<>()[\],;.:]/y;

/**
 * `16#F_F` loses its underscore and gives 255. The leading 0 makes `2#_` read as 0 instead of NaN.
 */
function numberValue(written: string): number {
  const [base, digits] = written.split('#');
  return digits === undefined
    ? Number(base)
    : Number.parseInt(`0${digits.replaceAll('_', '')}`, Number(base));
}

/** People call their devices 3K; a keyword may follow a number without a blank. */
function refuseName(number: string, rest: string, line: number): void {
  // `3K` is refused, but `3THEN` passes because THEN is a keyword. The digit test below leaves
  // forms such as `16#FF` and `2.5` out of this check.
  const word = /^[a-z_]\w*/i.exec(rest)?.[0] ?? '';
  if (word && !KEYWORDS.has(word.toUpperCase()) && /^\d+$/.test(number))
    throw new STError(
      `"${number + word}" begins with a figure, which no name can do here. A tag ${number + word} is written _${number + word}`,
      line,
    );
}

/** How other controllers write times. */
const TIME = /T(?:IME)?#[\w.]+/iy;

export function tokenize(text: string): Token[] {
  const tokens: Token[] = [];
  let at = 0;
  let line = 1;
  let found = '';
  // Matches at `at` or not at all, since the patterns are sticky. A miss gives the empty string,
  // which is falsy and moves nothing, so the chain below can try one pattern after another.
  const take = (pattern: RegExp) => {
    pattern.lastIndex = at;
    found = pattern.exec(text)?.[0] ?? '';
    at += found.length;
    return found;
  };
  while (at < text.length) {
    // Skipping comes before operators, or `//` would become two divisions. Line breaks are counted
    // here alone because no other pattern can match one.
    if (take(SKIPPED)) line += found.split('\n').length - 1;
    else if (text.startsWith('(*', at)) throw new STError('This comment never ends: add *)', line);
    else if (take(TEXT)) tokens.push({ t: 'str', v: clip(found.slice(1, -1).replaceAll("''", "'")), line });
    else if (text[at] === "'") throw new STError("This text never ends: add a closing '", line);
    else if (take(NUMBER)) {
      refuseName(found, text.slice(at), line);
      tokens.push({ t: 'num', v: numberValue(found), line });
    } else if (take(TIME)) throw new STError(`Write ${found} in milliseconds, such as 5000`, line);
    else if (take(WORD)) {
      const v = found.toUpperCase();
      tokens.push({ t: KEYWORDS.has(v) ? 'kw' : 'id', v, line });
    } else if (take(OPERATOR)) tokens.push({ t: 'op', v: found, line });
    else {
      // Read by code point, so that a character made of two UTF-16 units is shown whole.
      const character = String.fromCodePoint(text.codePointAt(at)!);
      throw new STError(`"${character}" is not something Structured Text understands`, line);
    }
  }
  tokens.push({ t: 'end', v: null, line });
  return tokens;
}

/** Blanks in place of comments, so that lines keep their numbers. A comment that never ends stays. */
export const blankComments = (text: string): string =>
  text.replace(/'[^'\n]*'|(\/\/[^\n]*|\(\*[\s\S]*?\*\))|\(\*[\s\S]*/g, (all, comment?: string) =>
    comment ? comment.replace(/[^\n]/g, ' ') : all,
  );
