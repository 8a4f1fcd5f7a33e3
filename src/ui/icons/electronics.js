// Circuits and boards. Schematic tools work on paper, red parts and green wires; board tools on the dark field of the board editor.
import {
  shape,
  line,
  dash,
  dot,
  rim,
  arrow,
  put,
  rect,
  mark,
  cross,
  paper,
  text,
  plate,
  box,
  STEEL,
  ORANGE,
  RED,
  BLUE,
  GREEN,
  YELLOW,
  HOLE,
} from './helpers.js';
import { BOARD, COPPER } from './create.js';

/**
 * Builds the ELECTRONICS table, in which each command key leads to a function that returns a
 * picture as SVG markup. Nothing in the table is drawn until its function is called; then the
 * pieces are joined as strings, background first, so that later ones lie on top. Schematic
 * pictures mostly start from page, board pictures from field or board, and part, amp, track and
 * pad supply the recurring symbols. The only things kept between calls are constants that the
 * entries read.
 */
const [, , , E] = STEEL,
  [O0, , , EO] = ORANGE,
  PART = '#9b1a1a',
  WIRE = '#1a8a2a',
  TRACK = '#d22c2c',
  PAD = '#2f9d4a',
  INK = '#1b2a3a';
/**
 * Both backgrounds have the same size and corner, so an entry can change from one to the other
 * without moving its contents; the colours drawn on top have to suit the ground.
 */
const page = rect(2, 2, 20, 20, '#f4f4f0', '#8a9aab', 1.6),
  field = rect(2, 2, 20, 20, '#14181e', '#5f7387', 1.6);
/**
 * The body is drawn around 0,0, with leads reaching 7.6 to either side, and put places and scales
 * it. Wires that meet a part must therefore take the scale into account.
 */
const part = (x, y, s = 1, c = PART) =>
  put(
    x,
    y,
    s,
    `<rect x="-4.6" y="-2.6" width="9.2" height="5.2" fill="#fff" stroke="${c}" stroke-width="1.7"/>` +
      line('M-7.6,0H-4.6M4.6,0H7.6', c, 1.7),
  );
/**
 * The symbol is not symmetrical about its origin: the inputs start at -7, at heights -2.4 and 2.4,
 * and the output ends at 8.
 */
const amp = (x, y, s = 1, c = PART) =>
  put(
    x,
    y,
    s,
    `<path d="M-4,-5.4L5,0L-4,5.4Z" fill="#fff" stroke="${c}" stroke-width="1.8" stroke-linejoin="round"/>` +
      line('M-7,-2.4H-4M-7,2.4H-4M5,0H8', c, 1.6),
  );
/**
 * The hole of a pad is a second dot at 0.42 of the radius, about 1.1 for the default 2.6. It is
 * painted in the colour of field, so it looks like an opening only on that ground.
 */
const track = (d, w = 2.2, c = TRACK) => line(d, c, w),
  pad = (x, y, r = 2.6) => dot(x, y, r, PAD) + dot(x, y, r * 0.42, '#14181e');
/**
 * The contents in more have no default, so callers must pass a string; leaving it out would add
 * the word undefined to the markup. The options in to2 are shared by the four arrows of el_move.
 */
const board = more => rect(3, 4, 18, 16, BOARD[1], BOARD[2], 0, 1) + more,
  to2 = { w: 2, head: 2.9 };

export const ELECTRONICS = {
  // The wires are fitted to the scaled symbol: 12 - 2.4 * 0.94 is about 9.7 and 12 + 2.4 * 0.94
  // about 14.3, the heights of its inputs. Changing the scale or position means working out these
  // values again.
  el_sch: () => page + amp(12.4, 12, 0.94) + line('M2.4,9.7H6M2.4,14.3H6M19.6,12H21.6', WIRE, 1.6),
  // The dots repeat three of the track ends, so a change to a path has to be made in the list as
  // well.
  el_board: () =>
    board(
      line('M6,8H10.4V15.6H18', COPPER, 1.8) +
        line('M14,7.4H18V11', COPPER, 1.8) +
        [
          [6, 8],
          [18, 15.6],
          [14, 7.4],
        ]
          .map(([x, y]) => dot(x, y, 1.8, COPPER))
          .join(''),
    ),
  el_place: () => page + part(12, 10, 1) + mark('M0,-2.6V2.6M-2.6,0H2.6', GREEN, 17.6, 17.6, 4.8),
  // The junction dot sits halfway up the vertical piece, as 17.6 and 6.4 average 12.
  el_net: () => page + line('M2.6,17.6H11V6.4H21.4', WIRE, 2.2) + dot(11, 12, 2.3, WIRE),
  el_label: () =>
    page +
    shape('M4,6.6H16.4L20.4,11L16.4,15.4H4Z', '#fff', WIRE, 1.4) +
    text('VCC', 10.4, 13.5, 6.8, WIRE) +
    line('M12,15.4V21.4', WIRE, 1.8),
  el_name: () => page + part(12, 17, 0.92) + text('R1', 12, 11.6, 9.6, INK),
  el_value: () => page + part(12, 6.8, 0.92) + text('10k', 12, 19.4, 8.8, '#0a4fa8'),
  el_props: () =>
    page +
    part(12, 6.6, 0.84) +
    line('M5,12.6H9M5,16H9M5,19.2H9', PART, 1.5) +
    line('M11.6,12.6H19M11.6,16H17M11.6,19.2H19', INK, 1.5),
  // No page is drawn, because the arrows need the room: they begin 0.6 off the body and run out to
  // 0.6 and 23.4 across, 0.8 and 23.2 down.
  el_move: () =>
    rect(8, 9.6, 8, 4.8, '#fff', PART, 0, 1.7) +
    arrow([12, 9], [12, 0.8], to2) +
    arrow([12, 15], [12, 23.2], to2) +
    arrow([7.4, 12], [0.6, 12], to2) +
    arrow([16.6, 12], [23.4, 12], to2),
  el_copy: () =>
    rect(2.4, 3, 13, 7.6, '#fff', PART, 0.4, 1.7) +
    rect(8.6, 13.2, 13, 7.6, O0, EO, 0.4, 1.7) +
    rim('M5.6,12.4V17H6', ORANGE, 1.6),
  // The second arrow is the first turned by half a turn about 12,12, so each point x,y becomes 24
  // - x,24 - y: the arc start 4.6,16.6 gives 19.4,7.4. Change both together to keep them matched.
  el_rotate: () =>
    rect(8.4, 6.6, 7.2, 11, '#fff', PART, 0.4, 1.7) +
    rim('M4.6,16.6A9,9 0 0 1 12,2.6', ORANGE, 1.9) +
    shape('M17.4,3.2L11.8,6.4L11.6,-.2Z', 'url(#O)', EO) +
    rim('M19.4,7.4A9,9 0 0 1 12,21.4', ORANGE, 1.9) +
    shape('M6.6,20.8L12.2,17.6L12.4,24.2Z', 'url(#O)', EO),
  // The copy mirrors the part about x = 12, so 9.4 becomes 14.6 and 1.8 becomes 22.2. The axis
  // takes its colour from the CSS variable --ic-sketch and falls back to the given blue where that
  // is not set.
  el_mirror: () =>
    shape('M9.4,4.6V19.4L1.8,12Z', '#fff', PART, 1.7) +
    shape('M14.6,4.6V19.4L22.2,12Z', O0, EO, 1.7) +
    dash('M12,1.4V22.6', 'var(--ic-sketch,#5fb4ff)', 1.6),
  el_flip: () =>
    rect(3, 1.4, 18, 7.6, BOARD[1], BOARD[2], 0, 1) +
    rect(3, 15, 18, 7, '#8f2a2a', RED[3], 0, 1) +
    rim('M12,6.6V14', ORANGE, 1.9) +
    shape('M12,18.6L8.6,12.8H15.4Z', 'url(#O)', EO),
  el_erc: () => page + amp(11, 9.6, 0.8) + mark('M-2.6,.2L-.8,2.2L2.8,-2', GREEN, 16.8, 16.8, 5.4),
  el_drc: () =>
    field +
    track('M4.6,8H12V5.4') +
    pad(6, 15) +
    pad(5.4, 8, 2.2) +
    mark('M-2.6,.2L-.8,2.2L2.8,-2', GREEN, 16.8, 16.8, 5.4),
  el_rules: () =>
    field +
    track('M5,8.4H19M5,15.6H19', 2.8) +
    line('M12,10.4V13.6', '#f3c54a', 1.5) +
    shape('M12,9.6L9.8,12H14.2ZM12,14.4L9.8,12H14.2Z', '#f3c54a'),
  // Both boxes share ox, oy and s so that they stay in one model. The board starts at z -1.4 and
  // is 1.8 thick, which puts its top at 0.4, exactly where the component begins; it comes second
  // to cover the board.
  el_push3d: () =>
    put(-0.4, -2, 1, rect(1.8, 3.2, 11, 8.6, BOARD[1], BOARD[2], 0.8)) +
    rim('M15.4,4H19V8', ORANGE, 1.8) +
    shape('M19,12.6L15.6,7.4H22.4Z', 'url(#O)', EO) +
    box(-6.4, -5, -1.4, 12.8, 10, 1.8, BOARD, { ox: 11, oy: 17.2, s: 0.86 }) +
    box(-2.4, -2, 0.4, 5, 4.4, 2, ['#55606e', '#39434f', '#252d36', '#12161b'], {
      ox: 11,
      oy: 17.2,
      s: 0.86,
    }),
  el_outline: () => shape('M4,4H20V13H14V20H4Z', 'rgba(47,125,71,.5)', '#f3c54a', 2),
  el_boardsize: () =>
    rect(3, 1.6, 14, 16, BOARD[1], BOARD[2], 0, 1) +
    arrow([2.4, 21], [17.6, 21], { w: 1.4, head: 2.1, both: true }) +
    arrow([20.6, 1], [20.6, 18.4], { w: 1.4, head: 2.1, both: true }),
  el_hole: () => board(dot(12, 12, 5.2, COPPER) + dot(12, 12, 3.3, HOLE)),
  el_drill: () =>
    paper(dot(12, 13.6, 4.6, 'none', E, 1.4) + line('M12,7.4V19.8M5.8,13.6H18.2', '#e5801f', 1.5)),
  // The lower arrow is the upper one turned by half a turn about 12,12, for example the tip 19,13
  // becomes 5,11.
  el_sync: () =>
    rect(1.6, 2, 10, 8, '#f4f4f0', PART, 1, 1.3) +
    rect(12.4, 14, 10, 8, BOARD[1], BOARD[2], 1) +
    rim('M14.6,4.6C18,4.6 19,6 19,8', GREEN, 1.7) +
    shape('M19,13L15.8,7.6H22.2Z', 'url(#G)', GREEN[3]) +
    rim('M9.4,19.4C6,19.4 5,18 5,16', GREEN, 1.7) +
    shape('M5,11L8.2,16.4H1.8Z', 'url(#G)', GREEN[3]),
  el_route: () => field + track('M6,17.6V12L12,6H17.4', 2.6) + pad(6, 17.6) + pad(17.6, 6),
  el_autoroute: () =>
    field +
    track('M5,18V14L9,10V5M12,19V13L19,6', 1.9) +
    pad(5, 18, 2) +
    pad(9, 5, 2) +
    pad(12, 19, 2) +
    shape(
      'M17.4,9.6L18.7,13.1L22.2,14.4L18.7,15.7L17.4,19.2L16.1,15.7L12.6,14.4L16.1,13.1Z',
      '#f3c54a',
      YELLOW[3],
    ),
  el_ripup: () =>
    field +
    track('M5,17.4V12L7.4,9.6') +
    track('M14.6,6H19') +
    line('M9,8.4L12.6,6', TRACK, 1.4, 'stroke-dasharray="1.4 1.6"') +
    pad(5.4, 18, 2.2) +
    cross(15.4, 15, 3.8, 2.3),
  el_ripupall: () =>
    field +
    line('M5,6H11L14,9H19M5,11H9L12,14H19', TRACK, 1.7, 'stroke-dasharray="2.4 2"') +
    cross(12, 15.6, 4.4, 2.7),
  // The tracks stop at 10 and 14 and the pad, reaching from 7.4 to 16.6, covers both ends, so it
  // must be painted after them.
  el_via: () =>
    field +
    track('M2.8,12H10', 2.6) +
    track('M14,12H21.2', 2.6, '#3f7fe0') +
    dot(12, 12, 4.6, PAD) +
    dot(12, 12, 2.2, '#14181e'),
  // A dark disc of radius 3.6 cuts the copper before the pad of 2.4 goes on top, which leaves a
  // clear ring of 1.2 around the pad.
  el_polygon: () =>
    field +
    shape('M4.6,6L12,4.4L19.6,8V19.4H8L4.6,15Z', '#d22c2c', '#ff8a8a', 1) +
    dot(12.6, 12.4, 3.6, '#14181e') +
    pad(12.6, 12.4, 2.4),
  // The list reads from top to bottom, but the lowest plate has to be painted first for the upper
  // ones to cover it, hence the reverse. It changes the array in place, which does no harm because
  // each call makes a new one.
  el_layers: () =>
    [
      [8, '#d22c2c', '#6f1111'],
      [3.6, '#2f9d4a', '#14532a'],
      [-0.8, '#3f7fe0', '#14548f'],
    ]
      .reverse()
      .map(([z, c, e]) => plate(z - 2.4, c, e, 0.6, 7.6))
      .join(''),
  el_layer: () =>
    shape('M1.6,3H14V12H1.6Z', '#d22c2c', RED[3]) +
    shape('M10,12H22.4V21H10Z', '#3f7fe0', BLUE[3]) +
    rim('M16.6,5.4H19.4V7', ORANGE, 1.6) +
    shape('M19.4,11L16.6,6.8H22.2Z', 'url(#O)', EO),
  el_cam: () =>
    paper(
      track('M7,16.6V12.4L11,8.4H14', 2) +
        dot(7, 17, 2, PAD) +
        dot(15.4, 8.6, 2, PAD) +
        line('M11,18.4H17', '#6f97c2', 1.4),
    ),
  el_pnp: () =>
    board(rect(6, 15, 12, 3, COPPER)) +
    line('M12,1V5', E, 3) +
    rect(8.6, 4.4, 6.8, 5, '#39434f', '#12161b', 0.6) +
    rim('M12,10V12', ORANGE, 1.2),
  el_measure: () =>
    field +
    pad(5.6, 6.6, 2.2) +
    pad(18.4, 6.6, 2.2) +
    arrow([4.4, 15], [19.6, 15], { w: 1.8, head: 2.7, both: true }) +
    line('M4,11.6V18.4M20,11.6V18.4', '#f3c54a', 1.5),
  el_schtext: () => page + text('T', 12, 18.8, 18.4, INK),
  el_text: () => field + text('T', 12, 18.8, 18.4, '#f3c54a'),
  el_bom: () =>
    paper(
      rect(6.4, 7.4, 4.4, 2.6, PART) +
        rect(6.4, 12, 4.4, 2.6, WIRE) +
        rect(6.4, 16.6, 4.4, 2.6, '#0a4fa8') +
        line('M13,8.7H17.4M13,13.3H17.4M13,17.9H17.4', E, 1.4),
    ),
  el_netlist: () =>
    paper(
      line('M7,8V18M7,8H17M7,13H17M7,18H17', WIRE, 1.8) +
        [
          [17, 8],
          [17, 13],
          [17, 18],
        ]
          .map(([x, y]) => dot(x, y, 1.7, WIRE))
          .join(''),
    ),
  el_spice: () =>
    paper(line('M6.4,14C8,7 10.4,7 12,14S16,21 17.6,14', '#e5801f', 2) + line('M6.4,14H17.6', E, 0.9)),
  // The symbol is drawn at 0,0 because the outer put alone sets its place and its scale of 0.74.
  el_schpdf: () => paper(put(11.6, 13.6, 0.74, amp(0, 0))),
  el_simulate: () =>
    rect(1.8, 3, 20.4, 18, '#17324f', E, 1.6) +
    line('M4.4,12C6.4,4 9,4 12,12S17.6,20 19.6,12', '#7be08f', 2.1) +
    line('M4,12H20', '#5f86b3', 0.9),
};
