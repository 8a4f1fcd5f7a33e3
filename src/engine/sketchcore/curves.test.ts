/*
 * Checks curve polylines and text outlines against shapes whose points can be worked out by hand,
 * and knot splines against fixed reference values. Point counts are asserted too, so a change of
 * sampling density fails here. The text tests replace the outliner for the whole module and do not
 * restore it. Their order therefore matters: the first one expects no outlines before it has set
 * an outliner.
 */
import { expect, test } from 'vitest';
import {
  arcSweep,
  bez,
  bsplinePoly,
  conicPoly,
  polyOf,
  refreshTextPaths,
  setTextOutliner,
  splineSpans,
  textPolys,
} from '.';
import type { SketchEntity, TextEntity, Vec2 } from '.';

const square = (size: number): Vec2[] => [
  [0, 0],
  [size, 0],
  [size, size],
  [0, size],
];

test('a conic with the shape value of a quarter circle lies on the circle', () => {
  // This `rho` gives the apex the weight rho / (1 - rho) = 0.4142 / 0.5858 = 0.7071, the cosine of
  // 45°, which makes the conic an exact quarter circle.
  const pts = conicPoly({ id: 'c', t: 'conic', a: [1, 0], b: [0, 1], apex: [1, 1], rho: Math.SQRT2 - 1 });
  expect(pts).toHaveLength(49);
  for (const [x, y] of pts) expect(Math.hypot(x, y)).toBeCloseTo(1, 12);
});

test('a conic without a shape value is a parabola', () => {
  // The default `rho` of 0.5 gives weight 1, so x = 2t - 1 and y = (1 - 2t)², which is x².
  const mid = conicPoly({ id: 'c', t: 'conic', a: [-1, 1], b: [1, 1], apex: [0, -1] }, 4);
  for (const [x, y] of mid) expect(y).toBeCloseTo(x * x, 12);
});

test('a spline runs through its points with one direction on both sides of each', () => {
  const pts: Vec2[] = [
    [0, 0],
    [10, 5],
    [20, 0],
    [30, 9],
  ];
  for (const closed of [false, true]) {
    const spans = splineSpans({ pts, closed });
    expect(spans).toHaveLength(closed ? 4 : 3);
    spans.forEach((span, i) => {
      expect(bez(...span, 0)).toEqual(pts[i]);
      const next = spans[i + 1];
      // The last span has no successor in the list, so the joint where a closed spline wraps round
      // is not compared.
      if (!next) return;
      expect(next[1][0] - next[0][0]).toBeCloseTo(span[3][0] - span[2][0], 12);
      expect(next[1][1] - next[0][1]).toBeCloseTo(span[3][1] - span[2][1], 12);
    });
  }
  // The end tangents take the whole step to the neighbour.
  expect(splineSpans({ pts })[0][1][0]).toBeCloseTo(10 / 3, 12);
});

// As an independent library of B-splines evaluates them.
test.each<[string, number[], Vec2, Vec2]>([
  ['one Bezier curve', [0, 0, 0, 0, 1, 1, 1, 1], [3.125, 7.25], [10, 10]],
  ['uneven', [0, 0, 0, 0, 1, 5, 9, 9, 9, 9], [9.0895, 8.9901], [20, 0]],
  ['of the second degree', [0, 0, 0, 1, 2, 3, 3, 3], [5, 9.5], [14, 4]],
  ['loose at its ends', [0, 1, 2, 3, 4, 5, 6, 7, 8, 9], [7.4792, 9.7917], [14.3333, 4.3333]],
])('control points with knots: %s', (_, knots, middle, end) => {
  const degree = knots[1] === 0 && knots[3] !== 0 ? 2 : 3;
  // The knot count fixes the number of control points: 8 knots take 4 points at degree 3 but 5 at
  // degree 2.
  const pts = ([[0, 0], [0, 6], [5, 10], [10, 10], [14, 4], [20, 0]] as Vec2[]).slice(0, knots.length - degree - 1); // biome-ignore format: points
  const curve = polyOf({ id: 's', t: 'spline2', pts, knots });
  // The reference point has to fall on a sample, not just between two. For the single Bezier it is
  // t = 0.5, the eighth of 16 steps.
  const off = Math.min(...curve.map(p => Math.hypot(p[0] - middle[0], p[1] - middle[1])));
  expect(off).toBeLessThan(0.001);
  // Loose end knots stop the curve at (14.3333, 4.3333), short of its last control point (20, 0).
  expect(curve[curve.length - 1]).toEqual(end.map(value => expect.closeTo(value, 3)));
});

test('an open control-point spline starts and ends on its control points, a closed one meets none', () => {
  const pts: Vec2[] = [
    [0.1, 0.7],
    [10, 0],
    [5, 9.3],
  ];
  const open = bsplinePoly(pts);
  // Doubling both end points twice over makes 7 control points and 4 spans, so 4 · 12 + 1 points;
  // closed, 3 spans give 37.
  expect(open).toHaveLength(49);
  expect([open[0], open[48]]).toEqual([pts[0], pts[2]]);
  const closed = bsplinePoly(pts, true);
  expect(closed).toHaveLength(37);
  for (const q of closed)
    for (const p of pts) expect(Math.hypot(p[0] - q[0], p[1] - q[1])).toBeGreaterThan(1);
});

// A full turn has 72 pieces. The arc from 6 to 0.5 sweeps 0.783, or 8.98 pieces, rounded up to 9
// and so 10 points.
test.each<[string, number, number, number, number]>([
  ['equal angles mean a full turn', 1, 1, 2 * Math.PI, 73],
  ['a short arc keeps eight pieces', 0, Math.PI / 8, Math.PI / 8, 9],
  ['an arc over the zero angle', 6, 0.5, 2 * Math.PI - 5.5, 10],
])('arcs: %s', (_, a0, a1, sweep, count) => {
  const arc = { id: 'a', t: 'arc', c: [2, 3], r: 5, a0, a1 } as const;
  expect(arcSweep(arc)).toBeCloseTo(sweep, 12);
  const pts = polyOf(arc as unknown as SketchEntity);
  expect(pts).toHaveLength(count);
  for (const [x, y] of pts) expect(Math.hypot(x - 2, y - 3)).toBeCloseTo(5, 12);
});

test('texts', () => {
  const text: TextEntity = { id: 't', t: 'text', p: [100, 50], text: 'ab', size: 10 };
  expect(textPolys(text)).toEqual([]);

  // Every character is a square of 5 mm, and the one that the font cannot draw fails.
  let calls = 0;
  setTextOutliner((chars, size) => {
    calls++;
    if (chars.includes('?')) throw new Error('no such glyph');
    return [...chars].map((_, i) => square(size / 2).map(([x, y]): Vec2 => [x + (i * size) / 2, y]));
  });

  // The second square spans 5 to 10 in x, so its far corner (10, 5) lands at (110, 55).
  expect(textPolys(text)[1][2]).toEqual([110, 55]);
  expect(textPolys({ ...text, angle: Math.PI / 2 })[1][2][0]).toBeCloseTo(95, 12);
  expect(textPolys({ ...text, mirror: true, flipv: true })[1][2]).toEqual([90, 45]);
  // Three placements cost one outliner call, so turning and mirroring must work on kept outlines.
  expect(calls).toBe(1);
  expect(textPolys({ ...text, text: '?' })).toEqual([]);

  const bar = textPolys({ ...text, italic: true, underline: true })[2];
  // Both edges have the same x range, so the bar is not slanted with the italic letters.
  expect(bar.map(([x]) => x - 100)).toEqual([0, 11.1, 11.1, 0].map(x => expect.closeTo(x, 9)));
  expect(bar.map(([, y]) => y - 50)).toEqual([-1.8, -1.8, -2.4, -2.4].map(y => expect.closeTo(y, 9)));

  // The second line stands at y = 38, 12 below the first for size 10, and its bar hangs 1.8 under
  // that.
  const lower = textPolys({ ...text, text: 'ab\nc', underline: true }).slice(-2);
  expect(lower.map(([p, q]) => [p, q].flat())).toEqual([
    [100, 38, 105, 38],
    [100, 36.2, 105, 36.2].map(v => expect.closeTo(v, 9)),
  ]);
});

test('a text follows its curve, stands on it, and piles up at its end', () => {
  setTextOutliner((_, size) => [square(size / 2)]);
  const text: TextEntity = { id: 't', t: 'text', p: [0, 0], text: 'a bcd', path: 'l' };
  const line: SketchEntity = { id: 'l', t: 'line', a: [7, 0], b: [7, 20] };
  refreshTextPaths([text, line]);
  const middles = textPolys(text).map(([p, , q]) => [(p[0] + q[0]) / 2, (p[1] + q[1]) / 2]);
  // The squares stand left of the upward line, at x = 7 - 2.5. The space draws nothing, and the
  // last letter, due at 23.5, is held at the line's end, 20.
  expect(middles).toEqual([2.5, 11.5, 17.5, 20].map(y => [4.5, y].map(v => expect.closeTo(v, 9))));
  // Without the line in the list the path is not found, and the text is outlined as one string
  // again.
  refreshTextPaths([text]);
  expect(text.pathPts).toBeNull();
  expect(textPolys(text)).toHaveLength(1);
});
