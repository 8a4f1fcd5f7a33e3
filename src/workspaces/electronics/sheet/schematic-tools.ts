// What a press on the schematic does, tool by tool.
import type { Vec2 } from '../../../base/vec';
import { dist, onSegment } from '../../../base/vec2';
import { addPart, drawWire, newId } from '../../../engine/elec/document';
import { renameNet, renamePart } from '../../../engine/elec/edit/names';
import { joinsMore, lPath, meetsWire, netAt } from '../../../engine/elec/edit/wires';
import { pointOnSeg, roundPoint } from '../../../engine/elec/geometry';
import { type ElecHit, schPinAt } from '../../../engine/elec/hits';
import { deviceById } from '../../../engine/elec/library/registry';
import { isAutomatic, ON_WIRE } from '../../../engine/elec/nets';
import type { NetLabel, SchematicPart } from '../../../engine/elec/types';
import { valueProblem } from '../../../engine/spice/values';
import { pressItem } from './items';
import type { ElecUI } from './ui';

/** `sp` is the snapped point. Tools that ask something answer later. */
export function schDown(ui: ElecUI, p: Vec2, sp: Vec2): void | Promise<void> {
  // Adding and wiring work on empty paper too, so they come before the search for a hit.
  if (ui.tool === 'add') return place(ui, sp);
  if (ui.tool === 'wire') return layWire(ui, p, sp);
  const hit = ui.hitAt(p);
  if (ui.tool === 'label') return addLabel(ui, hit, sp);
  const part = ui.schematicPart(hit);
  if (part && ui.tool === 'name') return askName(ui, part);
  if (part && ui.tool === 'value') return askValue(ui, part);
  if (part && ui.tool === 'copy') return copy(ui, part);
  // A press with the name, value or copy tool on something that is no part also ends here, and
  // selects it.
  pressItem(ui, hit, sp);
}

function place(ui: ElecUI, sp: Vec2): void {
  const { addDev } = ui;
  if (!addDev) return;
  if (!deviceById(addDev)) return void ui.hooks.toast(`Unknown device ${addDev}`);
  ui.edit(() => (ui.sel = { kind: 'part', id: addPart(ui.sch, addDev, ...sp, ui.ghost).id }));
}

/**
 * Nothing is placed yet: the next press with the add tool does that. The copy keeps turn, value
 * and footprint but starts unmirrored.
 */
function copy(ui: ElecUI, { dev, rot, value, fp }: SchematicPart): void {
  ui.setTool('add', dev);
  ui.ghost = { rot, mirror: false, value, fp };
}

/** The pin that a wire would end on. */
export const pinNear = (ui: ElecUI, p: Vec2): Vec2 | undefined => schPinAt(ui.sch, p, 1.2)?.pin.p;

/**
 * The first press only sets the start, even on a pin. Each later one lays a piece; it ends the
 * wire on a pin or another wire, and otherwise becomes the start of the next piece.
 */
function layWire(ui: ElecUI, p: Vec2, sp: Vec2): void {
  const pin = pinNear(ui, p);
  const q = pin ?? sp;
  const last = ui.clicks.at(-1);
  // The second press of a double click falls on the same point and must not lay a piece without
  // length.
  if (last && dist(last, q) < 0.01) return;
  if (last) lay(ui, [last, ...lPath(ui.sch, last, q, ui.wireBend)]);
  ui.clicks = last && (pin || meetsWire(ui.sch, q)) ? [] : [...ui.clicks, q];
  ui.render('overlay');
}

function lay(ui: ElecUI, line: Vec2[]): void {
  // This must be asked before the wire is drawn. The copy is deep because the edit changes the
  // sheet in place, and it is made only when there may be something to report.
  const before = joinsMore(ui.sch, line) && structuredClone(ui.sch);
  ui.edit(() => drawWire(ui.sch, line));
  // A pin that nothing is wired to yet is no net.
  if (before && !ui.sayJoined(before))
    ui.hooks.toast('The wire joins the pins on its way, too (Ctrl+Z takes it back)');
}

async function addLabel(ui: ElecUI, hit: ElecHit | null, sp: Vec2): Promise<void> {
  const wire = ui.sch.wires.find(({ id }) => hit?.kind === 'wire' && id === hit.id);
  if (!wire) return ui.hooks.toast('Click on a wire');
  const nearest = onSegment(sp, wire.a, wire.b);
  const onGrid = ui.snapPt(nearest);
  // On a slanted wire the grid point can lie beside the wire, where the label would name nothing.
  // Then the nearest point on the wire is used, off the grid.
  const at = roundPoint(pointOnSeg(onGrid, wire.a, wire.b, ON_WIRE) ? onGrid : nearest);
  const present = netAt(ui.sch, at) ?? '';
  // An automatic name is not offered as a start. Cancelling and a name of blanks both leave the
  // sheet alone.
  const net = (await ui.hooks.ask('Net name', isAutomatic(present) ? '' : present))?.trim();
  if (!net) return;
  // The flag points away from the part.
  const pin = schPinAt(ui.sch, at, 30)?.pin;
  // With the label at x 15, a pin at x 20 turns the flag by 180 degrees; a pin at x 10 or straight
  // above leaves it at 0.
  const rot = pin && pin.p[0] > at[0] + 0.01 ? 180 : 0;
  // Copied after the answer, so that the comparison starts from the sheet as it is now and not as
  // it was at the press.
  const before = structuredClone(ui.sch);
  ui.edit(() => ui.sch.labels.push({ id: newId('l'), net, x: at[0], y: at[1], rot }));
  if (!isAutomatic(present)) ui.sayJoined(before);
}

/**
 * The change goes by the name of the net and not by the label that was clicked. The copy lets the
 * editor tell whether the new name joined nets.
 */
export async function askNetName(ui: ElecUI, { net }: NetLabel): Promise<void> {
  const name = await ui.hooks.ask('Net name', net);
  if (!name) return;
  const before = structuredClone(ui.sch);
  ui.edit(() => renameNet(ui.doc, net, name));
  ui.sayJoined(before);
}

/** Says so when it is. */
export function isTaken(ui: ElecUI, part: SchematicPart, ref: string): boolean {
  // A part may keep its own name. Names are compared exactly, so r1 is free beside R1.
  const taken = ref !== part.ref && ui.sch.parts.some(other => other.ref === ref);
  if (taken) ui.hooks.toast(`${ref} is already used`);
  return taken;
}

async function askName(ui: ElecUI, part: SchematicPart): Promise<void> {
  const ref = await ui.hooks.ask('Name', part.ref);
  if (ref && ref !== part.ref && !isTaken(ui, part, ref)) ui.edit(() => renamePart(ui.doc, part, ref));
}

async function askValue(ui: ElecUI, part: SchematicPart): Promise<void> {
  const value = await ui.hooks.ask('Value', part.value, valueProblem);
  // Only null means cancelled; an empty value is stored.
  if (value !== null) ui.edit(() => (part.value = value));
}

export async function addNote(ui: ElecUI, p: Vec2): Promise<void> {
  const [x, y] = ui.snapPt(p);
  const text = await ui.hooks.ask('Text', '');
  if (text) ui.edit(() => ui.sch.texts.push({ id: newId('x'), text, x, y, size: 2.5 }));
}
