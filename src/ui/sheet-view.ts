// What the flat editors that lie over the 3D view have in common: where their sheet is in the window, and
// the pointer on it.
//
//   const view = new SheetView({ up: true, zoom: [0.3, 200] });
//   keepFromModel(layer);
//   layer.onpointerdown = event => pick(view.toSheet(pixelIn(layer, event)));
//   layer.onwheel = event => view.zoomAt(pixelIn(layer, event), wheelZoom(event.deltaY));
import { type Box2, boxOf } from '../base/box2';
import { clamp } from '../base/numbers';
import type { Vec2 } from '../base/vec';

type Range = [least: number, most: number];

export interface SheetKind {
  /** Y grows upwards on the sheet. */
  up?: boolean;
  /** Pixels to the unit that the wheel reaches, and a fit. */
  zoom: Range;
  fit?: Range;
}

/** Pixels at the edges of the window that a fit leaves free. */
export interface Covered {
  left?: number;
  top?: number;
  right?: number;
  bottom?: number;
}

/** The sheet's point (sx, sy) shows at the pixel (x + k·sx, y + k·sy), or y − k·sy where y grows upwards. */
export class SheetView {
  x = 0;
  y = 0;
  k = 1;
  /** Of the window, in pixels. */
  width = 0;
  height = 0;

  constructor(
    private readonly kind: SheetKind,
    start: Partial<Pick<SheetView, 'x' | 'y' | 'k' | 'width' | 'height'>> = {},
  ) {
    Object.assign(this, start);
  }

  private get ky(): number {
    return this.kind.up ? -this.k : this.k;
  }

  toSheet([px, py]: Vec2): Vec2 {
    return [(px - this.x) / this.k, (py - this.y) / this.ky];
  }

  toPixel([sx, sy]: Vec2): Vec2 {
    return [this.x + this.k * sx, this.y + this.ky * sy];
  }

  get middle(): Vec2 {
    return [this.width / 2, this.height / 2];
  }

  /** What is seen of the sheet. */
  get area(): Box2 {
    return boxOf([this.toSheet([0, 0]), this.toSheet([this.width, this.height])]);
  }

  /** Brings a point of the sheet to a pixel: a drag holds the point that was pressed. */
  pan([sx, sy]: Vec2, [px, py]: Vec2, k = this.k): void {
    this.k = k;
    this.x = px - k * sx;
    this.y = py - this.ky * sy;
  }

  /** The point under the pointer stays there. */
  zoomAt(pixel: Vec2, factor: number): void {
    this.pan(this.toSheet(pixel), pixel, clamp(this.k * factor, ...this.kind.zoom));
  }

  fit([x0, y0, x1, y1]: Box2, { left = 0, top = 0, right = 0, bottom = 0 }: Covered = {}): void {
    const [width, height] = [this.width - left - right, this.height - top - bottom];
    const scale = Math.min(x1 > x0 ? width / (x1 - x0) : Infinity, y1 > y0 ? height / (y1 - y0) : Infinity);
    this.pan(
      [(x0 + x1) / 2, (y0 + y1) / 2],
      [left + width / 2, top + height / 2],
      clamp(scale, ...(this.kind.fit ?? this.kind.zoom)),
    );
  }
}

/** Where the pointer is, in pixels from the element's upper left corner. */
export function pixelIn(
  element: Element,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): Vec2 {
  const { left, top } = element.getBoundingClientRect();
  return [clientX - left, clientY - top];
}

/** The factor on a sheet's scale: above 1 for a wheel turned away from the user. */
export const wheelZoom = (deltaY: number): number => Math.exp(-0.0015 * deltaY);

/** The 3D view lies beneath the element and must hear nothing of its presses, nor of the events `also`. */
export function keepFromModel(element: Element, ...also: string[]): void {
  for (const type of ['pointerdown', 'dblclick', 'wheel', 'contextmenu', ...also])
    element.addEventListener(type, event => event.stopPropagation());
}
