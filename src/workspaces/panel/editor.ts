// Panelboard schedules. Here they join the window: commands, tree, undo.
import type { Row } from '../../app/browser';
import { folder } from '../../app/browser/row';
import { addCommands } from '../../app/commands/table';
import { drawBrowser } from '../../app/document/hooks';
import { updateTitle } from '../../app/document/title';
import { item } from '../../app/shell/menu-items';
import { openTab } from '../../app/shell/toolbar/toolbar';
import { A } from '../../app/state';
import { showWorkspace } from '../../app/workspace/switch';
import type { Editor } from '../../app/workspace/types';
import { counted } from '../../base/words';
import type { Panel } from '../../engine/panel/board';
import { addCircuit } from './circuits';
import './panel.css';
import * as panels from './panels';
import { showSurface } from './surface';

const { addPanel, current, deletePanel, drawPanel, duplicatePanel, history, printPanel, renamePanel } =
  panels;
Object.assign(globalThis, { __PANEL: { ...panels, addCircuit } });

const shown = () => A.workspace === 'panel';

function panelCmd(action: () => unknown): void {
  if (!shown()) showWorkspace('panel');
  if (shown()) action();
}

const command = (action: () => unknown) => ({ run: () => panelCmd(action) });
const breaker = (poles: number) =>
  command(() => {
    openTab('panel', 'SCHEDULE');
    addCircuit(poles);
  });

addCommands({
  // Entering makes a first panel by itself.
  pn_new: { run: () => (A.panels.length ? panelCmd(addPanel) : showWorkspace('panel')) },
  pn_dup: command(() => duplicatePanel(current())),
  pn_rename: command(() => renamePanel(current())),
  pn_delete: command(() => deletePanel(current())),
  pn_add1: breaker(1),
  pn_add2: breaker(2),
  pn_add3: breaker(3),
  pn_sched: command(() => openTab('panel', 'SCHEDULE')),
  pn_layout: command(() => openTab('panel', 'LAYOUT')),
  pn_print: command(printPanel),
});

function panelRow(panel: Panel): Row {
  const circuits = Object.keys(panel.circuits).length;
  return {
    label: panel.name,
    icon: 'grid4',
    note: counted(circuits, 'circuit'),
    selected: panel.id === A.panelCur,
    click: () => panels.selectPanel(panel),
    edit: () => void renamePanel(panel),
    menu: () => [
      item('Rename', () => renamePanel(panel)),
      item('Duplicate', () => duplicatePanel(panel)),
      '-',
      item('Delete', () => deletePanel(panel), 'delete'),
    ],
  };
}

const [ROOT, LIST] = ['panel', 'panel:list'];
const listRows = (): Row[] => [
  ...A.panels.map(panelRow),
  { label: 'New panel', icon: 'plus', action: true, click: addPanel },
];

function enter(): void {
  A.expand.add(ROOT).add(LIST);
  showSurface(true);
  drawBrowser();
}

export const editor: Editor = {
  enter,
  exit: () => showSurface(false),
  onTab: () => drawPanel(),
  hidesModel: () => true,
  fit: () => true, // a schedule has no zoom, and the model behind it keeps its view
  designChanged() {
    history.clear();
    if (!shown()) return;
    const { dirty } = A;
    enter();
    A.dirty = dirty; // an empty first panel is no work to lose
    updateTitle();
  },
  // The model is out of sight here, so Delete must not reach it.
  remove: () => undefined,
  tree: () => [
    {
      key: ROOT,
      label: A.docName,
      icon: 'doc',
      root: true,
      rows: () => [folder(LIST, `Panels (${A.panels.length})`, listRows)],
    },
  ],
  undo: history,
};
