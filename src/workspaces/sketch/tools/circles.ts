// Circles by centre, by the ends of a diameter, and through three points; and single points.
import type { Vec2 } from '../../../base/vec';
import { dist, mid } from '../../../base/vec2';
import { type CircleEntity, circle3 } from '../../../engine/sketchcore';
import { radiusTo } from '../live';
import { circle, line, type NewConstraint, point, ref, snapTies, tie } from '../shapes';
import type { SnapResult } from '../types';
import { addShapeTool, TINY } from './place';
import { typedDiameter } from './typed';

/** The points that were clicked stay on the circle. */
const through = (clicks: SnapResult[], e: CircleEntity): NewConstraint[] =>
  clicks.flatMap(click => (click.ref ? [tie('coincident', [click.ref, ref(e)])] : []));

addShapeTool('circle', {
  clicks: 2,
  // The centre is tied to what was clicked, but the second click only sets the size and gets no
  // tie. A radius below TINY makes no shape.
  make(s, [first, click]) {
    const r = radiusTo(s, first.p, click.p);
    if (r < TINY) return null;
    const made = circle(first.p, r);
    return { ents: [made], cons: [...snapTies(first, ref(made, 'c')), ...typedDiameter(s, made)] };
  },
  // Uses the same radius function as the finished circle, so both follow one rule for the size.
  preview: (s, [centre], p) => [circle(centre, radiusTo(s, centre, p))],
});

/**
 * For clicks at (0, 0) and (6, 8) the centre is (3, 4) and the radius 5.
 */
const onDiameter = (a: Vec2, b: Vec2) => circle(mid(a, b), dist(b, a) / 2);

addShapeTool('circle2', {
  clicks: 2,
  make(_s, clicks) {
    const made = onDiameter(clicks[0].p, clicks[1].p);
    return made.r < TINY ? null : { ents: [made], cons: through(clicks, made) };
  },
  preview: (_s, [a], p) => [onDiameter(a, p)],
});

addShapeTool('circle3', {
  clicks: 3,
  make(_s, clicks) {
    const [a, b, c] = clicks.map(({ p }) => p);
    const found = circle3(a, b, c);
    // Three points in a row have no circle through them, so nothing is made.
    if (!found) return null;
    const made = circle(found.c, found.r);
    return { ents: [made], cons: through(clicks, made) };
  },
  preview(_s, [a, b], p) {
    // After one click there is no circle to show yet, so a line leads to the pointer.
    if (!b) return [line(a, p)];
    const found = circle3(a, b, p);
    return found ? [circle(found.c, found.r)] : [];
  },
});

addShapeTool('skpoint', {
  clicks: 1,
  // A single click is enough, so there is no preview between clicks.
  make(_s, [click]) {
    const made = point(click.p);
    return { ents: [made], cons: snapTies(click, ref(made, 'p')) };
  },
});
