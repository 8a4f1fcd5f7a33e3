// Bent sheets. The sheet is steel, the flange, hem or bend that a command makes is orange; bend lines are dashed.
import {
  seg,
  shape,
  line,
  dash,
  face,
  rim,
  box,
  arrow,
  plus,
  rect,
  text,
  STEEL,
  ORANGE,
  RED,
  GHOST,
  SKETCH,
  AID,
} from './helpers.js';

/**
 * SIDE fills just entries 1 and 3, the two that bent also hands to rim; given to bent as a
 * palette, it would leave the faces without a fill. BUTT is raw attribute text: flat stroke ends
 * let steel and orange meet without one running into the other.
 */
const [, , , E] = STEEL,
  [, O1, O2, EO] = ORANGE,
  SIDE = [undefined, '#9fc0e0', undefined, E],
  BUTT = 'stroke-linecap="butt"';
// A thin sheet of the profile (x, z), as wide as the picture; the corners of the profile are its bends.
const bent = (pts, pal = STEEL, w = 6) =>
  pts
    .slice(1)
    .map((b, i) => {
      // The first point was sliced off, so index i in the full list is the point before b. Four
      // points give three faces, and a single point gives none.
      const a = pts[i];
      // A stretch that rises more than it runs takes pal[2], any other pal[0]. In hem, the step
      // from (6.6, -1.6) to (7.4, -0.2) rises 1.4 over 0.8 and counts as upright.
      return face(
        [
          [a[0], -w, a[1]],
          [b[0], -w, b[1]],
          [b[0], w, b[1]],
          [a[0], w, a[1]],
        ],
        Math.abs(b[1] - a[1]) > Math.abs(b[0] - a[0]) ? pal[2] : pal[0],
        pal[3],
      );
    })
    .join('') + rim(seg(...pts.map(([x, z]) => [x, w, z])), [undefined, pal[1], undefined, pal[3]], 1.2);
// Where a bend lies against the line it was asked for: a profile from the side.
const place =
  (x, more = '') =>
  () =>
    rim('M1.6,19H' + (x - 3), SIDE, 3.6, BUTT) +
    rim(`M${x - 3},19A3,3 0 0 0 ${x},16V3`, ORANGE, 3.6, BUTT) +
    dash('M15,1V23', SKETCH, 1.5, '2.6 1.6') +
    more;

/**
 * The entries made with place() call it while this object is built and keep the function it
 * returns, so place must be defined above. Its x is where the upright ends up, against a dashed
 * line fixed at 15: 12.4 falls short of it, 17.6 goes past.
 */
export const SHEETMETAL = {
  // The steel ends at -8 + 13 = 5, where the orange flange begins.
  flange: () => box(-8, -6.4, -4.4, 13, 12.8, 1.4) + box(5, -6.4, -4.4, 1.4, 12.8, 8, ORANGE),
  // Both profiles contain the point (0, -1.4) and use the same half width, so the orange continues
  // the steel without a step.
  contourflange: () =>
    bent(
      [
        [-7.6, 5],
        [-7.6, -1.4],
        [0, -1.4],
      ],
      STEEL,
      5.6,
    ) +
    bent(
      [
        [0, -1.4],
        [0, -5.6],
        [7.4, -5.6],
      ],
      ORANGE,
      5.6,
    ),
  loftedflange: () =>
    shape('M2,19.8L7.2,5.2A5,2.1 0 0 0 16.8,5.2L22,19.8L12,23Z', 'url(#O)', EO) +
    line('M12,7.4V22.6M8.6,6.8L6.8,20.8M15.4,6.8L17.2,20.8', EO, 0.8) +
    `<ellipse cx="12" cy="5" rx="4.9" ry="2.2" fill="#22303f" stroke="${EO}" stroke-width=".6"/>`,
  hem: () =>
    bent([
      [-7.6, -1.6],
      [6.6, -1.6],
    ]) +
    bent(
      [
        [6.6, -1.6],
        [7.4, -0.2],
        [6.6, 1.2],
        [0, 1.2],
      ],
      ORANGE,
    ),
  // The arc rises from 19.4 to 8.2, which is twice its radius of 5.6, so it is a full half turn.
  hemopen: () =>
    rim('M2,19.4H16', SIDE, 3.4, BUTT) + rim('M16,19.4A5.6,5.6 0 0 0 16,8.2H7', ORANGE, 3.4, BUTT),
  bend: () =>
    face(
      [
        [-7, -6, 5],
        [-7, 6, 5],
        [-1, 6, -2.4],
        [-1, -6, -2.4],
      ],
      'url(#T)',
      E,
    ) +
    face(
      [
        [-1, -6, -2.4],
        [7, -6, -2.4],
        [7, 6, -2.4],
        [-1, 6, -2.4],
      ],
      'url(#L)',
      E,
    ) +
    rim(seg([-7, 6, 5], [-1, 6, -2.4], [7, 6, -2.4]), SIDE, 1.2) +
    rim(seg([-1, -6, -2.4], [-1, 6, -2.4]), ORANGE, 2),
  // Does not go through place(): the corner is square and the dashed line stands at 15.4.
  flangeout: () =>
    rim('M1.6,19H14.4', SIDE, 3.6, BUTT) +
    rim('M14.4,19H18V3', ORANGE, 3.6, BUTT) +
    dash('M15.4,1V23', SKETCH, 1.5, '2.6 1.6'),
  bendin: place(12.4),
  bendout: place(17.6),
  bendadj: place(20.8),
  bendtan: place(15, line('M15,16H21', SKETCH, 1.4)),
  bendcenter: place(17, shape('M14.2,11.4L10.4,9V13.8ZM19.8,11.4L23.4,9V13.8Z', SKETCH)),
  // The boxes leave a gap from -1 to 1. The red line zigzags inside it at z 0, just above their
  // tops at -0.2.
  rip: () =>
    box(-6.8, -6.4, -1.8, 5.8, 12.8, 1.6) +
    box(1, -6.4, -1.8, 5.8, 12.8, 1.6) +
    rim(seg([0, -8, 0], [0, -4.6, 0], [-1, -1.6, 0], [1, 1.4, 0], [0, 4.4, 0], [0, 8.4, 0]), RED, 1.5),
  seam: () =>
    bent([
      [-7.4, -2.6],
      [0, -2.6],
      [0, 3],
      [-2.6, 3],
    ]) +
    bent(
      [
        [1.2, 3.6],
        [1.2, -2.6],
        [7.4, -2.6],
      ],
      ORANGE,
    ),
  // The dashed frame stands on the sheet's top, -4.6 + 1.2 = -3.4, at x -1.6 where the orange part
  // starts, and so marks the upright position.
  unfold: () =>
    box(-7.6, -6, -4.6, 6, 12, 1.2) +
    box(-1.6, -6, -4.6, 8.8, 12, 1.2, ORANGE) +
    dash(seg([-1.6, 6, -3.4], [-1.6, 6, 5], [-1.6, -6, 5], [-1.6, -6, -3.4]), AID, 1.4) +
    rim('M13.4,4.6C17.6,4.8 19.4,7 19.6,9.4', ORANGE, 1.8) +
    shape('M19.8,14.4L16.2,9H23Z', 'url(#O)', EO),
  // The ghost's top, -3.8 + 1.2 = -2.6, is the height of the steel profile drawn over it.
  refold: () =>
    box(-7.6, -6, -3.8, 14.4, 12, 1.2, [GHOST[0], GHOST[1], GHOST[2], GHOST[3]]) +
    bent([
      [-7.6, -2.6],
      [-1, -2.6],
    ]) +
    bent(
      [
        [-1, -2.6],
        [-1, 6],
      ],
      ORANGE,
    ) +
    rim('M20.6,15.6C21.6,11.4 20.6,8 17.6,6.6', ORANGE, 1.7) +
    shape('M14,5.2L19.6,3.4L18.2,9.6Z', 'url(#O)', EO),
  converttosm: () =>
    box(-7.8, -7, -1.6, 8, 8, 7, GHOST) +
    rim('M9.6,7.4H14.2', ORANGE, 1.8) +
    bent(
      [
        [-1.4, 3.6],
        [-1.4, -4],
        [7.4, -4],
      ],
      ORANGE,
      5,
    ) +
    plus(),
  // The dashed square runs through the inner corners of the cross, 7.6 and 16.4, so its sides are
  // the bend lines.
  flatpattern: () =>
    shape('M7.6,2H16.4V7.6H22V16.4H16.4V22H7.6V16.4H2V7.6H7.6Z', 'url(#T)', E) +
    dash('M7.6,7.6H16.4V16.4H7.6Z', O2, 1.5, '2.2 1.4'),
  smrules: () =>
    bent(
      [
        [-7.4, 3.4],
        [-7.4, -3],
        [1.6, -3],
      ],
      STEEL,
      4.6,
    ) +
    rect(12.6, 11.4, 10.4, 10.6, '#fff', E, 1) +
    line('M14.8,14.4H20.8M14.8,17H20.8M14.8,19.6H18.6', O2, 1.3),
  flatten: () =>
    shape(
      'M2.4,8.4C6,1 10,11.4 13.4,6S20,3.2 21.6,5.4L18,11C15,8 13.4,13 10.4,12.4S5.4,9 2.4,8.4Z',
      'url(#C)',
      E,
    ) +
    face(
      [
        [-6, -6, -4],
        [6, -6, -4],
        [6, 6, -4],
        [-6, 6, -4],
      ],
      O1,
      EO,
    ) +
    arrow([12, 10.4], [12, 17.6], { w: 1.8, head: 2.8 }),
  // The same blank is written out again in exportflatdwg, so a change to its outline or bend lines
  // has to be made in both.
  exportflat: () =>
    shape('M5.4,1.4H13V4.8H17V10.6H13V14H5.4V10.6H1.4V4.8H5.4Z', 'url(#T)', E) +
    dash('M5.4,4.8H13V10.6H5.4Z', O2, 1.2, '1.8 1.2') +
    rect(3.4, 14.6, 19.2, 8, '#2f8be0', '', 1) +
    text('DXF', 13, 21.2, 7.2, '#fff'),
  exportflatdwg: () =>
    shape('M5.4,1.4H13V4.8H17V10.6H13V14H5.4V10.6H1.4V4.8H5.4Z', 'url(#T)', E) +
    dash('M5.4,4.8H13V10.6H5.4Z', O2, 1.2, '1.8 1.2') +
    rect(3.4, 14.6, 19.2, 8, '#e5801f', '', 1) +
    text('DWG', 13, 21.2, 6.6, '#fff'),
};
