// The frame of a sheet with its zones, and the title block.
import type { Vec2 } from '../../../base/vec';
import { MARGIN, ROW, titleBox } from '../frame';
import { letterAt } from '../record';
import type { Drawing, SheetPrimitive } from '../types';
import { fitted } from './fitted';
import { type Palette, Pen } from './pen';

/**
 * Draws two nested frames and fills the strip between them with zone marks. The 20 in w - 20 is a
 * margin of 10 on both sides, so it has to change together with MARGIN.
 */
export function border({ sheet: { w, h } }: Drawing, prims: SheetPrimitive[], colors: Palette): void {
  const pen = new Pen(prims, colors.border, 'Border');
  pen.box([MARGIN, MARGIN], w - 20, h - 20, 0.7);
  pen.box([5, 5], w - 10, h - 10, 0.25);
  // About one zone for every 100 of length, but at least two: 420 by 297 gives 4 columns and 3
  // rows.
  const [columns, rows] = [w, h].map(length => Math.max(2, Math.round(length / 100)));
  for (let i = 0; i < columns; i++) {
    // A `part` of 0 is where the zone begins, 0.5 its middle.
    const x = (part: number) => MARGIN + ((w - 20) * (i + part)) / columns;
    // The first zone gets no tick, as the frame itself stands there.
    if (i) for (const y of [5, h - 10]) pen.path([x(0), y], [0, 0, 0, 5], 0.25);
    // Numbers run from right to left: of 4 columns the leftmost is 4.
    for (const y of [6.6, h - 8.4]) pen.text(columns - i, [x(0.5), y], { size: 2.5 });
  }
  for (let i = 0; i < rows; i++) {
    // Letters, unlike the numbers, start at i = 0 from the bottom edge.
    const y = (part: number) => MARGIN + ((h - 20) * (i + part)) / rows;
    if (i) for (const x of [5, w - 10]) pen.path([x, y(0)], [0, 0, 5, 0], 0.25);
    for (const x of [7.5, w - 7.5]) pen.text(letterAt(i), [x, y(0.5) - 0.9], { size: 2.5 });
  }
}

/** Views with a label bear their own scale; of the others the block tells. */
function scalesOf({ views, scale }: Drawing): string {
  // With a sheet scale of 1:2, one view without its own scale and one at 1:1 give "1:2, 1:1";
  // repeats are dropped.
  const plain = views.filter(view => !view.label).map(view => view.scale ?? scale);
  // The sheet's scale stands in when there are no views or all have labels.
  return [...new Set(plain)].join(', ') || scale;
}

export function titleBlock(d: Drawing, prims: SheetPrimitive[], colors: Palette): void {
  const [frame, ink] = [colors.border, colors.text].map(color => new Pen(prims, color, 'Title'));
  const [left, bottom, right] = titleBox(d);
  const [corner, width]: [Vec2, number] = [[left, bottom], right - left];
  // Five edges for four columns: the last one is needed for the room of column 3.
  const columns = [0, 0.5, 0.72, 0.86, 1].map(share => share * width);
  frame.box(corner, width, 3 * ROW, 0.7);
  for (const y of [ROW, 2 * ROW]) frame.path(corner, [0, y, width, y]);
  // The bottom row is split into four, the middle one only at half, the top one not at all.
  for (const i of [1, 2, 3]) frame.path(corner, [columns[i], 0, columns[i], i === 1 ? 2 * ROW : ROW]);

  const { title } = d;
  // biome-ignore format: a table
  const cells: [row: number, column: number, label: string, value: string, rise: number, size: number][] = [
    [2, 0, 'COMPANY', title.company, 4, 4],
    [2, 2, 'DRAWN', title.drawn, 6, 2.6],
    [2, 2, '', title.date, 2, 2.4],
    [2, 3, 'CHECKED', title.checked, 6, 2.6],
    [1, 0, 'TITLE', title.title, 4, 4.5],
    [1, 2, 'MATERIAL', title.material, 5, 2.6],
    [1, 3, 'FINISH', title.finish, 5, 2.6],
    [0, 0, 'DWG NO', title.dwgno || d.name, 4, 4],
    [0, 1, 'SIZE', d.sheet.size, 4, 3.2],
    [0, 2, 'SCALE', scalesOf(d), 4, 3.2],
    [0, 3, 'SHEET', '1 OF 1', 4, 3.2],
  ];
  // Rows count from the bottom, and `rise` is the height of a single line above the foot of its
  // row.
  for (const [row, column, label, value, rise, size] of cells) {
    const [x, y] = [corner[0] + columns[column] + 1.5, MARGIN + row * ROW];
    // Leaves 1.5 free on the left and 1 on the right.
    const room = columns[column + 1] - columns[column] - 2.5;
    // The date stands below who has drawn.
    const { lines, size: own } = fitted(String(value ?? ''), room, size, label && rise < 6 ? 2 : 1);
    frame.text(label, [x, y + 11.5], { size: 1.8, anchor: 'start' });
    // Two lines stand at 6.6 and 2.4, whatever `rise` says.
    lines.forEach((line, i) => {
      const up = lines.length > 1 ? 6.6 - 4.2 * i : rise;
      ink.text(line, [x, y + up], { size: own, anchor: 'start' });
    });
  }
  // The middle of column 1, where no cell of the two upper rows begins.
  const x = corner[0] + (columns[1] + columns[2]) / 2;
  // Anything but 'first', a missing value too, is written as third angle.
  frame.text(d.projection === 'first' ? 'FIRST ANGLE' : 'THIRD ANGLE', [x, MARGIN + 38], { size: 2.2 });
  frame.text(`DIMENSIONS IN ${(d.units ?? 'mm').toUpperCase()}`, [x, MARGIN + 33.5], { size: 2 });
}
