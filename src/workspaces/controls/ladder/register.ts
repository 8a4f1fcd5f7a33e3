// Ladder sheets in the editor, and the commands that draw on them.
import { isLadder, lineNo, programs, stProgram, TYPES } from '../../../engine/controls';
import {
  ladderHeight,
  ladderSVG,
  printedLadder,
  rowHeight,
  SHEET_W,
  scanText,
} from '../../../engine/controls/drawing';
import { toast } from '../../../ui/messages';
import { addActions, addSheetKind, on, ui } from '../core';
import { meterOverlay } from '../run/meter';
import { ctNewSheet, ctSample, switchStyle } from './edit';
import { double, endDrag, hit, key, marks, menu, move, press, release } from './pointer';
import { lineSettings } from './settings';

/**
 * The first program in order, passing over "st" sheets whose program has fb set. The tree note
 * compares sheets with this result by identity.
 */
const mainRoutine = () => programs(ui.proj).find(sheet => sheet.kind !== 'st' || !stProgram(sheet).fb);

/** A badge whose count stood still would look like a controller that hangs. */
function countScans(): void {
  // Changes the text of the badge in place, so a tick needs no redraw for it; without a visible
  // badge nothing happens. The count is read from ui.sim, which must exist whenever this runs.
  const badge = ui.shown && ui.el.querySelector('.scans text');
  if (badge) badge.textContent = scanText(ui.sim!.st.scans);
}

addSheetKind('ladder', {
  icon: 'ct_sheet',
  note(sheet) {
    // A sheet marked as a routine is "sub" even before the main one is looked for, and any further
    // sheet gets no role.
    const role = sheet.routine ? ' · sub' : sheet === mainRoutine() ? ' · main' : '';
    return `ladder · ${sheet.start}–${lineNo(sheet, sheet.rows - 1)}${role}`;
  },
  size: sheet => [SHEET_W, ladderHeight(sheet, rowHeight(ui.proj))],
  svg: sheet => ladderSVG(ui.proj, sheet, ui.analysis, ui.sim),
  printed: sheet => printedLadder(ui.proj, sheet, ui.analysis),
  // The meter comes last, so it is painted over the selection and landing marks.
  overlay: sheet => marks(sheet) + meterOverlay(),
  hint: 'Click a device to select it, drag it to move, double-click for its tag and description. Right-click for more. Wheel scrolls, Ctrl+wheel zooms.',
  // Shift is claimed only over a cell; elsewhere on the sheet it is left to the host.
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
  tick: countScans,
  settings: lineSettings,
});

// A drag must not outlive the moment the editor lets go, or a later release would still move the
// device.
on.letGo.push(endDrag);

/**
 * The tool is armed even when another kind of sheet is open; the message only says where it can be
 * used.
 */
function arm(tool: string): void {
  ui.setTool(tool);
  if (!isLadder(ui.sheet)) toast('This tool draws on ladder sheets: open one in the tree');
}

// The second argument marks the armed tool's command as the current one: while the tool is "link",
// "ct_link" matches. The commands below are not tools, so they are added without such a test.
addActions(
  Object.fromEntries([...Object.keys(TYPES), 'link', 'erase'].map(tool => [`ct_${tool}`, () => arm(tool)])),
  id => id === `ct_${ui.tool}`,
);
addActions({ ct_newsheet: ctNewSheet, ct_sample: ctSample, ct_style: switchStyle });
