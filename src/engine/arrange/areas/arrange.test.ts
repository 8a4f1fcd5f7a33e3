import { describe, expect, test } from 'vitest';
import { dice } from '../../../base/dice.test-kit';
import { polar } from '../../../base/vec2';
import type { SketchEntity, Vec2 } from '../../sketchcore';
import { setTextOutliner } from '../../sketchcore';
import { arrange, arrangeAgain, defaultFaces, regionHas } from '..';

const line = (a: Vec2, b: Vec2, id = 'l'): SketchEntity => ({ id, t: 'line', a, b });
const circle = (c: Vec2, r: number, id = 'c'): SketchEntity => ({ id, t: 'circle', c, r });
const rect = (a: Vec2, b: Vec2, id = 'r'): SketchEntity => ({ id, t: 'rect', a, b });
const disc = (r: number) => Math.PI * r * r;

const areas = (entities: SketchEntity[]) => arrange(entities).regions.map(r => r.area);
const expectAreas = (entities: SketchEntity[], wanted: number[]) => {
  const found = areas(entities);
  expect(found).toHaveLength(wanted.length);
  found.forEach((area, i) => {
    expect(Math.abs(area / wanted[i] - 1)).toBeLessThan(2e-4);
  });
};

// The part that two circles of radius 10 share when their centres are 10 apart.
const lens = 2 * 100 * Math.acos(0.5) - 5 * Math.sqrt(300);
// The cap that the line y = 6 cuts off a circle of radius 10.
const cap = 100 * Math.acos(0.6) - 6 * 8;

test.each<[string, SketchEntity[], number[]]>([
  ['nothing closed', [line([0, 0], [10, 0]), line([10, 0], [10, 10])], []],
  [
    'two circles across each other',
    [circle([0, 0], 10), circle([10, 0], 10)],
    [disc(10) - lens, disc(10) - lens, lens],
  ],
  ['a line across a circle', [circle([0, 0], 10), line([-20, 6], [20, 6])], [disc(10) - cap, cap]],
  ['circles that touch from outside', [circle([0, 0], 10), circle([15, 0], 5)], [disc(10), disc(5)]],
  ['circles that touch from inside', [circle([0, 0], 10), circle([5, 0], 5)], [disc(10) - disc(5), disc(5)]],
  ['a tangent line', [circle([0, 0], 10), line([-20, 10], [20, 10])], [disc(10)]],
  [
    'a circle in a corner it touches',
    [circle([5, 5], 5), rect([0, 0], [30, 20])],
    [600 - 25 + disc(5) / 4 - disc(5), disc(5), 25 - disc(5) / 4],
  ],
  ['a line that ends on a circle from outside', [circle([0, 0], 10), line([10, 0], [20, 0])], [disc(10)]],
  ['the same circle twice', [circle([0, 0], 10), circle([0, 0], 10, 'd')], [disc(10)]],
  ['a line along a side', [rect([0, 0], [30, 20]), line([5, 0], [50, 0])], [600]],
  [
    'an arc on a circle',
    [circle([0, 0], 10), { id: 'a', t: 'arc', c: [0, 0], r: 10, a0: 1, a1: 2 }],
    [disc(10)],
  ],
  ['construction lines', [rect([0, 0], [30, 20]), { ...line([10, -5], [10, 25]), cons: true }], [600]],
  [
    'a bridge between two rectangles',
    [rect([0, 0], [30, 20]), rect([10, 5], [20, 15]), line([0, 10], [10, 10])],
    [500, 100],
  ],
  [
    'a spline across a line',
    [
      {
        id: 's',
        t: 'spline',
        pts: [
          [0, 0],
          [10, 10],
          [20, 0],
        ],
      },
      line([-5, 0], [25, 0]),
    ],
    [350 / 3],
  ],
])('areas of %s', (_, entities, wanted) => {
  expectAreas(entities, wanted);
});

test('a curve that touches a circle, near enough, neither opens it nor becomes a part of it', () => {
  const d = dice(5);
  for (let i = 0; i < 1500; i++) {
    const [r, way, c]: [number, number, Vec2] = [d.between(1, 20), d.between(0, 6), [d.between(-9, 9), 2]];
    const foot = polar(c, r + d.between(-1e-4, 1e-4), way);
    const [a, b] = [d.between(1, 80), -d.between(1, 80)].map(far => polar(foot, far, way + Math.PI / 2));
    const touching: SketchEntity[] = d.pick([
      [line(a, b)],
      [line(a, foot), line(foot, b, 'm')],
      [{ id: 'l', t: 'spline', pts: [a, foot, b] }],
    ]);
    const { regions } = arrange([rect([-60, -60], [60, 60]), circle(c, r), ...touching]);
    const inside = regions.filter(region => regionHas(region, polar(c, -0.9 * r, way)));
    expect(inside.map(({ area }) => Math.abs(area / disc(r) - 1) < 0.01)).toEqual([true]);
  }
});

test('a circle alone keeps its true form', () => {
  const [region] = arrange([circle([3, 4], 5)]).regions;
  expect(region.outer).toMatchObject({ kind: 'circle', c: [3, 4], r: 5, id: 'c' });
  expect(region.area).toBeCloseTo(disc(5), 9);
  expect(Math.hypot(region.pt![0] - 3, region.pt![1] - 4)).toBeLessThan(0.5);
});

test('a stray line leaves the sides it had cut whole', () => {
  const [region, ...others] = arrange([
    rect([0, 0], [30, 20]),
    line([15, 0], [12, 9]),
    line([30, 7], [40, 7]),
  ]).regions;
  expect(others).toEqual([]);
  const sides = region.outer.kind === 'path' ? region.outer.segs : [];
  expect(sides.map(s => Math.hypot(s.p1[0] - s.p0[0], s.p1[1] - s.p0[1])).sort()).toEqual([20, 20, 30, 30]);
  const [cut] = arrange([circle([0, 0], 10), line([0, 0], [-20, 1]), line([0, 10], [0, 3])]).regions;
  expect(cut.outer.kind).toBe('circle');
});

test('pieces come with their exact curves, in the direction of travel', () => {
  const half = arrange([circle([0, 0], 10), line([-20, 0], [20, 0], 'd')]).regions.find(r => r.pt![1] < 0)!;
  const segs = half.outer.kind === 'path' ? half.outer.segs : [];
  const arc = segs.find(s => s.t === 'arc')!;
  expect(segs.map(s => s.t).sort()).toEqual(['arc', 'line']);
  expect(arc).toMatchObject({ id: 'c', rev: false, e: { r: 10 } });
  expect(arc.t === 'arc' && [arc.e.a0, arc.e.a1].map(a => a / Math.PI)).toEqual([
    expect.closeTo(1, 9),
    expect.closeTo(2, 9),
  ]);
  segs.forEach((s, i) => {
    expect(s.p1).toBe(segs[(i + 1) % segs.length].p0);
  });
});

describe('nesting', () => {
  const rings = [10, 30, 20].map((r, i) => circle([1, 2], r, `c${i}`));

  test('every other ring is solid unless chosen otherwise', () => {
    const arr = arrange(rings);
    expect(arr.regions.map(r => [r.depth, Math.round(r.area / Math.PI)])).toEqual([
      [0, 500],
      [1, 300],
      [2, 100],
    ]);
    expect(defaultFaces(arr)).toEqual([0, 2]);
    for (const region of arr.regions)
      expect(arr.regions.filter(r => regionHas(r, region.pt!))).toEqual([region]);
  });

  test('an island in one of two neighbouring faces is a hole of that one', () => {
    const { regions } = arrange([rect([0, 0], [40, 20]), line([20, 0], [20, 20]), circle([30, 10], 5)]);
    expect(regions.map(r => [r.depth, r.holes.length])).toEqual([
      [0, 0],
      [0, 1],
      [1, 0],
    ]);
  });

  test('the outlines of one text nest and never cut each other, even where they overlap', () => {
    const box = (x: number, s: number): Vec2[] => [
      [x, 0],
      [x + s, 0],
      [x + s, s],
      [x, s],
    ];
    setTextOutliner(() => [box(0, 10), box(3, 4).map(([x, y]): Vec2 => [x, y + 3]), box(9, 10)]);
    const { regions } = arrange([{ id: 't', t: 'text', p: [0, 0], text: 'o' }]);
    expect(regions.map(r => r.area).sort((a, b) => a - b)).toEqual([16, 84, 100]);
  });
});

test('a grid of crossing lines has every cell, in the order of the lines', () => {
  const lines = Array.from({ length: 21 }, (_, i) => [line([i, -1], [i, 21]), line([-1, i], [21, i])]).flat();
  const { regions, H, hFace } = arrange(lines);
  expect(regions).toHaveLength(400);
  for (const region of regions) expect(region.area).toBeCloseTo(1, 9);
  H.forEach((h, i) => {
    if (hFace[i] >= 0) expect(regions[hFace[i]].outer.pts).toContainEqual(h.pts[0]);
  });
});

test('points so far out that numbers have no last digit left do not hold it up', () => {
  const far = 3e16;
  const corners: Vec2[] = [[0, 0], [far, 0], [far, far], [0, far]]; // biome-ignore format: a list
  const sides = corners.map((a, i): SketchEntity => ({ id: `${i}`, t: 'line', a, b: corners[(i + 1) % 4] }));
  expect(arrange(sides).regions).toHaveLength(1);
});

test('corners in the very middle of a cell are one corner', () => {
  const corners: Vec2[] = [[0, 0], [25, 0], [4.375, 8.992184106211349]]; // biome-ignore format: a list
  expect(areas(corners.map((a, i) => line(a, [...corners[(i + 1) % 3]], `${i}`)))).toEqual([
    expect.closeTo(112.402, 3),
  ]);
});

test('the point inside an area is not on a hole that a level line just touches', () => {
  for (const r of [2.5, 5, 7.5]) {
    const [plate] = arrange([rect([0, 0], [20, 20]), circle([10, 10], r)]).regions;
    expect(Math.hypot(plate.pt![0] - 10, plate.pt![1] - 10)).toBeGreaterThan(r + 0.1);
  }
});

test('curves that did not change are not cut again', () => {
  const plate = (r: number): SketchEntity[] => [
    { id: 'r', t: 'rect', a: [0, 0], b: [40, 30] },
    { id: 'e', t: 'ellipse', c: [20, 15], rx: r, ry: 3, rot: 0 },
  ];
  const first = arrange(plate(5));
  expect(arrangeAgain(plate(5), first)).toBe(first);
  expect(arrangeAgain(plate(6), first).regions[1].area).toBeCloseTo(18 * Math.PI, 1);
  expect(arrangeAgain(plate(5).slice(1), first).regions).toHaveLength(1);
});
