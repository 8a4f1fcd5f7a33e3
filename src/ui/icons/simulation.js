// Studies: a load is red, a support blue, and results run from blue over green and yellow to red.
import {
  seg,
  shape,
  line,
  dash,
  face,
  dot,
  rim,
  box,
  arrow,
  put,
  rect,
  ring,
  gear,
  tick,
  cross,
  paper,
  text,
  plus,
  STEEL,
  ORANGE,
  RED,
  BLUE,
  GREEN,
  YELLOW,
  HOLE,
  AID,
} from './helpers.js';

const [, , , E] = STEEL,
  [, O1, O2, EO] = ORANGE,
  SIDE = [undefined, '#9fc0e0', undefined, E];
/**
 * Shared arrow options, spread into each call with the changes after them. The order matters:
 * sim_gravity puts its orange pal after the spread, and before it the red would win. Spreading
 * copies the object but not pal, so the colour array is shared and must not be altered.
 */
const LOAD = { pal: ['#e84a4a', '#d93a3a', undefined, RED[3]], w: 2.4, head: 3.4 },
  HOLD = { pal: [BLUE[1], BLUE[2], undefined, BLUE[3]], w: 2, head: 3 };
/**
 * HEAT runs from cold to hot and is read by index in mesh and sim_summary. sim_minmax and
 * sim_deform write some of the same colours out, so a change here doesn't reach them.
 */
const SAG = 'M2,6C8,6 8,18.4 12,18.4S16,6 22,6',
  HEAT = ['#2050f0', '#20d0a0', '#f0e020', '#f03020'];
/**
 * The top lies at z + 4.4. The load pictures pass -5, which puts it at -0.6 and leaves room above
 * for the arrows.
 */
const slab = (z = -2, pal) => box(-7, -4.4, z, 14, 8.8, 4.4, pal);
// A beam held at the left; what it shows is in its colours.
const beam = (fill, more) => rect(1.4, 4, 3, 16, '#3f6592', E, 0.4) + rect(4.4, 8.6, 18, 6.8, fill, E) + more;
/**
 * Nothing is clipped here: inner is painted last, over a white sheet from 3.4 to 20.6 across, and
 * has to keep within it by its own coordinates.
 */
const clip = inner => rect(3.4, 3.4, 17.2, 19.2, '#fff', E) + rect(8, 1.2, 8, 4.4, 'url(#L)', E, 1) + inner;
/**
 * The left block keeps its outer end and gets shorter, while the right one keeps its length and
 * moves. With gap 0 they end at -0.2 and 0.2; with 1.4 at -1.6 and 1.6, an opening of 3.2.
 */
const contact = (gap = 0) =>
  box(-7.4, -4.4, -3.4, 7.2 - gap, 8.8, 7.6) + box(0.2 + gap, -4.4, -3.4, 7.2, 8.8, 4.4, ORANGE);
/**
 * The palette needs four entries, as the faces use indices 0 to 3; a shorter one would leave cells
 * without a colour.
 */
const mesh = (c = HEAT) => {
  // m is halfway between the top 5 and the bottom -4.2, so the cells of the upright sides come in
  // two equal rows.
  const l = '#1b2a3a',
    f = (p, i) => face(p, c[i], l, 0.7),
    s = 6.2,
    t = 5,
    b = -4.2,
    m = 0.4;
  // Three visible sides of four cells each. The index falls with the distance from the corner (s,
  // -s, t): the cells touching it have 3, and the one farthest away, low on the y side, has 0.
  // Keep that when changing a cell, or the colours no longer flow across the edges.
  return (
    f(
      [
        [-s, s, t],
        [0, s, t],
        [0, s, m],
        [-s, s, m],
      ],
      1,
    ) +
    f(
      [
        [0, s, t],
        [s, s, t],
        [s, s, m],
        [0, s, m],
      ],
      2,
    ) +
    f(
      [
        [-s, s, m],
        [0, s, m],
        [0, s, b],
        [-s, s, b],
      ],
      0,
    ) +
    f(
      [
        [0, s, m],
        [s, s, m],
        [s, s, b],
        [0, s, b],
      ],
      1,
    ) +
    f(
      [
        [s, 0, t],
        [s, s, t],
        [s, s, m],
        [s, 0, m],
      ],
      2,
    ) +
    f(
      [
        [s, -s, t],
        [s, 0, t],
        [s, 0, m],
        [s, -s, m],
      ],
      3,
    ) +
    f(
      [
        [s, 0, m],
        [s, s, m],
        [s, s, b],
        [s, 0, b],
      ],
      1,
    ) +
    f(
      [
        [s, -s, m],
        [s, 0, m],
        [s, 0, b],
        [s, -s, b],
      ],
      2,
    ) +
    f(
      [
        [-s, -s, t],
        [0, -s, t],
        [0, 0, t],
        [-s, 0, t],
      ],
      2,
    ) +
    f(
      [
        [0, -s, t],
        [s, -s, t],
        [s, 0, t],
        [0, 0, t],
      ],
      3,
    ) +
    f(
      [
        [-s, 0, t],
        [0, 0, t],
        [0, s, t],
        [-s, s, t],
      ],
      1,
    ) +
    f(
      [
        [0, 0, t],
        [s, 0, t],
        [s, s, t],
        [0, s, t],
      ],
      2,
    )
  );
};
// What the generator grows: struts between the places that must stay.
const grown = (pal = SIDE) =>
  rim('M4.4,19.4C6,13 9,9 12,4.8C15,9 18,13 19.6,19.4M7.6,14.4C10,12.4 14,12.4 16.4,14.4', pal, 2.9);
/**
 * These points repeat the ends and the peak of the main strut in grown, so the two must be changed
 * together. The palette is read at 1 and 3, as for SIDE.
 */
const feet = pal =>
  [
    [4.4, 19.4],
    [19.6, 19.4],
    [12, 4.8],
  ]
    .map(([x, y]) => dot(x, y, 3, pal[1], pal[3]))
    .join('');

export const SIMULATION = {
  sim_newstudy: () => clip(put(0, 1.6, 1, line('M6.4,17.4L10,12L13,14.4L17.6,8', '#e03a3a', 2))) + plus(),
  sim_clone: () =>
    rect(2, 2, 13, 15, '#fff', E, 1) +
    rect(8.4, 6.6, 13.6, 15.4, '#fff', E, 1) +
    line('M10.8,17.8L13.8,13L16,15L19.6,10', '#e03a3a', 1.8),
  sim_settings: () =>
    gear(12, 12, 10.4, 10, STEEL, 5) +
    dot(12, 12, 4.8, '#fff', E) +
    line('M9,13.4L11,11L12.8,12.8L15,10.2', '#e03a3a', 1.5),
  sim_simplify: () =>
    box(-6, -6, -3.5, 12, 12, 9, STEEL, { ox: 6.4, oy: 7.4, s: 0.52 }) +
    dot(6.4, 4.6, 1.5, HOLE) +
    box(-6, -6, -3.5, 12, 12, 9, ORANGE, { ox: 15.8, oy: 16, s: 0.62 }) +
    arrow([10.4, 3.6], [19.4, 3.6], { w: 1.7, head: 2.6 }),
  sim_materials: () =>
    dot(8.8, 9.4, 7.2, 'url(#S)', E) +
    rect(9.4, 12, 12.8, 9.6, 'url(#O)', EO, 1) +
    line('M9.6,18L14.6,12.4M13,21.2L20.4,13M18,21.2L22,16.8', EO, 0.9),
  // Each ring is painted over the one before. The orange band, 5.2 wide, lies on a dark one of 6.4
  // and leaves 0.6 showing on either side as its outline.
  sim_filaments: () =>
    dot(12, 12, 10.2, 'url(#L)', E) +
    ring(12, 12, 6, EO, 6.4) +
    ring(12, 12, 6, O1, 5.2) +
    ring(12, 12, 6.2, EO, 0.6) +
    dot(12, 12, 2.4, HOLE, E) +
    rim('M12,3.4H22.4', ORANGE, 1.4),
  // Rows are 4.6 high at steps of 6; y + 2.3 centres the dot, and the row's index picks its
  // colour. Joining with an empty separator keeps commas out of the markup.
  sim_managemat: () =>
    rect(2.4, 2, 19.2, 20, 'url(#L)', E, 1) +
    [3.8, 9.8, 15.8]
      .map(
        (y, i) =>
          rect(4.4, y, 15.2, 4.6, '#fff', E, 0.5) + dot(12, y + 2.3, 1.5, [O1, '#6f97c2', '#3fb35a'][i]),
      )
      .join(''),
  // Each pair is a point inside a triangle whose tip is 3 above and whose base is 2.6 below: (12,
  // 19.4) gives a tip at 16.4 and a base at 22.
  sim_constraint: () =>
    slab(0) +
    [
      [3.4, 15.6],
      [12, 19.4],
      [20.6, 15.6],
    ]
      .map(([x, y]) => shape(`M${x},${y - 3}L${x + 3},${y + 2.6}H${x - 3}Z`, BLUE[2], BLUE[3]))
      .join(''),
  sim_load: () => slab(-5) + arrow([12, 0.6], [12, 12], { ...LOAD, w: 3.2, head: 4.4 }),
  // Start and end heights are looked up by the arrow's index, so all three lists need the same
  // length. The middle arrow starts higher, at 0.8 instead of 4.
  sim_loadcase: () =>
    slab(-5) +
    [5, 12, 19]
      .map((x, i) => arrow([x, [4, 0.8, 4][i]], [x, [12.6, 12, 12.6][i]], { ...LOAD, w: 1.9, head: 2.8 }))
      .join(''),
  sim_gravity: () =>
    dot(12, 7.6, 6.8, 'url(#S)', E) +
    arrow([12, 11], [12, 23.4], { ...LOAD, pal: ['#f7a24a', '#e5801f', undefined, EO], w: 3, head: 4.2 }),
  // The red strip fills the step between the block tops: the orange one ends at -3.4 + 4.4 = 1 and
  // the steel one at 4.2. It fits contact() without a gap.
  sim_contact: () =>
    contact() +
    face(
      [
        [0.2, -4.4, 4.2],
        [0.2, 4.4, 4.2],
        [0.2, 4.4, 1],
        [0.2, -4.4, 1],
      ],
      RED[1],
      RED[3],
    ),
  sim_autocontact: () =>
    contact() +
    shape('M18.4,.8L19.8,4.4L23.4,5.8L19.8,7.2L18.4,10.8L17,7.2L13.4,5.8L17,4.4Z', 'url(#Y)', YELLOW[3]),
  sim_manualcontact: () => contact(1.4) + arrow([2.4, 3.6], [10.4, 7.4], { ...LOAD, w: 1.8, head: 2.8 }),
  sim_managecontacts: () =>
    put(-1.4, -1.4, 0.74, contact()) +
    rect(10.6, 11.6, 12.4, 10.8, '#fff', E, 1) +
    line('M13,14.6H20.6M13,17.2H20.6M13,19.8H18', '#e03a3a', 1.4),
  sim_dof: () =>
    box(-4, -4, -2.6, 8, 8, 6) +
    arrow([12, 7.4], [12, 0.4], { ...HOLD, w: 1.7, head: 2.5 }) +
    arrow([16.4, 15], [23, 18.8], { ...HOLD, w: 1.7, head: 2.5 }) +
    arrow([7.6, 15], [1, 18.8], { ...HOLD, w: 1.7, head: 2.5 }) +
    rim('M4.4,7.6A9,9 0 0 1 8.2,3.4M19.6,7.6A9,9 0 0 0 15.8,3.4', ORANGE, 1.3),
  // Indices 1 and 2 get the same tone, so the picture reads as a plain shaded mesh, whereas
  // sim_showmesh uses the HEAT colours.
  sim_meshview: () => mesh(['#6f97c2', '#9fc0e0', '#9fc0e0', '#dbe9f6']),
  sim_showmesh: () => mesh(),
  sim_precheck: () =>
    clip(
      line('M7,10.4H10M7,14.4H10M7,18.4H10', E, 1.5) +
        line('M12.4,10.4L13.8,11.8L17,8.4M12.4,17L13.8,18.4L17,15', '#2f9e48', 2),
    ),
  // Three columns of two keys. j is 0 in the upper row and so counts as false, which leaves the
  // green to the lower key of the last column.
  sim_solve: () =>
    rect(3.6, 1.8, 16.8, 20.4, 'url(#L)', E, 1.6) +
    rect(6, 4.2, 12, 4.6, '#17324f', E, 0.4) +
    [6, 10.4, 14.8]
      .map((x, i) =>
        [11, 15.6].map((y, j) => rect(x, y, 3.2, 3.2, i === 2 && j ? '#3fb35a' : '#fff', E, 0.5)).join(''),
      )
      .join('') +
    line('M12.6,6.5H16', '#7be08f', 1.6),
  // The arc starts at the top and goes clockwise the long way round to (4, 14.6), about 252 of 360
  // degrees, or 70 per cent. Its width matches the pale ring, so the dark edge stays visible. The
  // sign takes its colour from a CSS variable, with a fallback.
  sim_jobstatus: () =>
    ring(12, 12, 8.4, E, 4.6) +
    ring(12, 12, 8.4, '#dbe6f1', 3.4) +
    line('M12,3.6A8.4,8.4 0 1 1 4,14.6', '#3fb35a', 3.4) +
    text('%', 12, 15.4, 9.4, 'var(--ic-text,#e6ebf2)'),

  // ---- results
  sim_results: () => box(-6.4, -6.4, -4, 12.8, 12.8, 8.4, ['url(#RB)', 'url(#RB)', 'url(#RB)', '#1b2a3a']),
  sim_legend: () =>
    rect(4.4, 1.8, 6.4, 20.4, 'url(#LG)', '#1b2a3a', 0.6) +
    line('M13.4,3.4H20M13.4,9.2H17.6M13.4,14.8H17.6M13.4,20.6H20', 'var(--ic-flat,#d3d8de)', 1.7),
  sim_safety: () =>
    shape('M12,1.4L20.8,4.4V11.4C20.8,17 17,20.8 12,22.8C7,20.8 3.2,17 3.2,11.4V4.4Z', 'url(#G)', GREEN[3]) +
    tick(12, 12, 4.6, 2.5),
  sim_stress: () => beam('url(#RH)', arrow([20, 0.4], [20, 8.2], { ...LOAD, w: 1.8, head: 2.7 })),
  // The bent shape begins with the same edge as the faint outline, x 4.4 from 4 to 10, because the
  // held end does not move.
  sim_displacement: () =>
    rect(4.4, 4, 18, 6, 'none', '#8fb3d9', 0, 1.2) +
    rect(1.4, 2, 3, 18, '#3f6592', E, 0.4) +
    shape('M4.4,4C12,4 18,8 22.6,14.6L18.4,18.4C14,12 9,10 4.4,10Z', 'url(#RB)', E),
  sim_strain: () =>
    rect(7, 6.6, 10, 10.8, 'url(#RB)', E) +
    arrow([7.6, 12], [0.8, 12], { ...LOAD, w: 2.2, head: 3.2 }) +
    arrow([16.4, 12], [23.2, 12], { ...LOAD, w: 2.2, head: 3.2 }),
  sim_reaction: () =>
    rect(2, 7.4, 20, 5, 'url(#L)', E, 0.4) +
    arrow([12, 0.6], [12, 7.2], { ...LOAD, w: 2, head: 2.9 }) +
    arrow([5, 22.4], [5, 12.8], { ...HOLD, w: 2.2, head: 3.2 }) +
    arrow([19, 22.4], [19, 12.8], { ...HOLD, w: 2.2, head: 3.2 }),
  sim_contactp: () =>
    rect(2, 14.4, 20, 7.6, 'url(#L)', E, 0.4) +
    dot(12, 7.4, 6.4, 'url(#C)', E) +
    shape('M5,14.4C8,14.4 9,18.8 12,18.8S16,14.4 19,14.4Z', 'url(#RB)', E),
  // beam joins its second argument on with +, so it must be passed even when there is nothing to
  // add; left out, the word undefined would land in the markup.
  sim_probe: () =>
    beam('url(#RB)', '') +
    shape('M15,13.4C10.6,8.6 10,7 10,5.6A5,5 0 0 1 20,5.6C20,7 19.4,8.6 15,13.4Z', '#fff', E, 1) +
    dot(15, 5.8, 2, '#e03a3a'),
  sim_clearprobes: () =>
    shape('M9,19.4C3.8,13.4 3,11.4 3,9.4A6,6 0 0 1 15,9.4C15,11.4 14.2,13.4 9,19.4Z', '#fff', E, 1) +
    dot(9, 9.4, 2.3, '#e03a3a') +
    cross(17.6, 16.8, 3.9, 2.4),
  // The box stops at y 0, where the coloured cut lies on its open side, and the dashes trace the
  // half taken away, out to 6.4.
  sim_slice: () =>
    box(-7, -6.4, -4, 14, 6.4, 8.4) +
    face(
      [
        [-7, 0, 4.4],
        [7, 0, 4.4],
        [7, 0, -4],
        [-7, 0, -4],
      ],
      'url(#RB)',
      '#1b2a3a',
    ) +
    dash(seg([-7, 0, -4], [-7, 6.4, -4], [7, 6.4, -4], [7, 0, -4]), AID, 1.2),
  sim_minmax: () =>
    rect(1.6, 8.6, 20.8, 6.8, 'url(#RB)', E) +
    shape('M18.6,7.8L14.8,1.4H22.4Z', '#f03020', RED[3]) +
    shape('M6.6,16.2L2.8,22.6H10.4Z', '#2050f0', BLUE[3]),
  // Bars stand on a base at 19.2, so a smaller y makes a taller bar: 7.8 gives 11.4. The third
  // number is an index into HEAT, and 2 is skipped.
  sim_summary: () =>
    paper(
      [
        [7, 13.6, 0],
        [10.2, 10.4, 1],
        [13.4, 7.8, 3],
      ]
        .map(([x, y, i]) => rect(x, y, 2.6, 19.2 - y, HEAT[i]))
        .join('') + line('M6.4,19.6H17.4', E, 1.2),
    ),
  sim_promote: () => put(-0.4, 4, 0.8, grown()) + arrow([18.6, 13.4], [18.6, 0.8], { w: 2.4, head: 3.5 }),
  sim_animate: () =>
    shape('M1.8,8C8,2.4 14,13.6 22.2,8V14C14,19.6 8,8.4 1.8,14Z', 'url(#RB)', E) +
    dot(17.4, 17.6, 5.4, 'url(#G)', GREEN[3]) +
    shape('M15.8,14.8V20.4L20.4,17.6Z', '#fff'),
  // SAG is stroked twice, 4.6 dark and then 3.4 green, leaving an outline of 0.6. The red piece is
  // a separate curve laid over the lowest part and must be redrawn when SAG changes.
  sim_deform: () =>
    dash('M2,6H22', AID, 1.5) +
    line(SAG, '#1b2a3a', 4.6) +
    line(SAG, '#20d0a0', 3.4) +
    line('M9.4,17.2C10.4,18.7 13.6,18.7 14.6,17.2', '#f03020', 3.4) +
    arrow([12, 7.4], [12, 14.6], { w: 1.8, head: 2.7 }),
  sim_finish: () => dot(12, 12, 10, 'url(#G)', GREEN[3]) + tick(12, 12.2, 5, 2.7),

  // ---- generative design
  gen_setup: () => put(-1.6, -1.4, 0.86, grown()) + gear(17, 17, 6.2, 8, ORANGE),
  // The feet come after the struts to cover their ends.
  gen_preserve: () => grown([undefined, '#c9dbec', undefined, E]) + feet(GREEN),
  gen_obstacle: () =>
    grown([undefined, '#c9dbec', undefined, E]) +
    dot(12, 16.2, 4.2, '#e5484d', RED[3]) +
    line('M9.8,16.2H14.2', '#fff', 1.9),
  gen_generate: () =>
    grown(ORANGE) + dot(17.4, 17.4, 5.4, 'url(#G)', GREEN[3]) + shape('M15.8,14.6V20.2L20.4,17.4Z', '#fff'),
  // Index 1, at the top right, is the chosen one, with orange struts and a thicker frame. At scale
  // 0.35 a picture of 24 becomes 8.4, which leaves the offset of 0.7 on every side of a 9.8 tile.
  gen_explore: () =>
    [
      [1.6, 1.6],
      [12.6, 1.6],
      [1.6, 12.6],
      [12.6, 12.6],
    ]
      .map(
        ([x, y], i) =>
          rect(x, y, 9.8, 9.8, '#fff', i === 1 ? O2 : E, 1, i === 1 ? 1.6 : 0.6) +
          put(x + 0.7, y + 0.7, 0.35, grown(i === 1 ? ORANGE : SIDE)),
      )
      .join(''),
  gen_export: () =>
    put(-1, -1, 0.7, grown()) +
    box(-6, -6, -3.5, 12, 12, 9, ORANGE, { ox: 16, oy: 16, s: 0.62 }) +
    rim('M15.4,3.4C18,3 19.4,4.2 19.6,5', BLUE, 1.6) +
    shape('M19.8,8.4L16.8,4.6H22.8Z', BLUE[2], BLUE[3]),
};
