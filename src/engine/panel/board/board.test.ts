import { expect, test } from 'vitest';
import {
  checks,
  fits,
  freePanelName,
  moveCircuit,
  newCircuit,
  newPanel,
  nextFree,
  type Panel,
  type PanelCircuit,
  scheduleHTML,
  totals,
} from '.';
import { readPanels } from './read';

const board = (circuits: Record<number, Partial<PanelCircuit>>, more: Partial<Panel> = {}) =>
  newPanel('P', {
    ...more,
    circuits: Object.fromEntries(Object.entries(circuits).map(([n, circuit]) => [n, newCircuit(circuit)])),
  });
const WYE = { system: '120/208-3' };

test('loads go to the phases of their spaces', () => {
  const sum = totals(board({ 1: { poles: 3, va: 9000 }, 2: { poles: 2, va: 4000 }, 7: { va: 1200 } }, WYE));
  expect(sum.perVA).toEqual({ A: 6200, B: 5000, C: 3000 });
  expect([...Object.values(sum.amps), sum.lineAmps].map(amps => amps.toFixed(1))).toEqual([
    '52.5',
    '42.7',
    '25.0',
    '39.4',
  ]);
  expect(Math.round(sum.imbalance)).toBe(68);
});

test.each([
  ['120/208-3', [91.3, 91.3, 0]],
  ['120/240-3d', [79.2, 79.2, 0]],
])('a load of 19,000 VA between two lines of %s draws its current in both', (system, amps) => {
  const sum = totals(board({ 1: { poles: 2, va: 19000 } }, { system }));
  expect(Object.values(sum.amps).map(one => Math.round(10 * one) / 10)).toEqual(amps);
  expect(Math.round(10 * sum.maxPhaseAmps) / 10).toBe(amps[0]);
});

const free = { amps: 0, wire: '' };
test.each<[string, Panel, string[]]>([
  ['an empty panel', board({}), []],
  ['a load of exactly 80 %', board({ 1: { poles: 2, va: 3840 } }), []],
  ['a load above it', board({ 1: { poles: 2, va: 4800 } }), ['load 20.0 A is over 80 % of the 20 A breaker']],
  ['copper', board({ 1: { amps: 150, wire: '1/0 cu' } }), []],
  [
    'aluminum',
    board({ 1: { amps: 150, wire: '1/0 AL' } }),
    ['150 A breaker on 1/0 AWG aluminum (good for 120 A'],
  ],
  ['a large wire', board({ 1: { amps: 300, wire: '250' } }), ['on 250 kcmil copper (good for 255 A']],
  ['odd sizes', board({ 1: { amps: 22, wire: '#12' } }), ['"#12" not recognised', '22 A is not a standard']],
  ['three poles on two phases', board({ 1: { poles: 3 } }), ['needs 3 phases']],
  [
    'the high leg',
    board({ 1: {}, 4: {}, 5: {} }, { system: '120/240-3d' }),
    ['Circuit 4: single-pole circuit on the high leg'],
  ],
  [
    'a full main',
    board({ 1: { ...free, poles: 2, va: 24000 } }, { mainAmps: 100 }),
    ['at 100 % of the 100 A'],
  ],
  ['what is no interrupting rating', board({}, { aic: 'plenty' }), ['"plenty" not recognised']],
  ['no rating', board({ 1: { ...free, poles: 2, va: 1e6 } }, { mainAmps: 0, busAmps: 0 }), []],
  [
    'a lone load between two of three phases',
    board({ 1: { ...free, poles: 2, va: 22880 } }, { ...WYE, mainAmps: 100 }),
    ['(110 A) is over the 100 A main', '150 % out of balance'],
  ],
  [
    'three such loads, whose currents do not simply add',
    board(Object.fromEntries([1, 4, 5].map(n => [n, { ...free, poles: 2, va: 10400 }])), {
      ...WYE,
      mainAmps: 100,
    }),
    ['at 87 % of the 100 A'],
  ],
])('the checks on %s', (_, panel, said) => {
  expect(checks(panel).map(({ msg }) => msg)).toEqual(said.map(words => expect.stringContaining(words)));
});

test('breakers go only where their spaces are free, and swap whole or not at all', () => {
  const panel = board({ 1: { poles: 2, desc: 'oven' }, 2: { desc: 'lamp' }, 4: {} });
  expect(fits(panel, 37, 3)).toBe('Not enough spaces below circuit 37');
  expect(nextFree(panel, 2)).toBe(5);
  const before = structuredClone(panel);
  expect(moveCircuit(panel, 2, 1)).toBe('Space 4 is already used by circuit 4');
  expect(moveCircuit(panel, 2, 3)).toBe('Space 3 is already used by circuit 1');
  expect(panel).toEqual(before);
  expect([moveCircuit(panel, 4, 40), moveCircuit(panel, 2, 1)]).toEqual([null, null]);
  expect(panel.circuits).toMatchObject({ 1: { desc: 'lamp' }, 2: { desc: 'oven' }, 40: {} });
});

test('names go on after Z', () => {
  const panels: Panel[] = [];
  while (panels.length < 27) panels.push(newPanel(freePanelName(panels)));
  expect(panels.slice(25).map(({ name }) => name)).toEqual(['Panel Z', 'Panel A1']);
});

test('the print has a row for every two spaces, and text stays text', () => {
  const page = scheduleHTML(
    board({ 1: { poles: 2, desc: '<b>oven' } }, { spaces: 42, name: '<i>' }),
    'today',
  );
  expect(page.match(/<tr><td>/g)).toHaveLength(21);
  expect(page).toContain('<td>3</td><td>↳ 1</td>');
  expect(page).not.toMatch(/<b>oven|<i>/);
});

test('a file keeps its sound panels, and loses only what cannot be', () => {
  const sound = board({ 1: { poles: 2, wire: '' } });
  expect(readPanels([sound])).toEqual({ panels: [sound], dropped: 0 });
  const circuits = { 1: { poles: 2 }, 3: {}, 2: { poles: 1e9 }, 41: {}, 6: { va: 'much' } };
  const { panels, dropped } = readPanels([7, { name: {}, circuits }]);
  expect(panels).toMatchObject([{ name: 'Panel A', circuits: { 1: { poles: 2 }, 6: { va: 0 } } }]);
  expect(dropped).toBe(6);
});
