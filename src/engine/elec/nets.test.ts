import { expect, test } from 'vitest';
import type { Vec2 } from '../../base/vec';
import { join, label, netsOf, pinAt, withParts } from './circuits.test-kit';
import { addPart, addWire } from './document';
import { erc } from './erc';
import { extractNets } from './nets';

test('groups labelled X, Y and both are one net', () => {
  const { sch } = withParts('R', 'R', 'R', 'R', 'R', 'R');
  for (const i of [1, 3, 5]) join(sch, `R${i}.1`, `R${i + 1}.1`);
  for (const [net, pin] of ['X R1.1', 'Y R3.1', 'X R5.1', 'Y R6.1'].map(text => text.split(' ')))
    label(sch, net, pin);
  expect(netsOf(sch)).toEqual(['X R1.1 R2.1 R3.1 R4.1 R5.1 R6.1']);
});

test.each<[string, Vec2, string[]]>([
  ['ends on another joins it', [-7.62, -12.7], ['N$1 R1.1 R2.1 R3.1']],
  ['crosses another does not', [-2.54, -12.7], ['N$1 R1.1 R2.1', 'N$2 R3.1']],
])('a wire that %s', (_, end, nets) => {
  const { sch } = withParts('R', 'R');
  addPart(sch, 'R', -25.4, -12.7, { rot: 180 });
  join(sch, 'R1.1', 'R2.1');
  addWire(sch, [pinAt(sch, 'R3.1'), end]);
  expect(netsOf(sch)).toEqual(nets);
});

test('pins connect by touching a pin, a supply or the body of a wire', () => {
  const { sch } = withParts('R', 'R', 'R');
  join(sch, 'R1.1', 'R3.1');
  addPart(sch, 'C', 12.7, 0);
  addPart(sch, 'GND', ...pinAt(sch, 'R2.2'), { value: 'AGND' });
  addPart(sch, 'VCC', 100, 100);
  expect(netsOf(sch)).toEqual(['N$1 R1.1 R3.1 R2.1', 'N$2 R1.2 C1.1', 'AGND R2.2']);
  expect(extractNets(sch).junctions).toEqual([]);
  addWire(sch, [pinAt(sch, 'R2.1'), [-20, -25.4]]);
  expect(extractNets(sch).junctions).toEqual([pinAt(sch, 'R2.1')]);
});

test('an automatic name is never one that a label has', () => {
  const { sch } = withParts('R', 'R');
  join(sch, 'R1.1', 'R2.1');
  label(sch, 'N$1', 'R1.2');
  expect(netsOf(sch)).toEqual(['N$2 R1.1 R2.1', 'N$1 R1.2']);
});

test('the rule check reports in the order of its checks', () => {
  const { sch } = withParts('POT', 'GND', '+5V');
  addPart(sch, 'HOLE', 50, 50, { ref: 'R1' });
  addWire(sch, [pinAt(sch, 'R1.1'), [-20, 0]]);
  join(sch, 'GND.GND', '+5V.+5V');
  expect(erc(sch).map(({ kind, text }) => `${kind}: ${text}`)).toEqual([
    'warning: R1 pin 3 is not connected',
    'warning: R1 pin W is not connected',
    'warning: Net N$1 has only one pin (R1.1)',
    'warning: Net GND has wires but no pins',
    'error: Duplicate reference R1',
    'error: Supplies GND and +5V are shorted together',
  ]);
});
