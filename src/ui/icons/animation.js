// Storyboards are violet frames; what moves is orange.
import {
  shape,
  line,
  dash,
  dot,
  rim,
  arrow,
  put,
  rect,
  cross,
  plus,
  box,
  block,
  STEEL,
  ORANGE,
  BLUE,
  VIOLET,
  GHOST,
  YELLOW,
  AID,
} from './helpers.js';

const [, , , EO] = ORANGE,
  [, , , EV] = VIOLET;
const frame = (inner = shape('M9.6,8V16L16.4,12Z', 'url(#O)', EO)) =>
  rect(1.6, 3.4, 20.8, 17.2, 'url(#V)', EV, 1.4) +
  [4, 8, 12, 16, 20].map(x => rect(x - 1, 4.6, 2, 1.8, '#fff') + rect(x - 1, 17.6, 2, 1.8, '#fff')).join('') +
  inner;
const piece = (oy, pal, s = 0.62, ox = 12) => box(-6, -6, -1.6, 12, 12, 3.6, pal, { ox, oy, s });

export const ANIMATION = {
  anim_newboard: () => frame() + plus(),
  anim_renameboard: () =>
    frame('') +
    shape('M5.4,19.4L7,13.2L17.8,2.4L22.4,7L11.6,17.8Z', 'url(#Y)', YELLOW[3]) +
    shape('M5.4,19.4L7,13.2L11.6,17.8Z', '#fff', YELLOW[3]),
  anim_deleteboard: () => frame('') + cross(12, 12, 4.4, 2.6),
  anim_transform: () =>
    box(-6, -6, -3.5, 12, 12, 9, GHOST, { ox: 7.2, oy: 15.4, s: 0.62 }) +
    box(-6, -6, -3.5, 12, 12, 9, ORANGE, { ox: 16, oy: 10, s: 0.66 }) +
    rim('M3.6,7.6C4.4,4 7,2.6 9,2.8', BLUE, 1.6),
  anim_restore: () =>
    put(-0.4, 2.8, 0.84, block()) +
    rim('M19.4,17C22,12 20,6 14.6,4.6', ORANGE, 1.9) +
    shape('M8.8,4.4L15.2,.8L15.4,8.2Z', 'url(#O)', EO),
  anim_autoexplode: () => piece(18.6, STEEL) + dash('M12,2V17', AID, 1.4) + piece(5.6, ORANGE),
  anim_autoexplodeall: () => piece(20, STEEL, 0.56) + piece(12.4, ORANGE, 0.56) + piece(4.6, STEEL, 0.56),
  anim_manualexplode: () =>
    piece(17.6, STEEL, 0.74, 10) +
    piece(8, ORANGE, 0.6, 9) +
    arrow([19.4, 16], [19.4, 2], { w: 2.2, head: 3.2 }),
  anim_callout: () =>
    shape('M2,2.8H22V15.4H12.4L6.4,21.8V15.4H2Z', '#fff', EV, 1.2) +
    line('M5.6,7.2H18.4M5.6,11H14.6', '#7d55d6', 1.9),
  anim_view: () =>
    rect(1.6, 7, 14, 11.6, 'url(#V)', EV, 1.6) +
    shape('M15.6,11.4L22.4,7.6V18L15.6,14.2Z', '#7d55d6', EV) +
    dot(8.6, 12.8, 3.4, '#fff', EV) +
    dot(8.6, 12.8, 1.5, 'url(#O)'),
  anim_publish: () =>
    put(-0.8, 4.2, 0.82, frame()) +
    arrow([18.6, 13], [18.6, 0.8], { w: 2.4, head: 3.5, pal: [BLUE[1], BLUE[2], undefined, BLUE[3]] }),
  anim_publishframes: () =>
    [0, 1, 2].map(i => rect(7.4 - i * 2.8, 2 + i * 4, 14, 10.6, '#fff', EV, 1)).join('') +
    rect(3.4, 11.6, 10.8, 7.4, '#a9d4f7') +
    shape('M3.4,19L7.2,14.4L9.8,17L11.4,15.4L14.2,19Z', '#2f9e48'),
};
