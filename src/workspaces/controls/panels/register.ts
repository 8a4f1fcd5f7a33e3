// The electrical design in the editor: its sheets, commands and lists.
import { printHTML } from '../../../app/reports/print';
import { addScriptServices } from '../../../app/script-services';
import { A } from '../../../app/state';
import { type CoverSheet, type IoSheet, ioList, type LayoutSheet, newId } from '../../../engine/controls';
import {
  coverHeight,
  coverSVG,
  drawingIssues,
  ioHeight,
  ioSVG,
  labelsHTML,
  layoutIssues,
  SHEET_W,
  wireList,
} from '../../../engine/panel';
import { toast } from '../../../ui/messages';
import { addActions, addSheetKind, on, ui } from '../core';
import { showKind } from '../logic';
import { ctBOM, ctCatalog } from './catalog';
import { ctHeat } from './heat';
import './layout-sheet';
import { ctAddMotor, ctFwdRev } from './power-sheet';
import { ctRevisions } from './revisions';
import { ctCables, ctReports } from './wires';

// The drawing check is wrapped so that ui.analysis is read at the time of the check, not once when
// this module loads. The layout check needs the project alone and is passed as it is.
on.problems.push(project => drawingIssues(project, ui.analysis), layoutIssues);

addSheetKind('io', {
  icon: 'ct_io',
  note: () => 'PLC I/O',
  // The height is worked out from the project at every call and not stored with the sheet, so it
  // follows the I/O list.
  size: () => [SHEET_W, ioHeight(ui.proj)],
  svg: (sheet, print) => ioSVG(ui.proj, sheet, print),
  hint: 'PLC I/O sheet: drawn from the I/O addresses; it updates by itself when you change them.',
});

addSheetKind('cover', {
  icon: 'ct_sheet',
  note: () => 'cover & index',
  size: () => [SHEET_W, coverHeight(ui.proj)],
  svg: (sheet, print) => coverSVG(ui.proj, sheet, print),
  hint: 'Cover sheet: title, sheet index and revisions. Revisions… adds a revision.',
});

/** Shows the project's sheet of a kind, making it first. */
function ctSheetOfKind(fresh: IoSheet | LayoutSheet | CoverSheet, at?: number): void {
  // When showKind finds a sheet of the kind, `fresh` is dropped together with its new id, so
  // repeating the command makes no second sheet. The place `at` counts only for a sheet that is
  // added.
  if (showKind(ui, fresh.kind)) ui.fit();
  else ui.addSheet(fresh, at);
}

function ctIOSheet(): void {
  // An empty list brings up a message but does not stop the command: the sheet is opened all the
  // same, since its drawing is taken from the project and not from the sheet's own contents.
  if (!ioList(ui.proj).length)
    toast('No I/O addresses yet — use I/O Addresses → Auto-assign; the sheet fills in by itself', 'err');
  ctSheetOfKind({ id: newId('sh'), kind: 'io', name: 'PLC I/O' });
}

addActions({
  ct_motor: ctAddMotor,
  ct_fwdrev: ctFwdRev,
  ct_iosheet: ctIOSheet,
  ct_layout: () => ctSheetOfKind({ id: newId('sh'), kind: 'layout', name: 'Panel Layout', enc: 'auto' }),
  // The 0 puts a new cover in front of the other sheets. A cover that already exists stays where
  // it is.
  ct_cover: () => ctSheetOfKind({ id: newId('sh'), kind: 'cover', name: 'Cover' }, 0),
  ct_revs: ctRevisions,
  ct_catalog: ctCatalog,
  ct_bom2: ctBOM,
  ct_heat: ctHeat,
  ct_reports: ctReports,
  ct_cables: ctCables,
  ct_labels: () => printHTML(labelsHTML(ui.proj)),
});

// A script may ask for the wires before there is an electrical design; it then gets an empty list.
addScriptServices({ wireList: () => (A.controls ? wireList(A.controls) : []) });
