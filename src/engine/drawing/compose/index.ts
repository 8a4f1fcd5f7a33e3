// A drawing as one list of lines, texts and pictures in millimetres of the sheet. The screen and every file
// draw this list, so all that is decided about a drawing's look is decided in this folder.
import type { Sheet } from '../sheet';
import type { Annotation, Layer, SheetPrimitive } from '../types';
import { border, titleBlock } from './border';
import { dimensionPrims, withGaps } from './dimensions';
import { notePrims } from './notes';
import { COLORS, type Palette, Pen } from './pen';
import { isOutdated } from '../measure';
import { markPrims, viewCallouts, viewLines } from './view';

export interface ComposeOptions {
  colors?: Partial<Palette>;
  /** The id of a dimension, note or mark. */
  selected?: string;
}

export function framePrimitives(sheet: Sheet, colors = COLORS): SheetPrimitive[] {
  const prims: SheetPrimitive[] = [];
  border(sheet.d, prims, colors);
  titleBlock(sheet.d, prims, colors);
  return prims;
}

/** All that lies over the lines of the views. */
export function annotationPrimitives(
  sheet: Sheet,
  { selected, ...options }: ComposeOptions = {},
): SheetPrimitive[] {
  const colors = { ...COLORS, ...options.colors };
  const { views, marks, dims, notes } = sheet.d;
  const prims: SheetPrimitive[] = [];
  const isWrong = (a: Annotation) => a.lost || ('told' in a && isOutdated(a, sheet.d));
  const penFor = (a: Annotation, color: string, layer: Layer, onto = prims) =>
    new Pen(onto, a.id === selected ? colors.sel : (isWrong(a) && colors.lost) || color, layer);

  for (const v of views) viewCallouts(sheet, v, prims, colors);
  for (const mark of marks) {
    const v = sheet.view(mark.view);
    const pen =
      mark.kind === 'edgeext' ? penFor(mark, colors.line, 'Visible') : penFor(mark, colors.center, 'Center');
    if (v) markPrims(sheet, v, mark, pen);
  }
  const drawn = dims.map(dim => {
    const v = sheet.view(dim.view);
    const pen = penFor(dim, colors.dim, 'Dimensions', []);
    if (v) dimensionPrims(sheet, v, dim, pen);
    return pen.prims;
  });
  dims.forEach(({ brk }, i) => {
    if (brk) drawn[i] = withGaps(drawn[i], drawn.toSpliced(i, 1).flat());
    prims.push(...drawn[i]);
  });
  for (const note of notes) {
    const pen = penFor(note, colors.dim, 'Dimensions');
    notePrims(sheet, note, pen, penFor(note, colors.text, 'Text'));
    if (note.kind === 'image' && note.id === selected)
      pen.box([note.x, note.y], note.w, note.h, 0.25, [1, 1]);
  }
  return prims;
}

export function sheetPrimitives(sheet: Sheet, options: ComposeOptions = {}): SheetPrimitive[] {
  const colors = { ...COLORS, ...options.colors };
  const prims = framePrimitives(sheet, colors);
  for (const v of sheet.d.views) viewLines(sheet, v, prims, colors);
  return prims.concat(annotationPrimitives(sheet, options));
}
