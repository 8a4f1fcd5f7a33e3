/*
 * Plays presses, moves and releases on a sketch of three lines, then reads the selection or the
 * entities left. The selection holds keys: an id for a whole curve, `id|point` for one of its
 * points. The tools are imported only for what loading them does.
 */
import { expect, test } from 'vitest';
import type { SketchEntity } from '../../engine/sketchcore';
import { click, openSketch, over } from './open-sketch.test-kit';
import './tools';

const ents: SketchEntity[] = [
  { id: 'in', t: 'line', a: [5, 5], b: [10, 5] },
  { id: 'through', t: 'line', a: [0, 7], b: [30, 7] },
  { id: 'out', t: 'line', a: [0, 20], b: [30, 20] },
];
function sketch() {
  // A copy for each test, so that a change to the entities in one cannot reach the next.
  const s = openSketch(structuredClone(ents));
  s.tool = 'select';
  return s;
}

test.each([
  ['to the right takes what lies inside', [4, 4], [12, 9], ['in']],
  ['to the left takes what it touches too', [12, 9], [4, 4], ['in', 'through']],
] as const)('a box drawn %s', (_, from, to, selected) => {
  const s = sketch();
  s.onDown(over([...from]));
  s.onMove(over([...to]));
  s.onUp(over([...to]));
  expect([...s.sel]).toEqual(selected);
});

test('Shift adds and takes away, and spares the selection beside it', () => {
  const s = sketch();
  const withShift = (x: number, y: number) => {
    // Only the press carries Shift; the release comes without it.
    s.onDown({ ...over([x, y]), shiftKey: true });
    s.onUp(over([x, y]));
  };
  click(s, [7, 5]);
  withShift(0, 20);
  expect([...s.sel]).toEqual(['in', 'out|a']);
  withShift(7, 5);
  // Nothing lies here: a plain click would empty the selection, but with Shift `out|a` stays.
  withShift(20, 14);
  expect([...s.sel]).toEqual(['out|a']);
});

test('Delete removes a point that stands alone, and no curve by its end', () => {
  const s = sketch();
  s.ents.push({ id: 'p', t: 'point', p: [20, 14] });
  for (const at of [
    [20, 14],
    [0, 20],
  ] as const) {
    click(s, [...at]);
    s.deleteSelected();
  }
  expect(s.ents.map(e => e.id)).toEqual(['in', 'through', 'out']);
});

// Four pixels still count as a click; five make a drag, which places no point.
test.each([
  [4, 1],
  [5, 0],
])('a hand that moves %i pixels between press and release places %i points', (pixels, points) => {
  const s = openSketch();
  s.tool = 'skpoint';
  s.onDown(over([3, 3]));
  s.onMove(over([3, 3], pixels));
  s.onUp(over([3, 3], pixels));
  expect(s.ents).toHaveLength(points);
});
