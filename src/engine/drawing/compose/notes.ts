// Texts, leaders, pictures, tables, and the symbols of a shop drawing.
import type { Vec2 } from '../../../base/vec';
import { add, mul, perp, sub, unit } from '../../../base/vec2';
import type { Sheet } from '../sheet';
import type { ControlFrame, DrawingNote, Weld } from '../types';
import { type Pen, TEXT_SIZE, textWidth } from './pen';

/**
 * Draws the notes of a sheet, from plain texts to weld symbols, tables and tolerance frames.
 * `notePrims` finds what the note points at, then draws its symbol around the note's own place
 * and, for the kinds that have one, a leader to the target. Without a target the leader is left
 * out and the symbol still appears. The sizes reported for columns and tables come from the same
 * width functions that drawing uses, so a change to those functions moves both together.
 */
const SMALL = { size: 3, anchor: 'start' } as const;
/** From the middle of a text down to its baseline. */
const CENTRED: Vec2 = [0, -1.25];

/** What the note points at, on the sheet. */
function targetOf(sheet: Sheet, note: DrawingNote): Vec2 | undefined {
  const v = sheet.view(note.view);
  // A balloon tied to a body follows that part; the stored point serves only when the part has no
  // place.
  const part = v && note.kind === 'balloon' && note.body ? sheet.partAt(v, note.body) : undefined;
  return part ?? (v && note.at ? sheet.toSheet(v, note.at) : undefined);
}

/** `words` is for the texts of text notes and leaders. */
export function notePrims(sheet: Sheet, note: DrawingNote, pen: Pen, words: Pen): void {
  const at: Vec2 = [note.x, note.y];
  const target = targetOf(sheet, note);
  // Answers nothing and draws nothing without a target, so the cases below can call it
  // unconditionally.
  const leader = (from = at) => target && pen.leader(target, from);
  switch (note.kind) {
    case 'text':
    case 'leader': {
      const size = note.size ?? TEXT_SIZE;
      if (note.shows === 'parts') {
        inColumns(words, at, note.text ?? '', size);
        break;
      }
      // The shoulder and text go away from the target: left when the note is at or left of it,
      // else right. A leader without a target counts as right, and plain text has no side.
      const side = note.kind === 'text' ? 0 : target && note.x <= target[0] ? -1 : 1;
      if (side && target) pen.path(at, [0, 0, 6 * side, 0], 0.25);
      if (side) leader();
      const anchor = side ? (side > 0 ? 'start' : 'end') : (note.anchor ?? 'start');
      // Lines step down by 1.4 font sizes, 4.9 at size 3.5. Beside a shoulder they also drop 1.2,
      // which sets the first line about level with it.
      for (const [i, line] of (note.text ?? '').split(/\r?\n/).entries())
        words.text(line, add(at, [7 * side, -1.4 * i * size - 1.2 * Math.abs(side)]), { size, anchor });
      break;
    }
    case 'image': {
      const { x, y, w, h, src, pw, ph } = note;
      pen.prims.push({ t: 'image', x, y, w, h, src, pw, ph, layer: 'Image' });
      break;
    }
    case 'balloon': {
      const r = note.r ?? 4;
      // The leader stops on the circle's edge, so it does not run through the number.
      const rim = target && add(at, mul(unit(sub(target, at)), r));
      if (target && rim && note.dot) {
        pen.line([target, rim]);
        pen.circle(target, 0.6, 0.4);
      } else leader(rim);
      pen.circle(at, r, 0.35);
      pen.text(note.n ?? note.text ?? '?', add(at, CENTRED));
      break;
    }
    case 'datum':
      if (target) {
        // Points from the target to the box. The triangle has its tip on the target and its base 3
        // along this direction, and the line ends 3 short of the box's middle, which is half the
        // box's side.
        const u = unit(sub(at, target));
        const base = add(target, mul(u, 3));
        pen.line([target, sub(at, mul(u, 3))]);
        pen.line([target, add(base, mul(perp(u), 1.6)), sub(base, mul(perp(u), 1.6)), target], 0.35);
      }
      pen.box(sub(at, [3, 3]), 6, 6, 0.35);
      pen.text(note.letter || note.text || 'A', add(at, CENTRED), { bold: true });
      break;
    case 'edge':
      pen.path(at, [0, 5, 0, 0, 9, 0]);
      pen.text(note.text, add(at, [1.2, 1]), SMALL);
      leader();
      break;
    case 'taper':
      pen.path(at, note.style === 'slope' ? [0, 0, 9, 0, 9, 3.08, 0, 0] : [0, 2.2, 9, 0, 0, -2.2, 0, 2.2]);
      if (note.style !== 'slope') pen.path(at, [-1.5, 0, 10.5, 0], 0.25);
      pen.text(note.text, add(at, [11.5, -1.1]), SMALL);
      leader();
      break;
    case 'surface':
      pen.path(at, [-2.2, 2, 0, -2, 3.6, 6.4]);
      if (note.machined) pen.path(at, [-2.2, 2, 2.16, 2]);
      if (note.prohibited) pen.circle(add(at, [0.32, 1.8]), 1.4, 0.3);
      pen.text(note.text, add(at, [4.6, 6.2]), SMALL);
      leader(add(at, [3.6, 6.4]));
      break;
    case 'weld':
      weld(pen, at, note);
      leader();
      break;
    case 'table':
      table(pen, at, note);
      break;
    case 'fcf': {
      // The frame is drawn first because its width decides where a leader to the right begins. A
      // target left of the note gets its leader from the left end.
      const width = controlFrame(pen, at, note);
      leader(target && target[0] < note.x ? at : add(at, [width, 0]));
    }
  }
}

/** Lines whose fields are parted by two blanks; the first is the heading. */
function inColumns(pen: Pen, at: Vec2, text: string, size: number): void {
  const rows = rowsOf(text);
  let x = 0;
  // The heading decides how many columns there are; further fields in later rows are not drawn.
  for (const [column, width] of widthsOf(rows, size).entries()) {
    for (const [i, row] of rows.entries())
      pen.text(row[column], add(at, [x, -1.4 * i * size]), { size, anchor: 'start', bold: !i });
    x += width;
  }
}

/**
 * Single blanks stay inside a field: 'a  b c' gives 'a' and 'b c'. Four blanks in a row give an
 * empty field between two others.
 */
const rowsOf = (text: string): string[][] => text.split('\n').map(line => line.split('  '));

/**
 * The heading is measured in bold because it is drawn in bold. The extra 1.5 font sizes keep
 * neighbouring columns apart.
 */
const widthsOf = (rows: string[][], size: number): number[] =>
  rows[0].map(
    (_, column) => 1.5 * size + Math.max(...rows.map((row, i) => textWidth(row[column] ?? '', size, !i))),
  );

/** Width and height of a text in columns. */
export function sizeInColumns(text: string, size: number): Vec2 {
  const rows = rowsOf(text);
  return [widthsOf(rows, size).reduce((sum, width) => sum + width, 0), 1.4 * size * rows.length];
}

/** As they stand on the other side, above the reference line. */
// biome-ignore format: a table
const WELDS = new Map([
  ['fillet', [[-2, 0, -2, 4, 2, 0]]],
  ['vgroove', [[-2, 4, 0, 0, 2, 4]]],
  ['square', [[-0.8, 0, -0.8, 3.2], [0.8, 0, 0.8, 3.2]]],
  ['plug', [[-2, 0, -2, 2.8, 2, 2.8, 2, 0]]],
  ['bevel', [[-2, 4, -2, 0, 2, 4]]],
]);

function weld(
  pen: Pen,
  at: Vec2,
  { wtype = 'fillet', side, size, length, allAround, field, tail }: Weld,
): void {
  const middle = add(at, [9, 0]);
  pen.path(at, [0, 0, 18, 0]);
  if (wtype === 'spot') {
    pen.circle(middle, 2, 0.35);
    pen.text(size, add(middle, [-3, 2.5]), { size: 3, anchor: 'end' });
  } else
    for (const k of side === 'both' ? [-1, 1] : side === 'other' ? [1] : [-1]) {
      // Odd entries are heights, so multiplying them by `k` mirrors the shape below the line. A
      // fillet's corner at [-2, 4] becomes [-2, -4]. A type that is not in the table gets its
      // texts without a shape.
      for (const xy of WELDS.get(wtype) ?? [])
        pen.path(
          middle,
          xy.map((value, i) => (i % 2 ? k * value : value)),
        );
      pen.text(size, add(middle, [-3, 2 * k - 1.1]), { size: 3, anchor: 'end' });
      pen.text(length, add(middle, [3, 2 * k - 1.1]), SMALL);
    }
  if (allAround) pen.circle(at, 1.3, 0.3);
  if (field) {
    pen.path(at, [0, 0, 0, 5]);
    pen.fill([add(at, [0, 5]), add(at, [3, 4.2]), add(at, [0, 3.4])]);
  }
  if (tail) pen.path(at, [20.5, 2.5, 18, 0, 20.5, -2.5], 0.3);
  pen.text(tail, add(at, [21.5, -1.1]), SMALL);
}

/** Where the columns of a table begin, and where the last one ends. */
function columnEdges(rows: string[][]): number[] {
  // The larger of a per-character estimate and the measured bold width, plus 2 on either side. Ten
  // characters need at least 19 + 4 = 23.
  const needs = (cell: unknown) => {
    const text = String(cell ?? '');
    return Math.max(1.9 * text.length, textWidth(text, 3, true)) + 4;
  };
  const columns = rows.reduce((most, row) => Math.max(most, row.length), 1);
  const edges = [0];
  // A column is never narrower than 14, and a row that is too short counts as having an empty
  // cell. The result has one entry more than there are columns.
  for (let j = 0; j < columns; j++)
    edges.push(edges[j] + rows.reduce((most, row) => Math.max(most, needs(row[j])), 14));
  return edges;
}

type Table = { cells?: string[][]; rh?: number };
/**
 * An empty table becomes one blank cell, so it still has a size and can be drawn.
 */
const rowsIn = ({ cells }: Table): string[][] => (cells?.length ? cells : [['']]);

/** Width and height. */
export const sizeOfTable = (note: Table): Vec2 => [
  columnEdges(rowsIn(note)).at(-1)!,
  rowsIn(note).length * (note.rh ?? 6),
];

function table(pen: Pen, corner: Vec2, note: Table): void {
  const [rows, rh] = [rowsIn(note), note.rh ?? 6];
  const edges = columnEdges(rows);
  const [width, height] = sizeOfTable(note);
  // The corner is the top left one, so the height is negative and rows grow downwards.
  pen.box(corner, width, -height, 0.35);
  for (const x of edges.slice(1, -1)) pen.path(corner, [x, 0, x, -height], 0.2);
  rows.forEach((row, i) => {
    if (i) pen.path(corner, [0, -i * rh, width, -i * rh], i === 1 ? 0.35 : 0.2);
    for (const [j, cell] of row.entries())
      pen.text(cell, add(corner, [edges[j] + 2, -(i + 0.5) * rh - 1.1]), { ...SMALL, bold: !i });
  });
}

/** Answers its width. */
function controlFrame(pen: Pen, at: Vec2, { sym, tol, datums }: ControlFrame): number {
  let x = 0;
  // Empty entries are dropped, so no blank cells appear. A missing tolerance reads 0.1, while an
  // empty one vanishes.
  for (const cell of [sym || '⌖', String(tol ?? '0.1'), ...(datums ?? [])].filter(Boolean)) {
    // `x` is 0 only for the first cell, which is fixed at 6 and has no divider. A tolerance of 0.1
    // then takes 2.4 * 3 + 2 = 9.2 and ends at 15.2.
    const width = x ? Math.max(6, 2.4 * cell.length + 2, textWidth(cell) + 1.5) : 6;
    if (x) pen.path(at, [x, -3, x, 3]);
    pen.text(cell, add(at, [x + width / 2, CENTRED[1]]));
    x += width;
  }
  pen.box(add(at, [0, -3]), x, 6, 0.35);
  return x;
}
