// The sheet on the screen. The lines of a view are written once and then only moved; what lies over them is
// little, and is written anew when it differs.
import { render, svg } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { unsafeSVG } from 'lit-html/directives/unsafe-svg.js';
import { annotationPrimitives, framePrimitives } from '../../engine/drawing/compose';
import { COLORS } from '../../engine/drawing/compose/pen';
import { viewLines } from '../../engine/drawing/compose/view';
import type { Sheet, SnapPoint } from '../../engine/drawing/sheet';
import type { DrawingView, SheetPrimitive } from '../../engine/drawing/types';
import { screenMarkup } from '../../engine/drawing/write/svg';
import type { Preview } from './board';

const LOST = '#e0201a';
const PREVIEW = { ...COLORS, line: COLORS.sel, hidden: COLORS.sel, hatch: COLORS.sel };

/** Our writer has escaped all that came from the drawing. */
const written = (sheet: Sheet, prims: SheetPrimitive[]) => unsafeSVG(screenMarkup(prims, sheet.d.sheet.h));

function view(sheet: Sheet, v: DrawingView, colors = COLORS) {
  const lines = () => {
    const prims: SheetPrimitive[] = [];
    viewLines(sheet, { ...v, x: 0, y: 0 }, prims, colors);
    return written(sheet, prims);
  };
  const shows = [sheet.geom(v), sheet.viewScale(v), v.style, v.rot, sheet.d.sheet.h];
  return svg`<g transform=${`translate(${v.x} ${-v.y})`}>${guard(shows, lines)}</g>`;
}

export function drawPaper(group: SVGElement, sheet: Sheet, selected: string | null): void {
  const { w, h } = sheet.d.sheet;
  const over = annotationPrimitives(sheet, { selected: selected ?? undefined, colors: { lost: LOST } });
  render(
    svg`
      <rect class="paper" width=${w} height=${h} />
      ${written(sheet, framePrimitives(sheet))}
      ${repeat(
        sheet.d.views,
        v => v.id,
        v => view(sheet, v),
      )}
      ${written(
        sheet,
        over.filter(prim => prim.t === 'image'),
      )}
      ${written(
        sheet,
        over.filter(prim => prim.t !== 'image'),
      )}`,
    group,
  );
}

export interface Overlay {
  selected?: DrawingView;
  hovered?: DrawingView;
  snap?: SnapPoint | null;
  preview?: Preview;
  /** Pixels to the millimetre. */
  zoom: number;
}

export function drawOverlay(
  group: SVGElement,
  sheet: Sheet,
  { selected, hovered, snap, preview, zoom }: Overlay,
): void {
  const { h } = sheet.d.sheet;
  const around = (v: DrawingView, look: string) => {
    const { x0, y0, x1, y1 } = sheet.viewBounds(v);
    return svg`<rect class=${look} x=${x0 - 3} y=${h - y1 - 3} width=${x1 - x0 + 6} height=${y1 - y0 + 6} />`;
  };
  const r = 4 / zoom;
  render(
    svg`
      ${selected && around(selected, 'selected')}
      ${hovered && hovered !== selected ? around(hovered, 'hovered') : null}
      ${preview?.view && view(sheet, preview.view, PREVIEW)}
      ${written(sheet, preview?.prims ?? [])}
      ${snap && svg`<rect class="snap" x=${snap.p[0] - r} y=${h - snap.p[1] - r} width=${2 * r} height=${2 * r} rx=${snap.circle ? r : 0} />`}`,
    group,
  );
}
