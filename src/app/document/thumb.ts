import { A } from '../state';

const WIDTH = 160;
const HEIGHT = 120;

/** A small picture of the view for the lists of designs; null when none can be made. */
export function makeThumb(): string | null {
  if (!A.viewer) return null;
  try {
    A.viewer.tick();
    const view: HTMLCanvasElement = A.viewer.renderer.domElement;
    const canvas = document.createElement('canvas');
    canvas.width = WIDTH;
    canvas.height = HEIGHT;
    const c = canvas.getContext('2d')!;
    c.fillStyle = '#2E323F';
    c.fillRect(0, 0, WIDTH, HEIGHT);
    const scale = Math.min(view.width / WIDTH, view.height / HEIGHT);
    const [w, h] = [WIDTH * scale, HEIGHT * scale];
    c.drawImage(view, (view.width - w) / 2, (view.height - h) / 2, w, h, 0, 0, WIDTH, HEIGHT);
    return canvas.toDataURL('image/jpeg', 0.7);
  } catch (error) {
    console.warn('The design is saved without its picture:', error);
    return null;
  }
}
