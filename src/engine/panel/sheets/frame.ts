// What the electrical sheets share: paper, border, heading and title block.
import type { ControlProject, ControlSheet } from '../../controls';
import { SHEET_W, schematicColours, titleLine } from '../../controls/drawing';
import { BOLD, END, SANS, sizeWithin, text } from '../lettering';
import { group, line, rect, stroked } from '../../../base/svg';

export { SHEET_W };
export const RED = '#c62828';
export const SELECTED = '#2f8fff';

/** A sheet unit in millimetres on a landscape letter page, within its margins. */
export const onPaper = (height: number): number => Math.min(263 / SHEET_W, 190 / height);

export const inksOf = schematicColours;
export type Inks = ReturnType<typeof inksOf>;

export const heading = (sheet: ControlSheet, note: string, { ink, soft }: Inks): string =>
  text(20, 34, sheet.name, 13, ink, BOLD) + text(20, 50, note, 10, soft);

function titleBlock(project: ControlProject, sheet: ControlSheet, height: number, inks: Inks): string {
  const { ink, soft, paper } = inks;
  const [x, y] = [SHEET_W - 300, height - 78];
  const rev = project.revisions?.at(-1)?.rev;
  const number = `DWG ${project.drawingNo || '—'}${rev ? ` · REV ${rev}` : ''}`;
  const place = `SHEET ${project.sheets.indexOf(sheet) + 1} OF ${project.sheets.length}`;
  return [
    rect([x, y, 292, 70], stroked(ink, 1, paper)),
    line(x, y + 26, x + 292, y + 26, stroked(ink)),
    titleLine(project, x, y, inks),
    text(x + 8, y + 44, sheet.name, sizeWithin(276, sheet.name, 11), ink),
    text(x + 8, y + 58, number, sizeWithin(180, number, 9.5), soft),
    text(x + 284, y + 58, place, 11, ink, BOLD, END),
  ].join('');
}

/** A whole sheet around its content. */
export const framed = (
  project: ControlProject,
  sheet: ControlSheet,
  height: number,
  inks: Inks,
  ...content: (string | string[])[]
): string =>
  group(
    SANS,
    rect([0, 0, SHEET_W, height], stroked(inks.soft, 0.5, inks.paper)),
    rect([8, 8, SHEET_W - 16, height - 16], stroked(inks.ink, 1.2)),
    ...content,
    titleBlock(project, sheet, height, inks),
  );
