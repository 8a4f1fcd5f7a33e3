/*
 * Checks the drawing engine with results that can be worked out by hand: placement and inheritance
 * in nested blocks, curves, mirroring, offsets, PDF and SVG output, damaged input and the way to a
 * sketch. Shapes are wrapped in a fresh document where a function needs one, and printed bytes or
 * markup are searched for the numbers that they must hold. The tests share constants and helpers
 * but no changing state, so their order does not matter.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../base/vec';
import { len, segDist } from '../../base/vec2';
import { polyOf } from '../sketchcore';
import { readDraft } from './check';
import { aciRGB, rgbHex } from './colors';
import { line, rectangle, splinePoly } from './curves';
import { fmtDim } from './dimensions';
import { ltypeOf, newDraft, newLayer } from './document';
import { flatten } from './flatten';
import { applyM, insertMatrix, mirrorM } from './matrix';
import { measure } from './measure';
import { offset } from './offset';
import { pdf } from './pdf';
import { bbox } from './strokes';
import { draftSketchEnts } from './to-sketch';
import { svg } from './svg';
import { transform } from './transform';
import type { Draft, DraftEntity, Ellipse, Pline, Shape } from './types';

const O: Vec2 = [0, 0];
/**
 * Several tests read this one document, so none may change it; a test that sets layers or blocks
 * takes its own from `holding`.
 */
const D = newDraft();
const holding = (...ents: Shape[]): Draft => ({ ...newDraft(), ents: ents as DraftEntity[] });
const near = (values: number[]) => values.map(value => expect.closeTo(value, 6));

test('an insert scales before it turns', () => {
  const M = insertMatrix(
    { t: 'insert', name: '', p: [30, 30], sx: 2, sy: -1, rot: Math.PI / 2 },
    { base: [1, 1], ents: [] },
  );
  // Less the base, [4, 3] is [3, 2]; scaled it is [6, -2], turned by 90° [2, 6], and moved by 30
  // each way [32, 36]. Turning first would give [26, 27].
  expect(applyM(M, [4, 3])).toEqual(near([32, 36]));
});

test('colours and layers are handed down through nested inserts', () => {
  const insert = (name: string, more: object): Shape => ({ t: 'insert', name, p: O, ...more });
  const drawn = holding(
    insert('outer', { layer: 'Blue' }),
    insert('outer', { color: 1 }),
    insert('toString', {}),
  );
  drawn.layers = [newLayer('0'), newLayer('Blue', 5), newLayer('Green', 3)];
  drawn.blocks = {
    outer: { ents: [insert('inner', { color: 0, layer: 'Green' })] },
    inner: { ents: [{ ...line(O, O), color: 0 }] },
  };
  // Colour 0 takes what the insert above hands down, so the line skips Green and gets the blue of
  // the outer insert's layer, or its own red. The third insert adds nothing: `toString` must not
  // be found as an inherited property of the blocks object.
  expect(flatten(drawn).map(({ rgb }) => rgbHex(rgb))).toEqual(['#0000ff', '#ff0000']);
});

test('tables and rounding', () => {
  expect([29, 91, 145, 192].map(i => rgbHex(aciRGB(i)))).toEqual([
    '#261713',
    '#7fff7f',
    '#3f6f7f',
    '#5200a5',
  ]);
  expect([ltypeOf(D, { lt: 'dashed' }), ltypeOf(D, { lt: 'constructor' })]).toEqual([[12.7, -6.35], []]);
  // In binary 1.005 lies just below its decimal value, so plain rounding would give 1.00. A tiny
  // negative must not print as -0, and trailing zeros go.
  expect([1.005, -0.004, 99.999].map(value => fmtDim(value, D))).toEqual(['1.01', '0', '100']);
});

test('a rational spline is a true arc', () => {
  // With the middle weight at cos 45°, the three control points give a quarter of the unit circle,
  // so each point must lie at distance 1 from the origin.
  for (const p of splinePoly({
    t: 'spline',
    deg: 2,
    ctrl: [
      [1, 0],
      [1, 1],
      [0, 1],
    ],
    w: [1, Math.SQRT1_2, 1],
  }))
    expect(len(p)).toBeCloseTo(1, 9);
});

test('a sheared circle has the principal axes', () => {
  const { mx, ratio } = transform({ t: 'circle', c: O, r: 1 }, [1, 0, 1, 1, 0, 0]) as Ellipse;
  // The half axes are the singular values of the shear. Their product is 1, its determinant, since
  // a shear keeps the area.
  expect([len(mx), len(mx) * ratio]).toEqual(near([1.618034, 0.618034]));
});

test.each<[Shape, Vec2]>([
  [{ t: 'arc', c: [3, 1], r: 1, a0: 0, a1: 2 }, [0, 1]],
  [{ t: 'ellipse', c: [3, 1], mx: [2, 1], ratio: 0.5, a0: 1, a1: 3 }, [0, 1]],
  [{ t: 'text', p: [3, 1], h: 2, s: 'abc' }, [0, 1]],
  [{ t: 'text', p: [3, 1], h: 2, s: 'abc' }, [1, 0]],
  [{ t: 'mtext', p: [3, 1], h: 2, s: 'a\nb' }, [1, 0]],
])('mirrored, %j fills the mirrored box and reads upright', (e, axis) => {
  const [[x0, y0, x1, y1], image] = [bbox(e, D), transform(e, mirrorM(O, axis))];
  // An axis along x swaps and negates the y bounds, one along y the x bounds.
  expect(bbox(image, D)).toEqual(near(axis[0] ? [x0, -y1, x1, -y0] : [-x1, y0, -x0, y1]));
  if ('rot' in image) expect(image.rot).toBeCloseTo(0);
});

const slot: Pline = {
  t: 'pline',
  pts: [
    [0, 0, 0],
    [10, 0, 1],
    [10, 4, 0],
    [0, 4, 1],
  ],
  closed: true,
};
// A 10 × 4 rectangle shrinks by 1 to 8 × 2 = 16 and grows to 12 × 6 = 72; 3 inwards leaves nothing
// of its height. The slot's round ends grow from radius 2 to 3, which gives 10 × 6 + 9π.
test.each<[Pline, number, Vec2, number | null]>([
  [rectangle(O, [10, 4]), 1, [5, 1], 16],
  [rectangle(O, [10, 4]), 1, [12, 0], 72],
  [rectangle(O, [10, 4]), 3, [5, 1], null],
  [slot, 1, [5, -1], 60 + 9 * Math.PI],
])('offset %#', (e, d, side, area) => {
  const made = offset(e, d, side);
  // `&&` lets null through on both sides, so a failed offset is compared with null and not
  // measured.
  expect(made && measure(made, D).area).toEqual(area && expect.closeTo(area));
});

test('100 × 50 at 1:2 is 141.7 × 70.9 points, and markup stays text', () => {
  const text = new TextDecoder('latin1').decode(pdf(holding(rectangle(O, [100, 50])), { scale: 2 }).bytes);
  // The first and third path points are opposite corners of the rectangle, so their difference is
  // its size on paper: 50 mm / 25.4 × 72 = 141.7 points.
  const [a, , c] = [...text.matchAll(/([\d.]+) ([\d.]+) [ml] /g)].map(([, x, y]) => [+x, +y]);
  expect([c[0] - a[0], c[1] - a[1]]).toEqual([expect.closeTo(141.7, 1), expect.closeTo(70.9, 1)]);
  expect(svg(holding({ t: 'text', p: O, h: 1, s: '<&>' }))).toContain('>&lt;&amp;&gt;</text>');
  const site = { ...holding({ t: 'line', a: O, b: [1.2345678, 0] }), units: 'm' as const };
  const [, from, to] = svg(site).match(/points="([\d.]+),[\d.]+ ([\d.]+)/)!;
  // In metres a drawing needs more decimals than in millimetres; rounding to three would fail
  // here.
  expect(Number(to) - Number(from)).toBeCloseTo(1.2345678, 5);
});

test('paper has narrow texts and scaled dashes as the screen has them', () => {
  const printed = (s: string, wf?: number) => {
    const drawn = holding(rectangle(O, [100, 50]), { t: 'text', p: O, h: 9, s, wf, ha: 2 });
    const page = new TextDecoder('latin1').decode(pdf(drawn, { scale: 1 }).bytes);
    return [page, svg(drawn)];
  };
  const [page, picture] = printed('AB', 0.5);
  expect(page).toContain('0.5000 0.0000 0.0000 1.0000');
  expect(picture).toContain('scale(0.500 1)');
  // A letter that the standard fonts lack is drawn.
  const reach = (wf?: number) => {
    // The first five points belong to the rectangle, which is drawn first; the rest are the
    // letter's outline.
    const xs = [...printed('Ω', wf)[0].matchAll(/([\d.]+) [\d.]+ [ml] /g)].slice(5).map(([, x]) => Number(x));
    return Math.max(...xs) - Math.min(...xs);
  };
  expect(reach(0.5)).toBeCloseTo(reach() / 2, 1);
  const dashed = holding({ ...line(O, [99, 0]), lt: 'dashed', lts: 2 });
  expect(flatten(dashed)).toMatchObject([{ dash: [25.4, 12.7] }]);
});

test('damaged records of a design file are left out and counted', () => {
  const { draft, dropped } = readDraft({
    ents: [line(O, O), { t: 'circle', c: O }, { t: 'constructor' }],
    layers: [7],
    cur: 'x',
  });
  // Three are counted: the circle without a radius, the unknown type and the layer that is a
  // number. The unknown current layer falls back to '0' without being counted.
  expect([dropped, draft]).toMatchObject([
    3,
    { ents: [{ t: 'line' }], layers: [{ name: '0' }], cur: '0', textH: 2.5 },
  ]);
});

test.each([
  ['exactly', {}, 1e-9],
  ['with weights through points on it', { w: [1, 3, 1, 1, 2, 1, 1, 1] }, 0.05],
])('a spline with many bends goes to a sketch %s', (_, more, tolerance) => {
  const ctrl: Vec2[] = [[0, 0], [9, 60], [20, 3], [35, 70], [50, 0], [60, 66], [80, 9], [99, 50]]; // biome-ignore format: points
  const spline: Shape = { t: 'spline', deg: 3, ctrl, ...more };
  const [curve] = draftSketchEnts(holding(spline));
  const drawn = polyOf(curve);
  for (const p of splinePoly(spline, 16)) {
    // After `slice(1)`, index i is that of the point before `b`, so each pair is one segment of
    // the curve.
    const off = Math.min(...drawn.slice(1).map((b, i) => segDist(p, drawn[i], b)));
    expect(off).toBeLessThan(tolerance);
  }
});
