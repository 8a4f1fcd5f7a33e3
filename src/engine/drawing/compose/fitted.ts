// Entries of a form, such as the title block, which can be longer than their cells.
import { textWidth } from './pen';

/** In millimetres; what is smaller cannot be read on paper. */
const SMALLEST = 1.8;

const sizeFor = (lines: string[], room: number, size: number): number =>
  Math.min(size, ...lines.map(line => room / textWidth(line, 1)));

/** The break between two words that gives the narrowest pair of lines. */
function halves(text: string): string[] {
  const words = text.split(' ');
  const pairs = words.slice(1).map((_, i) => [words.slice(0, i + 1).join(' '), words.slice(i + 1).join(' ')]);
  const width = (lines: string[]) => Math.max(...lines.map(line => textWidth(line, 1)));
  return pairs.reduce((best, pair) => (width(pair) < width(best) ? pair : best), [text]);
}

function cut(text: string, room: number): string {
  const signs = [...text];
  while (signs.length && textWidth(`${signs.join('')}…`, SMALLEST) > room) signs.pop();
  return `${signs.join('').trimEnd()}…`;
}

/** A long text is set smaller, then in as many as `rows` lines, and cut off only where even that is not enough. */
export function fitted(
  text: string,
  room: number,
  size: number,
  rows: 1 | 2,
): { lines: string[]; size: number } {
  const ways = rows > 1 ? [[text], halves(text)] : [[text]];
  for (const lines of ways) {
    const own = sizeFor(lines, room, size);
    if (own >= SMALLEST) return { lines, size: own };
  }
  return { lines: [cut(text, room)], size: SMALLEST };
}
