/*
 * Builds small schematics in memory and compares the nets and the rule check's messages with exact
 * lists. Parts are placed first, then wires, labels or changed values are added to the same
 * schematic, and extraction runs on the result. A net is written as its name followed by its pins,
 * so the expectations fix the naming and the order of pins as well as what is joined. The later
 * tables run one part through the rule check for each row.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../base/vec';
import { join, label, netsOf, pinAt, withParts } from './circuits.test-kit';
import { addPart, addWire } from './document';
import { erc } from './erc';
import { extractNets } from './nets';
import type { Schematic } from './types';

test('groups labelled X, Y and both are one net', () => {
  const { sch } = withParts('R', 'R', 'R', 'R', 'R', 'R');
  // Three separate islands: R1 with R2, R3 with R4, R5 with R6.
  for (const i of [1, 3, 5]) join(sch, `R${i}.1`, `R${i + 1}.1`);
  // The third island gets X at R5.1 and Y at R6.1. It alone links the other two, which share no
  // name with each other.
  for (const [net, pin] of ['X R1.1', 'Y R3.1', 'X R5.1', 'Y R6.1'].map(text => text.split(' ')))
    label(sch, net, pin);
  // The merged net takes the name of its first group, and that is X.
  expect(netsOf(sch)).toEqual(['X R1.1 R2.1 R3.1 R4.1 R5.1 R6.1']);
});

// Both wires start at the same pin and run along y = -12.7. The first stops on the body of the
// wire between R1 and R2, the second goes on past it, so that no end lies on that wire.
test.each<[string, Vec2, string[]]>([
  ['ends on another joins it', [-7.62, -12.7], ['N$1 R1.1 R2.1 R3.1']],
  ['crosses another does not', [-2.54, -12.7], ['N$1 R1.1 R2.1', 'N$2 R3.1']],
])('a wire that %s', (_, end, nets) => {
  const { sch } = withParts('R', 'R');
  // The half turn puts pin 1 on the right, facing the wire that it is to reach.
  addPart(sch, 'R', -25.4, -12.7, { rot: 180 });
  join(sch, 'R1.1', 'R2.1');
  addWire(sch, [pinAt(sch, 'R3.1'), end]);
  expect(netsOf(sch)).toEqual(nets);
});

test('pins connect by touching a pin, a supply or the body of a wire', () => {
  const { sch } = withParts('R', 'R', 'R');
  // This wire runs over R2.1 without ending there, which joins the pin by the wire's body. R2.1
  // comes last in the net because the places of wire ends are collected before those of pins.
  join(sch, 'R1.1', 'R3.1');
  // Pin 1 of the capacitor lies 5.08 left of its middle, at x = 7.62, right on R1.2.
  addPart(sch, 'C', 12.7, 0);
  // The net is called AGND after the value of the symbol, not after its device GND.
  addPart(sch, 'GND', ...pinAt(sch, 'R2.2'), { value: 'AGND' });
  // A supply that touches nothing is no net, so VCC is missing from the expected list.
  addPart(sch, 'VCC', 100, 100);
  expect(netsOf(sch)).toEqual(['N$1 R1.1 R3.1 R2.1', 'N$2 R1.2 C1.1', 'AGND R2.2']);
  // A dot needs three things at one place. R2.1 has two so far, the pin and the passing wire.
  expect(extractNets(sch).junctions).toEqual([]);
  // The end of a second wire at R2.1 is the third.
  addWire(sch, [pinAt(sch, 'R2.1'), [-20, -25.4]]);
  expect(extractNets(sch).junctions).toEqual([pinAt(sch, 'R2.1')]);
});

test('an automatic name is never one that a label has', () => {
  const { sch } = withParts('R', 'R');
  join(sch, 'R1.1', 'R2.1');
  // The label takes N$1 on another net, so the counter moves on to N$2 for the unnamed one.
  label(sch, 'N$1', 'R1.2');
  expect(netsOf(sch)).toEqual(['N$2 R1.1 R2.1', 'N$1 R1.2']);
});

test('the rule check reports in the order of its checks', () => {
  const { sch } = withParts('POT', 'GND', '+5V');
  // The hole repeats the reference R1 but has no pins, so it adds no message about open pins.
  addPart(sch, 'HOLE', 50, 50, { ref: 'R1' });
  // The far end meets nothing, which leaves a net with R1.1 as its one pin.
  addWire(sch, [pinAt(sch, 'R1.1'), [-20, 0]]);
  // The pins of supply symbols do not count as pins of a net. This one wire therefore gives two
  // messages: a net without pins, and a short.
  join(sch, 'GND.GND', '+5V.+5V');
  // The list is compared in order.
  expect(erc(sch).map(({ kind, text }) => `${kind}: ${text}`)).toEqual([
    'warning: R1 pin 3 is not connected',
    'warning: R1 pin W is not connected',
    'warning: Net N$1 has only one pin (R1.1)',
    'warning: Net GND has wires but no pins',
    'error: Duplicate reference R1',
    'error: Supplies GND and +5V are shorted together',
  ]);
});

/** What the check says beyond open pins and lone nets. */
const named = (sch: Schematic) =>
  erc(sch)
    .map(({ kind, text }) => `${kind}: ${text}`)
    .filter(text => !/not connected|only one pin/.test(text));

// biome-ignore format: a table
test.each<[string, string, (sch: Schematic) => unknown, string[]]>([
  ['names alike', 'R', sch => [label(sch, 'GND', 'R1.1'), label(sch, 'gnd', 'R1.2')],
    ['error: Nets GND and gnd differ only in capitals or blanks: nothing joins them on the board']],
  ['a bridged part', 'R', sch => [label(sch, 'A', 'R1.1'), label(sch, 'A', 'R1.2')], ['warning: R1 is bridged: all its pins are on A']],
  ['a bridged header', 'HDR2', sch => join(sch, 'J1.1', 'J1.2'), []],
  ['a label beside its wire', 'R', sch => label(sch, 'A', [50, 50]), ['warning: Label A is on no wire']],
  ['a BC type on E-B-C pads', 'NPN', sch => (sch.parts[0].value = 'BC547'),
    ['error: Q1 (BC547) has its legs in the order C-B-E, its pads are E-B-C. Choose the package TO-92 (C-B-E inline)']],
  ['a BC type on its own pads', 'NPN', sch => Object.assign(sch.parts[0], { value: 'BC547', fp: 'TO-92-CBE' }), []],
  ['a BC type in a surface package', 'NPN', sch => Object.assign(sch.parts[0], { value: 'BC847', fp: 'SOT-23' }), []],
  ['an adjustable regulator on the pads of a 7805', 'VREG', sch => (sch.parts[0].value = 'LM317T'),
    ['error: U1 (LM317T) has its legs in the order ADJ-OUT-IN, its pads are IN-GND-OUT. Choose the package TO-220 (ADJ-OUT-IN)']],
  ['an adjustable regulator on its own pads', 'VREG', sch => Object.assign(sch.parts[0], { value: 'LM317', fp: 'TO-220-ADJ' }), []],
  ['a 7812 on the pads of an LM317', 'VREG', sch => Object.assign(sch.parts[0], { value: 'L7812CV', fp: 'TO-220-ADJ' }),
    ['error: U1 (L7812CV) has its legs in the order IN-GND-OUT, its pads are GND-OUT-IN. Choose the package TO-220 (IN-GND-OUT)']],
  ['a power transistor on the pads of a small one', 'NPN', sch => (sch.parts[0].value = 'TIP120'),
    ['error: Q1 (TIP120) has its legs in the order B-C-E, its pads are E-B-C. None of its packages has that order, so import the part']],
  ['a BD type on the pads of a small one', 'NPN', sch => (sch.parts[0].value = 'BD139'),
    ['error: Q1 (BD139) has its legs in the order E-C-B, its pads are E-B-C. None of its packages has that order, so import the part']],
  ['a surface type on the pads of a TO-92', 'PNP', sch => (sch.parts[0].value = 'BC857'),
    ['error: Q1 (BC857) has its legs in the order B-E-C, its pads are E-B-C. None of its packages has that order, so import the part']],
  ['a surface type on the pads of a power transistor', 'NMOS', sch => (sch.parts[0].value = 'AO3400'),
    ['error: Q1 (AO3400) has its legs in the order G-S-D, its pads are G-D-S. Choose the package SOT-23']],
  ['a small regulator, which has its legs the other way round', 'VREG', sch => (sch.parts[0].value = '78L05'),
    ['error: U1 (78L05) has its legs in the order OUT-GND-IN, its pads are IN-GND-OUT. None of its packages has that order, so import the part']],
  ['a small transistor on the pads of a power transistor', 'NMOS', sch => (sch.parts[0].value = '2N7000'),
    ['error: Q1 (2N7000) has its legs in the order S-G-D, its pads are G-D-S. None of its packages has that order, so import the part']],
  ['a negative regulator', 'VREG', sch => (sch.parts[0].value = '7905'),
    ['error: U1 (7905) has its legs in the order GND-IN-OUT, its pads are IN-GND-OUT. None of its packages has that order, so import the part']],
])('the rule check of %s', (_, device, change, expected) => {
  const { sch } = withParts(device);
  // The change works on the schematic in place; what it returns is ignored, so a row can be a bare
  // assignment.
  change(sch);
  // An empty list means nothing beyond open pins and lone nets, which a single part nearly always
  // brings and `named` filters out.
  expect(named(sch)).toEqual(expected);
});
