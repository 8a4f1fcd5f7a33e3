import { expect, test } from 'vitest';
import { A } from '../../../app/state';
import type { Vec2 } from '../../../base/vec';
import { openSketch } from '../open-sketch.test-kit';
import { line } from '../shapes';
import { readValue } from './box';
import { liveDims } from './dims';
import { liveFields } from './fields';

function clicked(tool: string, ...points: Vec2[]) {
  const s = Object.assign(openSketch(), { tool });
  s.clicks.push(...points.map(p => ({ p, kind: 'grid' as const })));
  return s;
}
const at = (degrees: number, r: number): Vec2 => [
  r * Math.cos((degrees * Math.PI) / 180),
  r * Math.sin((degrees * Math.PI) / 180),
];

test.each<[tool: string, clicks: Vec2[], pointer: Vec2, values: number[]]>([
  ['line', [[0, 0]], at(150, 8), [8, 150]],
  ['line', [[0, 0]], at(-150, 8), [8, 30]],
  ['midline', [[1, 1]], [4, 5], [10, 53.1301]],
  ['rect', [[1, 1]], [-4, 3], [5, 2]],
  ['rectc', [[1, 1]], [-4, 3], [10, 4]],
  ['polyin', [[0, 0]], [3, 4], [10]],
  [
    'slot',
    [
      [0, 0],
      [10, 0],
    ],
    [30, -3],
    [6],
  ],
  [
    'slot3a',
    [
      [10, 0],
      [-10, 0],
      [0, 10],
    ],
    [0, 12],
    [4],
  ],
  [
    'slot3a',
    [
      [10, 0],
      [-10, 0],
      [0, 0],
    ],
    [0, 12],
    [0],
  ],
  [
    'slotca',
    [
      [0, 0],
      [10, 0],
      [0, 10],
    ],
    [6, 0],
    [8],
  ],
])('%s after %j shows for %j the values %j', (tool, clicks, pointer, values) => {
  const s = clicked(tool, ...clicks);
  expect(liveFields(s)!.read(s, pointer)).toEqual(values.map(v => expect.closeTo(v, 4)));
  s.clicks.pop();
  expect(liveFields(s)).toBeNull();
});

test('a circle between two lines shows the diameter that reaches the pointer', () => {
  const lines = [line([0, 0], [40, 0]), line([0, 0], [0, 40])];
  const s = openSketch(lines);
  s.tool = 'circlet';
  s.clicks.push(...lines.map(({ id }) => ({ p: [0, 0] as Vec2, kind: 'on' as const, on: id })));
  expect(liveFields(s)!.read(s, [5, 10])[0]).toBeCloseTo(10, 6);
});

test('temporary dimensions measure the typed size, not the pointer', () => {
  const s = clicked('rect', [0, 0]);
  Object.assign(s, { cur: { p: [-7, -5], kind: 'grid' } });
  s.making.typed[0] = { value: 20, text: '20' };
  // Pixels are 0.1 mm here: the width is drawn 44 of them below the rectangle.
  expect(liveDims(s)[0].pts).toEqual([
    [-20, -9.4],
    [0, -9.4],
  ]);
});

test.each([
  ['mm', 'Length', '1in', 25.4],
  ['mm', 'Length', '12,5', 12.5],
  ['mm', 'Length', '2*w', 20],
  ['mm', 'Length', '', 0],
  ['mm', 'Length', '2*v', Number.NaN],
  ['in', 'Length', '2', 50.8],
  ['in', 'Length', '2*w', 20],
  ['in', 'Angle', '30', 30],
])('in a design in %s, a field "%s" takes %j for %j', (unit, label, text, value) => {
  Object.assign(A, { units: unit, params: { w: { expr: '10' } } });
  expect(readValue(label, text)).toBe(value);
});
