// A region that is asked many times whether a point or a move lies in it.
import { type Box2, boxesMeet, boxOf } from '../../../base/box2';
import { inPoly } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { offsetRegion, segmentDistance } from './regions';
import type { Region } from '../types';

/** A path that runs on the rim of a zone must not count as crossing it. */
export const RIM = 0.01;

const side = (a: Vec2, b: Vec2, p: Vec2) => (b[0] - a[0]) * (p[1] - a[1]) - (b[1] - a[1]) * (p[0] - a[0]) > 0;

export class Zone {
  private readonly boxes: Box2[];

  constructor(readonly region: Region) {
    this.boxes = region.map(loop => boxOf(loop));
  }

  has(p: Vec2): boolean {
    const at: Box2 = [p[0], p[1], p[0], p[1]];
    return this.region.filter((loop, i) => boxesMeet(at, this.boxes[i]) && inPoly(p, loop)).length % 2 === 1;
  }

  holds(a: Vec2, b: Vec2): boolean {
    return this.has(a) && this.has(b) && !this.crosses(a, b);
  }

  misses(a: Vec2, b: Vec2): boolean {
    return !this.has(a) && !this.crosses(a, b);
  }

  /** To its rim, from either side. */
  distance([x, y]: Vec2): number {
    let least = Infinity;
    for (const loop of this.region)
      for (let i = 0; i < loop.length; i++)
        least = Math.min(least, segmentDistance(x, y, loop.at(i - 1)!, loop[i]));
    return least;
  }

  private crosses(a: Vec2, b: Vec2): boolean {
    const box = boxOf([a, b]);
    return this.region.some(
      (loop, k) =>
        boxesMeet(box, this.boxes[k]) &&
        loop.some((d, i) => {
          const c = loop.at(i - 1)!;
          return side(a, b, c) !== side(a, b, d) && side(c, d, a) !== side(c, d, b);
        }),
    );
  }
}

/** Where the centre of a tool must not go, to stay `distance` away from a region. */
export const keepOut = (region: Region, distance: number): Zone =>
  new Zone(offsetRegion(region, distance - RIM));
