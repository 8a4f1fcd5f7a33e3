// Flat pictures of workspaces, of plain constraints, and of everything that has a picture with depth: there the shading is taken out.
import { shape, line, dot, rect, ring, text, gear, box } from './helpers.js';

/**
 * Holds finished SVG strings in PLAIN and offers flatten, which turns the markup of a shaded
 * picture into a flat one. The PLAIN entries are built once while the module loads and are values,
 * not functions to call. Both ways draw on the same few colours: PLAIN uses them directly, and
 * flatten looks them up in SHADES in place of paint references. Some paths in PLAIN name no stroke
 * or fill and take these from the element they are placed in.
 */
const B = '#2f8be0',
  O = '#f39a3d',
  G = '#3aa757',
  R = '#e5484d',
  L = '#cdd4dc',
  M = '#aeb7c2',
  D = '#4b535d',
  Y = '#eab308';
/**
 * GREY has four entries with the dark edge colour last, at index 3, the place where other pictures
 * read their edge colour too. The text from word asks for no stroke, so that letters do not take
 * over an outline set further out; passing more replaces the bold weight but keeps this.
 */
const GREY = [L, M, '#8e99a7', D],
  word = (s, x, y, size, c, more = 'font-weight="bold"') => text(s, x, y, size, c, more + ' stroke="none"');
/**
 * The hills are placed by fractions of w and h, so they scale with the frame, and the 0.6 inset
 * keeps them off its edge. For image(2, 4, 20, 16) the line climbs to 9.2,10.4, dips to 14,15.2
 * and rises again to 16.8,12.64.
 */
const image = (x, y, w, h) =>
  rect(x, y, w, h, '#a9d4f7', D, 0.8, 1) +
  shape(
    `M${x + 0.6},${y + h - 0.6}L${x + w * 0.36},${y + h * 0.4}L${x + w * 0.6},${y + h * 0.7}L${x + w * 0.74},${y + h * 0.54}L${x + w - 0.6},${y + h - 1.6}V${y + h - 0.6}Z`,
    G,
  );

/**
 * Within an entry the pieces are painted in the order they are joined. Where a curve needs an
 * outline, as in generative, the same path is drawn twice: 4.4 wide in the dark colour, then 3
 * wide in the light one, which leaves 0.7 showing on either side. Both copies of the path must
 * stay equal.
 */
export const PLAIN = {
  // ---- workspaces
  render:
    dot(12, 12, 9.8, O, '#8a4a10', 0.7) +
    `<path d="M12,2.2A9.8,9.8 0 0 0 12,21.8C8.6,18.4 8.6,5.6 12,2.2Z" fill="#ffd29a" stroke="none"/>` +
    dot(15.4, 7.4, 2, '#fff'),
  animation:
    rect(1.6, 4, 20.8, 16, '#8a5cd6', '#3a2470', 1.4, 0.8) +
    [4.6, 9.6, 14.6, 19.6]
      .map(x => rect(x - 1.1, 5.2, 2.2, 1.9, '#fff') + rect(x - 1.1, 16.9, 2.2, 1.9, '#fff'))
      .join('') +
    shape('M9.6,8.6V15.4L15.6,12Z', '#ffc06e'),
  simulation:
    rect(1.4, 3.4, 3.4, 17.2, D, '', 0.4) +
    [
      ['#f03020', 4.8, 4.6],
      ['#f0e020', 9.4, 4.4],
      ['#20d0a0', 13.8, 4.2],
      ['#2050f0', 18, 4.4],
    ]
      .map(([c, x, w]) => rect(x, 9, w, 6, c))
      .join('') +
    line('M20.2,1.6V6.4', R, 2) +
    shape('M20.2,9L17.2,4.8H23.2Z', R),
  manufacture:
    box(-7, -7, -4.6, 14, 14, 4.6, GREY) +
    shape('M8,1H16V5L14.4,7H9.6L8,5Z', M, D) +
    shape('M9.8,7H14.2V14H9.8Z', O, '#8a4a10') +
    line('M10,12L14,9.4', '#8a4a10', 0.9),
  drawing:
    rect(1.6, 3.4, 20.8, 17.2, '#fff', D, 1, 1) +
    shape('M5,6.6H8V11.6H13V14.4H5Z', L, D, 1.2) +
    line('M5,17.4H13', O, 1.5) +
    rect(15.4, 15, 5.2, 4, B),
  generative:
    line('M4.4,19.4C6,13 9,9 12,4.8C15,9 18,13 19.6,19.4M7.6,14.4C10,12.4 14,12.4 16.4,14.4', D, 4.4) +
    line('M4.4,19.4C6,13 9,9 12,4.8C15,9 18,13 19.6,19.4M7.6,14.4C10,12.4 14,12.4 16.4,14.4', L, 3) +
    [
      [4.4, 19.4],
      [19.6, 19.4],
      [12, 4.8],
    ]
      .map(([x, y]) => dot(x, y, 3.1, G, '#14532a'))
      .join(''),
  incanvas:
    rect(1.6, 3, 20.8, 14.4, '#fff', D, 1.2, 1.2) +
    dot(12, 10.2, 5.2, O, '#8a4a10') +
    dot(10.4, 8.4, 1.5, '#ffe6c8') +
    '<path d="M8,21H16M12,17.6V21" stroke-width="1.8"/>',
  incanvassettings:
    rect(1.6, 3, 20.8, 14.4, '#fff', D, 1.2, 1.2) +
    dot(8.4, 10.2, 4.4, O, '#8a4a10') +
    gear(17, 16.6, 6, 8, [undefined, M, undefined, D]),
  renderimg: image(2, 4, 20, 16) + dot(16, 8.6, 1.9, '#ffd24a'),
  rendergallery: rect(6, 2.4, 16, 12.6, M, D, 0.8, 1) + image(2, 8, 17, 13.4),
  turntable:
    shape('M2,16.6a10,4.4 0 1 0 20,0a10,4.4 0 1 0 -20,0', M, D, 1) +
    dot(12, 10.6, 5.6, O, '#8a4a10') +
    line('M5,18.6Q12,23.6 19,18.6M19,18.6L15.6,18.4M19,18.6L17.8,21.8', Y, 1.6),
  scenesettings:
    rect(2, 12.6, 20, 8.4, M, D, 0.6, 1) +
    dot(12, 12, 5.6, O, '#8a4a10') +
    line('M4.4,1.6L7.6,6.6M12,.8V4M19.6,1.6L16.4,6.6', Y, 2.1),
  texmap:
    `<path d="M12,1.6L21.4,6.8V17.2L12,22.4L2.6,17.2V6.8Z" fill="#fff" stroke="${D}" stroke-width="1"/>` +
    shape(
      'M12,1.6L16.7,4.2L12,6.8L7.3,4.2ZM12,12L7.3,9.4V14.6L12,17.2ZM2.6,12L7.3,14.6V19.8L2.6,17.2ZM16.7,9.4L21.4,6.8V12L16.7,14.6ZM12,17.2L16.7,14.6V19.8L12,22.4Z',
      O,
    ) +
    line('M12,12V22M3,7L12,12L21,7', D, 0.9),

  // ---- modelling and files
  split:
    rect(2, 5, 8, 14, L, D, 0.5, 1) + rect(14, 5, 8, 14, O, '#8a4a10', 0.5, 1) + line('M12,2V22', R, 1.9),
  svg:
    rect(4, 1.6, 16, 20.8, '#fff', D, 1, 1) +
    rect(1.6, 11.4, 20.8, 8.4, O, '', 1) +
    word('SVG', 12, 18, 7.2, '#fff'),
  save:
    rect(2.6, 2.6, 18.8, 18.8, B, '#14548f', 1.4, 1) +
    rect(7, 3, 9.6, 5.8, '#fff') +
    rect(5.6, 12, 12.8, 8.8, '#fff'),
  addins:
    '<path d="M7.4,6.4L2,12L7.4,17.6M16.6,6.4L22,12L16.6,17.6" stroke-width="1.9"/>' +
    line('M13.8,4L10.2,20', O, 2),
  python:
    line('M17.6,7.4A3.4,3.4 0 0 0 14.2,4H9A4,4 0 0 0 9,12H12', B, 4.4) +
    line('M12,12H15A4,4 0 0 1 15,20H5.4', '#f5c542', 4.4) +
    dot(15.6, 4.6, 0.9, '#fff'),
  text: word('T', 12, 19.6, 20.6, B),
  job: '<path d="M2.6,12.75H7L9.5,5.75L14,18.75L16.5,12.75H21.4" stroke-width="1.7"/>',

  // ---- plain constraints
  coincident: line('M4,20L12,11L20,20', B, 1.9) + dot(12, 9.6, 3.6, Y),
  horizontal: line('M3,15H21', B, 2.1) + line('M7,8H17', Y, 2.3),
  parallel: line('M5,20L12,4M12,20L19,4', B, 2.1),
  perpendicular: line('M12,4V19M3.6,19H20.4', B, 2.1) + line('M12,14H17V19', O, 1.5),
  tangent: ring(10, 14, 6.4, B, 2) + line('M4,3L21.4,13.4', O, 2),
  equal: line('M4.6,8.6H19.4M4.6,15.4H19.4', B, 2.6),
  fix:
    `<path d="M7.6,11V8A4.4,4.4 0 0 1 16.4,8V11" stroke="${R}" stroke-width="2.2"/>` +
    rect(4.8, 11, 14.4, 10.4, R, '', 1.4) +
    dot(12, 16.2, 1.8, '#fff'),
};

/**
 * The keys are the ids found in url(#...) fills, and flatten replaces each with its plain colour;
 * a picture using an id made of capitals that is absent here would end up with the fill undefined.
 * Before that, flatten drops the first group of class add, up to the first closing tag after it.
 * Last, it swaps the edge stroke for currentColor by matching the exact text of colour, width and
 * their order, so a helper that writes edges differently would keep its own colour.
 */
const SHADES = {
  T: L,
  L: M,
  R: '#8e99a7',
  C: L,
  S: M,
  O,
  G,
  Y: '#f5c542',
  V: '#8a5cd6',
  RB: '#20d0a0',
  RH: '#20d0a0',
  LG: '#20d0a0',
};
/** The same shapes without shading, outlined in the colour of the text around them. */
export const flatten = picture =>
  `<g stroke="none">${picture
    .replace(/<g class="add">.*?<\/g>/, '')
    .replace(/url\(#([A-Z]+)\)/g, (_, letter) => SHADES[letter])
    .replaceAll('stroke="#2f4a66" stroke-width="0.6"', 'stroke="currentColor"')}</g>`;
