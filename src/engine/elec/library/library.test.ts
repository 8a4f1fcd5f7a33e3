import { expect, test } from 'vitest';
import { boardWith } from '../circuits.test-kit';
import { addPart, newSchematic } from '../document';
import { drc } from '../drc';
import { snap } from '../geometry';
import { partPads, partPins } from '../placement';
import { bomCSV, pnpCSV } from '../fab/lists';
import { silkLines } from '../fab/silk';
import type { Device, Footprint } from '../types';
import { dipFootprint, soicFootprint } from './footprints';
import { DEVICES, deviceById, footprintOf, registerDevice, removeDevice } from './registry';
import { besideOthers, keepWhatFits } from './shelf';
import { hdrSym, icSym } from './symbols';

/**
 * Built once on loading, so devices that a later test registers are not in it. Devices without a
 * package, such as the supplies and the simulation sources, do not appear.
 */
const PACKAGES = DEVICES.flatMap(device => device.footprints.map(footprint => ({ device, footprint })));
const places = (items: { x: number; y: number }[]) =>
  items.map(({ x, y }) => `${+x.toFixed(3)},${+y.toFixed(3)}`).join(' ');

test('every package has a pad for each pin and no other, and passes the rule check by itself', () => {
  expect([DEVICES.length, PACKAGES.length]).toEqual([31, 51]);
  for (const { device, footprint } of PACKAGES) {
    const name = `${device.id} ${footprint.id}`;
    // The pad of the mounting hole has an empty number and is filtered out, as it belongs to no
    // pin. The sets also merge the two pads that each contact of the pushbutton has.
    expect(new Set(footprint.pads.map(pad => pad.n).filter(Boolean)), name).toEqual(
      new Set(device.symbol.pins.map(pin => pin.n)),
    );
    expect(drc(boardWith([['X1', device.id, 30, 20, { fp: footprint.id }]])), name).toEqual([]);
  }
  // Goes over all devices, including those without a package: a pin off the 2.54 grid could not be
  // met by a wire that is on it.
  for (const { x, y } of DEVICES.flatMap(device => device.symbol.pins))
    expect(Math.hypot(x - snap(x, 2.54), y - snap(y, 2.54))).toBeLessThan(1e-9);
});

test('the makers number counter-clockwise', () => {
  expect(places(icSym(8).pins)).toBe(
    '-10.16,5.08 -10.16,2.54 -10.16,0 -10.16,-2.54 10.16,-2.54 10.16,0 10.16,2.54 10.16,5.08',
  );
  expect([14, 16].map(n => places([icSym(n).pins[0], icSym(n).pins[n / 2]]))).toEqual([
    '-10.16,7.62 10.16,-7.62',
    '-10.16,10.16 10.16,-7.62',
  ]);
  expect(icSym(8).rects![0].map(n => +n.toFixed(3))).toEqual([-7.62, -5.08, 15.24, 12.7]);
  expect(places(hdrSym(2).pins)).toBe('-5.08,0 -5.08,-2.54');
  // With 8 pins these are pins 1, 4, 5 and 8, the ends of both rows, so their order shows the
  // direction of counting.
  const corners = ({ pads }: Footprint) => places([pads[0], pads[3], pads[4], pads[7]]);
  expect(corners(dipFootprint(8))).toBe('-3.81,3.81 -3.81,-3.81 3.81,-3.81 3.81,3.81');
  expect(corners(soicFootprint(8))).toBe('-1.905,-2.7 1.905,-2.7 1.905,2.7 -1.905,2.7');
});

test('the legs of the pushbutton that lie 6.5 mm apart are one contact', () => {
  expect(places(deviceById('SW')!.footprints[0].pads.filter(pad => pad.n === '1'))).toBe(
    '-3.25,2.25 3.25,2.25',
  );
});

// Millimetres, from data sheets; of flat legs the diagonal.
test.each([
  ['D', 'DO-41', 0.86],
  ['D', 'DO-35', 0.56],
  ['R', 'AXIAL-0.4', 0.65],
  ['CPOL', 'RADIAL-5.0', 0.65],
  ['HDR2', '1X2', 0.91],
])('the legs of %s %s go through their holes', (dev, fp, leg) => {
  // `footprintOf` falls back to the first package when the id is not offered, so a misspelt id in
  // the table would measure another package without failing here.
  const drills = footprintOf({ dev, fp })!.pads.map(pad => pad.drill!);
  expect(Math.min(...drills)).toBeGreaterThan(leg);
});

test('the board tells which way round diodes, LEDs, polarised capacitors and batteries go: by a square pad or the legend', () => {
  const drawn = (dev: string, fp: string, rot: number) => {
    const [part] = boardWith([['X1', dev, 0, 0, { fp, rot }]]).parts;
    const square = partPads(part).filter(({ shape }) => shape === 'rect');
    const marks = [...silkLines(part).lines, ...square.map(({ cx, cy }) => [[cx, cy]])];
    // A mark becomes a string of its sorted ends in hundredths of a millimetre, so neither the
    // direction of a line nor rounding noise counts. A part that looks the same after half a turn
    // gives equal sets.
    return new Set(marks.map(ends => String(ends.map(p => p.map(n => Math.round(100 * n) || 0)).sort())));
  };
  const polar = PACKAGES.filter(({ device }) => ['D', 'LED', 'CPOL', 'BAT'].includes(device.id));
  expect(polar).toHaveLength(10);
  for (const { device, footprint } of polar)
    expect(drawn(device.id, footprint.id, 0), footprint.id).not.toEqual(drawn(device.id, footprint.id, 180));
});

test('a part is mirrored before it is turned', () => {
  const [part] = boardWith([['R1', 'R', 10, 10, { rot: 90, side: 'bottom' }]]).parts;
  const footprint = footprintOf(part)!;
  // Pad 2 lies at x = 1 and is given a turn of its own. Mirroring takes it to -1, and the quarter
  // turn then to (0, -1), hence y = 9; in the other order it would be 11. Its angle becomes 90 -
  // 30 = 60.
  const [pad] = partPads(part, { ...footprint, pads: [{ ...footprint.pads[1], rot: 30 }] });
  expect(pad).toMatchObject({ cx: 10, cy: 9, rot: 60, layer: 'bottom' });
  const npn = addPart(newSchematic(), 'NPN', 0, 0, { rot: 90, mirror: true });
  expect(partPins(npn).find(pin => pin.n === 'C')!.p).toEqual([-5.08, -2.54]);
});

test('parts snap to the grid and take the lowest free reference', () => {
  const sch = newSchematic();
  expect(addPart(sch, 'R', 1.27, -1.27, { ref: 'R2', value: '' })).toMatchObject({
    x: 2.54,
    y: 0,
    value: '',
  });
  // R2 is taken, so the resistor gets R1, and the potentiometer, which shares the prefix R, gets
  // R3. Supplies go by their id, and two may have the same.
  expect(['R', 'POT', '+5V', '+5V'].map(dev => addPart(sch, dev, 0, 0).ref)).toEqual([
    'R1',
    'R3',
    '+5V',
    '+5V',
  ]);
  // The name is chosen because a lookup in a plain object would find the inherited member and not
  // report an unknown device.
  expect(() => addPart(sch, 'constructor', 0, 0)).toThrow('Unknown device constructor');
});

test('imported devices stand before the supplies and never displace a built-in one', () => {
  const imported = (id: string, name = id): Device => ({ ...deviceById('R')!, id, name, imported: true });
  for (const device of [imported('A'), imported('B'), imported('A', 'newer'), imported('R')])
    registerDevice(device);
  // Rows 0 to 25 are the built-in devices before GND. The second A takes the place of the first
  // and not a new row, and the R that was imported is ignored.
  expect(DEVICES.slice(26, 29).map(device => device.name)).toEqual(['newer', 'B', 'GND']);
  expect(['R', 'A', 'A', 'B'].map(removeDevice)).toEqual([false, true, false, true]);
  expect([deviceById('R')!.name, deviceById('A'), registerDevice({ id: 'X' } as Device)]).toEqual([
    'Resistor',
    null,
    null,
  ]);
});

test('a part whose device came again with another package is listed as it is built, and named by the check', () => {
  const device = (id: string): Device => ({
    ...deviceById('R')!,
    id: 'X_R',
    imported: true,
    footprints: [{ ...deviceById('R')!.footprints[0], id }],
    fp: id,
  });
  registerDevice(device('OLD'));
  const sch = newSchematic();
  addPart(sch, 'X_R', 0, 0);
  const brd = boardWith([['R1', 'X_R', 30, 20]]);
  const papers = () => [bomCSV(sch), pnpCSV(brd)].join('');
  expect([papers().match(/OLD/g)?.length, drc(brd)]).toEqual([2, []]);
  // Replaces the device outright, without `withEarlierPackages`, so OLD is no longer offered. The
  // part keeps 'OLD' as its stored choice, while both lists name NEW, the first package on offer.
  registerDevice(device('NEW'));
  expect([papers().match(/OLD/g), papers().match(/NEW/g)?.length, sch.parts[0].fp]).toEqual([null, 2, 'OLD']);
  expect(drc(brd)).toMatchObject([
    { kind: 'warning', text: expect.stringContaining('R1 was given the package OLD') },
  ]);
  removeDevice('X_R');
});

test('a full store keeps what it has and as much more as fits, and the rest is named', () => {
  const devices = [...'ABCDEFGH'].map(id => ({ ...deviceById('R')!, id }));
  const ids = (list: Device[]) => list.map(({ id }) => id).join('');
  for (const room of [2, 3, 7, 8]) {
    let shelf = 'CF';
    // Takes a list whole or leaves the shelf as it was, like a store that refuses a write over its
    // limit. With room for 3, only A joins C and F, and B, D, E, G and H are handed back.
    const store = (list: Device[]) => {
      if (list.length <= room) shelf = ids(list);
      return list.length <= room;
    };
    const left = keepWhatFits(devices, ({ id }) => 'CF'.includes(id), store);
    expect([shelf, ids(left)]).toEqual([
      { 2: 'CF', 3: 'ACF', 7: 'ABCDEFG', 8: 'ABCDEFGH' }[room],
      { 2: 'ABDEGH', 3: 'BDEGH', 7: 'H', 8: '' }[room],
    ]);
  }
});

test('a large library leaves room for settings, and takes none from the parts that are there', () => {
  const size = 1_000_000;
  // Seven such names come to 875,000 characters and would still fit, but eight reach the limit.
  // From an empty store five are kept, which leaves room for other data; when seven are already
  // there, all seven stay.
  const devices = [...'ABCDEFGHIJ'].map(id => ({ ...deviceById('R')!, id, name: id.repeat(size / 8) }));
  for (const there of ['', 'ABCDEFG']) {
    let held = '';
    const write = (text: string) => {
      if (text.length < size) held = text;
      return text.length < size;
    };
    const isKept = ({ id }: Device) => there.includes(id);
    const left = keepWhatFits(devices, isKept, besideOthers(isKept, write));
    expect([there, JSON.parse(held).length, left.length]).toEqual([there, there ? 7 : 5, there ? 3 : 5]);
  }
});
