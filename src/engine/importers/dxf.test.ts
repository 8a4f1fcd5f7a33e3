/*
 * Checks which sketch curves come out of small DXF texts, and with what numbers. The cases are
 * written in a short form that `dxf` expands into a whole file; `read` passes that to the
 * importer. Tables cover the kinds of entity, bulges and units, while single tests cover a
 * weighted spline, closing an outline and damaged numbers. Only the last table hands over raw
 * text, since `dxf` would add an ENTITIES section to it.
 */
import { expect, test } from 'vitest';
import { polyOf } from '../sketchcore';
import { dxfToEntities } from '.';

/** Groups and values, written "group value" a line. */
const dxf = (entities: string, units = '') => {
  const header = units ? `0 SECTION\n2 HEADER\n9 $INSUNITS\n70 ${units}\n0 ENDSEC\n` : '';
  // Only the first space of a line parts group from value, so "8 My Constr 2" keeps the spaces of
  // its layer name. The LINE after ENDSEC must never turn up in a result: it shows that reading
  // stops with the section.
  return `${header}0 SECTION\n2 ENTITIES\n${entities}\n0 ENDSEC\n0 LINE\n11 99`
    .split('\n')
    .map(line => line.trim().replace(' ', '\r\n '))
    .join('\r\n');
};
const read = (entities: string, units?: string) => dxfToEntities(dxf(entities, units));

// In the mirrored arc, 0° to 90° becomes 180 - 90 = 90° to 180 - 0 = 180°, and the centre's x
// changes sign.
test.each<[string, string, object[]]>([
  [
    'a line on a construction layer',
    '0 LINE\n8 My Constr 2\n10 1\n20 2\n11 3\n21 4',
    [{ t: 'line', a: [1, 2], b: [3, 4], cons: true }],
  ],
  [
    'a circle on one stays ordinary',
    '0 CIRCLE\n8 CONSTR\n10 1\n20 2\n40 5',
    [{ t: 'circle', c: [1, 2], r: 5 }],
  ],
  ['an arc', '0 ARC\n10 1\n20 2\n40 5\n50 180\n51 270', [{ t: 'arc', r: 5, a0: Math.PI, a1: 1.5 * Math.PI }]],
  [
    'a mirrored arc and circle',
    '0 ARC\n10 1\n20 2\n40 5\n50 0\n51 90\n230 -1\n0 CIRCLE\n10 3\n20 4\n40 1\n230 -1',
    [{ c: [-1, 2], a0: Math.PI / 2, a1: Math.PI }, { c: [-3, 4] }],
  ],
  [
    'a mirrored outline bulges to the mirrored side',
    '0 LWPOLYLINE\n10 2\n20 0\n42 1\n10 2\n20 4\n230 -1',
    [{ t: 'arc', c: [-2, 2], a0: Math.PI / 2, a1: -Math.PI / 2 }],
  ],
  [
    'a point, and not the frame on the paper',
    '0 POINT\n10 1\n20 2\n0 LINE\n67 1\n11 9\n0 POLYLINE\n67 1\n0 VERTEX\n10 1\n0 VERTEX\n10 2',
    [{ t: 'point', p: [1, 2] }],
  ],
  [
    'an ellipse',
    '0 ELLIPSE\n10 1\n20 2\n11 0\n21 4\n40 0.5\n41 0\n42 6.283185',
    [{ t: 'ellipse', rx: 4, ry: 2, rot: Math.PI / 2 }],
  ],
  [
    'a spline',
    '0 SPLINE\n70 1\n10 0\n20 0\n10 5\n20 1\n10 9\n20 0',
    [
      {
        t: 'spline2',
        pts: [
          [0, 0],
          [5, 1],
          [9, 0],
        ],
        closed: true,
      },
    ],
  ],
  [
    'a spline with its knots',
    '0 SPLINE\n40 0\n40 0\n40 1\n40 1\n10 0\n20 0\n10 5\n20 1',
    [{ t: 'spline2', pts: [[0, 0], [5, 1]], knots: [0, 0, 1, 1], closed: false }], // biome-ignore format: points
  ],
  [
    'a spline without control points',
    '0 SPLINE\n70 0\n11 0\n21 0\n11 5\n21 1\n11 9\n21 0',
    [{ t: 'spline', pts: [[0, 0], [5, 1], [9, 0]], closed: false }], // biome-ignore format: points
  ],
  ['what is no curve', '0 TEXT\n1 hello\n0 INSERT\n2 constructor', []],
  [
    'an old polyline, then a circle',
    '0 POLYLINE\n10 7\n20 7\n0 VERTEX\n10 0\n20 0\n0 VERTEX\n10 5\n20 0\n0 VERTEX\n10 5\n20 5\n0 SEQEND\n0 CIRCLE\n40 1',
    [{ t: 'line', a: [0, 0], b: [5, 0] }, { t: 'line', a: [5, 0], b: [5, 5] }, { t: 'circle' }],
  ],
  [
    'an old polyline made a spline, without its frame',
    '0 POLYLINE\n70 4\n0 VERTEX\n10 0\n70 16\n0 VERTEX\n10 5\n20 9\n70 16\n0 VERTEX\n10 0\n20 0\n70 8\n0 VERTEX\n10 5\n20 4\n70 8\n0 VERTEX\n10 9\n20 0\n70 8\n0 SEQEND',
    [
      { t: 'line', a: [0, 0], b: [5, 4] },
      { t: 'line', a: [5, 4], b: [9, 0] },
    ],
  ],
])('%s', (_, entities, wanted) => {
  const found = read(entities);
  expect(found).toHaveLength(wanted.length);
  expect(found).toMatchObject(wanted);
  expect(new Set(found.map(e => e.id)).size).toBe(found.length);
});

test('a circle as a spline with weights', () => {
  // At the middle of the first quarter x is (1 + 2 · 0.7071) / (2 + 2 · 0.7071) = 0.7071, which is
  // on the circle. Equal weights would give 0.75. Twelve knots and nine points make the degree 12
  // - 9 - 1 = 2.
  const half = Math.SQRT1_2;
  const corners = [[1, 0], [1, 1], [0, 1], [-1, 1], [-1, 0], [-1, -1], [0, -1], [1, -1], [1, 0]]; // biome-ignore format: points
  const [ring] = read(
    `0 SPLINE\n70 1\n${[0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4].map(u => `40 ${u}`).join('\n')}
${corners.map(([x, y], i) => `41 ${i % 2 ? half : 1}\n10 ${x}\n20 ${y}`).join('\n')}`,
  );
  expect(ring).toMatchObject({ t: 'spline', closed: true });
  for (const p of polyOf(ring)) expect(Math.hypot(...p)).toBeCloseTo(1, 3);
});

/**
 * The bulge of a 270° arc: the tangent of a quarter of it, about 2.414.
 */
const turn = Math.tan((67.5 * Math.PI) / 180);

// A bulge of 1 or -1 puts the centre midway along the chord. Arcs are kept counter-clockwise, so
// the clockwise one has its two angles swapped.
test.each<[string, string, number[], number, number, number]>([
  ['a half turn', '10 0\n20 0\n42 1\n10 10\n20 0', [5, 0], 5, Math.PI, 0],
  ['a half turn clockwise', '10 0\n20 0\n42 -1\n10 10\n20 0', [5, 0], 5, 0, Math.PI],
  ['three quarters', `10 1\n20 0\n42 ${turn}\n10 0\n20 -1`, [0, 0], 1, 0, -Math.PI / 2],
])('a bulge over %s', (_, groups, centre, r, a0, a1) => {
  const [arc, ...others] = read(`0 LWPOLYLINE\n70 0\n${groups}`);
  expect(others).toEqual([]);
  const near = (value: number) => expect.closeTo(value, 9);
  expect(arc).toMatchObject({ t: 'arc', c: centre.map(near), r: near(r), a0: near(a0), a1: near(a1) });
});

test('a closed outline comes back to its start', () => {
  // 129 has the closing bit 1 set beside another bit, so the flag has to be masked, not compared.
  const square = read('0 LWPOLYLINE\n70 129\n10 0\n20 0\n10 5\n20 0\n10 5\n20 5\n10 0\n20 5');
  expect(square).toHaveLength(4);
  expect(square[3]).toMatchObject({ a: [0, 5], b: [0, 0] });
});

test.each([
  ['1', 25.4],
  ['2', 304.8],
  ['5', 10],
  ['6', 1000],
  ['7', 1e6],
  ['9', 0.0254],
  ['10', 914.4],
  ['13', 0.001],
  ['14', 100],
  ['21', 304.800_609_601_219_2],
  ['0', 1],
  ['', 1],
])('unit %j is %f mm', (units, factor) => {
  // Groups that are absent count as 0, so the line runs from the origin and its end is the bare
  // factor. An empty unit writes no header at all.
  expect(read('0 LINE\n11 1', units)).toMatchObject([{ b: [factor, 0] }]);
});

test('a curve whose place is no number is left out and counted, not drawn elsewhere', () => {
  const leftOut = new Map<string, number>();
  // One bad vertex condemns the whole polyline, which counts once. Parsed leniently, "1,5" would
  // pass for 1 and "nan" for 0.
  const outline = '0 POLYLINE\n0 VERTEX\n10 1,5\n0 VERTEX\n10 9\n0 SEQEND';
  const drawn = dxfToEntities(dxf(`0 LINE\n10 nan\n11 1\n${outline}\n0 LINE\n10 2.5e1\n11 1`), leftOut);
  expect([drawn.map(e => e.t === 'line' && e.a[0]), [...leftOut]]).toEqual([[25], [['damaged object', 2]]]);
});

test.each(['', 'nothing', '9\n$INSUNITS', '0\nSECTION\n2\nBLOCKS\n0\nLINE'])('nothing from %j', text => {
  expect(dxfToEntities(text)).toEqual([]);
});
