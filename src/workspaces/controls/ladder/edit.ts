// The edits of a ladder sheet, each one undo step; a refused one leaves none.
import { freeName } from '../../../base/names';
import * as ladder from '../../../engine/controls';
import { cellKey, isLadder, type LadderSheet, type Link, lineNo } from '../../../engine/controls';
import type { Cell } from '../../../engine/controls/drawing';
import { ask, toast } from '../../../ui/messages';
import { ui } from '../core';

/**
 * The tag of the last placed device that writes its tag, offered to newDevice for the next one. It
 * lives in the module, so it carries over from sheet to sheet.
 */
let lastCoilTag = '';

/**
 * The snapshot has to come before the change, or undo would return to the changed state. Callers
 * do their refusing first, because once this is entered the undo step exists.
 */
function edit(change: () => void): void {
  ui.snap();
  change();
  ui.refresh();
}

/**
 * The device lands in the column that columnFor gives back, which need not be the one clicked;
 * null means the type may not go there.
 */
export function place(sheet: LadderSheet, { r, c }: Cell, type: string): void {
  const column = ladder.columnFor(type, c);
  if (column === null)
    return void toast(
      'The last spot on a line is for outputs (coils, lights…). Put contacts further left.',
      'err',
    );
  edit(() => {
    const device = ladder.newDevice(ui.proj, type, lastCoilTag);
    // A placed contact does not write its tag, so it leaves the remembered one alone.
    if (ladder.writesItsTag(device)) lastCoilTag = device.tag;
    sheet.cells[cellKey(r, column)] = device;
    ui.sel = { r, c: column };
  });
}

/**
 * The start cell must hold a device, since its type is read at once to find the column.
 */
export function drop(sheet: LadderSheet, from: Cell, { r, c }: Cell): void {
  const start = cellKey(from.r, from.c);
  const column = ladder.columnFor(sheet.cells[start].type, c);
  if (column === null) return void toast('That spot is for outputs', 'err');
  // Compared after the column is adjusted, so a drop that resolves to the starting cell makes no
  // undo step.
  if (cellKey(r, column) === start) return;
  edit(() => {
    ladder.moveDevice(sheet, start, cellKey(r, column));
    ui.sel = { r, c: column };
  });
}

export const toggleLink = (sheet: LadderSheet, spot: Link): void =>
  edit(() => ladder.toggleLink(sheet, spot));

/** True when a device was deleted. */
export function deleteSel(sheet: LadderSheet): boolean {
  if (!ui.selected()) return false;
  edit(() => {
    delete sheet.cells[cellKey(ui.sel!.r, ui.sel!.c)];
    ui.sel = null;
  });
  return true;
}

export function changeLines(sheet: LadderSheet, r: number, how: 'insertLine' | 'deleteLine'): void {
  // Only an insertion can be refused here; for a deletion the expression is false and the edit
  // goes ahead.
  const refusal = how === 'insertLine' && ladder.refuseInsert(sheet, r);
  if (refusal) return void toast(refusal, 'err');
  // The selected cell would hold another device afterwards.
  ui.sel = null;
  edit(() => ladder[how](sheet, r));
}

/**
 * Cancelling gives null and changes nothing, while an empty or blank answer removes the comment.
 * Comments are keyed by row index, not by the line number shown in the question.
 */
export async function editComment(sheet: LadderSheet, r: number): Promise<void> {
  const answer = await ask(`Comment for line ${lineNo(sheet, r)}`, sheet.comments?.[r]);
  if (answer === null) return;
  edit(() => {
    if (answer.trim()) (sheet.comments ??= {})[r] = answer.trim();
    else delete sheet.comments?.[r];
  });
}

export function ctSample(): void {
  const { sheet } = ui;
  // A sheet of another kind gives -1 and so ends in the same refusal as a full one. With 20 rows,
  // a start at row 16 fills 16 to 18 and leaves 19 free; a start at 17 is refused.
  const r = isLadder(sheet) ? ladder.freeLines(sheet, 3) : -1;
  // The circuit leaves a line below it.
  if (!isLadder(sheet) || r < 0 || r + 3 >= sheet.rows)
    return void toast('No room on this sheet — add a sheet first', 'err');
  edit(() => ladder.sampleStartStop(ui.proj, sheet, r));
  toast(`Added a start/stop circuit with seal-in and run light on line ${lineNo(sheet, r)}`);
}

export function ctNewSheet(): void {
  const { sheets } = ui.proj;
  // Numbering continues from the last ladder sheet in the list, rounded up to a full hundred: a
  // sheet that starts at 100 with 20 lines gives 200. Sheets of other kinds are passed over, and
  // without any ladder the numbers begin at 100.
  const last = sheets.findLast(isLadder);
  const sheet = ladder.newSheet(
    sheets.length + 1,
    last ? Math.ceil((last.start + last.rows) / 100) * 100 : 100,
  );
  sheet.name = freeName('Sheet ', sheets);
  ui.snap();
  sheets.push(sheet);
  ui.open(sheet);
}

export function switchStyle(): void {
  // Any style other than "nema" turns into "nema". The message below reads the style after the
  // switch, so it describes the new look.
  edit(() => (ui.proj.style = ui.proj.style === 'nema' ? 'plc' : 'nema'));
  toast(
    ui.proj.style === 'plc'
      ? 'PLC ladder look (] [  ]/[  ( ), rung numbers)'
      : 'Wiring schematic look (NEMA symbols, wire numbers, cross-references)',
  );
}
