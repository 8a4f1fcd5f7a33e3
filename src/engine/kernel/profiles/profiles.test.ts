import { beforeAll, describe, expect, test } from 'vitest';
import { arrange } from '../../arrange';
import type { SketchEntity, Vec2 } from '../../sketchcore';
import { area, bounds, edgesOf, facesOf, isValid, lengthOf } from '../occt';
import { loadKernel } from '../occt/node';
import { ORIGIN_PLANES } from '../planes';
import { regenerate } from '../regenerate';
import type { BuiltSketch } from '../types';
import * as P from '.';
import '../features';
import { loadFontFiles } from './node';

beforeAll(loadKernel);

const built = (...entities: object[]): BuiltSketch => {
  const drawn = entities.map((e, i) => ({ id: `e${i}`, ...e })) as SketchEntity[];
  return {
    feature: { id: 's', type: 'sketch', plane: 'XY', entities: drawn, constraints: [] },
    plane: ORIGIN_PLANES.XY,
    regions: arrange(drawn).regions,
  };
};
const line = (a: Vec2, b: Vec2) => ({ t: 'line', a, b });
const circle = (r: number) => ({ t: 'circle', c: [0, 0], r });
const oblong = { t: 'rect', a: [0, 0], b: [20, 10] };
const { PI } = Math;

describe('text', () => {
  const label: any = {
    id: 's',
    type: 'sketch',
    entities: [{ id: 't', t: 'text', text: 'HO', p: [0, 0] }],
  };
  const textAreas = () => regenerate([label]).sketches.s.regions.length;

  test('has areas as soon as the fonts are there', async () => {
    expect(textAreas()).toBe(0);
    await loadFontFiles();
    expect(textAreas()).toBe(3); // the H, the O, and what the O encloses
  });

  test('signs that the font lacks are named by their sketch', () => {
    const said = (text: string) =>
      regenerate([{ ...label, entities: [{ id: 't', t: 'text', text, p: [0, 0] }] }]).warnings.s;
    expect([said('电机 7号'), said('Größe\n№ 7 ⌀ Ω я')]).toEqual([
      expect.stringContaining('no 电 机 号'),
      undefined,
    ]);
  });

  // From the tables of the font files: units of 1/2048 of the size.
  test.each<[string, string, boolean, number, number]>([
    ['DejaVu Sans', 'H', false, 201, 1339],
    ['DejaVu Sans', 'H', true, 188, 1526],
    ['DejaVu Serif', 'H', true, 113, 1673],
    ['DejaVu Serif', 'H', false, 113, 1673],
    ['Unknown', 'H', false, 201, 1339],
  ])('%s %s, bold %s', (font, text, bold, left, right) => {
    const points = P.textOutlines(text, 20.48, font, bold).flat();
    const [xs, ys] = [0, 1].map(i => points.map(p => p[i]));
    const extents = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
    expect(extents).toEqual([left / 100, right / 100, 0, 14.93].map(v => expect.closeTo(v, 2)));
  });

  test('letters are set closer where their shapes allow it', () => {
    const width = (text: string) =>
      Math.max(
        ...P.textOutlines(text, 20.48)
          .flat()
          .map(p => p[0]),
      );
    expect(width('AV')).toBeCloseTo(14.01 - 1.31 + width('V'), 2);
  });
});

describe('drawings', () => {
  test('curves stay curves', () => {
    const ellipse = { t: 'ellipse', c: [1, 2], rx: 2, ry: 5 };
    const { regions } = built(ellipse);
    const face = P.regionDrawing(regions[0]);
    expect([edgesOf(face).length, area(face)]).toEqual([1, expect.closeTo(10 * PI, 6)]);
    expect(bounds(face)[1]).toEqual([3, 7, 0].map(v => expect.closeTo(v, 4)));
    const [chain] = P.sketchChains(built(ellipse));
    expect(edgesOf(P.chainDrawing(chain))).toHaveLength(1);
    const almostRound = built({ t: 'arc', c: [0, 0], r: 5, a0: 0, a1: 2 * PI - 1e-5 });
    expect(area(P.regionDrawing(almostRound.regions[0]))).toBeCloseTo(25 * PI, 6);
  });

  test('holes are cut out, whichever way they were drawn', () => {
    const corners: Vec2[] = [[2, 2], [2, 5], [5, 5], [5, 2]]; // biome-ignore format: a square
    const square = corners.map((p, i) => line(p, corners[(i + 1) % 4]));
    const { regions } = built(oblong, ...square, { t: 'circle', c: [12, 5], r: 1 });
    const ring = regions.find(r => r.holes.length === 2)!;
    expect(area(P.regionDrawing(ring))).toBeCloseTo(200 - 9 - PI, 6);
    expect(P.regionWires(ring, ORIGIN_PLANES.XZ).holes.map(lengthOf).sort()).toEqual(
      [12, 2 * PI].map(v => expect.closeTo(v, 6)),
    );
  });
});

describe('chains', () => {
  const sketch = built(circle(1), line([20, 0], [30, 0]), line([30, 0], [30, 10]), {
    ...line([0, 0], [9, 99]),
    cons: true,
  });

  test.each<[string | null, string[]]>([
    ['e0', ['e0']],
    ['e2', ['e1', 'e2']],
    ['e3', ['e1', 'e2']], // construction lines are in no chain
    [null, ['e1', 'e2']],
  ])('%s gives %j', (entity, ids) => expect(P.pickChain(sketch, entity).ids).toEqual(ids));

  test('a deleted curve is not replaced by another one', () => {
    expect(() => P.pickChain(sketch, 'gone')).toThrow('Curve not found');
    expect(P.pickChain(built(line([0, 0], [5, 0])), 'gone').ids).toEqual(['e0']);
  });

  test('a curve in space is one smooth edge, or straight ones where it jumps', () => {
    const curve = (pts: number[][]) => built({ t: 'curve3', pts });
    const wire = (s: BuiltSketch) => P.chainWire(s, P.pickChain(s, 'e0'));
    expect(edgesOf(wire(curve([[0, 0, 0], [0, 0, 5], [2, 0, 9], [5, 3, 12]])))).toHaveLength(1); // biome-ignore format: points
    const round = Array.from({ length: 37 }, (_, i) => [Math.cos((PI * i) / 18), Math.sin((PI * i) / 18), 0]);
    const ring = wire(built({ t: 'curve3', pts: round, closed: true }));
    expect([edgesOf(ring).length, lengthOf(ring)]).toEqual([1, expect.closeTo(2 * PI, 3)]);
    expect(() => P.pickChain(curve([[0, 0, 0], [1, 0, 0]]))).toThrow('The sketch has no curves'); // biome-ignore format: points
    expect(() => P.profileOf(built(), {})).toThrow('The sketch is empty');
  });
});

describe('thin walls', () => {
  const slot = [
    line([0, 0], [10, 0]),
    { t: 'arc', c: [10, 3], r: 3, a0: -PI / 2, a1: PI / 2 },
    line([10, 6], [0, 6]),
    { t: 'arc', c: [0, 3], r: 3, a0: PI / 2, a1: (3 * PI) / 2 },
  ];
  const corner = [line([0, 0], [10, 0]), line([10, 0], [10, 10])];
  test.each<[string, object[], P.ThinWall, number]>([
    ['centred', [oblong], { t: 2, loc: 'center' }, 22 * 12 - 18 * 8],
    ['outside', [oblong], { t: 2 }, 24 * 14 - 200],
    ['inside', [oblong], { t: -2, loc: 'side2' }, 200 - 16 * 6],
    ['inside arcs', slot, { t: 1, loc: 'side2' }, 20 + 5 * PI],
    ['around an outline and its hole', [circle(5), circle(2)], { t: 1 }, 11 * PI + 5 * PI],
    ['left of an open line', corner, { t: 1 }, 19],
    ['right of it', corner, { t: 1, loc: 'side2' }, 21],
    [
      'inside a bend too tight for it',
      [line([0, 0], [9, 0]), line([9, 0], [10, 1]), line([10, 1], [10, 10])],
      { t: 3 },
      50.5,
    ],
    [
      'around an end much narrower than it is thick',
      [line([0, 0], [20, 0]), line([20, 0], [20, 1]), line([20, 1], [0, 1])],
      { t: 3 },
      92,
    ],
    [
      'along a curve that begins upright',
      [
        {
          t: 'curve3',
          pts: [
            [0, 0, 0],
            [0, 0, 5],
            [9, 0, 9],
          ],
        },
      ],
      { t: 1, chain: 'e0' },
      9,
    ],
    ['along a chain', [oblong, ...corner], { t: 1, chain: 'e0', loc: 'side2' }, 200 - 18 * 8],
  ])('%s', (_, entities, thin, wanted) => {
    const sketch = built(...entities);
    const walls = P.thinDrawings(sketch, thin.chain ? [] : sketch.regions.filter(r => !(r.depth % 2)), thin);
    expect(walls.reduce((sum, wall) => sum + area(wall), 0)).toBeCloseTo(wanted, 6);
    expect(walls.every(wall => facesOf(wall).length === 1 && isValid(wall))).toBe(true);
  });

  const along = (...entities: object[]) => [
    ...entities,
    { t: 'arc', c: [10, 5], r: 5, a0: -PI / 2, a1: PI / 2 },
  ];
  test.each<[string, object[], P.ThinWall, number, number]>([
    ['an arc', along(), { t: 2, loc: 'side2' }, 4, 12 * PI],
    ['an arc, inside', along(), { t: 2 }, 4, 8 * PI],
    ['lines with a corner, and an arc', along(line([0, -10], [0, 0]), line([0, 0], [10, 0])), { t: 2, loc: 'center' }, 8, 40 + 10 * PI], // biome-ignore format: a row
    ['a spline', [{ t: 'spline', pts: [[0, 0], [10, 5], [20, -5], [40, 0]] }], { t: 2 }, 8, 93.983], // biome-ignore format: a row
  ])('one side for each curve along %s', (_, entities, thin, sides, wanted) => {
    const [wall] = P.thinDrawings(built(...entities), [], { ...thin, curved: true });
    expect([edgesOf(wall).length, area(wall)]).toEqual([sides, expect.closeTo(wanted, 3)]);
  });

  test('a sharp corner is drawn out to five times the thickness at most', () => {
    const hairpin = built(line([0, 0], [100, 0]), line([100, 0], [0, 1]));
    const [wall] = P.thinDrawings(hairpin, [], { t: 1, loc: 'side2' });
    expect(bounds(wall)[1][0]).toBeCloseTo(105, 2);
  });

  test.each<[string, object[], P.ThinWall]>([
    ['Wall Thickness is zero', [oblong], {}],
    ['No profiles to thin extrude', [], { t: 1 }],
    ['The wall is too thick for this outline', [circle(1)], { t: 1, loc: 'side2' }],
  ])('%s', (message, entities, thin) => {
    const sketch = built(...entities);
    expect(() => P.thinDrawings(sketch, sketch.regions, thin)).toThrow(message);
  });
});
