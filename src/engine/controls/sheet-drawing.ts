// What the drawings of all sheets share. They are SVG text, so that screen and print are the same.
// The typeface is that of the element around them.
import { escapeMarkup } from '../../base/escape';
import { helveticaWidth } from '../pdf/helvetica';

export const COLOURS = {
  grey: '#6b7480',
  orange: '#f08a24',
  green: '#1f9d4d',
  lit: '#dcf5e3',
  red: '#d23b3b',
  amber: '#b7791f',
  blue: '#2f6fd0',
};

export const inkOf = (print?: boolean): string => (print ? '#000' : '#26303c');

export interface TextStyle {
  fill: string;
  size?: number;
  bold?: boolean;
  mono?: boolean;
  italic?: boolean;
  anchor?: 'start' | 'middle' | 'end';
  /** The room there is. A wider text is set smaller, and then narrower, but never cut. */
  within?: number;
}

/** A piece of a label in a colour of its own. */
export type Span = string | { text: string; fill: string; underline?: boolean };

const wordsOf = (span: Span) => (typeof span === 'string' ? span : span.text);

export function textWidth(text: string | Span[], { size = 11, bold, mono }: Partial<TextStyle>): number {
  const plain = typeof text === 'string' ? text : text.map(wordsOf).join('');
  return size * (mono ? 0.6 * plain.length : helveticaWidth(plain, bold));
}

function sizeOf(text: string | Span[], style: TextStyle): string {
  const { size = 11, within } = style;
  const share = within ? within / textWidth(text, style) : 1;
  if (share >= 1) return `font-size="${size}"`;
  return `font-size="${(size * Math.max(share, 0.78)).toFixed(1)}" textLength="${within!.toFixed(1)}" lengthAdjust="spacingAndGlyphs"`;
}

export function label(x: number, y: number, text: string | Span[], style: TextStyle): string {
  const { fill, bold, mono, italic, anchor = 'start' } = style;
  const spans = (typeof text === 'string' ? [text] : text).map(span =>
    typeof span === 'string'
      ? escapeMarkup(span)
      : `<tspan fill="${span.fill}"${span.underline ? ' text-decoration="underline"' : ''}>${escapeMarkup(span.text)}</tspan>`,
  );
  const font = `${sizeOf(text, style)}${mono ? ' font-family="monospace"' : ''}${bold ? ' font-weight="700"' : ''}${italic ? ' font-style="italic"' : ''}`;
  return `<text x="${x}" y="${y}" fill="${fill}" text-anchor="${anchor}" ${font} xml:space="preserve">${spans.join('')}</text>`;
}

/** The paper, with the sheet's name at (x, y) and its language behind it. */
export function frame(
  sheet: { name: string; routine?: boolean },
  language: string,
  [w, h, x, y]: number[],
  print?: boolean,
): string {
  const ink = inkOf(print);
  return [
    `<rect width="${w}" height="${h}" fill="${print ? '#fff' : '#f7f8fa'}" stroke="${ink}"/>`,
    label(x, y, sheet.name, { fill: ink, size: 16, bold: true }),
    label(x + 8 + 10 * sheet.name.length, y, language + (sheet.routine ? ' · subroutine' : ''), {
      fill: COLOURS.grey,
      size: 12,
    }),
  ].join('');
}

export function shortened(text: string, most: number): string {
  const plain = text.replace(/\s+/g, ' ').trim();
  return plain.length > most ? `${plain.slice(0, most - 1)}…` : plain;
}
