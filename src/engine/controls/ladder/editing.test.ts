import { expect, test } from 'vitest';
import {
  defaultTag,
  deleteLine,
  freeLines,
  insertLine,
  type LadderSheet,
  newSheet,
  refuseInsert,
  sampleStartStop,
} from '..';
import { ladder, projectOf, running } from '../ladders.test-kit';

test.each([
  ['no', [], '', 'CR1'],
  ['no', ['mcoil M4', 'coil CR2'], '', 'CR2'],
  ['no', ['mcoil M4', 'coil CR2'], 'M4', 'M4'],
  ['ol', ['mcoil M3'], '', 'OL3'],
  ['estop', ['mcoil M1'], 'M1', 'ES1'],
  ['otu', ['otl B2'], '', 'B2'],
  ['ctd', ['ctu CT1'], '', 'CT1'],
  ['res', ['tcoil TR3'], '', 'TR3'],
  ['tonc', ['tcoil TR3', 'coil CR1'], 'CR1', 'TR3'],
  ['ffu', ['ffl R2'], '', 'R2'],
  ['bsl', ['ffl R2'], '', 'R3'],
  ['mov', ['coil CR1'], 'CR1', ''],
])('a new %s after %j, the last placed being "%s", is %s', (type, outputs, recent, tag) => {
  const sheet = ladder(Object.fromEntries(outputs.map((device, r) => [`${r}:7`, device])));
  expect(defaultTag(projectOf(sheet), type, recent)).toBe(tag);
});

test('no line inserted or deleted in, above or below a start/stop circuit starts the motor', () => {
  const insert = (sheet: LadderSheet, r: number) => refuseInsert(sheet, r) ?? insertLine(sheet, r);
  const edits = [insert, deleteLine].flatMap(edit =>
    [0, 1, 2, 3, 4].map(r => (sheet: LadderSheet) => edit(sheet, r)),
  );
  for (const first of edits) {
    for (const second of edits) {
      // The rung below conducts from the rail, so a wire left hanging on it would bridge START.
      const sheet = ladder({ '3:0': 'nc CR9', '3:7': 'light PL9' });
      const project = projectOf(sheet);
      sampleStartStop(project, sheet, 1);
      sheet.cells['3:0'] = { type: 'nc', tag: 'CR9' };
      first(sheet);
      second(sheet);
      const { scan, bit } = running(project);
      scan();
      expect(bit('M1')).toBe(false);
    }
  }
});

test('lines move with their comments and branches, and a branch through a deleted line stays', () => {
  const cells = { '0:0': 'no A', '0:7': 'coil Y', '1:0': 'no B', '2:0': 'no C' };
  const sheet = ladder(cells, '0:1 1:1', { comments: { 0: 'any', 1: 'gone', 2: 'last' } });
  deleteLine(sheet, 1);
  insertLine(sheet, 0);
  expect(sheet.comments).toEqual({ 1: 'any', 2: 'last' });
  const { trace } = running(projectOf(sheet));
  expect([trace('B', '10', 'Y'), trace('C', '10', 'Y')]).toEqual(['00', '10']);
});

test('an insert is refused inside a rung, and where the last line would be lost', () => {
  expect(refuseInsert(ladder({}, '0:1'), 1)).toContain('Line 101');
  expect(refuseInsert(ladder({ '19:0': 'no A' }), 0)).toContain('Line 119');
});

test('the sample circuit does not share the overload of another motor', () => {
  const sheet = ladder({ '9:0': 'ol OL1', '9:7': 'mcoil MF1' });
  sampleStartStop(projectOf(sheet), sheet);
  expect([sheet.cells['0:7'].tag, sheet.cells['0:3'].tag]).toEqual(['M1', 'OL2']);
});

test('free lines keep a gap to the circuit above', () => {
  const filled = (count: number, rows: number) =>
    ladder(Object.fromEntries(Array.from({ length: count }, (_, r) => [`${r}:0`, 'no A'])), '', { rows });
  expect([newSheet(), filled(3, 20), filled(7, 10)].map(sheet => freeLines(sheet, 3))).toEqual([0, 4, -1]);
});
