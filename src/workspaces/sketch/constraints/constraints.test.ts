import { afterEach, expect, test } from 'vitest';
import {
  arcSweep,
  type SketchConstraint,
  type SketchEntity,
  type SketchPointRef,
} from '../../../engine/sketchcore';
import { notes } from '../../../ui/messages';
import { freedomText } from '../analyze';
import { click, openSketch } from '../open-sketch.test-kit';
import { arc, circle, joined, line, ref, sidesOf, tie } from '../shapes';
import { TOOLS } from '../tools/table';
import type { PickItem } from '../types';
import '.';

const pick = (e: { id: string }, k?: string): PickItem => (k ? { pt: { e: e.id, k } } : { e: e.id });
const refs = (c: SketchConstraint, ents: SketchEntity[]) =>
  c.refs.map((r: SketchPointRef) => `${ents.findIndex(e => e.id === r.e)}${r.k ?? ''}`).join(' ');

afterEach(() => void notes.splice(0));

const a = () => line([0, 0], [40, 0]);
const b = () => line([0, 10], [40, 13]);
const round = () => circle([20, 30], 5);

// The tool, what is picked as "entity point", and the constraints that come of it.
test.each<[tool: string, ents: SketchEntity[], picks: string[], made: string[]]>([
  ['c_coin', [a(), b()], ['1', '0b'], ['coincident 0b 1']],
  ['c_coin', [a(), b()], ['0a', '1a'], ['coincident 0a 1a']],
  ['c_mid', [a(), b()], ['1', '0a'], ['midpoint 0a 1']],
  ['c_hv', [line([0, 0], [9, 9])], ['0'], ['horizontal 0']],
  ['c_hv', [a(), b()], ['0a', '1a'], ['vertical 0a 1a']],
  ['c_eq', [a(), round()], ['0', '1'], []],
  ['c_par', [a(), b()], ['0', '0'], []],
  [
    'c_sym',
    [line([0, 0], [9, 1]), line([0, 9], [9, 8]), line([0, 5], [9, 5])],
    ['0', '1', '2'],
    ['symmetric 0a 1a 2', 'symmetric 0b 1b 2'],
  ],
  [
    'c_sym',
    [line([0, 0], [0, 40]), line([62, 41], [60, 0]), line([30, 0], [30, 9])],
    ['0', '1', '2'],
    ['symmetric 0a 1b 2', 'symmetric 0b 1a 2'],
  ],
  [
    'c_sym',
    [circle([0, 0], 3), circle([0, 9], 4), line([0, 5], [9, 5])],
    ['0', '1', '2'],
    ['symmetric 0c 1c 2', 'equal 0 1'],
  ],
])('%s makes of its picks what fits', (tool, ents, picks, made) => {
  const s = openSketch(ents);
  const items = picks.map(text => pick(ents[Number(text[0])], text.slice(1)));
  expect(TOOLS.get(tool)!.take!(s, items)).toBe(made.length > 0);
  expect(s.cons.map(c => `${c.t} ${refs(c, ents)}`)).toEqual(made);
  expect(s.hist).toHaveLength(made.length ? 1 : 0);
  expect(s.conflict).toBe(false);
});

test('two clicks on one spot tie the ends that nearly meet there, and not those that are tied already', () => {
  const [one, two, three] = [line([0, 0], [30, 0]), line([30, 0], [30, 20]), line([30.01, 0], [50, -9])];
  const s = openSketch(
    [one, two, three],
    [{ id: 'k', ...tie('coincident', [ref(one, 'b'), ref(two, 'a')]) }],
  );
  s.setTool('c_coin');
  for (let i = 0; i < 4; i++) click(s, [30, 0]);
  expect(s.cons.map(c => refs(c, s.ents))).toEqual(['0b 1a', '0b 2a']);
  expect(three.a).toEqual(one.b);
});

test('a circle goes to the line that it shall touch', () => {
  const [l, c] = [line([0, 0], [40, 0]), circle([20, 15], 10)];
  const s = openSketch([l, c]);
  TOOLS.get('c_tan')!.take!(s, [pick(l), pick(c)]);
  expect([...l.a, ...l.b]).toEqual([0, 0, 40, 0].map(v => expect.closeTo(v, 6)));
  expect(c.c[1]).toBeCloseTo(c.r, 4);
});

test('circles touch from inside when one holds the centre of the other', () => {
  const [big, small] = [circle([0, 0], 10), circle([5, 0], 3)];
  const s = openSketch([big, small]);
  TOOLS.get('c_tan')!.take!(s, [pick(big), pick(small)]);
  expect(s.cons[0].inner).toBe(true);
  expect(Math.hypot(small.c[0] - big.c[0], small.c[1] - big.c[1])).toBeCloseTo(big.r - small.r, 4);
});

test('what cannot hold beside the others is taken back and leaves no undo step', () => {
  const l = line([0, 0], [40, 0]);
  const s = openSketch(
    [l],
    [
      { id: 'h', t: 'horizontal', refs: [{ e: l.id }] },
      { id: 'n', t: 'len', refs: [{ e: l.id }], v: 40 },
    ],
  );
  const other = line([0, 0], [0, 20]);
  s.ents.push(other);
  s.cons.push({ id: 'v', t: 'vertical', refs: [{ e: other.id }] });
  const before = structuredClone(s.ents);
  expect(TOOLS.get('c_par')!.take!(s, [pick(l), pick(other)])).toBe(true);
  expect(s.ents).toEqual(before);
  expect([s.cons.length, s.hist.length, s.conflict]).toEqual([3, 0, false]);
  expect([...s.sel]).toEqual(['C:h']);
  expect(notes).toEqual(['That constraint conflicts with a horizontal constraint']);
});

test('what would make a curve vanish is taken back too', () => {
  const l = line([0, 0], [40, 0]);
  const s = openSketch([l]);
  TOOLS.get('c_coin')!.take!(s, [pick(l, 'a'), pick(l, 'b')]);
  expect([s.cons.length, s.hist.length, notes.length]).toEqual([0, 0, 1]);
});

test('a flat arc between two parallel lines becomes the half circle that touches both', () => {
  const lines = [line([0, 0], [50, 0]), line([50, 20], [0, 20])];
  const cap = arc([26, 10], 26, -Math.asin(10 / 26), Math.asin(10 / 26));
  const s = openSketch(
    [...lines, cap],
    [
      tie('horizontal', [ref(lines[0])]),
      tie('horizontal', [ref(lines[1])]),
      tie('coincident', [ref(cap, 's'), ref(lines[0], 'b')]),
      tie('coincident', [ref(cap, 'e'), ref(lines[1], 'a')]),
    ].map((c, i) => ({ ...c, id: `k${i}` })),
  );
  for (const l of lines) TOOLS.get('c_tan')!.take!(s, [pick(cap), pick(l)]);
  expect([s.cons.length, s.conflict]).toEqual([6, false]);
  expect(arcSweep(cap)).toBeCloseTo(Math.PI, 4);
});

test('opposite sides come to stand square without flying off', () => {
  const sides = sidesOf([[3, 2], [40, 6], [45, 30], [8, 25]]); // biome-ignore format: corners
  const s = openSketch(
    sides,
    joined(sides).map((c, i) => ({ ...c, id: `k${i}` })),
  );
  TOOLS.get('c_perp')!.take!(s, [pick(sides[0]), pick(sides[2])]);
  expect([s.cons.length, s.conflict]).toEqual([5, false]);
  expect(sides.every(({ a }) => Math.hypot(...a) < 100)).toBe(true);
});

test('the third pick of a symmetry has to be a line', () => {
  const ents = [circle([0, 0], 3), circle([0, 9], 3), circle([9, 9], 3)];
  const s = openSketch(ents);
  expect(
    TOOLS.get('c_sym')!.take!(
      s,
      ents.map(e => pick(e)),
    ),
  ).toBe(true);
  expect([s.cons.length, notes[0]]).toEqual([0, 'The third pick must be a line']);
});

test('fixing twice lets go again', () => {
  const c = circle([3, 4], 5);
  const s = openSketch([c]);
  const fix = (k?: string) => TOOLS.get('c_fix')!.take!(s, [pick(c, k)]);
  fix();
  fix('c');
  expect(s.cons.map(({ at, vals }) => at ?? vals)).toEqual([[3, 4, 5], [3, 4]]); // biome-ignore format: short
  expect(freedomText(s)).toBe('Fully constrained');
  fix('c');
  fix();
  expect(s.cons).toEqual([]);
  expect(freedomText(s)).toBe('Free to move: 1 curve');
});

test('one side turns a closed loop of lines into a regular polygon', () => {
  const corners: [number, number][] = [[0, 0], [10, 1], [12, 9], [-1, 8]]; // biome-ignore format: corners
  const sides = corners.map((p, i) => line(p, corners[(i + 1) % 4]));
  const joints = sides.map(
    (side, i): SketchConstraint => ({
      id: `k${i}`,
      t: 'coincident',
      refs: [
        { e: side.id, k: 'b' },
        { e: sides[(i + 1) % 4].id, k: 'a' },
      ],
    }),
  );
  const s = openSketch(sides, joints);
  expect(TOOLS.get('c_poly')!.take!(s, [pick(sides[2])])).toBe(true);
  const directions = sides.map(({ a, b }) => [b[0] - a[0], b[1] - a[1]]);
  // Each side is the one before it, turned by a right angle.
  for (const [i, [x, y]] of directions.entries())
    expect(directions[(i + 1) % 4]).toEqual([expect.closeTo(-y, 3), expect.closeTo(x, 3)]);
  s.ents.pop();
  expect(TOOLS.get('c_poly')!.take!(s, [pick(sides[0])])).toBe(false);
  expect(notes.at(-1)).toBe('Pick a side of a closed shape made of straight lines');
});

test.each([
  ['the end of a line', line([-20, 0], [0, 0]), 0, [0, 0]],
  ['an arc, at the end of the spline', arc([40, 10], 10, -Math.PI / 2, 0), 2, [40, 0]],
] as const)('a spline flows into %s', (_, into, end, joint) => {
  const spline: SketchEntity = { id: 'sp', t: 'spline', pts: [[0, 0], [20, 9], [40, 0]] }; // biome-ignore format: points
  const last: SketchConstraint = { id: 'd', t: 'fix', refs: [{ e: 'sp', k: 'i2' }], at: [40, 0] };
  const s = openSketch([spline, into], [last]);
  expect(TOOLS.get('c_curv')!.take!(s, [pick(into), pick(spline)])).toBe(true);
  expect(spline.pts).toHaveLength(5);
  expect(s.cons.filter(c => c.t === 'coincident')).toHaveLength(3);
  expect(last.refs[0].k).toBe('i4');
  expect(spline.pts[end ? 4 : 0]).toEqual([expect.closeTo(joint[0], 4), expect.closeTo(joint[1], 4)]);
  // The new points run from the joint into the spline, on the other curve.
  const near = spline.pts[end ? 3 : 1];
  const span = Math.hypot(20, 9);
  expect(Math.hypot(near[0] - joint[0], near[1] - joint[1])).toBeCloseTo(0.12 * span, 1);
  expect(s.conflict).toBe(false);
});

test('construction curves may stay loose', () => {
  const s = openSketch([{ ...line([0, 0], [1, 1]), cons: true }]);
  s.analyze();
  expect(freedomText(s)).toBe('Fully constrained');
  s.addLine([0, 0], [5, 5]);
  s.analyze();
  expect(freedomText(s)).toBe('Free to move: 2 curves');
});

test('the hubs of a lever stay while its sides are made tangent', () => {
  const ents = [circle([0, 0], 25), circle([100, 0], 12), line([11, 22.45], [104, 11.31]), line([11, -22.45], [104, -11.31])]; // biome-ignore format: a lever
  const s = openSketch(ents);
  const onRim = (side: SketchEntity, k: string, hub: SketchEntity) =>
    s.cons.push({ ...tie('coincident', [ref(side, k), ref(hub)]), id: `${side.id}${k}` });
  for (const side of ents.slice(2)) {
    onRim(side, 'a', ents[0]);
    onRim(side, 'b', ents[1]);
  }
  for (const side of [2, 3])
    for (const hub of [0, 1])
      expect(TOOLS.get('c_tan')!.take!(s, [pick(ents[side]), pick(ents[hub])])).toBe(true);
  const hubs = s.ents.slice(0, 2) as { c: number[]; r: number }[];
  expect(hubs.map(({ c, r }) => [...c, r])).toEqual(
    [[0, 0, 25], [100, 0, 12]].map(hub => hub.map(v => expect.closeTo(v, 1))), // biome-ignore format: two circles
  );
});
