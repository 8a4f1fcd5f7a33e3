// What a dimension measures.
import { toDegrees } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { crs, dot, len, sub, unit } from '../../../base/vec2';
import {
  distPtLine,
  getPt,
  type LineEntity,
  lineDir,
  lineLineInf,
  type SketchConstraint,
  type SketchEntity,
  type SketchPointRef,
} from '../../../engine/sketchcore';
import { farEnd } from '../edit';
import type { Sketch } from '../sketch-editor';

const curves = ({ refs }: Pick<SketchConstraint, 'refs'>, ents: SketchEntity[]) =>
  refs.map(r => ents.find(e => e.id === r.e)) as any[];

/** The size that the geometry has now, in millimetres or degrees. */
export function currentValue(s: Pick<Sketch, 'ents'>, dim: Omit<SketchConstraint, 'id'>): number {
  const [first, second] = curves(dim as SketchConstraint, s.ents);
  switch (dim.t) {
    case 'len':
      return len(lineDir(first));
    case 'dist': {
      const [x, y] = sub(getPt(s.ents, dim.refs[1])!, getPt(s.ents, dim.refs[0])!);
      return dim.mode === 'h' ? Math.abs(x) : dim.mode === 'v' ? Math.abs(y) : Math.hypot(x, y);
    }
    case 'pldist':
      return Math.abs(distPtLine(getPt(s.ents, dim.refs[0])!, second));
    case 'diam':
      return 2 * first.r;
    case 'rad':
      return first.r;
    case 'offset':
      return first.t === 'line' ? Math.abs(distPtLine(first.a, second)) : Math.abs(first.r - second.r);
    case 'angle': {
      const [u, v] = [lineDir(first), lineDir(second)];
      const degrees = toDegrees(Math.atan2(Math.abs(crs(u, v)), dot(u, v)));
      return dim.sup ? 180 - degrees : degrees;
    }
    default:
      return 0;
  }
}

/**
 * Whether the distance of two points is measured along x, along y or straight, for a label at `m`:
 * pulled up or down it is the one along x, to the side the one along y, square to the points the straight one.
 */
export function distMode(s: Pick<Sketch, 'ents'>, refs: SketchPointRef[], m: Vec2): 'h' | 'v' | 'a' {
  const [p, q] = refs.map(r => getPt(s.ents, r)!);
  const d = sub(q, p);
  if (Math.abs(d[1]) < 1e-6) return 'h';
  if (Math.abs(d[0]) < 1e-6) return 'v';
  const [ex, ey] = [0, 1].map(i => Math.max(0, Math.min(p[i], q[i]) - m[i], m[i] - Math.max(p[i], q[i])));
  const t = dot(sub(m, p), d) / dot(d, d);
  if ((!ex && !ey) || (ex && ey && t >= 0 && t <= 1)) return 'a';
  return ey >= ex ? 'h' : 'v';
}

/**
 * Whether an angle with its label at `m` is the supplement of the one between the directions of the
 * lines. The label lies in the sector that is measured; across from it the angle is the same.
 */
export function isSupplement([l1, l2]: LineEntity[], m: Vec2): boolean {
  const x = lineLineInf(l1.a, l1.b, l2.a, l2.b);
  if (!x) return false;
  const rays = [l1, l2].map(l => unit(sub(farEnd(l, x), x)));
  const w = sub(m, x);
  const turn = Math.sign(crs(rays[0], rays[1]));
  const sides = [crs(rays[0], w) * turn, crs(w, rays[1]) * turn];
  const inside = sides.every(v => v >= 0) || sides.every(v => v <= 0);
  const along = [l1, l2].map((l, i) => dot(lineDir(l), rays[i]) > 0);
  return (along[0] === along[1]) !== inside;
}
