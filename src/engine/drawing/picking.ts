// Which annotation lies under a place on the sheet.
import type { Vec2 } from '../../base/vec';
import { dist, segDist } from '../../base/vec2';
import { dimensionPrims } from './compose/dimensions';
import { notePrims } from './compose/notes';
import { onText, Pen } from './compose/pen';
import type { Sheet } from './sheet';
import type { DrawingDimension, DrawingMark, DrawingNote, SheetPrimitive } from './types';

function drawn(draw: (pen: Pen) => void): SheetPrimitive[] {
  const pen = new Pen([], '', 'Text');
  draw(pen);
  return pen.prims;
}

const onAText = (prims: SheetPrimitive[], q: Vec2, margin: number) =>
  prims.some(prim => prim.t === 'text' && onText(prim, q, margin));

/** By its text; right on one text counts before being near another. */
export function dimAt(sheet: Sheet, q: Vec2): DrawingDimension | undefined {
  const all = sheet.d.dims.map(dim => {
    const v = sheet.view(dim.view);
    return v ? drawn(pen => dimensionPrims(sheet, v, dim, pen)) : [];
  });
  const within = (margin: number) => sheet.d.dims.find((_, i) => onAText(all[i], q, margin));
  return within(0.5) ?? within(2.5);
}

export function markAt(sheet: Sheet, q: Vec2): DrawingMark | undefined {
  return sheet.d.marks.find(mark => {
    const v = sheet.view(mark.view);
    if (!v) return false;
    const from = (p: Vec2) => dist(q, sheet.toSheet(v, p));
    const near = (a: Vec2, b: Vec2) => segDist(q, sheet.toSheet(v, a), sheet.toSheet(v, b)) < 2;
    if (mark.kind === 'mark') return from(mark.c) < Math.max(2, (mark.r * sheet.viewScale(v)) / 2);
    if (mark.kind === 'centerline') return near(mark.a, mark.b);
    if (mark.kind === 'edgeext') return near(mark.a, mark.x) || near(mark.b, mark.x);
    const { cs, row, bolt } = mark;
    const onCircle = bolt && Math.abs(from(bolt.c) - bolt.R * sheet.viewScale(v)) < 2;
    return cs.some(c => from(c) < 2) || (row && near(...row)) || onCircle;
  });
}

export function noteAt(sheet: Sheet, q: Vec2): DrawingNote | undefined {
  return sheet.d.notes.find(note => {
    const [x, y] = [q[0] - note.x, q[1] - note.y];
    if (note.kind === 'image') return x >= 0 && x <= note.w && y >= 0 && y <= note.h;
    if (Math.abs(y) < 3 && x >= -3 && x <= 8) return true;
    return onAText(
      drawn(pen => notePrims(sheet, note, pen, pen)),
      q,
      2,
    );
  });
}
