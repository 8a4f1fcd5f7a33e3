// What a right click offers, on the sheet and in the tree; and the tree of a drawing.
import type { Row } from '../../app/browser';
import { item } from '../../app/shell/menu-items';
import { runCommand } from '../../app/shell/run';
import { markChanged } from '../../app/document/title';
import { A } from '../../app/state';
import { setWorkspace } from '../../app/workspace/switch';
import type { Vec2 } from '../../base/vec';
import { dimAt, noteAt } from '../../engine/drawing/picking';
import type { DrawingDimension, DrawingNote, DrawingView } from '../../engine/drawing/types';
import { viewName } from '../../engine/drawing/views';
import { askNumber } from '../../ui/form';
import type { MenuItem } from '../../ui/menu';
import { ask, confirmWindow } from '../../ui/messages';
import { rotateView } from './commands';
import { editView } from './dialogs';
import { fitSheet, ui } from './session';
import { whenAnswered } from './tools/steps';
import { projectFrom, setBreak, toggleAlignment } from './tools/views';
import { dimTolerance } from './windows';

const DELETE = item('Delete', () => ui.deleteSelected(), 'delete', 'Del');
const running = (label: string, id: string, icon?: string) => item(label, () => runCommand(id), icon);

function pictureWidth(picture: DrawingNote & { kind: 'image' }): void {
  const kind = { unit: 'mm', fixed: true, above: 0, most: 1e5 };
  whenAnswered(ui, askNumber('Image width (mm)', picture.w, kind), w => {
    const h = (w * picture.ph) / picture.pw;
    ui.edit(() => Object.assign(picture, { w, h, y: picture.y + (picture.h - h) / 2 }));
  });
}

const dimensionMenu = (dim: DrawingDimension): MenuItem[] => [
  item('Edit Dimension Text', () =>
    whenAnswered(ui, ask('Dimension text (blank = measured)', dim.text), text =>
      ui.edit(() => Object.assign(dim, { text, told: undefined })),
    ),
  ),
  item(
    'Tolerance…',
    () =>
      dimTolerance(dim.tol, dim.kind === 'angular' ? 'deg' : ui.d.units, tol =>
        ui.edit(() => (dim.tol = tol)),
      ),
    'dimension',
  ),
  DELETE,
];

const viewMenu = (v: DrawingView): MenuItem[] => [
  ...(v.brk ? [item('Remove Break', () => setBreak(ui, v, null))] : []),
  item('Edit View', () => editView(v), 'drawing'),
  item('Projected View', () => ui.setTool('projview', projectFrom(ui, v))),
  running('Section View', 'dwg_sectionview'),
  running('Detail View', 'dwg_detailview'),
  '-',
  item(v.aligned === false ? 'Restore Alignment' : 'Break Alignment', () => toggleAlignment(ui, v)),
  item('Rotate View', () => rotateView(v)),
  '-',
  DELETE,
];

const SHEET_MENU: MenuItem[] = [
  running('Base View', 'dwg_baseview', 'drawing'),
  running('Sheet Settings', 'dwg_sheet', 'gear'),
  running('Edit Title Block', 'dwg_title'),
  '-',
  running('Output PDF', 'dwg_pdf', 'doc'),
  running('Output DXF', 'dwg_dxf', 'insdxf'),
  '-',
  item('Fit', fitSheet),
];

/** Selects what the menu is about. */
export function menuAt(q: Vec2): MenuItem[] {
  const dim = dimAt(ui.sheet, q);
  const note = noteAt(ui.sheet, q);
  const picture = note?.kind === 'image' ? note : undefined;
  const view = ui.sheet.viewAt(q);
  ui.select((dim ?? picture ?? view)?.id ?? null);
  if (dim) return dimensionMenu(dim);
  if (picture) return [item('Image Width…', () => pictureWidth(picture)), DELETE];
  return view ? viewMenu(view) : SHEET_MENU;
}

// ---------- the tree

const [ROOT, SHEET] = ['drawing', 'drawing:sheet'];
export const OPEN_ROWS = [ROOT, SHEET];

const viewRow = (v: DrawingView): Row => ({
  label: viewName(v),
  icon: 'drawing',
  selected: ui.sel === v.id,
  click: () => ui.select(v.id),
  edit: () => editView(v),
  menu() {
    ui.select(v.id);
    return [item('Edit View', () => editView(v), 'drawing'), DELETE];
  },
});

const rename = () =>
  whenAnswered(
    ui,
    ask('Drawing name', ui.d.name),
    name => name.trim() && ui.edit(d => (d.name = name.trim())),
  );

async function deleteDrawing(): Promise<void> {
  const { d } = ui;
  const warning = `Delete ${d.name} with all that is on its sheet? This cannot be undone.`;
  if ((d.views.length || d.notes.length) && !(await confirmWindow('Delete Drawing', warning, 'Delete')))
    return;
  A.drawings = A.drawings.filter(other => other !== d);
  markChanged();
  await setWorkspace('design');
}

export const drawingRows = (): Row[] => [
  {
    key: ROOT,
    label: ui.d.name,
    icon: 'drawing',
    root: true,
    menu: () => [item('Rename', rename), item('Delete Drawing', deleteDrawing, 'delete')],
    rows: () => [
      {
        key: SHEET,
        label: `Sheet1 (${ui.d.sheet.size})`,
        icon: 'doc',
        edit: () => runCommand('dwg_sheet'),
        rows: () => ui.d.views.map(viewRow),
      },
      { label: 'Title Block', icon: 'doc', edit: () => runCommand('dwg_title') },
      { label: `Design: ${A.docName}`, icon: 'design', edit: () => void setWorkspace('design') },
    ],
  },
];
