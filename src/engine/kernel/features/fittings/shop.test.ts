// Lips, slits, vents, seats, dovetails and hooks. Volumes are worked out from the sizes.
import { beforeAll, describe, expect, test } from 'vitest';
import { area, facesOf, isValid, readStep, solidsOf, surfaceType, volume, writeStep } from '../../occt';
import { loadKernel } from '../../occt/node';
import { block, built, cube } from '../built.test-kit';

beforeAll(loadKernel);

const { PI, sqrt } = Math;
/** 40 x 30 x 10 with walls of 3 on a floor of 2. */
const tray = [block('t', [0, 0], [40, 30], 10), { ...block('in', [3, 3], [37, 27], 10, 2), op: 'cut' }];
const TRAY = 12_000 - 34 * 24 * 8;
const sketch = (z: number, ...entities: object[]) => ({
  id: 'k',
  type: 'sketch',
  plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
  entities: entities.map((e, i) => ({ id: `e${i}`, ...e })),
});
const rect = (w: number, h: number) => ({ t: 'rect', a: [-w / 2, -h / 2], b: [w / 2, h / 2] });
const added = (before: object[], record: object) =>
  built(...before, { id: 'f', ...record }).volumes[0] - built(...before).volumes[0];

describe('lip', () => {
  const lip = { type: 'lip', face: { o: [1.5, 15, 10] }, clearance: 0.2 };
  const drilled = [
    { ...tray[0] },
    { id: 'h', type: 'hole', p: [0.8, 0.8, 10], diameter: 1, depth: 3 },
    tray[1],
  ];
  test.each<[string, object[], object, number]>([
    ['inside, without the clearance', tray, {}, 2 * (36 * 26 - 34 * 24)],
    ['outside', tray, { side: 'outer' }, 2 * (40 * 30 - 38 * 28)],
    ['a groove, with it', tray, { kind: 'groove' }, -2.2 * (36.4 * 26.4 - 34 * 24)],
    ['round the opening, not round a screw hole', drilled, {}, 2 * (36 * 26 - 34 * 24)],
  ])('%s', (_, before, fields, volume) =>
    expect(added(before, { ...lip, ...fields })).toBeCloseTo(volume, 2),
  );

  test('on an oval rim can be handed to another program', () => {
    const cup = [
      sketch(0, { t: 'ellipse', c: [0, 0], rx: 30, ry: 18, rot: 0 }),
      { id: 'e', type: 'extrude', sketch: 'k', distance: 10 },
      { id: 's', type: 'shell', thickness: 3, faces: { select: 'top' } },
    ];
    const { shapes, volumes } = built(...cup, { ...lip, id: 'f', face: { o: [28.5, 0, 10] } });
    expect(volume(readStep(writeStep(shapes)))).toBeCloseTo(volumes[0], 2);
  });

  // Along the rim of this hollow, straight and round edges miss each other by a thousandth of a millimetre.
  test('in a lofted box with rounded corners the groove has one wall beside each edge', () => {
    const profile = (id: string, w: number, d: number, r: number, z: number) => {
      const [x, y] = [w - r, d - r];
      const corners = [[x, y], [-x, y], [-x, -y], [x, -y]]; // biome-ignore format: points
      const sides = [[x, d, -x, d], [-w, y, -w, -y], [-x, -d, x, -d], [w, -y, w, y]]; // biome-ignore format: points
      const arcs = corners.map((c, i) => ({ t: 'arc', c, r, a0: (i * PI) / 2, a1: ((i + 1) * PI) / 2 }));
      return { ...sketch(z, ...arcs, ...sides.map(([a, b, c, e]) => ({ t: 'line', a: [a, b], b: [c, e] }))), id }; // biome-ignore format: one line
    };
    const box = [
      profile('k0', 28.34, 43.14, 6.8016, 0),
      profile('k1', 32.591, 49.611, 7.82184, 34.42),
      { id: 'b', type: 'loft', sketches: ['k0', 'k1'] },
      { id: 's', type: 'shell', thickness: 3, faces: { select: 'top' } },
    ];
    const groove = { ...lip, id: 'g', kind: 'groove', face: { o: [-31.1, 0, 34.42] }, width: 2.55, height: 2.64, clearance: 0 }; // biome-ignore format: one line
    const [shape] = built(...box, groove).shapes;
    expect([isValid(shape), facesOf(shape).length]).toEqual([true, 28]);
  });

  /** With a wall of 2. */
  const loftedCup = (radii: number[], step: number) => {
    const circles = radii.map((r, i) => ({
      ...sketch(step * i, { t: 'circle', c: [0, 0], r }),
      id: `k${i}`,
    }));
    return [
      ...circles,
      { id: 'b', type: 'loft', sketches: circles.map(({ id }) => id) },
      { id: 's', type: 'shell', thickness: 2, faces: { select: 'top' } },
    ];
  };

  test.each([
    ['lip', [20, 22], 2 * PI * (22 ** 2 - 21 ** 2)],
    ['groove', [18, 20, 22], -PI * ((22 ** 3 - 21.6 ** 3) / 0.6 - 2 * 21 ** 2)],
  ])('a %s along the outside of a cup lofted through circles of %j', (kind, radii, volume) => {
    const rim = { ...lip, kind, side: 'outer', face: { o: [21, 0, 10 * (radii.length - 1)] }, clearance: 0 };
    expect(added(loftedCup(radii, 10), rim)).toBeCloseTo(volume, 1);
  });

  test.each([
    ['comes in only further down', [14, 20, 20], 5, 19, 18.9, 6],
    ['flares out by 45°', [15, 25], 10, 24, 22.1, 3],
  ])('a groove leaves no fin of a wall that %s', (_, radii, step, rim, clear, height) => {
    const groove = { ...lip, id: 'g', kind: 'groove', face: { o: [rim, 0, 10] }, height, clearance: 0 };
    const at = [0, 0, 10.1 - height];
    const above = { id: 'c', type: 'cylinder', op: 'cut', radius: clear, height: height - 0.1, at };
    expect(built(...loftedCup(radii, step), groove, above).warning).toContain('did not remove anything');
  });

  test.each<[object, string]>([
    [{ width: 2.9 }, ''],
    [{ width: 3.1 }, 'wider than the rim'],
    [{ width: 2.7, kind: 'groove' }, ''],
    [{ width: 2.8, kind: 'groove' }, 'as wide as the rim'],
    [{ width: 2.8, kind: 'groove', side: 'outer' }, 'as wide as the rim'],
  ])('%j on a wall of 3: "%s"', (fields, said) => {
    const { warning } = built(...tray, { ...lip, ...fields, id: 'f' });
    expect([warning !== '', warning]).toEqual([said !== '', expect.stringContaining(said)]);
  });

  test.each([
    ['inner', -3, [34, 24], [36.4, 26.4]],
    ['outer', 3, [40, 30], [37.6, 27.6]],
  ])('an %s groove leaves no fin of a drafted wall', (side, taper, rim, kept) => {
    const sides = (size: number[], distance: number, taper: number) => [
      { ...sketch(10, rect(size[0], size[1])), id: `k${distance}` },
      { id: `e${distance}`, type: 'extrude', sketch: `k${distance}`, distance, taper },
    ];
    const inner = sides([34, 24], -8, side === 'inner' ? taper : 0);
    const tub = [...sides([40, 30], -10, side === 'outer' ? taper : 0), inner[0], { ...inner[1], op: 'cut' }];
    const lean = 2.2 * Math.tan((taper * PI) / 180);
    const [w, h] = rim.map(size => size + lean); // half-way down
    const groove = Math.abs(2.2 * (w * h + lean ** 2 / 3 - kept[0] * kept[1]));
    expect(added(tub, { ...lip, face: { o: [18.5, 0, 10] }, kind: 'groove', side })).toBeCloseTo(-groove, 2);
  });

  test('on a tube', () => {
    const tube = [10, 7].map((radius, i) => ({
      id: `r${i}`,
      type: 'cylinder',
      radius,
      height: 5,
      op: i ? 'cut' : 'new',
    }));
    expect(added(tube, { ...lip, face: { o: [9, 0, 5] } })).toBeCloseTo(30 * PI, 2);
  });

  test('can be changed again and again on a part with round corners', () => {
    const box = [
      block('b', [-55, -39], [55, 39], 41),
      { id: 'r', type: 'fillet', edges: { select: 'vertical' }, radius: 7 },
      { id: 's', type: 'shell', thickness: 2.4, faces: { select: 'top' } },
    ];
    const rim = { ...lip, face: { o: [53.8, 0, 41] }, side: 'outer', width: 1.5 };
    const each = 1.5 * (2 * (96 + 64) + 2 * PI * 6.25);
    for (const height of [4, 4.5, 3, 2]) expect(added(box, { ...rim, height })).toBeCloseTo(height * each, 1);
  });

  test('the halves of a housing stay two bodies', () => {
    const halves = { id: 's', type: 'splitbody', plane: { o: [0, 0, 6], n: [0, 0, 1] } };
    const rim = { ...lip, face: { o: [1.5, 15, 6] } };
    const { volumes } = built(
      ...tray,
      halves,
      { ...rim, id: 'g', kind: 'groove', body: 't' },
      { ...rim, id: 'l', body: 's:1' },
    );
    const upper = 4 * (1200 - 816);
    expect(volumes).toEqual([expect.closeTo(upper - 318.912, 2), TRAY - upper + 240]);
  });
});

test('a full round takes half the width as its radius', () => {
  const wall = [block('w', [0, 0], [20, 3], 10)];
  expect(added(wall, { type: 'fullround', face: { o: [10, 1, 10] } })).toBeCloseTo(
    -20 * (4.5 - (PI * 2.25) / 2),
    1,
  );
});

test('a full round between leaning sides leaves nothing flat', () => {
  const corners = [[-3, 0], [3, 0], [2, 20], [-2, 20]];
  const lines = corners.map((a, i) => ({ t: 'line', a, b: corners[(i + 1) % 4] }));
  const rib = [sketch(0, ...lines), { id: 'w', type: 'extrude', sketch: 'k', distance: 30 }];
  const { shapes } = built(...rib, { id: 'f', type: 'fullround', face: { o: [0, 20, 15] } });
  // The circle that touches all three sides.
  const lean = Math.atan(1 / 20);
  const r = 2 / Math.tan(PI / 4 - lean / 2);
  const areas = facesOf(shapes[0]).filter(face => surfaceType(face) === 'CYLINDRE').map(area);
  expect(areas.reduce((sum, one) => sum + one)).toBeCloseTo(30 * r * (PI - 2 * lean), 1);
}); // biome-ignore format: short lists

test('a full round of an L says that one leg of it stays flat', () => {
  const corners = [[0, 0], [40, 0], [40, 4], [4, 4], [4, 30], [0, 30]];
  const lines = corners.map((a, i) => ({ t: 'line', a, b: corners[(i + 1) % 6] }));
  const wall = [sketch(0, ...lines), { id: 'w', type: 'extrude', sketch: 'k', distance: 12 }];
  expect(built(...wall, { id: 'f', type: 'fullround', face: { o: [20, 2, 12] } }).warning).toContain('flat still');
}); // biome-ignore format: short lists

describe('along an edge', () => {
  const onTop = { face: { o: [5, 5, 10] }, edge: [5, 0, 10] };
  const dovetail = { type: 'dovetail', ...onTop, width: 4, depth: 2 };
  test.each<[string, object, number]>([
    ['a rip', { type: 'rip', edge: [0, 0, 5], thickness: 2, gap: 0.5 }, -10 * 2.25 ** 2],
    ['a seam', { type: 'rip', ...onTop, thickness: 2, gap: 0.5 }, -10],
    [
      'a seam on the edge, half beside the part',
      { type: 'rip', ...onTop, thickness: 2, gap: 0.5, offset: 0 },
      -5,
    ],
    ['a slot', dovetail, -10 * 2 * (4 + 2 / sqrt(3))],
    ['a tail', { ...dovetail, kind: 'tail', clearance: 0.1, angle: 45 }, 10 * 1.9 * (3.8 + 1.9)],
  ])('%s', (_, record, volume) => expect(added([cube], record)).toBeCloseTo(volume, 2));

  test('a rip runs along the walls of a part that was turned', () => {
    const turned = { id: 'm', type: 'move', body: 'c', rz: 45, pivot: [0, 0, 0] };
    const rip = { id: 'f', type: 'rip', edge: [0, 0, 5], thickness: 2, gap: 0.5 };
    expect(built(cube, turned, rip).volumes).toEqual([expect.closeTo(1000 - 10 * 2.25 ** 2, 2)]);
  });

  test('a slot that leaves nothing of its face says so', () => {
    const said = (width: number) => built(cube, { id: 'f', ...dovetail, width }).warning;
    expect([said(4), said(11)]).toEqual(['', expect.stringContaining('takes its whole top away')]);
  });

  test.each<[object, string]>([
    [{ angle: 90 }, 'between 20 and 89'],
    [{ edge: [0, 0, 5] }, 'stands straight up'],
    [{ kind: 'tail', clearance: 2 }, 'after the clearance is taken off'],
    [{ offset: -1 }, 'cannot be negative'],
    [{ kind: 'tail', offset: 30 }, 'beside the face'],
    [{ type: 'lip' }, 'rim of a hollow part'],
    [{ type: 'rip', thickness: 1 }, 'The gap has to be more than zero'],
  ])('%j is refused', (fields, text) =>
    expect(() => added([cube], { ...dovetail, ...fields })).toThrow(text),
  );
});

describe('geometric pattern', () => {
  const vent = {
    type: 'geopattern',
    sketch: 'k',
    size: 3,
    spacing: 5,
    margin: 1,
    layout: 'grid',
    through: true,
  };
  const plate = (h: number) => block('p', [-30, -30], [30, 30], h);
  const HOLE = PI * 2.25;

  test.each<[string, object[], object, number]>([
    ['45 holes in 50 x 30', [plate(2), sketch(2, rect(50, 30))], {}, 636.17],
    ['81 holes in 50 x 50', [plate(4), sketch(4, rect(50, 50))], {}, 14_400 - 12_109.78],
    [
      'staggered: rows of 4, 3 and 4',
      [plate(2), sketch(2, rect(20, 14))],
      { layout: 'stagger' },
      11 * 2 * HOLE,
    ],
    [
      'blind squares',
      [plate(4), sketch(4, rect(20, 10))],
      { shape: 'square', through: false, depth: 1.5 },
      3 * 13.5,
    ],
    [
      'hexagons from below',
      [plate(4), sketch(0, rect(20, 10))],
      { shape: 'hex', flip: true },
      3 * 4 * 4.5 * sqrt(3),
    ],
    [
      'beside an island',
      [plate(2), sketch(2, rect(20, 10), { t: 'circle', c: [0, 0], r: 1 })],
      {},
      2 * 2 * HOLE,
    ],
  ])('%s', (_, before, fields, removed) =>
    expect(added(before, { ...vent, ...fields })).toBeCloseTo(-removed, 1),
  );

  test('the margin is kept from an arc, not from its chords', () => {
    const lines = [
      [-10, -10],
      [-15, -10],
      [-15, 10],
      [15, 10],
      [15, -10],
      [10, -10],
    ];
    const notched = sketch(2, ...lines.slice(1).map((b, i) => ({ t: 'line', a: lines[i], b })), {
      t: 'arc',
      c: [0, -10],
      r: 10,
      a0: 0,
      a1: PI,
    });
    // The top row of five, and one on either side of the notch: (10, -5) is 1.18 from the arc.
    expect(added([plate(2), notched], vent)).toBeCloseTo(-7 * 2 * HOLE, 1);
  });

  test.each([
    [3, 'Holes begin inside Body1 and stay closed on the side of the sketch — put the sketch on its surface'],
    [4, ''],
  ])('holes right through, from a sketch at %d in a plate of 4', (z, warning) =>
    expect(built(plate(4), sketch(z, rect(20, 10)), { id: 'f', ...vent }).warning).toBe(warning),
  );

  test('holes that run into each other leave a sound solid', () => {
    const { shapes } = built(plate(4), sketch(4, rect(14, 20)), {
      id: 'f',
      ...vent,
      shape: 'square',
      size: 4.5,
      layout: 'stagger',
      margin: 0,
    });
    expect(isValid(shapes[0])).toBe(true);
  });

  test.each<[object, object, string]>([
    [rect(50, 30), { spacing: 3 }, 'bigger than the hole size'],
    [rect(4, 4), {}, 'No hole fits'],
    [rect(206, 206), {}, 'That would be 1681 holes'],
    [rect(1000, 1000), { size: 0.001, spacing: 0.01 }, 'That would be 10000000000 holes'],
  ])('%j with %j is refused', (area, fields, text) =>
    expect(() => added([plate(2), sketch(2, area)], { ...vent, ...fields })).toThrow(text),
  );
});

test('a rest is cleared above its sketch and filled below it', () => {
  const seat = sketch(8, { t: 'rect', a: [6, 0], b: [14, 4] });
  const rest = { type: 'rest', sketch: 'k', depth: 3 };
  expect(added([cube, seat], rest)).toBeCloseTo(16 * 3 - 16 * 2, 2);
  expect(() => added([cube, sketch(30, rect(4, 4))], rest)).toThrow('does not touch any body');
});

test.each<[string, object, number, number]>([
  ['snapfit', { angle: 0 }, 97.5, 1.369],
  ['snapfit', { angle: 90 }, 97.5, 0.339],
  ['boss', { od: 8, hd: 3, height: 8 }, 110 * PI, 10.066],
])('a %s %j stands on a round face with its whole foot', (type, fields, size, under) => {
  const rod = { id: 'c', type: 'cylinder', radius: 10, height: 60, at: [-30, 0, 0], dir: [1, 0, 0] };
  const made = built(rod, { id: 'f', type, p: [0, 0, 10], n: [0, 0, 1], ...fields });
  expect(made.volumes[0] - 6000 * PI).toBeCloseTo(size + under, 2);
  expect(made.shapes.map(shape => solidsOf(shape).length)).toEqual([1]);
});

test.each(['snapfit', 'boss'])('a %s picked on rounded triangles stands on its face', type => {
  const far = { ...cube, at: [900.1, 0, 700.3] };
  const made = built(far, { id: 'f', type, p: [900.1, 0, 710.3 + 4e-5] });
  expect(made.shapes.map(shape => solidsOf(shape).length)).toEqual([1]);
});

test('a snap fit turns its barb, and its ramp is at most 0.6 of its length', () => {
  const { volumes, boxes } = built(cube, {
    id: 'f',
    type: 'snapfit',
    p: [5, 8, 10],
    angle: 90,
    hookLength: 8,
  });
  expect([volumes, boxes[0][1]]).toEqual([[1000 + 6 * (15 + 3)], [10, 10.5, 20]]);
});

test('a draft keeps the size of its neutral face when the part is changed', () => {
  const plane = { o: [5, 5, 10], n: [0, 0, 1] };
  const draft = { id: 'f', type: 'draft', faces: [[5, 0, 5]], angle: 45, plane, onFaces: true };
  const { refs } = built(cube, draft);
  expect(built({ ...cube, h: 20 }, { ...draft, refs: refs.f }).volumes).toEqual([2000 + 2000]);
});

test.each(['snapfit', 'boss'])('a %s leaves the other half of a housing a body of its own', type => {
  const lid = { ...cube, id: 'lid', at: [5, 5, 10], op: 'new' };
  const { volumes } = built(lid, { ...cube, op: 'new' }, { id: 'f', type, p: [5, 5, 10], body: cube.id });
  expect(volumes.map(volume => volume > 1000.5)).toEqual([false, true]);
});

test.each([
  { type: 'snapfit', p: [5, 5, 10] },
  { type: 'boss', p: [5, 5, 10] },
  { type: 'dovetail', kind: 'tail', face: { o: [5, 5, 10] }, edge: [5, 0, 10], width: 3, depth: 10 },
])('a $type goes with its face when the part is changed', record => {
  const { refs } = built(cube, { id: 'f', ...record });
  const { boxes } = built({ ...cube, h: 7 }, { id: 'f', ...record, refs: refs.f });
  expect(boxes.map(box => box[1][2])).toEqual([17]);
});
