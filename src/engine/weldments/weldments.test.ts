/*
 * Builds frames as real solids and checks what comes out: lengths and end labels, volumes,
 * overlaps, warnings and the rows of the cut list. The early tests make a single weldment from
 * bare segments, while later ones hand a row of features to `built`, where a frame is followed by
 * others that split, move, join or meet it. Labels alone would not show a bad cut, so many tests
 * also intersect the solids with each other. The last test edits one design step by step, and
 * there each step relies on the one before having put things back.
 */
import { beforeAll, expect, test } from 'vitest';
import { barPieces, barsInEachOther, barsOf } from '../kernel/bodies/bar-lengths';
import { built } from '../kernel/features/built.test-kit';
import { KeptDesign } from '../kernel/picks/kept-design.test-kit';
import { common, isValid, volOf } from '../kernel/occt';
import { loadKernel } from '../kernel/occt/node';
import type { FeatureRecord } from '../kernel/types';
import { cutList, PROFILES } from '.';

// The kernel has to be there before a test makes its first solid; once is enough for them all.
beforeAll(loadKernel);

const O = [0, 0, 0];
/**
 * The points are 500 from the origin, so what a corner adds or takes can be read off a length:
 * with a 25 tube, 512.5 runs half a width past the point and 487.5 stops half a width short of it.
 */
const [X, Y, Z] = [[500, 0, 0], [0, 500, 0], [0, 0, 500]]; // biome-ignore format: points
const L = [[X, O], [O, Y]]; // biome-ignore format: lines
const T = [[[-500, 0, 0], X], [O, Y]]; // biome-ignore format: lines
const frame = (segs: number[][][], more = {}) =>
  built({ id: 'w', type: 'weldment', size: '25 x 25 x 2', segs, ...more });
/**
 * The ends are an array, which the template joins with a comma: start first, then end.
 */
const cuts = ({ bodies }: ReturnType<typeof built>) =>
  bodies.map(({ weld }) => `${weld!.length} ${weld!.ends}`);

/**
 * Each solid is met only with those before it, so a pair counts once and no solid is compared with
 * itself.
 */
function overlap({ shapes }: ReturnType<typeof built>): number {
  return shapes.reduce(
    (sum, a, i) => sum + shapes.slice(0, i).reduce((own, b) => own + volOf(common(a, [b])), 0),
    0,
  );
}

test('a mitred corner keeps the steel of its centre lines', () => {
  const corner = frame(L);
  // The first line ends at the origin and the second begins there, hence the mitre is the last
  // label of one and the first of the other. The length is taken from tip to tip, 500 + 12.5.
  expect(cuts(corner)).toEqual(['512.5 square,miter 45.0°', '512.5 miter 45.0°,square']);
  // A mitre through the centre line adds outside what it takes away inside, so the volume is that
  // of a square-ended bar of 500: an area of 173.699 times 500.
  expect(corner.volumes).toEqual([expect.closeTo(86849.6, 1), expect.closeTo(86849.6, 1)]);
  expect(corner.bodies[1]).toMatchObject({ key: 'w#1', name: 'Square Tube 25 x 25 x 2 (2)' });
});

// biome-ignore format: a table
test.each<[string, number[][][], object, string[]]>([
  ['the first runs through', L, { corner: 'butt1' }, ['512.5 square,square', '487.5 square,square']],
  ['the second runs through', L, { corner: 'butt2' }, ['487.5 square,square', '512.5 square,square']],
  ['three meet', [...L, [O, Z]], {}, ['512.5 square,square', '487.5 square,square', '487.5 square,square']],
  ['one ends on another', T, {}, ['1000 square,square', '487.5 square,square']],
  ['both lie beside their lines', L, { corner: 'butt1', offsetX: 5 }, ['517.5 square,square', '492.5 square,square']],
  ['they go on straight', [[X, O], [O, [-500, 0, 0]]], {}, ['500 square,square', '500 square,square']],
  ['a brace comes aslant', [T[0], [O, [300, 300, 0]]], {}, ['1000 square,square', expect.stringMatching(/^420\.\d+ coped,square/)]],
  ['a brace ends beside a post', [T[0], [O, [300, 300, 0]], T[1]], {}, ['1000 square,square', expect.stringMatching(/^420\.\d+ coped,square/), '487.5 square,square']],
  ['posts go either way', [...T, [O, [0, -500, 0]]], {}, ['1000 square,square', '487.5 square,square', '487.5 square,square']],
  ['a leg leans beside a post, and both stand square on a beam', [...T, [O, [0, 300, 300]]], {}, ['1000 square,square', '487.5 square,square', expect.stringContaining('coped')]],
  ['a pipe ends on a pipe', T, { profile: 'pipe' }, ['1000 square,square', expect.stringMatching(/^(500|499\.\d+) coped,square/)]],
  ['three pipes meet', [...L, [O, Z]], { profile: 'pipe' }, ['510.65 square,square', expect.stringContaining('coped'), expect.stringContaining('coped')]],
  ['two cross', [[X, [-500, 0, 0]], [[0, -300, 0], [0, 500, 0]]], {}, ['1000 square,square', '287.5 square,square', '487.5 square,square']],
  ['a pipe comes into a corner', [[[0, 0, 0], [676, 0, 0]], [[676, 0, 0], [676, 662, 0]], [[676, 662, 0], [0, 662, 0]], [[428, 0, 0], [676, 662, 0]]], { profile: 'pipe' }, [expect.anything(), expect.anything(), expect.anything(), expect.stringContaining('coped,coped')]],
  ['the corner is sharp', [[X, O], [O, [500 * Math.cos(0.2), 500 * Math.sin(0.2), 0]]], {}, ['624.58 square,miter 84.3°', '624.58 miter 84.3°,square']],
])('members do not overlap where %s', (_, segs, options, expected) => {
  const result = frame(segs, options);
  // Where a row names a pipe but no size, the square tube size passed by `frame` is not found and
  // the first pipe, 21.3 across, is used: 500 + 10.65 gives 510.65. At the sharp corner the tip
  // lies 12.5 / tan(0.1) = 124.58 beyond the point.
  expect(cuts(result)).toEqual(expected);
  expect(result.shapes.every(isValid)).toBe(true);
  // Bars that touch may still share a sliver by rounding, so the limit is small but not zero.
  expect(overlap(result)).toBeLessThan(0.01);
});

// The tubes are 25 wide: at 20 apart they share a strip of 5, at 25 they only touch, and at 0 one
// lies wholly in the other. The boxes of the two angles overlap by 25 both ways, yet no steel
// does, so a test of boxes alone would warn wrongly.
test.each<[string, number, number, object, boolean]>([
  ['closer than they are wide', 20, 0, {}, true],
  ['side by side', 25, 0, {}, false],
  ['in a drawing that has one line twice', 0, 0, {}, true],
  ['as angles that lie in each other', 5, -5, { profile: 'angle', size: '30 x 30 x 3' }, false],
])('posts stand %s', (_, x, y, more, isTold) => {
  const posts = [[0, 0], [x, y]].map(foot => [0, 400].map(z => [...foot, z])); // biome-ignore format: lines
  expect(frame(posts, more).warning.includes('overlap')).toBe(isTold);
});

test.each([
  [20, 'miter', true],
  [20, 'none', true],
  [25, 'miter', false],
  [0, 'none', false],
])('a bar passes %d mm over another, with corners "%s"', (gap, corner, isTold) => {
  // Passes above the first bar at x = 225. With a gap of 20 the tubes run 5 into each other and
  // with 25 they touch. At 0 the lines themselves cross, and with corners set to "none" such bars
  // are left uncut on purpose, so nothing is told.
  const over = [[200, -200, gap], [250, 200, gap]]; // biome-ignore format: a line
  expect(frame([[O, X], over], { corner }).warning.includes('overlap')).toBe(isTold);
});

test('without corners every end is cut at its line', () => {
  // Neither bar gains or loses the 12.5 that a corner would cost, so both keep the length of their
  // lines.
  expect(cuts(frame(L, { corner: 'none' }))).toEqual(['500 square,square', '500 square,square']);
});

test('every size of every kind gives a sound bar of its section', () => {
  // Areas of the first size of each kind, worked out by hand. The angle 20 x 20 x 3 has 20 * 3 +
  // 17 * 3 = 111, and the channel 50 x 25 x 5 has 2 * 25 * 5 + 40 * 5 = 450.
  const AREAS = {
    angle: 111,
    channel: 450,
    ibeam: 742.88,
    flatbar: 75,
    roundbar: 25 * Math.PI,
    rectube: 213.7,
    strut: 388.44,
  };
  for (const [profile, { sizes }] of Object.entries(PROFILES))
    for (const [size] of sizes)
      expect(isValid(frame([[O, X]], { profile, size }).shapes[0]), `${profile} ${size}`).toBe(true);
  // No kind has a size called "none", so this also checks that the first row stands in. The bar is
  // 500 long, hence volume / 500 is the area.
  for (const [profile, area] of Object.entries(AREAS))
    expect(frame([[O, X]], { profile, size: 'none' }).volumes[0] / 500, profile).toBeCloseTo(area, 1);
});

test('a section is turned and mirrored about its line', () => {
  const box = (options: object) =>
    frame([[O, X]], { profile: 'rectube', offsetX: 5, ...options }).boxes[0].flat();
  // The size of `frame` is no rectangular one, so the bar is 40 x 20. Moved by 5, its width runs
  // from -15 to 25. The flip mirrors the offset along with the section, and the quarter turn
  // carries both over to z.
  expect(box({})).toEqual([0, -15, -10, 500, 25, 10]);
  expect(box({ flip: true })).toEqual([0, -25, -10, 500, 15, 10]);
  expect(box({ rotate: 90 })).toEqual([0, -10, -15, 500, 10, 25]);
});

test('the cut list of a rectangle counts equal pieces, the longest first', () => {
  // The construction line must give no bar: the rows below add up to four pieces.
  const entities = [
    { id: 'r', t: 'rect', a: [0, 0], b: [300.1, 400] },
    { id: 'c', t: 'line', a: [0, 0], b: [9, 9], cons: true },
  ];
  const sketch = { id: 's', type: 'sketch', plane: 'XY', entities, constraints: [] };
  const member = { id: 'w', type: 'weldment', members: [{ s: 's' }] };
  const list = (...more: object[]) =>
    cutList(
      built(sketch, member, ...more).bodies.map(b => ({
        name: b.name,
        weld: b.weld!,
        pieces: barPieces(b.shape),
      })),
    );
  const rows = list();
  // No size is given, so the tube is 20 wide and each mitred side gains 20. The short side is
  // 320.1 long and is listed as 320.
  expect(rows.map(({ qty, length, ends }) => `${qty} x ${length} ${ends}`)).toEqual([
    '2 x 420 miter 45.0° / miter 45.0°',
    '2 x 320 miter 45.0° / miter 45.0°',
  ]);
  // One is divided, one shortened, one mirrored and one repeated.
  const changed = list(
    { id: 'p', type: 'splitbody', body: 'w#0', plane: { o: [100, 0, 0], x: [0, 1, 0], n: [1, 0, 0] } },
    { id: 'c', type: 'box', w: 100, d: 100, h: 100, at: [300, 400, -50], op: 'cut', targets: ['w#1'] },
    { id: 'm', type: 'mirror', body: 'w#2', plane: 'XZ' },
    { id: 'r', type: 'pattern', body: 'w#3', nx: 1, ny: 3, dy: 100, axes: 'xz' },
  );
  // The split at x = 100 leaves 110 and 210 of the bottom bar, and the box cuts the right one off
  // at y = 350, which leaves 360. Such pieces lose their end labels, since these no longer hold.
  // The mirrored bar makes two of 320 and the repeated one three of 420.
  expect(changed.map(({ qty, length, ends }) => `${qty} x ${length} ${ends}`)).toEqual([
    '3 x 420 miter 45.0° / miter 45.0°',
    '1 x 360 cut in the model',
    '2 x 320 miter 45.0° / miter 45.0°',
    '1 x 210 cut in the model',
    '1 x 110 cut in the model',
  ]);
});

test('ends of a second frame stop at the bars of the first, wherever these stand by now', () => {
  const first = { id: 'w', type: 'weldment', size: '40 x 40 x 3', segs: [[[0, 0, 0], [513.7, 0, 0]], [[0, 388.2, 0], [513.7, 388.2, 0]]] }; // biome-ignore format: a frame
  const across = (more: object, line: number[][], ...between: object[]) => {
    // `more` is spread last so that a case can set `stops` back to undefined.
    const second = { id: 'v', type: 'weldment', size: '20 x 20 x 2', segs: [line], stops: true, ...more };
    const { bodies, shapes } = built(first, ...between, second);
    // The two bars of the first frame come first among the bodies, so the third is the new one.
    return {
      length: bodies[2].weld!.length,
      inside: overlap({ shapes } as ReturnType<typeof built>),
      bodies,
    };
  };
  // Runs from the centre of one rail to the centre of the other. Stopping at their faces takes
  // half of 40 off each end: 388.2 - 20 - 20 = 348.2.
  const line = [[201.3, 0, 0], [201.3, 388.2, 0]]; // biome-ignore format: a line
  expect(across({}, line)).toMatchObject({ length: 348.2, inside: expect.closeTo(0, 2) });
  // Without `stops` the bar keeps the length of its line and lies in both rails, which the next
  // check counts as two.
  expect(across({ stops: undefined }, line).length).toBe(388.2);
  expect(barsInEachOther(across({ stops: undefined }, line).bodies)).toHaveLength(2);
  expect(barsInEachOther(across({}, line).bodies)).toEqual([]);
  expect(across({ profile: 'pipe', size: '1"' }, line).length).toBe(348.2);
  // A brace is cut along the bar, and a bar that was moved up is met where it is.
  expect(across({}, [line[0], [401.3, 388.2, 0]]).inside).toBeCloseTo(0, 2); // biome-ignore format: a line
  const up = { id: 'm', type: 'move', body: 'w#1', t: [0, 0, 7.3] };
  // Lifted by 7.3, the rail spans -12.7 to 27.3 and still covers the whole end of a bar that is 20
  // high.
  expect(across({}, line, up)).toMatchObject({ length: 348.2, inside: expect.closeTo(0, 2) });
  // Moved by 50, the far rail no longer holds the end of the line, so only the near end is
  // shortened: 388.2 - 20.
  expect(across({}, line, { ...up, t: [0, 50, 0] }).length).toBe(368.2);
  // Stands on the very end of a rail, where the point still counts as in the bar: 300 - 20.
  const posts = across({}, [[513.7, 388.2, 0], [513.7, 388.2, 300]]); // biome-ignore format: a line
  expect(posts.length).toBe(280);
});

/**
 * Rail and brace both run to the same point on the second post. Whichever is there first stops at
 * the face of the post, short of that point, and still has to be reckoned with when the other one
 * is cut.
 */
const RAIL = [[0, 306.7, 0], [512.4, 306.7, 0]]; // biome-ignore format: a line
const BRACE = [[0, 0, 0], [512.4, 306.7, 0]]; // biome-ignore format: a line
test.each([
  ['brace', BRACE, RAIL],
  ['rail', RAIL, BRACE],
])('a %s is cut to both bars where a post and another one of an earlier frame meet', (_, line, other) => {
  // The posts run on past both lines, so the ends land on their sides and not at a corner.
  const posts = [[[0, -100, 0], [0, 400, 0]], [[512.4, -100, 0], [512.4, 400, 0]]]; // biome-ignore format: two posts
  const { shapes } = built(
    { id: 'w', type: 'weldment', size: '40 x 40 x 3', segs: [...posts, other] },
    { id: 'v', type: 'weldment', size: '20 x 20 x 2', segs: [line], stops: true },
  );
  // Two posts, the bar that was there and the new one: a bar that was cut away altogether would go
  // unseen in the overlap.
  expect(shapes).toHaveLength(4);
  expect(overlap({ shapes } as ReturnType<typeof built>)).toBeCloseTo(0, 2);
});

test('legs in a sketch of their own say when the frame above them has gone elsewhere', () => {
  const sketch = (id: string, plane: string, ...lines: number[][][]) => ({
    ...{ id, type: 'sketch', plane },
    entities: lines.map(([a, b], i) => ({ id: `l${i}`, t: 'line', a, b })),
  });
  // Hides the outer `frame`. The legs keep to x = 512.4 and x = 200 whatever the length, so a
  // change of length moves the frame away from them.
  const frame = (length: number, width: number, seats?: object, size = '40 x 40 x 3', corner = 'miter') =>
    built(
      sketch('s', 'XY', [[0, 0], [length, 0]], [[length, 0], [length, width]]), // biome-ignore format: lines
      { id: 'w', type: 'weldment', size, corner, members: [{ s: 's' }] },
      sketch('t', 'XZ', [[512.4, 0], [512.4, -300]], [[200, 0], [200, -300]]), // biome-ignore format: lines
      { id: 'v', type: 'weldment', size: '40 x 40 x 3', members: [{ s: 't' }], stops: true, seats },
    );
  const first = frame(512.4, 306.7);
  // Where the ends lay on the bars when first built, handed back in below as a design would keep
  // it.
  const { seats } = first.moved.v as { seats: object };
  // A wider frame, and another size with another corner, leave the legs on the same lines, so
  // neither may warn.
  const others = [frame(512.4, 388.1, seats), frame(512.4, 306.7, seats, '60 x 60 x 4', 'butt2')];
  expect([first, ...others].map(({ warnings }) => warnings)).toEqual([{}, {}, {}]);
  // Seven longer, the corner has left the first leg, while the second still meets the middle of
  // the long bar. So one end is told of and not two.
  expect(frame(519.4, 306.7, seats).warnings.v).toMatch(/that 1 end of this frame met/);
  // With no seats kept there is nothing to compare with, and the same frame says nothing.
  expect(frame(519.4, 306.7).warnings).toEqual({});
});

test('the cut list measures a bar that was lengthened, but not what was joined to it', () => {
  const bar = { id: 'w', type: 'weldment', size: '40 x 40 x 3', segs: [[[0, 0, 0], [400, 0, 0]]] }; // biome-ignore format: a bar
  const length = (...more: object[]) => {
    const [{ name, weld, shape }] = built(bar, ...more).bodies;
    return cutList([{ name, weld: weld!, pieces: barPieces(shape) }])[0].length;
  };
  // The point is picked in the wall, which spans 17 to 20 from the middle; the centre of the end
  // is hollow. The pull makes 433.3, listed as 433.5.
  const pull = { id: 'p', type: 'presspull', face: { p: [400, 18.5, 0] }, distance: 33.3 };
  expect(length(pull)).toBe(433.5);
  // A joined plate reaches beyond the tube on all sides and must not be taken for more of its
  // length.
  expect(length({ id: 'b', type: 'box', w: 8, d: 70, h: 70, at: [400, 0, -35], op: 'join' })).toBe(400);
});

const CORNERS = [[0, 0], [600, 0], [600, 400], [0, 400]]; // biome-ignore format: a rectangle

// biome-ignore format: a table
test.each<[string, object[], number]>([
  ['by a plate on them', [{ id: 'p', type: 'box', w: 640, d: 440, h: 5, at: [300, 200, 20], op: 'join' }], 1],
  ['one by one', [1, 2, 3].map(i => ({ id: `c${i}`, type: 'combine', target: 'w#0', tool: `w#${i}` })), 1],
  ['to a foot that was there before', [
    { id: 'p', type: 'box', w: 60, d: 60, h: 5, at: [0, 0, -25], op: 'new' },
    ...[0, 1, 2, 3].map(i => ({ id: `c${i}`, type: 'combine', target: 'p', tool: `w#${i}` })),
  ], 1],
  ['and then repeated', [
    { id: 'p', type: 'box', w: 640, d: 440, h: 5, at: [300, 200, 20], op: 'join' },
    { id: 'r', type: 'pattern', body: 'w#0', nx: 3, dx: 1000, ny: 1 },
    { id: 'm', type: 'mirror', body: 'w#0', plane: 'XZ', origin: [0, -500, 0] },
  ], 6],
  ['and then parted', [
    { id: 'p', type: 'box', w: 640, d: 440, h: 5, at: [300, 200, 20], op: 'join' },
    { id: 's', type: 'splitbody', body: 'w#0', plane: { o: [200, 0, 0], x: [0, 1, 0], n: [1, 0, 0] } },
  ], 1],
])('bars that are welded %s are all in the cut list', (_, more, times) => {
  // The remainder brings the last line back to the first corner, so the loop is closed and every
  // corner is mitred: 600 + 40 and 400 + 40.
  const segs = CORNERS.map((a, i) => [a, CORNERS[(i + 1) % 4]].map(p => [...p, 0]));
  const { bodies } = built({ id: 'w', type: 'weldment', size: '40 x 40 x 3', segs }, ...more);
  // `times` counts whole frames. Three in a row and their mirror images make 6, while a split
  // across both long bars still leaves one.
  expect(cutList(bodies.flatMap(barsOf)).map(({ qty, length }) => [qty, length])).toEqual([[2 * times, 640], [2 * times, 440]]);
});

test.each([
  [0, 310, 0],
  [1, 600, 170],
  [2, 260, 400],
  [3, 0, 150],
])(
  'a hole stays in its place in bar %d, however the corners are cut and whichever other line goes or grows',
  (bar, x, y) => {
    // The ids are given before a line is dropped, so the lines that stay keep theirs. That is what
    // lets the hole find its bar again.
    const rectangle = (place: (p: number[]) => number[], gone?: number) =>
      CORNERS.map((a, i) => ({ id: `l${i}`, t: 'line', a: place(a), b: place(CORNERS[(i + 1) % 4]) })).filter(
        (_, i) => i !== gone,
      );
    const entities = rectangle(p => p);
    const d = new KeptDesign([
      { id: 's', type: 'sketch', plane: 'XY', entities },
      { id: 'w', type: 'weldment', size: '40 x 40 x 3', corner: 'miter', members: [{ s: 's' }] },
      { id: 'h', type: 'hole', points: [[x, y, 20]], n: [0, 0, 1], diameter: 6, through: true },
    ] as FeatureRecord[]);
    // Takes what the design has to say together with the circles, so that a hole that is right but
    // comes with a complaint fails too. The hole is 6 across, and the top of a 40 tube lies at z =
    // 20.
    const now = () => [d.said, d.circles(3, 20)];
    const at = (...p: number[]) => [{}, [[...p, 20].join()]];
    // Ends on "miter", the corner that the design began with, so the steps after this start from
    // the same frame.
    for (const corner of ['butt1', 'none', 'butt2', 'miter']) {
      d.set('w', { corner });
      expect(now(), corner).toEqual(at(x, y));
    }
    // The bar's own line is left out, as the hole would have nothing to stay in.
    for (const gone of [0, 1, 2, 3].filter(i => i !== bar)) {
      d.set('s', { entities: rectangle(p => p, gone) });
      expect(now(), `without line ${gone}`).toEqual(at(x, y));
      d.set('s', { entities });
    }
    // `u && u + 50` leaves the side at 0 where it is and moves only the far one to 650. A hole in
    // the right bar goes with it, and the others keep their distance from the left and not their
    // share of the length.
    d.set('s', { entities: rectangle(([u, v]) => [u && u + 50, v]) });
    expect(now(), 'wider').toEqual(at(bar === 1 ? x + 50 : x, y));
    d.set('s', { entities });
    // Here all the corners shift alike, and the hole has to come along with its bar.
    d.set('s', { entities: rectangle(([u, v]) => [u + 70, v - 30]) });
    expect(now(), 'moved').toEqual(at(x + 70, y - 30));
  },
);
