import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../occt/node';
import { block, built } from '../built.test-kit';

beforeAll(loadKernel);

// A cube of 20, and a post of 10 x 10 x 30 at x = 100.
const parts = [
  { id: 'A', type: 'component', name: 'Base' },
  block('a', [-10, -10], [10, 10], 20),
  { id: 'B', type: 'component', name: 'Post' },
  block('b', [95, -5], [105, 5], 30),
];
const tops = {
  id: 'c',
  type: 'constraint',
  comp1: 'A',
  comp2: 'B',
  p1: [0, 0, 20],
  n1: [0, 0, 2],
  p2: [100, 0, 30],
  n2: [0, 0, 1],
};

// biome-ignore format: a table
test.each<[object, number[][]]>([
  [{ kind: 'align', offset: 2 }, [[95, -5, 22], [105, 5, 52]]],
  [{ kind: 'align', flip: true }, [[95, -5, -10], [105, 5, 20]]],
  [{ kind: 'tangent', offset: 1, p2: [105, 0, 15], n2: [1, 0, 0] }, [[-15, -5, 21], [15, 5, 31]]],
  [{ kind: 'center' }, [[-5, -5, -10], [5, 5, 20]]],
  [{ kind: 'angle', angle: 180, p2: [105, 0, 15], n2: [1, 0, 0] }, [[90, -5, 15], [120, 5, 25]]],
  [{ kind: 'width', p1: [10, 0, 9], n1: [1, 0, 0], p1b: [-10, 0, 9], p2: [105, 0, 0], p2b: [95, 0, 0], offset: 1 }, [[-4, -5, 0], [6, 5, 30]]],
  [{ kind: 'toString' }, [[95, -5, 0], [105, 5, 30]]],
])('the constraint %j', (fields, box) => {
  expect(built(...parts, { ...tops, ...fields }).boxes[1]).toEqual(box);
});

test('a constraint takes a rigid group along, and needs its component', () => {
  const third = [{ id: 'C', type: 'component' }, block('x', [200, 0], [210, 10], 10)];
  const lowCorner = (comps: string[]) =>
    built(...parts, ...third, { id: 'g', type: 'rigidgroup', comps }, { ...tops, kind: 'center' })
      .boxes[2][0];
  expect(lowCorner(['B', 'C'])).toEqual([100, 0, -10]);
  expect(lowCorner(['A', 'B', 'C'])).toEqual([200, 0, 0]);
  expect(() => built(...parts, { ...tops, comp2: 'gone' })).toThrow('Component 2 is missing');
});

test('a joint origin is shifted in its own turned frame', () => {
  const origin = (more: object) =>
    built({ id: 'o', type: 'jointorigin', p: [1, 1, 1], ox: 10, oz: 3, ...more }).points.o;
  expect(origin({}).p).toEqual([1, -9, 4]);
  expect(origin({ angle: 90, flip: true })).toMatchObject({ p: [11, expect.closeTo(1), 4], n: [0, 0, -1] });
});

test('a duplicate sits on its target as its source sits on its joint', () => {
  const joint = {
    id: 'j',
    type: 'joint',
    name: 'Pin',
    comp1: 'A',
    comp2: 'B',
    origin1: [0, 0, 20],
    origin2: [100, 0, 0],
    n1: [0, 0, 1],
  };
  const copy = {
    id: 'd',
    type: 'dupjoints',
    comp: 'B',
    targets: [{ point: [10, 0, 10], normal: [1, 0, 0] }],
  };
  const { boxes, bodies, comps, axes } = built(...parts, joint, copy);
  expect(boxes[2].flat()).toEqual([10, -5, 5, 40, 5, 15]);
  expect([bodies[2].key, comps.list[2].name]).toEqual(['d:0:b', 'Post (2)']);
  expect(axes['d:0']).toMatchObject({ name: 'Pin (2)', comp2: 'd:0', d: [1, 0, 0] });
});

test('a copy belongs to the part that was picked, also where a face of another one lies in the same place', () => {
  const twin = [{ id: 'C', type: 'component' }, block('x', [-10, -10], [10, 10], 20)];
  const joint = { id: 'j', type: 'joint', comp1: 'A', comp2: 'B', origin1: [0, 0, 20], origin2: [100, 0, 0] };
  const seat = { point: [8, 8, 20], normal: [0, 0, 1] };
  const copy = (body: string) => ({ id: 'd', type: 'dupjoints', comp: 'B', targets: [{ ...seat, body }] });
  const owner = (body: string) => built(...parts, ...twin, joint, copy(body)).axes['d:0'].comp1;
  expect([owner('a'), owner('x')]).toEqual(['A', 'C']);
});

test('the copy of a joint’s first component takes the second one’s seat as it stands now', () => {
  const joint = { id: 'j', type: 'joint', comp1: 'A', comp2: 'B', kind: 'slider', driveDist: 5 };
  const seats = { origin1: [10, 0, 20], n1: [0, 0, 1], origin2: [100, 0, 0], n2: [0, 0, -1] };
  const copy = {
    id: 'd',
    type: 'dupjoints',
    comp: 'A',
    targets: [{ point: [100, 0, 0], normal: [0, 0, -1] }],
  };
  expect(built(...parts, { ...joint, ...seats }, copy).boxes[2]).toEqual([[80, -10, -25], [100, 10, -5]]); // biome-ignore format: a box
});

test('a joint origin goes where its component is put', () => {
  const origin = { id: 'o', type: 'jointorigin', comp: 'B', p: [100, 0, 0], n: [0, 0, -1] };
  const { p, n } = built(...parts, origin, { ...tops, kind: 'tangent' }).points.o;
  expect([...p, ...n!]).toEqual([0, 0, 50, 0, 0, 1].map(v => expect.closeTo(v)));
});
