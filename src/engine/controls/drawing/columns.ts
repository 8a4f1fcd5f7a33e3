// A long program on one landscape page: side by side in columns, its lines print larger than in one strip.
import { SHEET_W } from './grid';

export type PageSize = [width: number, height: number];
export interface PrintedPage {
  size: PageSize;
  svg: string;
}

/** Width by height of a landscape page within its margins. */
const ASPECT = 263 / 190;

interface Column {
  from: number;
  to: number;
}

export interface Lines {
  count: number;
  /** Height of a line, width of a column, and the height that head and foot of the page take. */
  pitch: number;
  width: number;
  margins: number;
  /** False where line `r` belongs to the one above it. */
  mayBegin?(r: number): boolean;
}

function split({ count, mayBegin = () => true }: Lines, n: number): Column[] {
  const starts = [0];
  for (let k = 1; k < n; k++) {
    let r = Math.ceil((k * count) / n);
    while (r < count && !mayBegin(r)) r++;
    if (r < count && r > starts.at(-1)!) starts.push(r);
  }
  return starts.map((from, i) => ({ from, to: starts[i + 1] ?? count }));
}

/** The columns that give the smallest page, and so the largest print. */
export function inColumns(lines: Lines): { columns: Column[]; size: PageSize } {
  const { count, pitch, width, margins } = lines;
  const laidOut = (n: number) => {
    const columns = split(lines, n);
    const height = margins + pitch * Math.max(...columns.map(({ from, to }) => to - from));
    const w = Math.ceil(Math.max(SHEET_W, columns.length * width, height * ASPECT));
    return { columns, size: [w, Math.ceil(w / ASPECT)] as PageSize };
  };
  let best = laidOut(1);
  for (let n = 2; n <= count && n * width < best.size[0]; n++) {
    const next = laidOut(n);
    if (next.size[0] < 0.9 * best.size[0]) best = next;
  }
  return best;
}

export const shifted = (dx: number, dy: number, markup: string): string =>
  `<g transform="translate(${dx} ${dy})">${markup}</g>`;
