// What is done alike in both modes to the thing under the pointer: turn, mirror, delete, drag.
import type { Vec2 } from '../../../base/vec';
import { add, sub } from '../../../base/vec2';
import { changedPart } from '../../../engine/elec/edit/part-change';
import { placeOf, roundPoint } from '../../../engine/elec/geometry';
import type { ElecHit } from '../../../engine/elec/hits';
import type { Placing } from '../../../engine/elec/placement';
import type { SchematicPart } from '../../../engine/elec/types';
import { hintOf, type Tool } from './tools';
import type { ElecUI } from './ui';

export const quarterOn = (rot: number): number => (rot + 90) % 360;

/** Turned or mirrored with its wires, or a word on why not. */
function turnOnSheet(ui: ElecUI, { id }: SchematicPart, placing: Partial<Placing>): void {
  const changed = changedPart(ui.sch, id, { placing });
  if (typeof changed === 'string') ui.hooks.toast(changed, 'err');
  else ui.edit(() => Object.assign(ui.sch, changed));
}

/** These two answer false for what is no part. */
export function rotatePart(ui: ElecUI, hit: ElecHit | null): boolean {
  const [part, placed] = [ui.schematicPart(hit), ui.boardPart(hit)];
  if (ui.mode === 'sch' && part) turnOnSheet(ui, part, { rot: quarterOn(part.rot) });
  else if (placed) ui.edit(() => (placed.rot = quarterOn(placed.rot)));
  else return false;
  return true;
}

/** On the board the part goes to the other side. */
export function mirrorPart(ui: ElecUI, hit: ElecHit | null): boolean {
  const [part, placed] = [ui.schematicPart(hit), ui.boardPart(hit)];
  if (ui.mode === 'sch' && part) turnOnSheet(ui, part, { mirror: !part.mirror });
  else if (placed) ui.edit(() => (placed.side = placed.side === 'bottom' ? 'top' : 'bottom'));
  else return false;
  return true;
}

/** The list of the mode that holds what was hit; board parts have no id and no list here. */
function listOf({ mode, sch, brd }: ElecUI, { kind }: ElecHit): { id: string }[] {
  const lists: Partial<Record<ElecHit['kind'], { id: string }[]>> =
    mode === 'sch'
      ? { part: sch.parts, wire: sch.wires, label: sch.labels, text: sch.texts }
      : { trace: brd.traces, via: brd.vias, zone: brd.zones, hole: brd.holes, text: brd.texts };
  return lists[kind] ?? [];
}

export function deleteItem(ui: ElecUI, hit: ElecHit): void {
  if (ui.mode === 'brd' && hit.kind === 'part')
    return void ui.hooks.toast('Delete the part in the schematic — the board follows it');
  const list = listOf(ui, hit);
  const at = list.findIndex(item => item.id === hit.id);
  if (at < 0) return;
  if (ui.sel?.id === hit.id) ui.sel = null;
  ui.hover = ui.drag = null;
  ui.edit(() => list.splice(at, 1));
}

const DRAGGED_BY = new Map<ElecHit['kind'], Tool[]>([
  ['part', ['select', 'move']],
  ['label', ['select', 'move']],
  ['text', ['select']],
]);

/** A press of the tools that both modes have. What a tool cannot work on is selected. */
export function pressItem(ui: ElecUI, hit: ElecHit | null, sp: Vec2): void {
  const { tool } = ui;
  if (!hit && tool === 'select') ui.select(null);
  if (!hit) return;
  if (tool === 'delete') return void deleteItem(ui, hit);
  if ((tool === 'rotate' && rotatePart(ui, hit)) || (tool === 'mirror' && mirrorPart(ui, hit))) return;
  ui.select(hit);

  if (!DRAGGED_BY.get(hit.kind)?.includes(tool)) return;
  const item = (ui.boardPart(hit) ?? listOf(ui, hit).find(({ id }) => id === hit.id)) as {
    x: number;
    y: number;
  };
  const part = ui.mode === 'sch' ? ui.schematicPart(hit) : undefined;
  ui.drag = {
    item,
    start: sp,
    orig: placeOf(item),
    part: part && { id: part.id, from: { ...ui.sch } },
    moved: false,
  };
}

/** The undo step is taken at the first movement, so that a mere click leaves the history alone. */
export function dragMove(ui: ElecUI, sp: Vec2): void {
  const drag = ui.drag!;
  const [x, y] = roundPoint(add(drag.orig, sub(sp, drag.start)));
  if (Math.hypot(x - drag.item.x, y - drag.item.y) < 1e-3) return;
  const { part } = drag;
  // From where it was at the press, so that the way of the pointer leaves no trace in the wires.
  const changed = part && changedPart(part.from, part.id, { placing: { x, y }, drops: true });
  ui.setHint(typeof changed === 'string' ? changed : hintOf(ui.tool, ui.mode, ui.layer));
  if (typeof changed === 'string') return;
  if (!drag.moved) ui.snapshot();
  drag.moved = true;
  if (changed) Object.assign(ui.sch, changed);
  if (changed) drag.item = ui.sch.parts.find(({ id }) => id === part!.id)!;
  else Object.assign(drag.item, { x, y });
  ui.render();
}
