// The commands that add a program sheet.
import { freeName } from '../../../base/names';
import {
  type ControlProject,
  type ControlSheet,
  type SheetKind,
  isProgram,
  newFbSheet,
  newSTSheet,
} from '../../../engine/controls';
import { newFbdSheet } from '../../../engine/fbd';
import { toST } from '../../../engine/plcconv';
import { newSfcSheet } from '../../../engine/sfc';
import { toast } from '../../../ui/messages';
import type { LogicHost } from './host';

/** A fresh sheet under the next free number of its kind. Sheets are called by name, so no two share one. */
export function named<Sheet extends ControlSheet>({ sheets }: ControlProject, sheet: Sheet): Sheet {
  const alike = sheets.filter(({ kind }) => kind === sheet.kind).length;
  return { ...sheet, name: freeName(sheet.name.replace(/\d+$/, ''), sheets, alike + 1) };
}

export const ctNewST = (ui: LogicHost) => ui.addSheet(named(ui.proj, newSTSheet()));

export function ctNewFB(ui: LogicHost) {
  ui.stopSim();
  const sheet = ui.addSheet(newFbSheet(ui.proj));
  toast(`${sheet.name} is ready to change. The steps to use it are at the bottom of the text.`);
  return sheet;
}

export function sfNew(ui: LogicHost) {
  ui.stopSim();
  const sheet = ui.addSheet(named(ui.proj, newSfcSheet()));
  toast('A three-step example is filled in. Double-click a step to change it.');
  return sheet;
}

/** Shows the first sheet of a kind, unless one of that kind is on show. False when the project has none. */
export function showKind(ui: LogicHost, kind: SheetKind): boolean {
  const fits = (sheet: ControlSheet) => (sheet.kind ?? 'ladder') === kind;
  const first = ui.proj.sheets.find(fits);
  if (first && !fits(ui.sheet)) ui.show(first);
  return !!first;
}

export function fbNew(ui: LogicHost) {
  ui.stopSim();
  return ui.addSheet(named(ui.proj, newFbdSheet()));
}

export function ctToST(ui: LogicHost): void {
  const { sheet } = ui;
  if (!isProgram(sheet) || sheet.kind === 'st') {
    toast('Open a ladder, function block or chart routine first', 'err');
    return;
  }
  const { text, missed } = toST(ui.proj, sheet);
  const { period } = sheet;
  ui.stopSim();
  ui.addSheet({
    ...newSTSheet(),
    name: `${sheet.name} (text)`,
    code: text,
    routine: true,
    ...(period && { period }),
  });
  if (missed.length)
    toast(
      `Written as Structured Text, except ${missed.join(', ')}: those are marked in the text to do by hand.`,
      'err',
    );
  else
    toast(
      'Written as Structured Text. It is marked as a subroutine so it does not run on top of the original; untick that in Properties to use it instead.',
    );
}
