// A sheet as one page of PDF, in black.
import { toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { add, mul, perp, polar } from '../../../base/vec2';
import { fixed, type PdfPicture, POINTS_PER_MM, pdfFile } from '../../pdf/file';
import { textOperators, unprintable } from '../../pdf/text';
import { sheetPrimitives } from '../compose';
import { ANCHOR_SHARE } from '../compose/pen';
import type { Sheet } from '../sheet';
import type { SheetPrimitive, Stroke, TextPrimitive } from '../types';

const BLACK = '#000';
const INK = {
  line: BLACK,
  hidden: '#333',
  dim: BLACK,
  center: BLACK,
  border: BLACK,
  text: BLACK,
  hatch: BLACK,
};
const JPEG = 'data:image/jpeg;base64,';
/** The handles of a Bézier curve that is a quarter of a circle, in radii. */
const KAPPA = 0.5523;

const points = (mm: number[]) => fixed(mm.map(value => value * POINTS_PER_MM));
const path = (pts: Vec2[]) => pts.map((p, i) => `${points(p)} ${i ? 'l' : 'm'}`).join(' ');
const pen = ({ w, color, dash = [] }: Stroke) => `${points([w])} w ${rgb(color)} RG [${points(dash)}] 0 d\n`;

function rgb(color: string): string {
  const bytes = color.slice(1).match(color.length > 4 ? /../g : /./g)!;
  return fixed(
    bytes.map(digits => parseInt(digits.padEnd(2, digits), 16) / 255),
    3,
  );
}

function ring(c: Vec2, r: number): string {
  const quarters = [0, 1, 2, 3].map(i => {
    const from = polar([0, 0], r, (i * Math.PI) / 2);
    const to = perp(from);
    return `${points([add(from, mul(to, KAPPA)), add(to, mul(from, KAPPA)), to].flatMap(p => add(c, p)))} c`;
  });
  return `${points(add(c, [r, 0]))} m ${quarters.join(' ')}`;
}

function text({ x, y, s, size, rot, anchor, bold, color }: TextPrimitive): string {
  const u = polar([0, 0], 1, toRadians(rot));
  const at = mul([x, y], POINTS_PER_MM);
  return textOperators({ s, size: size * POINTS_PER_MM, u, bold, ink: rgb(color) }, width =>
    add(at, mul(u, -ANCHOR_SHARE[anchor] * width)),
  );
}

function operators(prim: SheetPrimitive, pictures: PdfPicture[]): string {
  switch (prim.t) {
    case 'line':
      return `${pen(prim)}${path(prim.pts)} S`;
    case 'circle':
      return `${pen(prim)}${ring(prim.c, prim.r)} S`;
    case 'tri':
      return `${rgb(prim.fill)} rg ${path(prim.pts)} f`;
    case 'text':
      return text(prim);
    case 'image':
      if (!prim.src.startsWith(JPEG)) return '';
      pictures.push({ jpeg: atob(prim.src.slice(JPEG.length)), width: prim.pw, height: prim.ph });
      return `q ${points([prim.w, 0, 0, prim.h, prim.x, prim.y])} cm /Im${pictures.length} Do Q`;
  }
}

export function sheetPDF(sheet: Sheet): Uint8Array {
  const pictures: PdfPicture[] = [];
  const content = sheetPrimitives(sheet, { colors: INK }).map(prim => operators(prim, pictures));
  return pdfFile(`1 J 1 j\n${content.join('\n')}`, [sheet.d.sheet.w, sheet.d.sheet.h], pictures);
}

/** The signs on the sheet that the file cannot show. */
export const signsLost = (sheet: Sheet): string[] =>
  unprintable(sheetPrimitives(sheet, { colors: INK }).flatMap(prim => (prim.t === 'text' ? [prim.s] : [])));
