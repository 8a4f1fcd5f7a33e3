// The commands that add a program sheet.
import { type ControlSheet, isProgram, newFbSheet, newSTSheet, sheetsOf } from '../../../engine/controls';
import { toST } from '../../../engine/plcconv';
import { newSfcSheet } from '../../../engine/sfc';
import { toast } from '../../../ui/messages';
import type { LogicHost } from './host';

function append<Sheet extends ControlSheet>(ui: LogicHost, sheet: Sheet): Sheet {
  ui.snap();
  ui.proj.sheets.push(sheet);
  ui.show(sheet);
  return sheet;
}

export const ctNewST = (ui: LogicHost) => append(ui, newSTSheet(sheetsOf(ui.proj, 'st').length + 1));

export function ctNewFB(ui: LogicHost) {
  ui.stopSim();
  const sheet = append(ui, newFbSheet(ui.proj));
  toast(`${sheet.name} is ready to change. The steps to use it are at the bottom of the text.`);
  return sheet;
}

export function sfNew(ui: LogicHost) {
  ui.stopSim();
  const sheet = append(ui, newSfcSheet(sheetsOf(ui.proj, 'sfc').length + 1));
  toast('A three-step example is filled in. Double-click a step to change it.');
  return sheet;
}

export function ctToST(ui: LogicHost): void {
  const { sheet } = ui;
  if (!isProgram(sheet) || sheet.kind === 'st') {
    toast('Open a ladder, function block or chart routine first', 'err');
    return;
  }
  const { text, missed } = toST(ui.proj, sheet);
  ui.stopSim();
  append(ui, { ...newSTSheet(), name: `${sheet.name} (text)`, code: text, routine: true });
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
