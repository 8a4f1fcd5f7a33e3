/*
 * Drives the Move/Copy dialog on a small sketch and checks the curves, constraints, history and
 * selection it leaves. The tests go through start, which selects the line, starts the tool and
 * writes values straight into the open command, so no field is typed. closeCommand(true) plays the
 * part of OK and closeCommand(false) that of Cancel.
 */
import { afterEach, expect, test } from 'vitest';
import { closeCommand } from '../../../app/commands';
import { A } from '../../../app/state';
import type { SketchConstraint, SketchEntity } from '../../../engine/sketchcore';
import { notes } from '../../../ui/messages';
import { click, openSketch } from '../open-sketch.test-kit';
import './move';

// The open command is shared state in A, so a dialog left open here would reach into the next
// test.
afterEach(() => closeCommand(false));

const curves: SketchEntity[] = [
  { id: 'a', t: 'line', a: [0, 0], b: [10, 0] },
  { id: 'b', t: 'circle', c: [0, 10], r: 2 },
  { id: 'r', t: 'rect', a: [-20, -10], b: [-10, -6] },
];
/**
 * A rigid move keeps the length of 10, so this constraint holds afterwards and stays the only one
 * in the sketch.
 */
const tie: SketchConstraint = { id: 'k', t: 'len', refs: [{ e: 'a' }], v: 10 };

/** With the line selected before, and the values typed. */
function start(values = {}) {
  const s = openSketch(structuredClone(curves), [structuredClone(tie)]);
  s.sel.add('a');
  s.setTool('skmove');
  Object.assign(A.cmd!.values, values);
  return s;
}

// The middle of the line is (5, 0): turned by 90° its ends are (5, -5) and (5, 5), and dx 1 makes
// them (6, -5) and (6, 5). The other rows carry a value that their type ignores, or a NaN that
// counts as 0.
test.each<[string, object, [number, number][]]>([
  ['free', { angle: 90, dx: 1 }, [[6, -5], [6, 5]]],
  ['translate', { angle: 30, dx: 1, dy: 2 }, [[1, 2], [11, 2]]],
  ['rotate', { angle: 180, dx: 9 }, [[10, 0], [0, 0]]],
  ['p2p', { angle: 30, dy: Number.NaN, dx: 3 }, [[3, 0], [13, 0]]],
])('%s uses the values that it shows', (mtype, values, ends) => {
  const s = start({ mtype, ...values });
  closeCommand(true);
  const e = s.E('a') as any;
  // Rounding hides the noise of sine and cosine, and "|| 0" turns -0 into 0, which toEqual tells
  // apart.
  expect([e.a, e.b].map(p => p.map((v: number) => Math.round(v * 1e6) / 1e6 || 0))).toEqual(ends);
  expect([s.cons.length, s.hist.length, s.sel.size, s.tool, s.movePreview]).toEqual([1, 1, 0, 'select', []]);
}); // biome-ignore format: a table

test('a curve clicked while the dialog is open moves along; copies are free', () => {
  const s = start({ dx: 5, copy: true });
  // This point lies on the rim of the circle with centre (0, 10) and radius 2.
  click(s, [2, 10]);
  A.cmd!._run();
  expect(s.movePreview).toMatchObject([{ a: [5, 0] }, { c: [5, 10] }]);
  closeCommand(true);
  expect(s.ents.slice(0, 3)).toEqual(curves);
  expect(s.ents.slice(3)).toMatchObject([{ b: [15, 0] }, { c: [5, 10], r: 2 }]);
  expect(s.cons).toHaveLength(1);
});

test('an upright rectangle that is turned becomes its four sides', () => {
  const s = start({ angle: 45 });
  s.sel = new Set(['r']);
  closeCommand(true);
  const sides = s.ents.slice(2) as any[];
  expect(sides.map(e => e.t)).toEqual(['line', 'line', 'line', 'line']);
  // The rectangle from (-20, -10) to (-10, -6) is 10 wide and 4 high.
  expect(sides.map(({ a, b }) => Math.hypot(b[0] - a[0], b[1] - a[1]))).toEqual(
    [10, 4, 10, 4].map(v => expect.closeTo(v, 6)),
  );
});

test('a curve that its constraints hold goes back, and the user is told', () => {
  const s = start({ dx: 5 });
  // The fixed ends contradict the shift by 5, so the line has to come back to where it was.
  s.cons.push({ id: 'f', t: 'fix', refs: [{ e: 'a' }], vals: [0, 0, 10, 0] });
  closeCommand(true);
  expect(s.E('a')).toMatchObject({ a: [expect.closeTo(0, 6), 0], b: [expect.closeTo(10, 6), 0] });
  expect(notes.at(-1)).toBe('Dimensions or constraints hold some of these curves');
});

test('without a curve OK says so; Cancel leaves the sketch as it was', () => {
  const s = start({ dx: 5 });
  s.sel.clear();
  closeCommand(true);
  expect([notes.at(-1), s.skDialog?.tool]).toEqual(['Select the curves to move', 'skmove']);
  closeCommand(false);
  expect([s.ents, s.hist.length, s.tool]).toEqual([curves, 0, 'select']);
});
