// Which part of the sheet is seen: the point (wx, wy) lies at the pixel (x + k·wx, y − k·wy).
import { type Box2, boxOf } from '../../../base/box2';
import { clamp } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { brdPartBox, partBox } from '../../../engine/elec/hits';
import { boardOutline } from '../../../engine/elec/placement';
import type { ElectronicsDocument } from '../../../engine/elec/types';
import { wheelZoom } from '../../../ui/sheet-pointer';
import type { Mode } from './tools';

const around =
  (r: number) =>
  ({ x, y }: { x: number; y: number }): Vec2[] => [
    [x - r, y - r],
    [x + r, y + r],
  ];

const cornersOf = ([x0, y0, x1, y1]: Box2): Vec2[] => [
  [x0, y0],
  [x1, y1],
];

export class View {
  x = 300;
  y = 300;
  k = 6;
  width = 0;
  height = 0;
  /** Pixels at the left that the tree lies over. */
  covered = 0;

  toWorld([px, py]: Vec2): Vec2 {
    return [(px - this.x) / this.k, (this.y - py) / this.k];
  }

  get area(): Box2 {
    return boxOf([this.toWorld([0, 0]), this.toWorld([this.width, this.height])]);
  }

  private pin([wx, wy]: Vec2, [px, py]: Vec2, k: number): void {
    Object.assign(this, { x: px - wx * k, y: py + wy * k, k });
  }

  /** The point under the pointer stays there. `direction` −1 zooms out for a wheel turned towards the user. */
  zoom(pixel: Vec2, deltaY: number, direction = -1): void {
    this.pin(this.toWorld(pixel), pixel, clamp(this.k * wheelZoom(-deltaY * direction), 0.3, 200));
  }

  centre(p: Vec2, leastScale: number): void {
    this.pin(p, [this.width / 2, this.height / 2], Math.max(this.k, leastScale));
  }

  fit({ sch, brd }: ElectronicsDocument, mode: Mode): void {
    const points =
      mode === 'sch'
        ? [
            ...sch.parts.flatMap(part => [...around(12)(part), ...cornersOf(partBox(part))]),
            ...sch.wires.flatMap(wire => [wire.a, wire.b]),
          ]
        : [
            ...boardOutline(brd),
            ...brd.parts.flatMap(part => [...around(6)(part), ...cornersOf(brdPartBox(part))]),
          ];
    const [x0, y0, x1, y1] = points.length ? boxOf(points, 10) : [-70, -50, 70, 50];
    const k = Math.min((this.width - this.covered - 40) / (x1 - x0), (this.height - 120) / (y1 - y0));
    const middle: Vec2 = [(this.width + this.covered) / 2, (this.height - 60) / 2];
    this.pin([(x0 + x1) / 2, (y0 + y1) / 2], middle, clamp(k, 0.5, 60));
  }
}
