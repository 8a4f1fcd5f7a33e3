// Looking at a design, bringing things in, selecting, and what lies around it.
import {
  to,
  edge,
  shape,
  line,
  face,
  dot,
  rim,
  arc,
  box,
  block,
  arrow,
  plus,
  put,
  rect,
  gear,
  mark,
  pointer,
  paper,
  file,
  STEEL,
  ORANGE,
  RED,
  BLUE,
  GREEN,
  YELLOW,
  GHOST,
  HOLE,
} from './helpers.js';

/**
 * Palettes are read by slot: the fourth entry of STEEL and ORANGE serves as the edge colour here.
 * SIDE keeps that layout but fills just slots 1 and 3, so it suits rim in history; code that reads
 * slot 0 or 2 of it gets undefined.
 */
const [, , , E] = STEEL,
  [O0, , , EO] = ORANGE,
  SIDE = [undefined, '#9fc0e0', undefined, E];
// A curved skin that the surface analyses paint on.
const SKIN =
  'M1.8,15.6C5,5 9.6,4.4 14,8S20,9.4 22.4,7.6L19.4,18.4C16,21.4 13.4,17.6 10,16.2S4.6,15 1.8,15.6Z';
/**
 * Cuts inner to the skin with a CSS clip path, then draws the outline outside the clipped group.
 * Inside the group, the outer half of the stroke would be cut away. SKIN stands between single
 * quotes in the style, so it must not contain one itself.
 */
const clip = inner => `<g style="clip-path:path('${SKIN}')">${inner}</g>` + shape(SKIN, 'none', E, 1);
/**
 * A strip over the full height of 24, meant to be trimmed by clip.
 */
const band = (x, w, c) => rect(x, 0, w, 24, c);
/**
 * Bare attributes, not an element: they go inside an open tag that sets its own fill.
 */
const select = `stroke="${BLUE[2]}" stroke-width="1.5" stroke-dasharray="3 1.8"`;
/**
 * Built once at load and shared by selname, selbound and selsize, which append it last so that it
 * lies on top of their picture.
 */
const hand = pointer(11.6, 8.2, 0.72);

/**
 * Every entry is a function that returns SVG markup, so a picture is put together when it is
 * called. Later strings paint over earlier ones, which makes the order of the terms the stacking
 * order. Fills such as url(#L) refer to ids, so the document that holds the markup must define
 * them.
 */
export const INSPECT = {
  curvcomb: () => {
    // Nine teeth stand at x 2.4 to 21.6. The base runs from 20 at the ends to 14 in the middle,
    // the tips from 17 to 3, so a tooth is 3 long at the ends and 11 in the middle.
    const x = i => 2.4 + i * 2.4,
      base = t => 20 - 6 * Math.sin(t * Math.PI),
      tip = t => base(t) - 3 - 8 * Math.sin(t * Math.PI) ** 2,
      at = [0, 1, 2, 3, 4, 5, 6, 7, 8];
    // Teeth first, then the line through their tips, then the base curve, which covers the feet of
    // the teeth.
    return (
      line(
        at.map(i => `M${x(i)},${base(i / 8).toFixed(1)}V${tip(i / 8).toFixed(1)}`).join(''),
        '#f39a3d',
        1.1,
      ) +
      line(to(at.map(i => [x(i), tip(i / 8)])), '#f39a3d', 1.5) +
      rim(to(at.map(i => [x(i), base(i / 8)])), BLUE, 1.9)
    );
  },
  // Each band starts where the one before ends: 0+6, 6+4, 10+5, 15+9 = 24. Changing one width
  // means moving its neighbours, or a gap shows in the skin.
  curvmap: () =>
    clip(band(0, 6, '#2050f0') + band(6, 4, '#20d0a0') + band(10, 5, '#f0e020') + band(15, 9, '#f03020')),
  draftan: () => {
    // Half-width a at the foot z and b at the top t: the sides lean in by 3 over a height of 9.4,
    // which makes the taper visible.
    const a = 6.6,
      b = 3.6,
      t = 5.4,
      z = -4;
    // Only the top and the two sides towards larger x and y are drawn. They share their corners,
    // so they meet without gaps; the corners of each face go round in order, since swapping two
    // would cross its outline.
    return (
      face(
        [
          [-a, a, z],
          [a, a, z],
          [b, b, t],
          [-b, b, t],
        ],
        '#3fb35a',
        GREEN[3],
      ) +
      face(
        [
          [a, -a, z],
          [a, a, z],
          [b, b, t],
          [b, -b, t],
        ],
        '#e0484a',
        RED[3],
      ) +
      face(
        [
          [-b, -b, t],
          [b, -b, t],
          [b, b, t],
          [-b, b, t],
        ],
        '#8fc7f7',
        BLUE[3],
      )
    );
  },
  // The ground starts and ends on the circle: at y 13.4 a radius of 9.8 reaches from x 2.3 to
  // 21.7. It covers the inner half of the disc's edge, so the ring is drawn once more at the end,
  // without a fill.
  envmap: () =>
    dot(12, 12, 9.8, '#a9d4f7', E) +
    shape('M2.3,13.4C7,10.6 17,10.6 21.7,13.4A9.8,9.8 0 0 1 2.3,13.4Z', '#6b8f4e') +
    shape('M4.4,11.4L8,7.4L10.8,10.4L13.4,8.4L16.4,11.2Z', '#5f7387') +
    dot(8, 6.2, 1.9, '#fff') +
    `<circle cx="12" cy="12" r="9.8" fill="none" ${edge(E)}/>`,
  // Nothing is clipped here, so the curves are placed by hand within the skin and have to be moved
  // when SKIN changes.
  isocurve: () =>
    shape(SKIN, 'url(#T)', E, 1) +
    line(
      'M8,7.6C7,11 6,13 5.6,15.2M14,8C13,11.6 11.6,14 10.4,16.2M18.6,9C18,13 16.4,17 15.4,19.2M3.4,11.6C9,7.8 12,14.6 21,12.8',
      '#e5801f',
      1.3,
    ),
  // The stripes run from y 2 to 24, past the skin, and clip trims them.
  zebra: () =>
    clip(
      `<rect width="24" height="24" fill="#fff"/>` +
        line(
          'M3,2C6,8 2,12 5,24M8.4,2C11,8 7,14 10,24M13.6,2C16,10 12.6,14 15.4,24M19,2C21.4,10 17.8,14 20.6,24',
          '#26313f',
          2.6,
        ),
    ),
  // The block's top lies at -4.6 + 4.6 = 0, the height at which the hole is drawn.
  access: () =>
    box(-7, -7, -4.6, 14, 14, 4.6) +
    shape(arc([0, 0, 0], 3.6), HOLE, E) +
    shape('M7.2,1H16.8L12,13Z', 'rgba(63,179,90,.75)', GREEN[3]),
  // The red arc retraces the inner corner of the outline with the same end points and radius 5.2.
  // It runs the other way, so its sweep flag is 1 instead of 0.
  minrad: () =>
    shape('M2,22V11A9,9 0 0 1 11,2H22V9.4H14.6A5.2,5.2 0 0 0 9.4,14.6V22Z', 'url(#L)', E) +
    line('M9.4,14.6A5.2,5.2 0 0 1 14.6,9.4', '#e03a3a', 2.4) +
    arrow([20, 20], [11.4, 11.4], { w: 1.6, head: 2.5 }),
  // The shank comes after both plates and before head and nut, so it passes over the plates and
  // its ends are covered. All three are centred on x 12.
  fastener: () =>
    rect(2, 8.4, 20, 4.4, 'url(#L)', E, 0.4) +
    rect(2, 13.4, 20, 4.4, '#f7a24a', EO, 0.4) +
    rect(9.6, 5, 4.8, 17.6, 'url(#C)', E) +
    rect(6.4, 1.6, 11.2, 4.8, 'url(#C)', E, 1) +
    rect(7.4, 18.4, 9.2, 3.4, 'url(#C)', E, 0.6),
  // The two halves of the needle share the edge from 10.1,10.1 to 13.9,13.9, and their tips mirror
  // each other through the centre 12,12.
  navigator: () =>
    dot(12, 12, 10, '#fff', E, 1.6) +
    shape('M16.8,5.4L13.9,13.9L10.1,10.1Z', '#e5484d', RED[3]) +
    shape('M7.2,18.6L10.1,10.1L13.9,13.9Z', '#9fc0e0', E),
  // Boxes nearer the viewer, with larger x and y, come later so that they cover those behind.
  compcolors: () =>
    box(-7, -7, -2.6, 6.2, 6.2, 5, GREEN) +
    box(0.6, -7, -2.6, 6.2, 6.2, 5, RED) +
    box(-7, 0.6, -2.6, 6.2, 6.2, 5, BLUE) +
    box(0.6, 0.6, -2.6, 6.2, 6.2, 5, YELLOW),
  history: () =>
    rim('M5.4,5.6A9.2,9.2 0 1 1 2.9,13.4', SIDE, 2) +
    shape('M2,3.6L9.2,4.6L4,9.8Z', '#9fc0e0', E) +
    rim('M12,7V12.6L15.8,14.8', ORANGE, 2),
  sustain: () =>
    shape(
      'M20.8,2.6C8,2.6 3,8.4 3.4,14.6C3.8,19.6 8,21.4 12,20.4C19,18.4 21.6,11 20.8,2.6Z',
      'url(#G)',
      GREEN[3],
    ) + line('M2.4,22.2C6,15 11,10.6 16.4,7.6', '#14532a', 1.6),
  thickness: () =>
    shape('M2,4.4H22V9.4H7.6V21.6H2Z', 'url(#L)', E) +
    arrow([15, 1], [15, 4.6], { w: 1.5, head: 2.3 }) +
    arrow([15, 14.6], [15, 9.4], { w: 1.5, head: 2.3 }) +
    line('M11.4,17.8H21', '#f39a3d', 1.8),
  geomvalidation: () => put(-1, -1, 0.86, block()) + mark('M-2.6,.2L-.8,2.2L2.8,-2', GREEN),

  // ---- insert
  insert: () =>
    box(-6.6, -6.6, -4.4, 13.2, 13.2, 5.6, [HOLE, STEEL[1], STEEL[2], E]) +
    face(
      [
        [-6.6, -6.6, 1.2],
        [6.6, -6.6, 1.2],
        [6.6, 6.6, 1.2],
        [-6.6, 6.6, 1.2],
      ],
      'none',
      E,
      1.6,
    ) +
    arrow([12, 0.8], [12, 13.4], { w: 2.8, head: 4 }),
  mcmaster: () =>
    dot(9, 15, 7.2, 'url(#C)', E) +
    dot(9, 15, 3.2, HOLE, E) +
    shape('M12.6,3.8L16.6,1.4L21.4,3L22,8L18,10.6L13.4,9Z', 'url(#O)', EO) +
    dot(17.3, 6, 2, HOLE, EO),
  mfrpart: () =>
    shape('M1.8,21.4V9.6L8,13.4V9.6L14.2,13.4V3H20.8V21.4Z', 'url(#L)', E) +
    rect(4.2, 16, 3, 2.8, O0, EO) +
    rect(9.8, 16, 3, 2.8, O0, EO) +
    rect(15.4, 16, 3, 2.8, O0, EO),
  traceparts: () => gear(10, 13.6, 8.8, 10) + mark('M0,-2.8V2.8M-2.6,.4L0,2.8L2.6,.4', ORANGE, 18.4, 6.4, 5),

  // ---- select
  paint: () =>
    dot(9.4, 9.4, 7.4, 'rgba(47,139,224,.3)') +
    `<circle cx="9.4" cy="9.4" r="7.4" fill="none" ${select}/>` +
    shape('M12.2,14.6L20.4,3.6L23,5.6L14.8,16.6Z', 'url(#O)', EO) +
    shape('M12.2,14.6L14.8,16.6C14.6,20 11.6,21.8 7.6,21.4C10,19.8 9.6,16 12.2,14.6Z', '#5fa6e6', BLUE[3]),
  selname: () =>
    shape('M1.8,4H15L20.6,10L15,16H1.8Z', '#fff', E) +
    dot(15.6, 10, 1.4, HOLE) +
    line('M4.6,8.2H11.6M4.6,11.8H9.6', '#2f8be0', 1.6) +
    hand,
  // Each handle is 2.8 wide and moved back by 1.4, which centres it on its corner. The corner at
  // 18,16.8 has none.
  selbound: () =>
    box(-4.4, -5.4, 0, 6, 6, 5, ORANGE, { ox: 10.6, oy: 12 }) +
    rect(2, 2.4, 16, 14.4, 'none', BLUE[2], 0, 1.6) +
    [
      [2, 2.4],
      [18, 2.4],
      [2, 16.8],
    ]
      .map(([x, y]) => rect(x - 1.4, y - 1.4, 2.8, 2.8, '#fff', BLUE[3]))
      .join('') +
    hand,
  // One box at two scales, 0.7 and 0.34, so the second is about half the size of the first.
  selsize: () =>
    box(-6, -6, -3.5, 12, 12, 9, ORANGE, { ox: 8.4, oy: 10, s: 0.7 }) +
    box(-6, -6, -3.5, 12, 12, 9, STEEL, { ox: 19.4, oy: 6, s: 0.34 }) +
    hand,
  invert: () =>
    rect(2, 4, 10, 16, '#2f8be0', BLUE[3]) +
    rect(12, 4, 10, 16, '#fff', BLUE[3]) +
    dot(12, 12, 4.6, '#fff') +
    shape('M12,7.4A4.6,4.6 0 0 1 12,16.6Z', '#2f8be0'),
  // The list goes from back to front, and index 3, the nearest box, is the orange one.
  seed: () =>
    [
      [-7, -7],
      [0.4, -7],
      [-7, 0.4],
      [0.4, 0.4],
    ]
      .map(([x, y], i) => box(x, y, -2.2, 6.6, 6.6, 4, i === 3 ? ORANGE : BLUE))
      .join('') + arrow([12, 14], [12, 4], { w: 1.8, head: 2.8 }),
  mselect: () => `<rect x="2" y="3" width="16" height="13" fill="none" ${select}/>` + pointer(9.4, 5, 0.9),

  // ---- utilities
  addstore: () =>
    shape('M3,8H21L19.6,22H4.4Z', 'url(#O)', EO) +
    line('M8,10.6V6.4A4,4 0 0 1 16,6.4V10.6', EO, 1.9) +
    plus(),
  exportstep: () => file('STEP', '#2f9e48', 6.4),
  exportglb: () => file('GLB', '#7d55d6'),
  diag: () => dot(12, 12, 10, '#fff', E, 1) + line('M3.6,12.6H7L9.4,6L13.4,18L15.8,12.6H20.4', '#e03a3a', 2),
  log: () => paper(line('M7,6H11.6M7,10H17M7,13.6H17M7,17.2H13.4', '#6f97c2', 1.7)),
  feedback: () =>
    shape('M2,3.4H22V17H11.4L6.4,22V17H2Z', 'url(#T)', E) +
    shape(
      'M12,14.2C5.4,10 7.6,6.2 9.8,6.2C11.2,6.2 12,7.6 12,7.6S12.8,6.2 14.2,6.2C16.4,6.2 18.6,10 12,14.2Z',
      '#e5484d',
      RED[3],
    ),
  // The eye's outline is written out again in show; change both together, or the pair no longer
  // matches. The red stroke comes last to cross the pupil too.
  hide: () =>
    put(-1, 2, 0.8, block(GHOST)) +
    shape(
      'M7,8.4C9.6,4.4 12.6,2.8 15.2,2.8S20.8,4.4 23.4,8.4C20.8,12.4 17.8,14 15.2,14S9.6,12.4 7,8.4Z',
      '#fff',
      E,
      1,
    ) +
    dot(15.2, 8.4, 2.7, '#7d97b3') +
    rim('M8.6,15L21.8,1.8', RED, 1.9),
  show: () =>
    put(-1, 2, 0.8, block()) +
    shape(
      'M7,8.4C9.6,4.4 12.6,2.8 15.2,2.8S20.8,4.4 23.4,8.4C20.8,12.4 17.8,14 15.2,14S9.6,12.4 7,8.4Z',
      '#fff',
      E,
      1,
    ) +
    dot(15.2, 8.4, 3.2, '#2f8be0') +
    dot(15.2, 8.4, 1.3, HOLE),
};
