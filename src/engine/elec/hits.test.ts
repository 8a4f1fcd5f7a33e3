/*
 * Pins down which object wins when several lie under one point, on the sheet and on the board. The
 * tests lay overlapping items in a small document. The hit functions are then asked at chosen
 * points, so a changed search order or tolerance shows here.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../base/vec';
import { boardWith, label, trace, withParts } from './circuits.test-kit';
import { addWire } from './document';
import { addVia } from './edit/board';
import { brdConnAt, brdHit, schHit } from './hits';
import { boardOutline } from './placement';

// biome-ignore format: a table
test.each<[Vec2, number, string | undefined]>([
  [[20, 0.99], 6, 'wire'], [[20, 1.01], 6, undefined], [[20, 0.11], 60, undefined],
  [[-5, 0], 6, 'part'], [[3, 1], 6, 'label'], [[-1, 0], 60, 'part'],
])('on the sheet, %j at %d pixels a millimetre hits %s', (p, k, kind) => {
  // A wire is caught within 6 / k millimetres: at k = 6 that is 1, so 0.99 hits and 1.01 misses,
  // and at k = 60 it is 0.1, so 0.11 misses.
  const { sch } = withParts('R');
  addWire(sch, [[-25.4, 0], [25.4, 0]]);
  label(sch, 'OUT', [0, 0]);
  expect(schHit(sch, p, k)?.kind).toBe(kind);
});

// With the bottom layer hidden, brdHit passes over the trace and finds the body beneath, but
// brdConnAt takes no notice of hidden layers and still answers with the trace's end or middle.
test('on the board a pad goes before a via, a via before a trace, a trace before a body', () => {
  const brd = boardWith([['U1', 'IC8', 0, 0]], { 'U1.1': 'A' });
  trace(brd, 'A', [-3.81, 3.81], [1, 3.81], 'bottom');
  for (const x of [-3.81, -2]) addVia(brd, [x, 3.81], 'A');
  const along = [-3.81, -2, 0, 1.1, 2].map((x): Vec2 => [x, 3.81]);
  const hits = () => along.map(p => brdHit(brd, p, 20, 'top')).map(hit => (hit?.pad ? 'pad' : hit?.kind));
  expect(hits()).toEqual(['pad', 'via', 'trace', 'trace', 'part']);
  brd.layers.bottom = false;
  expect(hits()).toEqual(['pad', 'via', 'part', 'part', 'part']);
  expect(along.map(p => brdConnAt(brd, p, 20)?.kind)).toEqual(['pad', 'via', 'tbody', 'tend', undefined]);
});

test('a hole and a text can be reached through a pour', () => {
  const brd = boardWith([], {});
  brd.zones.push({ id: 'z', net: 'GND', layer: 'bottom', pts: boardOutline(brd) });
  brd.holes.push({ id: 'h', x: 5, y: 5, d: 3.2 });
  brd.texts.push({ id: 'x', text: 'V1', x: 15, y: 5, size: 1.5, layer: 'top', rot: 0 });
  expect([5, 16, 30].map(x => brdHit(brd, [x, 5], 20, 'top')?.kind)).toEqual(['hole', 'text', 'zone']);
});
