// Where a sheet lies in the window: sheet point (sx, sy) shows at pixel (x + k·sx, y + k·sy).
import { clamp } from '../../../base/numbers';
import { wheelZoom } from '../../../ui/sheet-pointer';

export interface View {
  x: number;
  y: number;
  k: number;
}
type Size = [width: number, height: number];

/** The tree lies over the left edge; `right` is what the tag window covers. */
export function fitted([W, H]: Size, [w, h]: Size, right: number, whole = false): View {
  const left = whole ? 316 : 300;
  const free = W - left - right;
  const k = clamp(Math.min((free - 40) / w, whole ? (H - 120) / h : Infinity), 0.3, 2.4);
  return { x: left + (free - w * k) / 2, y: whole ? 40 : 14, k };
}

/** The point under the pointer stays where it is. */
export function zoomed({ x, y, k }: View, wheel: number, mx: number, my: number): View {
  const to = clamp(k * wheelZoom(wheel), 0.3, 6);
  return { x: mx - ((mx - x) * to) / k, y: my - ((my - y) * to) / k, k: to };
}
