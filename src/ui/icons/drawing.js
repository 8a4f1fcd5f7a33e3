// Drawings are paper: ink for the part, blue for dimensions, orange for what a command adds or moves.
import {
  to,
  shape,
  line,
  dash,
  dot,
  rim,
  arrow,
  rect,
  ring,
  gear,
  text,
  file,
  box,
  STEEL,
  ORANGE,
  BLUE,
  YELLOW,
  VIOLET,
} from './helpers.js';

/**
 * Builds the DRAWING table, which maps each command key to a function without arguments that
 * returns a string of SVG markup. Small wrappers fix colours and widths, while span, L, table and
 * bubble assemble shapes that several pictures share. Entries made with S work out their parts
 * while the module loads and get the sheet put beneath them; the others run their helpers at each
 * call and add the sheet themselves or leave it out. Everything is joined strings, so later pieces
 * paint over earlier ones, and the helpers must stand above the table because it calls them during
 * loading.
 */
const [, , , E] = STEEL,
  [O0, O1, , EO] = ORANGE,
  INK = '#1b2a3a',
  DIM = '#0a4fa8',
  FAINT = '#8ba0b5',
  MADE = '#e5801f';
/**
 * The page is one string shared by the pictures that show it. S keeps its finished parts in a
 * closure and joins them when the returned function is called; the first part lies lowest,
 * directly on the sheet. Parts have to be strings already, since S calls nothing.
 */
const sheet = rect(1.6, 2, 20.8, 20, '#fff', E, 1.2),
  S =
    (...parts) =>
    () =>
      sheet + parts.join('');
const ink = (d, w = 1.7) => line(d, INK, w),
  dim = (d, w = 1.3) => line(d, DIM, w),
  made = (d, w = 1.9) => line(d, MADE, w),
  faint = (d, w = 1.2) => line(d, FAINT, w),
  letter = (s, x, y, size, c = INK) => text(s, x, y, size, c);
// A dimension line with a filled head at each end.
const span = (a, b, c = DIM, h = 1.7, w = 1.3) => {
  // The direction u is the step from a to b divided by its length, so a and b must differ: equal
  // points make L zero and u NaN. For [5,14.6] to [19,14.6], L is 14, u is [1,0] and a head is k =
  // 1.7 * 2.1 = 3.57 long.
  const L = Math.hypot(b[0] - a[0], b[1] - a[1]),
    u = [(b[0] - a[0]) / L, (b[1] - a[1]) / L],
    k = h * 2.1;
  // The point p is the tip, and the two back corners lie k along the line and h to either side of
  // it. The sign s turns the head round: 1 puts its back towards b, -1 towards a. With the numbers
  // above, the head at a has corners 5,14.6, then 8.57,16.3 and 8.57,12.9.
  const tip = (p, s) =>
    shape(
      to(
        [
          p,
          [p[0] + s * u[0] * k - u[1] * h, p[1] + s * u[1] * k + u[0] * h],
          [p[0] + s * u[0] * k + u[1] * h, p[1] + s * u[1] * k - u[0] * h],
        ],
        'Z',
      ),
      c,
    );
  // The line stops 2 units short of both points so that its blunt ends hide under the heads and do
  // not show at the tips; this needs k above 2, so h above about 0.95. The head of b must stay
  // last in the string, because dwg_radius cuts off a trailing path that starts with M17 to leave
  // a single head.
  return (
    line(
      to([
        [a[0] + u[0] * 2, a[1] + u[1] * 2],
        [b[0] - u[0] * 2, b[1] - u[1] * 2],
      ]),
      c,
      w,
    ) +
    tip(a, 1) +
    tip(b, -1)
  );
};
/**
 * An outline with its top left corner at x,y, 8 * s wide and 7 * s high. At s = 1.74, as in
 * dwg_baseview, it covers about 13.9 by 12.2. Inside span the same name means the length, which
 * hides this function there.
 */
const L = (x, y, s, c = INK) =>
  `<path d="M${x},${y}h${3 * s}v${4 * s}h${5 * s}v${3 * s}h${-8 * s}z" fill="#dbe6f1" stroke="${c}" stroke-width="1.5" stroke-linejoin="round"/>`;
/**
 * The head takes 4.8 of the height from y 3, so the body runs from 7.8 to 21. Rows are the y
 * values and cols the x values of the dividing lines, not counts; column lines begin at 7.8 to
 * keep out of the head.
 */
const table = (rows, cols, head = BLUE[2]) =>
  rect(2, 3, 20, 18, '#fff', E, 1) +
  rect(2, 3, 20, 4.8, head, E, 1) +
  line(rows.map(y => `M2.4,${y}H21.6`).join('') + cols.map(x => `M${x},7.8V20.6`).join(''), '#7d97b3', 1);
/**
 * Callers give the centre of the circle. The letter is set lower by 0.36 of its size, about 3
 * units at the default 8.4, to sit in the middle, so a new size needs no new y.
 */
const bubble = (s, x, y, r = 5.4, size = 8.4, c = DIM) =>
  dot(x, y, r, '#fff', c, 1.5) + letter(s, x, y + size * 0.36, size);

/**
 * The order of arguments within an entry is the order of painting: dwg_detailview, for instance,
 * draws the part, then the white disc that covers some of it, then the enlarged corner on the
 * disc.
 */
export const DRAWING = {
  edges_visible: S(ink('M6,7h12v10h-12z')),
  edges_hidden: S(ink('M6,7h12v10h-12z'), ink('M10,8.6v2.2m0,2.4v2.2M14,8.6v2.2m0,2.4v2.2', 1.2)),
  edges_shaded: S(`<path d="M6,7h12v10h-12z" fill="#b9cbde" stroke="${INK}" stroke-width="1.6"/>`),
  dwg_baseview: S(L(4.6, 5.6, 1.74)),
  dwg_projview: S(
    L(3.6, 11, 1, FAINT),
    dash('M8,8.8V3.4M13,15.4H15', FAINT, 1.1),
    `<rect x="14.6" y="11" width="5.4" height="7" fill="${O0}" stroke="${EO}" stroke-width="1.4"/>`,
    `<rect x="3.6" y="4" width="8" height="4" fill="${O0}" stroke="${EO}" stroke-width="1.4"/>`,
  ),
  dwg_auxview: S(
    shape('M3.6,19V9L10.4,19Z', '#dbe6f1', INK, 1.4),
    `<rect x="-3.4" y="-3" width="6.8" height="6" transform="translate(15 9) rotate(55.8)" fill="${O0}" stroke="${EO}" stroke-width="1.4"/>`,
    dash('M7.4,13.6L12,10.6', FAINT, 1.2),
  ),
  dwg_sectionview: S(
    `<rect x="4.6" y="8" width="14.8" height="10.4" fill="${O0}" stroke="${INK}" stroke-width="1.5"/>`,
    line('M5.4,13L9.6,8.6M5.4,17.6L14,8.6M10,17.8L18.6,8.8M14.6,17.8L18.8,13.4', EO, 1.1),
    line('M4.6,5H19.4', DIM, 1.6, 'stroke-dasharray="5 1.4 1.4 1.4"'),
  ),
  dwg_detailview: S(
    L(4, 5, 1, FAINT),
    dot(14.4, 14.4, 6.2, '#fff', DIM, 1.6),
    ink('M11,17.6V14H17.6', 2),
    dot(7.4, 9, 2, 'none', DIM, 1.1),
  ),
  dwg_breakview: S(
    `<path d="M9,7.4H4V16.6H9L7.4,13.6L10,10.6ZM15,7.4H20V16.6H15L13.4,13.6L16,10.6Z" fill="#dbe6f1" stroke="${INK}" stroke-width="1.4" stroke-linejoin="round"/>`,
    made('M10.6,4.6L12.4,9L10.4,13L12.6,19.4', 1.6),
  ),
  // Without S, the entry puts the sheet first itself; the helpers run anew at each call.
  dwg_sheet: () => sheet + faint('M4,4.6H20V19.4H4Z') + gear(15.6, 15.6, 6, 8, ORANGE),
  dwg_create: () => sheet + box(-6, -6, -3.5, 12, 12, 9, ORANGE, { s: 0.76, oy: 12.4 }),
  // The fills url(#V) and url(#O) point to paint by id, so elements with these ids must be in the
  // same document as the picture for the fills to show.
  dwg_createanim: () =>
    sheet + rect(4.4, 6, 15.2, 12, 'url(#V)', VIOLET[3], 1) + shape('M9.8,8.6V15.4L15.6,12Z', 'url(#O)', EO),
  // The arrows start 1 unit off the part, which spans 7.6 to 16.4 by 8 to 16, and end past the
  // edges of the sheet, at 0.4 and 23.6 across and 0.6 and 23.4 down.
  dwg_move: () =>
    sheet +
    rect(7.6, 8, 8.8, 8, '#dbe6f1', INK, 0, 1.3) +
    [
      [12, 7, 12, 0.6],
      [12, 17, 12, 23.4],
      [6.6, 12, 0.4, 12],
      [17.4, 12, 23.6, 12],
    ]
      .map(([a, b, c, d]) => arrow([a, b], [c, d], { w: 1.7, head: 2.6 }))
      .join(''),
  // The turn names its centre, 12 12; without it SVG would turn the part about the origin and
  // shift it out of place. The arrowhead is a separate shape that has to be moved along with the
  // end of the arc at 12,19.8.
  dwg_rotate: () =>
    sheet +
    `<rect x="8" y="9" width="8" height="6.4" fill="#dbe6f1" stroke="${INK}" stroke-width="1.4" transform="rotate(-20 12 12)"/>` +
    rim('M4.6,14.4A7.8,7.8 0 1 1 12,19.8', ORANGE, 1.6) +
    shape('M6.6,19.4L12.4,16.6V23Z', 'url(#O)', EO),
  dwg_breakalign: S(
    `<path d="M4,5.6H10V9.6H4ZM14,13H20V17H14Z" fill="#dbe6f1" stroke="${INK}" stroke-width="1.4"/>`,
    dash('M10.6,7.6H20', MADE, 1.5),
    made('M17,12V8.4', 1.5),
  ),
  dwg_editview: S(
    L(4, 5.4, 1.24),
    `<path d="M9.8,20.4L11,16L18.4,8.6L21.6,11.8L14.2,19.2Z" fill="#f0c94f" stroke="${YELLOW[3]}" stroke-width=".7"/>`,
  ),
  dwg_title: S(
    faint('M4,4.6H20V19.4H4Z'),
    rect(10.4, 13, 9.6, 6.4, O0, EO, 0, 1.2),
    line('M10.4,16.2H20M14.4,16.2V19.4', EO, 1),
  ),

  // ---- lines and dimensions
  dwg_centerline: S(
    ink('M4.4,6.4H19.6M4.4,17.6H19.6'),
    line('M3,12H21', MADE, 1.9, 'stroke-dasharray="6 1.8 1.8 1.8"'),
  ),
  dwg_centermark: S(
    ring(12, 12, 6, INK, 1.7),
    made('M12,3.4V9M12,15V20.6M3.4,12H9M15,12H20.6M12,11V13M11,12H13', 1.6),
  ),
  dwg_cmpattern: S(
    [
      [12, 6.6],
      [17.2, 12],
      [12, 17.4],
      [6.8, 12],
    ]
      .map(([x, y]) => ring(x, y, 2.5, INK, 1.4) + made(`M${x - 1},${y}h2M${x},${y - 1}v2`, 1))
      .join(''),
    dash('M12,6.6A5.4,5.4 0 1 1 11.9,6.6', MADE, 1),
  ),
  dwg_edgeext: S(ink('M4.4,19V11H11'), dash('M4.4,11V4M11,11H20', MADE, 1.9)),
  dwg_dimension: S(
    ink('M5,19.4V12M19,19.4V12', 1.5),
    span([5, 14.6], [19, 14.6]),
    letter('25', 12, 11.4, 9, DIM),
  ),
  dwg_linear: S(
    `<rect x="5" y="13" width="14" height="6.4" fill="#dbe6f1" stroke="${INK}" stroke-width="1.5"/>`,
    dim('M5,11.4V5M19,11.4V5'),
    span([5, 7.4], [19, 7.4]),
  ),
  dwg_aligned: S(shape('M4.4,19.4H17L4.4,10.6Z', '#dbe6f1', INK, 1.4), span([7.2, 6.4], [19.8, 15.2])),
  dwg_angular: S(
    ink('M4.6,18.6H20M4.6,18.6L15.4,5'),
    line('M14.6,17.4A10.4,10.4 0 0 0 11.4,11.4', DIM, 1.5),
    shape('M15,18.4L12.6,14.6H16.6ZM10.4,10.4L14.8,11.4L12,14Z', DIM),
  ),
  dwg_radius: S(
    line('M4.4,18.6A14,14 0 0 1 18.4,4.6', INK, 1.7),
    span([8.4, 8.6], [17.4, 17.6]).replace(/<path d="M17[^/]*\/>$/, ''),
    letter('R', 15.6, 14, 7.6, DIM),
  ),
  dwg_diameter: S(ring(12, 12, 7.4, INK, 1.7), span([6.8, 17.2], [17.2, 6.8])),
  dwg_ordinate: S(
    dim('M4.4,18.6V10M11.4,18.6V10M18.6,18.6V10'),
    ink('M4.4,19H19.6', 1.6),
    letter('20', 8.4, 8.4, 6.4, DIM),
    letter('45', 16, 8.4, 6.4, DIM),
  ),
  dwg_baseline: S(
    ink('M4.6,4.4V19.6', 1.8),
    span([5.2, 7.6], [12, 7.6]),
    span([5.2, 12.6], [16, 12.6]),
    span([5.2, 17.6], [20, 17.6]),
  ),
  dwg_chain: S(
    dim('M4,7V17M12,7V17M20,7V17', 1.5),
    span([4.4, 12], [11.6, 12]),
    span([12.4, 12], [19.6, 12]),
  ),
  dwg_dimbreak: S(
    dim('M4,12H9.6M14.4,12H20', 1.8),
    dim('M4.4,7V17M19.6,7V17', 1.4),
    made('M12,4.4V19.6', 1.9),
  ),

  // ---- texts and symbols
  dwg_text: S(letter('A', 12, 19, 19)),
  dwg_leader: S(line('M8.4,15.8L13,8H20', DIM, 1.6), shape('M5,20.4L6.6,14L11,16.8Z', DIM)),
  dwg_note: S(ink('M5,7.4H19M5,11H19M5,14.6H19M5,18.2H13', 1.5)),
  dwg_surface: S(line('M4,12L8,18.4L15.4,5.4H20', DIM, 1.8), letter('Ra', 16.2, 13.6, 7.2)),
  dwg_datum: S(
    `<rect x="7" y="4" width="10" height="9" fill="#fff" stroke="${DIM}" stroke-width="1.6"/>`,
    letter('A', 12, 11.6, 8.8),
    shape('M12,14.6L16,20H8Z', DIM),
    dim('M12,13V15'),
  ),
  // The frame reaches from 0.8 to 23.2, wider than the sheet, which is left out here. Dividers at
  // 8.4 and 16 give three cells with their middles at 4.6, 12.2 and 19.6, the x values used for
  // the ring and the letters.
  dwg_fcf: () =>
    rect(0.8, 6.4, 22.4, 11.2, '#fff', VIOLET[3], 1, 1.4) +
    line('M8.4,6.8V17.2M16,6.8V17.2', '#7d55d6', 1.4) +
    ring(4.6, 12, 2.2, INK, 1.3) +
    line('M4.6,8.8V15.2M1.8,12H7.4', INK, 1) +
    letter('.1', 12.2, 14.8, 7.8) +
    letter('A', 19.6, 14.8, 7.8),
  dwg_weld: S(
    line('M4,18.6L8.6,11.4H20', DIM, 1.6),
    shape('M12,11.4V18L18,11.4Z', O1, EO),
    shape('M3.4,20.2L4.4,15.8L7.4,17.8Z', DIM),
  ),
  dwg_edgesym: S(line('M5,5V17.4H19', DIM, 1.8), line('M9,10.4H13M15,10.4H19M17,8.4V12.4', INK, 1.5)),
  dwg_taper: S(
    shape('M4,7.4L20,10V14L4,16.6Z', O0, EO, 1.2),
    line('M2.8,12H21.2', DIM, 1.1, 'stroke-dasharray="4 1.2 1.2 1.2"'),
  ),
  dwg_slope: S(shape('M4,18.6H20V9Z', O0, EO, 1.2), ink('M4,18.6L20,9', 1.6)),

  // ---- tables and output
  dwg_partslist: () =>
    table([12.2, 16.4], [7.6]) +
    letter('1', 4.8, 11.8, 4.4) +
    letter('2', 4.8, 16, 4.4) +
    letter('3', 4.8, 20.2, 4.4),
  dwg_balloon: S(bubble('1', 13.8, 9.4, 5.6, 9), dim('M9.8,13.4L5,18.8', 1.5), dot(5, 18.8, 1.5, DIM)),
  dwg_renumber: S(
    bubble('1', 7.4, 8, 4.2, 6.4, FAINT),
    bubble('2', 16, 15.6, 4.8, 7.6),
    made('M12.6,6.6H16.4V8.2', 1.5),
    shape('M16.4,11L14,7.6H18.8Z', MADE),
  ),
  dwg_image: S(
    rect(4.4, 5, 15.2, 14, '#a9d4f7', FAINT),
    shape('M4.4,19L9.4,11.4L13,15.6L15.4,13L19.6,18V19Z', '#2f9e48'),
    dot(15.4, 8.6, 1.8, '#ffd24a'),
  ),
  dwg_bendid: S(
    line('M4,19V9H20', E, 0),
    shape('M4,15.4H13L20,8.4V11.8L14.4,17.8H4Z', '#dbe6f1', INK, 1.2),
    bubble('1', 8.4, 8, 4.4, 6.8, MADE),
  ),
  // One divider at 14.2 leaves two rows, and the second row repeats the contents of the first 6.4
  // lower, for example 12.6 and 19.
  dwg_bendtable: () =>
    table([14.2], [10.4], '#e5801f') +
    ink('M3.8,12.6H5.8L8.6,10M3.8,19H5.8L8.6,16.4', 1.5) +
    faint('M12.6,11H19M12.6,17.4H19', 1.6),
  // The rows are those of the bend table, so the rings and the faint lines also step by 6.4, from
  // 11 to 17.4.
  dwg_holetable: () =>
    table([14.2], [10.4], '#2f9e48') +
    ring(6.2, 11, 1.9, INK, 1.4) +
    ring(6.2, 17.4, 1.9, INK, 1.4) +
    faint('M12.6,11H19M12.6,17.4H19', 1.6),
  // Columns at 8.6 and 15.4 split the width of 20 into 6.6, 6.8 and 6.6.
  dwg_table: () => table([12.2, 16.4], [8.6, 15.4], '#6f97c2'),
  dwg_pdf: () => file('PDF', '#e03a3a'),
  dwg_dwg: () => file('DWG', '#e5801f', 6.8),
  dwg_dxf: () => file('DXF', '#2f8be0'),
  dwg_csv: () => file('CSV', '#2f9e48'),
  dwg_png: () => file('PNG', '#7d55d6', 6.8),
};
