/*
 * Builds each compound shape, gives its constraints ids and hands both to the solver. A shape is
 * right when it already satisfies its constraints as drawn and keeps just the freedom that a user
 * should have. The other tests check corners, radii and arc directions against numbers worked out
 * by hand, down to the arc that continues a line or another arc.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../../base/vec';
import { arcPts, dofInfo, entPt, type SketchConstraint, solve } from '../../../engine/sketchcore';
import { line, makeArcSlot, makePolygon, makeRect, makeSlot, type Shape, tangentArc } from '.';

/**
 * Shapes leave their constraints without ids, which the solver's type requires; here they become
 * `k0`, `k1` and so on.
 */
const numbered = (shape: Shape): SketchConstraint[] => shape.cons.map((c, i) => ({ ...c, id: `k${i}` }));
const near = (p: Vec2 | undefined, q: Vec2) => {
  expect(p![0]).toBeCloseTo(q[0], 9);
  expect(p![1]).toBeCloseTo(q[1], 9);
};

// What is left free: a rectangle has a place and two sizes, a polygon a place, a size and a turn …
test.each<[string, Shape, number, number]>([
  ['rectangle', makeRect([0, 0], [10, 5]), 4, 4],
  ['rectangle drawn backwards', makeRect([10, 5], [0, 0]), 4, 4],
  ['hexagon about a circle', makePolygon([5, 5], 10, 0.3, 6, true), 7, 4],
  ['triangle in a circle', makePolygon([0, 0], 10, 0, 3, false), 4, 4],
  ['slot', makeSlot([0, 0], [20, 0], 6), 5, 5],
  ['arc slot', makeArcSlot({ c: [0, 0], r: 10, a0: 0, a1: Math.PI / 2 }, 2), 5, 6],
])('a %s holds together as it is made and keeps only its own freedom', (_, shape, count, dof) => {
  const before = structuredClone(shape.ents);
  expect(shape.ents).toHaveLength(count);
  const cons = numbered(shape);
  // The solver moves entities in place, hence the copy taken before. A shape made exactly gives it
  // nothing to correct, so the entities must come out unchanged.
  expect(solve(shape.ents, cons).err).toBeLessThan(1e-18);
  expect(shape.ents).toEqual(before);
  // For the arc slot the six are the two coordinates of its centre, its radius, its two end angles
  // and its width.
  expect(dofInfo(shape.ents, cons).dof).toBe(dof);
});

test('the sides of a slot follow its centre line', () => {
  const slot = makeSlot([0, 0], [20, 0], 6);
  const { l1, l2, cl, ar1 } = slot.parts;
  expect(slot.cons).toHaveLength(11);
  expect([l1.a, l1.b, l2.a, l2.b]).toEqual([
    [0, -3],
    [20, -3],
    [20, 3],
    [0, 3],
  ]);
  near(arcPts(ar1).s, [20, -3]);
  // Only the centre line is given a length. The sides reach 40 because the tangents and joined
  // ends carry it over to them.
  solve(slot.ents, [...numbered(slot), { id: 'len', t: 'len', refs: [{ e: cl.id }], v: 40 }]);
  for (const side of [l1, l2])
    expect(Math.hypot(side.b[0] - side.a[0], side.b[1] - side.a[1])).toBeCloseTo(40, 4);
});

test('a polygon has its circle inside or around it', () => {
  const corner = (n: number, outside: boolean) => makePolygon([0, 0], 10, 0, n, outside).sides[0].a;
  near(corner(6, false), [10, 0]);
  // The corners of a triangle around the circle lie at 10 / cos 60° = 20.
  expect(Math.hypot(...corner(3, true))).toBeCloseTo(20, 9);
  // The last side stands across the direction given.
  const last = makePolygon([0, 0], 10, 0, 6, true).sides[5];
  // Its corners lie at 330° and 30°, so its middle is at 0°, one radius from the centre.
  near(entPt(last, 'm'), [10, 0]);
});

test('the caps of an arc slot bulge outwards', () => {
  const { cap1, cap2, outer, inner } = makeArcSlot({ c: [0, 0], r: 10, a0: 0, a1: Math.PI / 2 }, 2).parts;
  expect([outer.r, inner.r]).toEqual([11, 9]);
  near(cap1.c, [10, 0]);
  near(cap2.c, [0, 10]);
  // The cap runs from π counter-clockwise to 0, which is a full turn further on: (π + 0 + 2π) / 2
  // = 3π/2, straight down and away from the slot.
  expect(Math.sin((cap1.a0 + cap1.a1 + 2 * Math.PI) / 2)).toBeCloseTo(-1, 9);
});

// For the first, the step from the line's end is (10, 10), of which 10 lies to the left: 200 / (2
// · 10) gives radius 10 and centre (10, 10). To the right the radius comes out negative, and the
// arc begins at its `e` end. Straight ahead there is no arc.
test.each<[Vec2, Vec2 | null, string?]>([
  [[20, 10], [10, 10], 's'],
  [[20, -10], [10, -10], 'e'],
  [[20, 0], null],
])('an arc goes on from a line to %j', (end, centre, startKey) => {
  const from = line([0, 0], [10, 0]);
  const found = tangentArc([from], { e: from.id, k: 'b' }, from.b, end);
  if (!centre) return expect(found).toBeNull();
  near(found!.arc.c, centre);
  expect(found!.startKey).toBe(startKey);
  near(entPt(found!.arc, startKey === 's' ? 'e' : 's'), end);
  // And from there the next one, without a kink: its centre lies on the same radius.
  const next = tangentArc([found!.arc], { e: found!.arc.id, k: startKey === 's' ? 'e' : 's' }, end, [
    30,
    end[1],
  ]);
  // The first arc arrives vertically, so the next centre lies level with the joint, at x = 25.
  expect(next!.arc.c[1]).toBeCloseTo(end[1], 9);
});
