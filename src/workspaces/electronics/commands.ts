// The commands that arm a tool, check the circuit, change the board as a whole or switch the tab.
import { addCommands } from '../../app/commands/table';
import type { CommandDef } from '../../app/commands/types';
import { orSay } from '../../app/document/say';
import { exportFile } from '../../app/document/write';
import { A } from '../../app/state';
import { drc } from '../../engine/elec/drc';
import { ripup } from '../../engine/elec/edit/board';
import { erc } from '../../engine/elec/erc';
import { syncBoard } from '../../engine/elec/sync';
import { toast } from '../../ui/messages';
import { autorouter } from './autoroute';
import { boardSize, designRules, elecLayers } from './dialogs/board';
import { elecIssues } from './dialogs/issues';
import { elecLibrary } from './dialogs/library';
import { elecSurface, ui } from './edits';

import { OUTPUTS } from './outputs';
import { pushBoard } from './push';
import { switchLayer } from './sheet/board-tools';
import { addNote } from './sheet/schematic-tools';
import { onlyIn, type Tool } from './sheet/tools';
import { elecSimulate } from './simulation/dialog';
import { type ElecTab, sheetShown } from './state';
import { elecSwitchTab, onTab } from './tab';

/**
 * Gives the reason why a tool cannot be armed now, or null if it can.
 */
function refusalOf(tool: Tool): string | null {
  if (!sheetShown()) return 'Open the Schematic or 2D PCB tab';
  // A tool that `onlyIn` ties to no sheet falls back to the present mode, equals it and is
  // allowed.
  if ((onlyIn(tool) ?? ui.mode) === ui.mode) return null;
  // Reached only when the tool belongs to the other sheet, so mode 'sch' names the 2D PCB tab and
  // the board names the Schematic.
  return `That tool is on the ${ui.mode === 'sch' ? '2D PCB' : 'Schematic'} tab`;
}

/**
 * The three entries are functions, so they read the tab and the tool when they are called and not
 * when the table is filled. Two commands with the same tool, such as `el_mirror` and `el_flip`,
 * show as pressed together.
 */
const arms = (tool: Tool): CommandDef => ({
  refusal: () => refusalOf(tool),
  pressed: () => ui.tool === tool,
  run: () => ui.setTool(tool),
});

/**
 * Takes the drawing from the surface, which `elecSurface` makes if there is none yet.
 */
const saveSchematic = () => {
  const name = 'schematic.svg';
  return exportFile({ name, data: elecSurface().svgText(), said: `${name} saved` });
};

/** Run from elsewhere, by the search, it first shows the tab that it works on. */
const on = (tab: ElecTab, run: () => unknown): CommandDef => ({ run: () => onTab(tab) && run() });

/**
 * A selection that is no schematic part ends in the toast, just as an empty one does.
 */
function showProperties(): void {
  const part = ui.schematicPart(ui.sel);
  if (part) ui.hooks.partProps(part);
  else toast('Select a part first');
}

/**
 * Placing takes two steps: this sets `ui.nextPress`, and the note is added only when that is
 * called with the point pressed. The select tool is armed first, so no drawing tool is in hand
 * meanwhile.
 */
function placeNote(): void {
  toast('Click on the sheet to place the text');
  ui.setTool('select');
  ui.nextPress = p => addNote(ui, p);
}

/**
 * The sync can add parts to the board, so it runs inside `ui.edit`. The message lists the added
 * parts by name, or gives the number of nets if none came in.
 */
function syncFromSchematic(): void {
  ui.edit(() => {
    const { added, nets } = syncBoard(ui.sch, ui.brd);
    toast(
      added.length
        ? `Added ${added.join(', ')} beside the board — drag them on`
        : `Board is in sync (${nets} nets)`,
    );
  });
}

/**
 * `ui.letGo` comes first, as in the autorouter, so that the editor holds on to nothing that
 * `ripup` is about to remove.
 */
function ripupAll(): void {
  ui.letGo();
  ui.edit(() => ripup(ui.brd));
  toast('All traces and vias removed');
}

/**
 * The message counts what was pushed: 3 top and 4 bottom segments give 7, and parts without a body
 * are not counted. The `!` relies on `pushBoard` filling both copper lists.
 */
function push3D(): void {
  const { copper, parts } = pushBoard().data;
  const segments = copper.top!.length + copper.bottom!.length;
  toast(
    `3D PCB updated — board, ${segments} trace segments and ${parts.filter(part => part.body).length} component bodies`,
  );
  // Called from another workspace, the push leaves the user there and switches no tab.
  if (A.workspace === 'electronics') onTab('3D PCB');
}

// Entries made with `arms` refuse on the wrong sheet, while those made with `on` go to their tab
// and run only if `onTab` succeeds. `el_undo` shows its toast when `ui.undo` gives a falsy result;
// `el_redo` stays silent.
addCommands({
  el_place: { run: () => elecLibrary() },
  el_net: arms('wire'),
  el_label: arms('label'),
  el_name: arms('name'),
  el_value: arms('value'),
  el_move: arms('move'),
  el_copy: arms('copy'),
  el_rotate: arms('rotate'),
  el_mirror: arms('mirror'),
  el_flip: arms('mirror'),
  el_delete: arms('delete'),
  el_outline: arms('outline'),
  el_hole: arms('hole'),
  el_text: arms('text'),
  el_route: arms('route'),
  el_ripup: arms('ripup'),
  el_via: arms('via'),
  el_polygon: arms('polygon'),
  el_measure: arms('measure'),

  el_props: { run: showProperties },
  el_undo: { run: () => ui.undo() || toast('Nothing to undo') },
  el_redo: { run: () => ui.redo() },
  el_erc: on('SCHEMATIC', () => elecIssues('ELECTRICAL RULE CHECK', erc(ui.sch))),
  el_schtext: on('SCHEMATIC', placeNote),
  el_schpdf: on('SCHEMATIC', () => orSay(saveSchematic())),

  el_simulate: { run: elecSimulate },
  ...OUTPUTS,

  el_autoroute: autorouter,
  el_boardsize: boardSize,
  el_rules: designRules,
  el_layers: on('2D PCB', elecLayers),
  el_layer: on('2D PCB', () => switchLayer(ui)),
  el_sync: on('2D PCB', syncFromSchematic),
  el_ripupall: on('2D PCB', ripupAll),
  el_drc: on('2D PCB', () => elecIssues('DESIGN RULE CHECK', drc(ui.brd))),

  el_tosch: { run: () => elecSwitchTab('SCHEMATIC') },
  el_tobrd: { run: () => elecSwitchTab('2D PCB') },
  el_to3d: { run: () => elecSwitchTab('3D PCB') },
  el_push3d: { run: push3D },
});
