import { expect, test } from 'vitest';
import { dist } from '../../base/vec2';
import { boardWith, trace } from './circuits.test-kit';
import { drc } from './drc';
import { addVia } from './edit/board';
import { ratsnest } from './ratsnest';
import type { Board, Side } from './types';

const text = (brd: Board, words: string, layer: Side, x: number) =>
  brd.texts.push({ id: 'x', text: words, x, y: 30, size: 1.5, layer, rot: 0 });

// biome-ignore format: a table
test.each<[string, (brd: Board) => unknown, string[]]>([
  ['a trace across the corner of a square pad', brd => trace(brd, 'X', [28.77, 23], [33.77, 18]), ['Trace X too close to J1 pad 1 (0.00 mm)']],
  ['the same beside the round pad', brd => trace(brd, 'X', [28.77, 14.46], [33.77, 19.46]), []],
  ['a trace at just the clearance', brd => trace(brd, 'X', [31.25, 15], [31.25, 25]), []],
  ['a trace below surface pads', brd => trace(brd, 'X', [5, 10], [15, 10], 'bottom'), []],
  ['traces side by side', brd => [trace(brd, 'X', [5, 30], [9, 30]), trace(brd, null, [5, 30.5], [9, 30.5])], ['Clearance 0.20 mm between X and ? (top)']],
  ['a thin trace off the board', brd => trace(brd, null, [5, 30], [-1, 30], 'top', 0.1), ['Trace on no net is 0.1 mm wide (min 0.15)', 'Trace on no net leaves the board']],
  ['a trace across a notch', brd => {
    brd.outline = [[0, 0], [60, 0], [60, 40], [50, 40], [45, 30], [40, 40], [0, 40]];
    trace(brd, 'X', [35, 38], [55, 38]);
  }, ['Trace on X leaves the board']],
  ['a via on a foreign pad', brd => addVia(brd, [30, 20], 'X'), ['Via X too close to J1 pad 1 (0.00 mm)']],
  ['a via on its own pad', brd => addVia(brd, [30, 20], 'A'), []],
  ['vias and a trace', brd => [addVia(brd, [5, 30], 'X'), addVia(brd, [6, 30], null), trace(brd, 'Y', [4.3, 28], [4.3, 32])], ['Trace Y too close to a X via', 'Vias of different nets too close']],
  ['a hole at a pad', brd => brd.holes.push({ id: 'h', x: 32.6, y: 20, d: 3.2 }), ['J1 pad 1 too close to a hole (0.15 mm)']],
  ['a part on another', brd => Object.assign(brd.parts[1], { x: 32.2, y: 20 }), ['J1 pad 1 and R1 pad 1 overlap or are too close']],
  ['a part over the edge', brd => Object.assign(brd.parts[1], { x: 0.5 }), ['R1 is outside the board outline']],
  ['names alike', brd => trace(brd, 'a', [5, 30], [9, 30]), ['Nets A and a differ only in capitals or blanks: nothing joins them on the board']],
  ['a pin without a pad', brd => (brd.nets = [{ name: 'A', pins: [['J1', '1'], ['J1', '9']] }]), ['J1 pin 9 is on A, but its package has no such pad']],
  ['copper that touches with a clearance of 0', brd => {
    brd.rules.clearance = 0;
    for (const [net, y] of [['X', 30], ['Y', 30.3]] as const) trace(brd, net, [5, y], [9, y]);
  }, ['Clearance 0.00 mm between X and Y (top)']],
  ['a via that is all hole', brd => addVia(brd, [5, 30], 'X', 0.8, 0.8), ['Via X has no copper left around its hole']],
  ['a text on the bottom that runs to the left', brd => text(brd, 'µ, Ä', 'bottom', 3), ['Text "µ, Ä" runs off the bottom of the board']],
  ['a text that the font lacks', brd => text(brd, 'A☃', 'top', 3), ['Text "A☃" is printed with dashes for ☃']],
  ['an open net', brd => Object.assign(brd.netOf!, { 'R1.1': 'A' }), ['1 airwire still unrouted']],
  ['an open net with a pour beyond the edge, and a hole across it', brd => {
    Object.assign(brd.netOf!, { 'R1.1': 'A' });
    brd.zones.push({ id: 'z', net: 'A', layer: 'bottom', pts: [[50, 30], [61, 30], [50, 39]], clearance: 0.25 });
    brd.holes.push({ id: 'h', x: 1, y: 30, d: 3.2 });
  }, [
    'The pour of A reaches beyond the edge of the board',
    'A hole reaches beyond the edge of the board',
    '1 airwire still unrouted',
  ]],
])('the rule check of %s', (_, change, texts) => {
  const brd = boardWith([['J1', 'HDR2', 30, 18.73], ['R1', 'R', 10, 10]], { 'J1.1': 'A' });
  change(brd);
  expect(drc(brd).map(issue => issue.text)).toEqual(texts);
});

// Pad 1 of the SOIC spans x 7.795 to 8.395 at y 7.3; the test points lie at (8.095, 1) and (15, 3).
// biome-ignore format: a table
test.each<[string, (brd: Board) => unknown, number]>([
  ['nothing', () => 0, 2],
  ['a trace between two', brd => trace(brd, 'A', [8.095, 1], [8.095, 7.3]), 1],
  ['a trace that passes 0.45 mm beside the pad', brd => trace(brd, 'A', [7.195, 1], [7.195, 7.3]), 2],
  ['a trace on the other side', brd => trace(brd, 'A', [8.095, 1], [8.095, 7.3], 'bottom'), 2],
  ['a trace of another net', brd => trace(brd, 'B', [8.095, 1], [8.095, 7.3]), 2],
  ['a branch from the middle of a trace', brd => [trace(brd, 'A', [8.095, 1], [8.095, 7.3]), trace(brd, 'A', [8.095, 3], [15, 3])], 0],
])('airwires that are left after %s', (_, change, left) => {
  const brd = boardWith(
    [['U1', 'IC8', 10, 10, { fp: 'SOIC-8' }], ['TP1', 'TP', 8.095, 1], ['TP2', 'TP', 15, 3]],
    { 'U1.1': 'A', 'TP1.1': 'A', 'TP2.1': 'A' },
  );
  change(brd);
  expect(ratsnest(brd).unrouted).toBe(left);
});

test('airwires are the shortest tree, the shortest first', () => {
  const xs = [0, 30, 4, 21, 11];
  const brd = boardWith(
    xs.map((x, i) => [`TP${i}`, 'TP', x, 0]),
    Object.fromEntries(xs.map((_, i) => [`TP${i}.1`, 'A'])),
  );
  expect(ratsnest(brd).airwires.map(({ a, b }) => [a[0], dist(a, b)])).toEqual([
    [0, 4],
    [4, 7],
    [30, 9],
    [21, 10],
  ]);
});
