import { expect, test } from 'vitest';
import { defaultTools, newBar, newDrill, newTool, readTools } from './sample-tools';
import { describe, reshape } from './tool-names';
import type { CamTool } from './types';

const sample = (n: number) => defaultTools().find(tool => tool.n === n)!;

test.each<[string, CamTool, Partial<CamTool>, string]>([
  ['another diameter', sample(1), { dia: 7.4 }, 'Ø7.4 mm flat end mill'],
  ['one in inches', sample(25), { dia: (3 / 8) * 25.4 }, 'Ø9.525 mm flat end mill'],
  ['another kind', sample(1), { type: 'ball' }, 'Ø6 mm ball end mill'],
  ['another corner', sample(7), { cornerR: 0.5 }, 'Ø8 mm bull nose (R0.5)'],
  ['another thread', sample(56), { dia: 10, pitch: 1.5 }, 'M10 × 1.5 tap'],
  ['no tap that it is for', sample(18), { dia: 7 }, 'Ø7 mm drill'],
  ['nothing that it tells of', sample(18), { flutes: 3, tipAngle: 135 }, 'Ø6.8 mm drill (M8 tap)'],
  ['its first sizes', newTool(76), { dia: 5 }, 'Ø5 mm flat end mill'],
])('the description of a tool follows it: %s', (_, tool, sizes, desc) => {
  const old = { ...tool, ...sizes };
  reshape(tool, sizes);
  expect(tool.desc).toBe(desc);
  // The library of a version that left it as it was.
  expect(readTools([old])).toEqual([tool]);
  expect(readTools([tool])).toEqual([tool]);
});

test('a description that a person typed stays as typed', () => {
  const tool = sample(1);
  describe(tool, 'Ø6 mm flat end mill, reground');
  reshape(tool, { dia: 5.9 });
  expect(tool.desc).toBe('Ø6 mm flat end mill, reground');
  describe(tool, 'Ø6 mm flat end mill');
  expect(readTools(JSON.parse(JSON.stringify([tool])))).toEqual([tool]);
  describe(tool, '');
  expect(tool.desc).toBe('Ø5.9 mm flat end mill');

  // From a version that did not note who typed it.
  const [old] = readTools([{ ...newDrill(8.5, 80), desc: 'Ø8.5 mm drill (M10 tap)' }]);
  reshape(old, { dia: 8.6 });
  expect(old.desc).toBe('Ø8.5 mm drill (M10 tap)');
});

test('drills and boring bars that were made for a hole are told from what a person typed', () => {
  const made = [newDrill(7.1, 80), newDrill(3.3, 81), ...newBar(14, 82)];
  expect(readTools(made)).toEqual(made);
  const changed = readTools(made.map(tool => ({ ...tool, dia: 9 })));
  expect(changed.map(({ desc }) => desc)).toEqual([
    'Ø9 mm drill',
    'Ø9 mm drill',
    'Boring bar (fits a Ø9 hole or bigger), R0.4',
  ]);
});
