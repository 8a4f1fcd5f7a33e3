/*
 * Checks curves moved to a distance, mostly by what the result encloses rather than by its pieces.
 * Closed outlines go through `offsetEnts` and then `arrange` or `buildLoops`, so that areas known
 * from geometry can be compared; single curves and open runs are compared by their coordinates.
 * The last tests cover nearly parallel sides, where a meeting point would be uselessly far away.
 */
import { expect, test } from 'vitest';
import { arrange } from '../../arrange';
import {
  type ArcEntity,
  buildLoops,
  chainFrom,
  chamferCorner2,
  filletCorner,
  type LineEntity,
  offsetEnts,
  type SketchEntity,
  type Vec2,
} from '..';

/**
 * The remainder leads the last side back to the first point, which closes the ring.
 */
const ring = (...pts: Vec2[]): SketchEntity[] =>
  pts.map((a, i) => ({ id: `${i}`, t: 'line', a, b: pts[(i + 1) % pts.length] }));
/**
 * Takes degrees, and names each arc by its centre so that the arcs of one outline have different
 * ids.
 */
const arc = (c: Vec2, r: number, a0: number, a1: number): ArcEntity => ({
  id: `${c}`,
  t: 'arc',
  c,
  r,
  a0: (a0 * Math.PI) / 180,
  a1: (a1 * Math.PI) / 180,
});
const line = (a: Vec2, b: Vec2): LineEntity => ({ id: `${a}${b}`, t: 'line', a, b });

const square = ring([0, 0], [10, 0], [10, 10], [0, 10]);
const slot = [
  line([0, -2.5], [10, -2.5]),
  arc([10, 0], 2.5, -90, 90),
  line([0, 2.5], [10, 2.5]), // drawn against the others
  arc([0, 0], 2.5, 90, -90),
];
/**
 * The corner radius of 2 is less than the 3 by which this is shrunk, so the arcs must drop out and
 * their neighbours meet.
 */
const rounded = [
  line([2, 0], [18, 0]),
  arc([18, 2], 2, -90, 0),
  line([20, 2], [20, 10]),
  line([20, 10], [0, 10]),
  line([0, 10], [0, 2]),
  arc([2, 2], 2, 180, 270),
];
const halfDisc = [line([-5, 0], [5, 0]), arc([0, 0], 5, 0, 180)];
const notched = ring([0, 0], [20, 0], [20, 10], [12, 10], [12, 4], [8, 4], [8, 10], [0, 10]);
/**
 * Two squares of side 9 are joined by a neck 2 high. Moving in by 1.5 leaves two of side 6 and
 * closes the neck.
 */
const dumbbell = ring(
  [0, 0],
  [9, 0],
  [9, 4],
  [20, 4],
  [20, 0],
  [29, 0],
  [29, 9],
  [20, 9],
  [20, 6],
  [9, 6],
  [9, 9],
  [0, 9],
);

// A positive distance goes outwards whichever way the outline is drawn: 10 + 2 · 2 = 14 gives 196.
// The half disc leaves the part of a circle of radius 3 above height 2.
test.each<[string, SketchEntity[], number, number[]]>([
  ['a square grows', square, 2, [196]],
  ['a square drawn clockwise grows', ring([0, 0], [0, 10], [10, 10], [10, 0]), 2, [196]],
  ['a square shrinks', square, -2, [36]],
  ['a square vanishes', square, -6, []],
  ['both ends of a slot grow', slot, 2, [90 + Math.PI * 4.5 ** 2]],
  ['a slot vanishes', slot, -3, []],
  ['round corners become sharp', rounded, -3, [14 * 4]],
  ['a half disc keeps its corners', halfDisc, -2, [9 * Math.acos(2 / 3) - 2 * Math.sqrt(5)]],
  ['a notch fills up', notched, 3, [26 * 16]],
  ['a narrow neck parts', dumbbell, -1.5, [36, 36]],
])('%s', (_, ents, d, areas) => {
  // Comparing the whole list also checks the number of regions, so a stray sliver would fail.
  const made = arrange(offsetEnts(ents, ents, d)).regions.map(region => region.area);
  expect(made).toEqual(areas.map(area => expect.closeTo(area, 6)));
});

test('an outline of curves from another program', () => {
  // About 0.5523, the usual handle length for drawing a quarter of a unit circle as a cubic Bézier
  // curve.
  const k = (4 / 3) * Math.tan(Math.PI / 8);
  const quarter = (turn: number): SketchEntity => {
    const [x, y] = [Math.cos(turn) * 10, Math.sin(turn) * 10];
    const pts: Vec2[] = [[x, y], [x - k * y, y + k * x], [-y + k * x, x + k * y], [-y, x]]; // biome-ignore format: points
    return { id: `${turn}`, t: 'spline2', pts, knots: [0, 0, 0, 0, 1, 1, 1, 1] };
  };
  const disc = [0, 1, 2, 3].map(n => quarter((n * Math.PI) / 2));
  // Radius 10 grows to 12, hence 144π; the curves only approximate circles, so the ratio may be
  // off by 0.005.
  const [around] = buildLoops(offsetEnts([], chainFrom(disc, disc[2]), 2));
  expect(around.area / (Math.PI * 144)).toBeCloseTo(1, 2);
});

test('single curves and open runs move to their left or grow', () => {
  const moved = (e: SketchEntity, d: number) => offsetEnts([], [e], d);
  expect(moved({ ...line([0, 0], [9, 0]), layer: 'x' }, 2)).toMatchObject([
    { a: [0, 2], b: [9, 2], layer: 'x' },
  ]);
  expect(moved(arc([0, 0], 5, 0, 90), -2)).toMatchObject([{ r: 3 }]);
  const flat: SketchEntity = {
    id: 's',
    t: 'spline',
    pts: [
      [0, 0],
      [5, 0],
      [9, 0],
    ],
  };
  expect(moved(flat, 2)).toMatchObject([
    {
      pts: [
        [0, -2],
        [5, -2],
        [9, -2],
      ],
    },
  ]);
  expect(moved({ id: 'p', t: 'point', p: [0, 0] }, 2)).toEqual([]);

  const bend = [line([0, 0], [8, 0]), arc([8, 2], 2, -90, 0), line([10, 2], [10, 9])];
  // The run turns left, so moving left shrinks the arc from 2 to 1.
  expect(offsetEnts([], bend, 1)).toMatchObject([{ b: [8, 1] }, { c: [8, 2], r: 1 }, { a: [9, 2] }]);
  // The arc would get a radius of −1 and is dropped; the lines at y = 3 and x = 7 then meet in (7,
  // 3).
  expect(offsetEnts([], bend, 3)).toMatchObject([{ b: [7, 3] }, { a: [7, 3], b: [7, 9] }]);
});

/** The noise that solving leaves in lines which a slot makes parallel. */
const noise = [0, 1e-15, -1e-14, 3e-12, -1e-9, 1e-8];

test('no curve is moved to where sides would meet that are parallel but for the last digits', () => {
  for (const e of noise) {
    const groove = [
      line([0, -1.5], [18, -1.5 + e]),
      arc([18, 0], 1.5, -90, 90),
      line([18, 1.5], [0, 1.5 - e]),
    ];
    // The arc vanishes and the sides pass each other, to about y = 3 and y = −3, so nothing is
    // left.
    expect(offsetEnts([], groove, 4.5)).toEqual([]);
    const [lower, , upper] = groove as LineEntity[];
    expect([chamferCorner2(lower, upper, 2, 4), filletCorner(lower, upper, 2)]).toEqual([null, null]);
  }
});

test('a corner of almost no angle is cut off, not drawn out for kilometres', () => {
  const fan = [line([20, 0], [0, 0]), line([0, 0], [20, 1e-4])];
  // The moved lines would meet some 800 000 away. A line from about (0, 2) to (0, −2) joins them
  // instead, making three lines with six ends.
  const ends = (offsetEnts([], fan, -2) as LineEntity[]).flatMap(({ a, b }) => [a, b]);
  expect(ends).toHaveLength(6);
  for (const [x, y] of ends) expect(Math.hypot(x, y)).toBeLessThan(25);
});
