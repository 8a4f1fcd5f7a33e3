// Components against each other, and the planes, axes and points that help to build them. A joint is violet, what is made orange.
import {
  P,
  to,
  seg,
  shape,
  line,
  face,
  dot,
  rim,
  box,
  block,
  plate,
  cyl,
  arrow,
  put,
  rect,
  pin,
  gear,
  cross,
  STEEL,
  ORANGE,
  WHITE,
  VIOLET,
  RED,
  BLUE,
  GHOST,
  HOLE,
} from './helpers.js';

const [, , , E] = STEEL,
  [, O1, , EO] = ORANGE,
  SIDE = [undefined, '#9fc0e0', undefined, E],
  AMBER = 'rgba(247,162,74,.88)';
const axis = (a, b) =>
  line(to([a, b]), EO, 3.4) + line(to([a, b]), O1, 2.1, 'stroke-dasharray="4.6 1.5 1.4 1.5"');
const hinge = (x, y, s = 1) =>
  put(
    x,
    y,
    s,
    rim('M0,0H9', SIDE, 4.6) +
      rim('M0,0L5.6,-8.6', ORANGE, 4.6) +
      dot(0, 0, 3.6, 'url(#V)', VIOLET[3]) +
      dot(0, 0, 1.2, '#fff'),
  );
const blue = (d, w = 2) => rim(d, BLUE, w);
const columns =
  rect(1.6, 3, 13, 18, '#fff', E, 1) +
  rect(1.6, 3, 13, 4.6, BLUE[2], BLUE[3], 1) +
  line('M2,12H14.2M2,16.6H14.2', '#7d97b3', 0.9);

export const ASSEMBLE = {
  asbuilt: () =>
    box(-7.8, -2.6, -4.4, 7.2, 7.2, 7) +
    box(0.2, -5.8, -4.4, 7.2, 7.2, 7, ORANGE) +
    dot(12, 13.4, 3.5, 'url(#V)', VIOLET[3]) +
    dot(12, 13.4, 1.2, '#fff'),
  dupjoints: () => hinge(4.6, 12) + hinge(12.4, 20.4),
  constrain: () =>
    box(-7.6, -6, -4.6, 5.6, 12, 8) +
    box(2, -6, -4.6, 5.6, 12, 8, ORANGE) +
    arrow([4, 4.8], [10.4, 4.8], { w: 1.9, head: 2.7, pal: [VIOLET[1], VIOLET[1], undefined, VIOLET[3]] }) +
    arrow([20.4, 4.8], [14, 4.8], { w: 1.9, head: 2.7, pal: [VIOLET[1], VIOLET[1], undefined, VIOLET[3]] }),
  alignc: () =>
    rect(2, 9.4, 8.4, 10.4, 'url(#L)', E, 0.5) +
    rect(13.6, 9.4, 8.4, 6, O1, EO, 0.5) +
    rim('M.8,7.4H23.2', VIOLET, 1.8),
  anglec: () =>
    rim('M3,19.6H21', SIDE, 4.2) +
    rim('M3.6,18.6L15,4.4', ORANGE, 4.2) +
    line('M13.6,16.4A11,11 0 0 0 10.8,11', VIOLET[1], 2),
  centerc: () =>
    dot(12, 12, 10, 'url(#L)', E) +
    dot(12, 12, 5.6, 'url(#O)', EO) +
    line('M12,.8V23.2M.8,12H23.2', VIOLET[3], 2.2) +
    line('M12,.8V23.2M.8,12H23.2', '#c7a6ff', 1.1),
  tangentc: () =>
    rect(1.4, 17.4, 21.2, 4.8, 'url(#L)', E, 0.5) +
    dot(12, 9, 7.6, 'url(#O)', EO) +
    rim('M6,16.9H18', VIOLET, 1.5),
  widthc: () =>
    shape('M1.6,3.4H6.4V16.4H17.6V3.4H22.4V21.4H1.6Z', 'url(#L)', E) +
    rect(9.2, 5.4, 5.6, 8.4, O1, EO, 0.4) +
    line('M6.8,9.6H9M15,9.6H17.2', VIOLET[1], 2) +
    line('M12,1.2V22.8', VIOLET[1], 1.2, 'stroke-dasharray="2 1.4"'),
  pathmate: () =>
    rim('M2.4,18C6,4 12,24 21.6,6', SIDE, 2) +
    dot(11.4, 13.6, 4.6, 'url(#V)', VIOLET[3]) +
    dot(10, 12.2, 1.3, '#e9dcff'),
  drive: () =>
    hinge(6.4, 18.8, 1.3) +
    rim('M13.8,4A12,12 0 0 1 20.6,11.4', VIOLET, 1.7) +
    shape('M21.6,16.6L17.8,11.8L23.6,10.8Z', VIOLET[1], VIOLET[3]),
  motionlink: () => gear(7.8, 14.6, 7.4, 9) + gear(17.6, 7, 5.8, 7, ORANGE),
  motionstudy: () =>
    rect(2, 3, 20, 18, '#fff', E, 1) +
    line('M5,5.6V18H19.6', E, 1.3) +
    line('M5.4,15C8,15 8.6,7.4 11.6,7.4S15,14 19,10', VIOLET[1], 2.1) +
    pin(11.6, 7.4, 2),
  contactsets: () =>
    box(-7.8, -4.6, -4, 7.6, 9.2, 8) +
    face(
      [
        [0, -4.6, 4],
        [0, 4.6, 4],
        [0, 4.6, -4],
        [0, -4.6, -4],
      ],
      RED[1],
      RED[3],
    ) +
    box(0.8, -4.6, -4, 7.4, 9.2, 4) +
    rim(seg([0.2, 4.6, 4.2], [0.2, 4.6, -4.2]), RED, 1),
  allcontact: () =>
    [
      [-7, -7],
      [0.6, -7],
      [-7, 0.6],
      [0.6, 0.6],
    ]
      .map(([x, y]) => box(x, y, -2.4, 6.4, 6.4, 4.6))
      .join('') + rim(seg([0, -7, 2.3], [0, 7, 2.3]) + seg([-7, 0, 2.3], [7, 0, 2.3]), RED, 1.5),
  capture: () =>
    put(-0.6, 2.6, 0.86, block()) +
    rim('M17.4,8.6V15', SIDE, 1.6) +
    dot(17.4, 5.6, 4.4, 'url(#O)', EO) +
    dot(16.2, 4.4, 1.2, '#fff2df'),
  revert: () =>
    box(-0.6, -6.8, -2.6, 7.2, 7.2, 6, GHOST) +
    box(-6.8, -0.4, -3.4, 7.2, 7.2, 6) +
    rim('M19.6,14.2C20,19 16.4,21.4 12.6,20.8', ORANGE, 1.8) +
    shape('M19.2,8.4L22.8,13.6L16.4,14.4Z', 'url(#O)', EO),
  insconfig: () =>
    put(-1, -1.6, 0.76, block(WHITE)) +
    [15.6, 20.4]
      .map((y, i) => rim(`M7.4,${y}H22`, SIDE, 1.2) + dot(i ? 12 : 18, y, 2.5, BLUE[2], BLUE[3]))
      .join('') +
    arrow([20, 1.2], [20, 10.4], { w: 1.8, head: 2.7 }),
  cfgparam: () =>
    columns +
    line('M22,6.4C18.8,5.6 18.4,9 17.8,13S16.6,22 13,21.4M14.4,12.4H21.4', EO, 3.6) +
    line('M22,6.4C18.8,5.6 18.4,9 17.8,13S16.6,22 13,21.4M14.4,12.4H21.4', O1, 2.2),
  cfgfeature: () =>
    columns + box(-6, -6, -3.5, 12, 12, 9, ORANGE, { ox: 16.4, oy: 15.2, s: 0.6 }) + cross(16.4, 15, 3.6, 2),
  cfgappearance: () =>
    columns +
    dot(16, 14.8, 6.4, 'url(#S)', E) +
    shape('M16,8.4A6.4,6.4 0 0 0 16,21.2C18,18 18,11.6 16,8.4Z', 'url(#O)', EO),
  cfgvisible: () =>
    columns +
    shape(
      'M7.4,15C10,10.4 13,9 15.4,9S20.8,10.4 23.4,15C20.8,19.6 17.8,21 15.4,21S10,19.6 7.4,15Z',
      '#fff',
      E,
      1.2,
    ) +
    dot(15.4, 15, 3.4, 'url(#O)', EO) +
    dot(15.4, 15, 1.3, HOLE),

  // ---- construct: what it is built from is blue or steel, the plane, axis or point orange
  angplane: () =>
    plate(-4, 'url(#L)', E, 0.6, 6.6) +
    face(
      [
        [-6.6, 6.6, -4],
        [6.6, 6.6, -4],
        [6.6, 0, 5.6],
        [-6.6, 0, 5.6],
      ],
      AMBER,
      EO,
    ) +
    blue(seg([-6.6, 6.6, -4], [6.6, 6.6, -4]), 1.9),
  tanplane: () =>
    cyl(0, 0, -6.4, 5, 10) +
    face(
      [
        [5.4, -8, -6.4],
        [5.4, 6, -6.4],
        [5.4, 6, 4],
        [5.4, -8, 4],
      ],
      AMBER,
      EO,
    ),
  perpplane: () =>
    line('M3,3L12,12', BLUE[3], 3.6) +
    line('M3,3L12,12', BLUE[1], 2.2) +
    shape('M6.6,14.6L15.4,2.6L20.2,10.2L11.4,22.4Z', AMBER, EO) +
    rim('M13.2,12.6L21.6,20.8', BLUE, 2.2),
  plane2e: () =>
    face(
      [
        [-6.8, -6.4, 0],
        [6.8, -6.4, 0],
        [6.8, 6.4, 0],
        [-6.8, 6.4, 0],
      ],
      AMBER,
      EO,
    ) + blue(seg([-6.8, -6.4], [6.8, -6.4]) + seg([-6.8, 6.4], [6.8, 6.4]), 2.1),
  plane3p: () =>
    face(
      [
        [-6.8, -6.8, 0],
        [6.8, -6.8, 0],
        [6.8, 6.8, 0],
        [-6.8, 6.8, 0],
      ],
      AMBER,
      EO,
    ) +
    [
      [-4.6, -4.6],
      [5.4, -3],
      [-2, 5],
    ]
      .map(([x, y]) => dot(...P(x, y), 2.4, '#fff', BLUE[3], 1.3))
      .join(''),
  planepath: () =>
    blue('M2.4,20C6,20 8,17 10.4,13.6') +
    shape('M6.2,5.6L15.6,9.8V21.2L6.2,17Z', AMBER, EO) +
    blue('M11.2,13C14,7.4 17,4.4 21.6,4'),
  axiscyl: () => cyl(0, 0, -5.4, 6, 8.6) + axis([12, 12.6], [12, 0.8]),
  axisperp: () =>
    plate(-3.6, 'url(#L)', E, 0.6, 7) +
    rim(seg([0, 2, -3.6], [2, 2, -3.6], [2, 0, -3.6]), BLUE, 1) +
    axis([12, 16.4], [12, 0.9]),
  axis2pl: () =>
    face(
      [
        [-7, 0, -4.4],
        [0, 0, -4.4],
        [0, 0, 5],
        [-7, 0, 5],
      ],
      'url(#L)',
      E,
    ) +
    face(
      [
        [0, -7, -4.4],
        [0, 0, -4.4],
        [0, 0, 5],
        [0, -7, 5],
      ],
      'url(#R)',
      E,
    ) +
    axis([12, 21.4], [12, 2]) +
    face(
      [
        [0, 0.6, -4.4],
        [0, 7, -4.4],
        [0, 7, 5],
        [0, 0.6, 5],
      ],
      'url(#R)',
      E,
    ) +
    face(
      [
        [0.6, 0, -4.4],
        [7, 0, -4.4],
        [7, 0, 5],
        [0.6, 0, 5],
      ],
      'url(#L)',
      E,
    ),
  axis2pt: () =>
    axis([2.4, 20.8], [21.6, 3.2]) +
    [
      [7, 16.6],
      [17, 7.4],
    ]
      .map(([x, y]) => dot(x, y, 2.7, '#fff', BLUE[3], 1.4))
      .join(''),
  axisedge: () => box(-5.4, -6.6, -5.4, 10.8, 10.8, 8.4) + axis(P(-9.2, 4.2, 3), P(9.4, 4.2, 3)),
  ptvertex: () => put(0, 1, 0.94, block()) + pin(...P(6, 6, 4.2), 3.6),
  pt2e: () => blue('M2.6,18.4L21.4,7.6M5,4.4L17.4,21') + pin(11.8, 13.2, 3.8),
  pt3pl: () =>
    face(
      [
        [-6.6, -6.6, -4],
        [6.6, -6.6, -4],
        [6.6, 6.6, -4],
        [-6.6, 6.6, -4],
      ],
      'url(#T)',
      E,
    ) +
    face(
      [
        [-6.6, -6.6, -4],
        [-6.6, 6.6, -4],
        [-6.6, 6.6, 5],
        [-6.6, -6.6, 5],
      ],
      'url(#R)',
      E,
    ) +
    face(
      [
        [-6.6, -6.6, -4],
        [6.6, -6.6, -4],
        [6.6, -6.6, 5],
        [-6.6, -6.6, 5],
      ],
      'url(#L)',
      E,
    ) +
    pin(...P(-6.6, -6.6, -4), 3.6),
  ptcenter: () => cyl(0, 0, -3.8, 7.4, 4) + pin(12, 12.8, 3.6),
  ptedgepl: () =>
    blue('M12,23V13') + plate(0, 'rgba(169,198,227,.92)', E, 0.6, 7.4) + blue('M12,13V1') + pin(12, 13, 3.6),
  ptpath: () => blue('M2.4,19C5,5 14,22 21.6,5') + pin(12.2, 13, 3.8),
};
