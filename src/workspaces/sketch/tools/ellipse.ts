import type { Vec2 } from '../../../base/vec';
import { dist, len, sub } from '../../../base/vec2';
import { distPtLine, type EllipseEntity, nid } from '../../../engine/sketchcore';
import { ref, snapTies } from '../shapes';
import { addShapeTool, TINY } from './place';

/** One half-axis ends at `end`; `ry` is the other. */
function ellipse(c: Vec2, end: Vec2, ry: number): EllipseEntity {
  const [x, y] = sub(end, c);
  return { id: nid(), t: 'ellipse', c: [...c], rx: len([x, y]), ry, rot: Math.atan2(y, x) };
}

const aside = (c: Vec2, end: Vec2, p: Vec2) => Math.abs(distPtLine(p, { a: c, b: end }));

addShapeTool('ellipse', {
  clicks: 3,
  make(_s, [first, { p: end }, { p }]) {
    const made = ellipse(first.p, end, aside(first.p, end, p));
    if (made.rx < TINY || made.ry < TINY) return null;
    return { ents: [made], cons: snapTies(first, ref(made, 'c')) };
  },
  preview: (_s, [c, end], p) => [
    // Too flat, it would not show.
    ellipse(c, end ?? p, Math.max(end ? aside(c, end, p) : dist(p, c) / 2, 1e-3)),
  ],
});
