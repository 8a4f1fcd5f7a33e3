/*
 * Feeds plain values, as parsed from JSON, to the readers of documents and devices and checks what
 * comes out. Sound input must return unchanged, damaged input must lose as little as possible, and
 * the number of losses must be right.
 */
import { expect, test } from 'vitest';
import { join, trace, withParts } from './circuits.test-kit';
import { newBoard } from './document';
import { DEVICES } from './library/registry';
import { soundDevices, soundDocument } from './normalise';
import { syncBoard } from './sync';

test('a sound document and sound devices come through letter for letter', () => {
  const doc = withParts('R', 'NPN');
  join(doc.sch, 'R1.1', 'Q1.B');
  syncBoard(doc.sch, doc.brd);
  trace(doc.brd, 'N$1', [1, 2], [3, 4]);
  // Reading marks each device as imported, so the input has to carry the mark already to come back
  // the same.
  const lib = DEVICES.map(device => ({ ...device, imported: true }));
  const text = JSON.stringify({
    later: 1,
    ...doc,
    sim: { tstop: '5m', vcc: '3.3', probes: null, pot: { R1: 0.3 } },
    lib,
  });
  // Comparing text also covers the order of keys and the unknown field `later`, which is kept.
  expect(JSON.stringify(soundDocument(JSON.parse(text)))).toBe(`{"doc":${text},"dropped":0}`);
});

test('numbers become numbers, gaps get defaults, and malformed records go', () => {
  const evil = '"><image onload="alert(1)';
  const { doc, dropped } = soundDocument({
    sch: {
      parts: [{ dev: 'R', ref: 7, x: '2.54', y: 0, rot: evil }, { dev: 'R', ref: 'R2', x: evil, y: 0 }, null],
      wires: 'no',
    },
    brd: {
      w: 80,
      grid: 0,
      rules: { clearance: 0.2 },
      layers: { top: false },
      outline: [
        [0, 0],
        [1, evil],
      ],
      traces: [{ a: [0, 0], b: [1, 1], w: 1, layer: '__proto__' }],
    },
  });
  // Counted are the bad `rot`, part R2, the null part, `wires`, `grid`, `outline` and the trace's
  // layer. Fields that are simply absent do not count.
  expect(dropped).toBe(7);
  expect(doc.sch).toMatchObject({
    parts: [{ ref: '7', x: 2.54, rot: 0, mirror: false }],
    wires: [],
    texts: [],
  });
  const { rules, layers } = newBoard();
  expect(doc.brd).toMatchObject({
    ...newBoard(),
    w: 80,
    rules: { ...rules, clearance: 0.2 },
    layers: { ...layers, top: false },
    traces: [{ layer: 'top', net: null }],
  });
  const [device, ...others] = soundDevices([
    { id: 'X', symbol: { pins: [], circles: [[0, 0, evil]] } },
    { id: 'Y' },
  ]);
  // A bad circle costs the circle alone; a device without a symbol goes entirely.
  expect([device.symbol.circles, device.footprints, others]).toEqual([[], [], []]);
});

test('a document without its board is a fresh one that keeps its devices, and the loss is counted', () => {
  // The one loss is the schematic that was given; the absent board adds nothing.
  expect(soundDocument({ sch: withParts('R').sch, lib: [{ id: 'X', symbol: { pins: [] } }] })).toMatchObject({
    doc: { sch: { parts: [] }, lib: [{ id: 'X', imported: true }] },
    dropped: 1,
  });
});
