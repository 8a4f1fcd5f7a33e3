// Text on a page of PDF: in the standard fonts, or, where these lack a sign, as shapes in the letters of our own.
import type { Vec2 } from '../../base/vec';
import { add, mul, perp } from '../../base/vec2';
import { missingSigns, textPolys } from '../sketchcore';
import { fixed, pdfString, winAnsi } from './file';
import { helveticaWidth } from './helvetica';

export interface PdfText {
  s: string;
  /** The font size in points. */
  size: number;
  /** Of the letters' width alone. */
  stretch?: number;
  /** Along the baseline, of length 1. */
  u: Vec2;
  /** The operators' red, green and blue. */
  ink: string;
  bold?: boolean;
}

/** Ours has larger letters at the same size. */
const OWN_SIZE = 0.9;

/** `start` answers the first point of the baseline, in points, for a text of this width. */
export function textOperators(text: PdfText, start: (width: number) => Vec2): string {
  const { s, size, stretch = 1, u, ink, bold = false } = text;
  const wide = mul(u, stretch);
  const outlines = hasAll(s)
    ? []
    : textPolys({ id: '', t: 'text', p: [0, 0], text: s, size: OWN_SIZE * size, bold });
  if (!outlines.length) {
    const place = `${fixed([...wide, ...perp(u)], 4)} ${fixed(start(stretch * size * helveticaWidth(s, bold)))}`;
    return `BT ${ink} rg /F${bold ? 2 : 1} ${fixed([size])} Tf ${place} Tm ${pdfString(s)} Tj ET`;
  }
  const from = start(stretch * outlines.flat().reduce((most, p) => Math.max(most, p[0]), 0));
  const placed = ([along, up]: Vec2) => fixed(add(from, add(mul(wide, along), mul(perp(u), up))));
  const shape = (outline: Vec2[]) => outline.map((p, i) => `${placed(p)} ${i ? 'l' : 'm'}`).join(' ');
  return `${ink} rg ${outlines.map(outline => `${shape(outline)} h`).join(' ')} f`;
}

const hasAll = (s: string): boolean => [...s].every(sign => winAnsi(sign));

/** The signs that would be empty boxes on the page. */
export const unprintable = (texts: string[]): string[] => [
  ...new Set(texts.filter(s => !hasAll(s)).flatMap(s => missingSigns(s))),
];
