// A view on the sheet: its lines, its caption, and the marks of sections and details on their parents.
import type { Vec2 } from '../../../base/vec';
import { add, mul, perp, sub, unit } from '../../../base/vec2';
import { hatchLines2 } from '../lines/hatch';
import type { Sheet } from '../sheet';
import type { Break, DrawingMark, DrawingView, Layer, SheetPrimitive } from '../types';
import { CENTRE_DASH, type Palette, Pen } from './pen';

/** All that moves with the view as one piece. */
export function viewLines(sheet: Sheet, v: DrawingView, prims: SheetPrimitive[], colors: Palette): void {
  const g = sheet.geom(v);
  const placed = (pts: Vec2[]) => pts.map(p => sheet.toSheet(v, p));
  const draw = (lines: Vec2[][], color: string, layer: Layer, w: number, dash?: number[]) => {
    const pen = new Pen(prims, color, layer);
    for (const line of lines) pen.line(line, w, dash);
  };
  if (v.brk) draw(zigzags(sheet, v, v.brk), colors.line, 'Visible', 0.35);
  // Hidden lines go onto the list before the visible ones, so where both coincide the visible line
  // is drawn later.
  if (v.style !== 'visible') draw(g.hidden.map(placed), colors.hidden, 'Hidden', 0.25, [1.6, 1]);
  draw(g.visible.map(placed), colors.line, 'Visible', 0.5);
  for (const { a, b, up } of g.bendLines ?? [])
    draw([placed([a, b])], up ? colors.center : colors.hidden, 'Bend', 0.25, [3, 1.5]);
  draw((g.trails ?? []).map(placed), colors.center, 'Trail', 0.25, CENTRE_DASH);
  // Hatching is made from loops already placed on the sheet, so its spacing does not change with
  // the view's scale.
  for (const loops of g.hatch ?? []) draw(hatchLines2(loops.map(placed), 3, 45), colors.hatch, 'Hatch', 0.25);
  if (g.clipCircle)
    new Pen(prims, colors.line, 'Visible').circle([v.x, v.y], g.clipCircle * sheet.viewScale(v), 0.35);
}

function zigzags(sheet: Sheet, v: DrawingView, { ax, a, b }: Break): Vec2[][] {
  const { x0, y0, x1, y1 } = sheet.viewBounds(v, true);
  // The zigzag reaches 2 past the view at both ends.
  const [low, high] = ax ? [x0 - 2, x1 + 2] : [y0 - 2, y1 + 2];
  return [a, b].map(limit =>
    [0, 1, 0, -1, 0, 1, 0, -1, 0].map((swing, i) => {
      // Only the coordinate `ax` is read, so the limit can fill both. Over a length of 80 the nine
      // points lie 10 apart and swing 1.2 to either side.
      const across = sheet.upright(v, [limit, limit])[ax] + 1.2 * swing;
      const along = low + ((high - low) * i) / 8;
      return sheet.turn(v, ax ? [along, across] : [across, along]);
    }),
  );
}

export function viewCallouts(sheet: Sheet, v: DrawingView, prims: SheetPrimitive[], colors: Palette): void {
  const words = new Pen(prims, colors.text, 'Text');
  const { x0, x1, y0 } = sheet.viewBounds(v);
  // The scale is named only where it differs from the sheet's.
  const scale = v.scale && v.scale !== sheet.d.scale ? ` (${v.scale})` : '';
  if (v.label) words.text(v.label + scale, [(x0 + x1) / 2, y0 - 6], { bold: true });
  words.text(sheet.geom(v).trouble, [v.x, v.y]);

  const pen = new Pen(prims, colors.center, 'Dimensions');
  const parent = sheet.view(v.section?.parent ?? v.parent);
  if (parent && v.section) {
    // The section's ends are placed with the parent's view, because the mark stands there and not
    // on the section itself.
    const [a, b] = [v.section.a, v.section.b].map(p => sheet.toSheet(parent, p));
    const u = unit(sub(b, a));
    // The way the arrows and letters stand off the cutting line; `flip` turns it round.
    const n = mul(perp(u), v.section.flip ? -1 : 1);
    // Heavy strokes mark both ends, from 4 outside to 6 inside, and the thin dashed line joins
    // them.
    pen.line([sub(a, mul(u, 4)), add(a, mul(u, 6))], 0.7);
    pen.line([sub(b, mul(u, 6)), add(b, mul(u, 4))], 0.7);
    pen.line([a, b], 0.25, [8, 2, 1.5, 2]);
    for (const end of [a, b]) {
      pen.leader(add(end, mul(n, 9)), end, 0.35);
      pen.text(v.section.letter ?? 'A', sub(add(end, mul(n, 13)), [0, 1.5]), { bold: true });
    }
  }
  if (parent && v.detail) {
    const c = sheet.toSheet(parent, v.detail.c);
    // Scaled by the parent, since the circle surrounds the detail's place there; the detail's own
    // scale would give a wrong size.
    const r = v.detail.r * sheet.viewScale(parent);
    pen.circle(c, r, 0.35);
    pen.text(v.detail.letter ?? 'B', add(c, [r + 4, r]), { bold: true });
  }
}

export function markPrims(sheet: Sheet, v: DrawingView, mark: DrawingMark, pen: Pen): void {
  const at = (p: Vec2) => sheet.toSheet(v, p);
  const s = sheet.viewScale(v);
  // With `a` and `b` the same, this is a stroke through one point, `beyond` long each way.
  const through = (a: Vec2, b: Vec2, u: Vec2, beyond: number) =>
    pen.line([sub(a, mul(u, beyond)), add(b, mul(u, beyond))], 0.25, CENTRE_DASH);
  const cross = (c: Vec2, half: number) => {
    through(c, c, [1, 0], half);
    through(c, c, [0, 1], half);
  };
  if (mark.kind === 'mark') cross(at(mark.c), mark.r * s + 2);
  else if (mark.kind === 'centerline') pen.line([at(mark.a), at(mark.b)], 0.25, CENTRE_DASH);
  else if (mark.kind === 'edgeext') {
    // Both edges are drawn on to the place where their extensions meet.
    for (const end of [mark.a, mark.b]) pen.line([at(end), at(mark.x)], 0.18);
    pen.circle(at(mark.x), 0.5, 0.18);
  } else {
    // The radius scales with the view but the overhang stays 2 on the sheet: radius 5 at scale 2
    // gives 12.
    const half = mark.r * s + 2;
    const hub = mark.bolt && at(mark.bolt.c);
    // On a bolt circle each hole gets one stroke towards the hub, as the circle itself crosses it
    // the other way. Other holes get a full cross.
    for (const c of mark.cs.map(at))
      if (hub) through(c, c, unit(sub(c, hub)), half);
      else cross(c, half);
    if (hub) {
      pen.circle(hub, mark.bolt!.R * s, 0.25, CENTRE_DASH);
      pen.path(hub, [-2, 0, 2, 0], 0.25);
      pen.path(hub, [0, -2, 0, 2], 0.25);
    }
    // Without a row `first` is undefined and no common line is drawn.
    const [first, last] = mark.row?.map(at) ?? [];
    if (first) through(first, last, unit(sub(last, first)), half);
  }
}
