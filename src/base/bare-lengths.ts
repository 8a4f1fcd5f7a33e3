// In a design in inches, the 1 of "w + 1" is an inch, and the parameter is in millimetres. Texts that are kept say so:
// they are read again where nobody knows the design's unit.
import { split, type Token } from './expr';
import { Unread } from './unread';

/** Writes the unit behind plain numbers that are added to a parameter, unless the text has units of its own. */
export function withUnit(text: string, unit: string): string {
  const tokens = tokensOf(text);
  if (tokens.some(({ kind }) => kind === 'unit')) return text;
  const lengths = new Set(bareLengths(tokens));
  if (!lengths.size) return text;
  const written = tokens.map(token => {
    const word = (token.blank ? ' ' : '') + token.text;
    return lengths.has(token) ? `${word} ${unit}` : word;
  });
  return written.join('').trim();
}

function tokensOf(text: string): Token[] {
  try {
    return split(text, {});
  } catch (error) {
    if (error instanceof Unread) return [];
    throw error;
  }
}

const isNamed = (tokens: Token[]) => tokens.some(({ kind }) => kind === 'name');

/** The last token of each. */
function bareLengths(sum: Token[]): Token[] {
  const terms = cut(sum, ['+', '-']);
  const [named, bare] = [terms.filter(isNamed), terms.filter(term => !isNamed(term))];
  return [...(named.length ? bare.map(term => term.at(-1)!) : []), ...named.flatMap(inBrackets)];
}

/** Times another parameter, as in (n + 1) * pitch, a bracket may hold a count. Shared out, as in (w - 1) / n, it is a length. */
function inBrackets(term: Token[]): Token[] {
  const isDivisor = (factor: Token[]) => term[term.indexOf(factor[0]) - 1]?.text === '/';
  const [factor, other] = cut(term, ['*', '/']).filter(one => isNamed(one) && !isDivisor(one));
  if (!factor || other) return [];
  const from = factor.findIndex(({ text }) => text !== '-' && text !== '+');
  const isBracket = factor[from].text === '(' && cut(factor, ['**']).length === 1;
  return isBracket ? bareLengths(factor.slice(from + 1, -1)) : [];
}

/** The pieces between these signs, outside brackets. */
function cut(tokens: Token[], signs: string[]): Token[][] {
  const pieces: Token[][] = [[]];
  let depth = 0;
  for (const [i, token] of tokens.entries()) {
    const before = tokens[i - 1];
    const isBetween = before && (before.kind !== 'sign' || before.text === ')');
    if (token.text === '(') depth++;
    if (token.text === ')') depth--;
    if (!depth && isBetween && signs.includes(token.text)) pieces.push([]);
    else pieces.at(-1)!.push(token);
  }
  return pieces;
}
