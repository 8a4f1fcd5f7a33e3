// Bodies placed, repeated and joined.
import { beforeAll, describe, expect, test } from 'vitest';
import { toRadians } from '../../../../base/numbers';
import { facesOf, fuse, mirrored, namesOf, trianglesOf, volume } from '../../occt';
import { Skin } from '../../occt/meshing/membership';
import { loadKernel } from '../../occt/node';
import { block, built, cube } from '../built.test-kit';
import { rod } from '../modify/curved.test-kit';

beforeAll(loadKernel);

/** 2 x 4 x 6, a corner at the origin. */
const brick = block('b', [0, 0], [2, 4], 6);
const first = (type: string, fields: object) => built(brick, { id: 'f', type, ...fields });

test.each<[string, object, number[][]]>([
  ['about z before x, through the middle', { rz: 90, rx: 90 }, [[-1, -1, 2], [3, 5, 4]]],
  ['about z before y', { rz: 90, ry: 90 }, [[-2, 1, 1], [4, 3, 5]]],
  ['about a pivot, then on its way', { rz: 90, pivot: [0, 0, 0], t: [0, 0, 5] }, [[-4, 0, 5], [0, 2, 11]]],
  ['about an axis where that lies', { raxis: { o: [2, 0, 0], d: [0, 0, 1] }, rangle: 180 }, [[2, -4, 0], [4, 0, 6]]],
])('move turns %s', (_, fields, box) => {
  expect(first('move', fields).boxes).toEqual([box]);
}); // biome-ignore format: a table

test('a moved copy is a body of its own and tells where it came from', () => {
  const { bodies, boxes } = first('move', { t: [5, 0, 0], copy: true });
  expect(bodies.map(b => `${b.key} ${b.name}`)).toEqual(['b Body1', 'f Body2']);
  expect(boxes.map(([min]) => min[0])).toEqual([0, 5]);
  const m = [1, 0, 0, 5, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  expect(bodies[1].shape.__knXf).toEqual({ src: bodies[0].shape, m });
});

test('align brings one point onto the other', () => {
  const { boxes } = first('align', { from: { p: [2, 4, 6] }, to: [9, 9, 9] });
  expect(boxes).toEqual([[[7, 5, 3], [9, 9, 9]]]); // biome-ignore format: one box
});

test.each<[string, object, number[][]]>([
  ['yz unless told', {}, [[-2, 0, 0], [0, 4, 6]]],
  ['a world plane through a point', { plane: 'XZ', origin: [0, 5, 0] }, [[0, 6, 0], [2, 10, 6]]],
  ['a plane by its normal', { plane: { o: [0, 0, 7], n: [0, 0, 1] } }, [[0, 0, 8], [2, 4, 14]]],
])('mirror in %s', (_, fields, box) => {
  const { boxes, volumes } = first('mirror', fields);
  expect(boxes[1]).toEqual(box);
  expect(volumes).toEqual([48, 48]);
}); // biome-ignore format: a table

test('a mirror image may join its body, also from afar', () => {
  expect(first('mirror', { join: true })).toMatchObject({ volumes: [96], faces: [6] });
  expect(first('mirror', { join: true, origin: [9, 0, 0] })).toMatchObject({ volumes: [96], faces: [12] });
});

describe('a housing that is alike on both sides', () => {
  // The patches at its lower corners are not quite mirror images of each other: joining the two may have no end.
  const housing = [
    { id: 'h', type: 'box', w: 90.2, d: 57.6, h: 17.9 },
    { id: 'r', type: 'fillet', radius: 1.9, edges: { select: 'vertical' } },
    { id: 'b', type: 'fillet', radius: 2.6, edges: { select: 'bottom' } },
  ];
  const images = ['YZ', 'XZ'].map(plane => ({ id: plane, type: 'mirror', plane, join: true }));

  test('stays what it is when its image is joined, and the dialog says so', () => {
    const { volumes, shapes, warnings } = built(...housing, ...images);
    expect(volumes[0]).toBeCloseTo(built(...housing).volumes[0], 1);
    for (const { id } of images) expect(warnings[id]).toContain('alike on both sides');
    // What was picked on the image while it stood apart is still found.
    for (const face of facesOf(shapes[0])) expect(namesOf(face).some(name => name.includes('@'))).toBe(true);
  });

  test('is joined to its image in another way where the first has no end', () => {
    const [shape] = built(housing[0], { ...housing[1], radius: 1.5 }, housing[2]).shapes;
    const both = fuse([shape, mirrored(shape, [0, 0, 0], [1, 0, 0])]);
    expect(volume(both)).toBeCloseTo(volume(shape), 1);
  });

  test('loses a hole that only one side has', () => {
    const hole = { id: 'o', type: 'cylinder', radius: 3, height: 30, at: [20, 0, -5], op: 'cut' };
    const { volumes, warning } = built(...housing.slice(0, 2), hole, images[0]);
    expect([volumes, warning]).toEqual([built(...housing.slice(0, 2)).volumes, '']);
  });
});

test.each([0, 33])(
  'a bar whose belly leans to one side grows by its mirror image, turned by %i degrees',
  rz => {
    const belly = (z: number) => 0.5 * (1 - (z / 20) ** 2) ** 2;
    const sections = [-20, -15, -10, -5, 0, 5, 10, 15, 20].map(z => ({
      id: `s${z}`,
      type: 'sketch',
      plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
      entities: [{ id: 'c', t: 'circle', c: [belly(z), 0], r: 8 }],
    }));
    const ends = [-30, 20].map(z => rod(`e${z}`, 8, 10, { at: [0, 0, z], op: 'join' }));
    const loft = { id: 'l', type: 'loft', sketches: sections.map(({ id }) => id) };
    const bar = [...sections, loft, ...ends, { id: 't', type: 'move', rz, pivot: [0, 0, 0] }];
    const [x, y] = [Math.cos(toRadians(rz)), Math.sin(toRadians(rz))];
    const mirrored = (n: number[]) =>
      built(...bar, { id: 'm', type: 'mirror', plane: { o: [0, 0, 0], n }, join: true });
    const [before] = built(...bar).volumes;
    // Twice the radius times the way between the two bellies.
    expect(mirrored([x, y, 0]).volumes[0] - before).toBeCloseTo((4 * 8 * 0.5 * 40 * 8) / 15, 0);
    expect(mirrored([-y, x, 0]).warning).toContain('alike on both sides');
  },
);

describe('patterns', () => {
  const pattern = (fields: object, type = 'pattern') => built(cube, { id: 'p', type, ...fields });

  test.each<[string, object, number, number[], number[]]>([
    ['overlapping copies count once', { nx: 3, dx: 5 }, 2000, [0, 0, 0], [20, 10, 10]],
    ['a grid', { nx: 3, dx: 20, ny: 2, dy: -20 }, 6000, [0, -20, 0], [50, 10, 10]],
    ['up and along', { nx: 2, dx: 10, ny: 3, dy: 10, axes: 'xz' }, 6000, [0, 0, 0], [20, 10, 30]],
    ['on both sides', { nx: 4, dx: 10, sym: true }, 4000, [-10, 0, 0], [30, 10, 10]],
    ['many that overlap', { nx: 400, dx: 4 }, 160600, [0, 0, 0], [1606, 10, 10]],
    ['copies without a distance', { nx: 400 }, 1000, [0, 0, 0], [10, 10, 10]],
    ['nothing to repeat', { nx: 0, dx: 5 }, 1000, [0, 0, 0], [10, 10, 10]],
  ])('%s', (_, fields, volume, min, max) => {
    const { volumes, boxes } = pattern(fields);
    expect([volumes, boxes]).toEqual([[volume], [[min, max]]]);
  });

  test('a quantity that a parameter has made 0 or no whole number is told', () => {
    const said = [{ nx: 0 }, { nx: 2.5, dx: 20 }, { nx: 2, dx: 20 }].map(
      fields => pattern(fields).warnings.p,
    );
    expect(said).toEqual(['A quantity of 0 counts as 1', 'A quantity of 2.5 counts as 2', undefined]);
  });

  // The cube covers 0 to 90 degrees about the z axis, 10 wide.
  test.each<[string, object, number, number[], number[]]>([
    ['a full circle', { n: 4 }, 4000, [-10, -10, 0], [10, 10, 10]],
    ['part of a circle', { n: 2, angle: 90 }, 2000, [-10, 0, 0], [10, 10, 10]],
    ['both ways in turn', { n: 4, full: false, angle: 270, sym: true }, 4000, [-10, -10, 0], [10, 10, 10]],
    ['one more ahead than behind', { n: 2, full: false, angle: 90, sym: true }, 2000, [-10, 0, 0], [10, 10, 10]],
    ['round to the start again', { n: 5, full: false, angle: 360 }, 4000, [-10, -10, 0], [10, 10, 10]],
    ['about another axis', { n: 2, axis: 'x' }, 2000, [0, -10, -10], [10, 10, 10]],
  ])('%s', (_, fields, volume, min, max) => {
    const { volumes, boxes } = pattern(fields, 'cpattern');
    expect([volumes, boxes]).toEqual([[volume], [[min, max]]]);
  }); // biome-ignore format: a table

  test.each([
    [{ n: 5, full: false, angle: 360 }, 'Only 4 of 5 copies stand apart'],
    [{ n: 5, full: false, angle: 0 }, 'angle is 0'],
    [{ n: 5, angle: -360 }, ''],
    [{ n: 5, full: false, angle: 270 }, ''],
  ])('%j says "%s"', (fields, text) => {
    const { warning } = pattern(fields, 'cpattern');
    if (text) expect(warning).toContain(text);
    else expect(warning).toBe('');
  });

  const plane = { o: [0, 0, 0], x: [0, 1, 0], n: [1, 0, 0] };
  const path = {
    id: 's',
    type: 'sketch',
    plane,
    constraints: [],
    entities: [
      { id: 'l1', t: 'line', a: [0, 0], b: [100, 0] },
      { id: 'l2', t: 'line', a: [100, 0], b: [100, 100] },
    ],
  };
  // The path goes 100 along y, then 100 up.
  test.each<[string, object, number, number[]]>([
    ['over the whole path', { n: 3 }, 3000, [10, 110, 110]],
    ['over a part of it', { n: 3, distance: 150 }, 3000, [10, 110, 60]],
    ['by a spacing, and not past the end', { n: 9, extent: 'spacing', distance: 150 }, 3000, [10, 110, 110]],
    ['turning with the path', { n: 2, distance: 150, orientation: 'path' }, 2000, [10, 100, 60]],
  ])('copies %s', (_, fields, volume, max) => {
    const { volumes, boxes } = built(path, cube, { id: 'p', type: 'pathpattern', path: 's', ...fields });
    expect([volumes, boxes[0][1]]).toEqual([[volume], max]);
  });

  test.each([
    [2, 'The last of 2 copies lies closer at the end of the path, which is only 200 mm long'],
    [4, '3 of 4 copies lie in each other at the end of the path, which is only 200 mm long'],
    [1, undefined],
  ])('%d copies at more than its length: %s', (n, text) => {
    const far = { id: 'p', type: 'pathpattern', path: 's', n, extent: 'spacing', distance: 250 };
    expect(built(path, cube, far).warnings.p).toBe(text);
  });

  test('copies turn as far as the arc that they follow', () => {
    const arc = { id: 'a', t: 'arc', c: [0, 0], r: 50, a0: 0, a1: Math.PI / 2 };
    const way = { ...path, plane: 'XY', entities: [arc] };
    const bar = block('b', [40, -1], [60, 1], 5);
    const along = { id: 'p', type: 'pathpattern', path: 's', n: 2, orientation: 'path' };
    expect(built(way, bar, along).boxes).toEqual([[[-1, -1, 0], [60, 60, 5]]]); // biome-ignore format: one box
  });

  test('copies stand right on a wide arc, and turn with it, however far round it goes', () => {
    const arc = { id: 'a', t: 'arc', c: [0, 0], r: 500, a0: 0, a1: (5 / 3) * Math.PI };
    const way = { ...path, plane: 'XY', entities: [arc] };
    const pin = block('b', [499, -1], [501, 1], 5);
    const along = { id: 'p', type: 'pathpattern', path: 's', n: 11, orientation: 'path' };
    // The fourth of them stands a quarter of the way round.
    const [[, max]] = built(way, pin, along).boxes;
    expect(max[1]).toBeCloseTo(501, 3);
  });

  test('where the path closes, the last copy lies on the first', () => {
    const ring = { ...path, plane: 'XY', entities: [{ id: 'a', t: 'ellipse', c: [0, 0], rx: 50, ry: 20 }] };
    const along = { id: 'p', type: 'pathpattern', path: 's', n: 5, orientation: 'path' };
    expect(built(ring, block('b', [40, -1], [60, 1], 5), along)).toMatchObject({
      volumes: [800],
      faces: [24],
      warning: expect.stringContaining('4 stand apart'),
    });
  });

  test('a hole may stand after its pattern, and change there', () => {
    const plate = block('b', [-50, -50], [50, 50], 10);
    const drilled = (diameter: number) =>
      built(
        plate,
        { id: 'p', type: 'pattern', feature: 'h', nx: 3, dx: 20 },
        { id: 'h', type: 'hole', p: [0, 0, 10], n: [0, 0, 1], through: true, diameter },
      ).volumes[0];
    expect([2, 4].map(drilled)).toEqual([2, 4].map(d => expect.closeTo(1e5 - 7.5 * Math.PI * d * d, 2)));
  });

  test('a hole is repeated where a move has taken it', () => {
    const hole = { id: 'h', type: 'hole', p: [30, 0, 10], n: [0, 0, 1], diameter: 2, depth: 3 };
    const laid = { id: 'm', type: 'move', body: 'b', t: [7, 0, 200], rx: 90 };
    const rows = { id: 'p', type: 'pattern', feature: 'h', nx: 4, dx: -10 };
    const { volumes, warning } = built(block('b', [-50, -50], [50, 50], 10), hole, laid, rows);
    expect([volumes, warning]).toEqual([[expect.closeTo(1e5 - 12 * Math.PI, 2)], '']);
  });

  test('holes are repeated, each its own way in', () => {
    const plate = block('b', [-50, -50], [50, 50], 10);
    const hole = { id: 'h', type: 'hole', p: [30, 0, 10], n: [0, 0, 1], diameter: 2, through: true };
    const rows = built(plate, hole, {
      id: 'p',
      type: 'pattern',
      feature: 'h',
      nx: 3,
      dx: -10,
      ny: 2,
      dy: 10,
    });
    expect(rows.faces).toEqual([12]);
    const side = { ...hole, p: [50, 0, 5], n: [1, 0, 0], through: false, depth: 3 };
    const around = built(plate, side, { id: 'p', type: 'cpattern', feature: 'h', n: 4 });
    expect(around.faces).toEqual([14]);
    expect(around.volumes[0]).toBeCloseTo(100_000 - 12 * Math.PI, 2);
    const across = built(
      plate,
      { ...side, through: true },
      { id: 'p', type: 'cpattern', feature: 'h', n: 4 },
    );
    expect([across.faces, across.warning]).toEqual([
      [10],
      '2 of the 3 copies cut nothing, where there is a hole already',
    ]);
  });
});

describe('combine', () => {
  const other = block('o', [5, 0], [15, 10], 10);
  const COMBINED = { id: 'f', type: 'combine', target: 'c', tool: 'o' };
  const combine = (fields: object, second: object = other) => built(cube, second, { ...COMBINED, ...fields });

  test.each<[string, object, number[]]>([
    ['join', {}, [1500]],
    ['cut', { op: 'cut' }, [500]],
    ['intersect', { op: 'intersect', keepTool: true }, [500, 1000]],
  ])('%s', (_, fields, volumes) => {
    expect(combine(fields).volumes).toEqual(volumes);
  });

  test.each(['c', 'o'])(
    'two that a join before it has made one stay as they are, with %s for a target',
    target => {
      const both = built(
        cube,
        { ...other, op: 'join' },
        { ...COMBINED, target, tool: target === 'c' ? 'o' : 'c' },
      );
      expect(both).toMatchObject({
        volumes: [1500],
        warning: expect.stringContaining('nothing left to join'),
      });
    },
  );

  test('bodies apart are left alone or gone, and the user is told', () => {
    const far = block('o', [50, 0], [60, 10], 10);
    expect(combine({ op: 'cut' }, far)).toMatchObject({
      volumes: [1000],
      warning: expect.stringContaining('nothing was cut'),
    });
    const { bodies, warning } = combine({ op: 'intersect', keepTool: true }, far);
    expect([bodies.map(b => b.key), warning]).toEqual([['o'], expect.stringContaining('nothing is left')]);
    expect(combine({}, far).warning).toBe(
      'Body1 and Body2 do not touch — they are one body in 2 pieces that do not hang together',
    );
    expect(combine({}, block('o', [10, 10], [20, 20], 10)).warning).toContain(
      'Body1 and Body2 touch only at an edge',
    );
    expect(combine({}).warning).toBe('');
    const pair = { id: 'm', type: 'mirror', body: 'o', join: true };
    expect(built(far, pair).warning).toContain('does not reach its mirror image');
    const full = built(cube, far, COMBINED, { id: 's', type: 'shell', thickness: 1, faces: [[5, 5, 10]] });
    expect([full.volumes, full.warning]).toEqual([
      [1000 - 8 * 8 * 9 + 1000],
      expect.stringContaining('1 of them has no open face and stays full'),
    ]);
  });
});

test.each<[string, object]>([
  ['Body not found', { type: 'move', body: 'x' }],
  ['Pick two different bodies', { type: 'combine' }],
  ['Pick a Hole feature to pattern', { type: 'pattern', feature: 'b' }],
  ['Path sketch is missing', { type: 'pathpattern', path: 'x' }],
])('%s', (message, fields) => {
  expect(() => built(brick, { id: 'f', ...fields })).toThrow(message);
});

test('a hub that meets some free blades of a pattern is joined to those, and the others stay', () => {
  const verts = [[10, -5, -2], [22, -5, -2], [22, 5, 2], [10, 5, 2.5]]; // biome-ignore format: a small table
  const blade = {
    id: 'b',
    type: 'form',
    levels: 0,
    thicken: 2,
    cage: { verts, faces: [[0, 1, 2, 3]], creases: [] },
  };
  const blades = { id: 'c', type: 'cpattern', body: 'b', n: 2, angle: 360, full: true, axis: 'z' };
  const hub = { id: 'h', type: 'cylinder', op: 'join', radius: 12, height: 16, at: [3, 0, -8] };
  const [alone] = built(blade).volumes;
  const [joined] = built(blade, hub).volumes;
  expect(built(blade, blades, hub).volumes[0]).toBeCloseTo(joined + alone, 1);
});

test('a coil that crosses its mirror image is united with it, and holds nothing twice', () => {
  const coil = { id: 'c', type: 'coil', at: [2.66, -2.9, -3.31], radius: 14.79, pitch: 7.2, height: 16.488 };
  const { volumes, shapes } = built(
    { ...coil, section: 1.296, sectionType: 'triangle' },
    { id: 'o', type: 'offsetface', faces: [[17.45, -2.9, -3.31]], distance: 3.99 },
    { id: 'm', type: 'mirror', plane: 'XY', join: true },
  );
  const skin = new Skin(trianglesOf(shapes[0], 0.02, 0.15));
  // Where one of them passes through the other.
  expect(skin.turnsAround([-11.85, 0.02, -0.02])).toBe(1);
  expect(volumes[0]).toBeCloseTo(232.56, 1);
});

test.each([
  ['a coil', [{ type: 'coil', radius: 10, pitch: 6, height: 18, section: 2 }], 'YZ', 1020.66],
  ['a square coil', [{ type: 'coil', radius: 8, pitch: 5, height: 12, section: 3, sectionType: 'square' }], 'YZ', 1534.54],
  ['a thread', [{ type: 'cylinder', radius: 13.62, height: 5.91 }, { type: 'thread', modeled: true, pitch: 1.5, face: { o: [0, 13.62, 4.7] } }], 'XZ', 3333.98],
])('%s is made one with its image, which touches it all along the plane', (_, records, plane, volume) => {
  const mirror = { type: 'mirror', body: 'f0', plane, join: true };
  const { volumes } = built(...[...records, mirror].map((record, i) => ({ id: `f${i}`, ...record })));
  expect(volumes[0] / volume).toBeCloseTo(1, 4);
}); // biome-ignore format: a table
