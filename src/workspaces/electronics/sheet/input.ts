// Pointer and keys of the editor. Points are millimetres on the sheet, not snapped.
import type { Vec2 } from '../../../base/vec';
import { askPourNet, brdDown, finishCorners, switchLayer } from './board-tools';
import { deleteItem, dragMove, mirrorPart, quarterOn, rotatePart } from './items';
import { askNetName, schDown } from './schematic-tools';
import type { ElecUI } from './ui';

export function onDown(ui: ElecUI, p: Vec2, shift = false): void | Promise<void> {
  const { nextPress } = ui;
  ui.nextPress = null;
  if (nextPress) return nextPress(p);
  return ui.mode === 'sch' ? schDown(ui, p, ui.snapPt(p)) : brdDown(ui, p, ui.snapPt(p), shift);
}

export function onMove(ui: ElecUI, p: Vec2): void {
  ui.cursor = p;
  if (ui.drag) return void dragMove(ui, ui.snapPt(p));
  ui.hover = ui.hitAt(p);
  ui.render('overlay');
}

export function onUp(ui: ElecUI): void {
  const { drag } = ui;
  ui.drag = null;
  if (!drag?.moved) return;
  ui.changed();
  // A pin that is dropped on another wire connects, which may not have been meant.
  if (drag.part) ui.sayJoined(drag.part.from);
}

export function onDouble(ui: ElecUI, p: Vec2): void | Promise<void> {
  if (ui.poly) return finishCorners(ui);
  if (ui.tool !== 'select') return void endGesture(ui);
  const hit = ui.hitAt(p);
  const part = ui.schematicPart(hit);
  if (part) return ui.hooks.partProps(part);
  if (hit?.kind === 'label') return askNetName(ui, ui.sch.labels.find(({ id }) => id === hit.id)!);
  if (hit?.kind === 'zone') return askPourNet(ui, ui.brd.zones.find(({ id }) => id === hit.id)!);
}

/** True when the context menu is due. */
export function onRight(ui: ElecUI, p: Vec2): boolean {
  if (ui.tool === 'select') {
    ui.select(ui.hitAt(p) ?? ui.sel);
    return true;
  }
  if (ui.tool === 'add') ui.ghost.rot = quarterOn(ui.ghost.rot);
  else if (ui.tool === 'wire') ui.wireBend = 1 - ui.wireBend;
  else if (ui.route) ui.route.bend = 1 - ui.route.bend;
  else ui.setTool('select');
  ui.render('overlay');
  return false;
}

/** Ends a wire, a route or a row of corners; what was laid stays. False when there was none. */
function endGesture(ui: ElecUI): boolean {
  if (ui.tool === 'wire' && ui.clicks.length) ui.clicks = [];
  else if (ui.route) ui.setRoute(null);
  else if (ui.poly) ui.poly = null;
  else return false;
  ui.render('overlay');
  return true;
}

export function onEscape(ui: ElecUI): void {
  if (endGesture(ui)) return;
  if (ui.tool !== 'select' || ui.nextPress) ui.setTool('select');
  else ui.select(null);
}

/** A key without Control or Alt; true when it was used. */
export function onKey(ui: ElecUI, key: string): boolean {
  const { tool, mode, sel, ghost } = ui;
  const letter = key.toLowerCase();
  if (tool === 'add' && (letter === 'r' || letter === 'm')) {
    Object.assign(ghost, letter === 'r' ? { rot: quarterOn(ghost.rot) } : { mirror: !ghost.mirror });
    ui.render('overlay');
  } else if (tool === 'select' && letter === 'r') return rotatePart(ui, sel);
  else if (tool === 'select' && letter === (mode === 'sch' ? 'm' : 'f')) return mirrorPart(ui, sel);
  else if (key === ' ' && mode === 'brd') switchLayer(ui);
  else if ((key === 'Delete' || key === 'Backspace') && sel) deleteItem(ui, sel);
  else if (key === 'F6' || key === 'Home') ui.fit();
  else return false;
  return true;
}
