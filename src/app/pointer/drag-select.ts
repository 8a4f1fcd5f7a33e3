// Selecting by dragging: a box, an outline drawn by hand, or painting over things.
import type { Vec2 } from '../../base/vec';
import { toast } from '../../ui/messages';
import { renderDialog } from '../commands/dialog/dialog';
import { closeCommand } from '../commands/dialog/open';
import { addCommands } from '../commands/table';
import { type Area, type AreaKind, boxArea, itemsIn, outlineArea } from '../selection/area';
import { currentFilter } from '../selection/filter';
import { isCornerItem } from '../selection/corners';
import { pickToItem, pickAt } from '../selection/items';
import { joined } from '../selection/same-item';
import { select } from '../selection/select';
import type { SelectionItem } from '../selection/types';
import { setNavOverride } from '../shell/bars/nav-drag';
import { A } from '../state';
import { dragTools, type Press } from './hooks';

type Pointer = Pick<PointerEvent, 'clientX' | 'clientY'>;

/** Into the open command's field, else into the selection; what is there stays there. */
export function take(items: SelectionItem[], add: boolean): void {
  const { cmd } = A;
  const field = cmd?.activeField;
  if (cmd && field?.single) {
    if (items.length) cmd.addSelection(field, items[0], true);
  } else if (cmd && field) {
    const meant = field.corners ? items.filter(isCornerItem) : items;
    cmd.values[field.key] = joined(cmd.values[field.key] ?? [], meant);
    renderDialog();
    cmd.update();
  } else select(add ? joined(A.selection, items) : items);
}

/** What an area asks about; null when the open command's field takes no such thing. */
function kindWanted(): AreaKind | null {
  const { want, faces, edges, noFaces } = currentFilter();
  if (want === 'body' || (A.priority === 'body' && !A.cmd)) return 'body';
  if (want) return want === 'face' || want === 'edge' ? want : null;
  if (!faces || (edges && A.priority === 'edge' && !A.cmd)) return 'edge';
  return noFaces ? 'body' : 'face';
}

/** The press may belong to a sketch plane or a form, which no box selects. */
function takeArea(press: Press, area: Area, kind: AreaKind | null): void {
  if (A.mode !== 'model' || !kind) return;
  const planar = A.cmd?.activeField?.planar;
  const items = itemsIn(area, kind);
  take(planar ? items.filter(item => item.kind === 'face' && item.planar) : items, press.shift);
}

// ---------- what shows the area

/** Sketches are also edited without a page. */
const shape = (id: string): HTMLElement | undefined => globalThis.document?.getElementById(id) ?? undefined;
export function hideAreas(): void {
  for (const id of ['selbox', 'sellasso']) shape(id)?.removeAttribute('style');
}

export function drawBox(press: Pick<Press, 'x' | 'y'>, { clientX: x, clientY: y }: Pointer): void {
  const box = shape('selbox');
  if (!box) return;
  const room = box.parentElement!.getBoundingClientRect();
  const [left, top] = [Math.min(x, press.x) - room.left, Math.min(y, press.y) - room.top];
  const size = `width:${Math.abs(x - press.x)}px;height:${Math.abs(y - press.y)}px`;
  box.style.cssText = `display:block;left:${left}px;top:${top}px;${size}`;
  box.classList.toggle('crossing', x < press.x);
}

function drawOutline(outline: Vec2[]): void {
  const drawing = shape('sellasso')!;
  const { left, top } = drawing.parentElement!.getBoundingClientRect();
  drawing.style.display = 'block';
  const points = outline.map(([x, y]) => [x - left, y - top].join()).join(' ');
  drawing.querySelector('polygon')!.setAttribute('points', points);
}

// ---------- the tools

dragTools.window = {
  move: drawBox,
  end(press, { clientX: x, clientY: y }) {
    hideAreas();
    const through = A.selFilter.through === true || !!A.cmd;
    takeArea(press, boxArea(press, { x, y }, through), kindWanted());
  },
};

dragTools.freeform = {
  move(press, { clientX, clientY }) {
    press.outline ??= [[press.x, press.y]];
    press.outline.push([clientX, clientY]);
    drawOutline(press.outline);
  },
  end(press) {
    hideAreas();
    const kind = kindWanted();
    if (currentFilter().want === 'face')
      toast('A freeform outline takes edges or bodies. Window Selection takes faces, too');
    else if (press.outline.length > 2)
      takeArea(press, outlineArea(press.outline), kind === 'face' ? 'edge' : kind);
  },
};

dragTools.paint = {
  move(press, { clientX, clientY }) {
    const filter = currentFilter();
    const kind = kindWanted();
    const item = kind && pickToItem(pickAt(clientX, clientY, filter), kind === 'body' ? kind : undefined);
    if (!item) return;
    take([item], press.shift || press.painted);
    press.painted = true;
  },
  end: () => undefined,
};

const TOOLS = {
  mselect: {
    tool: 'window',
    name: 'Window Selection',
    icon: 'select',
    tip: 'Selects faces, edges and bodies. Drag left-to-right for window, right-to-left for crossing.',
    notice: 'Window selection',
  },
  freeform: {
    tool: 'freeform',
    name: 'Freeform Selection',
    notice: 'Freeform selection: drag a loop around what you want',
  },
  paint: {
    tool: 'paint',
    name: 'Paint Selection',
    notice: 'Paint selection: drag over faces, edges or bodies to add them',
  },
} as const;

for (const [id, { tool, notice, ...shown }] of Object.entries(TOOLS))
  addCommands({
    [id]: {
      ...shown,
      run() {
        if (id === 'mselect') closeCommand(false);
        setNavOverride(null);
        A.selTool = tool;
        toast(notice);
      },
    },
  });
