/*
 * Checks how clicks on curves and points turn into dimensions, and how a dimension then takes a
 * new value. Clicks go straight to dimClick with made-up hits, so what is hit does not depend on
 * the view: the first ones pick, and one beside everything places the label. Only then does a
 * constraint exist, which setDimension can change by number or by an expression. The inline editor
 * is replaced, because it would wait for typing in a page.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { evaluateParams } from '../../../app/params/propagate';
import { A } from '../../../app/state';
import type { Vec2 } from '../../../base/vec';
import type { SketchFeature } from '../../../engine/kernel/types';
import type { SketchEntity } from '../../../engine/sketchcore';
import { notes } from '../../../ui/messages';
import { openSketch } from '../open-sketch.test-kit';
import { arc, circle, joined, line, ref, sidesOf, tie } from '../shapes';
import type { Sketcher2 } from '../sketcher';
import { dimClick, distMode, setDimension } from '.';

// The value is typed in the page.
vi.mock('./edit', async original => ({ ...(await original<object>()), editDim: () => undefined }));

// Messages and parameters are shared by all tests, and a leftover "width" would change what an
// expression means.
afterEach(() => {
  notes.splice(0);
  A.params = {};
});

/** Clicks on "0" (a curve by its number), "0b" (its point), "O" (the origin), or beside everything. */
function click(s: Sketcher2, on: string, at: Vec2 = [100, 100]): void {
  // For "O" and for an empty string the number is NaN, which finds no curve. The first then stands
  // for the origin, and the second gives neither point nor curve, which is a click beside
  // everything.
  const e = s.ents[Number(on[0])]?.id ?? (on === 'O' ? 'O' : '');
  const k = on === 'O' ? 'p' : on.slice(1);
  dimClick(s, {
    point: k ? { ref: { e, k }, p: at, d: 0 } : null,
    curve: e && !k ? { id: e, d: 0 } : null,
    at,
  });
}
/**
 * Writes the pending dimension with curve numbers in place of ids. The origin is no curve, so
 * findIndex gives -1 and it reads "-1p".
 */
const pending = (s: Sketcher2) =>
  s.making.dimension &&
  `${s.making.dimension.kind} ${s.making.dimension.refs.map(r => `${s.ents.findIndex(e => e.id === r.e)}${r.k ?? ''}`).join(' ')}`;

/**
 * The tests name these by position: 0 and 1 are parallel, 2 crosses them at 45°, 3 is a circle, 4
 * an arc and 5 a spline.
 */
const ents = (): SketchEntity[] => [
  line([0, 0], [40, 0]),
  line([0, 10], [40, 10]),
  line([0, 0], [30, 30]),
  circle([20, 50], 5),
  arc([60, 50], 5, 0, 1),
  {
    id: 'sp',
    t: 'spline',
    pts: [
      [0, 80],
      [5, 85],
      [9, 80],
    ],
  },
];

test.each([
  ['0', 'len 0'],
  ['3', 'diam 3'],
  ['4', 'rad 4'],
  ['5', null],
  ['0a 1b', 'dist 0a 1b'],
  ['0 1', 'pldist 1a 0'],
  ['0 2', 'angle 0 2'],
  ['1 0a', 'pldist 0a 1'],
  ['0a 1', 'pldist 0a 1'],
  ['3 0a', 'dist 3c 0a'],
  ['3 4', 'dist 3c 4c'],
  ['3 0', 'pldist 3c 0'],
  ['3 O', 'dist 3c -1p'],
  // These make nothing together: the second alone is what stays picked.
  ['0a 5', null],
  ['0a 0', 'len 0'],
  ['3c 3', 'diam 3'],
  ['5 0', 'len 0'],
])('clicks on %s are about to make %s', (clicks, made) => {
  const s = openSketch(ents());
  for (const on of clicks.split(' ')) click(s, on);
  expect(pending(s)).toBe(made);
  // Picking alone adds nothing to the sketch; the dimension is still waiting for its label.
  expect(s.cons).toEqual([]);
});

test('a click on the own end of a picked line places its length', () => {
  const s = openSketch(ents());
  click(s, '0');
  // The end belongs to the line already picked, so this click is taken as the place of the label
  // at (20, -8). The value 40 is the length as drawn.
  click(s, '0b', [20, -8]);
  expect(s.cons).toMatchObject([{ t: 'len', v: 40, lp: [20, -8] }]);
  expect([s.pick, s.making.dimension, s.hist.length]).toEqual([[], null, 1]);
});

// Between (0, 0) and (30, 20), a label below gives "h", one to the left gives "v" and one at (15,
// 12) between them gives "a". Points on one level keep "h" even with the label far to the side at
// (-50, 0.5).
test.each<[Vec2, Vec2, Vec2, string]>([
  [[0, 0], [30, 20], [15, -5], 'h'],
  [[0, 0], [30, 20], [-9, 5], 'v'],
  [[0, 0], [30, 20], [15, 12], 'a'],
  [[0, 0], [30, 20], [-1, 30], 'a'],
  [[0, 0], [30, 20], [-8, -8], 'h'],
  [[0, 0], [30, 0], [-50, 0.5], 'h'],
  [[0, 0], [0, 20], [0.5, 90], 'v'],
])('the distance from %j to %j with its label at %j is measured "%s"', (a, b, label, mode) => {
  const l = line(a, b);
  expect(
    distMode(
      { ents: [l] },
      [
        { e: l.id, k: 'a' },
        { e: l.id, k: 'b' },
      ],
      label,
    ),
  ).toBe(mode);
});

// Rays at 0° and 60° from the corner; the second line is drawn towards it.
test.each<[Vec2, number]>([
  [[10, 5], 60],
  [[-10, 5], 120],
  [[5, -10], 120],
  [[-10, -5], 60],
])('a label at %j measures the angle that it lies in', (label, degrees) => {
  // The label at (10, 5) lies at about 27°, between the rays at 0° and 60°, so it measures 60. The
  // one at (-10, 5) lies at about 153°, between 60° and 180°, so it measures 120. That the second
  // line runs towards the corner must make no difference.
  const s = openSketch([line([0, 0], [40, 0]), line([20, 20 * Math.sqrt(3)], [0, 0])]);
  click(s, '0');
  click(s, '1');
  click(s, '', label);
  expect(s.cons[0].v).toBeCloseTo(degrees, 4);
  expect(s.conflict).toBe(false);
});

test('a size that is set already is refused, also for what never moves', () => {
  const s = openSketch([line([0, 0], [40, 0]), { ...line([0, 9], [40, 9]), proj: true }]);
  click(s, '0');
  click(s, '');
  const steps = s.hist.length;
  for (const on of ['0', '1']) {
    click(s, on);
    click(s, '');
    expect(notes.pop()).toBe('That size is already set by the other dimensions and constraints');
  }
  expect([s.cons.length, s.hist.length, s.pick.length]).toEqual([1, steps, 0]);
});

test('a dimension follows the parameters that it names', () => {
  A.params = { width: { expr: '40', unit: 'mm', comment: '' } };
  const s = openSketch([line([0, 0], [40, 0])]);
  click(s, '0');
  click(s, '');
  const length = () =>
    Math.hypot(...(s.ents[0] as any).b.map((v: number, i: number) => v - (s.ents[0] as any).a[i]));
  // With width at 40 the expression gives 20, so the value and the text agree.
  setDimension(s, s.cons[0].id, 20, 'width/2');
  expect(length()).toBeCloseTo(20, 4);
  const steps = s.hist.length;
  setDimension(s, s.cons[0].id, 20, 'width/2'); // looked at, and left as it was
  expect([s.cons[0].expr, s.hist.length]).toEqual(['width/2', steps]);
  // Parameters are propagated through the features, so the open sketch is entered as one. It
  // shares its curves and constraints with s, which is why length() sees the change.
  A.features = [
    {
      id: 'sk',
      type: 'sketch',
      name: '',
      plane: 'XY',
      entities: s.ents,
      constraints: s.cons,
    } as any as SketchFeature,
  ];
  A.params.width.expr = '60';
  evaluateParams();
  expect(length()).toBeCloseTo(30, 4);
  // "25mm" names no parameter, so the link to width is removed and the plain number stays.
  setDimension(s, s.cons[0].id, 25, '25mm');
  expect(s.cons[0].expr).toBeUndefined();
});

test('a value that cannot be met changes nothing and takes no undo step', () => {
  const l = line([0, 0], [40, 0]);
  const s = openSketch([l]);
  click(s, '0');
  click(s, '');
  // Pins both ends 40 apart, so a length of 50 cannot be met. It is pushed directly and takes no
  // undo step of its own.
  s.cons.push({ id: 'f', t: 'fix', refs: [{ e: l.id }], vals: [0, 0, 40, 0] });
  const before = JSON.stringify([s.ents, s.cons, s.hist]);
  setDimension(s, s.cons[0].id, 50, '50');
  // Neither -1 nor NaN is above 0, so both are turned away before the sketch is touched.
  setDimension(s, s.cons[0].id, -1, '-1');
  setDimension(s, s.cons[0].id, Number.NaN, 'abc');
  expect(JSON.stringify([s.ents, s.cons, s.hist])).toBe(before);
  expect(notes).toEqual([
    'That dimension conflicts with a fixed point or curve',
    'Enter a value above 0',
    'Enter a value above 0',
  ]);
});

test('of two dimensions alike that refuse a size together, both are named', () => {
  // The outline of a T: sides 2 and 6 are the undersides of the bar, each 34 long, and with the
  // stem of 12 they add up to the top side of 80.
  const sides = sidesOf([[0, 0], [80, 0], [80, 10], [46, 10], [46, 60], [34, 60], [34, 10], [0, 10]]); // biome-ignore format: a tee
  const size = (i: number, v: number) => tie('len', [ref(sides[i])], { v });
  const ties = [
    ...joined(sides),
    ...sides.map((e, i) => tie(i % 2 ? 'vertical' : 'horizontal', [ref(e)])),
    ...[size(2, 34), size(6, 34), size(0, 80)],
  ];
  // Eight joints, eight directions and three sizes are numbered in this order, so k16 and k17 are
  // the two lengths of 34 and k18 is the 80.
  const s = openSketch(sides, ties.map((c, i) => ({ ...c, id: `k${i}` }))); // biome-ignore format: a call
  setDimension(s, 'k18', 24, '24');
  // The two lengths already take up 68, more than the 24 asked for, so naming just one of them
  // would hide half of the reason.
  expect(notes).toEqual(['That dimension conflicts with the length of 34 mm and another length of 34 mm']);
  // The constraints that refuse are left selected, under their ids with "C:" in front.
  expect([...s.sel].sort()).toEqual(['C:k16', 'C:k17']);
});
