/*
 * Checks that dragged geometry follows the pointer as far as its constraints allow, and what is
 * left when the drag ends. Most cases open a sketch, make a target with curve or end, feed pointer
 * places to dragToPoint and finish with endDrag, which lets all constraints settle and drops an
 * idle undo step. One target is kept for a whole drag, since it carries the tied part and the last
 * place reached from step to step. Two cases go through the editor's own pointer handlers instead,
 * to cover selection and Escape.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../base/vec';
import { entPt, type SketchConstraint, type SketchEntity, turnedOver } from '../../engine/sketchcore';
import { dragToPoint, endDrag } from './drag';
import { openSketch, over } from './open-sketch.test-kit';
import {
  arc,
  circle,
  joined,
  line,
  makePolygon,
  makeRect,
  makeSlot,
  ref,
  type Shape,
  sidesOf,
  tie,
} from './shapes';
import type { DragTarget } from './types';

/**
 * Solved places are compared to 3 digits, which means within 0.0005, because the solver only comes
 * close.
 */
const near = (p: Vec2) => p.map(v => expect.closeTo(v, 3));
/**
 * The copy keeps the curve as it was when pressed. Moves are measured from it, while the entity
 * itself changes with each step.
 */
const curve = (e: SketchEntity, start: Vec2): DragTarget => ({
  kind: 'cv',
  id: e.id,
  start,
  orig: structuredClone(e),
});
const end = (e: SketchEntity, k: string): DragTarget => ({ kind: 'pt', ref: { e: e.id, k } });

test('free curves follow the pointer from where they were pressed, not step by step', () => {
  const l = line([0, 0], [10, 0]);
  const s = openSketch([l]);
  const drag = curve(l, [5, 0]);
  for (const p of [
    [6, 1],
    [5, 9],
    [7, 3],
  ] as Vec2[])
    dragToPoint(s, drag, p);
  // From the press at [5, 0] to the last place [7, 3] is [2, 3], and that is the whole move.
  // Adding up each place's distance from the press would give [3, 13].
  expect([l.a, l.b]).toEqual([
    [2, 3],
    [12, 3],
  ]);
  dragToPoint(s, end(l, 'b'), [20, 20]);
  expect([l.a, l.b]).toEqual([
    [2, 3],
    [20, 20],
  ]);
});

test('the rim of a free circle sets its radius, that of a sized one moves it', () => {
  const c = circle([0, 0], 2);
  const s = openSketch([c]);
  dragToPoint(s, curve(c, [2, 0]), [3, 4]);
  // The pointer at [3, 4] is 5 from the centre, and that becomes the radius.
  expect(c).toMatchObject({ c: [0, 0], r: 5 });
  // A diameter of 10 fits the radius of 5 just reached, so the next drag can only move the circle.
  s.cons.push({ id: 'd', t: 'diam', refs: [{ e: c.id }], v: 10 });
  dragToPoint(s, curve(c, [3, 4]), [30, 40]);
  expect(c.r).toBeCloseTo(5, 4);
  expect(Math.hypot(30 - c.c[0], 40 - c.c[1])).toBeCloseTo(5, 3);
  // The solver gets a helper point at the pointer, which must not stay in the sketch.
  expect(s.ents).toHaveLength(1);
});

test('the end of an arc turns, with centre and radius as they were', () => {
  const a = arc([1, 1], 5, 0, 2);
  dragToPoint(openSketch([a]), end(a, 's'), [1, -9]);
  // The pointer is straight below the centre, at -90 degrees. It is 10 away, but only its
  // direction counts, so the radius stays 5.
  expect(a).toMatchObject({ c: [1, 1], r: 5, a0: -Math.PI / 2, a1: 2 });
});

test('what hangs on a dragged line comes along, and its constraints hold', () => {
  const [l, next] = [line([0, 0], [10, 0]), line([10, 0], [10, 10])];
  const cons: SketchConstraint[] = [
    {
      id: 'j',
      t: 'coincident',
      refs: [
        { e: l.id, k: 'b' },
        { e: next.id, k: 'a' },
      ],
    },
    { id: 'h', t: 'horizontal', refs: [{ e: l.id }] },
    { id: 'n', t: 'len', refs: [{ e: l.id }], v: 10 },
  ];
  const s = openSketch([l, next], cons);
  const drag = curve(l, [5, 0]);
  // The last place is [15, 20], a move of [10, 20] from the press. It suits the level line of
  // length 10, so its end and the line tied to it arrive at [20, 20].
  for (let i = 1; i <= 10; i++) dragToPoint(s, drag, [5 + i, 2 * i]);
  endDrag(s);
  expect(next.a).toEqual(near([20, 20]));
  expect(next.a).toEqual(near(l.b));
  expect(l.b[0] - l.a[0]).toBeCloseTo(10, 3);
  expect(s.conflict).toBe(false);
});

const slot = makeSlot([0, 0], [20, 0], 6);
// With one end on the origin and a set length, the slot can turn and change its width but not
// slide away.
slot.cons.push(
  tie('coincident', [ref(slot.parts.cl, 'a'), { e: 'O', k: 'p' }]),
  tie('len', [ref(slot.parts.cl)], { v: 20 }),
);

test.each<[string, Shape, key: string, number]>([
  ['hexagon', makePolygon([0, 0], 10, 0, 6, true), 'b', -30],
  ['slot', slot, 'a', 8],
])('a %s dragged through its own middle and back is whole', (_, { ents, cons }, key, way) => {
  const s = openSketch(
    ents,
    cons.map((c, i) => ({ ...c, id: `k${i}` })),
  );
  const before = structuredClone(ents);
  const [x, y] = entPt(ents[0], key)!;
  const drag = end(ents[0], key);
  // The factor rises from 0 to 1 at step 30 and falls back to 0 at step 60. The hexagon's corner
  // is thus pulled 30 down, past the middle, and returned to its start.
  for (let i = 1; i <= 60; i++) dragToPoint(s, drag, [x, y + way * (1 - Math.abs(i / 30 - 1))]);
  endDrag(s);
  expect(s.conflict).toBe(false);
  expect(turnedOver(before, s.ents, s.cons, 1)).toBe(false);
  expect(entPt(s.ents[0], key)).toEqual(near([x, y]));
});

test('what can go no further one way still follows the other way', () => {
  const { ents, cons, parts } = makeSlot([0, 0], [20, 0], 6);
  const level = [
    tie('horizontal', [ref(parts.cl)]),
    tie('horizontal', [ref(parts.cl, 'a'), { e: 'O', k: 'p' }]),
  ];
  const s = openSketch(
    ents,
    [...cons, ...level].map((c, i) => ({ ...c, id: `k${i}` })),
  );
  // Up, the side meets the middle of the slot.
  const drag = end(parts.l1, 'a');
  // The pointer runs from [0.5, -2] to [5, 7]. Once the side can go no higher, x must still reach
  // 5 while y stays below the middle.
  for (let i = 1; i <= 10; i++) dragToPoint(s, drag, [i / 2, i - 3]);
  const [x, y] = (s.E(parts.l1.id) as typeof parts.l1).a;
  expect(x).toBeCloseTo(5, 1);
  expect(y).toBeLessThan(0);
});

test('an angle does not leap to its other side', () => {
  // The slant is 40 long at 30 degrees, since 20 / 34.64 is the tangent of 30 degrees, so the
  // angle holds from the start.
  const [level, slant] = [line([0, 0], [40, 0]), line([0, 0], [34.64, 20])];
  const cons = [
    tie('coincident', [ref(level, 'a'), { e: 'O', k: 'p' }]),
    tie('coincident', [ref(slant, 'a'), ref(level, 'a')]),
    tie('horizontal', [ref(level)]),
    tie('angle', [ref(level), ref(slant)], { v: 30 }),
  ];
  const s = openSketch(
    [level, slant],
    cons.map((c, i) => ({ ...c, id: `k${i}` })),
  );
  const drag = curve(level, [20, 0]);
  // The pointer ends at -40, which would carry the level line far past the origin that its start
  // is tied to.
  for (let i = 1; i <= 30; i++) dragToPoint(s, drag, [20 - 2 * i, 0]);
  endDrag(s);
  const [x, y] = (s.E(slant.id) as typeof slant).b;
  expect(y).toBeGreaterThan(0);
  expect(Math.atan2(y, x)).toBeCloseTo(Math.PI / 6, 3);
});

test('a drag that the constraints cannot follow stays as dragged, and shows the conflict', () => {
  const l = line([0, 0], [10, 0]);
  const held = (id: string, at: Vec2): SketchConstraint => ({
    id,
    t: 'fix',
    refs: [{ e: l.id, k: 'a' }],
    at,
  });
  // Two fixes put the same point at places 4 apart, so no solution exists.
  const s = openSketch([l], [held('1', [0, 0]), held('2', [4, 0])]);
  dragToPoint(s, end(l, 'b'), [12, 5]);
  // Copied before endDrag, because solving writes into the records. Afterwards the line is read
  // from s.ents, where a failed solve puts other records.
  const dragged = structuredClone(l.b);
  endDrag(s);
  expect((s.ents[0] as typeof l).b).toEqual(dragged);
  expect(s.conflict).toBe(true);
});

test('what cannot move takes no undo step', () => {
  const projected = { ...line([0, 0], [10, 0]), proj: true };
  const fixed = line([0, 5], [10, 5]);
  const s = openSketch(
    [projected, fixed],
    [{ id: 'f', t: 'fix', refs: [{ e: fixed.id }], vals: [0, 5, 10, 5] }],
  );
  for (const l of [projected, fixed]) {
    // Stands for the undo step taken when a drag begins; endDrag has to remove it again, as
    // nothing moved.
    s.push();
    dragToPoint(s, end(l, 'b'), [12, 7]);
    endDrag(s);
  }
  // The projected line is never touched and compares exactly. The fixed one has been through the
  // solver, so it is only near.
  expect(s.ents.map(e => (e as typeof fixed).b)).toEqual([[10, 0], near([10, 5])]);
  expect(s.hist).toEqual([]);
});

test('a step of a drag solves and draws what hangs on the dragged curve, and nothing else', () => {
  const [held, next, other, rim] = [
    line([0, 0], [10, 0]),
    line([10, 0], [10, 10]),
    line([0, 20], [9, 21]),
    circle([30, 0], 5),
  ];
  const text: SketchEntity = { id: 'text', t: 'text', p: [0, 0], text: 'A', path: rim.id };
  const joined = tie('coincident', [ref(held, 'b'), ref(next, 'a')]);
  const s = openSketch([held, next, other, rim, text], [{ ...joined, id: 'j' }]);
  // Drawn once before the drag, so that the first step has a full picture to divide into still and
  // moved.
  s.render();
  const drag = end(held, 'b');
  dragToPoint(s, drag, [11, 1]);
  const [still] = s.drawing.still.curves.children;
  // Nobody was told of this, and it is far from level.
  s.cons.push({ ...tie('horizontal', [ref(other)]), id: 'h' });
  dragToPoint(s, drag, [12, 2]);
  // The new constraint would level the other line. That its end is still [9, 21] shows that the
  // step solved only the part found when the drag began.
  expect([held.b, next.a, other.b]).toEqual([near([12, 2]), near([12, 2]), [9, 21]]);
  // Compared by identity: the second step must leave the object in place, not draw an equal one.
  expect(s.drawing.still.curves.children[0]).toBe(still);
  // The end of the drag solves the whole sketch, and only now does the other line become level.
  endDrag(s);
  expect((s.E(other.id) as typeof other).b[1]).toBeCloseTo((s.E(other.id) as typeof other).a[1], 6);
  // A text runs along its circle while that grows.
  const grown = s.E(rim.id)!;
  dragToPoint(s, curve(grown, [35, 0]), [38, 0]);
  // The radius grows to 38 - 30 = 8, so the rightmost point of the text's path lies at 38.
  expect(Math.max(...(s.E('text') as any).pathPts.map(([x]: Vec2) => x))).toBeCloseTo(38, 6);
});

test('the corner of a selected rectangle is dragged, not all that is selected', () => {
  const { ents, cons } = makeRect([0, 0], [20, 10]);
  const s = openSketch(
    ents,
    cons.map((c, i) => ({ ...c, id: `k${i}` })),
  );
  for (const { id } of ents) s.sel.add(id);
  s.tool = 'select';
  s.onDown(over([20, 10]));
  for (const p of [[23, 11], [27, 14]] as Vec2[]) s.onMove(over(p)); // biome-ignore format: places
  s.onUp(over([27, 14]));
  const corners = s.ents.map(e => entPt(e, 'a')!);
  // The opposite corner stays at [0, 0], and the two beside the dragged one change in one
  // direction each. Had the selection moved as a whole, all four would have shifted by [7, 4].
  expect(corners).toEqual(([[0, 0], [27, 0], [27, 14], [0, 14]] as Vec2[]).map(near)); // biome-ignore format: corners
});

test('Escape in the middle of a drag puts back what was dragged, and the release then does nothing', () => {
  const s = openSketch([line([0, 0], [10, 0])]);
  s.tool = 'select';
  s.onMove(over([10, 0]));
  s.onDown(over([10, 0]));
  s.onMove(over([15, 5]));
  expect(s.ents[0]).toMatchObject({ b: [expect.closeTo(15), expect.closeTo(5)] });
  s.escape();
  s.onMove(over([20, 9]));
  s.onUp(over([20, 9]));
  // The line is back at its old end and the undo step is gone. The move and the release after
  // Escape change neither.
  expect([s.ents[0].b, s.hist]).toEqual([[10, 0], []]);
});

test('a chamfer stays as it is while the side next to it is dragged, and gives way to a drag of its own', () => {
  // The third side, from [20, 15] to [15, 20], is the chamfer. Its null gives it no direction, so
  // no constraint of its own keeps its shape.
  const sides = sidesOf([[0, 0], [20, 0], [20, 15], [15, 20], [0, 20]]); // biome-ignore format: corners
  const square = (['horizontal', 'vertical', null, 'horizontal', 'vertical'] as const).flatMap((t, i) =>
    t ? [tie(t, [ref(sides[i])])] : [],
  );
  const s = openSketch(
    sides,
    [...joined(sides), ...square].map((c, i) => ({ ...c, id: `k${i}` })),
  );
  const [, , chamfer, top] = sides;
  const drag = (target: DragTarget, [x, y]: Vec2, up: number) => {
    for (let i = 1; i <= up; i++) dragToPoint(s, target, [x, y + i]);
    endDrag(s);
    // The extent of the chamfer in x and in y, [5, 5] at the start.
    return [chamfer.a[0] - chamfer.b[0], chamfer.b[1] - chamfer.a[1]];
  };
  // The top rises from 20 to 25 and the chamfer goes along at its old size, which leaves its lower
  // end at [20, 20].
  expect(drag(curve(top, [7, 20]), [7, 20], 5)).toEqual(near([5, 5]));
  // Now that end is pulled up by 3 to 23 while the other stays at 25, so 2 is left in height.
  expect(drag(end(chamfer, 'a'), [20, 20], 3)).toEqual(near([5, 2]));
});
