// Copies curves through a map of the plane: moved, turned, mirrored.
import { plainCopy } from '../../../base/plain-copy';
import type { Vec2 } from '../../../base/vec';
import { add, dot, mul, polar, sub, unit } from '../../../base/vec2';
import { arcPts } from '../curves';
import { nid, POINT_KEYS } from '../points';
import type { SketchEntity } from '../types';

export type PointMap = (p: Vec2) => Vec2;

/** Mirrors across the line through two points. */
export function reflectFn(a: Vec2, b: Vec2): PointMap {
  const d = unit(sub(b, a));
  return p => {
    const w = sub(p, a);
    return add(a, sub(mul(d, 2 * dot(d, w)), w));
  };
}

/** Turns counter-clockwise. */
export function rotateFn(c: Vec2, angle: number): PointMap {
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  return p => {
    const [x, y] = sub(p, c);
    return add(c, [x * cos - y * sin, x * sin + y * cos]);
  };
}

/** The copy of a curve under `map`, with a new id. `mirror` tells that the map turns shapes over. Sizes stay. */
export function transformEnt<E extends SketchEntity>(original: E, map: PointMap, mirror = false): E {
  const copy: SketchEntity = { ...plainCopy(original), id: nid() };
  const directionAt = (p: Vec2, angle: number) => {
    const [x, y] = sub(map(polar(p, 1, angle)), map(p));
    return Math.atan2(y, x);
  };
  switch (copy.t) {
    case 'arc': {
      const ends = arcPts(copy);
      const c = map(copy.c);
      const [s, e] = [ends.s, ends.e].map(p => {
        const [x, y] = sub(map(p), c);
        return Math.atan2(y, x);
      });
      [copy.a0, copy.a1] = mirror ? [e, s] : [s, e];
      break;
    }
    case 'ellipse':
    case 'polygon':
      copy.rot = directionAt(copy.c, copy.rot ?? 0);
      break;
    case 'text':
      copy.p ??= [0, 0];
      copy.angle = directionAt(copy.p, copy.angle ?? 0);
      if (!mirror) break;
      // Letters are turned over along their line, which then runs the other way.
      copy.angle += Math.PI;
      copy.mirror = !copy.mirror;
      break;
  }
  const record = copy as any;
  for (const k of POINT_KEYS) if (record[k]) record[k] = map(record[k]);
  if (record.pts) record.pts = record.pts.map(([x, y, ...height]: number[]) => [...map([x, y]), ...height]);
  if (copy.t === 'rect') {
    const { a, b } = copy;
    copy.a = [Math.min(a[0], b[0]), Math.min(a[1], b[1])];
    copy.b = [Math.max(a[0], b[0]), Math.max(a[1], b[1])];
  }
  return copy as E;
}

/** About the origin. A text keeps its height. A negative factor also turns by half a turn; radii stay positive. */
export function scaledEnt<E extends SketchEntity>(e: E, factor: number): E {
  const point = (p?: number[]) => p?.map(v => v * factor + 0);
  const entries = Object.entries(e).map(([key, value]) => {
    if (POINT_KEYS.includes(key)) return [key, point(value)];
    if (['r', 'rx', 'ry'].includes(key)) return [key, value * Math.abs(factor)];
    if (factor < 0 && (key === 'a0' || key === 'a1')) return [key, value + Math.PI];
    return [key, key === 'pts' ? value.map(point) : value];
  });
  return Object.fromEntries(entries);
}
