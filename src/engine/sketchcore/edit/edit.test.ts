/*
 * Checks the sketch editing functions on small shapes whose results can be worked out by hand,
 * from crossings and nearest points through trimming, corners and touching circles to transforms.
 * The helpers below build plain entities, and the tests compare what the functions return with
 * literal points. Many shapes serve several expectations in a row, so the functions must leave
 * their arguments unchanged.
 */
import { expect, test } from 'vitest';
import {
  type ArcEntity,
  arc3,
  arcPts,
  breakAt,
  chainFrom,
  chamferCorner2,
  chamferCornerAngle,
  circle3,
  extendAt,
  filletCorner,
  intersectionsOn,
  type LineEntity,
  nearestOn,
  polyOf,
  reflectFn,
  rotateFn,
  type SketchEntity,
  setTextOutliner,
  tangentCircle2,
  tangentCircle3,
  textPolys,
  transformEnt,
  trimAt,
  type Vec2,
} from '..';

/**
 * `more` is spread last, for fields that few lines need, such as `cons` or `layer`.
 */
const line = (id: string, a: Vec2, b: Vec2, more = {}): LineEntity => ({ id, t: 'line', a, b, ...more });
const arc = (c: Vec2, r: number, a0: number, a1: number): ArcEntity => ({
  id: 'arc',
  t: 'arc',
  c,
  r,
  a0,
  a1,
});
const circle = (c: Vec2, r: number): SketchEntity => ({ id: 'circle', t: 'circle', c, r });
/**
 * Gives matchers rather than numbers, so it belongs only inside an expected value; computed points
 * differ from round ones in their last digits.
 */
const close = (values: number[]) => values.map(v => expect.closeTo(v, 9));

test('crossings are exact, and touching counts', () => {
  const level = line('l', [-9, 3], [9, 3]);
  // At height 3 a circle of radius 5 is √(25 − 9) = 4 wide on either side.
  expect(intersectionsOn(level, [circle([0, 0], 5)])).toEqual([close([-4, 3]), close([4, 3])]);
  // The chord of a sampled circle would pass by both of these.
  expect(intersectionsOn(level, [circle([0.1, 0], 3)])).toEqual([close([0.1, 3])]);
  // Just below the top the two crossings are only about 0.05 apart, and must not be taken for one.
  expect(intersectionsOn(line('l', [-9, 2.9999], [9, 2.9999]), [circle([0, 0], 3)])).toHaveLength(2);
  // The full circles cross at (3, 4) and (3, −4); the quarter arc reaches only the first.
  expect(intersectionsOn(arc([0, 0], 5, 0, Math.PI / 2), [circle([6, 0], 5)])).toEqual([close([3, 4])]);
  // A line lying along the other has no single crossing, and a point is no curve even where it
  // lies on the line.
  expect(intersectionsOn(level, [line('o', [0, 3], [5, 3]), { id: 'p', t: 'point', p: [1, 3] }])).toEqual([]);
  const ellipse: SketchEntity = { id: 'e', t: 'ellipse', c: [0, 0], rx: 5, ry: 4 };
  expect(intersectionsOn(line('v', [0, 0], [0, 9]), [ellipse])).toEqual([close([0, 4])]);
});

test('the nearest point of an arc is one of its ends where the arc does not reach', () => {
  const quarter = arc([0, 0], 5, 0, Math.PI / 2);
  expect(nearestOn(quarter, [6, 8])).toEqual(close([3, 4]));
  // The pick's angle lies outside the quarter, so the ends compete: (5, 0) is about 9.2 away, (0,
  // 5) about 14.3.
  expect(nearestOn(quarter, [3, -9])).toEqual(close([5, 0]));
  expect(nearestOn({ id: 'r', t: 'rect', a: [0, 0], b: [4, 2] }, [5, 1])).toEqual([4, 1]);
});

test('trimming takes away what lies between the crossings around the pick', () => {
  const bars = [
    line('3', [3, -1], [3, 1]),
    line('7', [7, -1], [7, 1]),
    line('c', [5, -1], [5, 1], { cons: true }),
  ];
  const own = line('own', [0, 0], [10, 0], { layer: 'cut' });
  const trimmed = (e: SketchEntity, pick: Vec2, others: SketchEntity[]) => {
    // `e` itself has to be in the list, because `trimAt` leaves it out of the cutters by identity,
    // not by id.
    const { remove, add } = trimAt([e, ...others], e, pick);
    expect(remove).toEqual([e.id]);
    expect(add.some(piece => piece.id === e.id)).toBe(false);
    return add;
  };
  // The cuts at 0.3 and 0.7 enclose the pick at 0.5, so the pieces from 0 to 0.3 and from 0.7 to 1
  // stay.
  expect(trimmed(own, [5, 0], bars)).toMatchObject([
    { a: [0, 0], b: close([3, 0]), layer: 'cut' },
    { a: close([7, 0]), b: [10, 0], layer: 'cut' },
  ]);
  // With no cut below the pick the lower bound stays 0, and no piece is made before it.
  expect(trimmed(own, [2, 0.1], bars)).toMatchObject([{ a: close([3, 0]), b: [10, 0] }]);
  // A touch at the very end is no cut, so the bounds stay 0 and 1 and the whole line goes.
  expect(trimmed(own, [5, 0], [line('end', [0, -1], [0, 1])])).toEqual([]);
  // The pick may lie a little past the end, where another line touches.
  const corner = line('corner', [10, 0], [10, 5]);
  // The pick is at 1.01. Were the touch at 1 kept as a cut, it would be the nearest one below, and
  // the whole line would stay.
  expect(trimmed(own, [10.1, 0], [...bars, corner])).toMatchObject([{ a: [0, 0], b: close([7, 0]) }]);

  const half = arc([0, 0], 5, 0, Math.PI);
  // The cut is halfway along, at (0, 5), and the pick lies before it, so only the second half
  // stays.
  const [left] = trimmed(half, [5, 1], [line('v', [0, 0], [0, 9])]) as ArcEntity[];
  expect([left.a0, left.a1]).toEqual(close([Math.PI / 2, Math.PI]));

  const axes = [line('x', [0, 0], [9, 0]), line('y', [0, 0], [0, 9])];
  // On a circle the cuts are angles, here 0 and π/2 around a pick at π/4. The rest starts at the
  // cut above the pick and runs round to the one below.
  const [rest] = trimmed(circle([0, 0], 5), [3, 3], axes) as ArcEntity[];
  expect(arcPts(rest)).toEqual({ s: close([0, 5]), e: close([5, 0]) });
  // One crossing cannot bound a part of a circle, so all of it goes.
  expect(trimmed(circle([0, 0], 5), [3, 3], axes.slice(1))).toEqual([]);
});

test('a line is extended to the next curve, and broken where one crosses it', () => {
  const own = line('own', [0, 0], [2, 0]);
  const guide = line('guide', [1.5, -1], [1.5, 1], { cons: true });
  const ents = [own, circle([10, 0], 3), line('behind', [-4, -1], [-4, 1]), guide];
  // The circle is met at 7 and at 13, and the nearer counts. The guide at 1.5 lies behind the
  // moving end.
  expect(extendAt(ents, own, [1.8, 0])).toEqual({ ...own, b: close([7, 0]) });
  expect(extendAt(ents, own, [0.2, 0])).toEqual({ ...own, a: close([-4, 0]) });
  expect(extendAt([own, guide], own, [2, 0])).toBeNull();

  // Unlike trimming, breaking also heeds construction lines: the guide is the only curve that
  // meets the line, at 0.75 of its length.
  expect(breakAt(ents, own, [0, 0])).toMatchObject([
    { b: close([1.5, 0]) },
    { a: close([1.5, 0]), b: [2, 0] },
  ]);
  // The crossing nearest to the pick is at the end, where nothing can be parted; the one at 1.5 is
  // not tried instead.
  expect(breakAt([...ents, line('end', [2, -1], [2, 1])], own, [1.9, 0])).toBeNull();
});

test('a run holds all that hangs together, but no construction lines', () => {
  const ents = [
    line('far', [20, 0], [30, 0]),
    line('2', [10, 0], [20, 0]),
    line('guide', [10, 0], [10, 9], { cons: true }),
    line('1', [0, 0], [10, 0]),
    line('apart', [20, 1], [30, 1]),
    circle([20, 0], 1),
  ];
  // The order is that of the run, not of the list. The circle is centred on a joint but does not
  // join in.
  expect(chainFrom(ents, ents[3]).map(e => e.id)).toEqual(['1', '2', 'far']);
  expect(chainFrom(ents, ents[5])).toEqual([ents[5]]);
});

test('corners are cut by two distances, by an angle, and rounded', () => {
  const [l1, l2] = [line('1', [10, 0], [0, 0]), line('2', [0, 0], [0, 8])];
  // A distance of 10 uses up the first line, which is allowed to shrink to a point; 10.1 is too
  // much.
  expect(chamferCorner2(l1, l2, 10, 3)).toMatchObject({
    l1: { id: '1', a: [10, 0], b: [10, 0] },
    l2: { id: '2', a: [0, 3] },
    add: { t: 'line', a: [10, 0], b: [0, 3] },
  });
  expect(chamferCorner2(l1, l2, 10.1, 3)).toBeNull();
  // The angle is measured from the first line: 2 · tan 60° = 2√3 along the second.
  expect(chamferCornerAngle(l1, l2, 2, 60)).toMatchObject({
    l1: { b: [2, 0] },
    l2: { a: close([0, 2 * Math.sqrt(3)]) },
  });
  // At 90° the cut would run parallel to the second line and never reach it.
  expect(chamferCornerAngle(l1, l2, 2, 90)).toBeNull();

  // Not yet touching: both are brought to where they would meet.
  const apart = line('3', [0, 1], [0, 8]);
  const round = filletCorner(line('1', [10, 0], [1, 0]), apart, 3)!;
  expect(round).toMatchObject({
    l1: { b: close([3, 0]) },
    l2: { a: close([0, 3]) },
    add: { c: close([3, 3]), r: 3 },
  });
  expect(arcPts(round.add as ArcEntity)).toEqual({ s: close([0, 3]), e: close([3, 0]) });
  // In a right angle a rounding takes its radius from both lines, and the second is only 8 long.
  expect(filletCorner(l1, l2, 8.1)).toBeNull();
  expect(filletCorner(l1, line('p', [0, 5], [9, 5]), 1)).toBeNull();
});

test('circles through points and along lines', () => {
  expect(circle3([5, 0], [0, 5], [-3, 4])).toEqual({ c: close([0, 0]), r: expect.closeTo(5, 9) });
  expect(circle3([0, 0], [1, 1], [2, 2])).toBeNull();
  for (const [s, e] of [
    [
      [5, 0],
      [-5, 0],
    ],
    [
      [-5, 0],
      [5, 0],
    ],
  ] as Vec2[][]) {
    const made = arc3(s, [0, -5], e)!;
    // Had the arc gone round the other way, the nearest point would be one of its ends at (±5, 0).
    expect(nearestOn({ id: '', ...made }, [0, -9])).toEqual(close([0, -5]));
  }
  const [x, y] = [line('x', [0, 0], [9, 0]), line('y', [0, 9], [0, 0])];
  const level = line('l', [9, 10], [0, 10]);
  // Between parallel lines the radius is half their distance, and the pick only settles how far
  // along the circle sits.
  expect(tangentCircle2(x, level, [3, 1])).toEqual({ c: close([3, 5]), r: 5 });
  expect(tangentCircle2(x, y, [-3, 5], 2)).toEqual({ c: close([-2, 2]), r: 2 });
  // Through the pick, on the near side of it: (r − 2)² + (r − 1)² = r² at r = 1 and 5.
  expect(tangentCircle2(x, y, [2, 1])).toEqual({ c: close([1, 1]), r: expect.closeTo(1, 9) });
  const hypotenuse = line('h', [4, 0], [0, 3]);
  // In this 3-4-5 triangle the inner circle has radius (3 + 4 − 5) / 2 = 1. A pick beyond the
  // hypotenuse gives the outer one, with (3 + 4 + 5) / 2 = 6.
  expect(tangentCircle3([x, y, hypotenuse], [1, 1])).toMatchObject({
    c: close([1, 1]),
    r: expect.closeTo(1, 9),
  });
  expect(tangentCircle3([x, y, hypotenuse], [7, 7])).toMatchObject({ c: close([6, 6]) });
});

test('every kind of curve is moved point by point', () => {
  // The outline has no symmetry, so a text that was turned but not mirrored would show.
  setTextOutliner(() => [
    [
      [0, 0],
      [5, 0],
      [5, 2],
      [1, 2],
    ],
  ]);
  const curves: SketchEntity[] = [
    line('l', [0, 0], [3, 1]),
    arc([1, 1], 2, 0.3, 2),
    { id: 'e', t: 'ellipse', c: [2, 0], rx: 3, ry: 1, rot: 0.4 },
    {
      id: 's',
      t: 'spline',
      pts: [
        [0, 0],
        [3, 3],
        [5, 0],
      ],
    },
    { id: 'k', t: 'conic', a: [0, 0], b: [4, 0], apex: [2, 5] },
    { id: 'g', t: 'polygon', c: [1, 2], r: 3, n: 5, rot: 0.2 },
    { id: 't', t: 'text', p: [3, 1], text: 'L', angle: 0.5 },
  ];
  // Sorting makes the comparison blind to the direction of a curve, which a reflection may
  // reverse.
  const sorted = (pts: Vec2[]) => pts.map(p => p.map(v => v.toFixed(6)).join()).sort();
  const outline = (e: SketchEntity) => (e.t === 'text' ? textPolys(e)[0] : polyOf(e));
  for (const [map, mirror] of [
    [rotateFn([1, 1], 0.7), false],
    [reflectFn([1, 0], [2, 5]), true],
  ] as const)
    for (const e of curves) {
      const before = structuredClone(e);
      const copy = transformEnt(e, map, mirror);
      expect(e).toEqual(before);
      expect(copy.id).not.toBe(e.id);
      // A closed curve may begin elsewhere: its points then fall between those of the original.
      const images = outline(e).map(map);
      // An ellipse is compared by distance, since its sampled points need not coincide; sets
      // ignore a corner that a polygon's outline repeats.
      if (e.t === 'ellipse')
        for (const p of images) expect(Math.hypot(...sub(nearestOn(copy, p)!, p))).toBeLessThan(0.01);
      else if (e.t === 'polygon') expect(new Set(sorted(outline(copy)))).toEqual(new Set(sorted(images)));
      else expect(sorted(outline(copy))).toEqual(sorted(images));
    }
  const turned = transformEnt({ id: 'r', t: 'rect', a: [0, 0], b: [4, 2] }, rotateFn([0, 0], Math.PI / 2));
  // The corner (4, 2) goes to (−2, 4); `a` and `b` are then the least and greatest corners again.
  expect(turned).toMatchObject({ a: close([-2, 0]), b: close([0, 4]) });
});

/**
 * Declared last, yet ready in time: the test bodies run only after the whole module has been
 * evaluated.
 */
const sub = (p: Vec2, q: Vec2): Vec2 => [p[0] - q[0], p[1] - q[1]];
