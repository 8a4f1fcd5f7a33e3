// Ladder symbols and the tools around them: contacts and coils blue, what moves them orange. Flat, the rung in the colour of the theme.
import { chip, escaped, shape, line, dot, rect, ring, text, mark, GREEN, RED, YELLOW } from './helpers.js';

/**
 * Colours shared by the drawings below. The INSTRUCTIONS table spells out its own colours, some of
 * them equal to these, so a change here does not reach the instruction boxes.
 */
const B = '#2f8be0',
  O = '#f39a3d',
  G = '#3aa757',
  R = '#e5484d',
  D = '#4b535d',
  L = '#cdd4dc',
  M = '#aeb7c2';
/**
 * Two pieces of wire at height y, from x 1 to a and from b to 23, with the gap left for the
 * symbol. They name no stroke colour and so inherit it from the element around them, which is how
 * the wire follows the theme. The same inheritance would outline letters, so word switches the
 * stroke off.
 */
const rung = (a, b, y = 12) => `<path d="M1,${y}H${a}M${b},${y}H23" stroke-width="1.6"/>`,
  blue = (d, w = 2) => line(d, B, w),
  orange = (d, w = 1.9) => line(d, O, w),
  word = (s, x, y, size, c) => text(s, x, y, size, c, 'font-weight="bold" stroke="none"');
/**
 * A contact has plates at 8.4 and 15.6, reaching 5.5 above and below y, with the wires ending
 * close behind them; more is painted last, over the gap. LADDER leaves y at 12, and slash is drawn
 * for that height. The switches start from ends instead, with terminals at height 15: their blue
 * blade lies above that line when open, as at y 10 in ct_pbno, and below it in the closed push
 * button, at 18.6.
 */
const contact = (more = '', y = 12) =>
    rung(8, 16, y) + blue(`M8.4,${y - 5.5}V${y + 5.5}M15.6,${y - 5.5}V${y + 5.5}`, 2.2) + more,
  slash = blue('M6.4,18.4L17.6,5.6', 1.9),
  ends = rung(6, 18, 15) + ring(7.4, 15, 1.7, B, 1.6) + ring(16.6, 15, 1.7, B, 1.6);
/**
 * The wires stop at 6 and 18, while the circle with its stroke reaches from 5.6 to 18.4, so they
 * end under the stroke and no gap shows. The circle is filled white, so more has to follow it; put
 * before, it would be hidden.
 */
const coil = more =>
  rung(6, 18) + `<circle cx="12" cy="12" r="5.5" fill="#fff" stroke="${B}" stroke-width="1.8"/>` + more;
// The label in two arcs that bow outwards; small ones fill the picture.
const lettered = (s, c, small) =>
  small
    ? line('M5.4,3.6A14,14 0 0 0 5.4,20.4M18.6,3.6A14,14 0 0 1 18.6,20.4', c, 2.6) +
      word(s, 12, s.length > 1 ? 15.4 : 17.2, s.length > 1 ? 9 : 15, c)
    : `<path d="M1,12H6M18,12H23" stroke-width="1.6"/>` +
      line('M8.5,6.5A9,9 0 0 0 8.5,17.5M15.5,6.5A9,9 0 0 1 15.5,17.5', c, 1.8) +
      word(s, 12, 14.6, s.length > 1 ? 4.6 : 7, c);
// The instruction's name in a box on the rung.
const size = s => (s.length === 1 ? 9 : /^(TON|TOF|RTO|TP|CTU|CTD|LIM|OR)$/.test(s) ? 6.4 : 5.6);
/**
 * The font size is taken from the plain label, not the escaped one: the sign for less-than is one
 * character and gets 9, but a longer escaped form would drop it to 5.6. Escaping is needed because
 * that sign would otherwise open a tag. Other labels get 6.4 if size lists them, such as TON, or
 * else 5.6, such as XOR. The white box covers whatever lies beneath, so its divider and name come
 * after it.
 */
const block = (s, c) =>
  `<path d="M1,12H4M20,12H23" stroke-width="1.6"/>` +
  rect(4, 5, 16, 14, '#fff', c, 1.5, 1.6) +
  line('M4,9H20', c, 1) +
  word(escaped(s), 12, 16.4, size(s), c);

// A star marks the second of a pair, which small pictures show in reverse.
const named = text =>
  text.split(' ').map(w => {
    // A word is an id, then perhaps a colon and a label, then perhaps a star. Thus ctd* gives ctd,
    // CTD and a star, while equ:= gives equ and = without one. The label defaults to the id in
    // capitals when there is no colon. It cannot hold a star or a space, as those end it. A word
    // that does not fit, even the empty one left by a double space, makes exec return null, and
    // the destructuring then throws while the module loads.
    const [, id, label = id.toUpperCase(), star] = /^(\w+)(?::([^*]+))?(\*)?$/.exec(w);
    // The double negation turns a missing star into false, so the third field is a real boolean.
    return [`ct_${id}`, label, !!star];
  });
/**
 * Each group gives its colour to all the words in its list. The colour is appended as the fourth
 * field, so tof* becomes ct_tof, TOF, true, #2f8be0. The readers below take the fields by
 * position, so their order is fixed. Ids must be unique: these rows are spread last into LADDER
 * and would replace a drawing with the same id. The id need not match the label, as tcoil shows
 * TON.
 */
const INSTRUCTIONS = [
  ['#2f8be0', 'tcoil:TON tof* rto tp* fls'],
  ['#8a5cd6', 'ctu ctd* bsl bsr* ffl ffu* lfl lfu* cop fll* sqo'],
  ['#d97c22', 'equ:= neq:≠* les:< grt:>* leq:≤ geq:≥* lim band:AND bor:OR* bxor:XOR bnot:NOT*'],
  ['#3aa757', 'add:+ sub:−* mul:× div:÷* mod neg* abs sqr* cpt mov* clr scp* pid'],
  ['#4b535d', 'ons jsr jmp* lbl'],
].flatMap(([c, list]) => named(list).map(row => [...row, c]));
/**
 * These rows have three fields, without the reverse flag, so they cannot be mixed with
 * INSTRUCTIONS. They are drawn by lettered, which picks the font by length: a single letter gets
 * 15 in the small picture and 7 in the full one, while RES gets 9 and 4.6 to fit between the arcs.
 */
const COILS = [
  ['ct_otl', 'L', R],
  ['ct_otu', 'U', B],
  ['ct_res', 'RES', '#d97c22'],
];

/**
 * The page is filled white and spans x 3 to 21, so its content goes in as more, after it. Rails
 * and rungs are kept apart from the page as plain strings; the rungs run from 6 to 18, exactly
 * between the rails.
 */
const sheet = (more = '') => rect(3, 1.8, 18, 20.4, '#fff', D, 1, 1) + more,
  rails = line('M6,4.6V19.4M18,4.6V19.4', B, 1.6),
  rungs = line('M6,8H18M6,12H18M6,16H18', D, 1.3);
/**
 * Both scale with r. In drive, a radius of 5 puts the baseline of the letter 2.2 below the centre
 * at size 6.5. In go, a radius of 10 around 12,12 gives a triangle from x 9 to 17.8. It reaches
 * further right than left because its centre of mass, at about 11.9, is what looks centred in the
 * disc.
 */
const drive = (x, y, r = 5.6) => dot(x, y, r, L, D, 1.2) + word('M', x, y + r * 0.44, r * 1.3, '#d97c22'),
  go = (x, y, r = 5.4) =>
    dot(x, y, r, G) + shape(`M${x - r * 0.3},${y - r * 0.54}V${y + r * 0.54}L${x + r * 0.58},${y}Z`, '#fff');

/**
 * Holds small versions for the instructions and lettered coils alone, under the same ids as in
 * LADDER. A drawing made by hand, such as ct_no, has no entry, so looking it up gives undefined
 * and the caller needs the full picture. The small letters leave out the wires and use the whole
 * height for the arcs.
 */
export const LADDER_SMALL = Object.fromEntries([
  ...INSTRUCTIONS.map(([id, s, reverse, c]) => [id, chip(s, c, reverse)]),
  ...COILS.map(([id, s, c]) => [id, lettered(s, c, true)]),
]);
/**
 * The values are finished strings, built once when the module loads, not functions as in the
 * INSPECT and MANUFACTURE tables. Everything they use must therefore be defined above this point,
 * since a const read before its definition throws. Symbols without a fixed frame draw their own
 * wire, while pages go through sheet. Within an entry, later parts cover earlier ones, so a filled
 * shape must come before the marks on it. The spread at the end adds the instruction boxes and the
 * lettered coils from the same tables as the small pictures, so a new row there appears in both.
 */
export const LADDER = {
  ct_no: contact(),
  ct_nc: contact(slash),
  ct_pedge: contact(word('P', 12, 15.4, 8.6, O)),
  ct_nedge: contact(word('N', 12, 15.4, 8.6, '#8a5cd6')),
  ct_pbno: ends + blue('M5.6,10H18.4', 2) + orange('M12,9.6V3.4M8.6,3.4H15.4', 2.2),
  ct_pbnc: ends + blue('M5.6,18.6H18.4', 2) + orange('M12,18V3.4M8.6,3.4H15.4', 2.2),
  ct_estop:
    ends +
    blue('M5.6,18.6H18.4', 2) +
    line('M12,18V8', O, 2) +
    shape('M4.6,8.4A7.4,6.4 0 0 1 19.4,8.4Z', R, RED[3]),
  ct_ss: ends + blue('M5.6,10.4H18.4', 2) + orange('M12,10V6L17.4,1.8M12,6H7.4', 2),
  ct_ss3: ends + blue('M5.6,11.4H18.4', 2) + orange('M12,11V7M12,7L6.4,2.4M12,7V1.4M12,7L17.6,2.4', 1.8),
  ct_lsno: ends + blue('M7.4,13.6L18.4,7.4', 2) + shape('M10.4,11.6L16,8.4L15.6,14Z', O),
  ct_lsnc: ends + blue('M7.4,16.4L18.6,16.6', 2) + shape('M10.4,17L15.8,17L13.2,22.4Z', O),
  ct_tono: ends + blue('M7.4,13.6L18,7', 2) + orange('M12.6,10.4V21.4M9.4,19L12.6,22L15.8,19', 1.7),
  ct_tonc: ends + blue('M7.4,16.4H18.4', 2) + orange('M12.6,16V3M9.4,5.6L12.6,2.6L15.8,5.6', 1.7),
  ct_ol: rung(5, 19) + rect(5, 7, 14, 10, L, D, 1, 1.2) + line('M5.6,12H9V9.4H15V12H18.4', R, 2),
  ct_fuse:
    rung(4, 20) + rect(4, 8, 16, 8, L, D, 2, 1.2) + line('M4.4,12C8,7 10,7 12,12S16,17 19.6,12', O, 1.9),
  ct_coil: coil(word('CR', 12, 14.4, 6.4, B)),
  ct_mcoil: coil(word('M', 12, 15, 8.4, O)),
  ct_srcoil:
    rung(4, 20) +
    rect(4, 4, 16, 16, '#f5c542', D, 1.4, 1.2) +
    shape('M12,6L17.4,8V12.4C17.4,15.4 15,17.4 12,18.4C9,17.4 6.6,15.4 6.6,12.4V8Z', '#fff', D, 1) +
    line('M9.2,12L11.4,14.2L15,9.8', G, 1.8),
  ct_tgl: coil(word('T', 12, 15, 8.4, B)),
  ct_mcr: rung(3.6, 20.4) + rect(3.6, 6.6, 16.8, 10.8, '#fff', R, 1.4, 1.6) + word('MCR', 12, 14.6, 6.8, R),
  ct_light:
    rung(5, 19) + dot(12, 12, 6.4, '#8df0a4', G, 1.8) + line('M7.6,7.6L16.4,16.4M16.4,7.6L7.6,16.4', G, 1.5),
  ct_sol: rung(5, 19) + blue('M5,12L7,6L10,18L12,6L14,18L17,6L19,12', 2),
  ct_horn:
    rung(4, 20) +
    shape('M5,9H9.6L18.4,4V20L9.6,15H5Z', L, D, 1.2) +
    line('M20.4,8.6A5,5 0 0 1 20.4,15.4', O, 1.8),
  ct_link:
    '<path d="M2,6H22" stroke-width="1.6"/>' +
    blue('M6.6,6V17.6H17.4V6', 2.2) +
    dot(6.6, 6, 2.2, O) +
    dot(17.4, 6, 2.2, O),
  ct_erase:
    '<path d="M2,20.4H22" stroke-width="1.6"/>' +
    shape('M3.6,13L12.4,4.2L20.4,9.6L11.6,18.4H7Z', '#f7b7b9', '#d9534f', 1.2) +
    line('M7.8,8.8L15.8,14.2', '#d9534f', 1.2),

  // ---- sheets
  ct_sheet: sheet(rails + rungs),
  ct_newsheet: sheet(rails + rungs) + mark('M0,-2.8V2.8M-2.8,0H2.8', GREEN, 17.8, 17.8, 5),
  ct_newst: sheet(word('ST', 12, 14.4, 10, B) + line('M6.6,18.4H17.4M6.6,5H13', D, 1.2)),
  ct_cover: sheet(rect(5.6, 5, 12.8, 5, B, '', 0.5) + line('M8,13.4H16M9.6,16.4H14.4', D, 1.4)),
  ct_sample:
    '<path d="M2.6,2V22M21.4,2V22" stroke-width="1.6"/>' +
    line('M2.6,7H7M10,7H15M2.6,16H7V7.4', B, 1.6) +
    line('M7,4V10M10,4V10', B, 2) +
    ring(17, 7, 2.4, O, 1.9) +
    line('M10,13V19M7,13V19M10,16H13V7', G, 1.9),
  ct_fwdrev:
    drive(12, 12.4, 5) +
    line('M3.4,14A9,9 0 0 1 10,3.8', B, 2) +
    shape('M14.4,3L9.6,6.4L8.8,.6Z', B) +
    line('M20.6,10.4A9,9 0 0 1 14,20.6', O, 2) +
    shape('M9.6,21.2L14.4,17.8L15.2,23.6Z', O),
  ct_tost:
    '<path d="M2,5H11M2,11H11" stroke-width="1.5"/>' +
    blue('M5,2.4V7.6M8,2.4V7.6M5,8.4V13.6M8,8.4V13.6', 1.8) +
    rect(11.6, 9.6, 11.4, 13, '#fff', D, 1, 1) +
    word('ST', 17.3, 18.6, 7.4, B) +
    line('M15,3H18.6V5', O, 1.8) +
    shape('M18.6,8.4L15.8,4.4H21.4Z', O),
  ct_data:
    rect(2, 2.6, 20, 18.8, '#fff', D, 1, 1) +
    rect(2, 2.6, 20, 5, B, '', 1) +
    line('M2.6,12H21.4M2.6,16.6H21.4M9,8V21', M, 1.1) +
    line('M4,10H7M4,14.4H7M4,19H7', O, 1.6),
  ct_style:
    '<path d="M2.6,3V21M21.4,3V21" stroke-width="1.6"/>' +
    line('M2.6,8H8M11,8H21.4', B, 1.6) +
    line('M8,5V11M11,5V11', B, 2) +
    line('M2.6,17H13M21.4,17H19', O, 1.6) +
    ring(16, 17, 2.8, O, 1.9),
  ct_props: sheet(line('M6.6,6.4H17.4M6.6,10H17.4M6.6,13.6H11', D, 1.4) + rect(11.6, 15, 8, 5.6, O, '', 0.4)),
  ct_revs: sheet(shape('M12,5L19,17.4H5Z', '#f5c542', D, 1.2) + line('M12,9.4V13.2M12,15.2V15.6', D, 1.9)),

  // ---- motors, panels, lists
  ct_motor: '<path d="M6.4,1.6V8M12,1.6V6.6M17.6,1.6V8" stroke-width="1.6"/>' + drive(12, 14.4, 7.4),
  ct_io: rect(2, 5, 20, 14, L, D, 1.2, 1.1) + word('I/O', 12, 15.2, 9, B),
  ct_iosheet: sheet(
    rect(5.2, 5, 5.6, 14, L, D, 0.5, 1) +
      line('M10.8,7.4H18M10.8,11H18M10.8,14.6H18', B, 1.7) +
      [7.4, 11, 14.6].map(y => dot(18, y, 1.3, O)).join(''),
  ),
  ct_layout:
    rect(2, 2, 20, 20, M, D, 1, 1.1) +
    rect(4, 4.4, 16, 5.6, '#fff', D, 0.3, 0.9) +
    rect(4, 12, 7, 7.6, O, D, 0.3, 0.9) +
    rect(13, 12, 7, 7.6, B, D, 0.3, 0.9),
  ct_catalog:
    shape('M12,5C9,3 5,3 1.8,4V20C5,19 9,19 12,21C15,19 19,19 22.2,20V4C19,3 15,3 12,5Z', '#fff', D, 1.1) +
    line('M12,5V21', D, 1.1) +
    rect(4, 7.4, 5.4, 4.4, O, '', 0.3) +
    line('M4.4,15H9.4M14.6,8.4H19.6M14.6,12H19.6M14.6,15.4H18', B, 1.5),
  ct_bom: sheet(
    [5, 10, 15]
      .map((y, i) => rect(5.4, y, 3.8, 3.8, [B, O, G][i]) + line(`M11.4,${y + 1.9}H18.4`, D, 1.4))
      .join(''),
  ),
  ct_bom2:
    rect(2, 2.6, 20, 18.8, '#fff', D, 1, 1) +
    rect(2, 2.6, 20, 5, O, '', 1) +
    line('M2.6,12H21.4M2.6,16.6H21.4M7.4,8V21M16.6,8V21', M, 1.1),
  ct_heat:
    rect(2.6, 2, 12, 20, M, D, 1, 1.1) +
    [6, 10, 14].map(x => line(`M${x + 6},19C${x + 3.4},15.4 ${x + 8.6},11 ${x + 6},6.4`, R, 2)).join(''),
  ct_reports: sheet(
    line('M6.4,6.4H10M6.4,12H10M6.4,17.6H10', B, 1.9) +
      line('M10,6.4C14,6.4 13,12 17.6,12M10,12C14,12 13,6.4 17.6,6.4M10,17.6H17.6', O, 1.5),
  ),
  ct_cables:
    line('M2,19.6C8,19.6 8,6 16,6', D, 6.4, 'stroke-linecap="butt"') +
    line('M16,6H22M15.6,4.4L21,1.8M15.6,7.6L21,10.6', O, 1.9) +
    rect(11.6, 14, 11, 8.4, '#fff', D, 1, 1) +
    line('M13.6,16.8H20.4M13.6,19.6H18', B, 1.4),
  ct_easy:
    rect(2, 3, 20, 18, L, D, 1.4, 1.1) +
    rect(4.6, 5.6, 9.4, 8.6, '#1e2530', '', 0.5) +
    line('M6.2,8.4H12.4M6.2,11.4H10.4', '#5fe07f', 1.4) +
    [16.4, 19.4].map(x => [7.4, 11.4].map(y => dot(x, y, 1, D)).join('')).join('') +
    [5.4, 9, 12.6, 16.2, 19.4].map(x => dot(x, 17.8, 1.1, O)).join(''),
  ct_plclink:
    rect(1.6, 10.4, 11.4, 11, L, D, 1.2, 1.1) +
    rect(3.8, 12.6, 7, 4.4, '#1e2530', '', 0.4) +
    line('M13,15.6H18V9.4', G, 2) +
    shape('M14.6,4H21.4V9.4H14.6Z', G, GREEN[3]) +
    line('M16.4,1V4M19.6,1V4', G, 1.7),
  ct_labels:
    shape('M2,6H14.6L21.6,12L14.6,18H2Z', '#fff', D, 1.1) +
    dot(16.4, 12, 1.5, D) +
    line('M5,10H12M5,14H10', B, 1.7),
  ct_export: rect(4, 10, 16, 12, '#fff', D, 1, 1) + line('M12,16V5', B, 2.4) + shape('M12,.8L7.4,7H16.6Z', B),
  ct_import:
    rect(4, 10, 16, 12, '#fff', D, 1, 1) + line('M12,1.4V12', G, 2.4) + shape('M12,17.6L7.4,11.4H16.6Z', G),
  ct_print:
    rect(6, 2, 12, 7, '#fff', D, 0.3, 1) +
    rect(2, 8, 20, 9, L, D, 1.4, 1.1) +
    rect(6, 13.4, 12, 8.4, '#fff', D, 0.3, 1) +
    line('M8.4,16.4H15.6M8.4,19H13', B, 1.2) +
    dot(18.8, 11, 1.1, G),

  // ---- running it
  ct_run: go(12, 12, 10),
  ct_pause: dot(12, 12, 10, O) + line('M9,8V16M15,8V16', '#fff', 2.9),
  ct_step: shape('M3.4,4.6V19.4L13.4,12Z', G, GREEN[3]) + line('M17.6,5V19', G, 3.2),
  ct_simreset: line('M5.4,7A9,9 0 1 1 3,13', R, 2.5) + shape('M2,2.6L9.8,4.8L4.4,10.4Z', R),
  ct_tags:
    shape('M2,3.4H11.6L21.6,13.2L13,21.8L2,11.6Z', L, D, 1.2) +
    dot(6.4, 7.6, 1.7, D) +
    line('M9.6,12L13,15.4M12.6,9L16.4,12.8', B, 1.7),
  ct_trend:
    rect(2, 3, 20, 18, '#fff', D, 1, 1) +
    line('M5,16.6L9,9L12.4,13L18.8,5.8', B, 1.9) +
    line('M5,11H8V17H13V11H18.8', O, 1.5),
  ct_meter:
    rect(3.6, 1.6, 16.8, 20.8, '#f5c542', D, 2, 1.1) +
    rect(6, 4, 12, 6, '#1e2530', '', 0.6) +
    line('M8,8.2L12.6,5.6', '#5fe07f', 1.6) +
    dot(12, 16, 4, '#fff', D, 1) +
    line('M12,16L14,13.4', R, 1.7),
  ct_trouble:
    dot(10, 10, 7.4, '#fff', D, 1.8) +
    '<path d="M15.6,15.6L21.6,21.6" stroke-width="3"/>' +
    shape('M11.4,4.8L6.6,11H9.6L8.6,15.4L13.6,9H10.6Z', '#f5c542', YELLOW[3]),
  ct_newfb:
    '<path d="M1,8.4H5M1,15.6H5M17,12H21" stroke-width="1.6"/>' +
    rect(5, 3.4, 12, 17.2, '#fff', B, 1.5, 1.7) +
    mark('M0,-2.8V2.8M-2.8,0H2.8', GREEN, 17.8, 17.8, 5),
  ct_fbc:
    '<path d="M1,8.4H4M1,15.6H4M20,12H23" stroke-width="1.6"/>' +
    rect(4, 3.4, 16, 17.2, '#fff', B, 1.5, 1.7) +
    word('FB', 12, 15.4, 9.4, B),
  ct_rowins:
    '<path d="M2,4.6H22M2,19.4H22" stroke-width="1.6"/>' +
    line('M2,12H14', B, 2.2) +
    line('M18.6,8.4V15.6M15,12H22.2', G, 2.2),
  ct_rowdel:
    '<path d="M2,4.6H22M2,19.4H22" stroke-width="1.6"/>' +
    line('M2,12H13', B, 2.2) +
    line('M16,9L21.6,15M21.6,9L16,15', R, 2.2),
  ...Object.fromEntries([
    ...INSTRUCTIONS.map(([id, s, , c]) => [id, block(s, c)]),
    ...COILS.map(([id, s, c]) => [id, lettered(s, c)]),
  ]),
};
