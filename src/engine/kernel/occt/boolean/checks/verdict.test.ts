// Results that look right at a glance and are not.
import { beforeAll, expect, test } from 'vitest';
import { m4Dir, m4Pt, m4Rot, norm, type Vec3 } from '../../../../../base/vec';
import { built } from '../../../features/built.test-kit';
import { boxBetween, closedMesh, common, cut, cylinder, distanceTo, fuse, isValid, polygonFace, revolve, sphere, volume } from '../..'; // biome-ignore format: one line
import { fillsHollow } from './overlooked';
import { loadKernel } from '../../node';
import { solidOf } from '../../build/sewing';
import { compound, partsOf, wrap } from '../../shape/topology';
import { judgeOf } from './verdict';

beforeAll(loadKernel);

test('a bore just as wide as the cavity in a neck leaves a whole solid', () => {
  const outline = [[0, 0], [38, 0], [38, 28.5], [10, 47], [10, 65.5], [0, 65.5]]; // biome-ignore format: a list
  const { shapes } = built(
    {
      id: 's',
      type: 'sketch',
      plane: { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] },
      constraints: [],
      entities: outline.map((a, i) => ({ id: `e${i}`, t: 'line', a, b: outline[(i + 1) % outline.length] })),
    },
    { id: 'bottle', type: 'revolve', sketch: 's', axis: 'y', angle: 360 },
    { id: 'key', type: 'box', at: [64.5, 0, -5], w: 76, d: 11.4, h: 16.4, op: 'cut' },
    { id: 'wall', type: 'shell', faces: [], thickness: 0.9 },
    { id: 'collar', type: 'cylinder', at: [0, 0, 62.5], radius: 13, height: 2, op: 'join' },
    { id: 'bore', type: 'cylinder', at: [0, 0, 61.5], radius: 9.1, height: 10, op: 'cut' },
  );
  expect(shapes.map(isValid)).toEqual([true]);
  expect(closedMesh(shapes[0]).idx.length).toBeGreaterThan(0);
});

test('a bore just as wide as a neck inside leaves a whole solid where the sides below are ruled', () => {
  const sketch = (id: string, z: number, entity: object) => ({
    id,
    type: 'sketch',
    plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
    constraints: [],
    entities: [{ id: 'e', c: [0, 0], ...entity }],
  });
  const { shapes } = built(
    sketch('low', 0, { t: 'ellipse', rx: 30.645, ry: 25.675 }),
    sketch('high', 116.88, { t: 'circle', r: 12.27 }),
    { id: 'sides', type: 'loft', sketches: ['low', 'high'], ruled: true },
    { id: 'neck', type: 'cylinder', at: [0, 0, 116.88], radius: 12.27, height: 21.92, op: 'join' },
    { id: 'wall', type: 'shell', faces: [[0, 0, 138.8]], thickness: 1.51 },
    { id: 'collar', type: 'cylinder', at: [0, 0, 117.88], radius: 14.27, height: 2, op: 'join' },
    { id: 'bore', type: 'cylinder', at: [0, 0, 115.88], radius: 10.76, height: 6, op: 'cut' },
  );
  expect(shapes.map(isValid)).toEqual([true]);
});

test('walls turned from lines a hair askew are cut as those beside them', () => {
  const turned = (outline: number[][], side: number) =>
    revolve(polygonFace(outline.map(([r, z]) => [side * r, 0, z])), [0, 0, 0], [0, 0, 1]);
  const sides = [[0, 0], [10, 0], [10, 30], [5, 36], [5, 46], [4.2, 46], [4.2, 36], [9.2, 29.6], [9.2, 0.8], [0, 0.8]]; // biome-ignore format: a list
  const bottle = turned(sides, 1);
  const stopper = turned([[0, 40], [4.2001, 40], [4.2, 46], [6, 46], [6, 50], [0, 50]], -1); // biome-ignore format: a list
  expect(volume(cut(bottle, [stopper]))).toBeCloseTo(volume(bottle), 0);

  const pin = turned([[0, 0], [4, 0], [4, 20], [0, 20]], 1); // biome-ignore format: a list
  const sleeve = turned([[0, 10], [4.0001, 10], [4, 30], [0, 30]], -1); // biome-ignore format: a list
  expect(volume(cut(pin, [sleeve]))).toBeCloseTo(volume(pin) / 2, 0);
});

test('a solid that a union would lose among others is there', () => {
  // Two of them close around a ball that touches their skin.
  const ball = sphere(4, [4, 0, 0]);
  const notches = [boxBetween([-4, 6, -2], [0, 10, 2]), boxBetween([-4, 6, -2], [4, 10, 2])];
  const low = [ball, ...notches].reduce(
    (solid, tool) => cut(solid, [tool]),
    boxBetween([-4, 0, -12], [20, 8, 0]),
  );
  const high = cut(boxBetween([0, -4, -4], [24, 4, 8]), [ball]);
  expect(volume(fuse([low, high, boxBetween([-12, 0, -2], [4, 8, 2])]))).toBeCloseTo(4418, 0);
});

test('two boxes with a dent from one ball: what they share is found, and cut away', () => {
  const box = { type: 'box', dir: [0, -1, 0], op: 'new' };
  const [a, b] = built(
    { ...box, id: 'a', w: 6, d: 4, h: 6, at: [-1, 1, -1] },
    { ...box, id: 'b', w: 8, d: 8, h: 4 },
    { id: 'ball', type: 'sphere', radius: 4, at: [0, -1, 1], op: 'cut' },
  ).shapes;
  const shared = volume(common(a, [b]));
  expect(shared).toBeCloseTo(25.19, 2);
  expect(volume(cut(a, [b]))).toBeCloseTo(volume(a) - shared, 3);
});

test.each([
  ['beside the hollow', 20, true],
  ['right through it', 0, false],
])('a union without a hollow is right only where the hollow was filled: a post %s', (_, x, isFilled) => {
  const block = boxBetween([-30, -9, -9], [30, 9, 9]);
  const hollow = cut(block, [sphere(5, [0, 0, 0])]);
  expect(fillsHollow(block, [hollow, boxBetween([x - 6, -6, -9], [x + 6, 6, 20])])).toBe(isFilled);
});

test('a union whose hollow is inside out is wrong', () => {
  const ball = sphere(4, [0, 0, 0]);
  // Open at the ball's middle each; what they share weighs more than the ball twice.
  const halves = [-1, 1].map(side => cut(boxBetween([-10, -10, -side], [10, 10, 10 * side]), [ball]));
  const union = fuse(halves);
  const [skin, hollow] = partsOf(union, 'shell');
  const spoilt = solidOf([skin, wrap(hollow.wrapped.Reversed())]);
  const judge = judgeOf('BRepAlgoAPI_Fuse', halves.slice(0, 1), halves.slice(1));
  expect([union, spoilt].map(judge.verdictOn)).toEqual(['right', 'wrong']);
});

test('two posts made at once are joined to the inside of a closed case', () => {
  const box = (x: number, y: number, z: number) => boxBetween([-x, -y, -z], [x, y, z]);
  const posts = compound([-9, 9].map(x => boxBetween([x - 3, -3, -9.5], [x + 3, 3, 9.5])));
  expect(distanceTo(posts, [9, 0, 0])).toBe(0);
  const union = fuse([cut(box(20, 10, 10), [box(19, 9, 9)]), posts]);
  expect(volume(union)).toBeCloseTo(8 * (2000 - 19 * 81) + 2 * 36 * 18, 6);
});

test.each([100, 1000])('a coil that a post of radius %d goes into shares something with it', radius => {
  const coil = built({ id: 'a', type: 'coil', radius: 5, pitch: 6, height: 22, section: 1 }).shapes;
  const post = built({ id: 'h', type: 'cylinder', radius, height: 400, at: [radius + 2, 0, -200] }).shapes;
  const judge = judgeOf('BRepAlgoAPI_Common', coil, post);
  expect([compound([]), common(coil[0], post)].map(judge.verdictOn)).toEqual(['wrong', 'right']);
});

test.each([1e-11, 1e-9, 1e-7])(
  'round walls that cross are joined and cut where their axes differ by %f',
  askew => {
    const place = m4Rot(37.1, [-82, -35, 28], norm([1, 2, 3]));
    const post = (x: number, radius: number, way: Vec3) =>
      cylinder(radius, 20, m4Pt(place, [x, 0, 0]), m4Dir(place, way));
    const [shaft, rib] = [post(0, 4, [0, 0, 1]), post(4, 2, [askew, -askew, 1])];
    // Two segments of a circle on either side of the line through both crossings.
    const segment = (r: number, x: number) => r * r * Math.acos(x / r) - x * Math.sqrt(r * r - x * x);
    const shared = 20 * (segment(4, 3.5) + segment(2, 0.5));
    const results = [common(shaft, [rib]), cut(shaft, [rib]), fuse([shaft, rib])];
    const wanted = [shared, 320 * Math.PI - shared, 400 * Math.PI - shared];
    expect(results.map(volume)).toEqual(wanted.map(v => expect.closeTo(v, 3)));
  },
);

test('a rib is joined to the floor of a drafted case with its wall outside, though a check fails there', () => {
  const quarter = Math.PI / 2;
  const corners = [[20, -15], [20, 15], [-20, 15], [-20, -15]]; // biome-ignore format: points
  const end = ([x, y]: number[], i: number) => [
    x + 10 * Math.cos(i * quarter),
    y + 10 * Math.sin(i * quarter),
  ];
  const entities = corners.flatMap((c, i) => [
    { id: `a${i}`, t: 'arc', c, r: 10, a0: (i - 1) * quarter, a1: i * quarter },
    { id: `l${i}`, t: 'line', a: end(c, i), b: end(corners[(i + 1) % 4], i) },
  ]);
  const records = [
    { id: 's', type: 'sketch', plane: 'XY', constraints: [], entities },
    { id: 'case', type: 'extrude', sketch: 's', distance: 30, op: 'new', taper: 2 },
    { id: 'wall', type: 'shell', thickness: 2, faces: [[0, 0, 30]], direction: 'outside' },
  ];
  const rib = { id: 'rib', type: 'box', w: 2, d: 20, h: 10, op: 'join' };
  const [without, [joined]] = [built(...records).volumes, built(...records, rib).volumes];
  expect(joined - without[0]).toBeCloseTo(400, 2);
});
