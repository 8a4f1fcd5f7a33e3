// Splits and moved faces. Volumes are worked out from the sizes.
import { beforeAll, describe, expect, test } from 'vitest';
import { bounds, closedMesh, solidsOf, volume } from '../../occt';
import { loadKernel } from '../../occt/node';
import { KeptDesign } from '../../picks/kept-design.test-kit';
import type { FeatureRecord } from '../../types';
import { buildInTime } from '../build-in-time.test-kit';
import { block, built, cube } from '../built.test-kit';

// The kernel is loaded once, before the first test runs. The tables of test.each are worked out
// earlier, while the tests are collected, so they hold only records, numbers and functions that
// make records; built is called inside the tests.
beforeAll(loadKernel);

const { PI, SQRT2 } = Math;
/**
 * The tests refer to this plane by the fixed id 'pl', so a design can hold only one of them.
 */
const level = (z: number) => ({ id: 'pl', type: 'plane', kind: 'offset', base: 'XY', offset: z });
/**
 * What is in more comes last and so wins over the fields before it; without at and dir the rod
 * stands on the origin along z.
 */
const rod = (id: string, radius: number, height: number, more = {}) => ({
  id,
  type: 'cylinder',
  radius,
  height,
  ...more,
});

describe('split body', () => {
  // The records in before come between the cube and the split, so a sketch or tool is there by the
  // time the split asks for it.
  const split = (fields: object, ...before: object[]) =>
    built(cube, ...before, { id: 's', type: 'splitbody', body: 'c', ...fields });

  // A cut at z 3 parts the cube of 1000 into 300 below and 700 above. Turning the normal round
  // swaps which of them comes first and keeps the key c; the other is named after the split, s:1.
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
    // The line at x 2 reaches past the cube at both ends and cuts off 2 × 10 × 10 = 200. A plain
    // sort compares numbers as text, which is right here as both have three digits.
    expect(split({ curve: { sketch: 'k', entity: 'l' } }, line).volumes.sort()).toEqual([200, 800]);
    // The tool begins at x 6, which leaves 600 outside it and 400 within. Only the first two
    // volumes are compared, so a tool that is still there behind them does no harm.
    expect(
      split({ tool: 't' }, { ...block('t', [6, -5], [20, 20], 20, -5), op: 'new' })
        .volumes.slice(0, 2)
        .sort(),
    ).toEqual([400, 600]);
  });

  // Two legs: the cut goes through one, and ends within the other.
  const slot = { ...block('n', [3, 2], [7, 10], 10), op: 'cut' };
  // At y 6 the line crosses the leg from x 0 to 3 and stops at x 8, inside the leg from 7 to 10.
  const line = { id: 'l', t: 'line', a: [-5, 6], b: [8, 6] };
  const drawn = {
    id: 'k',
    type: 'sketch',
    plane: { o: [0, 0, -5], x: [1, 0, 0], n: [0, 0, 1] },
    entities: [line],
  };
  // Drawn at z -5 and 20 high, the sheet stands out above and below the cube, so only its end in x
  // lies within the body.
  const sheet = { id: 't', type: 'extrude', sketch: 'k', distance: 20, surface: true, op: 'new' };
  test.each([
    ['curve', { curve: { sketch: 'k', entity: 'l' } }, []],
    ['sheet', { tool: 't' }, [sheet]],
  ])('a %s that ends in the body leaves nothing in it, and that is said', (_, tool, more) => {
    const { volumes, faces, shapes, warning } = split(tool, slot, drawn, ...more);
    // The slot takes 4 × 8 × 10 = 320 and leaves 680. The leg that is cut through loses 3 × 4 × 10
    // = 120, and 560 stay. Ten faces are the eight walls of the U with its top and bottom; a slit
    // left in the second leg would add to them.
    expect([volumes.slice(0, 2), faces.slice(0, 2)]).toEqual([
      [560, 120],
      [10, 6],
    ]);
    expect(() => shapes.slice(0, 2).map(shape => closedMesh(shape))).not.toThrow();
    expect(warning).toContain('ends inside Body1');
  });

  // The plane lies 1 above the top of the cube, so there is nothing on its far side.
  test('a plane beside the body is refused', () =>
    expect(() => split({ plane: 'pl' }, level(11))).toThrow('does not cut through the body'));
});

/** A body with curved walls, 10 high. */
const drawn = (...entities: object[]) => [
  { id: 'k', type: 'sketch', plane: 'XY', entities: entities.map((e, i) => ({ id: `l${i}`, ...e })) },
  { id: 'c', type: 'extrude', sketch: 'k', distance: 10 },
];
const oval = drawn({ t: 'ellipse', c: [0, 0], rx: 9, ry: 6 });
const wave = { t: 'spline', pts: [[-20, 0], [-5, 12], [8, 9], [20, 0]] }; // biome-ignore format: a curve
const dome = drawn(wave, { t: 'line', a: [-20, 0], b: [20, 0] });
/**
 * The same ellipse at z 0 and z 10, joined by a loft. The copy needs an id of its own, and the
 * loft takes the id c, as the tests split the body of that name.
 */
const neck = [
  oval[0],
  { ...oval[0], id: 'l', plane: { o: [0, 0, 10], x: [1, 0, 0], n: [0, 0, 1] } },
  { id: 'c', type: 'loft', sketches: ['k', 'l'] },
];

// The cut at z 8 goes through the round wall of each part, also through the cone, which runs from
// z 7 to 10. After the join the count must be that of the uncut part: a line left at the cut would
// make two faces of one wall. For the cone that is bottom, shaft, bevel and top.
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

// Upright cuts beside the axis. Half a rod has its round side, two ends and the cut, so 4; a bevel
// makes it 5, and half a ball has just 2. A round side that stayed parted where it closes would
// count twice.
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
  // The plane divides all four walls, though only one is picked: 6 + 4 = 10 faces. No body is
  // called gone, so the split has to go by the picked point.
  test('one solid is left, its sides in two; a body that is gone is found by the face', () => {
    const { volumes, faces } = built(cube, level(4), { ...split, body: 'gone' });
    expect([volumes, faces]).toEqual([[1000], [10]]);
  });
  test('a hole through the line leaves what is left of it, and the half above can be moved alone', () => {
    // The axis of the hole lies at z 4, right on the dividing line, so each part of the front wall
    // loses half a circle.
    const hole = rod('h', 1, 40, { at: [5, -20, 4], dir: [0, 1, 0], op: 'cut' });
    const offset = { id: 'o', type: 'offsetface', faces: [{ p: [8, 0, 8] }], distance: 1 };
    const { volumes } = built(cube, level(4), split, hole, offset);
    // The hole takes 10π. The upper part of the front wall is 10 × 6 less half a circle of radius
    // 1, so moving it out by 1 adds 60 - π/2. Had the lower part come along, the volume would be
    // larger.
    expect(volumes[0]).toBeCloseTo(1000 - 10 * PI + 60 - PI / 2, 2);
  });
  test('a hollow ring keeps its hollows where one side of it is crossed', () => {
    // The first cut is a shaft right through, which makes a ring of the cube. The second is a
    // closed hollow within one wall of that ring, from z 3 to 7.
    const cuts = [block('w', [3, 3], [7, 7], 10), block('h', [1, 1], [2, 9], 4, 3)];
    const line = { id: 'l', t: 'line', a: [-5, 5], b: [5, 5] };
    const sketch = { id: 'k', type: 'sketch', plane: 'XY', entities: [line] };
    // The plane taken over from split is cleared, so that the curve alone divides the faces.
    const across = { ...split, plane: undefined, curve: { sketch: 'k', entity: 'l' } };
    const { volumes, faces } = built(cube, ...cuts.map(cut => ({ ...cut, op: 'cut' })), sketch, across);
    // The ring has 10 faces and the hollow 6. The line divides the outer and inner wall it
    // crosses, 2 more, and four sides of the hollow, 4 more. Top and bottom go round the shaft:
    // cut across once, each still hangs together and counts as one.
    expect([volumes, faces]).toEqual([[1000 - 160 - 32], [10 + 2 + 6 + 4]]);
  });
  // The sheet reaches from z 7 to 16. It crosses the top from side to side but stops partway down
  // the walls, so either way there are 6 + 1 = 7 faces; only with the wall picked is there
  // something to tell.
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
  // The pattern makes two lumps 20 apart, and the plane at z 20 passes over both.
  test('a tool that misses is refused, also for a body of several lumps', () => {
    const row = { id: 'r', type: 'pattern', nx: 2, dx: 20 };
    expect(() => built(cube, row, level(20), split)).toThrow('does not cross the face');
  });
});

describe('offset face', () => {
  // A positive distance moves a face out of the material: a shaft grows by it, and a hole gets
  // narrower.
  const offset = (p: number[], distance: number, ...first: object[]) =>
    built(...first, { id: 'o', type: 'offsetface', faces: [{ p }], distance });
  const drilled = [block('b', [-10, -10], [10, 10], 10), rod('h', 5, 10, { op: 'cut' })];
  const rounded = [cube, { id: 'f', type: 'fillet', radius: 2, edges: [[10, 10, 5]] }];
  const slanted = rod('r', 5, 20, { dir: [1, 0, -1] });
  const cutAway = (id: string, a: [number, number], b: [number, number]) => ({
    ...block(id, a, b, 20, -10),
    op: 'cut',
  });
  // The middle of the pillar-like round: its axis stands at 8, 8 and its radius is 2, so at 45
  // degrees it lies √2 further along x and y.
  const corner = [8 + SQRT2, 8 + SQRT2, 5];
  // The bevel goes from radius 5 at z 8 to radius 3 at z 10.
  const bevelled = [rod('r', 5, 10), { id: 'f', type: 'chamfer', distance: 2, edges: { select: 'top' } }];
  // The volume of a cone without its tip, 2 high, between the radii a and b.
  const frustum = (a: number, b: number) => (2 * PI * (a * a + a * b + b * b)) / 3;

  // Two rows need working out. The rounded corner goes from radius 2 to 3: the square of 2 × 2 ×
  // 10 = 40 goes, and a quarter of a rod, 9π/4 × 10 = 22.5π, comes in. The bevel slopes at 45
  // degrees, so √2/2 inwards makes its radii smaller by 1, from 5 and 3 to 4 and 2, above a shaft
  // of 25 × 8 = 200π that stays.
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
    // The 7 stands for 10 × √½, which puts the picked point exactly on the wall of radius 10, away
    // from the crossing rod. What is expected is the same design built with the new radius from
    // the start, 12 or 8.
    expect(
      offset(
        [7, 7, 15].map(v => (v === 7 ? 10 * Math.SQRT1_2 : v)),
        distance,
        ...shaft(10),
      ).volumes,
    ).toEqual(built(...shaft(10 + distance)).volumes.map(v => expect.closeTo(v, 2)));
  });

  test('the end of a bent bar moves in whole, without splinters', () => {
    // Cutting away all below y 0 leaves half a ring with flat ends at y 0.
    const bent = [{ id: 'b', type: 'torus', R: 10, r: 2 }, cutAway('k', [-20, -20], [20, 0])];
    const cut = built(...bent, cutAway('e', [0, 0], [20, 6])).volumes;
    // Moving the end in by 6 must give the same as a straight cut up to y 6 on that side, so the
    // other end is left alone.
    expect(offset([10, 0, 0], -6, ...bent).volumes).toEqual(cut.map(v => expect.closeTo(v, 2)));
    // The inner side of the bar has radius 8. At y 9 the plane of the end passes beyond it, and no
    // separate end is left to cut there.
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
    // The solids are counted, as a splinter that came loose would be one more.
    expect([warning, solidsOf(shapes[0]).length]).toEqual(['', 1]);
  });

  const funnel = [
    block('b', [-10, -10], [10, 10], 10),
    rod('h', 5, 6, { op: 'cut', at: [0, 0, 4] }),
    { id: 'f', type: 'chamfer', distance: 2, edges: [[5, 0, 4]] },
  ];
  // The bevelled end sinks to z 9, where the radius is 4: 200π for the shaft and (25 + 20 + 16)/3
  // π for what is left of the bevel. The floor of the funnel rises from z 4 to 5 and widens from
  // radius 3 to 4, which leaves a hollow of 61/3 π + 100π, the same as 150 - 89/3.
  test.each([
    ['an end that gets wider behind it moves in whole', -1, [0, 0, 10], bevelled, (200 + 61 / 3) * PI],
    ['the floor of a funnel fills it', 1, [0, 0, 4], funnel, 4000 - (150 - 89 / 3) * PI],
  ])('%s', (_, distance, p, first, volume) => {
    const { volumes, warning } = offset(p, distance, ...first);
    expect([volumes, warning]).toEqual([[expect.closeTo(volume, 2)], '']);
  });

  // The bevel ends at z 8, but the end face goes down to z 7, so the bevel stays standing around
  // it.
  test('a rim that has to stay is told', () =>
    expect(offset([0, 0, 10], -3, ...bevelled).warning).toContain('so a rim stays around it'));

  const flat = [rod('r', 5, 10), cutAway('k', [4, -9], [9, 9])];
  const footed = [
    block('b', [-20, -20], [20, 20], 10),
    rod('p', 5, 20, { op: 'join' }),
    { id: 'f', type: 'fillet', radius: 2, edges: [[5, 0, 10]] },
  ];
  // At radius 4 the shaft meets the bevel at z 9: 16 × 9 = 144, and (16 + 12 + 9)/3 above. At
  // radius 2 it is thinner than the top of the bevel, 3, and at radius 3 it no longer reaches the
  // flat at x 4, so both are plain rods. At radius 8 it covers the round at its foot, which
  // reaches out to 7.
  test.each<[string, number[], number, object[], number]>([
    ['thinner within its bevel', [0, 5, 4], -1, bevelled, (144 + 37 / 3) * PI],
    ['thinner than its bevel', [0, 5, 4], -3, bevelled, 40 * PI],
    ['thinner than it is at its flat', [-5, 0, 4], -2, flat, 90 * PI],
    ['thicker over the round at its foot', [-5, 0, 16], 3, footed, 16_000 + 640 * PI],
  ])('a shaft gets %s, and no rim or gap stays', (_, p, distance, first, volume) => {
    const { volumes, warning } = offset(p, distance, ...first);
    expect([volumes, warning]).toEqual([[expect.closeTo(volume, 2)], '']);
  });

  // The slot ends at x 12, and its corners lie √(144 + 4) ≈ 12.17 from the axis. A bore of 12.1
  // thus swallows the middle of that end and leaves only slivers of the corners.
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
  // Each row gives the radius before and after and a function that builds the part for either.
  // Cuts and ribs in it have fixed places, so the part built with the new radius shows what must
  // come out.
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
    // The wall of a bore moves towards the axis for a positive distance, so the sign is turned
    // round there. The point at -r, 0 and z 4 lies on the round wall in every row, clear of what
    // is cut or added.
    const { volumes, warning } = offset([-r, 0, 4], isBore ? r - now : now - r, ...part(r));
    expect([volumes, warning]).toEqual([built(...part(now)).volumes.map(v => expect.closeTo(v, 2)), '']);
  });

  // Turned about the post, the round is (7 - sqrt(4 - u²)) wide at u below its top.
  const round = 53 - 1 / 3 - 14 * (Math.sqrt(3) / 2 + PI / 3);
  // The round reaches from z 10 to 12. With the plate at 11, its upper half stays below 8 of plain
  // post; with the plate at 13 it is buried, and 7 of post are left.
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
    // The pocket has radius 8 at its mouth and widens downwards. The slab laid on top covers the
    // half with x above 0, and its underside there is the face to be moved.
    const hung = [
      block('b', [-20, -20], [20, 20], 20),
      mouth,
      { id: 'p', type: 'extrude', sketch: 's', op: 'cut', distance: -15, taper: 10 },
      { ...block('l', [0, -20], [20, 20], 5, 20), op: 'join' },
    ];
    const [before] = built(...hung).volumes;
    const { volumes, warning } = offset([3, 1, 20], 3, ...hung);
    // Half a circle of radius 8 has an area of 32π; 3 deep, that adds 96π. As the pocket is wider
    // below, this does not reach its wall, hence the gap that is told.
    expect(volumes).toEqual([expect.closeTo(before + 96 * PI, 2)]);
    expect(warning).toContain('so a gap stays around it');
  });

  test('no radius is left', () =>
    expect(() => offset([0, 5, 5], -5, rod('r', 5, 10))).toThrow('radius would become zero'));
});

describe('replace face', () => {
  const replaced = (target: object, ...more: object[]) =>
    built(cube, ...more, { id: 'r', type: 'replaceface', faces: [{ p: [5, 5, 10] }], target });
  // The plane rises by 1 for every 2 along x, so by 5 across the cube.
  const slope = (z: number) => ({ id: 'pl', type: 'plane', base: { o: [0, 0, z], n: [-1, 0, 2] } });

  // A slanted top counts with its height in the middle: 12.5 from 10 to 15 gives 1250, and 10.5
  // from 8 to 13 gives 1050. The last one adds on one side of x 4 and takes away on the other.
  test.each<[string, object, number, number]>([
    ['raised', level(15), 1500, 15],
    ['cut down', level(5), 500, 5],
    ['slanted', slope(10), 1250, 15],
    ['slanted through the face', slope(8), 1050, 13],
  ])('%s', (_, plane, volume, top) => {
    const { volumes, boxes, faces } = replaced({ plane: 'pl' }, plane);
    expect([volumes, boxes[0][1][2], faces]).toEqual([[volume], top, [6]]);
  });

  // What a circle of radius 13 covers of a strip 10 wide, on one side of its centre.
  const underArc = 5 * 12 + 169 * Math.asin(5 / 13);
  // The drum lies along y with its axis over the middle of the cube and is longer than the cube,
  // so its curve covers the whole top face.
  const drum = (z: number) => rod('d', 13, 30, { at: [5, -10, z], dir: [0, 1, 0], op: 'new' });
  // Seen along y, the strip is 10 wide. Up to an axis at z 30 it has an area of 300, less what
  // lies within the circle; from an axis at z 5 it has 50 and that area on top. The picked
  // heights, 17 and 18, are the bottom and top of the drum.
  test.each([
    ['below a drum, and not on behind it', 30, 17, 10 * (300 - underArc)],
    ['inside a drum', 5, 18, 10 * (50 + underArc)],
  ])('curved: %s', (_, z, picked, volume) =>
    expect(replaced({ p: [5, 5, picked] }, drum(z)).volumes[0]).toBeCloseTo(volume, 2),
  );

  // The slot takes 8 × 10 × 2.5 = 200. From z 4 down to 2 another 160 goes; a target below the
  // cube takes only the 320 that are there. A target above the roof at 6.5 closes the slot and
  // adds nothing beyond it.
  test.each([
    ['lowered', 2, 800 - 160],
    ['lowered through the part', -5, 480],
    ['raised through the roof', 8, 1000],
  ])('the floor of a slot is %s, and its roof stays', (_, z, volume) => {
    const slot = { ...block('k', [1, -5], [9, 15], 2.5, 4), op: 'cut' };
    const lay = { id: 'r', type: 'replaceface', faces: [[5, 5, 4]], target: { plane: 'pl' } };
    expect(built(cube, slot, level(z), lay).volumes).toEqual([volume]);
  });

  // Bevelled, the cube has 700 below z 7 and 156 above. Cut at z 8 it keeps (100 + 80 + 64)/3 =
  // 81.333 of the latter. A target at z 5 lies below the bevels, so only the top face of 4 × 4
  // sinks, by 5.
  test.each([
    ['within', 8, 781.333, ''],
    ['below', 5, 856 - 4 * 4 * 5, expect.stringContaining('so a rim stays around it')],
  ])(
    'a face with bevels around it is lowered with them, or tells what stays: %s them',
    (_, z, volume, said) => {
      const bevels = { id: 'b', type: 'chamfer', edges: { select: 'top' }, distance: 3 };
      const { volumes, warning } = replaced({ plane: 'pl' }, bevels, level(z));
      expect([volumes, warning]).toEqual([[expect.closeTo(volume, 2)], said]);
    },
  );

  test('a target that the face passes by is refused', () => {
    // The pin covers only x 4 to 6 of a face that is 10 wide.
    const pin = rod('d', 1, 30, { at: [5, -10, 30], dir: [0, 1, 0], op: 'new' });
    expect(() => replaced({ p: [5, 5, 29] }, pin)).toThrow('does not lie across the whole face');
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
    // Cell 0 is the 300 below the plane and cell 1 the 700 above. The bodies follow the order of
    // picking, and a number without a cell, 7, is passed over as long as others are found; picked
    // alone it is an error.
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
    // The plane goes through the axis, so each half has half the volume of the cup, which itself
    // stays first in the list.
    const [cup, ...halves] = bodies.map(({ shape }) => volume(shape));
    expect([errors, halves]).toEqual([{}, [expect.closeTo(cup / 2, 1), expect.closeTo(cup / 2, 1)]]);
  });

  test('a cell stays picked when another one comes to lie below it, and is missed when it is gone', () => {
    const beside = { id: 'b', type: 'box', w: 10, d: 10, h: 10, at: [9, 5, 6] };
    const tools = [{ body: 'c' }, { body: 'b' }];
    const fill = { id: 'f', type: 'boundaryfill', tools, cells: [0, 1], removeTools: true };
    const design = new KeptDesign([cube, beside, fill] as FeatureRecord[]);
    // Corners are rounded to whole millimetres, so that they can be compared exactly.
    const boxes = () => design.result.bodies.map(({ shape }) => bounds(shape).map(p => p.map(Math.round)));
    const whole = [[0, 0, 0], [10, 10, 10]]; // biome-ignore format: two corners
    expect([boxes()[0], design.said]).toEqual([whole, {}]);
    // The box goes from the upper part of the cube to its lower part, which may change the order
    // of the cells. The first body must still span the whole cube, with nothing told.
    design.set('b', { at: [9, 5, -6] });
    expect([boxes()[0], design.said]).toEqual([whole, {}]);
    // Out here the box no longer meets the cube, so one of the two picked cells is gone: one body
    // is left, and the message stands under the id of the fill.
    design.set('b', { at: [30, 5, -6] });
    expect([boxes(), design.said]).toEqual([[whole], { f: expect.stringContaining('pick again') }]);
  });
});

test.each([
  [{ type: 'fillhole', faces: [{ o: [4, 5, 9] }] }, 'open at its side'],
  [{ type: 'removefaces', faces: [{ p: [4, 5, 9] }] }, 'not a fillet or chamfer'],
])('a hole that runs into a side of its body is not filled beyond it: %j', (record, message) => {
  // With its axis at x 1 and a radius of 3 the hole breaks through the wall at x 0, so its own
  // wall does not close.
  const hole = rod('h', 3, 10, { at: [1, 5, 4], op: 'cut' });
  expect(() => built(cube, hole, { id: 'x', ...record })).toThrow(message);
});

test('a hole whose wall came in two pieces beside a step is filled whole or not at all', () => {
  const step = { id: 's', type: 'box', op: 'cut', w: 10, d: 20, h: 10, at: [13, 5, 6] };
  const hole = rod('h', 3, 12, { at: [6, 5, -1], op: 'cut' });
  const fill = { id: 'x', type: 'fillhole', faces: [{ o: [6, 8, 3] }] };
  expect(() => built(cube, step, hole, fill)).toThrow('open at its side');
});

const cutOff = (id: string, [x, y]: number[]) => ({
  ...block(id, [x, y], [x + 20, y + 20], 20, -5),
  op: 'cut',
});
test.each([
  ['round corners', [cube, { id: 'f', type: 'fillet', edges: { select: 'vertical' }, radius: 2 }], 10],
  ['a hole', [cube, rod('h', 1, 20, { op: 'cut', at: [2, 2, -5] })], 7],
  ['an oval', oval, 3],
  ['a wall along a spline', dome, 6],
  ['a shaft with a corner cut out of it', [rod('s', 5, 10, { at: [5, 5, 0] }), cutOff('k', [5, 5])], 5],
])('%s: no line is left where a pushed end was', (_, part, faces) => {
  // The id is made from z, as both ends are pushed in one design. The point 4, 4 lies on the end
  // faces of every part in the table, beside the hole and outside the corner cut away.
  const push = (z: number, distance: number) => ({
    id: `p${z}`,
    type: 'presspull',
    face: { p: [4, 4, z] },
    distance,
  });
  // Pushed by 3 at the top and 2 at the bottom, a part 10 high becomes 15 high, hence 1.5 times
  // the volume. The number of faces is that of the part before, as a wall parted at an old end
  // would count twice.
  const grown = built(...part, push(10, 3), push(0, 2));
  expect(grown.faces).toEqual([faces]);
  expect(grown.volumes[0]).toBeCloseTo(1.5 * built(...part).volumes[0], 2);
});

test('a picked wall is found, and moved whole, when its solid was pushed longer and has moved', () => {
  // The push starts out suppressed, so the wall is first picked on a solid 10 high, and the push
  // comes before the offset when it is switched on.
  const push = { id: 'p', type: 'presspull', face: { p: [0, 3, 10] }, distance: 5, suppressed: true };
  const offset = { id: 'o', type: 'offsetface', faces: [{ p: [-5, 12, 5] }], distance: 1 };
  const design = new KeptDesign([...dome, push, offset] as FeatureRecord[]);
  const size = () => volume(design.result.bodies[0].shape);
  const before = size();
  design.set('p', { suppressed: false });
  const moved = (e: typeof wave) => ({ ...e, pts: e.pts.map(([x, y]) => [x, y + 40]) });
  const line = { id: 'l1', t: 'line', a: [-20, 40], b: [20, 40] };
  // The ids l0 and l1 are those that drawn gave, so the curves count as the same ones, moved by
  // 40. The picked point stays where it was, far from the wall.
  design.set('k', { entities: [{ id: 'l0', ...moved(wave) }, line] });
  // At 15 instead of 10 high the volume is 1.5 times the first one only if the offset takes the
  // wall along its full height.
  expect([design.said, size()]).toEqual([{}, expect.closeTo(1.5 * before, 2)]);
});

test('a round wall in halves, as other programs write it, moves whole where both are picked; a lone half is told of', () => {
  const post = { id: 'b', type: 'cylinder', radius: 10, height: 20 };
  const halved = { id: 's', type: 'splitface', body: 'b', plane: 'XZ' };
  const half = { p: [0, 10, 5] };
  const offset = (distance: number, ...faces: object[]) =>
    built(post, halved, { id: 'o', type: 'offsetface', distance, faces });
  // Out and in by 1: with both halves picked the post is again a full rod, of radius 11 or 9, and
  // nothing is told.
  for (const distance of [1, -1]) {
    const { volumes, warning } = offset(distance, half, { p: [0, -10, 5] });
    expect([volumes, warning]).toEqual([[expect.closeTo(Math.PI * (10 + distance) ** 2 * 20, 2)], '']);
    expect(offset(distance, half).warning).toContain('Only a part of this round wall');
  }
});
