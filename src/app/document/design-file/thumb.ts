import { drawStill } from '../../../viewer/render/stills';
import { A } from '../../state';

const WIDTH = 160;
const HEIGHT = 120;

/** A small picture of the design for the lists of designs; null when none can be made. */
export function makeThumb(): string | null {
  if (!A.viewer) return null;
  try {
    const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
    const ground = canvas.getContext('2d')!;
    // The view is clear where nothing is drawn.
    ground.fillStyle = getComputedStyle(document.getElementById('view')!).backgroundColor;
    ground.fillRect(0, 0, WIDTH, HEIGHT);
    drawStill(A.viewer, canvas, { ssaa: 4, hideHelpers: false, close: true });
    return canvas.toDataURL('image/jpeg', 0.8);
  } catch (error) {
    console.warn('The design is saved without its picture:', error);
    return null;
  }
}
