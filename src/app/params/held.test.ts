// Sketches whose parameters jump to sizes that may not be possible: each follows, or keeps its shape and says so.
import { beforeEach, expect, test } from 'vitest';
import { dice } from '../../base/dice.test-kit';
import { arrange } from '../../engine/arrange';
import type { SketchConstraint, SketchEntity, Vec2 } from '../../engine/sketchcore';
import { A } from '../state';
import { heldSizes } from './held';
import { evaluateParams } from './propagate';

type Sizes = Record<string, number>;

interface Outline {
  corners(sizes: Sizes): Vec2[];
  /** The parameter of each side that is dimensioned. */
  sides: Record<number, string>;
  upright?: boolean;
  area(sizes: Sizes): number;
  isPossible(sizes: Sizes): boolean;
}

/** The half perimeter, less each side. */
const heron = ({ a, b, c }: Sizes) => [0, a, b, c].map(side => (a + b + c) / 2 - side);

const OUTLINES: Record<string, Outline> = {
  triangle: {
    corners: ({ a, b, c }) => {
      const x = (a * a + c * c - b * b) / (2 * a);
      return [[0, 0], [a, 0], [x, Math.sqrt(c * c - x * x)]]; // biome-ignore format: a list
    },
    sides: { 0: 'a', 1: 'b', 2: 'c' },
    area: sizes => Math.sqrt(heron(sizes).reduce((all, part) => all * part)),
    isPossible: sizes => heron(sizes).every(part => part > 0),
  },
  'plate with a notch': {
    corners: ({ a, b, c }) => [[0, 0], [a, 0], [a, 9], [a - c, 9], [a - c, b], [0, b]], // biome-ignore format: a list
    sides: { 0: 'a', 1: 'h', 2: 'c', 5: 'b' },
    upright: true,
    area: ({ a, b, c }) => a * b - c * (b - 9),
    isPossible: ({ a, c }) => a > c, // a lower left side makes it a step
  },
};

function draw({ corners, sides, upright }: Outline, sizes: Sizes): void {
  const points = corners(sizes);
  const next = (i: number) => (i + 1) % points.length;
  const entities = points.map(
    (a, i): SketchEntity => ({ id: `e${i}`, t: 'line', a, b: [...points[next(i)]] }),
  );
  const joints = points.map((_, i) => [
    { e: `e${i}`, k: 'b' },
    { e: `e${next(i)}`, k: 'a' },
  ]);
  const constraints = [
    ...joints.map(refs => ({ t: 'coincident', refs })),
    ...entities.flatMap(({ id }, i) =>
      upright ? { t: i % 2 ? 'vertical' : 'horizontal', refs: [{ e: id }] } : [],
    ),
    ...Object.entries(sides).map(([i, expr]) => ({ t: 'len', refs: [{ e: `e${i}` }], v: sizes[expr], expr })),
  ].map((c, i) => ({ ...c, id: `${i}` })) as SketchConstraint[];
  A.params = Object.fromEntries(Object.entries(sizes).map(([name, v]) => [name, { expr: `${v}` }]));
  A.features = [{ id: 's', type: 'sketch', plane: 'XY', entities, constraints }];
}

const areas = () => arrange(A.features[0].entities!).regions.map(({ area }) => Math.round(area * 1e3) / 1e3);

beforeEach(() => void Object.assign(A, { units: 'mm', features: [] }));

test.each(Object.entries(OUTLINES))('a %s follows its parameters or keeps its shape', (_, outline) => {
  const { whole } = dice(7);
  const outcomes = new Set<boolean>();
  for (let i = 0; i < 40; i++) {
    const sizes = { a: whole(30, 40), b: whole(25, 40), c: whole(20, 28), h: 9 };
    draw(outline, sizes);
    const name = 'abc'[whole(0, 2)];
    const wanted = { ...sizes, [name]: whole(-5, 100) + 0.5 };
    A.params[name].expr = `${wanted[name as 'a']}`;
    evaluateParams();
    const follows = wanted[name as 'a'] > 0 && outline.isPossible(wanted);
    outcomes.add(follows);
    expect(areas()).toEqual([expect.closeTo(outline.area(follows ? wanted : sizes), 2)]);
    expect(heldSizes(A.features[0])).toMatch(
      follows ? /^$/ : `cannot take ${name} = ${wanted[name as 'a']} mm`,
    );
  }
  expect(outcomes.size).toBe(2);
});

test('a triangle that would lie flat keeps its shape, and takes the same number for another side', () => {
  draw(OUTLINES.triangle, { a: 28.5, b: 28.5, c: 8 });
  for (const [name, text] of [
    ['b', '20.5'],
    ['b', '28.5'],
    ['c', '20.5'],
  ]) {
    A.params[name].expr = text;
    evaluateParams();
  }
  expect(heldSizes(A.features[0])).toBe('');
  expect(areas()).toEqual([expect.closeTo(OUTLINES.triangle.area({ a: 28.5, b: 28.5, c: 20.5 }), 2)]);
  A.params.a.expr = '49';
  evaluateParams();
  expect(heldSizes(A.features[0])).toContain('cannot take a = 49 mm');
});

test('what a sketch could not take it takes once the other sizes allow it', () => {
  draw(OUTLINES.triangle, { a: 50, b: 40, c: 30 });
  A.params.c.expr = '95';
  evaluateParams();
  expect(heldSizes(A.features[0])).toBe(
    'The sketch cannot take c = 95 mm for the length of 30 mm — the last shape is kept',
  );
  A.params.b.expr = '60';
  evaluateParams();
  expect([areas()[0], heldSizes(A.features[0])]).toEqual([
    expect.closeTo(OUTLINES.triangle.area({ a: 50, b: 60, c: 95 }), 2),
    '',
  ]);
});
