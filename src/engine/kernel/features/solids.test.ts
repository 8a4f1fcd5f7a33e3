// Solids added to the design: simple ones, posts and walls, and what is led along a curve.
import { beforeAll, describe, expect, test } from 'vitest';
import { norm, scale, squareTo, type Vec2 } from '../../../base/vec';

import { isValid } from '../occt';
import { loadKernel } from '../occt/node';
import { planeFromNormal, planeY, toWorld } from '../planes';
import { block, built } from './built.test-kit';

// The kernel is loaded after the describe bodies have run, so these may only prepare records and
// numbers; `built` has to be called inside a test.
beforeAll(loadKernel);

const { PI, SQRT2, hypot } = Math;
/**
 * 40 × 40 × 10, from z = 0 to z = 10: the 16,000 in the volumes expected further down.
 */
const plate = block('p', [-20, -20], [20, 20], 10);
const line = (a: Vec2, b: Vec2) => ({ t: 'line', a, b });
/**
 * Entities get the ids e0, e1 and so on by position, which the features below use to pick a curve.
 * The plane at z = 10 is the top of `plate`.
 */
const sketch = (...entities: object[]) => ({
  id: 's',
  type: 'sketch',
  plane: { o: [0, 0, 10], x: [1, 0, 0], n: [0, 0, 1] },
  constraints: [],
  entities: entities.map((e, i) => ({ id: `e${i}`, ...e })),
});

// `at` is the middle of the base, and a `w` goes before the first number of `size`: 10 × 20 × 30 =
// 6000, not 99 wide. In the third row the height of 5 along (0, 0.6, 0.8) adds 3 and 4 to a base
// that reaches ±4 in y and ±3 in z, which gives 7 and 7. A torus with zeros is built with R = 20
// and r = 5: 2π² × 20 × 25 = 1000π².
test.each<[string, object, number, number[][]]>([
  ['box', { at: [0, 0, 5], w: 10, size: [99, 20, 30] }, 6000, [[-5, -10, 5], [5, 10, 35]]],
  ['box', { size: [2, 4, 6], dir: [1, 0, 0] }, 48, [[0, -1, -2], [6, 1, 2]]],
  ['box', { size: [2, 10, 5], dir: [0, 0.6, 0.8] }, 100, [[-1, -4, -3], [1, 7, 7]]],
  ['cylinder', { radius: 2, height: 5, dir: [0, 1, 0] }, 20 * PI, [[-2, 0, -2], [2, 5, 2]]],
  ['cylinder', { radius: 2, height: -5 }, 20 * PI, [[-2, -2, -5], [2, 2, 0]]],
  ['sphere', { radius: 3, at: [1, 2, 3] }, 36 * PI, [[-2, -1, 0], [4, 5, 6]]],
  ['torus', { R: 0, r: 0 }, 1000 * PI ** 2, [[-25, -25, -5], [25, 25, 5]]],
])('%s of %j', (type, fields, volume, box) => {
  const { volumes, boxes } = built({ id: 'a', type, ...fields });
  expect(volumes[0]).toBeCloseTo(volume, 2);
  expect(boxes).toEqual([box]);
}); // biome-ignore format: a table

test.each<[string, string, object]>([
  ['sphere', 'Every size must be more than 0', {}],
  ['cylinder', 'Every size must be more than 0', { radius: 5, height: 0 }],
  ['torus', 'The ring runs into itself', { R: 3, r: 3 }],
  ['torus', 'The radius of the tube must be more than 0', { r: -5 }],
  ['coil', 'The height must be more than 0', { height: -5 }],
  ['boundsolid', 'Body not found', {}],
  ['pipe', 'Path sketch is missing', { path: 'x' }],
])('%s: %s', (type, message, fields) => {
  // A size below 0 is refused, while the torus in the table above takes a radius of 0 and builds a
  // default. With R equal to r the ring is already refused.
  expect(() => built({ id: 'a', type, ...fields })).toThrow(message);
});

// The warnings of a build are joined to one text, so an empty string means that no feature had
// anything to say.
test('what is built in place of a size of 0 is told', () => {
  const said = (...records: object[]) => Object.values(built(...records).warnings).join();
  expect(said({ id: 'a', type: 'torus', r: 0 })).toBe('The radius of the tube is 0, so 5 is built instead');
  expect(said(plate, { id: 'a', type: 'scale', bodies: ['p'], factor: 0 })).toContain('factor is 0');
  expect(said({ id: 'a', type: 'torus' })).toBe('');
  const gear = (teeth: number) =>
    said(plate, { id: 'a', type: 'fastener', ftype: 'gear', size: 'm1', p: [0, 0, 10], teeth });
  // Half a tooth is rounded up to 60 with a warning; a whole number passes in silence.
  expect([gear(59.5), gear(60)]).toEqual([expect.stringContaining('the gear has 60'), '']);
  const foot = { id: 'a', p: [0, 0, 10], n: [0, 0, 1] };
  const sizes = { hookDepth: 0, hookLength: 0 };
  expect(said(plate, { ...foot, type: 'boss', hd: 0 })).toBe('The hole diameter is 0, so 3 is built instead');
  // Both replaced sizes must be told, the catch depth ahead of the ramp height.
  expect(said(plate, { ...foot, type: 'snapfit', ...sizes })).toMatch(/catch depth is 0.*ramp height is 0/);
  expect(said(plate, { id: 'a', type: 'cpattern', n: 2, angle: 0 })).toContain('angle is 0, so 360 is');
});

// The two tubes meet at x = 0 and form a pipe 110 long, with the ball standing out 4 beyond its
// radius of 15. The bores also meet there, so the second has to go on exactly where the first
// ends.
test('a pipe with a ball on it is bored from both ends, and what cannot be merged does not spoil it', () => {
  const tube = (id: string, radius: number, way: number, op: string) => ({
    id,
    type: 'cylinder',
    radius,
    height: 55,
    dir: [way, 0, 0],
    op,
  });
  const pipe = [
    tube('a', 15, 1, 'new'),
    tube('b', 15, -1, 'join'),
    { id: 'c', type: 'sphere', radius: 19, op: 'join' },
  ];
  // The volume before boring comes from a build of its own, so the expected loss is just the bore,
  // π × 13² × 110, which lies wholly inside the material.
  const [whole] = built(...pipe).volumes;
  const { volumes, shapes } = built(...pipe, tube('d', 13, 1, 'cut'), tube('e', 13, -1, 'cut'));
  expect(volumes[0]).toBeCloseTo(whole - PI * 13 ** 2 * 110, 1);
  expect(isValid(shapes[0])).toBe(true);
});

// The cylinder stands around the middle of the base, (15, 20), with half the diagonal of 30 × 40
// as its radius: 25, hence -10 to 40 in x and -5 to 45 in y.
test('a body is enclosed by its box, or by a cylinder through its corners', () => {
  const body = block('b', [0, 0], [30, 40], 10);
  const around = (shape?: string) => built(body, { id: 'a', type: 'boundsolid', shape });
  expect(around().boxes[1]).toEqual([[0, 0, 0], [30, 40, 10]]); // biome-ignore format: one box
  expect(around('cylinder').boxes[1]).toEqual([[-10, -5, 0], [40, 45, 10]]); // biome-ignore format: one box
});

describe('boss', () => {
  const boss = (fields: object) =>
    built(plate, { id: 'a', type: 'boss', p: [0, 0, 10], n: [0, 0, 1], ...fields });
  test.each<[string, object, number]>([
    ['has a bore of 3 unless told', { hd: 0 }, PI * 10 * (16 - 2.25)],
    ['is solid with a bore below 0', { hd: -1 }, PI * 10 * 16],
  ])('%s', (_, fields, volume) => {
    // The post is 10 high with a radius of 4, hence the 16. A bore of 3 takes 1.5² = 2.25 from
    // that, and one below 0 takes nothing.
    expect(boss(fields).volumes[0]).toBeCloseTo(16_000 + volume, 2);
  });

  // The face count shows whether the rounding was made: one of 1 brings two more faces, while one
  // of 3 leaves the 10 of the plain boss on its plate.
  test('a rounding that does not fit is left out, with a warning', () => {
    expect(boss({ fillet: 1 }).faces).toEqual([12]);
    expect(boss({ fillet: 3 })).toMatchObject({ faces: [10], warning: expect.stringContaining('left out') });
  });
});

describe('walls', () => {
  // That is the area of a regular polygon with 16 sides, about 3.06 instead of π.
  const ends = 8 * Math.sin(PI / 8); // two half circles of radius 1, drawn with eight sides each
  const wall = (entities: object[], fields: object = {}) =>
    built(plate, sketch(...entities), { id: 'a', type: 'rib', sketch: 's', ...fields });
  // At the default thickness of 2 this line covers 20 × 2 = 40 plus its two round ends, and at the
  // default height of 10 that area counts ten times.
  const along = line([-10, 0], [10, 0]);
  // A square with one side drawn on through the opposite one.
  const knot = [along, line([10, 0], [10, 10]), line([10, 10], [0, 10]), line([0, 10], [0, -10])];
  // What two walls share at a right-angled corner: a square of 1 × 1 on the inner side, and a
  // quarter of the round end in each of the other three quadrants. The knot has three such
  // corners, and its crossing shares another 2 × 2 = 4; each overlap may count only once.
  const corner = 1 + (3 / 4) * ends;
  test.each<[string, object[], object, number]>([
    ['stand on the sketch', [along], {}, 10 * (40 + ends)],
    ['go both ways', [along], { symmetric: true, depth: 6, thickness: 2 }, 3 * (40 + ends)],
    ['along one curve of several', [along, line([0, 5], [0, 15])], { entity: 'e1' }, 10 * (20 + ends)],
    ['along all of them', [along, line([0, 5], [0, 15])], { type: 'web' }, 10 * (60 + 2 * ends)],
    ['that turn back on themselves', [along, line([10, 0], [-10, 4])], {}, 752.03],
    ['that cross themselves', knot, {}, 10 * (120 + 4 * ends - 3 * corner - 4)],
  ])('%s', (_, entities, fields, volume) => {
    // Only what stands above the plate adds volume. Of the symmetric wall with a depth of 6, half
    // lies inside the plate, so 3 is left as its height.
    expect(wall(entities, fields).volumes[0]).toBeCloseTo(16_000 + volume, 2);
  });

  // The plate ends at x = 20. A line from 30 to 40 misses it, but one from 10 to 40 starts on it
  // and may stand out beyond the edge without a warning.
  test('say so where they stand beside the model', () => {
    const warning = (...ends: Vec2[]) => wall([line(ends[0], ends[1])]).warning;
    expect(warning([30, 0], [40, 0])).toContain('The rib touches no body');
    expect(warning([10, 0], [40, 0])).toBe('');
  });

  test('need an open curve', () => {
    const closed = [{ t: 'rect', a: [0, 0], b: [5, 5] }];
    expect(() => wall(closed, { entity: 'e0' })).toThrow('Draw an open line/curve in the sketch for the rib');
  });
});

test('what follows lines says so where a change leaves some of them out, but not where it never followed them', () => {
  // With y = 0 the last line comes back to the start and closes the outline; with y = 1 it stays
  // open.
  const bent = (y: number) => [line([0, 0], [10, 0]), line([10, 0], [5, 10]), line([5, 10], [0, y])];
  const beside = line([-10, 0], [-5, 0]);
  const open = [...bent(1), beside];
  const closed = [...bent(0), beside];
  // `with` returns a copy, so `open` stays whole for the later builds. The second line now starts
  // at (10, 1), which parts it from the end of e0.
  const parted = open.with(1, line([10, 1], [5, 10]));
  const cases: [object, object[]][] = [
    [{ type: 'web', sketch: 's' }, closed],
    [{ type: 'rib', sketch: 's', entity: 'e0' }, parted],
    [{ type: 'pipe', path: 's', pathEntity: 'e0', diameter: 1 }, parted],
    [{ type: 'extrude', sketch: 's', distance: 1, thin: { t: 1 } }, closed],
    [{ type: 'extrude', sketch: 's', distance: 1, thin: { t: 1, chain: 'e0' } }, parted],
    [{ type: 'contourflange', sketch: 's', entity: 'e0', distance: 5, thickness: 0.5, radius: 0.5 }, parted],
  ];
  for (const [fields, changed] of cases) {
    // Each build hands back what the feature followed, and the next one gets it as `followed`, as
    // if the sketch had been edited in between.
    const said = (entities: object[], followed?: unknown) => {
      const { moved, warning } = built(plate, sketch(...entities), { id: 'a', ...fields, followed });
      return { followed: moved.a?.followed, isSaid: warning.includes('followed before are left out') };
    };
    const first = said(open);
    const second = said(changed, first.followed);
    // The builds in order: nothing followed before, then lines lost, then the same loss built
    // again, then the lines back in place, then the changed sketch without any memory. The third
    // must still warn, so the lost lines have to stay in what is remembered.
    const isSaid = [
      first,
      second,
      said(changed, second.followed),
      said(open, second.followed),
      said(changed),
    ];
    // The fields go along as the message, since one loop runs through the cases and a failure
    // would not tell which of them it was.
    expect(
      isSaid.map(one => one.isSaid),
      JSON.stringify(fields),
    ).toEqual([false, true, true, false, false]);
  }
});

describe('coil', () => {
  const coil = (fields: object) => built({ id: 'a', type: 'coil', ...fields });
  // Five turns with a radius of 10 and a pitch of 4. Unrolled, each turn is the long side of a
  // right triangle with the sides 20π and 4. Volume divided by this length gives the area of the
  // section, as its centre runs along the path.
  const path = 5 * hypot(20 * PI, 4);
  test.each<[string, object, number]>([
    ['round', {}, PI],
    ['round and left-handed', { lefthand: true }, PI],
    ['square', { sectionType: 'square' }, 4],
    ['triangular', { sectionType: 'triangle' }, (3 * Math.sqrt(3)) / 4],
  ])('%s', (_, fields, area) => {
    expect(coil(fields).volumes[0] / path).toBeCloseTo(area, 4);
  });

  // A section of 5 is more than the pitch of 4, which still builds with a warning. With a coil
  // radius of 2 there is nothing to build, and it throws.
  test('one that runs into itself says so', () => {
    expect(coil({ section: 5 }).warning).toBe('The turns of the coil run into each other');
    expect(() => coil({ section: 5, radius: 2 })).toThrow('bends too sharply');
  });
});

test('a coil loses to a box what the two share, however much larger than the coil the box is', () => {
  const coil = [
    { id: 'a', type: 'coil', radius: 5.44, pitch: 6, height: 22.1, section: 1.04 },
    { id: 'm', type: 'move', body: 'a', rx: 80.31, ry: 56.94, pivot: [0, 0, 0] },
  ];
  // The base is centred on `at`, so the box starts at x = 0 and y = 0 whatever its size and only
  // grows away from there. Both sizes therefore should take the same part of the coil.
  const left = (half: number, op: string) =>
    built(...coil, {
      id: 'h',
      type: 'box',
      size: [2 * half, 2 * half, 2 * half],
      at: [half, half, -half],
      op,
    });
  const [small, large] = [20, 200].map(half => left(half, 'cut'));
  expect(large.volumes[0]).toBeCloseTo(small.volumes[0], 2);
  expect(isValid(large.shapes[0])).toBe(true);
  // What the cut leaves and what the intersection keeps must add up to the whole coil.
  expect(left(200, 'intersect').volumes[0]).toBeCloseTo(built(...coil).volumes[0] - small.volumes[0], 2);
});

describe('pipe', () => {
  const pipe = (fields: object, ...path: object[]) =>
    built(sketch(...path), { id: 'a', type: 'pipe', path: 's', ...fields });
  const bend = [line([0, 0], [50, 0]), line([50, 0], [50, 50])];
  // Around the corner half the section turns on its middle, instead of meeting in a mitre.
  const round = (r: number) => PI * r * r * 100 - (4 / 3) * r ** 3 + (PI / 3) * r ** 3;
  test.each<[string, object, object[], number]>([
    ['round a corner', {}, bend, round(3)],
    ['hollow', { hollow: true, thickness: 1 }, bend, round(3) - round(2)],
    ['solid where the wall fills it', { hollow: true, thickness: 3 }, bend, round(3)],
    ['square', { sectionType: 'square' }, [line([0, 0], [30, 40])], 36 * 50],
    ['closed', {}, [{ t: 'circle', c: [0, 0], r: 20 }], 2 * PI * 20 * 9 * PI],
  ])('%s', (_, fields, path, volume) => {
    expect(pipe(fields, ...path).volumes[0]).toBeCloseTo(volume, 1);
  });

  test.each([
    [0, 'has no thickness'],
    [3, 'fills the pipe'],
  ])('a hollow one with a wall of %d is solid, and says so', (thickness, text) => {
    expect(pipe({ hollow: true, thickness }, ...bend).warning).toContain(text);
  });

  test('a square one around a frame that is drawn aslant lies on it', () => {
    const n = norm([0.21, -0.98, -0.08]);
    const corners = [0, 1, 2, 3].map((i): Vec2 => [31.97 * Math.cos((i * PI) / 2), 31.97 * Math.sin((i * PI) / 2)]); // biome-ignore format: one line
    const frame = { ...sketch(...corners.map((a, i) => line(a, corners[(i + 1) % 4]))), plane: { o: [0, 0, 0], x: squareTo(n), n } }; // biome-ignore format: one line
    const { boxes } = built(frame, { id: 'a', type: 'pipe', path: 's', sectionType: 'square', diameter: 4 });
    // A section that lies flat on the frame reaches 31.97 + 2√2 = 34.8 from the middle at a mitred
    // corner, and 2 to either side of the plane. That is 34.9 in all, so no coordinate comes to
    // 36.
    expect(Math.max(...boxes[0].flat())).toBeLessThan(36);
  });

  test('a path that bends too sharply fails', () => {
    // The pipe has a radius of 3 by default, more than the 2 of the circle, so its section would
    // reach across the centre of the bend.
    expect(() => pipe({}, { t: 'circle', c: [0, 0], r: 2 })).toThrow('bends too sharply');
  });
});

describe('threads', () => {
  // The slanted shaft is 20 long, so its middle lies 10 along (1, 0, -1), at 7.07 in x and -7.07
  // in z. With 4 added in y the picked point is on its wall.
  const diagonal = 10 / SQRT2;
  const thread = (fields: object) => ({ id: 't', type: 'thread', modeled: true, pitch: 1.25, ...fields });
  const shaft = (fields: object = {}) => ({ id: 'a', type: 'cylinder', radius: 4, height: 20, ...fields });
  // The section's area, times the way of its centre around the axis, times the turns.
  const removed = (length: number) => (152.41 * length) / 20;

  test.each<[string, object, object, number]>([
    [
      'over a whole slanted shaft',
      { dir: [1, 0, -1] },
      { face: { o: [diagonal, 4, -diagonal] }, length: 50 },
      20,
    ],
    ['left-handed over its top', {}, { face: { o: [0, 4, 19] }, length: 5, lefthand: true }, 5],
  ])('%s', (_, post, fields, length) => {
    // The shaft holds π × 16 × 20 = 320π. A length of 50 is more than the shaft has, so only 20 of
    // it counts.
    const { volumes } = built(shaft(post), thread(fields));
    expect(volumes[0]).toBeCloseTo(320 * PI - removed(length), 1);
  });

  // A tapped hole of 10 is drilled at 10 - 1.5 = 8.5, so it must match a hole of 8.5 that gets an
  // internal thread afterwards.
  test('in a hole that is there, and in one drilled for it', () => {
    const hole = {
      id: 'h',
      type: 'hole',
      p: [0, 0, 10],
      n: [0, 0, 1],
      diameter: 10,
      through: true,
      pitch: 1.5,
    };
    const inner = thread({ face: { o: [4.25, 0, 9] }, internal: true, pitch: 1.5 });
    const { volumes: after } = built(plate, { ...hole, diameter: 8.5 }, inner);
    const { volumes: tapped, warning } = built(plate, { ...hole, tapped: true, modeled: true });
    expect([after[0], warning]).toEqual([expect.closeTo(tapped[0], 1), '']);
    // Equal volumes alone would also fit two holes without threads; the further 50 beyond the bare
    // bore shows that material was cut for them.
    expect(after[0]).toBeLessThan(16_000 - 4.25 ** 2 * PI * 10 - 50);
  });

  // The pick here is the middle of the flat end, which a modeled thread refuses in the table
  // below. A cosmetic one accepts it and leaves just a hidden axis.
  test('a cosmetic thread leaves the body as it is', () => {
    const { volumes, axes } = built(shaft(), thread({ modeled: false, face: { o: [0, 0, 20] } }));
    expect(volumes[0]).toBeCloseTo(320 * PI, 2);
    expect(axes.t).toMatchObject({ o: [0, 0, 20], d: [0, 0, 1], hidden: true });
  });

  test.each<[string, object]>([
    ['Pick a round face (cylinder)', { face: { o: [0, 0, 20] } }],
    ['make the thread external', { face: { o: [4, 0, 10] }, internal: true }],
  ])('%s', (message, fields) => {
    expect(() => built(shaft(), thread(fields))).toThrow(message);
  });
});

// The ring is centred on the wall itself, half inside and half outside. The post on the axis
// stands out at the top, well away from it, so the last join has no reason to touch the ring.
test('a ring on a round wall stays whole when something is joined elsewhere', () => {
  const { shapes } = built(
    { id: 'c', type: 'cylinder', radius: 31.5, height: 55.5 },
    { id: 't', type: 'torus', at: [31.5, 0, 36], dir: [0, 1, 0], R: 10.545, r: 3.5, op: 'join' },
    { id: 'p', type: 'cylinder', radius: 1.5, height: 70, op: 'join' },
  );
  expect(isValid(shapes[0])).toBe(true);
});

test('a wedge is cut from a leaning plate with a ring-shaped hollow as high as the plate is thick', () => {
  const frame = planeFromNormal([8, -8, 4], [0.3, -0.2, 0.8]);
  const leaning = { id: 'plate', type: 'box', w: 32, d: 32, h: 4, at: frame.o, dir: frame.n };
  // The tube is 4 across and centred at half the thickness, so it just touches both faces of the
  // plate. What is left is 4096 - 2π² × 8 × 4 = 3464.345.
  const ring = {
    id: 'ring',
    type: 'torus',
    op: 'cut',
    R: 8,
    r: 2,
    at: toWorld(frame, [0, 0, 2]),
    dir: frame.n,
  };
  // The sketch stands upright on the plate, with its second axis along the normal of the plate.
  // The wedge has its tip on the underside at 8, the radius of the ring, and is 6 high, so it
  // passes through the whole thickness of 4.
  const upright = { o: frame.o, x: frame.x, n: scale(planeY(frame), -1) };
  const wedge = {
    ...sketch(line([8, 0], [14, 6]), line([14, 6], [2, 6]), line([2, 6], [8, 0])),
    plane: upright,
  };
  const cut = { id: 'cut', type: 'extrude', op: 'cut', sketch: 's', distance: 30 };
  // The two share 190.883: as much as where the plate lies flat.
  expect(built(leaning, ring, wedge, cut).volumes).toEqual([expect.closeTo(3464.345 - 190.883, 1)]);
});

test('a thin wall thicker than its bend has no crumbs between its parts, and says so', () => {
  const wall = (r: number) => {
    const bend = sketch({ t: 'arc', c: [0, 0], r, a0: 0, a1: 3 });
    const thin = { t: 3, loc: 'side1', chain: 'e0', curved: true };
    return built(bend, { id: 'a', type: 'extrude', sketch: 's', distance: 5, thin });
  };
  // The wall lies on the inner side of the arc, from radius 10 to 7: 3 / 2 × (100 - 49) × 5 =
  // 382.5. With a radius of 2 a thickness of 3 goes past the centre, and no leftover body of 1 or
  // less may remain.
  expect(wall(10)).toMatchObject({ warning: '', volumes: [expect.closeTo(382.5, 2)] });
  const tight = wall(2);
  expect(tight.warning).toContain('thicker than a bend');
  expect(Math.min(...tight.volumes)).toBeGreaterThan(1);
});

test('a thin wall says where a corner is too sharp for its thickness', () => {
  const said = (x: number) => {
    const corner = sketch(line([0, 0], [20, 0]), line([20, 0], [x, 6]));
    const thin = { t: 1, loc: 'side1', chain: 'e0' };
    return built(corner, { id: 'a', type: 'extrude', sketch: 's', distance: 1, thin }).warning;
  };
  // The second line turns back at about 31° for x = 10 and at about 18° for x = 2; only the
  // sharper corner is told.
  expect([said(10), said(2)]).toEqual(['', expect.stringContaining('very sharp corner')]);
});
