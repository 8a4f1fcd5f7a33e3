import { expect, test } from 'vitest';
import { fuseAmps, interruptingProblem, readWinding, voltsIn, wireProblem } from '.';

test.each([
  ['24 VDC', 24],
  ['AC 230 V, 50 Hz', 230],
  ['3-phase, 415V', 415],
  ['0,6 kV', 600],
  ['13,800 V', 13_800],
  ['13 800 V', 13_800],
  ['48', 48],
  ['AC 230', 230],
  ['~48', 48],
  ['3~ 400 V', 400],
  ['mains', undefined],
  ['line, see sheet 3', undefined],
  ['fed by valve 2 via X1', undefined],
])('"%s" is a voltage of %s', (text, volts) => expect(voltsIn(text)).toBe(volts));

test.each([
  ['20 A', 20],
  ['20/3', 20],
  ['17,5', 17.5],
  ['FRS-R-20', 20],
  ['LPS-RK-30SP, 600 V', 30],
  ['3 x 1,200 A', 1200],
  ['as built', 0],
])('a fuse of "%s" blows at %s A', (text, amps) => expect(fuseAmps(text)).toBe(amps));

test.each([
  ['415 V', '415'],
  ['0,6 kV', '600'],
  ['240/480', '240/480'],
  ['240 x 480 V', '240/480'],
  ['abc', 'There is no parameter "abc"'],
  ['240/', 'Type a number'],
  ['20 A', 'This is a value in V'],
])('a winding of "%s" is %s', (text, result) => {
  const { volts, problem } = readWinding(text);
  expect(problem ?? volts).toBe(result);
});

test('interrupting ratings and wire sizes are read as people write them', () => {
  const refused = (problemOf: (text: string) => string | undefined, ...texts: string[]) =>
    texts.filter(problemOf);
  expect(refused(interruptingProblem, '14,000', '65k', '42 kA', '25kAIC', '', 'plenty', '10 V')).toEqual([
    'plenty',
    '10 V',
  ]);
  expect(
    refused(wireProblem, '12', '#8 AWG', '350 kcmil', '(2) 3/0', '2x4/0', '2 AL', '', 'thick', '13'),
  ).toEqual(['thick', '13']);
});
