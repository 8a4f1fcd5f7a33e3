// How wide a text is in Helvetica, and in the faces that are cut to its measures.

/** Thousandths of the font size, from the blank to the tilde. */
// biome-ignore format: a table
const REGULAR = [
  278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278, 556, 556, 556, 556, 556, 556,
  556, 556, 556, 556, 278, 278, 584, 584, 584, 556, 1015, 667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667,
  556, 833, 722, 778, 667, 778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556, 333, 556,
  556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833, 556, 556, 556, 556, 333, 500, 278, 556, 500, 722,
  500, 500, 500, 334, 260, 334, 584,
];
// biome-ignore format: a table
const BOLD = [
  278, 333, 474, 556, 556, 889, 722, 238, 333, 333, 389, 584, 278, 333, 278, 278, 556, 556, 556, 556, 556, 556,
  556, 556, 556, 556, 333, 333, 584, 584, 584, 611, 975, 722, 722, 722, 722, 667, 611, 778, 722, 278, 556, 722,
  611, 833, 722, 778, 667, 778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 333, 278, 333, 584, 556, 333, 556,
  611, 556, 611, 556, 333, 611, 611, 278, 278, 556, 278, 889, 611, 611, 611, 611, 389, 556, 333, 611, 556, 778,
  556, 556, 500, 389, 280, 389, 584,
];
const SIGNS: Record<string, number> = { '⌀': 778, Ø: 778, '°': 400, '±': 584, '×': 584, '−': 556, '—': 1000 };

/** Chinese, Japanese and Korean signs fill a square. */
const SQUARE = /[\u2e80-\u9fff\uac00-\ud7a3\uf900-\ufaff\uff01-\uff60]|\p{Script=Han}/u;

/** In font sizes. A letter with an accent is as wide as without. */
export function helveticaWidth(text: string, bold = false): number {
  const widths = bold ? BOLD : REGULAR;
  let sum = 0;
  for (const sign of text)
    sum +=
      widths[sign.charCodeAt(0) - 32] ??
      SIGNS[sign] ??
      (SQUARE.test(sign) ? 1000 : widths[sign.normalize('NFD').charCodeAt(0) - 32]) ??
      667;
  return sum / 1000;
}
