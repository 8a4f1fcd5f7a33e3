// Rectangles by two corners, by centre and corner, and at an angle by three points.
import type { Vec2 } from '../../../base/vec';
import { add, dist, dot, mul, perp, sub, unit } from '../../../base/vec2';
import { type LineEntity, nid, type RectEntity } from '../../../engine/sketchcore';
import { boxEnd } from '../live';
import {
  construction,
  joined,
  line,
  makeRect,
  type NewConstraint,
  point,
  ref,
  sidesOf,
  snapTies,
  tie,
} from '../shapes';
import type { Making } from '../sketch-editor';
import { addShapeTool, TINY } from './place';
import { typedLength } from './typed';

const hasSize = (a: Vec2, b: Vec2): boolean => Math.abs(b[0] - a[0]) >= TINY && Math.abs(b[1] - a[1]) >= TINY;

/** Typed width and height drive the first two sides. */
const typedSides = (s: Making, sides: LineEntity[]): NewConstraint[] =>
  [0, 1].flatMap(i => typedLength(s, sides[i], i, sides[3].a));

const upright = (a: Vec2, b: Vec2): RectEntity => ({ id: nid(), t: 'rect', a, b });
const across = (centre: Vec2, corner: Vec2): Vec2 => sub(mul(centre, 2), corner);

addShapeTool('rect', {
  clicks: 2,
  make(s, [first, click]) {
    const to = boxEnd(s, first.p, click.p);
    if (!hasSize(first.p, to)) return null;
    const { sides, ents, cons } = makeRect(first.p, to);
    const ties = [...snapTies(first, ref(sides[0], 'a')), ...snapTies(click, ref(sides[2], 'a'))];
    return { ents, cons: [...cons, ...ties, ...typedSides(s, sides)] };
  },
  preview: (s, [from], p) => [upright(from, boxEnd(s, from, p))],
});

addShapeTool('rectc', {
  clicks: 2,
  make(s, [first, click]) {
    const to = boxEnd(s, first.p, click.p, true);
    if (!hasSize(first.p, to)) return null;
    const { sides, ents, cons } = makeRect(across(first.p, to), to);
    const diagonals = [0, 1].map(i => construction(line(sides[i].a, sides[i + 1].b)));
    const middle = point(first.p);
    return {
      ents: [...ents, ...diagonals, middle],
      cons: [
        ...cons,
        ...diagonals.flatMap((diagonal, i) => [
          tie('coincident', [ref(diagonal, 'a'), ref(sides[i], 'a')]),
          tie('coincident', [ref(diagonal, 'b'), ref(sides[i + 2], 'a')]),
        ]),
        tie('midpoint', [ref(middle, 'p'), ref(diagonals[0])]),
        ...snapTies(first, ref(middle, 'p')),
        ...typedSides(s, sides),
      ],
    };
  },
  preview(s, [centre], p) {
    const to = boxEnd(s, centre, p, true);
    return [upright(across(centre, to), to)];
  },
});

/** The sides of a rectangle over the edge from `a` to `b`, as high as `p` lies. */
function overEdge(a: Vec2, b: Vec2, p: Vec2): LineEntity[] | null {
  const n = perp(unit(sub(b, a)));
  const height = dot(sub(p, b), n);
  if (Math.abs(height) < TINY || dist(b, a) < TINY) return null;
  const up = mul(n, height);
  return sidesOf([a, b, add(b, up), add(a, up)]);
}

addShapeTool('rect3', {
  clicks: 3,
  make(_s, clicks) {
    const [a, b, p] = clicks.map(click => click.p);
    const sides = overEdge(a, b, p);
    if (!sides) return null;
    const cons = [
      ...joined(sides),
      tie('perpendicular', [ref(sides[0]), ref(sides[1])]),
      tie('parallel', [ref(sides[0]), ref(sides[2])]),
      tie('parallel', [ref(sides[1]), ref(sides[3])]),
      ...snapTies(clicks[0], ref(sides[0], 'a')),
    ];
    return { ents: sides, cons };
  },
  preview: (_s, [a, b], p) => (b ? (overEdge(a, b, p) ?? []) : [line(a, p)]),
});
