import { expect, test } from 'vitest';
import { arcSweep, type LineEntity, resize, type SketchConstraint, type SketchEntity, type Vec2 } from '..';

const line = (id: string, a: Vec2, b: Vec2): LineEntity => ({ id, t: 'line', a, b });
const con = (text: string, v?: number, mode?: 'h'): SketchConstraint => {
  const [t, ...refs] = text.split(' ');
  return {
    id: text,
    t: t as SketchConstraint['t'],
    refs: refs.map(r => ({ e: r.split('.')[0], k: r.split('.')[1] })),
    v,
    mode,
  };
};
const sides = ['ab', 'bc', 'cd', 'da'].map(([i, j]) => con(`coincident ${i}.b ${j}.a`));

test('a rectangle moves along with its corner', () => {
  const ents = [
    line('a', [5, 5], [25, 5]),
    line('b', [25, 5], [25, 15]),
    line('c', [25, 15], [5, 15]),
    line('d', [5, 15], [5, 5]),
  ];
  const level = ['horizontal a', 'horizontal c', 'vertical b', 'vertical d'].map(text => con(text));
  const offset = con('dist O.p a.a', 5, 'h');
  expect(resize(ents, [...sides, ...level, offset], new Map([[offset, 25]])).ok).toBe(true);
  expect([...ents[0].a, ...ents[1].b]).toEqual([25, 5, 45, 15].map(v => expect.closeTo(v, 4)));
});

/** Lines of 20 and 10 mm, round an arc of radius 5. */
const corner = (): SketchEntity[] => [
  line('a', [0, 0], [20, 0]),
  { id: 'r', t: 'arc', c: [20, 5], r: 5, a0: -Math.PI / 2, a1: 0 },
  line('b', [25, 5], [25, 15]),
];
const rounded = [
  'coincident a.a O.p',
  'coincident a.b r.s',
  'coincident r.e b.a',
  'tangent a r',
  'tangent r b',
]
  .concat('horizontal a', 'vertical b')
  .map(text => con(text));

test('a longer line leaves the arc at its end as it is', () => {
  const length = con('len a', 20);
  const ents = corner();
  expect(resize(ents, [...rounded, length], new Map([[length, 45]])).ok).toBe(true);
  expect(ents[1]).toMatchObject({
    c: [expect.closeTo(45, 4), expect.closeTo(5, 4)],
    r: expect.closeTo(5, 4),
  });
  expect(ents[2].b).toEqual([50, 15].map(v => expect.closeTo(v, 4)));
});

test('a size that ends a conflict is taken', () => {
  const fixed = { ...con('fix a'), vals: [0, 0, 40, 0] };
  const length = con('len a', 10);
  expect(resize([line('a', [0, 0], [40, 0])], [fixed, length], new Map([[length, 40]])).ok).toBe(true);
});

test('a rounded corner grows tenfold without turning over, or is refused', () => {
  const radius = con('rad r', 5);
  const ents = corner();
  expect(resize(ents, [...rounded, radius], new Map([[radius, 50]])).ok).toBe(true);
  expect(arcSweep(ents[1] as any)).toBeCloseTo(Math.PI / 2, 6);
  expect(ents[2].b[1]).toBeGreaterThan(ents[2].a[1]);

  // With its width given, a longer line would need an arc that loops round.
  const [length, width] = [con('len a', 20), con('dist O.p b.a', 25, 'h')];
  expect(resize(corner(), [...rounded, length, width], new Map([[length, 30]])).ok).toBe(false);
});
