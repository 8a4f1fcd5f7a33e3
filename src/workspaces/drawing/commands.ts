// The commands that take up a tool or act at once.
import { closeCommand } from '../../app/commands/dialog/open';
import { addCommands } from '../../app/commands/table';
import type { CommandDef } from '../../app/commands/types';
import { orSay } from '../../app/document/say';
import { renumberBalloons } from '../../engine/drawing/parts';
import type { DrawingView } from '../../engine/drawing/types';
import { turnView } from '../../engine/drawing/views';
import { ANGLE } from '../../base/typed-number';
import { askNumber } from '../../ui/form';
import { toast } from '../../ui/messages';
import { editView, listOfParts } from './dialogs';
import { output } from './files';
import { parts, tableOf } from './model';
import { onDrawing, ui } from './session';
import { whenAnswered } from './tools/steps';
import { TOOLS } from './tools/table';
import { dwgTable, dwgWeld } from './windows';

export function rotateView(v: DrawingView): void {
  whenAnswered(ui, askNumber('Rotation (deg)', v.rot ?? 0, ANGLE), degrees =>
    ui.edit(() => turnView(ui.sheet, v, degrees)),
  );
}

function withView(act: (v: DrawingView) => void): void {
  const view = ui.sheet.view(ui.sel);
  if (view) act(view);
  else toast('Select a view first');
}

function placeTable(table: typeof ui.table, where: string): void {
  ui.table = table;
  ui.setTool('table');
  toast(`Click where the ${where} goes`);
}

function modelTable(shows: 'holes' | 'bends', name: string, none: string): void {
  const cells = tableOf(shows, ui.sheet);
  if (cells.length > 1) placeTable({ cells, shows }, name);
  else toast(none, 'err');
}

const ACTIONS: Record<string, () => unknown> = {
  move() {
    ui.setTool('select');
    toast('Drag a view, dimension or note to move it');
  },
  rotate: () => withView(rotateView),
  editview: () => withView(editView),
  weld: () =>
    dwgWeld(ui.weldOpts, weld => {
      ui.weldOpts = weld;
      ui.setTool('weld');
    }),
  partslist: () => ui.addNotes(listOfParts(ui.sheet, parts())),
  renumber() {
    ui.edit(renumberBalloons);
    toast('Balloons renumbered left to right');
  },
  bendtable: () => modelTable('bends', 'bend table', 'This design has no sheet-metal bends'),
  holetable: () =>
    modelTable('holes', 'hole table', 'This design has no round holes drilled straight down (along Z)'),
  table: () => dwgTable(cells => placeTable({ cells }, "table's top-left corner")),
  ...Object.fromEntries(
    ['pdf', 'dwg', 'dxf', 'csv', 'png'].map(format => [format, () => output(ui, format)]),
  ),
};

const entry = (name: string): CommandDef => ({
  ...onDrawing,
  pressed: () => ui.shown && ui.tool === name,
  run() {
    closeCommand(false);
    const act = async () => (ACTIONS[name] ? ACTIONS[name]() : ui.setTool(name));
    void orSay(act());
  },
});

const names = [...Object.keys(TOOLS), ...Object.keys(ACTIONS)].filter(
  name => name !== 'select' && name !== 'baseview',
);
addCommands(Object.fromEntries(names.map(name => [`dwg_${name}`, entry(name)])));
