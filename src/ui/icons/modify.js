// More ways to change bodies, and meshes, which are yellow.
import {
  seg,
  shape,
  line,
  dash,
  face,
  dot,
  rim,
  arc,
  box,
  block,
  cyl,
  arrow,
  cross,
  put,
  rect,
  gear,
  gem,
  STEEL,
  ORANGE,
  RED,
  BLUE,
  YELLOW,
  HOLE,
} from './helpers.js';

/**
 * Palettes are read by position: the first three entries serve as fills and the fourth as the
 * outline, so E, EO and EY are each entry 3. Reordering a palette in helpers.js would swap fills
 * and outlines here without an error.
 */
const [, , , E] = STEEL,
  [O0, O1, O2, EO] = ORANGE,
  [Y0, Y1, Y2, EY] = YELLOW;
// A flat sheet of triangles, k along each side.
const net = (k, z, { a = 6.8, odd = {}, only = () => true } = {}) => {
  // Side of one cell. The net runs from -a to a whatever k is, so a larger k makes finer cells,
  // not a larger sheet: k 3 with a 7.2 gives 4.8.
  const s = (2 * a) / k;
  let d = '';
  for (let i = 0; i < k; i++)
    for (let j = 0; j < k; j++) {
      const x = i * s - a,
        y = j * s - a;
      // The filter gets cell indices, not coordinates, and drops both triangles of a cell at once,
      // leaving a gap.
      if (!only(i, j)) continue;
      // Each cell is cut along the diagonal from (x + s, y) to (x, y + s). In odd, 'a' names the
      // half at the cell's low corner and 'b' the other; a key that is absent falls back to the
      // two yellows. The indices are joined without a separator, so keys stay unique up to k 10;
      // beyond that, 1,11 and 11,1 would collide.
      d +=
        face(
          [
            [x, y, z],
            [x + s, y, z],
            [x, y + s, z],
          ],
          odd[`${i}${j}a`] ?? Y0,
          EY,
        ) +
        face(
          [
            [x + s, y, z],
            [x + s, y + s, z],
            [x, y + s, z],
          ],
          odd[`${i}${j}b`] ?? Y1,
          EY,
        );
    }
  return d;
};

/**
 * Each entry is a function that returns SVG markup, built when it is called. The order of the sum
 * is the paint order, so a later piece covers an earlier one. Fills such as url(#O) need a
 * gradient with that id in the document that shows the markup.
 */
export const MODIFY = {
  fullround: () => {
    // r is both half the width of the body and the radius of the rounding, so the arcs end exactly
    // on the side edges at x -5 and 5.
    const r = 5,
      t = 0.8,
      b = -4.4;
    // The rounding is two strips and an end cap. In a strip the second arc runs back against the
    // first, so the path goes round the strip instead of crossing itself. The strips overlap from
    // 40 to 44 degrees, which keeps a gap from showing between them.
    return (
      face(
        [
          [-r, 7, t],
          [r, 7, t],
          [r, 7, b],
          [-r, 7, b],
        ],
        STEEL[1],
        E,
      ) +
      face(
        [
          [r, -7, t],
          [r, 7, t],
          [r, 7, b],
          [r, -7, b],
        ],
        STEEL[2],
        E,
      ) +
      shape(arc([0, 7, t], r, 180, 40, 'xz') + arc([0, -7, t], r, 40, 180, 'xz', 'L') + 'Z', 'url(#O)', EO) +
      shape(arc([0, 7, t], r, 0, 180, 'xz') + 'Z', O1, EO) +
      shape(arc([0, -7, t], r, 0, 44, 'xz') + arc([0, 7, t], r, 44, 0, 'xz', 'L') + 'Z', O2, EO)
    );
  },
  replaceface: () =>
    box(-6.4, -6.4, -5, 12.8, 12.8, 5) +
    shape('M1.6,9C5,2 9,11 12,8.6S20,2 22.4,7.4L14.6,2.4C12,.2 8,2 1.6,9Z', 'url(#O)', EO) +
    arrow([12, 8.4], [12, 14.6], { w: 1.8, head: 2.8 }),
  // The orange half and the red line must lie on the top of what block() draws by default; if that
  // size changes in helpers.js, the -6, 6 and 5.5 here have to follow.
  splitface: () =>
    block() +
    face(
      [
        [-6, -6, 5.5],
        [0, -6, 5.5],
        [0, 6, 5.5],
        [-6, 6, 5.5],
      ],
      O0,
      EO,
    ) +
    rim(seg([0, -6, 5.5], [0, 6, 5.5]), RED, 1.6),
  // Both halves join the same two points, 18.4 apart, with radius 9.2, so each is an exact half
  // circle; only the sweep flag differs, 1 for the upper and 0 for the lower.
  silhouette: () =>
    shape('M2.8,12A9.2,9.2 0 0 1 21.2,12Z', 'url(#O)', EO) +
    shape('M2.8,12A9.2,9.2 0 0 0 21.2,12Z', 'url(#L)', E) +
    rim('M1.2,12H22.8', RED, 1.8),
  // The box starts at -3.6 and is 6 high, so its top is at 2.4, the height at which the rim of the
  // hole is drawn.
  fillhole: () =>
    box(-6.8, -6.8, -3.6, 13.6, 13.6, 6) +
    shape(arc([0, 0, 2.4], 4.9), HOLE, E) +
    cyl(0, 0, 4.6, 3.6, 3, [O0, O1, undefined, EO]),
  arrange: () =>
    rect(2, 3, 20, 18, 'url(#T)', E, 0.6) +
    shape('M4.4,5.4H9V11.4H13V15.4H4.4Z', O1, EO) +
    rect(11, 5.4, 8.6, 3.8, O1, EO) +
    dot(17.4, 14.4, 3.2, O1, EO) +
    rect(4.4, 17, 8.6, 2, O1, EO),
  simp1: () =>
    box(-6.8, -6.8, -3.8, 13.6, 13.6, 6.8) +
    shape(arc([-2.6, 0, 3], 2.5), HOLE, E) +
    dash(arc([3, 0, 3], 2.5), EO, 1.4, '1.6 1.3') +
    cross(19, 5, 3, 1.9),
  simp2: () => box(-6.8, -6.8, -3.8, 13.6, 13.6, 7.4, [O0, STEEL[1], STEEL[2], E]) + cross(12, 9.6, 3.4, 2.1),
  simp3: () =>
    put(-1.4, -1, 0.62, shape('M4,20V9L9,4L14,7L20,4V15L15,21Z', 'url(#L)', E) + dot(11, 13, 3, HOLE)) +
    box(-6, -6, -3.5, 12, 12, 9, ORANGE, { ox: 15.6, oy: 15.8, s: 0.64 }) +
    rim('M13.6,3.6C16.6,2.6 18.4,3.6 18.6,4.4', BLUE, 1.5) +
    shape('M18.8,8L16,4.4H21.6Z', BLUE[2], BLUE[3]),
  // The orange part follows the disc's own edge down the left, from 9.6 - 8 = 1.6 to 17.6, and
  // returns along a curve bulging right, so the dividing line looks bent round a ball.
  managemat: () =>
    dot(9.6, 9.6, 8, 'url(#S)', E) +
    shape('M9.6,1.6A8,8 0 0 0 9.6,17.6C12.2,13.8 12.2,5.4 9.6,1.6Z', 'url(#O)', EO) +
    gear(16.6, 16.6, 6.4, 8),

  // ---- meshes
  mesh: () => gem(12, 12, 10.8),
  // The blue section line is drawn in picture coordinates, so it doesn't follow when the gem or
  // the plane is moved. The plane's fill is translucent to let the gem show through.
  meshsection: () =>
    gem(12, 13, 9.6) +
    face(
      [
        [-9.4, -9.4, 0],
        [9.4, -9.4, 0],
        [9.4, 9.4, 0],
        [-9.4, 9.4, 0],
      ],
      'rgba(95,166,230,.35)',
      BLUE[2],
      1.1,
    ) +
    rim('M3.8,13L8,10.2H16L20.2,13L16,15.8H8Z', BLUE, 2),
  // The right block repeats the size of the left one, 6.6 by 8 by 7.4, but its three visible sides
  // are drawn as two triangles each.
  tessellate: () =>
    box(-8, -4, -3.6, 6.6, 8, 7.4) +
    face(
      [
        [1.6, -4, 3.8],
        [8.2, -4, 3.8],
        [1.6, 4, 3.8],
      ],
      Y0,
      EY,
    ) +
    face(
      [
        [8.2, -4, 3.8],
        [8.2, 4, 3.8],
        [1.6, 4, 3.8],
      ],
      Y1,
      EY,
    ) +
    face(
      [
        [1.6, 4, 3.8],
        [8.2, 4, 3.8],
        [1.6, 4, -3.6],
      ],
      Y1,
      EY,
    ) +
    face(
      [
        [8.2, 4, 3.8],
        [8.2, 4, -3.6],
        [1.6, 4, -3.6],
      ],
      Y2,
      EY,
    ) +
    face(
      [
        [8.2, -4, 3.8],
        [8.2, 4, 3.8],
        [8.2, 4, -3.6],
      ],
      Y2,
      EY,
    ) +
    face(
      [
        [8.2, -4, 3.8],
        [8.2, -4, -3.6],
        [8.2, 4, -3.6],
      ],
      '#b98a1a',
      EY,
    ),
  facegroups: () =>
    face(
      [
        [-6.6, 6.6, 5],
        [6.6, 6.6, 5],
        [-6.6, 6.6, -4],
      ],
      '#5fa6e6',
      EY,
    ) +
    face(
      [
        [6.6, 6.6, 5],
        [6.6, 6.6, -4],
        [-6.6, 6.6, -4],
      ],
      '#5fa6e6',
      EY,
    ) +
    face(
      [
        [6.6, -6.6, 5],
        [6.6, 6.6, 5],
        [6.6, 6.6, -4],
      ],
      '#3fb35a',
      EY,
    ) +
    face(
      [
        [6.6, -6.6, 5],
        [6.6, -6.6, -4],
        [6.6, 6.6, -4],
      ],
      '#3fb35a',
      EY,
    ) +
    face(
      [
        [-6.6, -6.6, 5],
        [6.6, -6.6, 5],
        [-6.6, 6.6, 5],
      ],
      '#f58a8a',
      EY,
    ) +
    face(
      [
        [6.6, -6.6, 5],
        [6.6, 6.6, 5],
        [-6.6, 6.6, 5],
      ],
      '#f58a8a',
      EY,
    ),
  // The plaster turns about its own centre, 8.6 + 14.8 / 2 = 16 and 13 + 7.2 / 2 = 16.6; if the
  // strip moves, the rotation point must move too.
  meshrepair: () =>
    gem(10.4, 11, 9.6) +
    `<g transform="rotate(-45 16 16.6)">${rect(8.6, 13, 14.8, 7.2, '#f6c9a0', EO, 3.4)}${rect(13, 13, 6, 7.2, '#fff', EO)}</g>`,
  reorient: () =>
    put(2.2, 3.4, 0.72, gem(12, 12, 10.8)) +
    rim('M2.2,9.6C3.4,4.4 7.6,1.8 12.6,1.9', ORANGE, 1.9) +
    shape('M18,3.4L12,6.4L12.4,-.4Z', 'url(#O)', EO) +
    rim('M21.8,15.4C20.4,20 16.6,22.4 12,22.2', ORANGE, 1.9) +
    shape('M6.4,20.6L12.4,17.8L12,24.4Z', 'url(#O)', EO),
  meshflip: () =>
    arrow([9, 13], [9, 0.8], { w: 1.8, head: 2.8, pal: [BLUE[1], BLUE[2], undefined, BLUE[3]] }) +
    net(2, -1) +
    arrow([14.6, 14.4], [14.6, 23.4], { w: 1.8, head: 2.8 }),
  remesh: () => net(4, 0, { a: 7.6 }),
  reduce: () => net(1, 2.6, { a: 7 }) + arrow([12, 12.4], [12, 23.2], { w: 2.2, head: 3.2 }),
  planecut: () => gem(12, 12, 9.8) + rim('M.8,16.4L23.2,7.6', RED, 2.3),
  // Cell 1,1 spans -2.4 to 2.4, which the outline repeats by hand. '10b' and '12a' are the
  // triangles that share an edge with it above and below in y.
  erasefill: () =>
    net(3, 0, { a: 7.2, odd: { '11a': O1, '11b': O1, '10b': O0, '12a': O0 } }) +
    rim(seg([-2.4, -2.4], [2.4, -2.4], [2.4, 2.4], [-2.4, 2.4]) + 'Z', ORANGE, 1.5),
  meshshell: () =>
    shape('M12,1.2L21.4,6.6V17.4L12,22.8L2.6,17.4V6.6Z', Y1, EY) +
    shape('M12,5.4L17.8,8.7V15.3L12,18.6L6.2,15.3V8.7Z', HOLE, EY) +
    line(
      'M12,1.2V5.4M21.4,6.6L17.8,8.7M21.4,17.4L17.8,15.3M12,22.8V18.6M2.6,17.4L6.2,15.3M2.6,6.6L6.2,8.7',
      EY,
      0.9,
    ),
  meshcombine: () =>
    gem(8.2, 14.4, 7.6) +
    shape('M15.8,1.6L22.6,5.5V13.3L15.8,17.2L9,13.3V5.5Z', O1, EO) +
    line('M9,5.5L15.8,9.4L22.6,5.5M15.8,9.4V17.2', EO, 0.8),
  separate: () =>
    gem(5.8, 12, 5.4) + gem(18.2, 12, 5.4) + rim('M12,2V22', RED, 1.6, 'stroke-dasharray="3 2"'),
  // The smooth disc is drawn whole, then the gem, clipped at x 12, covers its left half; the
  // orange line hides the cut.
  smooth: () =>
    dot(12, 12, 9.8, 'url(#Y)', EY) +
    `<g style="clip-path:path('M0,0H12V24H0Z')">${gem(12, 12, 10.8)}</g>` +
    rim('M12,1V23', ORANGE, 1.5),
  // The net's centre point is lifted from z -2 to 4 and joined to its four neighbours. The two
  // faces towards negative y come first, so the nearer two paint over them.
  meshdirect: () =>
    net(2, -2, { a: 6.8 }) +
    face(
      [
        [-6.8, 0, -2],
        [0, 0, 4],
        [0, -6.8, -2],
      ],
      Y0,
      EY,
    ) +
    face(
      [
        [0, 0, 4],
        [6.8, 0, -2],
        [0, -6.8, -2],
      ],
      Y2,
      EY,
    ) +
    face(
      [
        [-6.8, 0, -2],
        [0, 0, 4],
        [0, 6.8, -2],
      ],
      O0,
      EY,
    ) +
    face(
      [
        [0, 0, 4],
        [6.8, 0, -2],
        [0, 6.8, -2],
      ],
      O2,
      EY,
    ) +
    arrow([12, 8.6], [12, 0.4], { w: 1.7, head: 2.7 }) +
    dot(12, 9, 1.9, '#fff', EO),
  convertmesh: () =>
    put(-1, -0.6, 0.62, gem(12, 12, 10.8)) +
    box(-6, -6, -3.5, 12, 12, 9, STEEL, { ox: 16, oy: 16, s: 0.62 }) +
    rim('M14.4,3.6C17.4,2.6 19,3.8 19.2,4.6', ORANGE, 1.6) +
    shape('M19.4,8.2L16.4,4.4H22.4Z', 'url(#O)', EO),
  // Of nine cells, 1,2 and 2,1 go: their sum is 3 and one index is 1. Cell 2,2 also fails the sum
  // but stays, as neither index is 1.
  meshdelete: () =>
    net(3, 0, { a: 7.2, only: (i, j) => i + j < 3 || (i !== 1 && j !== 1) }) + cross(16.6, 15, 3.8, 2.4),
  meshexport: () =>
    gem(9.6, 14, 8.6) +
    rim('M13,10.6L19,4.6', BLUE, 2.2) +
    shape('M22.6,1.2L21.4,8.2L15.6,2.4Z', BLUE[2], BLUE[3]),
  meshgroups: () => {
    const c = ['#5fa6e6', '#7be08f', '#f58a8a', '#ffc06e'],
      f = (i, pts) => face(pts, c[i], EY);
    // The points leave out z. The diagonals come last, over the coloured squares, and run the same
    // way as those of net.
    return (
      f(0, [
        [-7.2, -7.2],
        [0, -7.2],
        [0, 0],
        [-7.2, 0],
      ]) +
      f(1, [
        [0, -7.2],
        [7.2, -7.2],
        [7.2, 0],
        [0, 0],
      ]) +
      f(2, [
        [-7.2, 0],
        [0, 0],
        [0, 7.2],
        [-7.2, 7.2],
      ]) +
      f(3, [
        [0, 0],
        [7.2, 0],
        [7.2, 7.2],
        [0, 7.2],
      ]) +
      line(
        seg([-7.2, 0], [0, -7.2]) +
          seg([0, 0], [7.2, -7.2]) +
          seg([-7.2, 7.2], [0, 0]) +
          seg([0, 7.2], [7.2, 0]),
        EY,
        0.7,
      )
    );
  },
};
