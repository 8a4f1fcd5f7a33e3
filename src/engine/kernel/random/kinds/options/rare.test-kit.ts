// Rare choices, continued: walls along arcs, tapers of outlines with bends, sweeps along bends and around, lofts of
// rings, sheets bent by their side view, and frames in space.
import type { Dice } from '../../../../../base/dice.test-kit';
import { toRadians } from '../../../../../base/numbers';
import { add, dot, scale, sub, type Vec2, type Vec3 } from '../../../../../base/vec'; // biome-ignore format: one line
import { planeFromNormal, toLocal3 } from '../../../planes';
import { type Depth, joined, without } from '../../judges/depths.test-kit';
import { area, type Maker, OPS, type Op, spot, WAYS } from './options.test-kit'; // biome-ignore format: one line
import { depthIn, level, sketch } from '../vessels.test-kit';

/** A line, an arc that runs on smoothly, and another line: how far along it a point lies, and how far to the left. */
interface Bend {
  /**
   * Length of the straight run before the arc. The path starts at the origin and heads along +y.
   */
  first: number;
  /**
   * Radius of the path itself, the curve where "left" is 0.
   */
  r: number;
  /**
   * In degrees, positive to the left. Its sign picks the side of the arc's centre, so 0 has no
   * meaning here.
   */
  turn: number;
  second: number;
}

/**
 * Measures the point against the three pieces separately. "left" is the signed distance from the
 * path, and "ends" is how far the point lies within the piece's two end planes, negative once past
 * one. With first 10, r 5 and turn 90, the second line starts at [-5, 15] and heads along -x, so
 * the point [-7, 16] gets left -1 and along 2.
 */
function besideBend({ first, r, turn, second }: Bend, [x, y]: Vec2): { left: number; ends: number }[] {
  const side = Math.sign(turn);
  const t = Math.abs(toRadians(turn));
  // It begins at the origin, along y.
  const c: Vec2 = [-side * r, first];
  // Multiplying x by side mirrors a right turn onto a left one, so in both cases the arc starts at
  // angle 0 and grows to t.
  const v: Vec2 = [(x - c[0]) * side, y - c[1]];
  const rho = Math.hypot(...v);
  const at = Math.atan2(v[1], v[0]);
  // rho * sin(angle) is the distance to the plane through the centre at that end. The angle is
  // held within a quarter turn because the sine falls again beyond it, which would make points far
  // round a long arc look close to the end.
  const arc = {
    left: (r - rho) * side,
    ends: Math.min(
      rho * Math.sin(Math.min(Math.PI / 2, Math.max(-Math.PI / 2, at))),
      rho * Math.sin(Math.min(Math.PI / 2, Math.max(-Math.PI / 2, t - at))),
    ),
  };
  const way: Vec2 = [-side * Math.sin(t), Math.cos(t)];
  const from: Vec2 = [c[0] + side * r * Math.cos(t), c[1] + r * Math.sin(t)];
  const w: Vec2 = [x - from[0], y - from[1]];
  const along = w[0] * way[0] + w[1] * way[1];
  return [
    { left: -x, ends: Math.min(y, first - y) },
    arc,
    { left: -(w[0] * way[1] - w[1] * way[0]), ends: Math.min(along, second - along) },
  ];
}

/**
 * The same path as besideBend measures, as sketch entities. The two repeat the same formulas for
 * centre and end, so change them together or the expected depth no longer fits the drawn path.
 */
const entitiesOf = ({ first, r, turn, second }: Bend): object[] => {
  const side = Math.sign(turn);
  const t = Math.abs(toRadians(turn));
  const c: Vec2 = [-side * r, first];
  const end: Vec2 = [c[0] + side * r * Math.cos(t), c[1] + r * Math.sin(t)];
  // Angles are given with a0 below a1. A right turn has its centre on the right and begins at
  // angle PI, so its arc is listed from its far end back to its start.
  const [a0, a1] = side > 0 ? [0, t] : [Math.PI - t, Math.PI];
  return [
    { t: 'line', a: [0, 0], b: [0, first] },
    { t: 'arc', c, r, a0, a1 },
    { t: 'line', a: end, b: [end[0] - side * Math.sin(t) * second, end[1] + Math.cos(t) * second] },
  ];
};

/**
 * "least" is the smallest radius, to be chosen with the section's reach towards the centre in
 * mind: thinBend passes 5, and its wall is at most 4 thick.
 */
const bendOf = (size: Dice, kind: Dice, least: number): Bend => ({
  first: size.between(8, 30),
  r: size.between(least, least + 20),
  turn: size.between(20, 170) * kind.pick([1, -1]),
  second: size.between(8, 30),
});

/** Depth in what has a section given by "left" and "up" along a bend. Between its pieces there is no border. */
const alongBend =
  (bend: Bend, section: (left: number, up: number) => number) =>
  (flat: Vec2, up: number): number => {
    // Each piece gives a pair: depth in the section, and depth between the piece's ends. A point
    // is in the piece when both are positive, and in the whole when it is in at least one piece.
    const depths = besideBend(bend, flat).map(({ left, ends }) => [section(left, up), ends]);
    const all = Math.max(...depths.map(([d, ends]) => Math.min(d, ends)));
    // At a seam the ends of two pieces meet.
    const atSeam = depths.filter(([d, ends]) => Math.abs(ends) < 0.4 && d > 0).length > 1;
    // Near a seam both "ends" values are close to 0 although the point may be deep inside: section
    // 3 with ends 0.1 and -0.1 would read 0.1. Such points read 0, neither in nor out. At the
    // outer ends of the path a single piece comes near 0, so the true border there stays.
    return atSeam ? 0 : all;
  };

/** Its section and its path lie in sketches of its own. */
const swept = (id: string, op: Op) => ({
  id,
  type: 'sweep',
  op,
  sketch: `${id}s`,
  path: `${id}l`,
  orientation: 'perpendicular',
  transition: 'right',
});

/**
 * The shape is built twice from the same dice: as records, and as a depth function worked out by
 * formula. Any change to one has to be made in the other.
 */
const ledRound: Maker = (kind, size, id, before) => {
  const own = area(kind, size);
  const bend = bendOf(size, kind, 22);
  const o: Vec3 = [size.between(-8, 8), -30, size.between(0, 20)];
  const op = kind.pick<Op>(['join', 'cut', 'cut', 'new']);
  // The section's sketch has its x pointing right of the path's start, while besideBend counts to
  // the left, hence the minus.
  const at = alongBend(bend, (left, up) => own.depth([-left, up], 0));
  const solid: Depth = p => at([p[0] - o[0], p[1] - o[1]], p[2] - o[2]);
  const records = [
    sketch(`${id}s`, { o, x: [1, 0, 0], n: [0, -1, 0] }, own.entities),
    sketch(`${id}l`, { o, x: [1, 0, 0], n: [0, 0, 1] }, entitiesOf(bend)),
    { ...swept(id, op), transition: kind.pick(['right', 'round']), frenet: kind.next() < 0.3 },
  ];
  return { name: `sweep round a bend ${op}`, records, solid: OPS[op](before, solid) };
};

/** Once around a circle or a rounded rectangle. */
const ledAround: Maker = (kind, size, id, before) => {
  const own = area(kind, size);
  const what = kind.pick(['circle', 'rounded']);
  const [r, w, d] = [size.between(24, 40), size.between(5, 30), size.between(5, 30)];
  const z = size.between(-5, 25);
  const op = kind.pick<Op>(['join', 'cut', 'new']);
  // Turns a point into section coordinates: how far outside the path, and how high. For the
  // rounded rectangle the straight half lengths are taken off first. With r 24, w 10 and d 5, the
  // point [36, 3] leaves [26, 0], so it lies 2 outside.
  const solid: Depth = p => {
    const [x, y] =
      what === 'circle' ? [p[0], p[1]] : [Math.max(0, Math.abs(p[0]) - w), Math.max(0, Math.abs(p[1]) - d)];
    const out = x || y ? Math.hypot(x, y) - r : -r;
    return own.depth([out, p[2] - z], 0);
  };
  const corner = (sx: number, sy: number, a0: number) => ({
    t: 'arc',
    c: [sx * w, sy * d],
    r,
    a0,
    a1: a0 + Math.PI / 2,
  });
  // The right side is split at y = 0 so that the loop starts and ends at [w + r, 0], where the
  // section's sketch stands.
  const rounded = [
    { t: 'line', a: [w + r, 0], b: [w + r, d] },
    corner(1, 1, 0),
    { t: 'line', a: [w, d + r], b: [-w, d + r] },
    corner(-1, 1, Math.PI / 2),
    { t: 'line', a: [-w - r, d], b: [-w - r, -d] },
    corner(-1, -1, Math.PI),
    { t: 'line', a: [-w, -d - r], b: [w, -d - r] },
    corner(1, -1, 1.5 * Math.PI),
    { t: 'line', a: [w + r, -d], b: [w + r, 0] },
  ];
  const x0 = what === 'circle' ? r : w + r;
  const records = [
    sketch(`${id}s`, { o: [x0, 0, z], x: [1, 0, 0], n: [0, -1, 0] }, own.entities),
    sketch(`${id}l`, level(z), what === 'circle' ? [{ t: 'circle', c: [0, 0], r }] : rounded),
    swept(id, op),
  ];
  return { name: `sweep around a ${what} ${op}`, records, solid: OPS[op](before, solid) };
};

const thinBend: Maker = (kind, size, id, before, block) => {
  const plane = planeFromNormal(spot(size, block), kind.pick(WAYS));
  const bend = bendOf(size, kind, 5);
  const [t, distance, back] = [size.between(0.8, 4), size.between(5, 25), size.between(2, 9)];
  const loc = kind.pick(['side1', 'side2', 'center']);
  const how = kind.pick(['plain', 'symmetric', 'two sides', 'offset', 'all']);
  // How much of the wall lies to the left and to the right of the path. For t 3, side1 gives 3 and
  // 0, center 1.5 and 1.5.
  const [left, right] = ({ side1: [t, 0], side2: [0, t], center: [t / 2, t / 2] } as Record<string, Vec2>)[
    loc
  ];
  const op = kind.pick<Op>(how === 'all' ? ['cut'] : ['join', 'cut', 'new', 'intersect']);
  // Range of heights along the plane's normal. "back" serves as second distance or as start
  // offset, depending on the case, and 1e3 stands for a cut without end.
  const [low, high] =
    how === 'symmetric'
      ? [-distance / 2, distance / 2]
      : how === 'two sides'
        ? [-back, distance]
        : how === 'offset'
          ? [back, back + distance]
          : how === 'all'
            ? [0, 1e3]
            : [0, distance];
  const at = alongBend(bend, beside => Math.min(left - beside, beside + right));
  const solid: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    return Math.min(at([x, y], 0), z - low, high - z);
  };
  // Spreading false adds nothing, so the optional fields appear just in the case that uses them.
  const fields = {
    symmetric: how === 'symmetric',
    ...(how === 'two sides' && { distance2: back }),
    ...(how === 'offset' && { startOffset: back }),
    ...(how === 'all' && { extent: 'all' }),
  };
  const records = [
    sketch(`${id}s`, plane, entitiesOf(bend)),
    { id, type: 'extrude', op, sketch: `${id}s`, distance, thin: { t, loc, curved: true }, ...fields },
  ];
  return { name: `thin bend ${loc} ${how} ${op}`, records, solid: OPS[op](before, solid) };
};

/** Sides that lean, of a slot, a corner, a star, a plate with holes. */
const leant: Maker = (kind, size, id, before, block) => {
  const plane = planeFromNormal(spot(size, block), kind.pick(WAYS));
  const what = kind.pick(['slot', 'L', 'star', 'holes', 'rounded']);
  const taper = size.between(2, 20) * kind.pick([1, -1]);
  const how = kind.pick(['plain', 'symmetric', 'two sides', 'offset']);
  const length = size.between(3, 9);
  const op = kind.pick<Op>(['join', 'cut', 'new', 'intersect']);
  // r starts at 3.5 because a negative taper shrinks the outline by up to 9 * tan(20°), about
  // 3.28. The slot keeps some width even at its narrowest.
  const [a, b, r] = [size.between(8, 16), size.between(4, 7), size.between(3.5, 5)];
  const star = Array.from(
    { length: 10 },
    (_, i): Vec2 => [
      (i % 2 ? 7 : 14) * Math.cos((i * Math.PI) / 5),
      (i % 2 ? 7 : 14) * Math.sin((i * Math.PI) / 5),
    ],
  );
  const L: Vec2[] = [
    [0, 0],
    [a + 8, 0],
    [a + 8, b + 3],
    [b + 3, b + 3],
    [b + 3, a],
    [0, a],
  ];
  const pts = what === 'star' ? star : L;
  // Moves each side outwards by "grown" and finds the new corners. This relies on the points
  // running counterclockwise, as the normals would point inwards otherwise.
  const grownOutline = (grown: number): Vec2[] =>
    pts.map((p, i) => {
      const [q, s] = [pts.at(i - 1)!, pts[(i + 1) % pts.length]];
      const n = (u: Vec2, v: Vec2): Vec2 => {
        const l = Math.hypot(v[0] - u[0], v[1] - u[1]);
        return [(v[1] - u[1]) / l, -(v[0] - u[0]) / l];
      };
      const [m, k] = [n(q, p), n(p, s)];
      // Scales the sum of both normals so that each side moves by exactly "grown". At a right
      // angle the dot product is 0: the L's corner [0, 0] has normals [-1, 0] and [0, -1], so
      // growing by 1 puts it at [-1, -1].
      const f = grown / (1 + m[0] * k[0] + m[1] * k[1]);
      return [p[0] + (m[0] + k[0]) * f, p[1] + (m[1] + k[1]) * f];
    });
  // Depth in the flat outline after growing. Holes shrink as the outside grows, since growth adds
  // material on both borders: a hole's radius becomes 2.5 - grown.
  const depth = ([x, y]: Vec2, grown: number): number => {
    if (what === 'slot') return r + grown - Math.hypot(Math.max(0, Math.abs(x) - a / 2), y);
    if (what === 'rounded') {
      const [u, v] = [Math.abs(x) - a, Math.abs(y) - b];
      // The last term counts inside the core, where both excesses are negative. In the centre with
      // a 10, b 5 and r 4 it adds 5 to 4, giving 9, half the height.
      return r + grown - Math.hypot(Math.max(0, u), Math.max(0, v)) - Math.min(0, Math.max(u, v));
    }
    if (what === 'holes')
      return Math.min(
        a + 4 + grown - Math.hypot(x, y),
        ...[-1, 1].map(s => Math.hypot(x - (s * a) / 2, y) - 2.5 + grown),
      );
    return depthIn(grownOutline(grown), [x, y]);
  };
  const corner = (cx: number, cy: number, a0: number, turn = Math.PI / 2) => ({
    t: 'arc',
    c: [cx, cy],
    r,
    a0,
    a1: a0 + turn,
  });
  const entities =
    what === 'slot'
      ? [
          { t: 'line', a: [-a / 2, -r], b: [a / 2, -r] },
          corner(a / 2, 0, -Math.PI / 2, Math.PI),
          { t: 'line', a: [a / 2, r], b: [-a / 2, r] },
          corner(-a / 2, 0, Math.PI / 2, Math.PI),
        ]
      : what === 'rounded'
        ? [
            corner(a, b, 0),
            corner(-a, b, Math.PI / 2),
            corner(-a, -b, Math.PI),
            corner(a, -b, 1.5 * Math.PI),
            { t: 'line', a: [-a, -b - r], b: [a, -b - r] },
            { t: 'line', a: [a + r, -b], b: [a + r, b] },
            { t: 'line', a: [a, b + r], b: [-a, b + r] },
            { t: 'line', a: [-a - r, b], b: [-a - r, -b] },
          ]
        : what === 'holes'
          ? [
              { t: 'circle', c: [0, 0], r: a + 4 },
              { t: 'circle', c: [-a / 2, 0], r: 2.5 },
              { t: 'circle', c: [a / 2, 0], r: 2.5 },
            ]
          : pts.map((p, i) => ({ t: 'line', a: p, b: pts[(i + 1) % pts.length] }));
  const [low, high] =
    how === 'symmetric'
      ? [-length / 2, length / 2]
      : how === 'two sides'
        ? [-length / 2, length]
        : how === 'offset'
          ? [2, 2 + length]
          : [0, length];
  // The height at which the outline has its drawn size. For a symmetric one that is the lower end,
  // not the sketch plane: length 6 and taper 10 give a growth of 6 * tan(10°), about 1.06, at the
  // top.
  const from = how === 'offset' ? 2 : how === 'symmetric' ? low : 0;
  const cos = Math.cos(toRadians(taper));
  const solid: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    // With two sides, the part below the sketch plane stays upright.
    const lean = how === 'two sides' && z < 0 ? 0 : taper;
    const grown = (Math.min(high, Math.max(low, z)) - from) * Math.tan(toRadians(lean));
    // The distance measured in the plane, times the cosine, is the distance square to the leaning
    // wall.
    const flat = depth([x, y], grown) * cos;
    // Upright and leaning walls meet at the sketch plane, so within 0.3 of it a two-sided shape
    // reads 0, inside and outside alike.
    return Math.min(how === 'two sides' && Math.abs(z) < 0.3 ? 0 : flat, z - low, high - z);
  };
  const fields = {
    symmetric: how === 'symmetric',
    ...(how === 'two sides' && { distance2: length / 2 }),
    ...(how === 'offset' && { startOffset: 2 }),
  };
  const records = [
    sketch(`${id}s`, plane, entities),
    { id, type: 'extrude', op, sketch: `${id}s`, distance: length, taper, ...fields },
  ];
  return { name: `leaning ${what} ${how} ${op}`, records, solid: OPS[op](before, solid) };
};

/** Rings and plates with holes, from one height to the next, in straight lines. */
const loftedRings: Maker = (kind, size, id, before, block) => {
  const plane = planeFromNormal(spot(size, block), kind.pick(WAYS));
  const n = kind.whole(2, 3);
  const holes = kind.pick([0, 1, 2]);
  const heights = Array.from({ length: n }, (_, i) => i * size.between(6, 14));
  // Each height is rolled on its own, so a later one may come out lower. This forces a gap of at
  // least 5: 0, 14, 12.5 becomes 0, 14, 19.
  for (let i = 1; i < n; i++) heights[i] = heights[i - 1] + Math.max(5, heights[i] - heights[i - 1]);
  const outer = heights.map(() => size.between(9, 14));
  const inner = heights.map(() => size.between(1.5, 3));
  // With radii up to 3, holes 5 off the axis reach from 2 to 8. They touch neither each other nor
  // the outline, which is at least 9.
  const aside = holes === 2 ? 5 : 0;
  const square = kind.next() < 0.4;
  const op = kind.pick<Op>(['join', 'cut', 'new', 'intersect']);
  const solid: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    // Finds the pair of rings around z. Above the last ring findIndex gives -1 and the first pair
    // is taken, but the height term below is then 0 or less, so the point stays out.
    const i = Math.min(
      n - 2,
      Math.max(
        0,
        heights.findIndex((_, k) => k + 1 < n && z < heights[k + 1]),
      ),
    );
    const s = (z - heights[i]) / (heights[i + 1] - heights[i]);
    const between = (v: number[]) => v[i] + (v[i + 1] - v[i]) * Math.min(1, Math.max(0, s));
    const out = square ? Math.max(Math.abs(x), Math.abs(y)) : Math.hypot(x, y);
    const bores = Array.from(
      { length: holes },
      (_, k) => Math.hypot(x - (k ? -aside : aside), y) - between(inner),
    );
    // Outlines change by at most 5 over a height of at least 5, so walls lean 45 degrees at most.
    // The cosine of that is about 0.707, and 0.7 keeps the depth from being overstated.
    return Math.min((between(outer) - out) * 0.7, ...bores.map(b => b * 0.7), z, heights.at(-1)! - z);
  };
  // On odd rings two holes are listed in swapped order, while the depth expects each bore to run
  // straight up. The loft has to pair them by place, not by their position in the list.
  const sketches = heights.map((h, i) =>
    sketch(`${id}s${i}`, { ...plane, o: add(plane.o, scale(plane.n, h)) }, [
      square
        ? { t: 'rect', a: [-outer[i], -outer[i]], b: [outer[i], outer[i]] }
        : { t: 'circle', c: [0, 0], r: outer[i] },
      ...Array.from({ length: holes }, (_, k) => ({
        t: 'circle',
        c: [(i % 2 ? !k : k) ? -aside : aside, 0],
        r: inner[i],
      })),
    ]),
  );
  return {
    name: `loft ${square ? 'square' : 'round'} with ${holes} holes ${op}`,
    records: [
      ...sketches,
      { id, type: 'loft', op, sketches: sketches.map(s => s.id), ruled: true, byCorners: true },
    ],
    solid: OPS[op](before, solid),
  };
};

/** A sheet drawn by its side view. */
const contoured: Maker = (kind, size, id, before) => {
  const [t, R] = [size.between(0.6, 3), size.between(0.5, 5)];
  const flip = kind.next() < 0.5;
  const direction = kind.pick(['one', 'reverse', 'sym']);
  const turn = size.between(30, 130) * kind.pick([1, -1]);
  const side = flip ? -1 : 1;
  // R is the radius on the inner face of the bend. When the sheet lies on the side it bends
  // towards, the drawn line is the outer face and has radius R + t.
  const r = Math.sign(turn) * side > 0 ? R + t : R;
  // Length the rounding takes from each line, from the sharp corner to where the arc begins. With
  // r 5 and a turn of 90 it is 5. Adding it to both lines leaves straight parts of at least 10.
  const cut = r * Math.tan(toRadians(Math.abs(turn)) / 2);
  const [first, second] = [size.between(10, 40) + cut, size.between(10, 40) + cut];
  const end: Vec2 = [-Math.sin(toRadians(turn)) * second, first + Math.cos(toRadians(turn)) * second];
  const distance = size.between(10, 40);
  const plane = planeFromNormal([90, 0, 0], kind.pick(WAYS));
  const [low, high] =
    direction === 'sym'
      ? [-distance / 2, distance / 2]
      : direction === 'one'
        ? [0, distance]
        : [-distance, 0];
  // The sketch has a sharp corner but the sheet has a round one, so the bend gets the lines
  // without the part lost to the arc.
  const at = alongBend({ first: first - cut, r, turn, second: second - cut }, left =>
    Math.min(left * side, t - left * side),
  );
  const solid: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    return Math.min(at([x, y], 0), z - low, high - z);
  };
  const records = [
    sketch(`${id}s`, plane, [
      { t: 'line', a: [0, 0], b: [0, first] },
      { t: 'line', a: [0, first], b: end },
    ]),
    { id, type: 'contourflange', sketch: `${id}s`, distance, direction, thickness: t, radius: R, flip },
  ];
  const then = kind.pick(['', 'refold']);
  // Unfolding and folding back should end in the same shape, so the expected solid is left as it
  // is.
  if (then)
    records.push(
      { id: `${id}u`, type: 'unfold', all: true } as never,
      { id: `${id}r`, type: 'refold' } as never,
    );
  return {
    name: `contour flange ${direction}${flip ? ' flipped' : ''} ${then}`,
    records,
    solid: joined(before, solid),
  };
};

/** Holes of every form in a slope. */
const holed: Maker = (kind, size, id, before) => {
  const [x0, z0] = [90, 0];
  const [w, h] = [kind.between(20, 40), kind.between(8, 16)];
  // Holes go along with a slope that changes.
  const lean = toRadians(kind.between(10, 40));
  // A wedge: its top falls along x.
  const n: Vec3 = [Math.sin(lean), 0, Math.cos(lean)];
  // Middle of the slope, where its height is h. The plane of the slope is measured from here, and
  // the first hole starts here.
  const foot: Vec3 = [x0, 0, h];
  const wedge: Depth = p =>
    Math.min(w / 2 - Math.abs(p[0] - x0), w / 2 - Math.abs(p[1]), p[2] - z0, -dot(sub(p, foot), n));
  const top = h + (w / 2) * Math.tan(lean);
  const low = h - (w / 2) * Math.tan(lean);
  // When the slope reaches the ground before the far side, low is not positive and the outline
  // ends at h / tan(lean). With w 40, h 8 and 40 degrees, low is about -8.8 and the tip lies about
  // 9.5 from the middle.
  const side: Vec2[] = [
    [-w / 2, 0],
    [w / 2, 0],
    ...(low > 0 ? [[w / 2, low] as Vec2] : [[h / Math.tan(lean), 0] as Vec2]),
    [-w / 2, top],
  ];
  const outline = low > 0 ? side : [side[0], side[2], side[3]];
  // The sketch's normal is -y, so the negative distance carries the wedge from -w / 2 to w / 2 in
  // y.
  const host = [
    sketch(
      `${id}k`,
      { o: [x0, -w / 2, z0], x: [1, 0, 0], n: [0, -1, 0] },
      outline.map((a, i) => ({ t: 'line', a, b: outline[(i + 1) % outline.length] })),
    ),
    { id: `${id}r`, type: 'extrude', op: 'new', sketch: `${id}k`, distance: -w },
  ];
  const isUpright = kind.next() < 0.5;
  const into = isUpright ? ([0, 0, -1] as Vec3) : scale(n, -1);
  const [diameter, depth] = [size.between(2, 5), size.between(3, 7)];
  const cbore = kind.next() < 0.4 ? { d: diameter + 3, depth: size.between(1, 2) } : null;
  const csink = !cbore && kind.next() < 0.5 ? { d: diameter + 3, angle: kind.pick([82, 90, 120]) } : null;
  const drillpoint = kind.pick(['flat', 'angle']);
  const points: Vec3[] = [foot, add(foot, [0, 8, 0])];
  // Splits the point into z, along the drilling direction, and ring, the distance from the axis.
  // No form is bounded at z = 0, so each goes on above the mouth.
  const one =
    (o: Vec3): Depth =>
    p => {
      const v = sub(p, o);
      const z = dot(v, into);
      const ring = Math.hypot(...sub(v, scale(into, z)));
      const bore = Math.min(diameter / 2 - ring, depth - z);
      // A cone with a half angle of 59 degrees below the full depth. For diameter 4 it adds 2 /
      // tan(59°), about 1.2, on the axis. The factor 0.5 keeps this lengthwise measure below the
      // true distance to the cone.
      const tip =
        drillpoint === 'angle'
          ? Math.min(diameter / 2 - ring, (depth - z + (diameter / 2 - ring) / Math.tan(toRadians(59))) * 0.5)
          : -1e9;
      // For the countersink, 0.5 is the cosine of half the widest angle, 120, so narrower ones are
      // understated rather than overstated. The -1e9 drops out of the maximum when there is no
      // such form.
      const wide = cbore
        ? Math.min(cbore.d / 2 - ring, cbore.depth - z)
        : csink
          ? Math.min(
              csink.d / 2 - ring,
              (csink.d / 2 - ring - z * Math.tan(toRadians(csink.angle / 2))) * 0.5,
            )
          : -1e9;
      // What stands above a slanted mouth has to go too.
      return Math.max(bore, tip, wide);
    };
  // The holes are taken out of the wedge before it is joined to what was there, so they leave the
  // earlier solid whole.
  const drill = points.map(one).reduce(joined);
  const record = {
    id,
    type: 'hole',
    points,
    ...(isUpright && { n: [0, 0, 1] }),
    diameter,
    depth,
    through: false,
    drillpoint,
    cbore,
    csink,
  };
  return {
    name: `holes ${isUpright ? 'upright' : 'square'} in a slope${cbore ? ' cbore' : csink ? ' csink' : ''}`,
    records: [...host, record],
    solid: joined(before, without(wedge, drill)),
  };
};

/**
 * The makers are not exported themselves, so a new one has to be listed here to be reachable from
 * outside.
 */
export const RARE: Record<string, Maker> = {
  ledRound,
  ledAround,
  thinBend,
  leant,
  loftedRings,
  contoured,
  holed,
};
