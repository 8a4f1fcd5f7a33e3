// Regular polygons about a centre, or on one of their sides.
import type { Vec2 } from '../../../base/vec';
import { add, len, mid, mul, perp, sub } from '../../../base/vec2';
import { nid, type PolygonEntity } from '../../../engine/sketchcore';
import { radiusTo } from '../live';
import { circle, construction, makePolygon, ref, snapTies } from '../shapes';
import { addShapeTool, TINY } from './place';
import { typedDiameter } from './typed';

const regular = (c: Vec2, r: number, n: number, rot: number): PolygonEntity => ({
  id: nid(),
  t: 'polygon',
  c,
  r,
  n,
  rot,
});
const angleTo = (c: Vec2, p: Vec2): number => Math.atan2(p[1] - c[1], p[0] - c[0]);

for (const [id, around] of [
  ['polygon', true],
  ['polyin', false],
] as const)
  addShapeTool(id, {
    clicks: 2,
    make(s, [first, click]) {
      const r = radiusTo(s, first.p, click.p);
      if (r < TINY) return null;
      const made = makePolygon(first.p, r, angleTo(first.p, click.p), s.sides, around);
      const ties = [...snapTies(first, ref(made.circle, 'c')), ...typedDiameter(s, made.circle)];
      return { ents: made.ents, cons: [...made.cons, ...ties] };
    },
    preview(s, [centre], p) {
      const r = radiusTo(s, centre, p);
      const half = around ? Math.PI / s.sides : 0;
      return [
        regular(centre, r / Math.cos(half), s.sides, angleTo(centre, p) + half),
        construction(circle(centre, r)),
      ];
    },
  });

/** The polygon to the left of its side from `a` to `b`. */
function onSide(a: Vec2, b: Vec2, n: number): PolygonEntity | null {
  const side = sub(b, a);
  if (len(side) < TINY) return null;
  const half = Math.PI / n;
  const centre = add(mid(a, b), mul(perp(side), 0.5 / Math.tan(half)));
  return regular(centre, len(side) / (2 * Math.sin(half)), n, angleTo(centre, a));
}

addShapeTool('polyedge', {
  clicks: 2,
  make(s, [first, click]) {
    const found = onSide(first.p, click.p, s.sides);
    return found && makePolygon(found.c, found.r, found.rot!, found.n, false);
  },
  preview(s, [a], p) {
    const found = onSide(a, p, s.sides);
    return found ? [found] : [];
  },
});
