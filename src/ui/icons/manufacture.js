// Cutting. Stock is steel, the cutter orange, its path green.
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
  cyl,
  arrow,
  put,
  rect,
  gear,
  paper,
  text,
  STEEL,
  ORANGE,
  RED,
  BLUE,
  GREEN,
  GHOST,
  HOLE,
  AID,
} from './helpers.js';

/**
 * WAY has the slots of a full palette but fills only 1 and 3, the ones needed for rim and for the
 * dark edge of the green dots. Every tool path goes through way, so its look can be changed here;
 * the width is the one thing that varies.
 */
const [, , , E] = STEEL,
  [, O1, , EO] = ORANGE,
  WAY = [undefined, '#4bd17a', undefined, '#14532a'],
  way = (d, w = 1.5) => rim(d, WAY, w);
/**
 * The closing Z joins the last corner to the first, and two such squares can be added into one
 * path, as mfg_pocket2d does. The upper face of low lies at h - 4.4: the default gives 1, 6 gives
 * 1.6 and 3 gives -1.4. Holes and paths on the block use that height, so a new h means a new z for
 * them.
 */
const top = (z, a) => seg([-a, -a, z], [a, -a, z], [a, a, z], [-a, a, z]) + 'Z',
  low = (h = 5.4) => box(-7, -7, -4.4, 14, 14, h);
// A cutter in its holder; (x, y) is its tip.
const cutter = (x = 12, y = 11, s = 0.74, end = 'M-2.4,-8H2.4V0H-2.4Z') =>
  put(
    x,
    y,
    s,
    shape('M-4.6,-14.6H4.6V-10.2L3,-8H-3L-4.6,-10.2Z', 'url(#R)', E) +
      shape(end, 'url(#O)', EO) +
      line('M-2,-2.2L2,-5.2', EO, 0.9),
  );
/**
 * An end for cutter starts at y -8, where the holder stops, and has its tip at 0,0, or within 0.2
 * of it for the ball. tilted turns about x, y, which is the tip, so the cutter keeps its point of
 * contact at any angle. Positive angles lean the holder to the right, negative ones to the left.
 */
const POINTED = 'M-2.8,-8H2.8V-3.4L0,0L-2.8,-3.4Z',
  BALL = 'M-2.4,-8H2.4V-2.2A2.4,2.4 0 0 1 -2.4,-2.2Z',
  tilted = (a, x, y, s = 0.74, end = BALL) =>
    `<g transform="rotate(${a} ${x} ${y})">${cutter(x, y, s, end)}</g>`;
/**
 * Placed like cutter, by its lower end, but the ball is centred 1.6 above that point with a radius
 * of 2.3, so it reaches 0.7 below it before scaling.
 */
const probe = (x, y, s = 1) =>
  put(
    x,
    y,
    s,
    shape('M-3.6,-15H3.6V-10L1.6,-8H-1.6L-3.6,-10Z', 'url(#R)', E) +
      line('M0,-8V-2', E, 1.5) +
      dot(0, -1.6, 2.3, '#e5484d', RED[3]),
  );
// Finishing paths, looked at from above: the paths of one menu differ in what they draw.
const tile = d => () => rect(2, 2, 20, 20, 'url(#L)', E, 2.4) + way(d),
  disc = d => () => dot(12, 12, 10.2, 'url(#L)', E) + way(d);
/**
 * The same outline as SKIN in inspect.js, held here as a separate copy, so a change to one leaves
 * the other as it was. Paths and dots on it are not clipped and must be placed within it.
 */
const SKIN =
  'M1.8,15.6C5,5 9.6,4.4 14,8S20,9.4 22.4,7.6L19.4,18.4C16,21.4 13.4,17.6 10,16.2S4.6,15 1.8,15.6Z';
// A turned part in its chuck, from the side, and the insert that cuts it.
const turned = (d, over = '') => rect(1, 3, 4.4, 18, '#3f6592', E, 0.6) + shape(d, 'url(#C)', E) + over,
  insert = (x, y, s = 1) =>
    put(x, y, s, shape('M0,0L3.4,4.4L0,9.4L-3.4,4.4Z', 'url(#O)', EO) + dot(0, 4.6, 1, HOLE));
/**
 * Profiles for turned begin at x 5.4, where the chuck ends (1 + 4.4). In machine, over is painted
 * on the dark window, which spans 4.4 to 17 by 4 to 18; nothing trims it, so it has to fit.
 */
const BAR = 'M5.4,6H20V14H5.4Z',
  STEPPED = 'M5.4,5H12V8H20V13H12V15.6H5.4Z',
  machine = over =>
    shape('M2,1.6H22V22.4H2Z', 'url(#T)', E) +
    rect(4.4, 4, 12.6, 14, HOLE, E) +
    over +
    rect(18.4, 5, 2.2, 4.4, '#2f8be0') +
    dot(19.5, 12, 1, '#3aa757') +
    dot(19.5, 15.2, 1, '#e5484d');
/**
 * A badge for the lower right corner, appended last by its callers so that it covers the picture.
 * With the defaults it reaches 17.4 + 5.4 = 22.8; at 18 it reaches 23.4, close to the edge at 24.
 */
const play = (x = 17.4, y = 17.4) =>
  dot(x, y, 5.4, 'url(#G)', GREEN[3]) + shape(`M${x - 1.6},${y - 2.8}V${y + 2.8}L${x + 3},${y}Z`, '#fff');
/**
 * The title line is inset by 1 on both sides, so w must be larger than 2.
 */
const book = (x, w, c, e) => rect(x, 3, w, 18, c, e, 0.6) + line(`M${x + 1},7H${x + w - 1}`, '#fff', 1.2);

/**
 * Every entry is a function without arguments. Those made by tile and disc are too, because these
 * helpers take the path at load and return the function that draws it. Terms are painted in order,
 * so stock comes first and the cutter mostly last.
 */
export const MANUFACTURE = {
  // The tip is near the bottom edge because the cutter grows upwards from it: 14.6 * 1.42 is about
  // 20.7, which puts the top at about 2.3.
  mfg_tool: () => cutter(12, 23, 1.42),
  // One stroke of nine points covers eight edges of the outer box, and the second seg adds the
  // upright at the near corner. The three edges that meet in the hidden corner at the back are
  // left out.
  mfg_setup: () =>
    box(-4, -4, -4.6, 8, 8, 6, ORANGE) +
    line(
      seg(
        [-7, 7, 4.6],
        [-7, 7, -4.6],
        [7, 7, -4.6],
        [7, -7, -4.6],
        [7, -7, 4.6],
        [-7, -7, 4.6],
        [-7, 7, 4.6],
        [7, 7, 4.6],
        [7, -7, 4.6],
      ) + seg([7, 7, 4.6], [7, 7, -4.6]),
      '#8fb3d9',
      1.3,
    ),
  // The outer box is painted second, so the part inside it shows only as far as GHOST lets it
  // through.
  mfg_stock: () => box(-3.6, -3.6, -3.4, 7.2, 7.2, 5, ORANGE) + box(-7, -7, -4.6, 14, 14, 9.2, GHOST),
  mfg_wcs: () =>
    box(-7, -7, -5.6, 14, 14, 5) +
    arrow([12, 12], [12, 0.6], { w: 2, head: 3, pal: [BLUE[1], BLUE[2], undefined, BLUE[3]] }) +
    arrow([12, 12], [22.4, 17.8], { w: 2, head: 3, pal: [RED[0], RED[1], undefined, RED[3]] }) +
    arrow([12, 12], [1.6, 17.8], { w: 2, head: 3, pal: [GREEN[0], GREEN[1], undefined, GREEN[3]] }),
  mfg_toollib: () =>
    cutter(5, 21.6, 0.84) +
    cutter(12.2, 17.4, 0.84, POINTED) +
    cutter(19.2, 21.6, 0.84, BALL) +
    rim('M1.4,11.4H22.6', [undefined, '#9fc0e0', undefined, E], 1.3),

  // ---- two dimensions
  mfg_face: () =>
    low() +
    way(seg([-6, -4.4, 1], [6, -4.4, 1], [6, 0, 1], [-6, 0, 1], [-6, 4.4, 1], [6, 4.4, 1]), 1.4) +
    put(12, 11.4, 0.8, shape('M-3,-13.4H3V-6H-3Z', 'url(#R)', E) + shape('M-8,-6H8V-1H-8Z', 'url(#O)', EO)),
  mfg_adaptive2d: () =>
    low() +
    way('M4.6,12.4C7.4,9.6 8.4,15.6 10.4,13.6S10.8,9.4 12.6,11.4S13.4,17 15.4,14.4S16.4,10 19.2,12.4', 1.4) +
    cutter(12, 9.6, 0.62),
  // The block's top and the opening are both at 1.6. The two square paths lie at 1.2, a little
  // down in the pocket, and their half-widths of 3.6 and 1.2 stay within its 5.
  mfg_pocket2d: () =>
    box(-7, -7, -4.4, 14, 14, 6) +
    face(
      [
        [-5, -5, 1.6],
        [5, -5, 1.6],
        [5, 5, 1.6],
        [-5, 5, 1.6],
      ],
      HOLE,
      E,
    ) +
    way(top(1.2, 3.6) + top(1.2, 1.2), 1.2),
  // The path round the block is split: the two sides behind are painted before it, the two in
  // front after it. Drawn in one piece, it would lie wholly over the block or wholly under it.
  mfg_contour2d: () =>
    way(seg([-7.6, 7.6, -3.6], [-7.6, -7.6, -3.6], [7.6, -7.6, -3.6]), 1.5) +
    box(-4.6, -4.6, -4, 9.2, 9.2, 7) +
    way(seg([7.6, -7.6, -3.6], [7.6, 7.6, -3.6], [-7.6, 7.6, -3.6]), 1.5),
  // The sheet's top is at -3.6 + 1.4 = -2.2, the height of the circular path.
  mfg_profile2d: () =>
    box(-7, -7, -3.6, 14, 14, 1.4) +
    way(arc([0, 0, -2.2], 4.4), 1.5) +
    shape('M9,1H15V5L13,8H11L9,5Z', 'url(#R)', E) +
    line('M12,8V18.8', '#ff5a4d', 1.7),
  // The same segment is drawn twice, first 5.4 wide as the slot and then thin as the path along
  // its middle.
  mfg_slot: () =>
    low(6) +
    line(seg([-3.6, 0, 1.6], [3.6, 0, 1.6]), HOLE, 5.4) +
    way(seg([-3.6, 0, 1.6], [3.6, 0, 1.6]), 1.4),
  // The cutter's foot is 5.6 * 1.1 * 2, about 12.3 wide, while the opening at the top is 9.6. The
  // overlap shows the undercut, so the foot must stay wider than the opening but within the 15.2
  // of the floor.
  mfg_dovetail: () =>
    shape('M1.6,12H7.2L4.4,19H19.6L16.8,12H22.4V23H1.6Z', 'url(#L)', E) +
    put(
      12,
      18.6,
      1.1,
      shape('M-3.4,-16H3.4V-10H-3.4Z', 'url(#R)', E) +
        shape('M-1.6,-10H1.6V-6H3L5.6,0H-5.6L-3,-6H-1.6Z', 'url(#O)', EO),
    ),
  mfg_trace: () =>
    low() + way('M4,12.8C8,8.4 11,17.6 14,13S18,10.8 20,12.6', 1.6) + cutter(12.4, 12.6, 0.68, POINTED),
  mfg_engrave: () =>
    low(4) + text('Ab', 12, 16, 12.4, '#4bd17a', `font-weight="bold" stroke="#14532a" stroke-width=".7"`),
  // The three slanted strokes come last and are wider than the tool, so they cross it as threads.
  // Each rises by 2 to the right, and they lie 2.6 apart.
  mfg_thread: () =>
    low(5.4) +
    shape(arc([0, 0, 1], 4.8), HOLE, E) +
    put(
      12,
      13.6,
      0.86,
      shape('M-3.6,-15H3.6V-10H-3.6Z', 'url(#R)', E) + shape('M-2.4,-10H2.4V0H-2.4Z', 'url(#O)', EO),
    ) +
    [6.2, 8.8, 11.4].map(y => rim(`M8.6,${y + 1}L15.4,${y - 1}`, ORANGE, 1.1)).join(''),
  mfg_bore: () =>
    low(5.4) +
    shape(arc([0, 0, 1], 5.2), HOLE, E) +
    way('M6.8,12.4C7,15.4 17,15.4 17.2,12.4C17.2,9.4 8.6,9.6 8.8,12C9.4,13.8 14.6,13.8 14.8,12', 1.3) +
    cutter(12, 12, 0.56),
  // Half of the ring is painted before the boss and half after it, so that it seems to run around.
  // Ring, boss and the top of the block all sit at -1.4.
  mfg_circular: () =>
    low(3) +
    way(arc([0, 0, -1.4], 5.4, 180, 360), 1.5) +
    cyl(0, 0, -1.4, 3.2, 5.4) +
    way(arc([0, 0, -1.4], 5.4, 0, 180), 1.5),
  // The path repeats the sloping edge of the outline, from 10,8.6 to 15.6,14.2, so the two must be
  // moved together.
  mfg_chamfer2d: () =>
    shape('M1.6,8.6H10L15.6,14.2V22.4H1.6Z', 'url(#L)', E) +
    way('M10,8.6L15.6,14.2', 1.7) +
    put(
      16.6,
      15.8,
      1,
      shape('M-3.6,-14.6H3.6V-9H-3.6Z', 'url(#R)', E) + shape('M-4.6,-9H4.6V-7L0,0L-4.6,-7Z', 'url(#O)', EO),
    ),
  mfg_deburr: () =>
    shape('M1.6,11H16V22.4H1.6Z', 'url(#L)', E) +
    line('M15.2,10.6L18.4,7.4M16.4,12L20.4,10.6M13.6,10L14.6,5.8', '#f39a3d', 1.8) +
    dot(16, 11, 2.4, '#4bd17a', WAY[3]),

  // ---- three dimensions
  mfg_adaptive: () =>
    box(-7, -7, -5, 14, 14, 3.2) +
    box(-5, -5, -1.8, 10, 10, 2.6) +
    box(-2.8, -2.8, 0.8, 5.6, 5.6, 2.6) +
    way(top(-1.8, 6), 1) +
    cutter(18.4, 11.4, 0.66),
  // The inner ring is smaller and also lower, at 0.4 against 1.4, which makes the pocket look as
  // if it narrows with depth.
  mfg_pocket3d: () =>
    box(-7, -7, -4.4, 14, 14, 6.4) +
    shape(arc([0, 0, 2], 5.7), HOLE, E) +
    way(arc([0, 0, 1.4], 4.2) + arc([0, 0, 0.4], 1.9), 1.3),
  mfg_parallel: () =>
    shape('M1.8,18.4C4.4,6.4 8,3.6 12,3.6S19.6,6.4 22.2,18.4C17,22.4 7,22.4 1.8,18.4Z', 'url(#L)', E) +
    way(
      'M5.4,19.6C6,12 7.6,7.4 9.4,5.4M10.2,20.6C10.2,13 11,8 12.4,5.2M15,20.4C15.2,13 15,9 15.2,6.6M19.4,18.8C19.2,14 18.4,11 17.8,9.4',
      1.1,
    ),
  // Level passes 4.2 apart mark the steep flanks, and a thicker stroke marks the flat top.
  mfg_steep: () =>
    shape('M2,21.6L9,3.4H15L22,21.6Z', 'url(#L)', E) +
    way('M8.6,8.4H15.4M7,12.6H17M5.4,16.8H18.6', 1.3) +
    way('M10.4,3.4H13.6', 2.2),
  mfg_scallop: tile('M5,7A2,2 0 0 1 7,5H17A2,2 0 0 1 19,7V17A2,2 0 0 1 17,19H7A2,2 0 0 1 5,17ZM9,9H15V15H9Z'),
  // With sweep flag 0 the arcs go from left to right through their lower side, so they lie on the
  // front of the cone; 1 would bow them upwards. The cone's outline is repeated in mfg_ramp.
  mfg_contour3d: () =>
    shape('M12,2.4L22.4,19.4A10.6,3.4 0 0 1 1.6,19.4Z', 'url(#C)', E) +
    way('M8.4,9.6A4.4,1.6 0 0 0 15.6,9.6M5.6,14.2A7,2.4 0 0 0 18.4,14.2M3.4,18.4A9.4,3 0 0 0 20.6,18.4', 1.3),
  // One unbroken zigzag that drops 3.2 with each turn, with no level pass, in contrast to
  // mfg_contour3d.
  mfg_ramp: () =>
    shape('M12,2.4L22.4,19.4A10.6,3.4 0 0 1 1.6,19.4Z', 'url(#C)', E) +
    way('M10.2,6.4L15.8,9.6L6.8,12.8L18.6,16L4.4,19.2', 1.5),
  // The path follows the line where the two shapes meet, down x 10 and along y 14.
  mfg_pencil: () =>
    shape('M2,2H10V14H22V22H2Z', 'url(#L)', E) +
    shape('M10,2H22V14H10Z', 'url(#T)', E) +
    way('M10,2.6V14H21.4', 2),
  // Each path lies 0.6 above its step: 15.4 over 16, 9.8 over 10.4 and 4.2 over 4.8. The upright
  // faces get none.
  mfg_horizontal: () =>
    shape('M1.6,22.4V16H7V10.4H12.6V4.8H22.4V22.4Z', 'url(#L)', E) +
    way('M2.4,15.4H6.4M7.8,9.8H12M13.4,4.2H21.8', 2),
  mfg_project: () =>
    shape('M1.8,20.6C6,13 18,13 22.2,20.6V22.4H1.8Z', 'url(#L)', E) +
    line('M4,3.6L9,6.6L15,1.8L20,5', '#2f8be0', 1.9) +
    dash('M5.4,6.4V14.4M18.6,6.4V14.4', AID, 1.3) +
    way('M5,17.6L9.4,17L14.6,13.6L19.2,17.8', 1.6),
  mfg_morphedspiral: tile('M12,12H14.6V9.6H9.4V14.8H17V7H7V17.6H19.4V4.6H4.6V20'),
  mfg_spiral: disc(
    'M12,12C13.4,9.6 16,11.6 15.2,14S9.6,16.6 8.6,13S11,6.4 15,7.4S20.4,14.4 16.4,18S5.6,18.6 4.6,13',
  ),
  mfg_radial: disc(
    'M12,4.4V9.4M12,14.6V19.6M4.4,12H9.4M14.6,12H19.6M6.6,6.6L10,10M14,14L17.4,17.4M17.4,6.6L14,10M10,14L6.6,17.4',
  ),
  mfg_flow: () =>
    shape(SKIN, 'url(#L)', E) + way('M4.4,12.2C9,6.4 13,13.4 20.4,10.6M3.8,15C9,10 13,18.2 19,14.6', 1.4),
  mfg_blend: () =>
    rect(2, 2, 20, 20, 'url(#L)', E, 2.4) +
    line('M4.6,18V6M19.4,18C15,14 15,10 19.4,6', '#2f8be0', 1.9) +
    way('M6.4,7.4H16.6M6.4,12H14.2M6.4,16.6H16.6', 1.3),
  mfg_morph: () =>
    rect(2, 2, 20, 20, 'url(#L)', E, 2.4) +
    way(
      'M4.6,19H19.4M4.6,15C10,15 14,13.4 19.4,13.4M4.6,11.4C9,11 13,6.8 19.4,8.8M4.6,7.6C8,7 12,1.4 19.4,5',
      1.3,
    ),

  // ---- drilling, more axes
  mfg_drill: () =>
    low(5.4) +
    shape(arc([0, 0, 1], 3.2), HOLE, E) +
    put(
      12,
      13.4,
      0.92,
      shape('M-4,-14.4H4V-10H-4Z', 'url(#R)', E) +
        shape('M-2.4,-10H2.4V-2.4L0,0L-2.4,-2.4Z', 'url(#O)', EO) +
        line('M-2.2,-3.4L2.2,-5.8M-2.2,-6.6L2.2,-9', EO, 1),
    ),
  // Index 0 is falsy, so the first hole gets the orange ring and the other three the green one.
  mfg_holerecog: () =>
    low(6) +
    [
      [-3, -3],
      [3.2, -3],
      [-3, 3.2],
      [3.2, 3.2],
    ]
      .map(([x, y], i) => shape(arc([x, y, 1.6], 1.9), HOLE, i ? '#4bd17a' : O1, 1.6))
      .join(''),
  // The turn of 28 degrees matches the slope of the flank, which runs 7.4 across and 14 down. It
  // is made about 4,19 and not about the tip, so the tip moves too, from 6.6,20.6 to about
  // 5.5,21.6; tilted would keep it in place.
  mfg_swarf: () =>
    shape('M1.6,22.4V19L9,5H13.4V22.4Z', 'url(#L)', E) +
    way('M2.2,18.4L9,5.6', 1.6) +
    `<g transform="rotate(28 4 19)">${cutter(6.6, 20.6, 1.1)}</g>`,
  // The arc covers -10 to 100 degrees instead of a full circle, as it is painted over the cylinder
  // and the rest would belong behind it. Its radius of 5.8 is just outside the cylinder's 5.6.
  mfg_mcontour: () =>
    cyl(0, 0, -6.4, 5.6, 7) + way(arc([0, 0, -3], 5.8, -10, 100), 1.5) + tilted(48, 17.4, 14.4, 0.8),
  // The block is 4 high here, so its top and the hole are at -0.4 and the path just below, at
  // -0.6.
  mfg_mclearing: () =>
    low(4) +
    shape(arc([0, 0, -0.4], 5.4), HOLE, E) +
    way(arc([0, 0, -0.6], 3.6), 1.3) +
    tilted(-26, 12, 13.4, 0.82),
  mfg_rotary: () =>
    shape('M3.4,9.4H20.6A2.2,5.6 0 0 1 20.6,20.6H3.4A2.2,5.6 0 0 1 3.4,9.4Z', 'url(#L)', E) +
    way('M6,9.8C9.4,12 9.4,18 6,20.2M11,9.8C14.4,12 14.4,18 11,20.2M16,9.8C19.4,12 19.4,18 16,20.2', 1.3) +
    cutter(12, 9, 0.56),
  mfg_flow5: () =>
    shape(SKIN, 'url(#L)', E) + way('M4,13.6C9,8 13,16 20,12.8', 1.5) + tilted(24, 13, 12.4, 0.74),

  // ---- turning
  mfg_turnface: () => turned(BAR, way('M20.4,4.6V15.4', 1.8)) + insert(20.6, 13.6, 0.9),
  mfg_turnrough: () =>
    turned(STEPPED, way('M8,15.4H13.4M8,18.4H21', 1.4)) + way('M13,15H21', 1.4) + insert(21, 13.4, 0.8),
  // The path copies the lower edge of the profile 0.6 further out, 16.6 for 16 and 13.2 for 12.6,
  // so both curves have to change together.
  mfg_turnfinish: () =>
    turned(
      'M5.4,4.6H9C13,4.6 13,8 20,8V12.6C13,12.6 13,16 9,16H5.4Z',
      way('M6.4,16.6H9C13.4,16.6 13.4,13.2 20.6,13.2', 1.6),
    ) + insert(17.4, 13.6, 0.86),
  mfg_turngroove: () =>
    turned('M5.4,5H9V8H11.4V5H14.4V8H17V5H20.4V15H17V12H14.4V15H11.4V12H9V15H5.4Z') +
    rect(8.8, 13, 2.8, 9, O1, EO) +
    rect(14.2, 13, 2.8, 9, O1, EO),
  // The blade is 3.4 wide in a groove of 3.6, which leaves 0.1 on either side.
  mfg_turnsingle: () =>
    turned('M5.4,5H11V8.4H14.6V5H20.4V15H14.6V11.6H11V15H5.4Z') + rect(11.1, 12.6, 3.4, 9.6, O1, EO),
  mfg_turnthread: () =>
    turned(
      'M5.4,5H10L11.6,7L13.2,5L14.8,7L16.4,5L18,7L19.6,5L21,7V13L19.6,15L18,13L16.4,15L14.8,13L13.2,15L11.6,13L10,15H5.4Z',
    ) + insert(16.4, 14.8, 0.8),
  mfg_turnchamfer: () =>
    turned('M5.4,5H15.4L20.4,9V11L15.4,15H5.4Z', way('M15.4,15.2L20.6,11', 1.7)) + insert(19.6, 13.6, 0.86),
  // The profile holds two closed pieces with a gap from 12 to 15. The blade, 12.2 to 14.8, fits
  // into it, and the red line marks its middle at 13.5.
  mfg_turnpart: () =>
    turned('M5.4,5H12V15H5.4ZM15,5H21V15H15Z') +
    rect(12.2, 7, 2.6, 15, O1, EO) +
    line('M13.5,1.6V5', '#e03a3a', 1.8),
  mfg_turntransfer: () =>
    rect(1, 3.4, 4.4, 13, '#3f6592', E, 0.6) +
    rect(18.6, 3.4, 4.4, 13, '#3f6592', E, 0.6) +
    rect(5.4, 6.4, 8.6, 7, 'url(#C)', E) +
    arrow([4, 20], [20, 20], { w: 2, head: 2.9 }),

  // ---- printing and measuring
  mfg_additive: () =>
    [19.4, 16.4, 13.4]
      .map((y, i) => rect(4 + i * 0.8, y, 16 - i * 1.6, 3, i === 2 ? O1 : '#9fc0e0', i === 2 ? EO : E, 1.4))
      .join('') + shape('M7.6,1.6H16.4V7L13.4,11.6H10.6L7.6,7Z', 'url(#R)', E),
  // Each layer moves in by 0.7 and is 1.4 narrower, so all stay centred on x 10.1. They are 3.4
  // apart and 3.2 high, which leaves a thin gap between them.
  mfg_printpreview: () =>
    [17.6, 14.2, 10.8, 7.4, 4]
      .map((y, i) => rect(2.6 + i * 0.7, y, 15 - i * 1.4, 3.2, '#9fc0e0', E, 1.4))
      .join('') + play(),
  mfg_probewcs: () =>
    box(-7, -7, -5.4, 14, 14, 5) +
    arrow([12, 12.6], [21.4, 18], { w: 1.7, head: 2.6, pal: [RED[0], RED[1], undefined, RED[3]] }) +
    arrow([12, 12.6], [2.6, 18], { w: 1.7, head: 2.6, pal: [GREEN[0], GREEN[1], undefined, GREEN[3]] }) +
    probe(12, 13.4, 0.82),
  mfg_probegeom: () => low(5.6) + shape(arc([0, 0, 1.2], 5), HOLE, E) + probe(15, 13.6, 0.86),
  // The third number of a point picks its colour: 1 is red, 0 is green.
  mfg_inspectsurf: () =>
    shape(SKIN, 'url(#L)', E) +
    [
      [6, 11.4, 0],
      [11.2, 9.4, 0],
      [18, 12, 1],
      [8.6, 14, 1],
      [14.4, 15, 0],
    ]
      .map(([x, y, bad]) => dot(x, y, 1.9, bad ? '#e5484d' : '#4bd17a', WAY[3]))
      .join(''),

  // ---- actions and libraries
  mfg_generate: () => gear(10.4, 10.4, 9, 9) + play(),
  mfg_simulate: () =>
    box(-7, -7, -4.4, 14, 14, 5, STEEL, { ox: 9.4, oy: 15, s: 0.84 }) +
    cutter(9.4, 12.6, 0.74) +
    play(18, 18),
  mfg_machinesim: () =>
    machine(
      rect(8.4, 5, 4.6, 4, '#9fc0e0', E) +
        rect(9.6, 9, 2.2, 3.6, O1, EO) +
        rect(6, 14.4, 9.4, 2.4, '#9fc0e0', E),
    ) + play(18, 18.4),
  mfg_post: () =>
    paper(
      rect(1.5, 11.4, 21, 9, '#2b3442', '', 1) +
        text('G01', 12, 18.8, 8, '#7be08f') +
        line('M7,7H12.4', E, 1.5),
    ),
  mfg_ncprogram: () =>
    paper(
      line(
        'M7,6.4H8.2M10.4,6.4H13M7,10.2H8.2M10.4,10.2H17M7,14H8.2M10.4,14H15M7,17.8H8.2M10.4,17.8H17',
        '#2f9e48',
        1.8,
      ),
    ),
  mfg_setupsheet: () =>
    paper(
      box(-6, -6, -3.5, 12, 12, 9, ORANGE, { ox: 11, oy: 10, s: 0.42 }) +
        line('M7,17H17M7,19.6H14', '#6f97c2', 1.3),
    ),
  mfg_machinelib: () => machine(line('M6.4,7.4H15M6.4,11H15M6.4,14.6H15', '#7be08f', 1.6)),
  // The third book leans to the left, and its upper corner comes to about x 12.7, over the second
  // book, which ends at 13.2. It is therefore drawn last.
  mfg_postlib: () =>
    book(2, 5.4, '#5fa6e6', BLUE[3]) +
    book(7.8, 5.4, '#f7a24a', EO) +
    `<g transform="rotate(-14 17 12)">${book(14.8, 5.4, '#3fb35a', GREEN[3])}</g>`,
  // The rows read as full, partly filled and empty. In the second, the orange part covers 9 of
  // 14.8, about 61 percent, and must follow its pale track or be hidden by it.
  mfg_taskmgr: () =>
    rect(2, 3, 20, 18, '#fff', E, 1) +
    rect(4.6, 6, 14.8, 2.8, '#3fb35a') +
    rect(4.6, 10.6, 14.8, 2.8, '#dbe6f1') +
    rect(4.6, 10.6, 9, 2.8, '#f7a24a') +
    rect(4.6, 15.2, 14.8, 2.8, '#dbe6f1'),
};
