// Volumes are worked out from the sizes.
import { beforeAll, describe, expect, test } from 'vitest';
import { bounds, closedMesh, volume } from '../../occt';
import { loadKernel } from '../../occt/node';
import { KeptDesign } from '../../picks/kept-design.test-kit';
import type { FeatureRecord } from '../../types';
import { buildInTime } from '../build-in-time.test-kit';
import { block, built, cube } from '../built.test-kit';
import { oval, rod } from './curved.test-kit';

beforeAll(loadKernel);

const { PI } = Math;

const level = (z: number) => ({ id: 'pl', type: 'plane', kind: 'offset', base: 'XY', offset: z });

describe('split body', () => {
  const split = (fields: object, ...before: object[]) =>
    built(cube, ...before, { id: 's', type: 'splitbody', body: 'c', ...fields });

  test.each([
    [1, [700, 300]],
    [-1, [300, 700]],
  ])('the piece on the side of the normal (z %d) keeps the key', (z, volumes) => {
    const made = split({ plane: { o: [0, 0, 3], n: [0, 0, z] } });
    expect([made.volumes, made.bodies.map(b => `${b.key} ${b.name}`)]).toEqual([
      volumes,
      ['c Body1', 's:1 Body2'],
    ]);
  });

  test('by a sketch curve, and by another body', () => {
    const line = {
      id: 'k',
      type: 'sketch',
      plane: 'XY',
      entities: [{ id: 'l', t: 'line', a: [2, -5], b: [2, 15] }],
    };
    expect(split({ curve: { sketch: 'k', entity: 'l' } }, line).volumes.sort()).toEqual([200, 800]);
    expect(
      split({ tool: 't' }, { ...block('t', [6, -5], [20, 20], 20, -5), op: 'new' })
        .volumes.slice(0, 2)
        .sort(),
    ).toEqual([400, 600]);
  });

  // Two legs: the cut goes through one, and ends within the other.
  const slot = { ...block('n', [3, 2], [7, 10], 10), op: 'cut' };
  const line = { id: 'l', t: 'line', a: [-5, 6], b: [8, 6] };
  const drawn = {
    id: 'k',
    type: 'sketch',
    plane: { o: [0, 0, -5], x: [1, 0, 0], n: [0, 0, 1] },
    entities: [line],
  };
  const sheet = { id: 't', type: 'extrude', sketch: 'k', distance: 20, surface: true, op: 'new' };
  test.each([
    ['curve', { curve: { sketch: 'k', entity: 'l' } }, []],
    ['sheet', { tool: 't' }, [sheet]],
  ])('a %s that ends in the body leaves nothing in it, and that is said', (_, tool, more) => {
    const { volumes, faces, shapes, warning } = split(tool, slot, drawn, ...more);
    expect([volumes.slice(0, 2), faces.slice(0, 2)]).toEqual([
      [560, 120],
      [10, 6],
    ]);
    expect(() => shapes.slice(0, 2).map(shape => closedMesh(shape))).not.toThrow();
    expect(warning).toContain('ends inside Body1');
  });

  test('a plane beside the body is refused', () =>
    expect(() => split({ plane: 'pl' }, level(11))).toThrow('does not cut through the body'));
});

const neck = [
  oval[0],
  { ...oval[0], id: 'l', plane: { o: [0, 0, 10], x: [1, 0, 0], n: [0, 0, 1] } },
  { id: 'c', type: 'loft', sketches: ['k', 'l'] },
];

test.each([
  ['oval', oval, 3],
  ['loft', neck, 3],
  ['ball', [{ id: 'c', type: 'sphere', radius: 5, at: [0, 0, 4] }], 1],
  ['ring', [{ id: 'c', type: 'torus', R: 10, r: 5, at: [0, 0, 6] }], 1],
  ['cone', [rod('c', 5, 10), { id: 'd', type: 'chamfer', edges: [[5, 0, 10]], distance: 3 }], 4],
])('the halves of a %s become whole when they are joined', (_, part, faces) => {
  const halves = { id: 's', type: 'splitbody', body: 'c', plane: { o: [0, 0, 8], n: [0, 0, 1] } };
  expect(built(...part, halves, { id: 'j', type: 'combine', target: 'c', tool: 's:1' }).faces).toEqual([
    faces,
  ]);
});

test.each([
  ['rod', [rod('c', 5, 10)], [4, 4]],
  ['cone', [rod('c', 5, 10), { id: 'd', type: 'chamfer', edges: [[5, 0, 10]], distance: 3 }], [5, 5]],
  ['oval', oval, [4, 4]],
  ['ball', [{ id: 'c', type: 'sphere', radius: 5 }], [2, 2]],
])('each half of a %s has its round sides whole, also where they close', (_, part, faces) => {
  const halves = { id: 's', type: 'splitbody', body: 'c', plane: { o: [0.7, 0, 0], n: [1, 0, 0] } };
  expect(built(...part, halves).faces).toEqual(faces);
});

describe('split face', () => {
  const split = { id: 's', type: 'splitface', faces: [{ p: [0, 5, 5] }], plane: 'pl' };
  test('one solid is left, its sides in two; a body that is gone is found by the face', () => {
    const { volumes, faces } = built(cube, level(4), { ...split, body: 'gone' });
    expect([volumes, faces]).toEqual([[1000], [10]]);
  });
  test('a hole through the line leaves what is left of it, and the half above can be moved alone', () => {
    const hole = rod('h', 1, 40, { at: [5, -20, 4], dir: [0, 1, 0], op: 'cut' });
    const offset = { id: 'o', type: 'offsetface', faces: [{ p: [8, 0, 8] }], distance: 1 };
    const { volumes } = built(cube, level(4), split, hole, offset);
    expect(volumes[0]).toBeCloseTo(1000 - 10 * PI + 60 - PI / 2, 2);
  });
  test('a hollow ring keeps its hollows where one side of it is crossed', () => {
    const cuts = [block('w', [3, 3], [7, 7], 10), block('h', [1, 1], [2, 9], 4, 3)];
    const line = { id: 'l', t: 'line', a: [-5, 5], b: [5, 5] };
    const sketch = { id: 'k', type: 'sketch', plane: 'XY', entities: [line] };
    const across = { ...split, plane: undefined, curve: { sketch: 'k', entity: 'l' } };
    const { volumes, faces } = built(cube, ...cuts.map(cut => ({ ...cut, op: 'cut' })), sketch, across);
    expect([volumes, faces]).toEqual([[1000 - 160 - 32], [10 + 2 + 6 + 4]]);
  });
  test.each([
    ['top', [5, 5, 10], ''],
    ['side', [0, 5, 5], 'ends inside a picked face'],
  ])('a shallow sheet divides the top and stays out of the solid: %s picked', (_, p, said) => {
    const line = { id: 'l', t: 'line', a: [-5, 4], b: [15, 4] };
    const sketch = {
      id: 'k',
      type: 'sketch',
      plane: { o: [0, 0, 7], x: [1, 0, 0], n: [0, 0, 1] },
      entities: [line],
    };
    const sheet = { id: 't', type: 'extrude', sketch: 'k', distance: 9, surface: true, op: 'new' };
    const by = { id: 's', type: 'splitface', faces: [{ p }], tool: 't' };
    const { faces, shapes, warning } = built(cube, sketch, sheet, by);
    expect(faces[0]).toBe(7);
    expect(() => closedMesh(shapes[0])).not.toThrow();
    expect(warning).toEqual(said ? expect.stringContaining(said) : '');
  });
  const across = (id: string, n: number[]) => ({
    id,
    type: 'splitface',
    body: 'c',
    plane: { o: [0, 0, 0], n },
  });
  test.each<[string, object[], object[], number]>([
    ['a rod', [rod('c', 5, 10)], [across('s', [1, 0, 0])], 6],
    ['a ball', [{ id: 'c', type: 'sphere', radius: 5 }], [across('s', [1, 0, 0])], 2],
    // The first goes right along the line at which the wall closes.
    ['a rod, twice', [rod('c', 5, 10)], [across('s', [0, 1, 0]), across('t', [1, 0, 0])], 12],
  ])('%s is divided where the tool crosses it, and nowhere else', (_, part, splits, faces) =>
    expect(built(...part, ...splits).faces).toEqual([faces]),
  );
  test('a tool that misses is refused, also for a body of several lumps', () => {
    const row = { id: 'r', type: 'pattern', nx: 2, dx: 20 };
    expect(() => built(cube, row, level(20), split)).toThrow('does not cross the face');
  });
});

describe('boundary fill', () => {
  const fill = (fields: object) =>
    built(cube, level(3), {
      id: 'f',
      type: 'boundaryfill',
      tools: [{ body: 'c' }, { plane: 'pl' }],
      ...fields,
    });
  test('cells become bodies, or change those that are there', () => {
    const { bodies, volumes } = fill({ cells: [1, 0, 7], removeTools: true });
    expect([bodies.map(b => b.key), volumes]).toEqual([
      ['f', 'f:1'],
      [700, 300],
    ]);
    expect(fill({ cells: [0], op: 'cut' }).volumes).toEqual([700]);
    expect(() => fill({ cells: [7] })).toThrow('Pick at least one cell');
  });

  test('tells of a surface among the tools, which parts no cells', () => {
    const sketch = { id: 's', type: 'sketch', plane: 'XZ', entities: [{ id: 'l', t: 'line', a: [0, 0], b: [9, 9] }], constraints: [] }; // biome-ignore format: a record
    const sheet = { id: 'w', type: 'extrude', surface: true, sketch: 's', distance: -20 };
    const fill = { id: 'f', type: 'boundaryfill', tools: [{ body: 'c' }, { body: 'w' }], cells: [0] };
    expect(built(cube, sketch, sheet, fill).warning).toContain('is a surface, which parts no cells');
  });

  test('a cup whose rim is all fillet is parted, and not looked at for ever', () => {
    const { bodies, errors } = buildInTime([
      rod('c', 20, 26),
      { id: 'h', type: 'shell', thickness: 1, faces: { select: 'top' } },
      { id: 'r', type: 'fillet', radius: 1, edges: [[0, -20, 26]] },
      {
        id: 'f',
        type: 'boundaryfill',
        tools: [{ body: 'c' }, { p: [0, 0, 5], n: [1, 0, 0] }],
        cells: [0, 1],
      },
    ]);
    const [cup, ...halves] = bodies.map(({ shape }) => volume(shape));
    expect([errors, halves]).toEqual([{}, [expect.closeTo(cup / 2, 1), expect.closeTo(cup / 2, 1)]]);
  });

  test('a cell stays picked when another one comes to lie below it, and is missed when it is gone', () => {
    const beside = { id: 'b', type: 'box', w: 10, d: 10, h: 10, at: [9, 5, 6] };
    const tools = [{ body: 'c' }, { body: 'b' }];
    const fill = { id: 'f', type: 'boundaryfill', tools, cells: [0, 1], removeTools: true };
    const design = new KeptDesign([cube, beside, fill] as FeatureRecord[]);
    const boxes = () => design.result.bodies.map(({ shape }) => bounds(shape).map(p => p.map(Math.round)));
    const whole = [[0, 0, 0], [10, 10, 10]]; // biome-ignore format: two corners
    expect([boxes()[0], design.said]).toEqual([whole, {}]);
    design.set('b', { at: [9, 5, -6] });
    expect([boxes()[0], design.said]).toEqual([whole, {}]);
    design.set('b', { at: [30, 5, -6] });
    expect([boxes(), design.said]).toEqual([[whole], { f: expect.stringContaining('pick again') }]);
  });
});
