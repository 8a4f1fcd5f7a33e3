// Volumes are worked out from the sizes.
import { beforeAll, describe, expect, test } from 'vitest';
import { solidsOf, volume } from '../../../occt';
import { loadKernel } from '../../../occt/node';
import { KeptDesign } from '../../../picks/kept-design.test-kit';
import type { FeatureRecord } from '../../../types';
import { block, built, cube } from '../../built.test-kit';
import { dome, rod, wave } from '../curved.test-kit';

beforeAll(loadKernel);

const { PI, SQRT2 } = Math;

describe('offset face', () => {
  const offset = (p: number[], distance: number, ...first: object[]) =>
    built(...first, { id: 'o', type: 'offsetface', faces: [{ p }], distance });
  const drilled = [block('b', [-10, -10], [10, 10], 10), rod('h', 5, 10, { op: 'cut' })];
  const rounded = [cube, { id: 'f', type: 'fillet', radius: 2, edges: [[10, 10, 5]] }];
  const slanted = rod('r', 5, 20, { dir: [1, 0, -1] });
  const cutAway = (id: string, a: [number, number], b: [number, number]) => ({
    ...block(id, a, b, 20, -10),
    op: 'cut',
  });
  const corner = [8 + SQRT2, 8 + SQRT2, 5];
  const bevelled = [rod('r', 5, 10), { id: 'f', type: 'chamfer', distance: 2, edges: { select: 'top' } }];
  const frustum = (a: number, b: number) => (2 * PI * (a * a + a * b + b * b)) / 3;

  test.each<[string, number[], number, object[], number]>([
    ['flat', [5, 5, 10], 3, [cube], 1300],
    ['a shaft grows', [0, 5, 5], 1, [rod('r', 5, 10)], 360 * PI],
    ['a shaft shrinks', [0, 5, 5], -1, [rod('r', 5, 10)], 160 * PI],
    ['a hole narrows', [0, 5, 5], 1, drilled, 4000 - 160 * PI],
    ['a shaft along (1, 0, -1)', [5, 5, -5], 1, [slanted], 720 * PI],
    ['a rounded corner, a quarter of a ring', corner, 1, rounded, 1000 - 40 + 22.5 * PI],
    ['a cone stays a cone', [0, 4, 9], -SQRT2 / 2, bevelled, 200 * PI + frustum(4, 2)],
    ['a ball', [0, 5, 0], 1, [{ id: 'b', type: 'sphere', radius: 5 }], 288 * PI],
    ['a ring', [25, 0, 0], -1, [{ id: 'b', type: 'torus', R: 20, r: 5 }], 2 * PI * PI * 20 * 16],
  ])('%s', (_, p, distance, first, volume) =>
    expect(offset(p, distance, ...first).volumes).toEqual([expect.closeTo(volume, 2)]),
  );

  test.each([
    ['holes go on through what a shaft grows by', 'cut', 2],
    ['posts stand as they did on one that shrinks', 'join', -2],
  ])('%s', (_, op, distance) => {
    // Across the line at which the shaft closes.
    const across = rod('a', 3, 40, { op, at: [-20, 0, 0], dir: [1, 0, 0] });
    const shaft = (r: number) => [rod('r', r, 30, { at: [0, 0, -10] }), across];
    expect(
      offset(
        [7, 7, 15].map(v => (v === 7 ? 10 * Math.SQRT1_2 : v)),
        distance,
        ...shaft(10),
      ).volumes,
    ).toEqual(built(...shaft(10 + distance)).volumes.map(v => expect.closeTo(v, 2)));
  });

  test('the end of a bent bar moves in whole, without splinters', () => {
    const bent = [{ id: 'b', type: 'torus', R: 10, r: 2 }, cutAway('k', [-20, -20], [20, 0])];
    const cut = built(...bent, cutAway('e', [0, 0], [20, 6])).volumes;
    expect(offset([10, 0, 0], -6, ...bent).volumes).toEqual(cut.map(v => expect.closeTo(v, 2)));
    expect(() => offset([10, 0, 0], -9, ...bent)).toThrow('bends too tightly');
  });

  test('so does that of a square coil, whose walls lean to either side of it', () => {
    const coil = {
      id: 'c',
      type: 'coil',
      radius: 5,
      pitch: 4.4,
      height: 4,
      section: 2.4,
      sectionType: 'square',
    };
    const { shapes, warning } = offset([5, 0, 0], -2.8, coil);
    expect([warning, solidsOf(shapes[0]).length]).toEqual(['', 1]);
  });

  const funnel = [
    block('b', [-10, -10], [10, 10], 10),
    rod('h', 5, 6, { op: 'cut', at: [0, 0, 4] }),
    { id: 'f', type: 'chamfer', distance: 2, edges: [[5, 0, 4]] },
  ];
  test.each([
    ['an end that gets wider behind it moves in whole', -1, [0, 0, 10], bevelled, (200 + 61 / 3) * PI],
    ['the floor of a funnel fills it', 1, [0, 0, 4], funnel, 4000 - (150 - 89 / 3) * PI],
  ])('%s', (_, distance, p, first, volume) => {
    const { volumes, warning } = offset(p, distance, ...first);
    expect([volumes, warning]).toEqual([[expect.closeTo(volume, 2)], '']);
  });

  const flat = [rod('r', 5, 10), cutAway('k', [4, -9], [9, 9])];
  const footed = [
    block('b', [-20, -20], [20, 20], 10),
    rod('p', 5, 20, { op: 'join' }),
    { id: 'f', type: 'fillet', radius: 2, edges: [[5, 0, 10]] },
  ];
  test.each<[string, number[], number, object[], number]>([
    ['thinner within its bevel', [0, 5, 4], -1, bevelled, (144 + 37 / 3) * PI],
    ['thinner than its bevel', [0, 5, 4], -3, bevelled, 40 * PI],
    ['thinner than it is at its flat', [-5, 0, 4], -2, flat, 90 * PI],
    ['thicker over the round at its foot', [-5, 0, 16], 3, footed, 16_000 + 640 * PI],
  ])('a shaft gets %s, and no rim or gap stays', (_, p, distance, first, volume) => {
    const { volumes, warning } = offset(p, distance, ...first);
    expect([volumes, warning]).toEqual([[expect.closeTo(volume, 2)], '']);
  });

  const keyed = (r: number) => [
    block('b', [-20, -20], [20, 20], 10),
    rod('h', r, 10, { op: 'cut' }),
    cutAway('k', [0, -2], [12, 2]),
  ];
  const cutAt = (id: string, corner: number[], z: number) => ({
    ...block(id, corner, [9, 9], 9, z),
    op: 'cut',
  });
  const shaft = (r: number, ...more: object[]) => [rod('r', r, 10), ...more];
  test.each<[string, number, number, (r: number) => object[]]>([
    ['a flat', 5, 6, r => shaft(r, cutAway('k', [4, -9], [9, 9]))],
    ['a keyway', 5, 6, r => shaft(r, cutAway('k', [3, -1], [9, 1]))],
    ['a round groove', 5, 5.5, r => shaft(r, rod('g', 1, 10, { op: 'cut', at: [5, 0, 0] }))],
    ['a rib', 5, 4, r => shaft(r, { ...block('k', [0, -1], [9, 1], 10), op: 'join' })],
    ['a flat on a part of it', 5, 6, r => shaft(r, cutAt('k', [4, -9], 6))],
    ['two uneven flats at its end', 5, 6, r => shaft(r, cutAt('k', [3, -9], 5), cutAt('l', [-9, 3], 7))],
    ['a keyway that runs into a flat', 5, 6, r => shaft(r, cutAt('k', [4, -9], 7), { ...block('l', [3, -1], [9, 1], 9, 5), op: 'cut' })], // biome-ignore format: a row
    ['a lug on a part of it', 5, 4.5, r => shaft(r, { ...block('k', [4, -9], [9, 9], 3, 6), op: 'join' })],
    ['a keyway, in a bore that narrows', 10, 9, keyed],
    ['a keyway, in a bore that gets wider than that', 10, 12.1, keyed],
  ])('the sides of %s stay as they are', (_, r, now, part) => {
    const isBore = part === keyed;
    const { volumes, warning } = offset([-r, 0, 4], isBore ? r - now : now - r, ...part(r));
    expect([volumes, warning]).toEqual([built(...part(now)).volumes.map(v => expect.closeTo(v, 2)), '']);
  });

  // Turned about the post, the round is (7 - sqrt(4 - u²)) wide at u below its top.
  const round = 53 - 1 / 3 - 14 * (Math.sqrt(3) / 2 + PI / 3);
  test.each([
    [1, 1600 * 11 + PI * (round + 25 * 8)],
    [3, 1600 * 13 + PI * 25 * 7],
  ])('a plate grows by %d over the round at the foot of a post', (distance, volume) => {
    const foot = { id: 'f', type: 'fillet', radius: 2, edges: [[5, 0, 10]] };
    const post = [block('b', [-20, -20], [20, 20], 10), rod('p', 5, 20, { op: 'join' }), foot];
    const { volumes, warning } = offset([15, 15, 10], distance, ...post);
    expect([volumes, warning]).toEqual([[expect.closeTo(volume, 2)], '']);
  });

  test('what hangs over a pocket that gets wider below grows down into it, and leaves its mouth open', () => {
    const mouth = {
      id: 's',
      type: 'sketch',
      plane: { o: [0, 0, 20], x: [1, 0, 0], n: [0, 0, 1] },
      entities: [{ id: 'c', t: 'circle', c: [0, 0], r: 8 }],
    };
    const hung = [
      block('b', [-20, -20], [20, 20], 20),
      mouth,
      { id: 'p', type: 'extrude', sketch: 's', op: 'cut', distance: -15, taper: 10 },
      { ...block('l', [0, -20], [20, 20], 5, 20), op: 'join' },
    ];
    const [before] = built(...hung).volumes;
    const { volumes, warning } = offset([3, 1, 20], 3, ...hung);
    expect(volumes).toEqual([expect.closeTo(before + 96 * PI, 2)]);
    expect(warning).toContain('so a gap stays around it');
  });

  test('no radius is left', () =>
    expect(() => offset([0, 5, 5], -5, rod('r', 5, 10))).toThrow('radius would become zero'));
});

test('a picked wall is found, and moved whole, when its solid was pushed longer and has moved', () => {
  const push = { id: 'p', type: 'presspull', face: { p: [0, 3, 10] }, distance: 5, suppressed: true };
  const offset = { id: 'o', type: 'offsetface', faces: [{ p: [-5, 12, 5] }], distance: 1 };
  const design = new KeptDesign([...dome, push, offset] as FeatureRecord[]);
  const size = () => volume(design.result.bodies[0].shape);
  const before = size();
  design.set('p', { suppressed: false });
  const moved = (e: typeof wave) => ({ ...e, pts: e.pts.map(([x, y]) => [x, y + 40]) });
  const line = { id: 'l1', t: 'line', a: [-20, 40], b: [20, 40] };
  design.set('k', { entities: [{ id: 'l0', ...moved(wave) }, line] });
  expect([design.said, size()]).toEqual([{}, expect.closeTo(1.5 * before, 2)]);
});

test('a round wall in halves, as other programs write it, moves whole where both are picked; a lone half is told of', () => {
  const post = { id: 'b', type: 'cylinder', radius: 10, height: 20 };
  const halved = { id: 's', type: 'splitface', body: 'b', plane: 'XZ' };
  const half = { p: [0, 10, 5] };
  const offset = (distance: number, ...faces: object[]) =>
    built(post, halved, { id: 'o', type: 'offsetface', distance, faces });
  for (const distance of [1, -1]) {
    const { volumes, warning } = offset(distance, half, { p: [0, -10, 5] });
    expect([volumes, warning]).toEqual([[expect.closeTo(Math.PI * (10 + distance) ** 2 * 20, 2)], '']);
    expect(offset(distance, half).warning).toContain('Only a part of this round wall');
  }
});
