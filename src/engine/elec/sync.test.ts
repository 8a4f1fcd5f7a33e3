import { expect, test } from 'vitest';
import { join, label, pinAt, trace, withParts } from './circuits.test-kit';
import { addPart } from './document';
import { addVia, setOutline } from './edit/board';
import { renameNet, renamePart } from './edit/names';
import { placeOf, roundPoint } from './geometry';
import { roundedRect } from './placement';
import { syncBoard } from './sync';
import type { ElectronicsDocument } from './types';

test('new parts are parked in free slots; supplies and sources stay off the board', () => {
  const { sch, brd } = withParts('R', 'GND', 'VSRC', 'C', 'C', 'C', 'C');
  expect(syncBoard(sch, brd)).toEqual({ added: ['R1', 'C1', 'C2', 'C3', 'C4'], nets: 0 });
  sch.parts = sch.parts.filter(part => part.ref !== 'C1');
  addPart(sch, 'L', 50, 0);
  syncBoard(sch, brd);
  const at = Object.fromEntries(brd.parts.map(part => [part.ref, roundPoint(placeOf(part))]));
  expect(at).toMatchObject({ R1: [69.85, 34.29], L1: [83.82, 34.29], C4: [69.85, 19.685] });
  expect(at.C1).toBeUndefined();
  // The same beside a board that was drawn elsewhere.
  setOutline(brd, [[100, -50], [160, -50], [160, -10], [100, -10]]); // biome-ignore format: a rectangle
  addPart(sch, 'R', 50, 20);
  syncBoard(sch, brd);
  expect(roundPoint(placeOf(brd.parts.at(-1)!))).toEqual([170.18, -15.875]);
});

/** Three nets of two pins, each with a trace at x = 1, 2 or 3, a via and a pour. */
function routed(): ElectronicsDocument {
  const doc = withParts('R', 'R', 'R', 'R');
  const { sch, brd } = doc;
  join(sch, 'R1.1', 'R2.1');
  join(sch, 'R1.2', 'R2.2');
  join(sch, 'R3.1', 'R4.1');
  syncBoard(sch, brd);
  for (const x of [1, 2, 3]) {
    const net = `N$${x}`;
    trace(brd, net, [x, 0], [x, 5]);
    brd.vias.push({ id: `v${x}`, net, x, y: 5, d: 0.8, drill: 0.4 });
    brd.zones.push({ id: `z${x}`, net, layer: 'top', pts: [] });
  }
  return doc;
}

// biome-ignore format: a table
test.each<[string, (doc: ElectronicsDocument) => unknown, (string | null)[]]>([
  ['the first wire is deleted', ({ sch }) => sch.wires.shift(), [null, 'N$1', 'N$2']],
  ['a net gets a label', ({ sch }) => label(sch, 'IN', 'R1.1'), ['IN', 'N$1', 'N$2']],
  ['names change places', ({ sch }) => sch.wires.reverse(), ['N$3', 'N$2', 'N$1']],
  ['two nets are joined', ({ sch }) => join(sch, 'R2.1', 'R3.1'), ['N$1', 'N$2', 'N$1']],
  ['all parts of a net are renamed', doc => doc.sch.parts.map(part => renamePart(doc, part, `X${part.ref}`)), ['N$1', 'N$2', 'N$3']],
  ['a label is renamed beside a supply', doc => {
    addPart(doc.sch, 'GND', ...pinAt(doc.sch, 'R1.1'));
    label(doc.sch, 'GND', 'R2.1');
    syncBoard(doc.sch, doc.brd);
    renameNet(doc, 'GND', 'EARTH');
  }, ['GND', 'N$1', 'N$2']],
])('copper stays with its pins when %s', (_, edit, nets) => {
  const doc = routed();
  edit(doc);
  syncBoard(doc.sch, doc.brd);
  const { traces, vias, zones } = doc.brd;
  const left = nets.flatMap((net, i) => (net ? [[i + 1, net]] : []));
  expect(traces.map(({ a, net }) => [a[0], net])).toEqual(left);
  expect(vias.map(({ x, net }) => [x, net])).toEqual(left);
  expect(zones.map(zone => zone.net)).toEqual(nets);
});

test('a short that is taken out again leaves the copper with its own nets', () => {
  const { sch, brd } = withParts('R', 'R');
  join(sch, 'R1.1', 'R2.1');
  join(sch, 'R1.2', 'R2.2');
  syncBoard(sch, brd);
  for (const [i, part] of brd.parts.entries()) Object.assign(part, { x: 10, y: 10 * i });
  trace(brd, 'N$1', [9, 0], [9, 10]);
  trace(brd, 'N$2', [11, 0], [11, 5]);
  trace(brd, 'N$2', [11, 5], [15, 5]);
  addVia(brd, [15, 5], 'N$2');
  // Nothing but the past tells which net these belong to.
  for (const [i, net] of ['N$2', 'N$1'].entries()) {
    addVia(brd, [20 + i, 5], net);
    brd.zones.push({ id: `z${i}`, net, layer: 'top', pts: roundedRect(60, 40, 1) });
  }
  const before = structuredClone(brd);
  const netsAfterSync = () =>
    syncBoard(sch, brd) && [...brd.traces, ...brd.vias, ...brd.zones].map(({ net }) => net);
  join(sch, 'R1.1', 'R1.2');
  expect(new Set(netsAfterSync())).toEqual(new Set(['N$1']));
  syncBoard(sch, brd);
  sch.wires.pop();
  syncBoard(sch, brd);
  expect(brd).toEqual(before);
});

test('islands of a net that falls apart go to the net of most of their pads, not to the largest one', () => {
  const { sch, brd } = withParts('R', 'R', 'R', 'R', 'R');
  for (const i of [2, 3, 4, 5]) join(sch, `R${i - 1}.1`, `R${i}.1`);
  syncBoard(sch, brd);
  for (const [i, part] of brd.parts.entries()) Object.assign(part, { x: 10, y: 5 * i });
  trace(brd, 'N$1', [9, 0], [9, 5]);
  trace(brd, 'N$1', [9, 10], [9, 20]);
  // A board from before a pour had notes: it joins most pieces of the first net.
  brd.zones.push({ id: 'z', net: 'N$1', layer: 'top', pts: roundedRect(20, 7, 1) });
  sch.wires.splice(1, 1);
  syncBoard(sch, brd);
  expect([...brd.traces, ...brd.zones].map(({ net }) => net)).toEqual(['N$1', 'N$2', 'N$1']);
});
