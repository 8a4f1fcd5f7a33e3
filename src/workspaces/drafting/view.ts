// Which part of the drawing is on the canvas, and how large.
import { type Box2, boxOf } from '../../base/box2';
import { clamp } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import type { Matrix } from '../../engine/draft/matrix';
import { sizeOf } from '../../engine/draft/strokes';

const limited = (scale: number) => clamp(scale, 1e-6, 1e6);

export class View {
  /** The drawing's point in the middle of the canvas, and pixels per unit. */
  cx = 50;
  cy = 50;
  s = 4;
  width = 800;
  height = 600;
  /** Pixels at the left edge that the browser panel covers. */
  covered = () => 0;

  /** From the drawing to the canvas. */
  matrix(): Matrix {
    const { s } = this;
    return [s, 0, 0, -s, this.width / 2 - this.cx * s, this.height / 2 + this.cy * s];
  }

  toScreen([x, y]: Vec2): Vec2 {
    return [this.width / 2 + (x - this.cx) * this.s, this.height / 2 - (y - this.cy) * this.s];
  }

  toWorld([x, y]: Vec2): Vec2 {
    return [this.cx + (x - this.width / 2) / this.s, this.cy - (y - this.height / 2) / this.s];
  }

  window(): Box2 {
    return boxOf([this.toWorld([0, 0]), this.toWorld([this.width, this.height])]);
  }

  /** The smallest of 1, 2 or 5 times a power of ten that is longer than 12 pixels. */
  gridStep(): number {
    const decade = 10 ** Math.floor(Math.log10(12 / this.s));
    return decade * ([2, 5].find(step => 12 / this.s / decade < step) ?? 10);
  }

  /** Moves the view so that a point of the drawing lies under a point of the canvas. */
  put(p: Vec2, at: Vec2): void {
    const there = this.toWorld(at);
    this.cx += p[0] - there[0];
    this.cy += p[1] - there[1];
  }

  zoomAt(factor: number, at: Vec2): void {
    const p = this.toWorld(at);
    this.s = limited(this.s * factor);
    this.put(p, at);
  }

  /** Into the part that neither the browser nor the command line covers. */
  fitBox(box: Box2, fill: number): void {
    const left = this.width > 700 ? clamp(this.covered(), 0, 0.4 * this.width) : 0;
    const clear = [this.width - left, this.height - Math.min(0.4 * this.height, 96)];
    this.s = limited(fill * Math.min(...sizeOf(box).map((size, axis) => clear[axis] / Math.max(1e-9, size))));
    this.put([(box[0] + box[2]) / 2, (box[1] + box[3]) / 2], [left + clear[0] / 2, clear[1] / 2]);
  }

  fitExtents(box: Box2): void {
    if (Math.max(...sizeOf(box)) < 1e-9) this.fitBox(boxOf([[box[0], box[1]]], 50), 0.9);
    else this.fitBox(box, 0.88);
  }
}
