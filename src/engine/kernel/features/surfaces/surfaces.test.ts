/*
 * Builds small models out of feature records and compares their volumes, areas, boxes and warnings
 * with numbers that mostly follow from plain geometry. The helpers at the top return single
 * records or short lists, which a test spreads into one list in building order. Later records
 * refer to earlier ones by id, or by a key such as u:0 for a piece of an unstitched body, so ids
 * and order matter. Where a record names no body, stitch and thicken take every surface there is.
 * Tests that expect a message from one feature call regenerate and look it up under the id of that
 * feature.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { norm, type Vec3 } from '../../../../base/vec';
import { meshVolume } from '../../../meshops';
import {
  area,
  areaOfFace,
  closedMesh,
  curveType,
  distanceTo,
  doubtfulInStep,
  edgesOf,
  facesOf,
  freeEdges,
  gapAtEdges,
  isValid,
  normalAt,
  pointOnEdge,
  pointsOnEdge,
  readStep,
  surfaceType,
  volume,
  writeStep,
} from '../../occt';
import { loadKernel } from '../../occt/node';
import { planeFromNormal } from '../../planes';
import { regenerate } from '../../regenerate';
import type { FeatureRecord } from '../../types';
import { block, built } from '../built.test-kit';

// The tables of test.each are worked out while the tests are collected, before this has run. They
// may hold records and numbers, but nothing that needs the kernel.
beforeAll(loadKernel);

const { PI } = Math;
/**
 * Entities are numbered e0, e1 and so on by their place, and profileChain refers to them by these
 * names. An id of the entity's own wins, because it is spread in last.
 */
const sketch = (id: string, entities: object[], plane: unknown = 'XY') => ({
  id,
  type: 'sketch',
  plane,
  entities: entities.map((entity, i) => ({ id: `e${i}`, ...entity })),
  constraints: [],
});
const at = (z: number) => ({ o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] });
const rect = (a: number[], b: number[]) => ({ t: 'rect', a, b });
const circle = (r: number, c = [0, 0]) => ({ t: 'circle', c, r });
/**
 * The sketch takes its id from the patch, so several patches fit into one list. The body goes by
 * the plain id, as in body: 'p'.
 */
const patch = (id: string, entities: object[], z = 0) => [
  sketch(`${id} sketch`, entities, at(z)),
  { id, type: 'patch', sketch: `${id} sketch` },
];
const square = patch('p', [rect([0, 0], [10, 10])]);
const cube = block('b', [0, 0], [10, 10], 10);
const remove = (body: string) => ({ id: `no ${body}`, type: 'remove', body });
/**
 * Takes a solid apart and removes the pieces with the given numbers, which follow the order of its
 * faces. The feature is called u, so only one such list fits into a model.
 */
const unstitched = (solid: object, ...gone: number[]) => [
  solid,
  { id: 'u', type: 'unstitch' },
  ...gone.map(i => remove(`u:${i}`)),
];
/**
 * Pieces 1 and 2 are the flat ends, so u:0 is left: a round wall of radius 10 and height 20, with
 * an area of 400π.
 */
const tube = unstitched({ id: 'c', type: 'cylinder', radius: 10, height: 20 }, 1, 2);
const stitch = { id: 's', type: 'stitch' };
const thicken = (thickness: number, more = {}) => ({ id: 't', type: 'thicken', thickness, ...more });
/**
 * Measures the last body alone. Where a sheet is trimmed by another body, the tool therefore has
 * to stand before the sheet in the list.
 */
const lastArea = (...records: object[]) => area(built(...records).shapes.at(-1)!);

/**
 * With surface set, the curves are drawn into walls without a floor or a lid. A negative distance
 * draws them downwards.
 */
const drawn = (entities: object[], distance: number) => [
  sketch('k', entities),
  { id: 'e', type: 'extrude', surface: true, sketch: 'k', distance },
];
/**
 * A circle of radius 2 whose middle lies x from the axis, turned into a piece of a ring.
 */
const turned = (x: number, angle: number) => [
  sketch('k', [circle(2, [x, 0])]),
  { id: 'e', type: 'revolve', surface: true, sketch: 'k', axis: 'y', angle },
];

/**
 * The middle of the oval lies 10 from the axis, which the expected volume of its skin below counts
 * on.
 */
const ovalRing = [
  sketch('k', [{ t: 'ellipse', c: [10, 0], rx: 3, ry: 2, rot: 0 }]),
  { id: 'e', type: 'revolve', surface: true, sketch: 'k', axis: 'y', angle: 360, profileChain: true },
];

// A positive thickness goes along the normal, so the volume shows which way a sheet faces. The
// round wall grows from radius 10 to 12: π(144 - 100) · 20 = 2764.6, where inwards it would be
// 2261.9. The square grows to 14 by 14 with full corners. In the turned circle, a ring section of
// π(16 - 4) travels half a turn at radius 10.
test.each<[string, object[], number]>([
  ['a circle drawn up', drawn([circle(10)], 20), 2764.6],
  ['a circle drawn down', drawn([circle(10)], -20), 2764.6],
  ['a square', drawn([rect([0, 0], [10, 10])], 5), (14 * 14 - 100) * 5],
  ['a circle turned', turned(10, 180), PI * 12 * PI * 10],
  ['a circle turned from the other side', turned(-10, 180), PI * 12 * PI * 10],
])('the sheet of %s faces outwards', (_, records, volume) =>
  expect(built(...records, thicken(2)).volumes).toEqual([expect.closeTo(volume, 1)]),
);

// The numbers are those of the changed tube, with radius 12 and height 30: a lid of radius 12, a
// wall 30 + 5 high, and a wall cut off at height 8.
test.each<[object, number]>([
  [{ type: 'patch', edges: [[-10, 0, 20]] }, PI * 144],
  [{ type: 'extendsurf', edges: [[-10, 0, 20]], distance: 5 }, PI * 24 * 35],
  [{ type: 'trimsurf', tool: { plane: 'cut' }, remove: [[0, 10, 15]] }, PI * 24 * 8],
])('%j follows its surface when that is changed', (record, wanted) => {
  // The plane is there in all three cases, though just the trim uses it.
  const plane = { id: 'cut', type: 'plane', base: 'XY', offset: 8 };
  // The first build supplies the references of the feature. The second gets them with the old
  // points, which no longer lie on the wider and higher tube: [-10, 0, 20] is 2 away from its
  // wall, so the points alone would not do.
  const { refs } = built(...drawn([circle(10)], 20), plane, { id: 'f', ...record });
  const changed = lastArea(...drawn([circle(12)], 30), plane, { id: 'f', ...record, refs: refs.f });
  expect(changed).toBeCloseTo(wanted, 0);
});

describe('thicken', () => {
  // The tube runs from radius 10 to 12, from 8 to 10, or from 9 to 11 when symmetric; turned over,
  // a positive thickness goes inwards. The open box gets four walls and a floor but no lid, hence
  // 11 and 9 in height. The oval has a girth of 15.86544, so a skin of 1 has a section of that
  // plus π, carried around a circle of radius 10.
  test.each<[string, object[], number]>([
    ['a tube outwards', [...tube, thicken(2)], 2764.6],
    ['a tube inwards', [...tube, thicken(-2)], PI * 36 * 20],
    ['a tube to both sides', [...tube, thicken(2, { symmetric: true })], PI * 40 * 20],
    ['a tube turned over', [...tube, { id: 'r', type: 'reversenormal' }, thicken(2)], PI * 36 * 20],
    ['an open box outwards', [...unstitched(cube, 5), stitch, thicken(1)], 12 * 12 * 11 - 1000],
    ['an open box inwards', [...unstitched(cube, 5), stitch, thicken(-1)], 1000 - 8 * 8 * 9],
    ['the skin of an oval ring', [...ovalRing, thicken(1)], 2 * PI * 10 * (15.86544 + PI)],
  ])('%s', (_, records, volume) => {
    const { volumes, bodies, shapes, warning } = built(...records);
    expect(volumes).toEqual([expect.closeTo(volume, 1)]);
    // The result has to be a valid solid too, since a broken one could still have the right
    // volume.
    expect([!!bodies[0].surface, isValid(shapes[0]), warning]).toEqual([false, true, '']);
  });

  test('goes to the side of the normal, and may keep its surface', () => {
    // The kept sheet is flat at height 0 and comes first, and the wall from 0 to 2 follows as a
    // body of its own. Although the operation is a join, the sheet takes no part in it.
    const { boxes } = built(...square, thicken(2, { keep: true, op: 'join' }));
    expect(boxes.map(([min, max]) => [min[2], max[2]])).toEqual([[0, 0], [0, 2]]);
  }); // biome-ignore format: short lists

  test('cuts a block smaller', () => {
    // The block measures 40 by 40 by 20. The wall goes through its full height and cuts the core
    // loose, yet both lumps stay one body, so there is one volume.
    const { volumes } = built(...tube, block('k', [-20, -20], [20, 20], 20), thicken(2, { op: 'cut' }));
    expect(volumes).toEqual([expect.closeTo(32000 - 2764.6, 1)]);
  });
});

test.each([{}, { symmetric: true }])(
  'a turned bowl, thickened %o, has level rims and the volume of its mesh',
  more => {
    // The curve begins on the axis, so the bowl is closed at the bottom and has its rims at the
    // top.
    const pts = [[0, 0], [21, 2], [27, 19], [13, 41], [16, 58]]; // biome-ignore format: one curve
    const turn = { id: 'r', type: 'revolve', sketch: 'v', axis: 'z', surface: true, profileChain: 'e0' };
    const { shapes } = built(sketch('v', [{ t: 'spline', pts }], 'XZ'), turn, thicken(2.4, more));
    const [bowl] = shapes;
    for (const edge of edgesOf(bowl).filter(one => curveType(one) === 'CIRCLE')) {
      // Four places along a circle show whether it is tilted, as one height alone would not.
      const heights = pointsOnEdge(edge, [0, 0.3, 0.6, 0.9]).map(p => p[2]);
      expect(Math.max(...heights) - Math.min(...heights)).toBeLessThan(1e-6);
    }
    expect(facesOf(bowl).map(surfaceType)).not.toContain('BSPLINE_SURFACE');
    // Two digits let the ratio be off by less than 0.005, which leaves room for the flat triangles
    // of the mesh.
    expect(meshVolume(closedMesh(bowl)) / volume(bowl)).toBeCloseTo(1, 2);
  },
);

test('a cube taken apart is six surfaces; all make a solid again, five a surface', () => {
  // Key and flag are joined into one string, so u:0true means that piece 0 is a surface.
  expect(built(...unstitched(cube)).bodies.map(b => b.key + b.surface)).toEqual(
    [0, 1, 2, 3, 4, 5].map(i => `u:${i}true`),
  );
  const whole = built(...unstitched(cube), stitch);
  // A solid has no surface flag at all, which is why undefined is expected here and not false.
  expect([whole.volumes, whole.bodies[0].surface]).toEqual([[1000], undefined]);
  expect(built(...unstitched(cube, 0), stitch).bodies.map(b => b.surface)).toEqual([true]);
});

test('a solid with a line within a face, where a shaft touches it, is a solid again after it was taken apart', () => {
  // The axis lies 4 above the floor of the cube and the radius is 4, so the shaft touches the
  // plane of the floor along a single line.
  const shaft = {
    id: 'c',
    type: 'cylinder',
    op: 'join',
    radius: 4,
    height: 10,
    at: [5, 5, 4],
    dir: [1, 0, 0],
  };
  const [volume] = built(cube, shaft).volumes;
  const { volumes, bodies } = built(cube, shaft, { id: 'u', type: 'unstitch' }, stitch);
  expect([volumes, bodies[0].surface]).toEqual([[volume], undefined]);
});

test('a hollow solid that was taken apart is hollow again, with what lies loose in it', () => {
  const ball = (id: string, op: string, radius: number) => ({
    id,
    type: 'sphere',
    op,
    radius,
    at: [5, 5, 5],
  });
  // The wall is the cube less a ball of radius 4, about 1000 - 268.1 = 731.9. The loose ball of
  // radius 1 adds about 4.2 and touches nothing.
  const hollow = [cube, ball('h', 'cut', 4), ball('l', 'new', 1)];
  const [wall, loose] = built(...hollow).volumes;
  const join = { id: 'j', type: 'combine', target: 'b', tool: 'l' };
  const apart = [{ id: 'u', type: 'unstitch', body: 'b' }, stitch];
  // Without the loose ball there are two shut sheets, one within the other, and the inner one has
  // to count as a hollow. With it there are three, and the innermost has to be solid again.
  expect(built(...hollow.slice(0, 2), ...apart).volumes).toEqual([wall]);
  expect(built(...hollow, join, ...apart).volumes).toEqual([expect.closeTo(wall + loose, 2)]);
});

test('closed surfaces that run through each other are told of when they are stitched', () => {
  // This box reaches from 5 to 15 along X and from 3 to 13 in height, so it overlaps the cube.
  // Both are shut when sewn, which makes them two solids that cross.
  const beside = { id: 'c', type: 'box', op: 'new', w: 10, d: 10, h: 10, at: [10, 5, 3] };
  const apart = ['b', 'c'].map(body => ({ id: `u${body}`, type: 'unstitch', body }));
  expect(built(cube, beside, ...apart, stitch).warning).toContain('run through each other');
});

test('a patch closes an opening whose edges were picked in any order', () => {
  // The picks go front, back, left, right, so no two in a row are neighbours until the third.
  // Without the first of them the loop stays open, and the patch is refused.
  const edges = [[5, 0, 10], [5, 10, 10], [0, 5, 10], [10, 5, 10]]; // biome-ignore format: points
  const open = unstitched(cube, 5);
  expect(built(...open, { id: 'p', type: 'patch', edges }, stitch).volumes).toEqual([1000]);
  expect(() => built(...open, { id: 'p', type: 'patch', edges: edges.slice(1) })).toThrow('one closed loop');
});

test.each([120, 180, 240])('a patch in place of a low round wall of %d° is that wall', degrees => {
  const a1 = (degrees * PI) / 180;
  const end = [20 * Math.cos(a1), 20 * Math.sin(a1)];
  const slice = [{ t: 'arc', c: [0, 0], r: 20, a0: 0, a1 }, { t: 'line', a: end, b: [0, 0] }, { t: 'line', a: [0, 0], b: [20, 0] }]; // biome-ignore format: a list
  const solid = [sketch('k', slice), { id: 'e', type: 'extrude', sketch: 'k', distance: 10 }];
  const apart = [...solid, { id: 'u', type: 'unstitch' }];
  // The number of the round face is looked up in a build of its own, since the pieces are named by
  // their place among the faces.
  const round = built(...apart).shapes.findIndex(face => surfaceType(facesOf(face)[0]) === 'CYLINDRE');
  const middle = [20 * Math.cos(a1 / 2), 20 * Math.sin(a1 / 2)];
  const edges = [[20, 0, 5], [...end, 5], [...middle, 0], [...middle, 10]]; // biome-ignore format: points
  const closed = built(...apart, remove(`u:${round}`), { id: 'p', type: 'patch', edges }, stitch);
  // The slice has an area of half of 20² times the angle, or 200 · a1, and is 10 high. At 120°
  // that is about 4188.8. A flatter or fuller patch would give another volume.
  expect(closed.volumes).toEqual([expect.closeTo(200 * a1 * 10, 1)]);
});

test('a patch within edges that lie in no plane is curved', () => {
  // These edges run around the cube past six of its corners and leave out two opposite ones, [10,
  // 0, 0] and [0, 10, 10]. No plane holds them all.
  const edges = [[5, 0, 10], [10, 5, 10], [10, 10, 5], [5, 10, 0], [0, 5, 0], [0, 0, 5]]; // biome-ignore format: points
  const [, sheet] = built(cube, { id: 'p', type: 'patch', edges }).shapes;
  expect([surfaceType(facesOf(sheet)[0]), freeEdges(sheet).length]).toEqual(['BSPLINE_SURFACE', 6]);
});

test.each([
  ['beside their fold', [20, 40]],
  ['where they turn back above themselves', [6, 10]],
])('a patch within the edges of two walls follows them %s', (_, [x, y]) => {
  const corners = [
    [0, 0],
    [30, 0],
    [x, y],
  ];
  const lines = corners.map((a, i) => ({ t: 'line', a, b: corners[(i + 1) % 3] }));
  const wedge = [sketch('k', lines), { id: 'w', type: 'extrude', sketch: 'k', distance: 25 }];
  // The outline of the two walls that meet at the origin. Their common edge is not picked, so the
  // patch has to find its own way past the fold.
  const edges = [[30, 0, 12.5], [x, y, 12.5], [15, 0, 0], [15, 0, 25], [x / 2, y / 2, 0], [x / 2, y / 2, 25]]; // biome-ignore format: points
  const { bodies, warnings } = regenerate([...wedge, { id: 'p', type: 'patch', edges }] as FeatureRecord[]);
  const [face] = facesOf(bodies[1].shape);
  expect(gapAtEdges(face)).toBeLessThan(0.01);
  // The limit is the area of both walls, about 1868 for the first case. A sheet that rounds off
  // the fold stays below it, while one that bulges outwards does not.
  expect(areaOfFace(face)).toBeLessThan(25 * (30 + Math.hypot(x, y)));
  expect(warnings).toEqual({});
});

test('a patch goes around three sides of a box', () => {
  const [x, y, z] = [13.38, 17.565, 30.16];
  const box = { id: 'b', type: 'box', w: 2 * x, d: 2 * y, h: z };
  const edges = [-1, 1].flatMap(side => [[x, side * y, z / 2], [-x, side * y, z / 2], [0, side * y, z], [side * x, 0, 0]]); // biome-ignore format: points
  const [, sheet] = built(box, { id: 'p', type: 'patch', edges }).shapes;
  // The loop parts the box in two: the lid with the sides at -x and x, about 3059, or the floor
  // with the front and back, about 2554. The patch has to stay below the smaller one.
  expect(area(sheet)).toBeLessThan(4 * (x * y + x * z));
});

test('a patch says that it cannot follow edges that wind up and down around a step', () => {
  const block = { id: 'b', type: 'box', w: 30, d: 20, h: 15 };
  const step = { id: 's', type: 'box', w: 15, d: 40, h: 10, at: [15, 0, 7.5], op: 'cut' };
  // Ten edges that make one loop at heights between 0 and 15. The patch is expected to come with a
  // warning, so the message is read under its id p.
  const edges = [[-15, 0, 0], [-15, 10, 7.5], [-3.75, 10, 15], [7.5, 0, 15], [7.5, -10, 11.25], [7.5, 0, 7.5], [11.25, 10, 7.5], [15, 0, 7.5], [15, -10, 3.75], [0, -10, 0]]; // biome-ignore format: points
  const { warnings } = regenerate([block, step, { id: 'p', type: 'patch', edges }] as FeatureRecord[]);
  expect(warnings.p).toMatch('beside the edges');
});

const ring = { id: 'r', type: 'torus', R: 28.11, r: 11.5251 };
const notch = { id: 'n', type: 'box', w: 14.055, d: 73.66, h: 6.95, at: [14.055, 0, 6.825], op: 'cut' };
const post = { id: 'b', type: 'box', w: 36.14, d: 22.12, h: 34.24 };
const corners = { id: 'c', type: 'fillet', radius: 1.73, edges: { select: 'vertical' } };
// The two sizes are areas by which the faces are found. The lid has 36.14 · 22.12 less its four
// rounded corners, or 796.8, and one rounded corner has a quarter turn of radius 1.73 times 34.24,
// or 93.
test.each([
  ['a long floor and the wall at its end', [ring, notch], [63.3, 668]],
  ['a lid and the narrow rounded corner under it', [post, corners], [796.8, 93]],
])('a patch around %s does not swing out', (_, part, sizes) => {
  const faces = facesOf(built(...part).shapes[0]);
  // A face may differ by less than 1 from its size. A change to the measures of the parts needs
  // new sizes, or no face is found.
  const borders = sizes.map(size => edgesOf(faces.find(face => Math.abs(areaOfFace(face) - size) < 1)!));
  // An edge that both faces share lies within the patch. Leaving it out gives the outline around
  // the two together.
  const once = borders.flatMap((edges, i) => edges.filter(edge => !borders[1 - i].includes(edge)));
  const edges = once.map(edge => pointOnEdge(edge, 0.5));
  const [, sheet] = built(...part, { id: 'p', type: 'patch', edges }).shapes;
  // A tenth above both faces is allowed: about 804 in the first case and 979 in the second.
  expect(area(sheet)).toBeLessThan(1.1 * (sizes[0] + sizes[1]));
});

// One line runs forwards and the other backwards, 5 above it. Joined start to start they would
// cross over in the middle; untwisted they make a flat strip of 10 by 5.
test('a ruled surface is not twisted by curves drawn against each other', () => {
  const lines = [
    sketch('a', [{ t: 'line', a: [0, 0], b: [10, 0] }]),
    sketch('b', [{ t: 'line', a: [10, 0], b: [0, 0] }], at(5)),
  ];
  expect(lastArea(...lines, { id: 'r', type: 'ruled', sketch: 'a', sketch2: 'b' })).toBeCloseTo(50, 3);
});

// Going in by 12 from radius 10 leaves no round face. The result then keeps the radius 10, and a
// warning tells that the face was moved instead.
test.each([
  [2, 12, ''],
  [-3, 7, ''],
  [-12, 10, 'moved along its normal'],
])('a round face offset by %i has the radius %i', (distance, radius, warning) => {
  const result = built(...tube, { id: 'o', type: 'offsetsurf', faces: [[0, 10, 5]], distance });
  expect(area(result.shapes[1])).toBeCloseTo(2 * PI * radius * 20, 2);
  expect(result.warning).toEqual(warning ? expect.stringContaining(warning) : '');
});

// At 45° the tip moves by the distance times the root of 2.
test.each([1, -1])('a cone offset by %d keeps a tip', distance => {
  const lines = [{ t: 'line', a: [0, 0], b: [10, -10] }];
  const cone = [
    sketch('k', lines, 'XZ'),
    { id: 'c', type: 'revolve', surface: true, sketch: 'k', axis: 'z' },
  ];
  const made = built(...cone, { id: 'o', type: 'offsetsurf', faces: [[0, 5, -5]], distance });
  // A box lists its lowest point before its highest. Turned around, the first height of the second
  // body is its top, which is where the tip lies.
  const [, [tip]] = made.boxes.map(box => box.map(p => p[2]).toReversed());
  expect([Math.abs(tip), made.warning]).toEqual([expect.closeTo(Math.SQRT2, 3), '']);
  // A slab along the slope, turned, and the tip where it would leave a funnel.
  const [volume] = built(...cone, { id: 'w', type: 'thicken', thickness: distance }).volumes;
  // The slope is 10√2 long with its middle 5 from the axis, so the sheet has an area of 100√2π. A
  // wall of 1 shifts the middle of the slab and adds or takes 10π. That makes about 413.6 for 1,
  // which goes towards the axis, and 476.4 for -1.
  expect(volume).toBeCloseTo(PI * (100 * Math.SQRT2 - 10 * distance) + (PI * Math.SQRT2) / 6, 2);
});

test('a piece that was left in its hole is not there twice when the hole is filled', () => {
  // The drill passes through both sides of the tube, but the trim removes just the piece at y =
  // 10. The one opposite is cut out too and stays in its hole. Filling both holes must give the
  // plain area of 400π, without that piece on top.
  const drill = { id: 'd', type: 'cylinder', radius: 2, height: 40, at: [0, -20, 10], dir: [0, 1, 0] };
  const trim = { id: 't', type: 'trimsurf', body: 'e', tool: { body: 'd' }, remove: [[0, 10, 10]] };
  const { shapes } = built(...drawn([circle(10)], 20), drill, trim, remove('d'), { id: 'x', type: 'untrim' });
  expect(area(shapes[0])).toBeCloseTo(2 * PI * 10 * 20, 2);
});

test('the wall on a turned part of a ball is whole in a STEP file, or is named', () => {
  const arc = { t: 'arc', c: [0, 0], r: 6, a0: 0, a1: 1.2 };
  const turn = { id: 'r', type: 'revolve', sketch: 'v', axis: 'y', surface: true, profileChain: 'e0' };
  const lay = { id: 'm', type: 'move', body: 't', pivot: [0, 0, 0], rx: 90, rz: 180 };
  const { shapes, volumes } = built(sketch('v', [arc], 'XZ'), turn, thicken(2), lay);
  const isNamed = doubtfulInStep(shapes).length > 0;
  // When the body is named as doubtful, both sides are true and the test passes. Otherwise the
  // volume that was read back has to match the one that was written.
  expect(isNamed || volume(readStep(writeStep(shapes))) / volumes[0]).toEqual(
    isNamed || expect.closeTo(1, 4),
  );
});

describe('trim', () => {
  // The sheet reaches from -4 to 6, so the plane at 0 parts it unevenly, and the area left tells
  // which side was removed: 60 or 40.
  const sheet = patch('p', [rect([-4, 0], [6, 10])]);
  const trim = (tool: object, ...points: number[][]) => ({
    id: 'x',
    type: 'trimsurf',
    body: 'p',
    tool,
    remove: points,
  });

  // The block takes 2 by 2 out of 100 and leaves 96. Half of the tube is 200π; had the cut half
  // been split where the tube closes, one quarter would have stayed and left 300π. The last trim
  // removes what lies outside a round wall of radius 2, so a disc of 4π remains.
  test('by a plane, a solid and a surface', () => {
    expect(lastArea(...sheet, trim({ plane: 'YZ' }, [-1, 5, 0]))).toBeCloseTo(60, 6);
    expect(lastArea(block('b', [0, 2], [2, 4], 2, -1), ...sheet, trim({ body: 'b' }, [1, 3, 0]))).toBeCloseTo(
      96,
      6,
    );
    // On both sides of the line where it closes, half a tube is one piece.
    const half = { ...trim({ plane: 'YZ' }, [Math.sqrt(50), Math.sqrt(50), 5]), body: 'u:0' };
    expect(lastArea(...tube, half)).toBeCloseTo(200 * PI, 3);
    const wall = unstitched({ id: 'c', type: 'cylinder', radius: 2, height: 4, at: [0, 5, -2] }, 1, 2);
    expect(lastArea(...wall, ...sheet, trim({ body: 'u:0' }, [5, 1, 0]))).toBeCloseTo(4 * PI, 6);
  });

  // The first record clicks both sides of the cut, the second a place far off the sheet. In the
  // third the plane runs along the border of the sheet at y = 0 and divides nothing.
  test.each([
    [trim({ plane: 'YZ' }, [-1, 5, 0], [1, 5, 0]), 'That would remove the whole surface'],
    [trim({ plane: 'YZ' }, [50, 5, 0]), 'Click on the part of the surface to remove'],
    [trim({ plane: 'XZ' }, [1, 5, 0]), 'The tool does not cut across the surface'],
  ])('refuses %j', (record, message) => expect(() => built(...sheet, record)).toThrow(message));
});

// A strip of 2 is added: 10 · 12 for the square, radius 12 for the disc, 100 - 9 for the hole that
// shrinks from 5 to 3, and a height of 22 for the tube.
test.each<[string, object[], number[], number]>([
  ['a straight edge', square, [5, 0, 0], 120],
  ['the rim of a disc', patch('p', [circle(10)]), [-10, 0, 0], PI * 144],
  ['the rim of a hole', patch('p', [circle(10), circle(5)]), [-5, 0, 0], PI * 91],
  ['the end of a tube', tube, [-10, 0, 20], 2 * PI * 220],
])('%s is extended away from its face, and stays one sheet', (_, records, edge, expected) => {
  const [sheet] = built(...records, { id: 'x', type: 'extendsurf', edges: [edge], distance: 2 }).shapes;
  expect(area(sheet) / expected).toBeCloseTo(1, 3);
  // A closed rim is replaced by its new one, so the number of open edges stays. The strip on the
  // square also brings two short sides, hence 2 more. A strip that was not sewn on would add still
  // more.
  expect(freeEdges(sheet).length).toBe(
    freeEdges(built(...records).shapes[0]).length + (records === square ? 2 : 0),
  );
});

test('holes are filled in the surface that they were cut from', () => {
  const untrim = { id: 'x', type: 'untrim' };
  // No faces are named, so both holes are filled, and the sheet has its 20 by 10 again.
  expect(
    lastArea(...patch('p', [rect([0, 0], [20, 10]), circle(2, [5, 5]), circle(2, [15, 5])]), untrim),
  ).toBeCloseTo(200, 6);
});

test.each([
  ['the back', [0, 1, 0]],
  ['the line where it closes', [1, 0, 0]],
])('also in a round surface, at %s', (_, dir) => {
  // The drill starts at the axis and goes one way, so it makes a single hole. That takes a little
  // over 9π, about 28, which is why the first check asks for a loss of at least 20.
  const drill = { id: 'd', type: 'cylinder', radius: 3, height: 20, at: [0, 0, 10], dir, op: 'cut' };
  expect(lastArea(...tube, drill)).toBeLessThan(400 * PI - 20);
  expect(lastArea(...tube, drill, { id: 'x', type: 'untrim' })).toBeCloseTo(400 * PI, 3);
});

test('a blend leaves both surfaces along them, untwisted', () => {
  const strips = [...square, ...patch('q', [rect([40, 0], [50, 10])], 20)];
  const blend = { id: 'x', type: 'blendsurf', edge1: [10, 5, 0], body1: 'p', edge2: [40, 5, 20], body2: 'q' };
  const { shapes, boxes } = built(...strips, blend);
  expect(boxes[2].flat()).toEqual([10, 0, 0, 40, 10, 20].map(v => expect.closeTo(v, 2)));
  const [face] = facesOf(shapes[2]);
  // Both sheets are level, so the blend has to be level too where it leaves them. With upright
  // normals at both ends it bends like an S, and is longer than the straight way of about 36.
  for (const p of [blend.edge1, blend.edge2])
    expect(Math.abs(normalAt(face, p as never)[2])).toBeGreaterThan(0.9999);
  expect(area(face)).toBeGreaterThan(10 * Math.hypot(30, 20));
});

// The angle turns the plane of the upper circle, and with it the place where that circle begins.
// The blend should still be a plain round wall of radius 10 across the gap of 30, about 1885. Any
// twist would draw it in at the waist and change the area.
test.each([0, 30, 90, 180])('tubes whose circles begin %i degrees apart are blended untwisted', angle => {
  const x = [Math.cos((angle * PI) / 180), Math.sin((angle * PI) / 180), 0];
  const upright = (id: string, plane: object) => [
    sketch(`k${id}`, [circle(10)], plane),
    { id, type: 'extrude', surface: true, sketch: `k${id}`, distance: 10 },
  ];
  const [edge1, edge2] = [[-10, 0, 10], [-10 * x[0], -10 * x[1], 40]]; // biome-ignore format: points
  const blend = { id: 'x', type: 'blendsurf', edge1, body1: 'a', edge2, body2: 'b' };
  const tubes = [...upright('a', at(0)), ...upright('b', { ...at(40), x })];
  expect(lastArea(...tubes, blend)).toBeCloseTo(2 * PI * 10 * 30, 1);
});

test.each([
  [30, 5],
  [25, 8],
  [60, 5],
])('a tube goes over into one %i mm beside it without running through itself', (apart, r) => {
  const tubes = [5, r].flatMap((radius, i) => [
    sketch(`k${i}`, [circle(radius, [i * apart, 0])]),
    { id: `t${i}`, type: 'extrude', surface: true, sketch: `k${i}`, distance: 10 },
  ]);
  const [edge1, edge2] = [[-5, 0, 10], [apart - r, 0, 10]]; // biome-ignore format: points
  const { shapes, warning } = built(...tubes, { id: 'x', type: 'blendsurf', edge1, body1: 't0', edge2, body2: 't1' }); // biome-ignore format: one line
  expect(warning).toBe('');
  // The arch from the outer side of one to that of the other leaves room for the one within.
  const heights = [0, 5].map(y => distanceTo(shapes[2], [apart / 2, y, 10]));
  // The arch rises by a quarter of its span. For 30 and 5 the inner sides are 20 apart and the
  // sheet passes 5 above the middle; the outer sides are 40 apart and it passes 10 above. Between
  // the two the way through stays open.
  expect(heights[0]).toBeCloseTo((apart - 5 - r) / 4, 0);
  expect(distanceTo(shapes[2], [apart / 2, 0, 10 + (apart + 5 + r) / 4])).toBeLessThan(0.1);
});

/**
 * This plane stands on edge: what is drawn upwards in it runs along Z.
 */
const upright = { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] };
/**
 * A bend of radius 3 that starts at the origin and leads straight up from there. The tube of
 * radius 5 drawn along it is wider than the bend, so its inner side would fold over.
 */
const path = { id: 'p', type: 'sketch', plane: upright, constraints: [], entities: [{ id: 'a', t: 'arc', c: [-3, 0], r: 3, a0: 0, a1: 3 }] }; // biome-ignore format: a record
const corner = [[0, 0], [40, 0], [40, 10], [10, 10], [10, 40], [0, 40], [0, 0]]; // biome-ignore format: points
const lShape = patch('p', corner.slice(1).map((b, i) => ({ t: 'line', a: corner[i], b }))); // biome-ignore format: one line
test.each<[string, object[], string]>([
  ['the rim of a hole extended past its middle', [...patch('p', [circle(20), circle(5)]), { id: 'x', type: 'extendsurf', edges: [[5, 0, 0]], distance: 8 }], 'use a smaller distance'],
  ['both sides of a corner extended over each other', [...lShape, { id: 'x', type: 'extendsurf', edges: [[25, 10, 0], [10, 25, 0]], distance: 8 }], 'use a smaller distance'],
  ['both sides of an opening extended over each other', [...[[24.18, 6.75, 0], [9.69, 15.5, 14.21], [14.52, 9.9, 43.78], [24.41, 19.69, 50.91]].map(([x, y, z], i) => sketch(`s${i}`, [rect([-x, -y], [x, y])], at(z))), { id: 'l', type: 'loft', surface: true, sketches: ['s0', 's1', 's2', 's3'] }, { id: 'x', type: 'extendsurf', edges: [[0, -6.75, 0], [0, 6.75, 0]], distance: 12 }], 'use a smaller distance'],
  ['two strips that cross beside far rougher ones', [...[[0, 16.99, -5.24, 6.08], [24.25, 8.3, -6.12, 4.83], [31.32, 19.75, -2.98, 4.287], [66.51, 10.72, -6.65, 5.41]].map(([z, x, low, high], i) => sketch(`s${i}`, [{ t: 'spline', pts: [[-x, 0], [0, low], [x, high]] }], at(z))), { id: 'l', type: 'loft', surface: true, sketches: ['s0', 's1', 's2', 's3'] }, { id: 'x', type: 'extendsurf', edges: [[-5.466, -4.404, 66.51], [5.783, -1.214, 66.51], [-20.926, 0, 32], [20.926, 4.242, 32]], distance: 17.9 }], 'use a smaller distance'],
  ['a ruled surface between curves that lie across', [sketch('a', [{ t: 'line', a: [0, 0], b: [10, 0] }]), sketch('b', [{ t: 'line', a: [2, -5], b: [2, 5] }]), { id: 'x', type: 'ruled', sketch: 'a', sketch2: 'b' }], 'move its curves apart'],
  ['a ruled surface that folds over by a hundredth of a millimetre', [sketch('a', [{ t: 'spline', pts: [[0.53, 10.52], [18.48, -6.88], [-16.37, -10.89]] }]), sketch('b', [{ t: 'line', a: [-8.91, -7.21], b: [-12.65, 4.83] }], planeFromNormal([6.12, -0.05, 8], norm([0.98, 0.6, 1]))), { id: 'x', type: 'ruled', sketch: 'a', sketch2: 'b' }], 'move its curves apart'],
  ['a loft that turns back', [...[0, 30, 5].map((z, i) => sketch(`s${i}`, [circle(5 + 3 * (i % 2), [i, 0])], at(z))), { id: 'x', type: 'loft', surface: true, sketches: ['s0', 's1', 's2'] }], 'move its profiles apart'],
  ['a square kept upright on a way that turns back', [{ ...path, entities: [{ t: 'spline', pts: [[0, 0], [0, 15], [-14, 9], [-8, 40]] }] }, sketch('k', [rect([-8, -5], [8, 5])]), { id: 'x', type: 'sweep', surface: true, sketch: 'k', path: 'p', orientation: 'parallel' }], 'lead the path farther apart'],
  ['a tube along a bend tighter than itself', [path, sketch('k', [circle(5)]), { id: 'x', type: 'sweep', surface: true, sketch: 'k', path: 'p' }], 'bends too sharply'],
  ['a tube a little wider than its short bend', [{ ...path, entities: [{ t: 'arc', c: [-9.54, 0], r: 9.54, a0: 0, a1: 1 }] }, sketch('k', [circle(11)]), { id: 'x', type: 'sweep', surface: true, sketch: 'k', path: 'p' }], 'bends too sharply'],
  ['a line across the axis that it turns about', [sketch('k', [{ t: 'line', a: [-5, 0], b: [10, 20] }]), { id: 'x', type: 'revolve', surface: true, sketch: 'k', axis: 'y', angle: 360 }], 'crosses the axis'],
])('%s is said to run through itself', (_, records, reason) => {
  // Some of these are refused and others are built with a warning, and either will do as long as
  // the reason is named. The feature under test therefore has the id x in all of the cases.
  const { errors, warnings } = regenerate(records as FeatureRecord[]);
  expect(errors.x ?? warnings.x).toContain(reason);
}); // biome-ignore format: a table

test('a loft that twists between leaning profiles, close to itself, does not run through itself', () => {
  const round = (pts: number[][]) => ({ t: 'spline', closed: true, pts });
  // Each row holds a place, a direction that is brought to length 1 further down, and an outline.
  const profiles: [Vec3, Vec3, object][] = [
    [[-4.28, -0.83, 24.53], [0.47, -0.86, 1], round([[11.93, 0], [0, 8.8], [-8.8, 0], [0, -11.93]])],
    [[-5.14, 7.62, 41.94], [0.64, -0.93, 1], circle(8.3)],
    [[-5.67, -4.69, 52.69], [-0.24, 0.96, 1], round([[7.29, 0], [0, 7.41], [-7.41, 0], [0, -7.29]])],
  ]; // biome-ignore format: a table
  const sketches = profiles.map(([o, n, one], i) => sketch(`s${i}`, [one], planeFromNormal(o, norm(n))));
  const loft = { id: 'x', type: 'loft', surface: true, sketches: ['s0', 's1', 's2'] };
  // The counterpart to the table above: a shape that comes close to itself without crossing must
  // not set off the warning.
  expect(built(...sketches, loft).warning).toBe('');
});

test('two faces offset into their corner end where they meet', () => {
  // The walls are 20 long and 10 high and meet at a right angle. Moved 4 into the corner, each
  // loses 4 of its length, so 2 · 16 · 10 = 320 is left; uncut they would have 400 and cross.
  const lines = [{ t: 'line', a: [0, 0], b: [20, 0] }, { t: 'line', a: [20, 0], b: [20, 20] }]; // biome-ignore format: two lines
  const faces = [[10, 0, 5], [20, 10, 5]]; // biome-ignore format: points
  const inwards = { id: 'x', type: 'offsetsurf', faces, distance: 4 };
  const { shapes, warning } = built(...drawn(lines, 10), inwards);
  expect([area(shapes[1]), warning]).toEqual([expect.closeTo(320, 3), '']);
});

test('two cones offset into the corner between them end where they meet', () => {
  const lines = [{ t: 'line', a: [20, 0], b: [33, 7] }, { t: 'line', a: [33, 7], b: [46, 0] }]; // biome-ignore format: two lines
  const plane = { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] };
  const { shapes, warning } = built(
    { id: 'k', type: 'sketch', plane, entities: lines.map((line, i) => ({ id: `k${i}`, ...line })) },
    { id: 'r', type: 'revolve', surface: true, sketch: 'k', axis: 'z', angle: 360, profileChain: 'k0' },
    { id: 'x', type: 'offsetsurf', faces: [[0, 26.5, 3.5], [0, 39.5, 3.5]], distance: 1.65 }, // biome-ignore format: points
  );
  const slope = Math.hypot(13, 7);
  // The normal leans by 7 to 13, so an offset of 1.65 moves the free ends sideways by 1.65 · 7 /
  // 14.76, about 0.78. The cones still meet at radius 33, so their areas add up to one ring
  // between least and most, stretched by slope / 13.
  const [least, most] = [20 + (1.65 * 7) / slope, 46 - (1.65 * 7) / slope];
  expect([area(shapes[1]), warning]).toEqual([
    expect.closeTo((PI * (most ** 2 - least ** 2) * slope) / 13, 2),
    '',
  ]);
});

test('a cone that narrows upwards is thickened outwards', () => {
  const circle = { id: 'c', t: 'circle', c: [0, 0], r: 5 };
  const drawn = { id: 'k', type: 'sketch', plane: 'XY', entities: [circle] };
  // The side leans inwards by 5°, and so its normal points upwards by the same angle.
  const body = { id: 'a', type: 'extrude', sketch: 'k', distance: 18, taper: -5 };
  const wall = { id: 'w', type: 'thicken', bodies: ['b:0'], thickness: 2 };
  const { bodies, boxes } = built(drawn, body, { id: 'b', type: 'unstitch' }, wall);
  // A wall of 2 reaches 2 · cos 5° sideways, so the widest place is about 6.99 from the axis.
  // Inwards it would not get past 5.
  expect(boxes[bodies.findIndex(({ key }) => key === 'w')][1][0]).toBeCloseTo(
    5 + 2 * Math.cos(Math.PI / 36),
    2,
  );
});

test('a wall on turned sides that are almost in line weighs what it should', () => {
  // The outline turns by less than 3° at the first inner corner and by about 23° at the second, so
  // one list covers both an almost straight joint and a clear one.
  const corners = [[10.72, 0], [9.081, 10.742], [8.359, 17.596], [11.149, 26.801]]; // biome-ignore format: a list
  const entities = corners.slice(1).map((b, i) => ({ id: `l${i}`, t: 'line', a: corners[i], b }));
  const { volumes } = built(
    { id: 'k', type: 'sketch', plane: 'XZ', entities },
    { id: 'r', type: 'revolve', surface: true, sketch: 'k', angle: 360 },
    { id: 'w', type: 'thicken', bodies: ['r'], thickness: 1.989, symmetric: true },
  );
  // The turned band between two outlines that are mitred at their corners.
  expect(volumes).toEqual([expect.closeTo(3266.166, 2)]);
});

test('a duct between rectangles gets one wall, mitred at its corners', () => {
  // The measures are half widths, at heights 0, 20 and 40. One side narrows and widens again while
  // the other does the opposite, so the walls are curved.
  const sections = [[20, 15], [14, 18], [17, 12]].map(([w, d], i) => sketch(`s${i}`, [rect([-w, -d], [w, d])], at(20 * i))); // biome-ignore format: one line
  const duct = { id: 'l', type: 'loft', surface: true, sketches: ['s0', 's1', 's2'] };
  const { shapes, warning } = built(...sections, duct, thicken(1.5));
  expect([shapes.length, isValid(shapes[0]), warning]).toEqual([1, true, '']);
  expect(meshVolume(closedMesh(shapes[0])) / volume(shapes[0])).toBeCloseTo(1, 2);
});

test('a hopper between rectangles stays open at both ends', () => {
  const sections = [[10.36, 10.28, 0], [23.02, 23.95, 12.6], [23.72, 23.34, 34.76]].map(([w, d, z], i) => sketch(`s${i}`, [rect([-w, -d], [w, d])], at(z))); // biome-ignore format: one line
  const hopper = { id: 'l', type: 'loft', surface: true, ruled: true, sketches: ['s0', 's1', 's2'] };
  const sheet = area(built(...sections, hopper).shapes[0]);
  const [volume] = built(...sections, hopper, thicken(1)).volumes;
  // A wall of 1 weighs about as much as its sheet has area, and the mitred corners add a little. A
  // lid over the upper end alone would add some 2214 and push the ratio past the limit.
  expect(volume / sheet).toBeGreaterThan(1);
  expect(volume / sheet).toBeLessThan(1.05);
});

test('a funnel down to its tip gets a wall, which can be shown', () => {
  // The outline starts on the axis, so the funnel ends in a point, where the wall has no rim.
  const pts = [[0, 0], [15, 3], [33, 17]]; // biome-ignore format: points
  const lines = pts.slice(1).map((b, i) => ({ t: 'line', a: pts[i], b }));
  const turn = { id: 'r', type: 'revolve', sketch: 'v', axis: 'z', surface: true, profileChain: 'e0' };
  const [funnel] = built(sketch('v', lines, 'XZ'), turn, thicken(0.65)).shapes;
  expect(meshVolume(closedMesh(funnel)) / volume(funnel)).toBeCloseTo(1, 2);
});

test('what bends too tightly is refused with the thickness that fits', () => {
  // An oval bends most tightly at its long ends, with a radius of 3² / 10 = 0.9. A wall of 3
  // cannot go inwards there, while one of 0.5 can, and the message has to offer a number below 1.
  const oval = [{ t: 'ellipse', c: [0, 0], rx: 10, ry: 3 }];
  const inwards = (thickness: number) => built(...drawn(oval, 20), thicken(thickness));
  expect(() => inwards(-3)).toThrow(/use 0\.\d+ mm or less, or the other side/);
  expect(inwards(-0.5).shapes).toHaveLength(1);
});
