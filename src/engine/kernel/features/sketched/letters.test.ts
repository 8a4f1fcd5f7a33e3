// What was done to one letter of a text stays on it when the text reads otherwise.
import { beforeAll, expect, test } from 'vitest';
import '..';
import { bounds, volume } from '../../occt';
import { loadKernel } from '../../occt/node';
import { KeptDesign } from '../../picks/kept-design.test-kit';
import { loadFontFiles } from '../../profiles/node';
import type { FeatureRecord } from '../../types';

beforeAll(async () => {
  await loadKernel();
  await loadFontFiles();
});

const text = (text: string, id = 't') => ({ entities: [{ id, t: 'text', text, size: 10, p: [0, 0] }] });
const sketch = { id: 'k', type: 'sketch', plane: 'XY', constraints: [] };
const extrusion = { id: 'e', type: 'extrude', op: 'new', sketch: 'k', distance: 5 };
const record = (f: object) => f as FeatureRecord;

/** "HIT" with its T raised by 20, cut off at one end, and 2 higher than the others. */
function raisedT(): KeptDesign {
  const design = new KeptDesign([{ ...sketch, ...text('HIT') }, extrusion] as FeatureRecord[]);
  const [[x, , z], [, y]] = bounds(design.result.bodies[2].shape);
  const onBar = [x + 1, y - 0.4, z + 5];
  design.features.push(
    record({ id: 'm', type: 'move', body: 'e:2', t: [0, 0, 20] }),
    record({ id: 'o', type: 'offsetface', faces: [[onBar[0], onBar[1], 25]], distance: 2 }),
    record({ id: 'c', type: 'chamfer', edges: [[x, y, 23]], distance: 0.5 }),
  );
  return design.build();
}

/** How high each letter reaches, from left to right. */
const tops = ({ result }: KeptDesign) =>
  result.bodies
    .map(({ shape }) => bounds(shape))
    .sort(([a], [b]) => a[0] - b[0])
    .map(([, high]) => Math.round(high[2]));

test.each([
  ['edited', () => 't'],
  ['written anew in its place', (word: string) => word],
])('by key and by pick, where the text is %s', (_, idOf) => {
  const design = raisedT();
  expect([tops(design), design.said]).toEqual([[5, 5, 27], {}]);
  for (const [word, heights] of [
    ['HT', [5, 27]],
    ['THAT', [5, 5, 5, 27]],
    ['IT', [5, 27]],
    ['I T', [5, 27]],
    ['HIT', [5, 5, 27]],
  ] as const)
    expect([word, tops(design.set('k', text(word, idOf(word)))), design.said]).toEqual([word, heights, {}]);

  expect(tops(design.set('k', text('HI', idOf('HI'))))).toEqual([5, 5]);
  expect(Object.keys(design.result.errors)).toEqual(['m', 'o', 'c']);
  expect(tops(design.set('k', text('HIT', idOf('back'))))).toEqual([5, 5, 27]);

  const stored = JSON.parse(JSON.stringify(design.features)) as FeatureRecord[];
  expect(tops(new KeptDesign(stored).set('k', text('T', idOf('T'))))).toEqual([27]);
});

test('also when there was a space in place of the letter', () => {
  const design = raisedT();
  design.set('k', text('HITS'));
  expect(tops(design.set('k', text('HI S')))).toEqual([5, 5, 5]);
  expect(Object.keys(design.result.errors)).toEqual(['m', 'o', 'c']);
  expect([tops(design.set('k', text('HITS'))), design.said]).toEqual([[5, 5, 27, 5], {}]);
});

test('picks from before letters had names are found', () => {
  const top = { id: 'c', type: 'chamfer', edges: [[3, 7.290039, 5]], distance: 0.5 };
  const records = [{ ...sketch, ...text('T') }, extrusion, top] as FeatureRecord[];
  const { features, result } = new KeptDesign(records);
  const stored = JSON.stringify(features.map(({ texts: _, ...f }) => f)).replaceAll(/~\d+/g, '');
  const again = new KeptDesign(JSON.parse(stored));
  expect(again.said).toEqual({});
  expect(volume(again.result.bodies[0].shape)).toBeCloseTo(volume(result.bodies[0].shape), 6);
});

test('of a picked letter, not of the one that comes to its place', () => {
  const known = { pick: '[[1],null]', used: [{ pt: [9, 3], area: 7, around: ['t'] }], curves: ['t'] };
  const names = [{ loop: ['t#1-'], holes: [] }];
  const one = { ...extrusion, profiles: [1], profileV: 2, areas: [{ ...known, names }] };
  const design = new KeptDesign([{ ...sketch, ...text('HIT') }, one] as FeatureRecord[]);
  const widths = () =>
    design.result.bodies.map(({ shape }) => bounds(shape)).map(([a, b]) => Math.round(b[0] - a[0]));
  expect(widths()).toEqual([1]);
  design.set('k', text('HT'));
  expect(design.result.errors.e).toContain('is open or gone');
  design.set('k', text('WHIT'));
  expect(widths()).toEqual([1]);
});
