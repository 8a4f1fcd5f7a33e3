import { beforeAll, describe, expect, test } from 'vitest';
import { isValid } from '../../occt';
import { loadKernel } from '../../occt/node';
import type { FeatureRecord } from '../../types';
import { block, built } from '../built.test-kit';

beforeAll(loadKernel);

const cube = block('c', [0, 0], [20, 20], 20);
const hole = (id: string, x: number, diameter: number, more = {}) => ({
  id,
  type: 'hole',
  points: [[x, 10, 20]],
  n: [0, 0, 1],
  diameter,
  through: true,
  ...more,
});
const result = (...steps: object[]) => built(...steps.map((step, i) => ({ id: `step${i}`, ...step })));

describe('holes are filled', () => {
  const small = hole('s', 4, 4);
  const large = hole('l', 14, 6);
  test.each<[string, object[], object, number]>([
    ['by their walls', [small, large], { type: 'fillhole', faces: [{ o: [6, 10, 7] }, [17, 10, 3]] }, 8000],
    ['up to a diameter', [small, large], { type: 'defeature', maxd: 5 }, 8000 - 9 * Math.PI * 20],
    ['to the tip of the drill', [hole('t', 10, 6, { through: false, depth: 8, drillpoint: 'angle' })], { type: 'defeature' }, 8000],
    ['where they widen', [hole('k', 10, 4, { csink: { d: 8, angle: 90 } })], { type: 'fillhole', faces: [{ o: [13, 10, 19] }] }, 8000 - 4 * Math.PI * 18],
  ])('%s', (_, holes, fill, volume) => {
    expect(result(cube, ...holes, fill).volumes[0]).toBeCloseTo(volume, 0);
  }); // biome-ignore format: a table

  test('and nothing but holes', () => {
    const { PI } = Math;
    const rod = (r: number, z: number, op: string) => ({ type: 'cylinder', radius: r, height: 30, at: [10, 10, z], op });
    const groove = [rod(8, 15, 'cut'), { ...rod(5, 15, 'join'), height: 5 }, rod(2, -5, 'cut')];
    const fillGroove = { type: 'fillhole', faces: [[18, 10, 17]] };
    expect(result(cube, ...groove, fillGroove).volumes[0]).toBeCloseTo(8000 - 4 * PI * 20, 2);

    const corners = [[6, 0], [10, 0], [3, 30], [1, 30]];
    const entities = corners.map((a, i) => ({ id: `e${i}`, t: 'line', a, b: corners[(i + 1) % 4] }));
    const nozzle = [{ id: 's', type: 'sketch', plane: 'XZ', entities, constraints: [] }, { type: 'revolve', sketch: 's', axis: 'y' }];
    const { volumes } = result(...nozzle, { type: 'fillhole', faces: [[3.5, 0, 15]] });
    expect(volumes[0]).toBeCloseTo(10 * PI * (100 + 30 + 9), 2);
  }); // biome-ignore format: short parts

  test('and the skin stays closed where its faces cannot be merged', () => {
    const part = [
      { type: 'box', w: 44, d: 48, h: 27.3 },
      { type: 'hole', points: [[9.5, -24, 13.65]], diameter: 5.712, depth: 20.475, drillpoint: 'angle' },
      { type: 'shell', thickness: 0.9, direction: 'outside', faces: [[0, 0, 0]] },
    ];
    const tip = [7.1366, -3.236, 13.8843];
    const { shapes } = result(...part, { type: 'fillhole', faces: [{ o: tip }] });
    expect(shapes.map(isValid)).toEqual([true]);
  });

  test('and what is left of them is told', () => {
    const bored = hole('b', 10, 4, { through: false, depth: 12, cbore: { d: 8, depth: 3 } });
    expect(result(cube, bored, { type: 'fillhole', faces: [[14, 10, 19]] }).warning).toContain(
      'closed up inside',
    );
    const across = { type: 'cylinder', radius: 1, height: 40, at: [-5, 10, 10], dir: [1, 0, 0], op: 'cut' };
    expect(result(cube, hole('l', 10, 6), across, { type: 'defeature', maxd: 3 }).warning).toContain(
      'in another hole, were not filled',
    );
  });

  test('posts are none', () => {
    const post = { id: 'p', type: 'cylinder', radius: 2, height: 5, at: [10, 10, 20], op: 'join' };
    expect(result(cube, post, { type: 'defeature' }).volumes[0]).toBeCloseTo(8000 + 20 * Math.PI, 2);
    expect(() => result(cube, post, { type: 'fillhole', faces: [[0, 5, 5]] })).toThrow('round hole walls');
  });
});

describe('faces are removed', () => {
  const round = (edges: unknown, type = 'fillet') => ({ id: 'r', type, edges, radius: 3, distance: 3 });
  const arc = 3 - 3 * Math.SQRT1_2;
  const notch = { ...block('n', [8, 0], [20, 20], 12, 8), op: 'cut' };
  test.each<[string, object[], number[][], number, number]>([
    ['a fillet', [round([[20, 0, 10]])], [[20 - arc, arc, 10]], 8000, 6],
    ['a chamfer', [round([[20, 0, 10]], 'chamfer')], [[18.5, 1.5, 10]], 8000, 6],
    ['a fillet in an inner corner', [notch, round([[8, 10, 8]])], [[8 + arc, 10, 8 + arc]], 8000 - 12 * 20 * 12, 8],
    ['a hole', [hole('h', 10, 5)], [[12.5, 10, 3]], 8000, 6],
  ])('%s', (_, steps, points, volume, faces) => {
    const made = result(cube, ...steps, { type: 'removefaces', faces: points.map(p => ({ p })) });
    expect([made.volumes[0], made.faces[0]]).toEqual([expect.closeTo(volume, 3), faces]);
  }); // biome-ignore format: a table

  test('what stands on them, and round holes through them, go on to the corner', () => {
    const bevel = { id: 'r', type: 'chamfer', edges: [[20, 10, 20]], distance: 4 };
    const remove = { type: 'removefaces', faces: [{ p: [18, 3, 18] }] };
    const tool = (op: string, h: number) => ({ type: 'box', w: 2, d: 2, h, at: [18, 10, 14], op });
    const drill = { type: 'cylinder', radius: 1, height: 30, at: [18, 10, -5], op: 'cut' };
    expect(result(cube, bevel, drill, remove).volumes[0]).toBeCloseTo(8000 - 20 * Math.PI, 3);
    expect(result(cube, bevel, tool('join', 10), remove).volumes[0]).toBeCloseTo(8000 + 4 * 4, 3);
    expect(() => result(cube, bevel, tool('cut', 10), remove)).toThrow('not a round hole');
  });

  test('all rounded edges and corners at once', () => {
    const a = 3 - 3 / Math.sqrt(3);
    const near = [[10, arc, arc], [arc, 10, arc], [arc, arc, 10], [a, a, a]]; // biome-ignore format: one corner
    const flips = [0, 1, 2, 3, 4, 5, 6, 7].flatMap(bits =>
      near.map(p => p.map((v, k) => ((bits >> k) & 1 ? 20 - v : v))),
    );
    const points = [...new Map(flips.map(p => [String(p), p])).values()];
    const made = result(cube, round({ select: 'all' }), { type: 'removefaces', faces: points });
    expect([points.length, made.volumes[0], made.faces[0]]).toEqual([20, expect.closeTo(8000, 3), 6]);
  });

  test.each([
    ['Pick the faces', []],
    ['fillets and chamfers between flat faces', [[10, 8, 25]]],
    ['fillets and chamfers between flat faces', [[20, 5, 5]]],
    ['no longer there', [[99, 0, 0]]],
  ])('refused: %s', (message, faces) => {
    const post = { id: 'p', type: 'cylinder', radius: 2, height: 10, at: [10, 10, 20], op: 'join' };
    expect(() => result(cube, post, { type: 'removefaces', faces })).toThrow(message);
  });
});

test.each<[string, object, number]>([
  ['a box', { prim: 'box' }, 5000],
  ['a cylinder along the longest side', { prim: 'cylinder', axis: 'auto' }, 50 * Math.PI * 50],
  ['a cylinder along x', { prim: 'cylinder', axis: 'x' }, 650 * Math.PI * 10],
])('a bar becomes %s', (_, how, volume) => {
  const bar = { id: 'b', type: 'box', w: 10, d: 10, h: 50 };
  expect(result(bar, { type: 'replprim', ...how }).volumes[0]).toBeCloseTo(volume, 0);
});

test('halves lose the seam between them, a plain box has none', () => {
  const half = { ...block('h', [20, 0], [30, 20], 20), op: 'join' };
  expect(result(cube, half, { type: 'mergefaces' }).faces).toEqual([6]);
  expect(result(cube, { type: 'mergefaces' }).warning).toContain('Nothing to merge');
});

test('the inside of a bottle that was cut in two becomes whole again', () => {
  const ring = (id: string, z: number, r: number) => ({
    id, type: 'sketch', plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] }, constraints: [], entities: [{ id: `${id}0`, t: 'circle', c: [0, 0], r }],
  }); // biome-ignore format: a record
  const bottle = [
    ring('r', 0, 8),
    ring('s', 8, 8.5),
    ring('t', 16, 9.3),
    { id: 'loft', type: 'loft', op: 'new', sketches: ['r', 's', 't'] },
    { id: 'wall', type: 'shell', thickness: 1.3, faces: { select: 'top' } },
  ];
  const seam = { id: 'seam', type: 'splitface', plane: { o: [0, 0, 0], x: [0, 1, 0], n: [1, 0.3, 0] } };
  const [whole] = result(...bottle).volumes;
  expect(result(...bottle, seam, { type: 'mergefaces' }).volumes).toEqual([expect.closeTo(whole, 1)]);
});

test('bodies are laid in rows, or taken out', () => {
  const sheets = ['a', 'b', 'c'].map(id => block(id, [0, 0], [100, 60], 5, 9)) as unknown as FeatureRecord[];
  const corners = (...steps: object[]) => result(...sheets, ...steps).boxes.map(([min]) => min);
  expect(corners({ type: 'arrange', gap: 5 })).toEqual([[0, 0, 0], [105, 0, 0], [0, 65, 0]]); // biome-ignore format: places
  expect(corners({ type: 'arrange', bodies: ['c'], floor: false })[2]).toEqual([0, 0, 9]);
  expect(corners({ type: 'remove', body: 'b' })).toHaveLength(2);
  // Nothing is moved in place of what is lost.
  expect(() => corners({ type: 'arrange', bodies: ['x'] })).toThrow('no longer there');
  expect(result(...sheets, { type: 'arrange', bodies: ['x', 'c'] }).warning).toContain('only the rest');
});

test('a body that another one has taken in cannot be removed, and that is said', () => {
  const [a, b] = [block('a', [0, 0], [10, 10], 10), { ...block('b', [20, 0], [30, 10], 10), op: 'join' }];
  const without = { id: 'r', type: 'remove', body: 'b' };
  expect(result(a, b, without)).toMatchObject({ volumes: [1000], warning: '' });
  const wide = { ...b, w: 30 };
  expect(result(a, wide, without)).toMatchObject({
    volumes: [4000],
    warning: expect.stringContaining('nothing was removed'),
  });
  expect(result(a, { ...wide, suppressed: true }, without).warning).toBe('');
});
