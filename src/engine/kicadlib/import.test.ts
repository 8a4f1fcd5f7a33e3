/*
 * Checks the import of KiCad libraries, from the bracket parser and the arcs up to whole batches
 * of files that become devices. The inputs are small library texts put together by the helpers
 * below, so each expected number can be worked out from the text beside it. Most tests only call a
 * reader and compare its result. Those that register a device change the registry that the
 * importer also consults, so they remove the device at the end; otherwise its packages could turn
 * up in a later import of the same part.
 */
import { expect, test } from 'vitest';
import { newBoard } from '../elec/document';
import { excellon } from '../elec/fab/drill';
import { registerDevice, removeDevice } from '../elec/library/registry';
import { allPads, padCentre } from '../elec/placement';
import { importFiles } from '.';
import { readFootprint } from './footprints';
import { readLegacySymbols } from './legacy';
import { parseSexpr } from './sexpr';
import { arcPts } from './strokes';
import { readSymbols } from './symbols';

/**
 * The point is the outer end of the pin. The angle leads from there to the drawing, 2.54 further
 * on.
 */
const pin = (n: number, x: number, y: number, angle = 0) =>
  `(pin input line (at ${x} ${y} ${angle}) (length 2.54) (name "~") (number "${n}"))`;
const library = (...parts: string[]) => `(kicad_symbol_lib ${parts.join(' ')})`;
/**
 * Tests that care only about pad numbers leave out the rest and get a surface pad on the front
 * copper.
 */
const pad = (n: number | string, rest = 'smd rect (at 0 0) (size 1 1) (layers F.Cu)') =>
  `(pad "${n}" ${rest})`;
/**
 * The pins stand directly in the symbol, without nested units, so they are read as a single unit.
 */
const pinsOf = (part: string) => {
  const [{ symbol, notes }] = readSymbols(library(`(symbol "A" ${part})`));
  return { at: symbol.pins.map(({ x, y }) => [x, y]), notes };
};

test('brackets and quotes inside a text do not count', () => {
  // The reader stops where the first list closes, so the surplus bracket and "rest" are ignored.
  // Within the quotes, the escapes stand for a quote, a backslash and a line break.
  expect(parseSexpr(' (a "b) \\"c\\\\\\n" (1.5))) rest')).toEqual(['a', { quoted: 'b) "c\\\n' }, ['1.5']]);
  expect(() => parseSexpr('(a "b)')).toThrow('a bracket is not closed');
  // The million brackets run into the limit on nesting, which ends the reading early with the same
  // message as a text that does not begin with a bracket.
  for (const text of ['', 'a', '('.repeat(1e6)]) expect(() => parseSexpr(text)).toThrow('not a KiCad file');
});

test.each([1, -1])('an arc keeps to the side of its middle point, y = %d', y => {
  // Half a turn in chords of 22.5° makes 8 chords and so 9 points. The two ends lie on the axis,
  // where rounding may put them slightly on the wrong side, hence the small tolerance below.
  const points = arcPts([1, 0], [0, y], [-1, 0]);
  expect(points).toHaveLength(9);
  for (const p of points) expect([Math.hypot(...p), p[1] * y > -1e-9]).toEqual([expect.closeTo(1, 9), true]);
});

test('units are stacked, each with what is common; a derived part borrows the drawing', () => {
  // Unit 2 comes before unit 1 in the text, to show that units are sorted by number. Pin 9 belongs
  // to a second body style and must vanish, while the rectangle and pin 8 are in unit 0 and so go
  // to both units.
  const [base, derived, orphan] = readSymbols(
    library(
      `(symbol "lib:Dual" (property "Reference" "u?") (property "Value" "Dual") (property "Datasheet" "javascript:1")
        (symbol "Dual_2_1" ${pin(7, 5.08, 0, 180)}) (symbol "Dual_1_1" ${pin(1, 5.08, 0, 180)}) (symbol "Dual_1_2" ${pin(9, 0, 0)})
        (symbol "Dual_0_1" (rectangle (start 2.54 2.54) (end -2.54 -2.54)) ${pin(8, 0, 5.08, -90)}))`,
      '(symbol "Dual fast" (extends "lib:Dual") (property "Footprint" "SO:SOIC-8"))',
      '(symbol "Lost" (extends "Elsewhere"))',
    ),
  );
  expect(base).toMatchObject({ id: 'X_Dual', prefix: 'U', cat: 'Integrated circuit', datasheet: '' });
  // Unit 1 reaches from -2.54 to 5.08. The next unit has the same extent and needs a gap of 5.08,
  // so it moves by -2.54 - 5.08 - 5.08 = -12.7, which is where pin 7 lands. Its copy of pin 8 is
  // the repeated number that gets merged.
  expect(base.symbol.pins.map(({ n, y, by }) => [n, y, by])).toEqual([
    ['1', 0, 0],
    ['8', 5.08, 2.54],
    ['7', -12.7, -12.7],
  ]);
  expect(base.symbol.rects).toEqual([
    [-2.54, -2.54, 5.08, 5.08],
    [-2.54, -15.24, 5.08, 5.08],
  ]);
  expect(base.notes).toEqual([
    'This part has 2 units. Kelderon draws them together as one symbol.',
    '1 repeated pin number merged.',
  ]);
  // The inherited value "Dual" is just the name of the source, so the derived part shows its own
  // name instead.
  expect(derived).toMatchObject({
    id: 'X_Dual_fast',
    value: 'Dual fast',
    footprintHint: 'SOIC-8',
    symbol: base.symbol,
  });
  expect(orphan.notes[0]).toContain('(Elsewhere)');
});

test('pins come onto the grid together, or one by one to a free point', () => {
  // Both pins are off the grid by the same half step, so one shift of 1.27 puts both right and no
  // note is due.
  expect(pinsOf(pin(1, -1.27, 0) + pin(2, 3.81, 0))).toEqual({
    at: [
      [0, 0],
      [5.08, 0],
    ],
    notes: [],
  });
  // No single shift suits both pins. The point nearest to pin 1 is (0, 0), which pin 2 holds, so
  // pin 1 goes one step up.
  expect(pinsOf(pin(1, 0, 0.5) + pin(2, 0, 0))).toEqual({
    at: [
      [0, 2.54],
      [0, 0],
    ],
    notes: ['1 pin did not sit on the 2.54 mm grid and was moved to the nearest grid point.'],
  });
});

test('an old library is in mils, and gives its first unit', () => {
  // The polyline claims a billion points but holds two, and the count must be cut to what is
  // there. The second pin belongs to unit 2 and is left out.
  const [part] = readLegacySymbols(
    [
      'DEF ~Relay K 0 40 Y Y 2 F N',
      'F2 "lib:Can" 0 0',
      'DRAW',
      'P 1000000000 0 1 0 0 0 100 0 N',
      'A 0 0 100 1700 -1700 1 1 0 N',
      'X ~ 1 -200 100 100 R 50 50 1 1 P N',
      'X B 2 0 0 100 R 50 50 2 1 P',
      'ENDDRAW',
      'ENDDEF',
    ].join('\r\n'),
  );
  expect(part).toMatchObject({ name: 'Relay', cat: 'Electromechanical', footprintHint: 'Can' });
  expect(part.symbol.pins).toEqual([
    { n: '1', name: '', x: -5.08, y: 2.54, bx: -2.54, by: 2.54, type: 'passive', hidden: true },
  ]);
  // One line from the polyline and 8 chords from the arc. The arc runs from 170° to -170° the
  // short way, 20° in all, so its fourth chord ends at 180°, which is (-2.54, 0).
  expect(part.symbol.lines).toHaveLength(9);
  expect(part.symbol.lines![4].slice(2)).toEqual([-2.54, 0]);
});

test('a footprint is turned Y up, and says what it lost', () => {
  const { pads, silk, body3d, notes, model } = readFootprint(`(module lib:Jack
    ${pad(1, 'thru_hole circle (at 1 2) (size 1.7 1.7) (layers *.Cu)')}
    ${pad(2, 'thru_hole oval (at 5 0 90) (size 2 3) (drill oval 1 2) (layers *.Cu)')}
    ${pad(3, 'smd rect (at 0 0) (size 1 1) (layers B.Cu)')} ${pad('', 'smd rect (at 0 0) (size 1 1) (layers F.Paste)')}
    ${pad(4, 'np_thru_hole circle (at 9 0) (size 3 3) (drill 3) (layers *.Mask)')}
    (fp_rect (start 0 0) (end 10 4) (layer F.Fab)) (fp_rect (start -9 -9) (end 19 9) (layer F.CrtYd))
    (fp_arc (start 0 0) (end 2 0) (angle 90) (layer F.SilkS)) (fp_line (start 0 0) (end 1 1) (layer B.SilkS))
    (model "a/b/Jack.wrl"))`);
  // Pad 1 has no drill size and gets 0.6 of 1.7. Pad 3 is on the back and the paste opening has no
  // copper, so neither appears; only pad 3 leaves a note.
  expect(pads).toEqual([
    { n: '1', x: 1, y: -2, w: 1.7, h: 1.7, shape: 'round', drill: 1.02 },
    { n: '2', x: 5, y: 0, w: 2, h: 3, shape: 'oval', rot: 90, drill: 1 },
    { n: '', x: 9, y: 0, w: 3, h: 3, shape: 'round', drill: 3 },
  ]);
  expect([silk!.length, silk!.at(-1)!.slice(2), model]).toEqual([4, [0, -2], 'Jack.wrl']);
  // The box follows the 10 by 4 rectangle of the fabrication layer, not the larger courtyard. With
  // leads, the height is 0.6 of the narrow side, 2.4.
  expect(body3d).toEqual({ kind: 'box', w: 10, h: 4, z: 2.4, dz: 0.3, ox: 5, oy: -2 });
  expect(notes).toEqual([expect.stringContaining('Slots'), 'Pads on the back of the board were left out.']);
});

test('the copper of a pad may lie beside its hole, also on a part that is turned', () => {
  const symbol = `(symbol "Tab" ${pin(1, 0, 0) + pin(2, 0, 2.54)})`;
  const tab = `(footprint "Tab" ${pad(1, 'thru_hole oval (at 5 5 90) (size 2 4) (drill 1 (offset 1 0)) (layers *.Cu)')}
    ${pad(2, 'smd rect (at 0 0) (size 1 1) (drill (offset 0 2)) (layers F.Cu)')})`;
  const files = { 'tab.kicad_sym': library(symbol), 'Tab.kicad_mod': tab };
  const [device] = importFiles(Object.entries(files).map(([name, text]) => ({ name, text }))).devices;
  const { id } = registerDevice(device)!;
  const brd = newBoard();
  brd.parts.push({ ref: 'J1', dev: id, value: '', fp: 'Tab', x: 20, y: 20, rot: 90, side: 'top' });
  // In the footprint, the copper of pad 1 is at (5, -4) and its hole at (5, -5). Turning the part
  // by 90 and moving it by (20, 20) gives (24, 25) and (25, 25). Pad 2 has an offset but no hole,
  // so the drill file below lists one position.
  expect(allPads(brd).map(padCentre)).toEqual([[24, 25], [22, 20]]); // biome-ignore format: centres
  expect(excellon(brd).match(/^X.*/gm)).toEqual(['X25.000Y25.000']);
  removeDevice(id);
});

test('symbols get footprints by name, else by pad numbers; a bad file costs only itself', () => {
  const two = pin(1, 0, 0) + pin(2, 0, 2.54);
  const files = Object.entries({
    'a.KICAD_SYM': library(`(symbol "A" (property "Footprint" "x:so-3") ${two})`, `(symbol "B" ${two})`),
    'b.kicad_mod': `(footprint "SO_3" ${pad(1)} ${pad(3)} ${pad(4)})`,
    'c.kicad_mod': `(footprint "Chip" ${pad(1)} ${pad(2)})`,
    'd.kicad_mod': '(footprint "Logo")',
    'e.lib': '.model D1 D',
  }).map(([name, text]) => ({ name, text }));
  const { devices, notes, unused } = importFiles(files);
  // Part A names "so-3", which matches "SO_3" once case and punctuation are dropped, so it gets
  // that footprint in spite of the wrong pads. B names none and gets the one whose pad numbers
  // equal its pins.
  expect(devices.map(device => [device.fp, device.notes])).toEqual([
    [
      'SO_3',
      ['Footprint SO_3: pin 2 has no pad.', 'Footprint SO_3: pads 3, 4 are not connected to any pin.'],
    ],
    ['Chip', []],
  ]);
  // One of each is a pair; of several, a part does not get those that lack pads for its pins.
  const big = { name: 'a.kicad_sym', text: library(`(symbol "Big" ${two}${pin(3, 0, 5.08)})`) };
  const withFiles = (...more: typeof files) => {
    const [{ fp, notes }] = importFiles([big, ...more]).devices;
    return [fp, notes];
  };
  expect(withFiles(files[2])).toEqual(['Chip', ['Footprint Chip: pin 3 has no pad.']]);
  expect(withFiles(files[1], files[2])).toEqual([
    null,
    expect.arrayContaining([expect.stringMatching(/^Footprint Chip was left out/)]),
  ]);
  expect([notes, unused]).toEqual([['d.kicad_mod: This footprint has no pads'], ['e.lib']]);
  expect(importFiles([files[2]])).toMatchObject({ devices: [], notes: [expect.stringContaining('(Chip)')] });
  // What is left is a footprint without pads and a file of another kind. With nothing read, the
  // first note becomes the error.
  expect(() => importFiles(files.slice(3))).toThrow('d.kicad_mod: This footprint has no pads');
});

test('a library that comes again replaces packages of the same name, and keeps the others', () => {
  const symbol = { name: 'u.kicad_sym', text: library(`(symbol "U" ${pin(1, 0, 0) + pin(2, 0, 2.54)})`) };
  const comes = (name: string, at: number) => {
    const file = { name: `${name}.kicad_mod`, text: `(footprint "${name}" ${pad(1)} ${pad(2)})` };
    const { devices } = importFiles([symbol, { ...file, text: file.text.replace('(at 0', `(at ${at}`) }]);
    return registerDevice(devices[0])!.footprints;
  };
  const first = comes('SOIC', 0);
  expect(comes('SOT', 0).map(({ id }) => id)).toEqual(['SOIC', 'SOT']);
  // The second SOT takes the place of the first, and SOIC must come through unchanged.
  expect(comes('SOT', 0)[0]).toEqual(first[0]);
  // The symbol alone still has the packages registered before, so the note about a missing
  // footprint must be gone too.
  expect(importFiles([symbol]).devices[0]).toMatchObject({
    footprints: [{ id: 'SOIC' }, { id: 'SOT' }],
    notes: [],
  });
  removeDevice(importFiles([symbol]).devices[0].id);
});
