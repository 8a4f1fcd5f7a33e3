// The layout sheet in the editor: dragging parts, and choosing the enclosure.
import { html } from 'lit-html';
import type { LayoutSheet } from '../../../engine/controls';
import {
  arrangeLayout,
  type BackplateLayout,
  dropPlace,
  ENCLOSURES,
  LAYOUT_H,
  layoutSVG,
  onBackPanel,
  type PlacedPart,
  partAt,
  SHEET_W,
} from '../../../engine/panel';
import { choice, field, typed } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { numberField, numberIn } from '../../../ui/number-field';
import { addSheetKind, on, type SheetSettings, ui } from '../core';

const INCH = 25.4;

/** `part` belongs to `layout`, and is moved there; the sheet learns of it when it is dropped. */
let drag: {
  layout: BackplateLayout;
  part: PlacedPart;
  from: [number, number];
  grab: [number, number];
} | null = null;

const arranged = (sheet: LayoutSheet) => arrangeLayout(ui.proj, sheet.enc, sheet);

function press(event: PointerEvent, sheet: LayoutSheet): void {
  const layout = arranged(sheet);
  const [x, y] = onBackPanel(layout, ui.toSheet(event));
  const part = partAt(layout, x, y);
  if (!part) return;
  drag = { layout, part, from: [part.x, part.y], grab: [x - part.x, y - part.y] };
  ui.el.setPointerCapture(event.pointerId);
}

function move(event: PointerEvent): void {
  if (!drag) return;
  const { layout, part, grab } = drag;
  const [x, y] = onBackPanel(layout, ui.toSheet(event));
  Object.assign(part, dropPlace(layout, part, x - grab[0], y - grab[1]));
  ui.redraw();
}

function release(_: PointerEvent, sheet: LayoutSheet): void {
  if (!drag) return;
  const { part, from } = drag;
  drag = null;
  if (part.x !== from[0] || part.y !== from[1]) {
    ui.snap();
    sheet.place = { ...sheet.place, [part.key]: { x: part.x, y: part.y } };
  }
  ui.render();
}

on.letGo.push(() => {
  if (!drag) return;
  drag = null;
  ui.redraw();
});

function settings(sheet: LayoutSheet): SheetSettings {
  const enclosures: [string, string][] = [
    ['auto', 'Smallest that fits'],
    ...ENCLOSURES.map(([key]): [string, string] => [key, `${key} in`]),
    ['custom', 'Custom size…'],
  ];
  const inches = (id: string, mm: number | undefined, unset: number) =>
    numberField(id, mm ? mm / INCH : unset, { unit: 'in', above: 0 });
  const reset = () => {
    ui.snap();
    sheet.place = {};
    ui.render();
    toast('Layout reset — parts are placed automatically again');
  };
  return {
    rows: html`
      ${field('Enclosure', choice('ly-enc', enclosures, sheet.enc))}
      ${field('Custom width (in)', inches('ly-w', sheet.encW, 24))}
      ${field('Custom height (in)', inches('ly-h', sheet.encH, 20))}
      <div class="field"><span>Moved parts</span><button class="btn" @click=${reset}>Reset layout</button></div>`,
    apply() {
      sheet.enc = typed('ly-enc');
      sheet.encW = numberIn('ly-w') * INCH;
      sheet.encH = numberIn('ly-h') * INCH;
    },
  };
}

addSheetKind('layout', {
  icon: 'ct_layout',
  note: () => 'to scale',
  size: () => [SHEET_W, LAYOUT_H],
  svg: (sheet, print) =>
    drag && !print
      ? layoutSVG(ui.proj, sheet, drag.layout, false, drag.part)
      : layoutSVG(ui.proj, sheet, arranged(sheet), print),
  hint: 'Panel layout: drag parts to move them (they snap to the DIN rails). Pick the enclosure in Drawing Properties; Reset Layout there puts everything back.',
  press,
  move,
  release,
  deselect: () => (drag = null),
  settings,
});
