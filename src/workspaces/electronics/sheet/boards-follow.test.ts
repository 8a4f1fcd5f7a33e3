// Finished boards while their schematics are edited: at each step the board has the nets of the drawing, its
// copper stays with its pads, and the rule check names whatever the Gerber files join or leave apart wrongly.
import { expect, test } from 'vitest';
import { type Dice, dice } from '../../../base/dice.test-kit';
import { addWire, newBoard, newId } from '../../../engine/elec/document';
import { drc } from '../../../engine/elec/drc';
import { renameNet, renamePart } from '../../../engine/elec/edit/names';
import { lPath } from '../../../engine/elec/edit/wires';
import { joinedPads } from '../../../engine/elec/fab/plot.test-kit';
import { deviceById } from '../../../engine/elec/library/registry';
import { extractNets, pinKey } from '../../../engine/elec/nets';
import { partPins } from '../../../engine/elec/placement';
import { ratsnest } from '../../../engine/elec/ratsnest';
import { autoroute, routingOf } from '../../../engine/elec/router/autoroute.job';
import { drawnNets, randomSheet } from '../../../engine/elec/sheets.test-kit';
import { syncBoard } from '../../../engine/elec/sync';
import type { Board, ElectronicsDocument, Schematic } from '../../../engine/elec/types';
import { onUp } from './input';
import { deleteItem, dragMove, mirrorPart, pressItem, rotatePart } from './items';
import { ElecUI } from './ui';

/**
 * Random schematics are turned into routed boards and then changed by random editor steps. The
 * helpers at the top build the document and the editor around it, and the step table changes both
 * through the functions that the pointer and the menu use. After each step the nets, the plotted
 * copper and the rule check are compared with one another. The circuit and the copper are also
 * read before each step, because copper must keep its nets when the circuit came out the same. The
 * dice are seeded from the board number, so the choices depend on that number.
 */
const BOARDS = Number(process.env.BOARDS ?? 4);
/**
 * With FIRST=7 and BOARDS=1 only board 7 runs; the defaults run boards 1 to 4.
 */
const FIRST = Number(process.env.FIRST ?? 1);
const STEPS = 20;

/**
 * The parts exist on the board only after the sync, so placing comes second and routing third.
 * They stand in rows of four, 20.32 mm apart: part 5 lands at x 30.48, y 30.48. Twelve centres fit
 * on the 80 by 60 board.
 */
function routedBoard(seed: number): ElectronicsDocument {
  const { below, pick } = dice(seed + 5000);
  const sch = randomSheet(seed, 6 + below(5));
  const brd: Board = { ...newBoard(), w: 80, h: 60 };
  syncBoard(sch, brd);
  for (const [k, part] of brd.parts.entries())
    Object.assign(part, {
      x: 10.16 + 20.32 * (k % 4),
      y: 10.16 + 20.32 * Math.floor(k / 4),
      rot: 90 * below(4),
      side: below(5) ? 'top' : 'bottom',
    });
  // The lists that the router returns replace those of the board; they are not appended.
  const { added } = autoroute(routingOf(brd));
  Object.assign(brd, added);
  for (const layer of ['top', 'bottom'] as const) {
    const net = below(2) && brd.nets!.length ? pick(brd.nets!).name : null;
    // biome-ignore format: a rectangle
    if (net) brd.zones.push({ id: newId('z'), net, layer, pts: [[1, 1], [79, 1], [79, 59], [1, 59]] });
  }
  return { sch, brd };
}

/**
 * The editor gets the same document object at each call, so its edits are seen by the checks. A
 * question is answered with null, as if cancelled.
 */
function editorOf(doc: ElectronicsDocument): ElecUI {
  const nothing = () => undefined;
  return new ElecUI({
    document: () => doc,
    ask: async () => null,
    ...{ toast: nothing, changed: nothing, stateChanged: nothing, draw: nothing, partProps: nothing },
  });
}

/**
 * Besides listing the nets, this asserts that the lookup by pin agrees with them. An automatic net
 * with a single pin is left out, while a named one stays: GND on R1.2 counts, N$4 on R1.2 does
 * not. Sorting pins and nets keeps their order out of the comparison.
 */
const boardNets = ({ nets, netOf }: Board) => {
  for (const { name, pins } of nets!) for (const pin of pins) expect(netOf![pin.join('.')]).toBe(name);
  return nets!
    .filter(({ name, pins }) => pins.length > 1 || (pins.length && !name.startsWith('N$')))
    .map(({ pins }) =>
      pins
        .map(pin => pin.join('.'))
        .sort()
        .join(' '),
    )
    .sort();
};

/** Also what is no net for the board: a stub on a single pin, a name without pins. */
const circuitOf = (sch: Schematic) =>
  extractNets(sch)
    .nets.map(({ pins, names }) => (pins.length ? pins.map(pinKey).sort() : names).join(' '))
    .sort()
    .join('; ');

/** Copper by place, with the pins of its net in place of an automatic name. */
const copperOf = (brd: Board) => {
  // An edit may give a net another automatic name without touching its pins, so the pins stand for
  // the name. A net without pins would give an empty text and falls back to its name.
  const pins = new Map(brd.nets!.map(net => [net.name, String(net.pins.map(pin => pin.join('.')).sort())]));
  return [...brd.traces, ...brd.vias, ...brd.zones].map(({ id, net, home }) => [
    id,
    pins.get(net!) || net,
    home,
  ]);
};

/** What the files join or leave apart against the nets. */
function wrongly(brd: Board) {
  // Each group holds the pads that the plotted copper connects. A group names each of its nets
  // once, so a net that appears twice in the flat list lies in two separate groups. With the
  // groups GND GND and GND IN, GND is apart and the second group is joined. A pad without a net
  // counts as a net of its own.
  const groups = joinedPads(brd);
  const nets = groups.flatMap(group => [...new Set(group.map(pad => pad.net))]).filter(net => net !== null);
  return {
    joined: groups
      .filter(group => new Set(group.map(pad => pad.net ?? `${pad.ref}.${pad.n}`)).size > 1)
      .map(group => group.map(pad => `${pad.ref}.${pad.n}`).join(' ')),
    apart: [...new Set(nets.filter((net, i) => nets.indexOf(net) !== i))],
  };
}

type Step = (ui: ElecUI, tools: Dice) => void;
const anyPart = (ui: ElecUI, { pick }: Dice) => ({
  kind: 'part' as const,
  id: pick(ui.sch.parts).id,
});
const STEP_KINDS: Record<string, Step> = {
  turn: (ui, tools) => rotatePart(ui, anyPart(ui, tools)),
  mirror: (ui, tools) => mirrorPart(ui, anyPart(ui, tools)),
  // Pressing at the origin makes each drag point an offset from where the part stood. The second
  // offset replaces the first instead of adding to it.
  move(ui, tools) {
    pressItem(ui, anyPart(ui, tools), [0, 0]);
    for (const _ of [1, 2]) dragMove(ui, [2.54 * (tools.below(9) - 4), 2.54 * (tools.below(9) - 4)]);
    onUp(ui);
  },
  rename(ui, tools) {
    const part = ui.schematicPart(anyPart(ui, tools))!;
    if (!deviceById(part.dev)!.supply) ui.edit(() => renamePart(ui.doc, part, `X${tools.below(1e6)}`));
  },
  // The state between deletion and undo is checked here, the state after the undo by the test
  // itself. As the circuit is then the old one, the copper must be back on its old nets too.
  deleteAndUndo(ui, tools) {
    const kind = tools.pick(['part', 'wire', 'label'] as const);
    const list: { id: string }[] = { part: ui.sch.parts, wire: ui.sch.wires, label: ui.sch.labels }[kind];
    if (!list.length) return;
    deleteItem(ui, { kind, id: tools.pick(list).id });
    check(ui);
    ui.undo();
  },
  relabel(ui, tools) {
    if (!ui.sch.labels.length) return;
    const { net } = tools.pick(ui.sch.labels);
    ui.edit(() => renameNet(ui.doc, net, tools.pick(['IN', 'OUT', 'GND', 'gnd', `L${tools.below(99)}`])));
  },
  wire(ui, tools) {
    const pins = ui.sch.parts.flatMap(partPins);
    const [a, b] = [tools.pick(pins).p, tools.pick(pins).p];
    ui.edit(() => addWire(ui.sch, [a, ...lPath(ui.sch, a, b, tools.below(2))]));
  },
  // At least five wires remain, however often this step is drawn.
  remove(ui, tools) {
    if (ui.sch.wires.length > 5) deleteItem(ui, { kind: 'wire', id: tools.pick(ui.sch.wires).id });
  },
  // A straight wire between two pins may join two nets. The fixed id lets the step find the wire
  // again, and once the circuit reads as before, the copper has to as well.
  shortAndCut(ui, tools) {
    const pins = ui.sch.parts.flatMap(partPins);
    const [a, b] = [tools.pick(pins).p, tools.pick(pins).p];
    ui.edit(() => ui.sch.wires.push({ id: 'short', a, b, net: null }));
    check(ui);
    deleteItem(ui, { kind: 'wire', id: 'short' });
  },
};

/**
 * Copper that joins nets must raise at least one error. Nets in separate pieces must show up among
 * the airwires, but this is asked only of a board without errors. There may be more airwires than
 * separate nets.
 */
function check({ sch, brd }: ElecUI): void {
  expect(boardNets(brd)).toEqual(drawnNets(sch));
  const found = drc(brd).filter(issue => issue.kind === 'error');
  const open = ratsnest(brd).airwires.map(airwire => airwire.net);
  const { joined, apart } = wrongly(brd);
  if (joined.length) expect(found, `joined: ${joined}`).not.toEqual([]);
  if (!found.length) expect(open).toEqual(expect.arrayContaining(apart));
}

test.each(Array.from({ length: BOARDS }, (_, k) => FIRST + k))('board %d follows its schematic', seed => {
  const ui = editorOf(routedBoard(seed));
  const tools = dice(seed + 9000);
  check(ui);
  for (let step = 0; step < STEPS; step++) {
    const kind = tools.pick(Object.keys(STEP_KINDS));
    // Both are read before the step because the editor changes the document in place.
    const [circuit, copper] = [circuitOf(ui.sch), copperOf(ui.brd)];
    STEP_KINDS[kind](ui, tools);
    const where = `board ${seed}, step ${step}, ${kind}`;
    check(ui);
    if (circuitOf(ui.sch) === circuit) expect(copperOf(ui.brd), where).toEqual(copper);
  }
});
