// Ladder sheets in the editor, and the commands that draw on them.
import { isLadder, lineNo, programs, stProgram, TYPES } from '../../../engine/controls';
import { ladderHeight, ladderSVG, rowHeight, SHEET_W } from '../../../engine/controls/drawing';
import { addActions, addSheetKind, on, ui } from '../core';
import { showKind } from '../logic';
import { meterOverlay } from '../run/meter';
import { ctNewSheet, ctSample, switchStyle } from './edit';
import { double, endDrag, hit, key, marks, menu, move, press, release } from './pointer';
import { lineSettings } from './settings';

const mainRoutine = () => programs(ui.proj).find(sheet => sheet.kind !== 'st' || !stProgram(sheet).fb);

addSheetKind('ladder', {
  icon: 'ct_sheet',
  note(sheet) {
    const role = sheet.routine ? ' · sub' : sheet === mainRoutine() ? ' · main' : '';
    return `ladder · ${sheet.start}–${lineNo(sheet, sheet.rows - 1)}${role}`;
  },
  size: sheet => [SHEET_W, ladderHeight(sheet, rowHeight(ui.proj))],
  svg: (sheet, print) => ladderSVG(ui.proj, sheet, ui.analysis, { sim: ui.sim, print }),
  overlay: sheet => marks(sheet) + meterOverlay(),
  hint: 'Click a device to select it, drag it to move, double-click for its tag and description. Right-click for more. Wheel scrolls, Ctrl+wheel zooms.',
  takesShift: (event, sheet) => !!hit(event, sheet).cell,
  press,
  move,
  release,
  double,
  menu,
  key,
  deselect: endDrag,
  // The pulse of an edge contact ends without any tag changing.
  signature: () => [...(ui.sim!.res?.truth.values() ?? [])],
  settings: lineSettings,
});

on.letGo.push(endDrag);

function arm(tool: string): void {
  if (!isLadder(ui.sheet) && !showKind(ui, 'ladder')) ctNewSheet();
  ui.setTool(tool);
}

addActions(
  Object.fromEntries([...Object.keys(TYPES), 'link', 'erase'].map(tool => [`ct_${tool}`, () => arm(tool)])),
  id => id === `ct_${ui.tool}`,
);
addActions({ ct_newsheet: ctNewSheet, ct_sample: ctSample, ct_style: switchStyle });
