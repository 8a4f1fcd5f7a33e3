// Function blocks with their pins, sequential charts, operator screens, virtual machines and breaker panels. Flat.
import {
  chip,
  escaped,
  shape,
  line,
  dot,
  rect,
  ring,
  text,
  mark,
  gear,
  cross,
  GREEN,
  YELLOW,
} from './helpers.js';

const B = '#2f8be0',
  O = '#f39a3d',
  G = '#3aa757',
  R = '#e5484d',
  D = '#4b535d',
  L = '#cdd4dc',
  M = '#aeb7c2',
  SCREEN = '#1e2530';
const word = (s, x, y, size, c, more = 'font-weight="bold"') =>
    text(s, x, y, size, c, more + ' stroke="none"'),
  mono = `font-weight="bold" style="font-family:Consolas,'DejaVu Sans Mono','Liberation Mono',monospace"`;
const pins = '<path d="M.8,8H5M.8,16H5M19,12H23.2" stroke-width="1.7"/>',
  body = c => rect(5, 2.6, 14, 18.8, '#fff', c, 1.4, 1.7);
const fb = (s, c) =>
  pins +
  body(c) +
  word(escaped(s), 12, 12 + [undefined, 4.2, 3, 2.3][s.length], [undefined, 12.4, 8.8, 6.4][s.length], c);
const drawn = (d, c) => pins + body(c) + line(d, c, 2);
// A star marks the second of a pair, which small pictures show in reverse.
const LABELLED = [
  ['#d97c22', 'and:& or:≥1* xor:=1 gt:> ge:≥* lt:< le:≤* eq:= ne:≠*'],
  ['#8a5cd6', 'sr:SR rs:RS* ctu:CTU ctd:CTD*'],
  ['#2f8be0', 'ton:TON tof:TOF* tp:TP'],
  ['#3aa757', 'add:+ sub:−* mul:× div:÷* sel:SEL limit:LIM* min:MIN max:MAX*'],
].flatMap(([c, list]) =>
  list.split(' ').map(row => {
    const [, id, label, star] = /^(\w+):([^*]+)(\*)?$/.exec(row);
    return [`fb_${id}`, label, !!star, c];
  }),
);
const screen = (inner, fill = SCREEN) => rect(1.6, 3, 20.8, 18, fill, D, 1.6, 1.2) + inner,
  plusMark = mark('M0,-2.8V2.8M-2.8,0H2.8', GREEN, 17.8, 17.8, 5);
const step = (x, y, c = B, w = 11, h = 6.4) => rect(x, y, w, h, '#fff', c, 0.6, 1.7),
  belt = rect(1.6, 14, 20.8, 6, L, D, 3, 1.2) + [5, 12, 19].map(x => dot(x, 17, 1.7, D)).join('');
const breaker = (x, y, w = 6, h = 16, on = O) =>
  rect(x, y, w, h, L, D, 0.8, 1) +
  rect(x + 1.2, y + h * 0.2, w - 2.4, h * 0.5, '#343c47', '', 0.4) +
  rect(x + w / 2 - 1.3, y + h * 0.26, 2.6, h * 0.38, on, '', 0.4);
const cabinet = (inner = '') =>
  rect(4, 1.6, 16, 20.8, L, D, 1, 1.2) +
  [4.6, 9.2, 13.8]
    .map(
      (y, i) =>
        rect(6.4, y, 4.8, 3.4, '#343c47', '', 0.4) +
        rect(12.8, y, 4.8, 3.4, i === 1 ? O : '#343c47', '', 0.4),
    )
    .join('') +
  inner;

export const BLOCKS_SMALL = Object.fromEntries(
  LABELLED.map(([id, s, reverse, c]) => [id, chip(s, c, reverse)]),
);
export const BLOCKS = {
  ...Object.fromEntries(LABELLED.map(([id, s, , c]) => [id, fb(s, c)])),
  fb_new: pins + body(B) + plusMark,
  fb_not:
    '<path d="M.8,12H5M22,12H23.4" stroke-width="1.7"/>' +
    rect(5, 2.6, 12, 18.8, '#fff', '#d97c22', 1.4, 1.7) +
    word('1', 11, 16.2, 12.4, '#d97c22') +
    ring(19.4, 12, 2.2, '#d97c22', 1.7),
  fb_rtrig: drawn('M8,16.6H12V7H16M9.6,11.4L12,8.6L14.4,11.4', '#8a5cd6'),
  fb_ftrig: drawn('M8,7H12V16.6H16M9.6,12.2L12,15L14.4,12.2', '#8a5cd6'),
  fb_in:
    '<path d="M16,12H23" stroke-width="1.7"/>' +
    shape('M1.6,6.4H12L17,12L12,17.6H1.6Z', '#fff', B, 1.7) +
    line('M4.6,12H11', B, 1.9),
  fb_out:
    '<path d="M1,12H8" stroke-width="1.7"/>' +
    shape('M7,6.4H17.4L22.4,12L17.4,17.6H7Z', '#fff', O, 1.7) +
    line('M10.4,12H16.4', O, 1.9),
  fb_const:
    '<path d="M17,12H23" stroke-width="1.7"/>' +
    rect(2, 5, 15, 14, '#fff', D, 1.4, 1.6) +
    word('42', 9.5, 15.6, 9.8, D),
  fb_logic: pins + body('#d97c22') + word('&amp;', 12, 16.2, 12, '#d97c22'),
  fb_timer: pins + body(B) + ring(12, 12, 4.6, B, 1.6) + line('M12,9.4V12L13.8,13.2', B, 1.5),
  fb_compare: drawn('M15,7.4L9,11L15,14.6M9,17.6H15', '#d97c22'),
  fb_math: drawn('M12,5.6V11.4M9.1,8.5H14.9M9.1,16H14.9', G),
  sf_new:
    step(6.4, 2.6) +
    step(6.4, 15) +
    '<path d="M12,9V15" stroke-width="1.6"/>' +
    line('M8.6,12H15.4', O, 2.1) +
    plusMark,
  sf_step:
    '<path d="M12,1V6M12,18V23" stroke-width="1.6"/>' +
    rect(4, 6, 16, 12, '#fff', B, 0.8, 1.8) +
    line('M7,10.4H13M7,13.8H11', O, 1.7),
  sf_edit:
    '<path d="M9,1V5M9,17V23" stroke-width="1.6"/>' +
    rect(2, 5, 14, 12, '#fff', B, 0.8, 1.8) +
    shape('M10.6,19.8L11.6,16L19.4,8.2L22.2,11L14.4,18.8Z', '#f5c542', YELLOW[3]),

  // ---- operator screens
  hm_screen: screen(
    rect(4.4, 6, 6.4, 4.4, B, '', 0.8) + dot(17, 8.2, 2.4, G) + line('M5,14H19M5,17.4H14', M, 1.6),
  ),
  hm_button: rect(2, 6, 20, 12, B, '#14548f', 3, 1) + line('M7,12H17', '#fff', 2.3),
  hm_sw: rect(2, 6.4, 20, 11.2, G, '#14532a', 5.6, 1) + dot(16.4, 12, 4, '#fff'),
  hm_slider:
    '<path d="M2,12H22" stroke-width="3"/>' + line('M2,12H10', B, 3) + dot(12, 12, 5, '#fff', B, 1.9),
  hm_entry:
    rect(2, 5, 20, 14, '#fff', B, 1.4, 1.7) + word('12', 10, 16, 11, D, mono) + line('M17.6,8V16', O, 1.7),
  hm_lamp: dot(12, 12, 9.6, D) + dot(12, 12, 7.4, G) + dot(9.6, 9.4, 2.1, '#c9f5d3'),
  hm_value: screen(word('42.0', 12, 15.2, 8.2, '#5fe07f', mono)),
  hm_gauge:
    dot(12, 12, 10, SCREEN, D, 1.2) +
    line('M5.6,16A7.4,7.4 0 1 1 18.4,16', G, 2.5) +
    line('M17.2,6.8A7.4,7.4 0 0 1 18.4,16', R, 2.5) +
    line('M12,13L15.6,8.6', '#fff', 1.9),
  hm_bar:
    rect(6, 2, 12, 20, SCREEN, D, 1.2, 1.2) +
    rect(8, 10, 8, 10, B, '', 0.4) +
    line('M8,6H10.4M8,14H10.4', '#fff', 1.1),
  hm_motor:
    rect(2, 6, 14, 12, G, '#14532a', 1.4, 1) +
    line('M5.6,6.4V17.6M9,6.4V17.6M12.4,6.4V17.6', '#14532a', 1) +
    rect(16, 10, 6, 4, L, D, 0.4, 0.9) +
    rect(4, 18, 10, 2.6, D),
  hm_valve:
    '<path d="M1,15H4M20,15H23" stroke-width="2"/>' +
    shape('M4,9.4V20.6L12,15ZM20,9.4V20.6L12,15Z', G, '#14532a', 1) +
    line('M12,15V7', D, 1.9) +
    rect(7.6, 3, 8.8, 4, O, '#8a4a10', 1),
  hm_alarms: screen(
    shape('M7.4,6L11.4,13H3.4Z', '#f5c542') +
      line('M13.4,9H19.4', '#fff', 1.6) +
      rect(4, 14.6, 16, 4, R, '', 0.5),
  ),
  hm_trend: screen(line('M4.4,16L8.4,9.4L12.4,13.4L19.4,6.6', '#5fe07f', 2)),
  hm_label: word('T', 12, 18.8, 19, B) + '<path d="M3,22H21" stroke-width="1.4" stroke-dasharray="2.4 1.8"/>',
  hm_nav: screen('', '#fff') + line('M5.4,12H14', B, 2.7) + shape('M19.4,12L12.6,6.8V17.2Z', B),

  // ---- virtual machines
  mc_challenges:
    shape('M6,2.4H18V9A6,6 0 0 1 6,9Z', '#f5c542', YELLOW[3], 1) +
    line('M6,4.6H2.4C2.4,8.6 4,10 6.4,10M18,4.6H21.6C21.6,8.6 20,10 17.6,10', '#b8902f', 1.8) +
    rect(10.4, 14.6, 3.2, 4, '#cf9f24') +
    rect(6.6, 18.4, 10.8, 3.4, '#f5c542', YELLOW[3], 0.6, 1),
  mc_new:
    belt + rect(4, 5.4, 7, 8, O, '#8a4a10', 0.4, 1) + mark('M0,-2.8V2.8M-2.8,0H2.8', GREEN, 17.6, 6.4, 5),
  mc_check:
    rect(3, 2, 14, 20, '#fff', D, 1, 1) +
    line('M6,7H14M6,11H14M6,15H10', B, 1.5) +
    mark('M-2.6,.2L-.8,2.2L2.8,-2', GREEN),
  mc_example:
    belt +
    rect(3, 5.4, 6.6, 8, O, '#8a4a10', 0.4, 1) +
    dot(17.4, 7.4, 5.6, G) +
    shape('M15.8,4.6V10.2L20.2,7.4Z', '#fff'),
  mc_parts:
    gear(8.4, 8.4, 7, 8, [undefined, M, undefined, D]) +
    rect(11.6, 13, 10.8, 8.6, '#fff', B, 1, 1.5) +
    line('M14,16H20M14,18.8H18', O, 1.4),
  mc_faults:
    belt +
    rect(3, 5.4, 6.6, 8, O, '#8a4a10', 0.4, 1) +
    shape('M17,1.4L23,12H11Z', '#f5c542', YELLOW[3]) +
    line('M17,5.2V8.4M17,10.1V10.3', '#3d2d02', 1.8),

  // ---- breaker panels
  pn_new: cabinet() + plusMark,
  pn_dup:
    rect(2, 1.8, 12.6, 16, M, D, 1, 1.2) +
    rect(8.4, 6.4, 13, 16, L, D, 1, 1.2) +
    [9.4, 13.8].map(y => rect(10.6, y, 3.4, 3, '#343c47') + rect(15.6, y, 3.4, 3, O)).join(''),
  pn_rename: cabinet() + shape('M11.6,22L12.6,18L19.4,11.2L22.4,14.2L15.6,21Z', '#f5c542', YELLOW[3]),
  pn_delete: cabinet() + cross(17.4, 17.4, 3.9, 2.4),
  pn_add1: breaker(8.6, 3, 6.8, 18),
  pn_add2: breaker(4.4, 3, 6.8, 18) + breaker(12.8, 3, 6.8, 18),
  pn_add3: breaker(1, 3, 6.4, 18) + breaker(8.8, 3, 6.4, 18) + breaker(16.6, 3, 6.4, 18),
  pn_sched:
    rect(2, 3, 20, 18, '#fff', D, 1, 1) +
    rect(2, 3, 20, 4.6, B, '', 1) +
    line('M2.6,12H21.4M2.6,16.6H21.4M12,8V20.6', M, 1.2) +
    rect(4, 9, 2.4, 1.8, O) +
    rect(14, 13.4, 2.4, 1.8, O),
  pn_layout: cabinet(),
  pn_print:
    rect(6, 2, 12, 7, '#fff', D, 0.3, 1) +
    rect(2, 8, 20, 9, L, D, 1.4, 1.1) +
    rect(6, 13.4, 12, 8.4, '#fff', D, 0.3, 1) +
    line('M8.4,16.4H15.6M8.4,19H13', O, 1.2),
};
