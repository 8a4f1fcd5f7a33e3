// Pointer, context menu and keys on a ladder sheet, and the marks that follow them.
import { line, rect, stroked } from '../../../base/svg';
import { COLS, cellKey, hasLink, type LadderSheet, lineNo, typeOf } from '../../../engine/controls';
import {
  CW,
  ladderHit,
  rowHeight,
  type Cell,
  type LadderHit,
  xOf,
  yOf,
} from '../../../engine/controls/drawing';
import { doublePresses } from '../../../engine/controls/sheet-host';
import type { MenuItem } from '../../../ui/menu';
import { ui } from '../core';
import { ctEditDevice } from '../dialogs/device';
import { meterDown } from '../run/meter';
import { letGoOfButton, simPress } from '../run/press';
import { changeLines, deleteSel, drop, editComment, place, toggleLink } from './edit';

const ORANGE = '#ff8a2f';

/**
 * What the pointer was over at its last move or release of interest to marks, which draws the
 * landing spot from it; null until the first move.
 */
let hover: LadderHit | null = null;
/** The cell whose device is being dragged. */
let drag: Cell | null = null;
/**
 * Remembers the previous press across calls, so one instance has to serve all presses on ladder
 * sheets.
 */
const isSecondPress = doublePresses();

/**
 * Turns the pointer position into sheet coordinates before asking what lies there. The row height
 * comes from the project, so it is looked up at each call.
 */
export function hit(event: MouseEvent, sheet: LadderSheet): LadderHit {
  const { x, y } = ui.toSheet(event);
  return ladderHit(sheet, rowHeight(ui.proj), x, y);
}

const deviceAt = (sheet: LadderSheet, cell: Cell | null) => cell && sheet.cells[cellKey(cell.r, cell.c)];

function select(cell: Cell | null): void {
  ui.sel = cell;
  ui.renderHover();
}

/**
 * A press is named by its cell or, outside the cells, by its margin row, so two quick presses
 * count as a pair only on the same target. The second opens the comment or the device window and
 * starts no drag; a first press on a device selects it and begins one.
 */
function pressToSelect(event: PointerEvent, sheet: LadderSheet, { cell, margin }: LadderHit): void {
  const what = cell ? cellKey(cell.r, cell.c) : margin === null ? null : String(margin);
  const second = isSecondPress(what, event.timeStamp);
  if (second && margin !== null) return void editComment(sheet, margin);
  select(deviceAt(sheet, cell) ? cell : null);
  if (!ui.sel) return;
  if (second) return void ctEditDevice();
  drag = cell;
  // Capture keeps the release coming to this element even when the pointer leaves it during the
  // drag.
  ui.el.setPointerCapture(event.pointerId);
}

/** A branch wire runs along the edge of a device's cell; aimed at, it goes before the device. */
const wireToErase = (sheet: LadderSheet, { cell, link, onLink }: LadderHit) =>
  link && hasLink(sheet, link) && (onLink || !deviceAt(sheet, cell));

/**
 * The running simulator is asked first, so no tool edits the sheet during a run. There the meter
 * gets the press before the device does, and the pointer is captured only if simPress accepts it.
 */
export function press(event: PointerEvent, sheet: LadderSheet): void {
  const at = hit(event, sheet);
  const { cell, link } = at;
  if (ui.running) {
    if (!meterDown(event, sheet, cell) && simPress(deviceAt(sheet, cell)))
      ui.el.setPointerCapture(event.pointerId);
  } else if (ui.tool === 'select') pressToSelect(event, sheet, at);
  else if (ui.tool === 'link') {
    // A link press that hits no link spot does nothing.
    if (link) toggleLink(sheet, link);
  } else if (ui.tool !== 'erase') {
    // A double click opens what its first press placed.
    if (cell && !isSecondPress(`${ui.tool} ${cellKey(cell.r, cell.c)}`, event.timeStamp))
      place(sheet, cell, ui.tool);
  } else if (wireToErase(sheet, at)) toggleLink(sheet, link!);
  else if (deviceAt(sheet, cell)) {
    // deleteSel works on the selection, so the cell under the eraser has to be selected first.
    ui.sel = cell;
    deleteSel(sheet);
  }
}

export function move(event: PointerEvent, sheet: LadderSheet): void {
  hover = hit(event, sheet);
  ui.renderHover();
}

/**
 * The dragged cell is copied before endDrag clears it. The device is looked up again because it
 * may have been deleted since the press, and drop reads its type without a check.
 */
export function release(event: PointerEvent, sheet: LadderSheet): void {
  letGoOfButton();
  const [from, { cell }] = [drag, hit(event, sheet)];
  endDrag();
  if (from && cell && deviceAt(sheet, from)) drop(sheet, from, cell);
}

/**
 * Also serves as the deselect and let-go handler, so it must be harmless when nothing is being
 * dragged.
 */
export function endDrag(): void {
  if (!drag) return;
  drag = null;
  ui.renderHover();
}

/**
 * Selects the cell before opening the window, since ctEditDevice is given no cell. Empty cells and
 * running sheets are ignored.
 */
export function double(event: MouseEvent, sheet: LadderSheet): void {
  const { cell } = hit(event, sheet);
  if (ui.running || !deviceAt(sheet, cell)) return;
  select(cell);
  ctEditDevice();
}

export function menu(event: MouseEvent, sheet: LadderSheet): MenuItem[] {
  const { cell, margin } = hit(event, sheet);
  // The row comes from the cell or else from the margin. Row 0 is a valid row, which is why the
  // test is for null and not for a falsy value.
  const r = cell?.r ?? margin;
  if (r === null) return [];
  const comment = { label: 'Rung comment…', run: () => editComment(sheet, r) };
  if (!cell) return [comment];
  const lineItems = [
    comment,
    { label: `Insert line above ${lineNo(sheet, r)}`, run: () => changeLines(sheet, r, 'insertLine') },
    { label: `Delete line ${lineNo(sheet, r)}`, run: () => changeLines(sheet, r, 'deleteLine') },
  ];
  if (!deviceAt(sheet, cell)) return lineItems;
  // Properties and Delete act on the selection, so a right click on a device moves the selection
  // there before the menu shows.
  select(cell);
  return [
    { label: 'Properties…', run: ctEditDevice },
    { label: 'Delete', run: () => deleteSel(sheet) },
    '-',
    ...lineItems,
  ];
}

/**
 * The result tells whether the key was used. Delete and Backspace report true during a run
 * although nothing is deleted. Escape works in steps: the first puts an armed tool away, the next
 * clears the selection.
 */
export function key({ key }: KeyboardEvent, sheet: LadderSheet): boolean {
  if (key === 'Delete' || key === 'Backspace') return ui.running || deleteSel(sheet);
  if (ui.running) return false;
  if (key === 'Escape' && ui.tool !== 'select') ui.setTool('select');
  else if (key === 'Escape' && ui.sel) {
    // Dropping the drag as well means that the coming release moves nothing.
    drag = null;
    select(null);
  } else if (key === 'Enter' && ui.sel) ctEditDevice();
  else return false;
  return true;
}

/** The selected cell, and where the armed tool or a dragged device would land. */
export function marks(sheet: LadderSheet): string {
  const RH = rowHeight(ui.proj);
  // Half a row above a line's own height is the top edge of its cell; the box is inset by 2 on
  // each side, hence the 4 taken off width and height.
  const box = ({ r, c }: Cell) => [xOf(c) + 2, yOf(r - 0.5, RH) + 2, CW - 4, RH - 4, 4];
  const selection = ui.sel ? rect(box(ui.sel), stroked('#2f7fff', 1.5, 'rgba(47,127,255,0.12)')) : '';
  const { cell, link } = hover ?? {};
  // The eraser shows the wire mark only where a press would remove a wire, by the same test that
  // press uses.
  if (ui.tool === 'link' || (ui.tool === 'erase' && hover && wireToErase(sheet, hover))) {
    if (!link) return selection;
    // The mark stands at the left edge of column b and runs down one row, from row r to the one
    // below.
    const [x, y] = [xOf(link.b), yOf(link.r, RH)];
    return (
      selection + line(x, y, x, y + RH, { ...stroked(ORANGE, 3), 'stroke-linecap': 'round', opacity: 0.8 })
    );
  }
  // With the select tool the type comes from the dragged device, so without a drag there is no
  // landing mark.
  const type = ui.tool === 'select' ? deviceAt(sheet, drag)?.type : ui.tool;
  if (!type || !cell || (cell.r === drag?.r && cell.c === drag.c)) return selection;
  // Outputs are marked in the last column whichever column is pointed at: over column 2, the box
  // still appears at COLS - 1.
  const target = typeOf(type).kind === 'out' ? { r: cell.r, c: COLS - 1 } : cell;
  return selection + rect(box(target), { ...stroked(ORANGE, 1.5), 'stroke-dasharray': '4 3' });
}
