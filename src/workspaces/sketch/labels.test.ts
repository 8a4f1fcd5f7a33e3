import { expect, test } from 'vitest';
import type { SketchConstraint } from '../../engine/sketchcore';
import { wanted } from './labels';
import { openSketch } from './open-sketch.test-kit';
import { promptFor } from './tools/prompts';

test('a curve shows the signs of four constraints, in a row beside its middle', () => {
  const con = (id: string, t: SketchConstraint['t'], e: string): SketchConstraint => ({
    id,
    t,
    refs: [{ e }],
  });
  const s = openSketch(
    [
      { id: 'a', t: 'line', a: [0, 0], b: [10, 0] },
      { id: 'b', t: 'line', a: [0, 5], b: [10, 5], cons: true },
    ],
    [
      con('0', 'coincident', 'a'),
      ...(['parallel', 'horizontal', 'equal', 'fix', 'collinear'] as const).map((t, i) =>
        con(`${i + 1}`, t, 'a'),
      ),
      con('6', 'parallel', 'b'),
      con('7', 'tangent', 'b'),
    ],
  );
  s.tool = 'select';
  const signs = wanted(s).map(({ key, icon, dx, at }) => [key, icon, dx, at[1].toFixed(2)]);
  expect(signs).toEqual([
    ['G1a', 'c_par', -25.5, '1.40'],
    ['G2a', 'c_hv', -8.5, '1.40'],
    ['G3a', 'c_eq', 8.5, '1.40'],
    ['G4a', 'c_fix', 25.5, '1.40'],
    ['G7b', 'c_tan', 0, '6.40'],
  ]);
});

test('signs that would bury a short curve wait until it is selected', () => {
  const s = openSketch(
    [{ id: 'a', t: 'line', a: [0, 0], b: [1, 0] }],
    [{ id: '1', t: 'horizontal', refs: [{ e: 'a' }] }],
  );
  s.tool = 'select';
  const before = wanted(s).length;
  s.sel.add('a');
  expect([before, wanted(s).length]).toEqual([0, 1]);
});

test('a value that would lie under others is moved below them, however far the view is zoomed', () => {
  const len = (id: string, v: number): SketchConstraint => ({ id, t: 'len', refs: [{ e: 'a' }], v });
  const s = openSketch(
    [{ id: 'a', t: 'line', a: [0, 0], b: [1, 0] }],
    [len('1', 38.3), len('2', 16.4), len('3', 7.1), len('4', 5)],
  );
  s.tool = 'select';
  s.drawing.labels.set('1', [0, 5]).set('2', [1, 5.3]).set('3', [0.2, 4.6]).set('4', [90, 5]);
  for (let frame = 0; frame < 300; frame++) {
    const px = s.v.pixelSize();
    const [first, covering, third, far] = wanted(s).map(({ at, dy }) => dy! - at[1] / px);
    expect([covering - first, third - first, far - first].map(y => Math.round(y))).toEqual([18, 36, 0]);
    s.v.camera.position.z *= 1.001;
  }
});

test('the pointer asks for what the tool takes next', () => {
  const asked = ['circle', 'circle3', 'circle3t', 'slot', 'slotca', 'conic'].map(tool => promptFor(tool, 2));
  expect(asked).toEqual([
    'Specify diameter',
    'Specify third point',
    'Select third line',
    'Specify slot width',
    'Place end point',
    'Place point',
  ]);
});
