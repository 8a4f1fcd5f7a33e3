// Rectangles parallel to the axes, for finding quickly what cannot meet.
import type { Vec2 } from './vec';

export type Box2 = [x0: number, y0: number, x1: number, y1: number];

export const boxesMeet = (a: Box2, b: Box2): boolean =>
  a[0] <= b[2] && b[0] <= a[2] && a[1] <= b[3] && b[1] <= a[3];

export const boxAround = (boxes: Box2[], grow = 0): Box2 =>
  boxOf(
    boxes.flatMap(([x0, y0, x1, y1]): Vec2[] => [
      [x0, y0],
      [x1, y1],
    ]),
    grow,
  );

/** The extent of the points `from` to `to`, grown on all sides. */
export function boxOf(pts: Vec2[], grow = 0, from = 0, to = pts.length - 1): Box2 {
  const box: Box2 = [Infinity, Infinity, -Infinity, -Infinity];
  for (let i = from; i <= to; i++) {
    const [x, y] = pts[i];
    if (x < box[0]) box[0] = x;
    if (y < box[1]) box[1] = y;
    if (x > box[2]) box[2] = x;
    if (y > box[3]) box[3] = y;
  }
  return [box[0] - grow, box[1] - grow, box[2] + grow, box[3] + grow];
}
