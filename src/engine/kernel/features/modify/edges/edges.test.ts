// Edges rounded and cut off. Volumes are worked out from the sizes.
import { beforeAll, describe, expect, test } from 'vitest';
import { near3, type Vec3 } from '../../../../../base/vec';
import { randomSheet } from '../../../../sheetmetal/random/random-sheets.test-kit';
import {
  distanceTo,
  edgesOf,
  facesOf,
  fillet,
  isValid,
  kernelLost,
  namesOf,
  pointOnEdge,
  runsThroughItself,
  volOf,
} from '../../../occt';
import { loadKernel } from '../../../occt/node';
import { regenerate } from '../../../regenerate';
import type { FeatureRecord, KernelShape } from '../../../types';
import { block, built, cube, made, plate } from '../../built.test-kit';
import { level, outline, sketch } from '../../../random/kinds/vessels.test-kit';

// The tests share the kernel loaded here. That is why many of them ask kernelLost() after an
// expected refusal: the error alone would not tell whether the kernel can still be used.
beforeAll(loadKernel);

const { cos, PI, sin, tan } = Math;

describe('edges that are no edges', () => {
  const shaft = { id: 's', type: 'cylinder', radius: 11, height: 40, dir: [1, 0, 0] };
  const rounded = [cube, { id: 'r', type: 'fillet', radius: 4, edges: [[10, 5, 10]] }];
  const cut = (first: object[], edges: unknown) =>
    built(...first, { id: 'x', type: 'chamfer', distance: 2, edges });

  test('a point at which a round face closes means the rim there', () => {
    // Each point lies on another rim of the shaft, the first one where the round face closes. Its
    // 3 faces and 2 chamfers make 5.
    const rims = cut([shaft], [[0, 0, 11], [40, 11, 0]]); // biome-ignore format: two points
    expect([rims.faces[0], rims.warning]).toEqual([5, '']);
    // Halfway along the shaft the point lies on the line where the round face closes, far from
    // both rims. Alone it leaves nothing to cut, which is an error; next to a usable pick it is
    // only a warning.
    expect(() => cut([shaft], [[20, 0, 11]])).toThrow('one of its rims');
    expect(cut([shaft], [[20, 0, 11], [40, 11, 0]]).warning).toContain('one of its rims'); // biome-ignore format: two points
  });

  test('the end of a fillet has no corner', () => {
    // The fillet of 4 on the edge at x = 10 passes into the top at x = 10 - 4 = 6, without a bend
    // that could be cut off.
    expect(() => cut(rounded, [[6, 5, 10]])).toThrow('run smoothly');
    expect(cut(rounded, [[6, 5, 10], [0, 5, 0]]).warning).toContain('run smoothly'); // biome-ignore format: two points
  });

  test('what runs into the mitre of two fillets is left out, where the kernel would never end', () => {
    const top = { id: 'r', type: 'fillet', radius: 1.5, edges: { select: 'top' } };
    const turned = { id: 'p', type: 'cpattern', n: 4, full: true, angle: 360, axis: 'z' };
    const cross = [block('b', [-28, -38], [28, 38], 10), turned, top];
    const { volumes, warning } = cut(cross, { select: 'all' });
    // Equal volumes show that from all the edges just those at the bottom were cut. Where the rule
    // picks nothing but edges that run into the mitres, as with the vertical ones, no edge remains
    // and it has to fail.
    expect(volumes).toEqual(cut(cross, { select: 'bottom' }).volumes);
    expect(warning).toContain('24 of the edges');
    expect(() => cut(cross, { select: 'vertical' })).toThrow('in front of that fillet');
  });

  test('the seams of a loft fade out at its round foot as a mitre does, and are none', () => {
    const sketches = [
      sketch('a', level(0), outline('round', 20, 20, 0).entities),
      sketch('b', level(20), outline('rounded', 25, 20, 6).entities),
    ];
    const base = [...sketches, { id: 'l', type: 'loft', sketches: ['a', 'b'] }];
    const chamfered = cut(base, { select: 'bottom' });
    // The 80π are the section ½ · 2 · 2 = 2 times the 40π around a foot of radius 20. The empty
    // warning matters as well: seams must not be counted as edges left out.
    const removed = built(...base).volumes[0] - chamfered.volumes[0];
    // It is 80π below an upright wall, and less where that leans out.
    expect([removed / (80 * PI), chamfered.warning]).toEqual([expect.closeTo(0.95, 1), '']);
  });
});

describe('edges', () => {
  test.each([
    { type: 'fillet', radius: 2, edges: { select: 'all' } },
    { type: 'fullround', face: { o: [20, 0, 2] } },
  ])('a disc whose edge is all round by $type is not lost when half of it lies in a slanting block', how => {
    const disc = { id: 'd', type: 'cylinder', radius: 20, height: 4 };
    const round = { id: 'r', ...how };
    // The base of the block passes through the middle of the disc at (0, 0, 2). The disc is
    // symmetric about that point, so however the block slants, exactly half of the disc stands out
    // of it.
    const slab = { id: 's', type: 'box', w: 90, d: 90, h: 50, at: [0, 0, 2], dir: [0.6, 0, 0.8], op: 'join' };
    const [whole] = built(disc, round).volumes;
    expect(built(disc, round, slab).volumes).toEqual([expect.closeTo(90 * 90 * 50 + whole / 2, 1)]);
  });

  const gone = 'The picked edges are no longer there — edit this feature and pick them again';
  // A round of r at all four upright edges takes r² · (4 - π) from the section, so a radius of 5
  // turns the cube into a cylinder. A chamfer takes ½ · a · b · 10: both 2 and 2 and 1 and 4 give
  // 20, and at 30° the second distance is 2 · tan 30°.
  test.each<[string, string, object, number]>([
    ['fillet', 'by a rule', { edges: { select: 'vertical' }, radius: 2 }, 4 * (4 - PI) * 10],
    ['fillet', 'as large as the face', { edges: { select: 'vertical' }, radius: 5 }, (100 - 25 * PI) * 10],
    ['chamfer', 'equal', { edges: [[5, 0, 10]], distance: 2 }, 20],
    ['chamfer', 'two distances', { edges: [[5, 0, 10]], distance: 1, distance2: 4 }, 20],
    ['chamfer', 'an angle', { edges: [[5, 0, 10]], distance: 2, angle: 30 }, 20 * tan(PI / 6)],
  ])('%s %s', (type, _, fields, removed) => {
    expect(made(type, fields).volumes[0]).toBeCloseTo(1000 - removed, 1);
  });

  // Block and wall make 400 + 160 = 560, and the inner chamfer adds ½ · 10 = 5. The outer one ends
  // at the slope of the inner one carried on below the edge: it is 5 long at the top and 4 long at
  // a depth of 1. The middle of its triangular section lies a third of the way down, so it takes ½
  // · 4⅔ = 7/3.
  test('an inner and an outer chamfer meet beside a sharp edge: the outer one ends at the slope of the other', () => {
    const wall = { ...block('w', [0, 0], [4, 10], 8), op: 'join' };
    const edges = [[4, 5, 4], [7, 0, 4]]; // biome-ignore format: two points
    const { volumes } = built(block('c', [0, 0], [10, 10], 4), wall, { id: 'f', type: 'chamfer', edges, distance: 1 }); // biome-ignore format: one line
    expect(volumes[0]).toBeCloseTo(560 + 5 - 7 / 3, 3);
  });

  test('one picked beside its middle is found; one that is not there is told of', () => {
    // The first point lies on the edge but not at its middle at x = 5. The second is inside the
    // cube, on no edge. The found one is still cut, 1000 - 20, and the other is only counted in
    // the warning.
    const { volumes, warning } = made('chamfer', { edges: [[4.1234, 0, 10], [3, 3, 3]], distance: 2 }); // biome-ignore format: two points
    expect([volumes[0], warning]).toEqual([expect.closeTo(980, 2), expect.stringMatching('1 of the picked')]);
  });

  test('where the kernel would look for rounds without end it is broken off, and works on', () => {
    const block = { id: 'b', type: 'box', w: 36.16, d: 46, h: 36.35 };
    const bore = { id: 'c', type: 'cylinder', radius: 9.77, height: 34.54, at: [5.2, -11.05, 23.44], dir: [1, 0, 0], op: 'cut' }; // biome-ignore format: a record
    const round = (radius: number) =>
      built(block, bore, { id: 'f', type: 'fillet', edges: { select: 'all' }, radius });
    // A busy machine has no time to find out which share of the radius would fit.
    expect(() => round(2.66)).toThrow('try a smaller');
    // This has to come after the attempt that was broken off, because it shows that the same part
    // can still be rounded afterwards.
    expect(round(1).volumes[0]).toBeCloseTo(56_499.764, 2);
  });

  // The rule goes over both bodies. The post has no vertical edge and must keep its 20π, while the
  // four edges of the cube are still found and rounded.
  test('round bodies without edges keep no others from theirs', () => {
    const post = { id: 'a', type: 'cylinder', radius: 2, height: 5, at: [-9, 0, 0] };
    const { volumes } = built(post, cube, {
      id: 'f',
      type: 'fillet',
      edges: { select: 'vertical' },
      radius: 2,
    });
    expect(volumes).toEqual([expect.closeTo(20 * PI, 2), expect.closeTo(1000 - 40 * (4 - PI), 1)]);
  });

  test.each<[string, object, number[]]>([
    ['upper face', {}, [5, 1, 10]],
    ['other face when flipped', { flip: true }, [5, 4, 10]],
  ])('the first distance of a chamfer lies on the %s', (_, flip, mid) => {
    const { shapes } = made('chamfer', { edges: [[5, 0, 10]], distance: 1, distance2: 4, ...flip });
    // The volume is the same for both sides, since ½ · 1 · 4 · 10 does not depend on which face
    // gets the 4. Only the place of the new edge on the top tells them apart: y = 1, or y = 4 when
    // flipped.
    expect(edgesOf(shapes[0]).some(edge => near3(pointOnEdge(edge, 0.5), mid as Vec3, 1e-6))).toBe(true);
  });

  test('a second distance that does not fit is left out, with a warning', () => {
    // A second distance of 30 is larger than the cube of 10. Without it the chamfer is an equal
    // one of 1, which takes ½ · 1 · 1 · 10 = 5 and leaves 995.
    const { volumes, warning } = made('chamfer', { edges: [[5, 0, 10]], distance: 1, distance2: 30 });
    expect([volumes, warning]).toEqual([[995], expect.stringContaining('do not fit')]);
  });

  test.each([
    ['chamfer', [[5, 5, 5], [7.5, 5, 10], [5, 7.5, 10], [7.5, 5, 0]]],
    ['fillet', [[5, 5, 5], [7.5, 5, 10], [7.5, 5, 0]]],
  ])('a %s that takes only some edges of an inner corner says what helps', (type, edges) => {
    // It starts at z = -1 and is 12 high, so it goes right through the cube and leaves an L with
    // an inner upright edge at (5, 5). That edge meets two others at the top and two at the
    // bottom.
    const notch = { ...block('n', [5, 5], [11, 11], 12, -1), op: 'cut' };
    const made = (picked: number[][]) =>
      built(cube, notch, { id: 'f', type, edges: picked, distance: 1, radius: 1 }).faces;
    expect(() => made(edges)).toThrow('pick all edges that meet there');
    // With all five edges both kinds work. The L has 8 faces and the edges add 5, which leaves one
    // more for each of the two corners.
    expect(made([[5, 5, 5], [7.5, 5, 10], [5, 7.5, 10], [7.5, 5, 0], [5, 7.5, 0]])).toEqual([15]);
  }); // biome-ignore format: points

  test('one that ends under a post is not rounded at the price of the post', () => {
    // The post is 3.64 from the corner of the pocket at (4.5, 10), less than its radius of 4. The
    // pocket is cut after it and goes from z = 8 to 10, so above that the post still stands over
    // the end of the edge.
    const post = { id: 'q', type: 'cylinder', radius: 4, height: 30, at: [8, 9, 0], op: 'join' };
    const pocket = { ...block('k', [-4.5, 10], [4.5, 20], 2, 8), op: 'cut' };
    expect(() => built(plate, post, pocket, { id: 'f', type: 'fillet', radius: 2, edges: [[4.5, 10, 9]] })).toThrow('does not fit'); // biome-ignore format: one line
  });

  test('the edge that ends in a corner of many is named', () => {
    // The cube and the first block touch only along the line x = 10, y = 10 from z = 4 up to 10,
    // where the second block covers both. So many edges meet at its ends, and the message has to
    // point there.
    const beside = [block('b', [10, 10], [20, 20], 6, 4), block('c', [0, 0], [20, 20], 4, 10)];
    const joined = [cube, ...beside.map(part => ({ ...part, op: 'join' }))];
    const round = { id: 'f', type: 'fillet', radius: 0.4, edges: { select: 'vertical' } };
    expect(() => built(...joined, round)).toThrow('does not fit at the edge around (10, 10, ');
  });

  test('edges that cannot all be rounded at once are refused, and the kernel works on', () => {
    const round = { id: 'f', type: 'fillet', radius: 0.2, edges: { select: 'all' } };
    expect(() => built(...randomSheet(12), round)).toThrow('do not fit together around (');
    expect(kernelLost()).toBe(false);
  });

  test.each([1.7, 2.15])(
    'a fillet of %f neither runs through the hole beside it nor crashes the kernel',
    radius => {
      const parts = [
        { id: 'a', type: 'box', w: 28.14, d: 32.36, h: 13.73 },
        { id: 'b', type: 'sphere', radius: 5.492, at: [0, 0, 5.492], op: 'cut' },
        { id: 'c', type: 'cylinder', radius: 11.74, height: 32.79, at: [-8.77, 12.09, 8.06], op: 'cut' },
        { id: 'd', type: 'fillet', radius: 1.87, edges: { select: 'top' } },
      ];
      // The first point is on the foot of the pocket's wall, 11.74 from its axis. The second is on
      // the mouth of the ball in the pocket's floor: at z = 8.06, which is 2.568 above its middle,
      // the ball is still 4.85 wide from its axis. The two rounds share that narrow floor.
      const edges = [[2.8288, 10.2744, 8.06], [-2.8505, 3.9296, 8.06]]; // biome-ignore format: points
      expect(() => built(...parts, { id: 'e', type: 'fillet', radius, edges })).toThrow(
        'do not fit together',
      );
      expect(kernelLost()).toBe(false);
    },
  );

  // All of these run on the plain cube of 10. A size of 9 on all edges would need 18 across each
  // face. The other cases fail before any size matters: a value out of range, a pick or rule that
  // finds nothing, or a body that does not exist.
  test.each<[string, string, object]>([
    ['fillet', 'try a smaller radius', { edges: { select: 'all' }, radius: 9 }],
    ['chamfer', 'try a smaller distance', { edges: { select: 'all' }, distance: 9 }],
    ['fillet', 'Size must be more than 0', { edges: { select: 'all' }, radius: 0 }],
    ['chamfer', 'between 0 and 90 degrees', { edges: { select: 'all' }, distance: 1, angle: 100 }],
    ['fillet', gone, { edges: [[99, 0, 0]], radius: 1 }],
    ['fillet', 'No edge fits the rule', { edges: { select: 'circular' }, radius: 1 }],
    ['fillet', 'No body', { edges: { select: 'all' }, radius: 1, body: 'x' }],
  ])('%s: %s', (type, message, fields) => {
    expect(() => made(type, fields)).toThrow(message);
  });

  // The rim between wall and cone is what the kernel never ends at.
  test.each([
    ['too wide for the wall', 0.6, 'try a smaller distance'],
    ['too fine for the rim', 0.006, 'make it 0.022 mm or more'],
  ])('a chamfer on a large turned disc that is %s', (_, distance, message) => {
    // The profile gives a wall only 0.9 high at a radius of 67.5, with the cone above it. Chamfers
    // of 0.6 at its lower and upper rim would need 1.2. The other case fails from the opposite
    // end, so its message asks for more, not for less.
    const corners = [[0, 0], [67.5, 0], [67.5, 0.9], [60.5, 3.15], [0, 3.15]]; // biome-ignore format: points
    const entities = corners.map((a, i) => ({ t: 'line', a, b: corners[(i + 1) % corners.length] }));
    const outline = { id: 'k', type: 'sketch', plane: { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] }, entities }; // biome-ignore format: one sketch
    const disc = [outline, { id: 'r', type: 'revolve', sketch: 'k', axis: 'y', angle: 360 }];
    const cut = { id: 'c', type: 'chamfer', edges: { select: 'circular' }, distance };
    expect(() => built(...disc, cut)).toThrow(message);
  });
});

describe('edges at corners without room', () => {
  // The box takes one quarter of the block away, which leaves an inner upright edge at x = 0, y =
  // 0. The bore begins at the given x and reaches from y = 2.3 - 8 = -5.7 to 10.3, so it crosses
  // that edge: at 0 it starts level with the wall, below 0 a little in front of it.
  const pocket = (x: number) =>
    built(
      block('a', [-20, -20], [20, 20], 40),
      { id: 'b', type: 'box', op: 'cut', w: 20, d: 20, h: 50, at: [-10, -10, -5] },
      { id: 'c', type: 'cylinder', op: 'cut', radius: 8, height: 10, dir: [1, 0, 0], at: [x, 2.3, 20] },
    ).bodies[0].shape;
  // The first edge that touches the point wins, so the point must lie along an edge and not at a
  // corner, where several would match. The cast hides an undefined if there is none.
  const edgeAt = (shape: KernelShape, p: Vec3) =>
    edgesOf(shape).find(edge => distanceTo(edge, p) < 1e-6) as KernelShape;

  test('a fillet that fails where many edges meet leaves its solid as it was', () => {
    const shape = pocket(0);
    expect(() => fillet(shape, [edgeAt(shape, [0, 0, 20])], 0.35)).toThrow('does not fit');
    // Here fillet is called directly on a shape that is still in use. A failed attempt must not
    // leave traces in it, or whatever is built on the shape afterwards would be broken too.
    expect(isValid(shape)).toBe(true);
  });

  test('a straight inner edge and a round outer one are refused together without a crash', () => {
    const shape = pocket(-0.42);
    const edges = [edgeAt(shape, [0, 0, 6]), edgeAt(shape, [0, -5.7, 20])];
    expect(() => fillet(shape, edges, 1.16)).toThrow('does not fit');
    expect(kernelLost()).toBe(false);
  });

  test('the edges around a boss that reaches into a bore are rounded, or refused without a crash', () => {
    const parts = [
      block('a', [-22, -15], [22, 15], 40),
      { id: 'b', type: 'cylinder', op: 'cut', radius: 9.4, height: 28.8, at: [0, 0, 5.6] },
      { id: 'c', type: 'cylinder', op: 'join', radius: 6, height: 22, dir: [1, 0, 0], at: [2, 6, 32] },
    ];
    const round = (radius: number) =>
      built(...parts, { id: 'd', type: 'fillet', radius, edges: { select: 'all' } });
    // The named point is where the boss pierces the wall of the bore: it is about 9.4 from the
    // upright axis of the bore and about 6 from the axis of the boss.
    expect(() => round(2)).toThrow('does not fit at the edge around (8.2, 4.5, 26.2) mm');
    expect(kernelLost()).toBe(false);
    expect(round(0.2).volumes).toHaveLength(1);
  });

  test.each([
    ['fillet', 2],
    ['fillet', 1],
    ['chamfer', 2],
    ['chamfer', 1],
  ])('a %s of %d mm on a rim of 1 mm that goes round a corner says what fits', (type, size) => {
    // It uses regenerate instead of built, because errors are then kept under the id of the
    // feature, here e, and are not thrown. So the same call serves the size that is refused and
    // the one that fits.
    const wall = (given: number) => {
      const edge = { id: 'e', type, radius: given, distance: given, edges: { select: 'circular' } };
      return regenerate([
        block('a', [-30, -30], [30, 30], 10),
        { id: 'b', type: 'box', op: 'cut', w: 40, d: 40, h: 30, at: [15, 15, -5] },
        { id: 's', type: 'shell', thickness: 1, faces: { select: 'top' } },
        edge,
      ] as FeatureRecord[]);
    };
    const { errors } = wall(size);
    expect(kernelLost()).toBe(false);
    // A size of 1 uses up the whole rim of 1 mm and is still allowed; only what is larger is
    // refused, with a size that would do.
    if (size > 1) expect(errors.e).toContain('such as');
    else expect(errors).toEqual({});
  });

  // The bore reaches up to z = 10 + 14 = 24, and the floor lies at z = 22, so its mouth in the
  // wall is 2 high. A fillet of 2.4 at the foot of that wall would climb past it, and one of 1.9
  // stays below. At the floor the bore is 2 · √(14² - 12²) = 2 · √52 wide, which gives the x of
  // the second edge.
  test('a fillet that reaches higher than the mouth of a bore at its foot says what fits', () => {
    const parts = [
      block('a', [-30, -20], [30, 20], 30),
      { id: 'b', type: 'box', op: 'cut', w: 40, d: 20, h: 40, at: [0, -10, 22] },
      { id: 'c', type: 'cylinder', op: 'cut', radius: 14, height: 50, dir: [0, 1, 0], at: [2, -8, 10] },
    ];
    // Along the foot of the wall and along the bore that breaks through the floor there.
    const edges = [[-12.6, 0, 22], [2 - Math.sqrt(52), -4, 22]]; // biome-ignore format: points
    const round = (radius: number) => built(...parts, { id: 'f', type: 'fillet', radius, edges });
    expect(() => round(2.4)).toThrow('such as half');
    expect(kernelLost()).toBe(false);
    expect(round(1.9).volumes).toHaveLength(1);
  });

  // Two rounds of half the width just meet in the middle and must still work; at 1.2 times that
  // they would overlap. Each takes (1 - π/4) · half² along its length of 20.
  test.each([2, 0.4])('rounds on both sides of a face %s wide reach half its width at the most', width => {
    const half = width / 2;
    const round = (radius: number) =>
      built(block('a', [-10, -half], [10, half], 4), { id: 'f', type: 'fillet', radius, edges: [[0, -half, 4], [0, half, 4]] }); // biome-ignore format: points
    expect(() => round(1.2 * half)).toThrow('such as half');
    expect(round(half).volumes[0]).toBeCloseTo(80 * width - (2 - PI / 2) * half ** 2 * 20, 2);
  });

  // The edge runs along z = 0, and the part begins 5 above it and ends at 8. A size of 12 would
  // run right over it, while 4 stops short of it.
  test.each(['cut', 'join'])('what stands on a face (%s) is not swallowed by a wide round beside it', op => {
    const part = { id: 'b', type: 'box', op, w: 10, d: 30, h: 3, at: [0, -15, 5] };
    const round = (type: string, size: number) =>
      built(block('a', [-20, -15], [20, 15], 28), part, { id: 'f', type, radius: size, distance: size, edges: [[0, -15, 0]] }); // biome-ignore format: a record
    expect(() => round('fillet', 12)).toThrow('such as');
    expect(() => round('chamfer', 12)).toThrow('such as');
    expect(round('fillet', 4).volumes).toHaveLength(1);
  });

  // A size of 9 reaches from x = 20 back to 11, past the notch that begins at 13. Yet the bottom
  // of the notch at (13, 17) lies deeper than the new surface: 13 + 17 = 30, while the chamfer
  // runs along x + z = 31. So part of the notch has to remain, and a result without it would be
  // wrong.
  test.each(['fillet', 'chamfer'])('a notch beside an edge is not filled up by a wide %s', type => {
    const notch = { ...block('n', [13, 5], [20, 15], 30, 17), op: 'cut' };
    const wide = { id: 'w', type, edges: [[20, 0, 20]], radius: 9, distance: 9 };
    expect(() => built(block('b', [0, -20], [20, 20], 20), notch, wide)).toThrow('does not fit');
  });

  // The mark is 0.3 deep and goes from z = 1 to 4. A size of 12 takes away everything around it,
  // so nothing of it is left and the result is sound, but the user has to be told. A size of 0.5
  // ends below it and must stay silent.
  test.each(['fillet', 'chamfer'])('a shallow engraving that a wide %s takes off whole is told of', type => {
    const mark = { id: 'b', type: 'box', op: 'cut', w: 3, d: 0.4, h: 3, at: [0, -14.9, 1] };
    const round = (size: number) =>
      built(block('a', [-20, -15], [20, 15], 28), mark, { id: 'f', type, radius: size, distance: size, edges: [[0, -15, 0]] }).warning; // biome-ignore format: a record
    expect(round(12)).toMatch('is gone');
    expect(round(0.5)).toBe('');
  });

  test.each([
    [
      'fillet',
      'on both sides of a rim with a handle outside',
      4,
      [26, 30, 12, 8],
      [-14, -10],
      'such as half',
    ],
    ['fillet', 'on one side of a rim with a fin inside', 2, [6, 12, 18, 2], [-14], 'smaller radius'],
    ['chamfer', 'on one side of a rim with a fin inside', 2, [6, 12, 18, 2], [-14], 'smaller distance'],
    ['fillet', 'on one side of a rim with a handle outside', 2, [26, 30, 12, 8], [-14], undefined],
  ])(
    'a %s %s that leaves nothing flat there is sound or refused',
    (type, _, thickness, [x, w, h, z], at, said) => {
      // The rounds use up the whole rim: 2 from both sides of a wall of 4, or 2 from one side of a
      // wall of 2. Handle and fin end at z = 20, level with the rim, as 8 + 12 and 2 + 18 show, so
      // they meet the rounds right where no flat is left.
      const { bodies, errors } = regenerate([
        { id: 'a', type: 'cylinder', radius: 14, height: 20 },
        { id: 's', type: 'shell', thickness, faces: { select: 'top' } },
        { id: 'b', type: 'box', op: 'join', w, d: 4, h, at: [x, 0, z] },
        { id: 'e', type, radius: 2, distance: 2, edges: at.map(r => [r, 0, 20]) },
      ] as FeatureRecord[]);
      if (said) expect(errors.e).toContain(said);
      else expect(errors).toEqual({});
      // This is asked in both outcomes: a refused feature must leave a sound body behind, just as
      // an accepted one must make one.
      expect(runsThroughItself(bodies[0].shape)).toBe(false);
    },
  );

  // The slot lies between the radii 12 and 14, so it is 2 wide and each rim gets a radius of 1.
  // The box bridges it on one side up to the top, so neither rim is a full circle.
  test('the rims of a curved slot may be rounded by half its width', () => {
    const { errors } = regenerate([
      block('a', [-20, -20], [20, 20], 10),
      { id: 'b', type: 'cylinder', op: 'cut', radius: 14, height: 10, at: [0, 0, 5] },
      { id: 'c', type: 'cylinder', op: 'join', radius: 12, height: 6, at: [0, 0, 4] },
      { id: 'd', type: 'box', op: 'join', w: 16, d: 4, h: 6, at: [10, 0, 4] },
      { id: 'e', type: 'fillet', radius: 1, edges: [-14, -12].map(x => [x, 0, 10]) },
    ] as FeatureRecord[]);
    expect(errors).toEqual({});
  });

  // The rod stands out of the bottom and ends at y = 8. A radius of 2 on the edge at y = 10
  // reaches exactly there and is allowed, taking (1 - π/4) · 2² · 20 = (4 - π) · 20.
  test('a fillet may end just where something else on its face begins', () => {
    const rod = {
      id: 'r',
      type: 'cylinder',
      op: 'join',
      radius: 4,
      height: 8,
      dir: [0, 1, 0],
      at: [0, 0, 2],
    };
    const sizes = { id: 'f', type: 'fillet', radius: 2, edges: [[5, 10, 0]] };
    const [before, after] = [[], [sizes]].map(more =>
      built(block('a', [-10, -10], [10, 10], 8), rod, ...more),
    );
    expect(before.volumes[0] - after.volumes[0]).toBeCloseTo((4 - PI) * 20, 2);
    // Half of this is proposed, and has to be tried first.
    const large = { ...sizes, radius: 4 };
    expect(() => built(block('a', [-10, -10], [10, 10], 8), rod, large)).toThrow('such as half');
    expect(kernelLost()).toBe(false);
  });

  test.each([
    [1.32, 2.2],
    [1.5, 2],
  ])('a round of %s between two bites out of a rim fits however the part lies', (radius, r) => {
    // biome-ignore format: one line
    const left = Array.from({ length: 8 }, (_, i) => {
      // Gives the point at a distance from the middle of the disc, turned by 0.37 more for each of
      // the eight parts. The bites are at 0.2 and 0.9 and the edge is picked at 0.55, halfway
      // between them, so the parts differ only in how they lie.
      const place = (turn: number, from: number) => [cos(0.37 * i + turn), sin(0.37 * i + turn)].map(v => from * v); // biome-ignore format: one line
      const bite = { type: 'cylinder', op: 'cut', radius: r, height: 8 };
      return built(
        { id: 'd', type: 'cylinder', radius: 24, height: 8 },
        { ...bite, id: 'a', at: [...place(0.2, 24 + 0.4 * r), 0] },
        { ...bite, id: 'b', at: [...place(0.9, 24 + 0.4 * r), 0] },
        { id: 'f', type: 'fillet', radius, edges: [[...place(0.55, 24), 8]] },
      ).volumes[0];
    });
    for (const volume of left) expect(volume).toBeCloseTo(left[0], 2);
  });

  test('the rim of a plate with a bite out of it is rounded alike however the plate lies', () => {
    // The same plate is drawn on two planes that are shifted and turned. The circle reaches x =
    // 30.5995 + 3.06 = 33.66, beyond the side at 32.21, so it bites into the rim.
    const rounded = [3, 4].map(i => {
      const plane = { o: [3 * i, -7 * i, 0], x: [cos(0.53 * i), sin(0.53 * i), 0], n: [0, 0, 1] };
      const { bodies } = built(
        { id: 'p', type: 'sketch', plane, entities: [{ id: 'r', t: 'rect', a: [-32.21, -25.34], b: [32.21, 25.34] }] }, // biome-ignore format: one line
        { id: 'a', type: 'extrude', sketch: 'p', distance: 10.88, op: 'new' },
        { id: 'q', type: 'sketch', plane, entities: [{ id: 'c', t: 'circle', c: [30.5995, 0], r: 3.06 }] },
        { id: 'b', type: 'extrude', sketch: 'q', distance: 12.88, op: 'cut' },
        { id: 'f', type: 'fillet', radius: 0.77, edges: { select: 'top' } },
      );
      return bodies[0].shape;
    });
    // The names are sorted because only the set of them has to agree, not the order in which the
    // faces come. Other features could lose their faces if the names changed with the position.
    const [one, other] = rounded.map(shape => [volOf(shape), facesOf(shape).flatMap(namesOf).sort()]);
    expect(other).toEqual([expect.closeTo(one[0] as number, 3), one[1]]);
  });

  // Both ways give the same solid. In one sketch the bar parts the ring into two areas, so two
  // points are needed to extrude it whole, and a third picks the bar outside. Drawn apart, the
  // bar's end inside the ring vanishes in it, being 4 high against 10.
  test('the edges of a bar fit beside a ring whose side the bar parts in the sketch, as beside a whole one', () => {
    const ring = { id: 'c', t: 'circle', c: [0, 0], r: 20 };
    const bar = { id: 'b', t: 'rect', a: [0, -6], b: [60, 6] };
    const drawn = (id: string, ...entities: object[]) => ({ id, type: 'sketch', plane: 'XY', entities });
    const high = { id: 'h', type: 'extrude', distance: 10 };
    const low = { id: 'l', type: 'extrude', distance: 4, op: 'join' };
    const inOne = [
      drawn('s', ring, bar),
      { ...high, sketch: 's', profilePts: [[-9, 0], [9, 0]] }, // biome-ignore format: two points
      { ...low, sketch: 's', profilePts: [[40, 0]] },
    ];
    const apart = [drawn('s', ring), drawn('t', bar), { ...high, sketch: 's' }, { ...low, sketch: 't' }];
    const edges = [[40, 6, 4], [40, -6, 4]]; // biome-ignore format: two points
    for (const change of [
      { type: 'fillet', radius: 2 },
      { type: 'chamfer', distance: 1 },
    ])
      for (const picked of [[edges[0]], [edges[1]], edges]) {
        const [one, other] = [inOne, apart].map(part =>
          built(...part, { id: 'e', ...change, edges: picked }),
        );
        expect([one.volumes[0], one.warning]).toEqual([expect.closeTo(other.volumes[0], 2), '']);
      }
  });

  // The lug is 40 by 40 on a base of 100 by 60, so both feet are inner edges 40 long with floor in
  // front of them. Material is added there, 2² · 40 times the section: 80 for the chamfer and 34.3
  // for the fillet. One foot is a corner of the sketch, the other comes from the shorter
  // extrusion.
  test.each([
    ['fillet', 1 - PI / 4],
    ['chamfer', 0.5],
  ])('a %s at the foot of a lug that stands in one sketch with its base', (type, section) => {
    const curves = [
      { t: 'rect', a: [-50, 0], b: [50, 10] },
      { t: 'rect', a: [-20, 10], b: [20, 40] },
    ];
    const entities = curves.map((curve, i) => ({ id: `${i}`, ...curve }));
    const extruded = { type: 'extrude', sketch: 's', symmetric: true };
    const part = [
      { id: 's', type: 'sketch', plane: 'XZ', entities },
      { ...extruded, id: 'b', distance: 60, profilePts: [[-40, 5]] },
      { ...extruded, id: 'l', distance: 40, profilePts: [[0, 30]], op: 'join' },
    ];
    const [before] = built(...part).volumes;
    const feet = [[20, 0, 10], [0, -20, 10]]; // biome-ignore format: two points
    for (const foot of feet) {
      const { volumes } = built(...part, { id: 'e', type, radius: 2, distance: 2, edges: [foot] });
      expect(volumes[0] - before).toBeCloseTo(section * 4 * 40, 2);
    }
  });
});
