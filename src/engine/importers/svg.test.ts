/*
 * Checks the SVG importer at three depths: path data flattened to points, transform text turned
 * into a matrix, and whole documents turned into sketch entities in millimetres. Expected values
 * are worked out by hand from the SVG rules or compared with a second spelling of the same
 * drawing. Path tests switch off the flip of y to read as the path is written, whereas document
 * tests expect y negated. The area tests also pass the entities on to `buildLoops`, so they fail
 * if neighbouring ends no longer meet.
 */
import { describe, expect, test } from 'vitest';
import { toRadians } from '../../base/numbers';
import { buildLoops, type SketchEntity, type Vec2 } from '../sketchcore';
import { parseTransform, svgPathToPolys, svgToEntities } from '.';

/**
 * With `flipY` off, expected points can be copied from the path. The tolerance decides how many
 * points a curve gets, so the count of 10 for the quarter circle below depends on it.
 */
const plain = { flipY: false, tol: 0.3 };

describe('path data', () => {
  // These rows hold straight pieces only, so points are compared exactly. In the first, the pair
  // `2 0` after `m1 1` is a relative line to (3, 1), and `0 2-2 0` leads on to (3, 3) and (1, 3).
  // In the row with `B`, the letter takes 1 2 3 4 along, and the 9 left over after `L5 5` is too
  // few numbers for another line.
  test.each<[string, string, Vec2[][]]>([
    [
      'relative and implicit lines',
      'm1 1 2 0 l0 2-2 0z',
      [
        [
          [1, 1],
          [3, 1],
          [3, 3],
          [1, 3],
        ],
      ],
    ],
    [
      'numbers that touch',
      'M1.5.5-3-4',
      [
        [
          [1.5, 0.5],
          [-3, -4],
        ],
      ],
    ],
    [
      'exponents of either case',
      'M1e1 0 1E2-1.5E-1',
      [
        [
          [10, 0],
          [100, -0.15],
        ],
      ],
    ],
    [
      'a new outline after a closed one starts where that began',
      'M5 5h5v5z v-5',
      [
        [
          [5, 5],
          [10, 5],
          [10, 10],
        ],
        [
          [5, 5],
          [5, 0],
        ],
      ],
    ],
    [
      'an arc that goes nowhere, one without a radius',
      'M0 0A5 5 0 0 1 0 0A0 5 0 0 1 9 9',
      [
        [
          [0, 0],
          [9, 9],
        ],
      ],
    ],
    [
      'unknown letters with their numbers',
      'M0 0 B1 2 3 4 L5 5 9',
      [
        [
          [0, 0],
          [5, 5],
        ],
      ],
    ],
    ['a point alone', 'M5 5', []],
  ])('%s', (_, d, polys) => {
    expect(svgPathToPolys(d, plain)).toEqual(polys);
  });

  test('a quarter circle has its points on the circle', () => {
    const [poly] = svgPathToPolys('M10 0A10 10 0 0 1 0 10', plain);
    // The arc is about 15.7 long; divided by the tolerance of 0.3 and by 6 that is 8.7, so 9 steps
    // and the starting point.
    expect(poly).toHaveLength(10);
    for (const p of poly) expect(Math.abs(Math.hypot(...p) - 10)).toBeLessThan(1e-9);
    expect(svgPathToPolys('M10 0a10 10 0 01-10 10', plain)[0]).toEqual(poly); // flags run into the end point
    // Six tokens an arc, seven times, make 42, which also divides by seven. The count alone would
    // pass them as six arcs with shifted numbers; only the token `01` in the place of a flag shows
    // that they must be read anew. Seven moves of (5, 5) end at (35, 35).
    const seven = svgPathToPolys(`M0 0a${'5 5 0 01 5 5 '.repeat(7)}`, plain)[0];
    expect(seven[seven.length - 1]).toEqual([35, 35]);
  });

  // The third value is the point halfway along the arc, which tells apart the arcs that the two
  // flags choose between. In the last row the radii 1 and 2 must grow fivefold to span 20; turned
  // by 90 degrees, the ellipse then reaches 10 sideways and 5 upward.
  test.each<[string, string, Vec2]>([
    [
      'the short way round, clockwise on screen',
      'M10 0A10 10 0 0 0 0 10',
      [10 - Math.SQRT1_2 * 10, 10 - Math.SQRT1_2 * 10],
    ],
    ['the long way round', 'M10 0A10 10 0 1 0 0 10', [-Math.SQRT1_2 * 10, -Math.SQRT1_2 * 10]],
    ['radii too small to reach, a tilted ellipse', 'M-10 0A1 2 90 0 0 10 0', [0, 5]],
  ])('an arc: %s', (_, d, middle) => {
    // This tolerance puts the points at most 0.006 apart, so one of them falls within 0.01 of the
    // middle.
    const [poly] = svgPathToPolys(d, { flipY: false, tol: 0.001 });
    const nearest = Math.min(...poly.map(p => Math.hypot(p[0] - middle[0], p[1] - middle[1])));
    expect(nearest).toBeLessThan(0.01);
  });

  // The control point (5, 10) mirrored in (10, 0) is (15, -10). After a line there is nothing to
  // mirror, so `T` takes the current point itself as its control point.
  test('smooth curves go on in the direction of the curve before', () => {
    const at = (d: string) => svgPathToPolys(d, { flipY: false, tol: 0.01 })[0];
    expect(at('M0 0Q5 10 10 0T20 0')).toEqual(at('M0 0Q5 10 10 0Q15-10 20 0'));
    expect(at('M0 0C0 5 10 5 10 0S20-5 20 0')).toEqual(at('M0 0C0 5 10 5 10 0C10-5 20-5 20 0'));
    expect(at('M0 0L10 0T20 0')).toEqual(at('M0 0L10 0Q10 0 20 0'));
  });
});

// The rightmost transform acts first: `scale(2)` takes (1, 1) to (2, 2), and the translation then
// gives (12, 2). In the opposite order it would be (22, 2).
test.each<[string, Vec2]>([
  ['translate(10,0) scale(2)', [12, 2]],
  ['scale(2 3)', [2, 3]],
  ['rotate(90 1 0)', [0, 0]],
  ['matrix(0 1 -1 0 5 6)', [4, 7]],
  ['skewX(45) skewY(45)', [3, 2]],
])('%s moves (1, 1)', (text, [x, y]) => {
  const [a, b, c, d, e, f] = parseTransform(text);
  expect([a + c + e, b + d + f]).toEqual([expect.closeTo(x, 12), expect.closeTo(y, 12)]);
});

describe('documents', () => {
  // Shapes other than lines give just their type, so an unexpected curve shows up by name.
  const ends = (entities: SketchEntity[]) => entities.map(e => (e.t === 'line' ? [e.a, e.b] : e.t));
  // Without a `viewBox`, a width in millimetres makes one unit one millimetre, so numbers in the
  // content carry over unscaled.
  const mm = (content: string) => svgToEntities(`<svg width="100mm">${content}</svg>`);

  // The unit is the width divided by that of the `viewBox`: 100 mm over 200 gives 0.5. With no
  // width or one in percent, it is a pixel of 1/96 inch. `constructor` is a name that plain
  // objects inherit, so it must not be found as a unit.
  test.each<[string, number]>([
    ['width="100mm" viewBox="0 0 200 100"', 0.5],
    ['viewBox="0 0 200 100"', 25.4 / 96],
    ['width="2in"', 25.4],
    ['width="96" viewBox="0,0,96,10"', 25.4 / 96],
    ['width="constructor"', 1],
    ['width="100%" viewBox="0 0 200 100"', 25.4 / 96],
  ])('one unit of <svg %s> is %f mm', (attributes, unit) => {
    const [circle] = svgToEntities(`<svg ${attributes}><circle r="1"/></svg>`);
    expect(circle).toMatchObject({ t: 'circle', r: expect.closeTo(unit, 12) });
  });

  // Percentages refer to the `viewBox` if there is one, otherwise to the size of the drawing.
  // Lengths with a unit keep their real size: 12px is 12 × 25.4 / 96 = 3.175 mm.
  test.each([
    ['viewBox="0 0 200 100" width="200mm"', 'width="100%" height="50%"', 200, 50],
    ['width="80mm" height="60mm"', 'width="100%" height="100%"', 80, 60],
    ['width="80mm"', 'width="2cm" height="30mm"', 20, 30],
    ['viewBox="0 0 96 96" width="1in"', 'width="10mm" height="12px"', 10, 3.175],
  ])('on <svg %s> a rectangle of %s is %d by %d mm', (root, sizes, w, h) => {
    const [top, side] = svgToEntities(`<svg ${root}><rect ${sizes}/></svg>`);
    const near = (...p: number[]) => p.map(v => expect.closeTo(v, 9));
    expect([top, side]).toMatchObject([{ b: near(w, 0) }, { b: near(w, -h) }]);
  });

  // The box allows a scale of 2 across but 1 down, so by default the smaller holds and the spare
  // 25 units are split. The rectangle's x is then 10 + 12.5 + (1 - 5) = 18.5; its 5mm are 18.8976
  // pixels, from 17 to 35.8976.
  const BOX = 'x="10" y="20" width="50" height="40" viewBox="5 5 25 40"';
  // As Chromium draws them.
  test.each([
    ['x="10" y="20"', [11, 22], [111, 40.8976]],
    [BOX, [18.5, 17], [31, 35.8976]],
    [`${BOX} preserveAspectRatio="none"`, [2, 17], [27, 35.8976]],
    [`${BOX} preserveAspectRatio="xMinYMax slice"`, [2, -26], [27, 11.7953]],
    [`${BOX} preserveAspectRatio="xMaxYMin meet"`, [31, 17], [43.5, 35.8976]],
    ['x="10%" width="50%" viewBox="0 0 10 10"', [30, 20], [80, 208.9764]],
    ['transform="translate(7 0) scale(2)" x="1"', [11, 4], [211, 41.7953]],
  ])('a drawing within the drawing, %s, has its place and scale', (attributes, from, to) => {
    const inner = `<svg ${attributes}><rect x="1" y="2" width="50%" height="5mm"/></svg>`;
    const [top, side] = svgToEntities(`<svg width="200mm" viewBox="0 0 200 100">${inner}</svg>`);
    const near = ([x, y]: number[]) => [expect.closeTo(x, 3), expect.closeTo(-y, 3)];
    expect([top, side]).toMatchObject([{ a: near(from) }, { b: near(to) }]);
  });

  test('a rectangle is four lines, y upward', () => {
    expect(ends(mm('<rect x="10" y="20" width="30" height="40"/>'))).toEqual([
      [
        [10, -20],
        [40, -20],
      ],
      [
        [40, -20],
        [40, -60],
      ],
      [
        [40, -60],
        [10, -60],
      ],
      [
        [10, -60],
        [10, -20],
      ],
    ]);
  });

  // Negating y also reverses the sense of rotation, so -15 in the file becomes 15 here. In the
  // second row the long axis stands upright before the width is halved, so only the 8 shrinks, to
  // 4.
  test.each<[string, string, number, number, number]>([
    ['turned', 'transform="rotate(-15)" rx="18" ry="8"', 18, 8, 15],
    ['turned, then made half as wide', 'transform="scale(.5 1) rotate(90)" rx="18" ry="8"', 18, 4, 90],
    ['mirrored and turned', 'transform="scale(-1 1) rotate(-15)" rx="18" ry="8"', 18, 8, -15],
  ])('an ellipse %s', (_, attributes, rx, ry, degrees) => {
    const [shape] = mm(`<ellipse ${attributes}/>`);
    expect(shape).toMatchObject({ t: 'ellipse', rx: expect.closeTo(rx, 9), ry: expect.closeTo(ry, 9) });
    // Half a turn makes no difference.
    const off = (shape as { rot: number }).rot - toRadians(degrees);
    expect(Math.sin(off)).toBeCloseTo(0, 9);
  });

  // Finding a single loop proves that the pieces join up. The drop's 360 is the exact integral of
  // its cubic.
  test.each<[string, string, number]>([
    ['a rectangle with round corners', '<rect width="30" height="20" rx="5"/>', 600 - (4 - Math.PI) * 25],
    ['a drop that ends where it began', '<path d="M0 0C30 40-30 40 0 0"/>', 360],
    [
      'a disc as a path in inches',
      '<path transform="scale(25.4)" d="M1 0A1 1 0 0 1-1 0A1 1 0 0 1 1 0"/>',
      Math.PI * 25.4 ** 2,
    ],
  ])('%s has its area', (_, content, area) => {
    const [loop, ...others] = buildLoops(mm(content));
    expect(others).toEqual([]);
    // One decimal place allows a deviation of up to 5 percent.
    expect(loop.area / area).toBeCloseTo(1, 1); // its curves are sampled
  });

  // The second cubic has all its control points at y = 10, so it becomes a line. Stretching in one
  // direction makes the circular arc elliptical, and it can no longer be an `arc`.
  test('curves stay curves, and a circle that is only turned stays one', () => {
    const path = 'd="M0 0C0 5 5 10 10 10c2 0 4 0 5 0A5 5 0 0 1 20 15A5 8 0 0 1 15 20Z"';
    const kinds = (transform: string) => mm(`<path transform="${transform}" ${path}/>`).map(e => e.t);
    expect(kinds('rotate(30) scale(2)').slice(0, 3)).toEqual(['spline2', 'line', 'arc']);
    expect(kinds('scale(2 1)').slice(0, 4)).toEqual(['spline2', 'line', 'spline2', 'spline2']);
    const [curve] = mm(`<path ${path}/>`);
    expect(curve).toMatchObject({ pts: [[0, 0], [0, -5], [5, -10], [10, -10]], knots: [0, 0, 0, 0, 1, 1, 1, 1] }); // biome-ignore format: points
  });

  test('an open path of three points is closed, one of two is a line', () => {
    expect(ends(mm('<path d="M0 0 L10 0 L10 10"/><path d="M0 0 L10 0"/>'))).toEqual([
      [
        [0, 0],
        [10, 0],
      ],
      [
        [10, 0],
        [10, -10],
      ],
      [
        [10, -10],
        [0, 0],
      ],
      [
        [0, 0],
        [10, 0],
      ],
    ]);
  });

  test('groups pass their transforms on; the outermost element has none', () => {
    // The prefix, the `>` inside quotes and the rectangle in the comment must not mislead the
    // parser. The circle's centre goes from 1 to 2 by its own scale and to 7 by the group; the
    // scale of 9 on the root is ignored. The odd last number of the polyline is dropped.
    const svg = `<?xml version="1.0"?><!DOCTYPE svg [<!ENTITY a "b>">]><!-- <rect/> -->
      <svg:svg width="9mm" transform="scale(9)" xmlns:svg="x"><svg:g transform="translate(5 0)" note="a > b">
        <g><svg:circle cx="1" r="1" transform="scale(2,3)"/></g></svg:g>
      <polyline points="0,0 1,1 2"/></svg:svg>`;
    expect(svgToEntities(svg)).toMatchObject([
      { t: 'ellipse', c: [7, 0], rx: 3, ry: 2 },
      { t: 'line', b: [1, -1] },
    ]);
  });

  // Markup whose elements are left open yields an empty list as well, and does not throw.
  test.each(['', 'no picture', '<svg><g></svg>', '<svg><rect width="1" height="1"/>'])(
    'nothing from %j',
    text => {
      expect(svgToEntities(text)).toEqual([]);
    },
  );
});

test('thousands of very long curves', () => {
  // Long chords of about 1e8 would ask for over a hundred million points apiece at the default
  // tolerance. The result must still be one entity for a curve.
  const curves = Array.from({ length: 5000 }, (_, i) => `C${i} 1e8 1e8 ${i} ${i % 2 ? 1e8 : 0} ${i}`);
  expect(svgToEntities(`<svg><path d="M0 0${curves.join('')}"/></svg>`)).toHaveLength(5001); // with the line that closes it
});
