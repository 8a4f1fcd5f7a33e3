// Limits and fits of ISO 286-1. The tables are in micrometres, with a column for each range of sizes.

export const FIT_CLASSES = 'H6 H7 H8 H9 H11 G7 F8 JS7 f7 g6 h6 h7 h9 h11 js6 k6 m6 n6 p6'.split(' ');

/** Up to and including so many millimetres. */
const ISO_RANGES = [3, 6, 10, 18, 30, 50, 80, 120, 180, 250, 315, 400, 500];

const IT: Record<number, number[]> = {
  5: [4, 5, 6, 8, 9, 11, 13, 15, 18, 20, 23, 25, 27],
  6: [6, 8, 9, 11, 13, 16, 19, 22, 25, 29, 32, 36, 40],
  7: [10, 12, 15, 18, 21, 25, 30, 35, 40, 46, 52, 57, 63],
  8: [14, 18, 22, 27, 33, 39, 46, 54, 63, 72, 81, 89, 97],
  9: [25, 30, 36, 43, 52, 62, 74, 87, 100, 115, 130, 140, 155],
  10: [40, 48, 58, 70, 84, 100, 120, 140, 160, 185, 210, 230, 250],
  11: [60, 75, 90, 110, 130, 160, 190, 220, 250, 290, 320, 360, 400],
};

/** How far the largest shaft lies below the size, and the smallest hole of that letter above it. */
const CLEARANCE: Record<string, number[]> = {
  f: [6, 10, 13, 16, 20, 25, 30, 36, 43, 50, 56, 62, 68],
  g: [2, 4, 5, 6, 7, 9, 10, 12, 14, 15, 17, 18, 20],
  h: ISO_RANGES.map(() => 0),
};

/** How far the smallest shaft lies above the size. */
const INTERFERENCE: Record<string, number[]> = {
  k: [0, 1, 1, 1, 2, 2, 2, 3, 3, 4, 4, 4, 5],
  m: [2, 4, 6, 7, 8, 9, 11, 13, 15, 17, 20, 21, 23],
  n: [4, 8, 10, 12, 15, 17, 20, 23, 27, 31, 34, 37, 40],
  p: [6, 12, 15, 18, 22, 26, 32, 37, 43, 50, 56, 62, 68],
};

/** In millimetres; null where the tables have nothing. */
export function fitDeviation(fit: string, size: number): [upper: number, lower: number] | null {
  const [, letter, grade] = /^(JS|js|[A-Za-z])(\d+)$/.exec(fit) ?? [];
  // A measured 30 may be a hair more, and still belongs to the range that ends there.
  const range = ISO_RANGES.findIndex(limit => size <= limit + 1e-4);
  const it = IT[Number(grade)]?.[range];
  if (!it || !(size > 0)) return null;
  const above = (lower: number): [number, number] => [(lower + it) / 1000, lower / 1000];
  const small = letter.toLowerCase();
  if (small === 'js') return above(-it / 2);
  if (CLEARANCE[small])
    return above(letter === small ? -CLEARANCE[small][range] - it : CLEARANCE[small][range]);
  if (!INTERFERENCE[letter]) return null;
  return above(letter === 'k' && Number(grade) > 7 ? 0 : INTERFERENCE[letter][range]);
}
