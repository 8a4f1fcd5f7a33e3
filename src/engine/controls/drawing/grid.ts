// The ladder grid in sheet units, shared by drawing, editing and the voltmeter.
import { COLS } from '../project';
import type { ControlProject, LadderSheet, Link } from '../types';

/** Width of a cell. */
export const CW = 64;
/** What the texts of a cell may take of it. */
export const TEXT_W = CW - 5;
/** The left rail, the first line and the right rail. */
export const X0 = 70;
export const Y0 = 70;
export const XR = X0 + COLS * CW;
export const SHEET_W = XR + 190;

export interface Cell {
  r: number;
  c: number;
}

export const rowHeight = ({ style }: Pick<ControlProject, 'style'>): number => (style === 'nema' ? 44 : 80);
export const ladderHeight = (sheet: LadderSheet, RH: number): number => Y0 + sheet.rows * RH + 120;
export const xOf = (boundary: number): number => X0 + boundary * CW;
export const yOf = (row: number, RH: number): number => Y0 + row * RH;

export interface LadderHit {
  cell: Cell | null;
  /** Where a branch wire would go. */
  link: Link | null;
  /** The point is right on that spot, not merely near it. */
  onLink: boolean;
  /** The line whose number the point is beside. */
  margin: number | null;
}

export function ladderHit({ rows }: LadderSheet, RH: number, x: number, y: number): LadderHit {
  const [r, c] = [Math.floor((y - Y0) / RH + 0.5), Math.floor((x - X0) / CW)];
  const [gap, b] = [Math.floor((y - Y0) / RH), Math.round((x - X0) / CW) + 0];
  const onLine = r >= 0 && r < rows;
  const onBoundary = b >= 0 && b <= COLS && Math.abs(x - xOf(b)) < 0.35 * CW;
  return {
    cell: onLine && c >= 0 && c < COLS ? { r, c } : null,
    link: onBoundary && gap >= 0 && gap < rows - 1 ? { r: gap, b } : null,
    onLink: Math.abs(x - xOf(b)) < 8,
    margin: onLine && c < 0 ? r : null,
  };
}
