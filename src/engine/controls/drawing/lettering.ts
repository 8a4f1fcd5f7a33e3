// The words on ladder sheets: set, fitted and broken into lines.
import { label, type Span, type TextStyle } from '../sheet-drawing';

type Look = Omit<TextStyle, 'fill' | 'size' | 'anchor'>;
const anchored =
  (anchor: TextStyle['anchor']) =>
  (x: number, y: number, text: string | Span[], size: number, fill: string, look?: Look): string =>
    text.length ? label(x, y, text, { ...look, size, fill, anchor }) : '';

export const leftText = anchored('start');
export const centredText = anchored('middle');
export const rightText = anchored('end');
export const BOLD: Look = { bold: true };
export const MONO: Look = { mono: true };
export const within = (room: number, look?: Look): Look => ({ ...look, within: room });

/** At most `max` lines of at most `n` characters, broken at blanks; "…" marks what is left over. */
export function wrapN(text: string, n: number, max: number): string[] {
  const lines: string[] = [];
  let rest = text.trim();
  while (rest && lines.length < max) {
    const blank = rest.lastIndexOf(' ', n);
    const at = rest.length <= n || blank <= 0 ? n : blank;
    lines.push(rest.slice(0, at).trim());
    rest = rest.slice(at).trim();
  }
  if (rest) lines.push(`${lines.pop()!.slice(0, n - 1)}…`);
  return lines;
}

export const cut = (text: string, n: number): string => (text.length > n ? `${text.slice(0, n - 1)}…` : text);

/** Two lines; the second is filled to its end. */
export function wrap2(text: string, n: number): string[] {
  if (text.length <= n) return text ? [text] : [];
  const blank = text.lastIndexOf(' ', n);
  const at = blank > 0 ? blank : n;
  return [text.slice(0, at), cut(text.slice(at).trim(), n)];
}
