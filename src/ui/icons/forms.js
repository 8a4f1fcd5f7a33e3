// Free forms: violet bodies in a yellow cage; what a command does to the cage is orange.
import {
  P,
  pt,
  seg,
  edge,
  shape,
  line,
  dash,
  face,
  dot,
  rim,
  box,
  cyl,
  arrow,
  put,
  rect,
  tick,
  cross,
  plus,
  STEEL,
  ORANGE,
  BLUE,
  GREEN,
  VIOLET,
  HOLE,
  SKETCH,
  AID,
} from './helpers.js';

/**
 * Builds the FORMS table, in which each command key leads to a function that returns a picture as
 * SVG markup. Bodies come from shared builders: solid, net and ball in depth or shading, above for
 * a patch seen flat, ridge for a sharp fold. An entry joins such a body with marks for the
 * command, and since later strings paint over earlier ones, the order of joining decides what
 * hides what. Some coordinates are model points that go through P, seg or face, others are plain
 * picture coordinates; the two must not be mixed.
 */
const [, , , E] = STEEL,
  [O0, O1, O2, EO] = ORANGE,
  [, , V2, EV] = VIOLET,
  CAGE = '#f2c94c',
  cage = (d, w = 1.1) => line(d, CAGE, w);
/**
 * The body spans -6.4 to 6.4 both ways and rises from z -4 by 8.6, so its top lies at 4.6. Entries
 * that draw on that top, such as fm_box and fm_extrude, repeat this number.
 */
const solid = () => box(-6.4, -6.4, -4, 12.8, 12.8, 8.6, VIOLET);
// A patch of the form lying in the model: three by three faces, `more` in their places.
const net = (a = 7, z = 0, paint = {}, gone = []) => {
  // Each face is a third of the full width 2 * a, so about 4.67 for the default 7, and the patch
  // stays centred on 0,0.
  const s = (2 * a) / 3;
  let d = '';
  for (let j = 0; j < 3; j++)
    for (let i = 0; i < 3; i++)
      if (!gone.includes(`${i}${j}`)) {
        // The key of a face is i followed by j, with i counting along x and j along y: '10' is the
        // middle face of the first row, '01' the first face of the second row.
        const x = i * s - a,
          y = j * s - a;
        // A colour in paint wins; otherwise the parity of i + j gives neighbouring faces
        // alternating tones. Faces are added row by row, and later ones lie over the shared edges
        // of earlier ones.
        d += face(
          [
            [x, y, z],
            [x + s, y, z],
            [x + s, y + s, z],
            [x, y + s, z],
          ],
          paint[`${i}${j}`] ?? ((i + j) % 2 ? '#9a74e6' : '#b394f0'),
          CAGE,
          1,
        );
      }
  return d;
};
// The same patch seen from above, for what happens to single edges and points.
const above = (paint = {}, gone = []) =>
  [0, 1, 2]
    .flatMap(j =>
      [0, 1, 2].map(i =>
        gone.includes(`${i}${j}`)
          ? ''
          : rect(
              2 + i * 6.7,
              2 + j * 6.7,
              6.6,
              6.6,
              paint[`${i}${j}`] ?? ((i + j) % 2 ? '#9a74e6' : '#b394f0'),
              CAGE,
              0,
              1,
            ),
      ),
    )
    .join('');
/**
 * Path data goes in and the orange palette is fixed, so a change made by a command looks alike
 * across the pictures. The path must be in picture coordinates.
 */
const made = (d, w = 2.4) => rim(d, ORANGE, w);
/**
 * The same handle has two ways in: knob takes picture coordinates, spot takes a model point and
 * sends it through P first. The radius 2.2 is also searched for as text in fm_insertpoint, so both
 * places have to change together.
 */
const knob = (x, y) => dot(x, y, 2.2, '#fff', EO, 1.2),
  spot = (...p) => knob(...P(...p));
/**
 * The argument is finished markup, not path data; it is put on top of the body.
 */
const ridge = d => shape('M1.8,19.6L12,5.4L22.2,19.6Z', 'url(#V)', EV) + d;
const flake = (x, y, r, c) =>
  line(
    [0, 60, 120]
      .map(a => {
        // Half a stroke as a step from the centre. Drawing it both ways gives a full diameter, so
        // three angles 60 degrees apart are enough for six arms.
        const u = r * Math.cos((a * Math.PI) / 180),
          v = r * Math.sin((a * Math.PI) / 180);
        // Rounding to one decimal keeps the markup short. With centre 17.4,6.8 and r 3.9, the
        // angle 0 gives M13.5,6.8L21.3,6.8.
        return `M${(x - u).toFixed(1)},${(y - v).toFixed(1)}L${(x + u).toFixed(1)},${(y + v).toFixed(1)}`;
      })
      .join(''),
    c,
    2,
  );
/**
 * The two cage curves start and end on the rim and take their bends from fractions of r, so they
 * follow when an entry passes another centre or radius, as fm_clearsym does.
 */
const ball = (x = 12, y = 12, r = 9.8) =>
  dot(x, y, r, 'url(#V)', EV) +
  cage(
    `M${x - r},${y}C${x - r * 0.5},${y + r * 0.4} ${x + r * 0.5},${y + r * 0.4} ${x + r},${y}M${x},${y - r}C${x - r * 0.5},${y - r * 0.4} ${x - r * 0.5},${y + r * 0.5} ${x},${y + r}`,
  );

export const FORMS = {
  // The cage runs over the top at z 4.6 and down the sides x = 6.4 and y = 6.4 to z -4. The level
  // line at 0.3 is halfway between -4 and 4.6.
  fm_box: () =>
    solid() +
    cage(
      seg([-6.4, 0, 4.6], [6.4, 0, 4.6], [6.4, 0, -4]) +
        seg([0, -6.4, 4.6], [0, 6.4, 4.6], [0, 6.4, -4]) +
        seg([-6.4, 6.4, 0.3], [6.4, 6.4, 0.3], [6.4, -6.4, 0.3]),
    ),
  fm_plane: () => net(),
  fm_cylinder: () =>
    cyl(0, 0, -5.6, 7, 11.2, ['#c7a6ff', '#7d55d6', undefined, EV]) +
    cage('M9,11.8V22M15,11.8V22M3.5,13C5,18 19,18 20.5,13'),
  fm_sphere: () => ball() + cage('M3.4,7.4C8,10.4 16,10.4 20.6,7.4M12,2.2C17,6 17,17 12,21.8'),
  fm_torus: () =>
    `<ellipse cx="12" cy="12" rx="10.8" ry="7.8" fill="url(#V)" ${edge(EV)}/>` +
    shape('M7.2,10.6C7.2,9 9.2,8 12,8S16.8,9 16.8,10.6S14.8,13.4 12,13.4S7.2,12.2 7.2,10.6Z', HOLE, EV) +
    cage('M12,13.4V19.8M7.6,12L3,16.2M16.4,12L21,16.2M12,8V4.2M7.6,9.2L3.8,6.6M16.4,9.2L20.2,6.6'),
  fm_quadball: () =>
    shape('M12,2.2C17,2.2 21.6,6 21.6,12S17,21.8 12,21.8S2.4,18 2.4,12S7,2.2 12,2.2Z', 'url(#V)', EV) +
    cage(
      'M4.4,7C8,9 10,10 12,10.6C14,10 16,9 19.6,7M12,10.6V21.6M8,3C10,4.4 14,6.6 16.6,8.4M16,3C14,4.4 10,6.6 7.4,8.4V19.6M16.6,8.4V19.6M3,14C6,17 9,17.4 12,17.4S18,17 21,14',
      1,
    ),
  // The same curve is drawn 8 wide and then 6.8 wide, so 0.6 of the dark colour remains as an edge
  // on either side. Both paths must stay equal.
  fm_pipe: () =>
    line('M3,19.4C11,19.4 9,6 21,6', EV, 8) +
    line('M3,19.4C11,19.4 9,6 21,6', '#9a74e6', 6.8, 'stroke-linecap="butt"') +
    cage('M6.4,15.8L8,22.2M9.4,12.2L15,15.8M13.4,4.6L16.6,10.2'),
  // The corners are listed twice, once for the face and once for the handles, and have to match
  // for the handles to sit on the corners.
  fm_face: () =>
    face(
      [
        [-6.6, -5.4],
        [4.6, -6.8],
        [7, 5.4],
        [-5.4, 6.8],
      ],
      '#b394f0',
      EV,
    ) +
    [
      [-6.6, -5.4],
      [4.6, -6.8],
      [7, 5.4],
      [-5.4, 6.8],
    ]
      .map(p => spot(...p))
      .join(''),
  // The orange face has the outline and height of the top of solid, 6.4 and 4.6, and covers it
  // exactly.
  fm_extrude: () =>
    solid() +
    face(
      [
        [-6.4, -6.4, 4.6],
        [6.4, -6.4, 4.6],
        [6.4, 6.4, 4.6],
        [-6.4, 6.4, 4.6],
      ],
      O0,
      EO,
    ) +
    arrow([12, 9], [12, 0.2], { w: 2.2, head: 3.2 }),
  fm_revolve: () =>
    shape('M4.6,4.4C9,9 8,13 3.6,19A8.4,3 0 0 0 20.4,19C16,13 15,9 19.4,4.4Z', 'url(#V)', EV) +
    `<ellipse cx="12" cy="4.4" rx="7.4" ry="2.6" fill="${V2}" ${edge(EV)}/>` +
    cage('M9.6,7C11,12 10,17 8.6,21.6M14.4,7C13,12 14,17 15.4,21.6M6.6,12.6C9,14.4 15,14.4 17.4,12.6'),
  // The orange marks cross the two ends of the path and are centred on them: 1 to 9 around x 5 at
  // the start, 2.4 to 10.4 around y 6.4 at the end.
  fm_sweep: () =>
    line('M5,20C5,10.6 10,7 20,6.4', EV, 9, 'stroke-linecap="butt"') +
    line('M5,20C5,10.6 10,7 20,6.4', '#9a74e6', 7.8, 'stroke-linecap="butt"') +
    rim('M1,20H9M20,2.4V10.4', ORANGE, 1.9),
  fm_loft: () =>
    shape('M2.8,19.6L8.2,4.6h7.6L21.2,19.6A9.2,3.4 0 0 1 2.8,19.6Z', 'url(#V)', EV) +
    cage('M10.4,5V22.6M13.6,5V22.6M5.4,12.6C9,15 15,15 18.6,12.6') +
    `<ellipse cx="12" cy="4.6" rx="3.8" ry="1.8" fill="${O0}" ${edge(EO)}/>`,

  // ---- modify
  fm_edit: () =>
    put(0, 4, 0.84, solid()) +
    arrow([10, 11], [10, 0.6], { w: 2, head: 3 }) +
    arrow([10, 11], [22, 11], { w: 2, head: 3, pal: [BLUE[1], BLUE[2], undefined, BLUE[3]] }) +
    knob(10, 11),
  // Columns of above begin at 2, 8.7 and 15.4 and are 6.6 wide, so x 12 cuts the middle column in
  // half.
  fm_insertedge: () => above() + made('M12,1.6V22.4'),
  // The middle face and its four side neighbours are coloured. The key '01' needs its quotes to
  // keep the leading zero; 10, 11, 12 and 21 become the same text without them.
  fm_subdivide: () =>
    above({ 11: O1, 10: O1, 12: O1, 21: O1, '01': O1 }) +
    line('M12,2.4V21.6M2.4,12H21.6', '#fff', 1.5) +
    plus(),
  // The replace enlarges the handle by changing its radius in the finished markup, and does
  // nothing if knob no longer writes r="2.2". The line at 8.7 is where the second row begins.
  fm_insertpoint: () => above() + made('M2,8.7H22', 1.6) + knob(12, 8.7).replace('r="2.2"', 'r="3.2"'),
  fm_mergeedge: () =>
    above({ 10: O0, 11: O0, 12: O0 }) + made('M8.7,2V22M15.3,2V22', 1.7) + line('M12,9V15', EO, 1.6),
  // The bridge is written out as a path because its long sides are curves. It goes over one side,
  // across, and back along the other in the opposite direction, so that the outline does not cross
  // itself. The control points at height 6 are not reached: such a curve rises half of the way
  // from the straight line between its ends towards them.
  fm_bridge: () =>
    face(
      [
        [-8, -5],
        [-3, -5],
        [-3, 5],
        [-8, 5],
      ],
      '#9a74e6',
      CAGE,
      1.1,
    ) +
    face(
      [
        [3, -5],
        [8, -5],
        [8, 5],
        [3, 5],
      ],
      '#9a74e6',
      CAGE,
      1.1,
    ) +
    shape(
      'M' +
        pt(P(-3, -5)) +
        'Q' +
        pt(P(0, -5, 6)) +
        ' ' +
        pt(P(3, -5)) +
        'L' +
        pt(P(3, 5)) +
        'Q' +
        pt(P(0, 5, 6)) +
        ' ' +
        pt(P(-3, 5)) +
        'Z',
      'url(#O)',
      EO,
    ),
  fm_fillhole: () => above({ 11: O1 }) + made('M8.7,8.7H15.3V15.3H8.7Z', 1.7),
  // The faces to leave out are given as strings, since above compares them with the text of i and
  // j and a number would not match. The four named here form the lower right block, where the
  // cross goes.
  fm_erase: () => above({}, ['11', '12', '21', '22']) + cross(16, 16, 4.6, 2.7),
  fm_weld: () =>
    shape('M1.6,6L12,12L1.6,18Z', '#9a74e6', CAGE, 1.1) +
    shape('M22.4,6L12,12L22.4,18Z', '#b394f0', CAGE, 1.1) +
    dot(12, 12, 3.4, O1, EO),
  // The two points are pulled back to 8.4 and 15.6, whereas in fm_weld both triangles meet at
  // 12,12.
  fm_unweld: () =>
    shape('M1.4,5L8.4,12L1.4,19Z', '#9a74e6', CAGE, 1.1) +
    shape('M22.6,5L15.6,12L22.6,19Z', '#b394f0', CAGE, 1.1) +
    knob(8.2, 12) +
    knob(15.8, 12),
  fm_crease: () => ridge(rim('M1.8,19.6L12,5.4L22.2,19.6', ORANGE, 2.1)),
  fm_uncrease: () =>
    shape('M1.8,19.6C8,19 7,7 12,7S16,19 22.2,19.6Z', 'url(#V)', EV) +
    rim('M1.8,19.6C8,19 7,7 12,7S16,19 22.2,19.6', ORANGE, 2.1),
  fm_bevel: () =>
    shape('M1.8,19.6L8.4,7H15.6L22.2,19.6Z', 'url(#V)', EV) +
    dash('M8.4,7L12,1.4L15.6,7', AID, 1.3) +
    rim('M8.4,7H15.6', ORANGE, 2.3),
  // The dashed line marks the edge where the second column begins, and the orange one shows it
  // moved to 17, over the third column.
  fm_slide: () =>
    above() +
    line('M8.7,2V22', EO, 1.6, 'stroke-dasharray="2.4 2"') +
    made('M17,2V22', 2.1) +
    arrow([7.4, 12], [16.4, 12], { w: 1.9, head: 2.9, pal: ['#fff', '#fff', undefined, EO] }),
  fm_pull: () =>
    shape('M1.6,21C8,21 8.4,17 12,10.4C15.6,17 16,21 22.4,21Z', 'url(#V)', EV) +
    cage('M5,20.4C9,19.6 15,19.6 19,20.4M8.6,17.4H15.4') +
    arrow([12, 11.4], [12, 0.6], { w: 2.4, head: 3.5 }),
  fm_flatten: () =>
    dash('M2,15C6,6 8,20 12,11S18,19 22,12', AID, 1.5) +
    face(
      [
        [-7, -7, -4.6],
        [7, -7, -4.6],
        [7, 7, -4.6],
        [-7, 7, -4.6],
      ],
      '#9a74e6',
      CAGE,
      1.1,
    ) +
    arrow([12, 0.8], [12, 15], { w: 2.2, head: 3.2 }),
  // The dots lie on the straight line from 3,17 to 21,5, which rises 2 for every 3 across: at x 9
  // this gives y 13. Moving the line means working them out again.
  fm_straighten: () =>
    dash('M3,17L9,20L14,10L21,12.6', AID, 1.5) +
    rim('M3,17L21,5', ORANGE, 1.6) +
    [
      [3.6, 16.6],
      [9, 13],
      [14.6, 9.2],
      [20.4, 5.4],
    ]
      .map(p => dot(...p, 2.3, '#c7a6ff', EV, 1))
      .join(''),
  fm_smooth: () =>
    line('M2.4,14L7,5L12,13L17,5L21.6,14', '#c7a6ff', 1.7) + rim('M2.4,20C7,13 17,13 21.6,20', ORANGE, 2.4),
  fm_match: () =>
    shape('M1.6,13.4H11V21.6H1.6Z', '#9a74e6', CAGE, 1.1) +
    rim('M13.4,22.4C13.4,12 20,12 20,2', BLUE, 2) +
    arrow([7, 9.8], [15, 9.8], { w: 1.9, head: 2.8 }),
  // The handles sit at the start, the joint and the end of the curve. The S command mirrors the
  // control point before the joint, so the curve passes 12,12 without a kink.
  fm_interpolate: () =>
    line('M3,18L8.4,5.4L15.6,18.6L21,6', CAGE, 1.2) +
    rim('M3,18C6,2 10,3 12,12S18,22 21,6', [undefined, '#9a74e6', undefined, EV], 2.1) +
    [
      [3, 18],
      [12, 12],
      [21, 6],
    ]
      .map(p => knob(...p))
      .join(''),
  // The order gives the depth: the lower patch comes first, then the two orange sides at y = 7 and
  // x = 7, then the upper patch, which covers their top edges. Only these two sides are drawn.
  fm_thicken: () =>
    net(7, -4.4) +
    face(
      [
        [-7, 7, 1.6],
        [7, 7, 1.6],
        [7, 7, -3],
        [-7, 7, -3],
      ],
      O1,
      EO,
    ) +
    face(
      [
        [7, -7, 1.6],
        [7, 7, 1.6],
        [7, 7, -3],
        [7, -7, -3],
      ],
      O2,
      EO,
    ) +
    net(7, 1.8) +
    arrow([12, 9.4], [12, 0.2], { w: 1.8, head: 2.7 }),
  // The keys 10, 11 and 12 share i = 1, so one whole strip of the patch turns pale blue. The disc
  // must come after the patch and before the flake.
  fm_freeze: () =>
    net(7, -1.6, { 11: '#8fc7f7', 10: '#8fc7f7', 12: '#8fc7f7' }) +
    dot(17.4, 6.8, 6.2, '#2f8be0', BLUE[3]) +
    flake(17.4, 6.8, 3.9, '#fff'),
  fm_unfreeze: () =>
    net(7, -1.6) +
    dot(17.4, 6.8, 6.2, 'url(#O)', EO) +
    dot(17.4, 6.8, 2.1, '#fff') +
    line(
      [0, 60, 120, 180, 240, 300]
        .map(a => {
          // Six directions, 60 degrees apart, are needed here because each ray starts outside the
          // middle and does not run through it.
          const c = Math.cos((a * Math.PI) / 180),
            s = Math.sin((a * Math.PI) / 180);
          // A ray goes from 3.4 to 4.7 off the centre, clear of the white dot of 2.1 and inside
          // the disc of 6.2. Angle 0 gives M20.8,6.8L22.1,6.8.
          return `M${(17.4 + 3.4 * c).toFixed(1)},${(6.8 + 3.4 * s).toFixed(1)}L${(17.4 + 4.7 * c).toFixed(1)},${(6.8 + 4.7 * s).toFixed(1)}`;
        })
        .join(''),
      '#fff',
      1.4,
    ),
  fm_ring: () =>
    cyl(0, 0, -5.6, 6.6, 11, ['#c7a6ff', '#7d55d6', undefined, EV]) +
    cage('M9,11.8V22M15,11.8V22') +
    rim('M3.9,13.6C5,18.8 19,18.8 20.1,13.6', ORANGE, 2.3),

  // ---- symmetry
  fm_mirrorint: () => ball() + rim('M12,.8V23.2', ORANGE, 1.9),
  // The orange half mirrors the violet one about x = 12, so 9.6 becomes 14.4 and 1.4 becomes 22.6;
  // the two outlines should change together.
  fm_mirrordup: () =>
    shape('M9.6,4.4V19.6C4,19.6 1.4,16 1.4,12S4,4.4 9.6,4.4Z', 'url(#V)', EV) +
    shape('M14.4,4.4V19.6C20,19.6 22.6,16 22.6,12S20,4.4 14.4,4.4Z', 'url(#O)', EO) +
    dash('M12,1.4V22.6', SKETCH, 1.6) +
    plus(),
  // The three lines are about 9.8 long, the default radius of ball, so they end on its rim.
  fm_circint: () => ball() + rim('M12,12V2.2M12,12L3.6,17M12,12L20.4,17', ORANGE, 1.9),
  fm_circdup: () =>
    [0, 1, 2, 3, 4]
      .map(i => {
        // Five copies share the full circle, 72 degrees each.
        const a = (i * 72 * Math.PI) / 180;
        // The sine goes to x and the cosine is subtracted from y, which puts copy 0 at the top,
        // 12,4.6, and the next ones clockwise, the second near 19,9.7. Copy 0 is falsy and so gets
        // the orange colours.
        return dot(
          12 + 7.4 * Math.sin(a),
          12 - 7.4 * Math.cos(a),
          3.5,
          i ? 'url(#V)' : 'url(#O)',
          i ? EV : EO,
        );
      })
      .join('') + dot(12, 12, 1.3, SKETCH),
  fm_clearsym: () => ball(10.4, 12, 9) + dash('M10.4,1V23', SKETCH, 1.7) + cross(18, 17.6, 3.7, 2.3),
  // The dark half repeats the radius 9.8 and centre that ball uses by default, so that it ends
  // exactly on the rim.
  fm_isosym: () =>
    ball() + shape('M12,2.2A9.8,9.8 0 0 1 12,21.8Z', 'rgba(40,48,60,.62)') + rim('M12,.8V23.2', BLUE, 1.7),

  // ---- utilities
  fm_display: () => solid() + shape('M12,2C17,2 21.6,6 21.6,12S17,22 12,22Z', 'url(#V)', EV),
  // The key 11 colours the middle face red, and the tool is painted last, over the corner of the
  // patch.
  fm_repair: () =>
    net(7, 1.6, { 11: '#f58a8a' }) +
    shape(
      'M13.4,23L19.2,17.2A4.4,4.4 0 0 1 22.6,11.2L20.4,14L22,15.8L23.8,14.6A4.4,4.4 0 0 1 20.6,18.6L15.4,23.6Z',
      'url(#T)',
      E,
      1,
    ),
  fm_uniform: () =>
    rect(2, 2, 20, 20, '#9a74e6', EV, 1) +
    cage('M8.6,2.4V21.6M15.4,2.4V21.6M2.4,8.6H21.6M2.4,15.4H21.6', 1.7),
  fm_convert: () =>
    put(-0.6, -0.6, 0.6, ball()) +
    box(-6, -6, -3.5, 12, 12, 9, STEEL, { ox: 16, oy: 16, s: 0.62 }) +
    rim('M14.4,3.6C17.4,2.6 19,3.8 19.2,4.6', ORANGE, 1.6) +
    shape('M19.4,8.2L16.4,4.4H22.4Z', 'url(#O)', EO),
  fm_edgepreview: () =>
    shape('M2,20L6,6L18,3L22,17Z', '#9a74e6', EV) +
    dash('M4,13L20,10M12,4.6L12,18.4', '#ffe38a', 1.9, '2.4 1.8'),
  fm_finish: () => dot(12, 12, 10, 'url(#G)', GREEN[3]) + tick(12, 12.2, 5, 2.7),
};
