// Drafting: drawn geometry is blue, what a command adds or measures orange, the rest in the colour of the theme. Flat.
import { shape, line, dot, rect, ring, text, gear, mark, GREEN, YELLOW } from './helpers.js';

const B = '#2f8be0',
  O = '#f39a3d',
  D = '#4b535d',
  R = '#e5484d',
  L = '#cdd4dc';
const geo = (d, w = 1.8) => line(d, B, w),
  made = (d, w = 1.7) => line(d, O, w),
  aid = (d, more = '') => `<path d="${d}" stroke-width="1.3" ${more}/>`,
  grip = (...p) => p.map(([x, y]) => rect(x - 1.5, y - 1.5, 3, 3, '#fff', D, 0, 0.7)).join('');
const word = (s, x, y, size, c = B) => text(s, x, y, size, c, 'font-weight="bold" stroke="none"'),
  head = (x, y, a) =>
    `<path d="M0,0L-4.4,-2.2V2.2Z" transform="translate(${x} ${y}) rotate(${a})" fill="${O}" stroke="none"/>`;
const span = (x, X, y) => made(`M${x + 2},${y}H${X - 2}`) + head(x, y, 180) + head(X, y, 0),
  cross4 = [
    [12, 1, -90],
    [23, 12, 0],
    [12, 23, 90],
    [1, 12, 180],
  ]
    .map(([x, y, a]) => head(x, y, a))
    .join('');
const file = (s, c) =>
    rect(5, 1.6, 14, 20.8, '#fff', D, 1, 1) +
    rect(2, 11.6, 20, 8, c, '', 1) +
    word(s, 12, 17.9, 6.8, '#fff') +
    line('M8,5H16M8,8H13', D, 1.2),
  dashed = 'stroke-dasharray="2.4 1.8"';

export const DRAFTING = {
  df_line: geo('M4,20L20,4') + grip([4, 20], [20, 4]),
  df_pline: geo('M3,19L8,7L14,15L21,5') + grip([3, 19], [8, 7], [14, 15], [21, 5]),
  df_rect: geo('M3,6H21V18H3Z') + grip([3, 18], [21, 6]),
  df_polygon: geo('M12,2.6L21,9.2L17.6,19.8H6.4L3,9.2Z') + grip([12, 12]),
  df_circle: ring(12, 12, 9, B, 1.8) + grip([12, 12]),
  df_arc: geo('M3,18A10,10 0 0 1 21,18') + grip([3, 18], [12, 8.6], [21, 18]),
  df_ellipse:
    `<ellipse cx="12" cy="12" rx="10" ry="6" stroke="${B}" stroke-width="1.8"/>` + grip([12, 12], [22, 12]),
  df_spline: geo('M3,18C6,0 10,4 12,12S18,24 21,6') + grip([3, 18], [12, 12], [21, 6]),
  df_point: aid('M12,3V21M3,12H21') + dot(12, 12, 3.4, O),
  df_hatch: geo('M3,4H21V20H3Z') + made('M3.6,12L11.4,4.4M3.6,19.4L19,4.6M11,19.6L20.4,10.6', 1.5),

  df_move: rect(8, 8, 8, 8, 'none', B, 0, 1.8) + made('M12,7V4M12,17V20M7,12H4M17,12H20') + cross4,
  df_copy: aid('M3,3H14V14H3Z', dashed) + geo('M9.6,9.6H21V21H9.6Z', 2),
  df_rotate: geo('M5,15L12,19L16,12L9,8Z') + made('M9,3.4A9.4,9.4 0 0 1 21,12') + head(21, 15.4, 92),
  df_scale: aid('M3,12.4H11.6V21H3') + geo('M3,3H21V21H3Z') + made('M11.6,12.4L16.6,7.4') + head(19, 5, -45),
  df_mirror: geo('M9,5V19L2.6,19Z') + aid('M12,2V22', dashed) + made('M15,5V19L21.4,19Z'),
  df_stretch:
    geo('M3,6H13V18H3Z') +
    `<path d="M13,6H20V18H13" stroke="${O}" stroke-width="1.7" stroke-dasharray="2.4 1.8"/>` +
    made('M8,12H18') +
    head(22, 12, 0),
  df_array: [3, 9.6, 16.2]
    .map((x, i) =>
      [3, 9.6, 16.2].map((y, j) => rect(x, y, 4.6, 4.6, 'none', i || j ? B : O, 0, 1.7)).join(''),
    )
    .join(''),
  df_trim:
    geo('M3,15H9M15,3V21') +
    `<path d="M10,15H21" stroke="${R}" stroke-width="1.8" stroke-dasharray="2 1.7"/>` +
    line('M17.4,6L22,10.6M22,6L17.4,10.6', R, 1.9),
  df_extend: geo('M3,12H10M20,3V21') + made('M10,12H16') + head(19, 12, 0),
  df_offset: geo('M3,21V11A8,8 0 0 1 11,3H21') + made('M9,21V14A5,5 0 0 1 14,9H21'),
  df_fillet: geo('M4,21V14M14,4H21') + made('M4,14A10,10 0 0 1 14,4', 2.1) + aid('M4,10V4H10', dashed),
  df_chamfer: geo('M4,21V14M14,4H21') + made('M4,14L14,4', 2.1) + aid('M4,10V4H10', dashed),
  df_join: geo('M2,17L9.4,9.6M14.6,9.6L22,17') + dot(12, 7, 3, O) + made('M9.6,9.4L12,7L14.4,9.4'),
  df_explode:
    geo('M3,9V3H9M15,3H21V9M21,15V21H15M9,21H3V15') +
    made('M9.4,9.4L7,7M14.6,9.4L17,7M9.4,14.6L7,17M14.6,14.6L17,17', 1.9),
  df_erase:
    geo('M2,20.6H22', 1.5) +
    shape('M4,13L12.4,4.6L20.4,10L12,18.4H7.4Z', '#f7b7b9', '#d9534f', 1.2) +
    line('M8.2,8.8L16.2,14.2', '#d9534f', 1.2),

  df_mtext: word('A', 7.6, 14, 14) + aid('M15,5H22M15,9H22M15,13H20M2,18H22M2,21.4H16'),
  df_text: word('A', 12, 19.4, 20),
  df_textedit:
    word('A', 8.6, 17, 16.6) +
    shape('M11.4,21.6L12.4,17.6L19.2,10.8L22.2,13.8L15.4,20.6Z', '#f5c542', YELLOW[3]),
  df_dimlin: geo('M4,21H20', 2) + aid('M4,17V5M20,17V5') + span(4, 20, 9),
  df_dimali: geo('M3,13L15,21', 2) + `<g transform="rotate(33.7 12 10)">${span(3.4, 21, 9)}</g>`,
  df_dimrad:
    geo('M3,20A17,17 0 0 1 20,3') +
    made('M20,20L10.4,10.4') +
    head(8.2, 8.2, 225) +
    word('R', 18.6, 13, 9, O),
  df_dimdia:
    ring(12, 12, 9.2, B, 1.8) + made('M7.4,16.6L16.6,7.4') + head(18.5, 5.5, -45) + head(5.5, 18.5, 135),
  df_dimang: geo('M3,20H21M3,20L16,5') + made('M15.4,18A12,12 0 0 0 12,11', 1.9) + head(15.4, 20, 85),
  df_leader: made('M8,16L13,7H21') + head(5.4, 20.6, 119) + aid('M14,11H21'),
  df_dimstyle:
    aid('M4,3V12M20,3V12') + span(4, 20, 6.4) + gear(15.6, 16.6, 6, 8, [undefined, L, undefined, D]),

  df_layers:
    shape('M12,2.4L22,7.6L12,12.8L2,7.6Z', B) +
    line('M2,12L12,17.2L22,12', O, 2) +
    '<path d="M2,16.4L12,21.6L22,16.4" stroke-width="1.9"/>',
  df_props:
    rect(3, 2.6, 18, 18.8, '#fff', D, 1, 1) +
    line('M6,7H9M6,12H9M6,17H9', O, 1.9) +
    line('M11.6,7H18M11.6,12H18M11.6,17H16', B, 1.7),
  df_match:
    geo('M2.4,21H13', 2.4) +
    shape('M12.4,13.4L19,2.6L22,4.4L15.6,15.2Z', O, '#8a4a10') +
    shape('M11,12.6L16.6,16L13.4,20.4L7.6,17Z', L, D, 1),
  df_units:
    '<path d="M2,8H22V16H2Z" stroke-width="1.5"/>' + geo('M6,8.6V12M10,8.6V13.4M14,8.6V12M18,8.6V13.4', 1.6),
  df_ltscale:
    geo('M2,5H22') +
    `<path d="M2,12H22" stroke="${B}" stroke-width="1.9" stroke-dasharray="3 2"/><path d="M2,19H22" stroke="${O}" stroke-width="1.9" stroke-dasharray="7 3.4"/>`,
  df_block: geo('M3,3H21V21H3Z') + geo('M7,16L11,8L15,16Z', 1.6) + dot(3.4, 20.6, 2.5, O),
  df_insert:
    geo('M3,10H15V21H3Z') +
    geo('M6.4,18L9,13L11.6,18Z', 1.4) +
    made('M20,2.6L14.4,8.2', 2) +
    head(12.6, 10, 135),
  df_dist: grip([4, 17], [20, 17]) + span(4, 20, 9) + aid('M4,15V5M20,15V5'),
  df_area:
    shape('M4,6L15,3L21,13L14,21L3,17Z', 'rgba(243,154,61,.4)', O, 1.8) +
    grip([4, 6], [15, 3], [21, 13], [14, 21], [3, 17]),
  df_list: rect(3, 2.6, 18, 18.8, '#fff', D, 1, 1) + line('M6,7H18M6,10.4H18M6,13.8H18M6,17.2H13', B, 1.6),
  df_zoomext:
    '<path d="M2.6,8V2.6H8M16,2.6H21.4V8M21.4,16V21.4H16M8,21.4H2.6V16" stroke-width="1.8"/>' +
    geo('M7,15L12,7L17,15Z', 2),

  df_new:
    rect(4.6, 2, 14.8, 20, '#fff', D, 1, 1) +
    geo('M8,16V8H16') +
    mark('M0,-2.8V2.8M-2.8,0H2.8', GREEN, 17.8, 17.8, 5),
  df_open:
    shape('M1.8,4.4H8L10,6.6H20V9.6H22.4L19,20H1.8Z', '#f3c86b', '#b8902f', 1) +
    word('DWG', 11, 17.2, 6.4, '#3d2d02'),
  df_save:
    rect(2.6, 2.6, 18.8, 18.8, B, '#14548f', 1.4, 1) +
    rect(7, 3, 9.6, 5.4, '#fff') +
    rect(4.6, 11.4, 14.8, 9, '#fff') +
    word('DWG', 12, 18.3, 6.4, D),
  df_dxf: file('DXF', B),
  df_pdf: file('PDF', R),
  df_svg: file('SVG', '#2f9e48'),
  df_tosketch:
    geo('M2,3.4H10V11H2Z') +
    made('M13,5.6H18V8.4') +
    head(18, 13.4, 90) +
    shape('M14,12.6L22.6,17.4L14,22.2L5.4,17.4Z', 'rgba(47,139,224,.35)', B, 1.7),
};
