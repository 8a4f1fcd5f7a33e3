// Features with the options that people seldom choose: both sides, leaning, up to a face, thin, about any axis, in the
// middle of a row. Where each leaves material follows from its sizes alone.
import type { Dice } from '../../../../../base/dice.test-kit';
import { toRadians } from '../../../../../base/numbers';
import {
  add,
  cross,
  dist,
  dot,
  m4Inverse,
  m4Move,
  m4Mul,
  m4Pt,
  m4Rot,
  type Mat4,
  norm,
  scale,
  segDist,
  sub,
  type Vec2,
  type Vec3,
} from '../../../../../base/vec';
import { planeFromNormal, planeY, toLocal3 } from '../../../planes';
import type { PlaneFrame } from '../../../types';
import { type Depth, joined, shared, without } from '../../judges/depths.test-kit';
import { depthIn, sketch } from '../vessels.test-kit';

/**
 * `solid` tells of the whole model after `records`, not just of the new feature: above 0 in the
 * material, below 0 outside, and 0 where a maker leaves the answer open. The records hold only
 * what is added.
 */
export interface Made {
  name: string;
  records: object[];
  solid: Depth;
}
/** `kind` decides what is made, `size` only how large. What it gives is called `id`. */
export type Maker = (kind: Dice, size: Dice, id: string, before: Depth, block: Vec3) => Made;

/**
 * A depth does not know which body a point belongs to, so a new body counts the same as a joined
 * one.
 */
export const OPS = { join: joined, new: joined, cut: without, intersect: shared };
export type Op = keyof typeof OPS;
/**
 * Instead of moving the shape, it takes the point back and asks there. The answer remains a true
 * distance only if `m` turns and shifts without scaling, which is why `scale` in `copied` does its
 * own sum.
 */
export const placed = (a: Depth, m: Mat4): Depth => {
  const back = m4Inverse(m);
  return p => a(m4Pt(back, p));
};

/**
 * Straight up stands twice and so has more weight. The directions are not of unit length ([1, 2,
 * 2] is 3 long), so whoever measures along one must normalise it first.
 */
export const WAYS: Vec3[] = [[0, 0, 1], [0, 0, 1], [0, 0, -1], [1, 0, 0], [0, -1, 0], [1, 2, 2], [1, 0, 1], [-0.1, 0.2, 1]]; // biome-ignore format: directions

/** A block on the ground, and a post on it, so that no turn or mirror image looks like another. */
export function base(size: Dice): Made & { block: Vec3 } {
  const [w, d, h, r, up] = [size.between(24, 44), size.between(20, 36), size.between(8, 20), size.between(2, 4), size.between(5, 12)]; // biome-ignore format: one line
  const at: Vec3 = [w / 4, d / 4, h];
  // The post is counted from the ground, not from the top of the block. Otherwise both depths
  // would be 0 where they meet, and a point inside the material would look like one on the border.
  const solid: Depth = joined(
    ([x, y, z]) => Math.min(w / 2 - Math.abs(x), d / 2 - Math.abs(y), z, h - z),
    ([x, y, z]) => Math.min(r - Math.hypot(x - at[0], y - at[1]), z, h + up - z),
  );
  const records = [
    { id: 'a', type: 'box', op: 'new', w, d, h, at: [0, 0, 0] },
    { id: 'post', type: 'cylinder', op: 'join', radius: r, height: up, at },
  ];
  return { name: 'block', records, solid, block: [w, d, h] };
}

// ---------- areas

interface Area {
  /**
   * Must draw the same outline that `depth` measures; whoever replaces one has to replace the
   * other.
   */
  entities: object[];
  /** Grown by so much. */
  depth(p: Vec2, grown: number): number;
  convex: boolean;
}

/**
 * Every size is drawn before the shape is chosen, so the dice move on equally whichever shape
 * comes up. Without `mayLean` an L is possible; its depth takes no notice of `grown`, so callers
 * that taper must not get one.
 */
export function area(kind: Dice, size: Dice, mayLean = true): Area {
  const r = size.between(3, 9);
  const [w, h] = [size.between(5, 16), size.between(5, 16)];
  const c: Vec2 = [size.between(-6, 6), size.between(-6, 6)];
  const inner = size.between(0.3, 0.7) * r;
  const turn = size.between(0, 90);
  const corners = kind.whole(3, 6);
  const what = kind.pick(['circle', 'rect', 'polygon', 'ring', mayLean ? 'circle' : 'L']);
  const round = (q: Vec2) => Math.hypot(q[0] - c[0], q[1] - c[1]);
  if (what === 'circle')
    return { entities: [{ t: 'circle', c, r }], depth: (p, grown) => r + grown - round(p), convex: true };
  if (what === 'ring')
    return {
      entities: [{ t: 'circle', c, r }, { t: 'circle', c, r: inner }],
      // Growing widens the rim and narrows the hole: with radii 6 and 3 and a growth of 1, the
      // material lies between 2 and 7.
      depth: (p, grown) => Math.min(r + grown - round(p), round(p) - inner + grown),
      convex: false,
    }; // biome-ignore format: two circles
  const pts: Vec2[] =
    what === 'rect'
      ? [[c[0], c[1]], [c[0] + w, c[1]], [c[0] + w, c[1] + h], [c[0], c[1] + h]]
      : what === 'L'
        ? [[0, 0], [w, 0], [w, h / 3], [w / 3, h / 3], [w / 3, h], [0, h]]
        : Array.from({ length: corners }, (_, i): Vec2 => {
            // Corners follow one another counterclockwise, as in the rectangle and the L. The side
            // distances below count on it.
            const a = toRadians(turn + (360 * i) / corners);
            return [c[0] + r * Math.cos(a), c[1] + r * Math.sin(a)];
          }); // biome-ignore format: points
  const sides = pts.map((a, i) => {
    const b = pts[(i + 1) % pts.length];
    const l = Math.hypot(b[0] - a[0], b[1] - a[1]);
    // Signed distance from the line through a and b, positive on its left, which is inside for a
    // counterclockwise outline. On the lower side of the rectangle it comes down to p[1] - c[1].
    return (p: Vec2) => ((b[0] - a[0]) * (p[1] - a[1]) - (b[1] - a[1]) * (p[0] - a[0])) / l;
  });
  const entities =
    what === 'rect'
      ? [{ t: 'rect', a: pts[0], b: pts[2] }]
      : pts.map((a, i) => ({ t: 'line', a, b: pts[(i + 1) % pts.length] }));
  return {
    entities,
    // The least distance to all sides is right only for a convex outline, so the L goes through
    // `depthIn`. Growth pushes each side out by the same amount and keeps the corners sharp.
    depth: (p, grown) => (what === 'L' ? depthIn(pts, p) : Math.min(...sides.map(side => side(p) + grown))),
    convex: what !== 'L',
  };
}

/**
 * May lie up to 2 below the block or 4 above its top, so features also start outside the material.
 */
export const spot = (size: Dice, [w, d, h]: Vec3): Vec3 => [size.between(-w / 2, w / 2, 0.5), size.between(-d / 2, d / 2, 0.5), size.between(-2, h + 4, 0.5)]; // biome-ignore format: one line

/** Between two heights, with sides that lean away from 0. */
const leaning =
  ({ depth }: Area, from: number, to: number, taper: number): ((p: Vec3) => number) =>
  ([x, y, z]) =>
    Math.min(
      depth([x, y], Math.abs(z) * Math.tan(toRadians(taper))) * Math.cos(toRadians(taper)),
      z - Math.min(from, to),
      Math.max(from, to) - z,
    );

// ---------- extrusions

const extruded: Maker = (kind, size, id, before, block) => {
  const how = kind.pick(['plain', 'two sides', 'symmetric', 'half', 'all', 'both tapers', 'thin', 'from face']);
  const way = kind.pick(WAYS);
  const plane = planeFromNormal(spot(size, block), way);
  // An extrusion without end has no finite body to join or to make, so it only cuts or intersects.
  const op = kind.pick<Op>(how === 'all' ? ['cut', 'intersect'] : ['join', 'join', 'cut', 'cut', 'new', 'intersect']);
  const sign = kind.pick([1, 1, -1]);
  const one = size.between(3, 25) * sign;
  const other = size.between(2, 20) * kind.pick([1, 1, -1]);
  const offset = kind.pick([0, 0, 1]) * size.between(-6, 6);
  const tapers = [size.between(2, 12) * kind.pick([1, -1]), size.between(2, 12) * kind.pick([1, -1, 0])];
  // Only these two ways may hand a growth other than 0 to the area, so only they have to do
  // without the L.
  const own = area(kind, size, how === 'both tapers' || how === 'plain');
  const fields: Record<string, unknown> = { distance: one, startOffset: offset };
  // Heights here are measured from `start`, set near the end, not from the sketch plane. This
  // straight form stays for plain extrusions that draw no taper.
  let solid = leaning(own, 0, one, 0);
  if (how === 'plain' && kind.next() < 0.5) {
    fields.taper = tapers[0];
    // A positive taper widens the outline away from the start: 10 degrees at a height of 20 add 20
    // * tan(10°), about 3.5. A negative one narrows it.
    solid = leaning(own, 0, one, tapers[0]);
  } else if (how === 'two sides') {
    fields.distance2 = other;
    // The second distance counts against the normal. 10 and 5 span -5 to 10, but 10 and -15 both
    // go the same way and span 0 to 15.
    solid = leaning(own, Math.min(0, one, -other), Math.max(0, one, -other), 0);
  } else if (how === 'symmetric' || how === 'half') {
    fields.symmetric = true;
    fields.half = how === 'half';
    // `half` means that the distance is given per side: 20 reaches from -20 to 20 with it, and
    // from -10 to 10 without.
    const reach = Math.abs(one) / (how === 'half' ? 1 : 2);
    solid = leaning(own, -reach, reach, 0);
  } else if (how === 'all') {
    fields.extent = 'all';
    fields.symmetric = kind.next() < 0.4;
    // 1e3 stands for no end, being far larger than the block. Unless it goes both ways, the sign
    // of the distance picks the side.
    solid = leaning(own, fields.symmetric || sign < 0 ? -1e3 : 0, fields.symmetric || sign > 0 ? 1e3 : 0, 0);
  } else if (how === 'both tapers') {
    Object.assign(fields, { distance2: Math.abs(other) * sign, taper: tapers[0], taper2: tapers[1] });
    // The second half always runs against the first and has its own taper. Both are 0 deep at the
    // sketch, hence the thin layer below, which reads up to 0.4 there; the halves are at least 3
    // and 2 high, so it lies within both.
    const [a, b] = [leaning(own, 0, one, tapers[0]), leaning(own, 0, -Math.abs(other) * sign, tapers[1])];
    // What lies between both halves is no border.
    solid = p => Math.max(a(p), b(p), Math.abs(p[2]) < 0.5 ? Math.min(own.depth([p[0], p[1]], 0), 0.4) : -1e9);
  } else if (how === 'thin') {
    const [t, r] = [size.between(0.8, 2.5), size.between(4, 9)];
    const loc = kind.pick(['side1', 'side2', 'center']);
    fields.thin = { t, loc };
    const [out, inn] = { side1: [t, 0], side2: [0, t], center: [t / 2, t / 2] }[loc] as Vec2;
    const isRound = kind.next() < 0.5;
    // The drawn area gives way to a centred circle or line. `leaning` takes `depth` out of the
    // area when it is called, so the solid has to be built again after both have been replaced.
    own.entities = isRound ? [{ t: 'circle', c: [0, 0], r }] : [{ t: 'line', a: [-r, 0], b: [r, 0] }];
    own.depth = ([x, y]) => {
      // `side1` is outside the circle; for the line, which runs towards +x, it is the left, where
      // y is positive.
      if (isRound) return Math.min(r + out - Math.hypot(x, y), Math.hypot(x, y) - r + inn);
      return Math.min(out - y, y + inn, r - Math.abs(x));
    };
    solid = leaning(own, 0, one, 0);
  } else if (how === 'from face') {
    fields.startFace = { o: [-block[0] / 4, -block[1] / 4, block[2]] };
    // Puts the sketch level and below the ground, so that a start at the sketch plane would be
    // plainly different from one at the top face.
    Object.assign(plane, planeFromNormal([plane.o[0], plane.o[1], -7], [0, 0, 1]));
    solid = leaning(own, 0, one, 0);
  }
  // The sketch record keeps the plane without the offset; only the solid starts at the moved
  // origin.
  const start = { ...plane, o: add(plane.o, scale(plane.n, offset)) };
  // The height comes from the face and not from the sketch: with a block 12 high and an offset of
  // 3, a distance of 10 fills 15 to 25.
  if (how === 'from face') start.o = [plane.o[0], plane.o[1], block[2] + offset];
  const records = [sketch(`${id}s`, plane, own.entities), { id, type: 'extrude', op, sketch: `${id}s`, ...fields }];
  return { name: `extrude ${how} ${op}`, records, solid: OPS[op](before, p => solid(toLocal3(start, p))) };
}; // biome-ignore format: many options

/** Onto the top of the block, a leaning plane or a round face of another body, from outside. */
const toFace: Maker = (kind, size, id, before, block) => {
  const own = area(kind, size);
  const [h, gap, distance] = [block[2], size.between(14, 25), size.between(-4, 4)];
  if (kind.next() < 0.5) {
    const lean: Vec3 = kind.pick([[0, 0, 1], [0.2, 0, 1], [0.1, -0.3, 1]]); // biome-ignore format: directions
    const isOffset = !lean[0] && kind.next() < 0.5;
    const plane = planeFromNormal([0, 0, h + gap], scale(lean, kind.pick([1, -1])));
    const toOffset = isOffset ? distance : 0;
    const solid: Depth = p => {
      const [x, y, z] = toLocal3(plane, p);
      // The normal may point to the block or away from it, so its z decides which side of the
      // sketch counts. The end lies at h - toOffset: an offset of 3 goes 3 into the block, one of
      // -3 stops 3 above it.
      return Math.min(own.depth([x, y], 0), plane.n[2] < 0 ? z : -z, (p[2] - h + toOffset) * 0.9);
    };
    const fields = {
      extent: 'object',
      distance: 5,
      toFace: { o: [-block[0] / 4, -block[1] / 4, h] },
      toOffset,
    };
    const records = [sketch(`${id}s`, plane, own.entities), { id, type: 'extrude', op: 'join', sketch: `${id}s`, ...fields }]; // biome-ignore format: one line
    return {
      name: `extrude to plane${isOffset ? ' with offset' : ''}`,
      records,
      solid: joined(before, solid),
    };
  }
  // A thick pipe beside the block, wider than what comes to it.
  const [r, x0] = [size.between(20, 30), 90];
  const rod: Depth = p => Math.min(r - Math.hypot(p[0] - x0, p[1]), 40 - Math.abs(p[2] - 10));
  // At the nearest this is at x = 90 - 30 - 25 = 35, while the block ends at 22, so the sketch
  // starts in the open on either choice of normal.
  const plane = planeFromNormal([x0 - r - gap, 0, 10], [kind.pick([1, -1]), 0, 0]);
  const solid: Depth = p => {
    const [x, y] = toLocal3(plane, p);
    // Runs on to the axis of the pipe instead of following its round face. What lies within the
    // pipe is material anyway, so joining the two hides the difference. World x is used, so the
    // direction of the normal does not matter.
    return Math.min(own.depth([x, y], 0), p[0] - plane.o[0], x0 - p[0]);
  };
  const fields = { extent: 'object', distance: 5, toFace: { o: [x0 - r, 0, 12] } };
  const op = kind.pick(['join', 'new']);
  const records = [
    { id: `${id}r`, type: 'cylinder', op: 'new', radius: r, height: 80, at: [x0, 0, -30] },
    sketch(`${id}s`, plane, own.entities),
    { id, type: 'extrude', op, sketch: `${id}s`, ...fields },
  ];
  return { name: `extrude to round ${op}`, records, solid: joined(joined(before, rod), solid) };
};

// ---------- turned about any axis

const revolved: Maker = (kind, size, id, before, block) => {
  const plane = planeFromNormal(spot(size, block), kind.pick(WAYS));
  const own = area(kind, size, false);
  const far = 18;
  const isX = kind.next() < 0.5;
  // A 0 falls through to the second draw, so the list favours part turns, in either direction,
  // over full ones.
  const angle = kind.pick([360, 0, 0]) || size.between(20, 350, 1) * kind.pick([1, -1]);
  const slant = kind.next() < 0.4 ? size.between(-20, 20) : 0;
  // In the sketch: the axis through its origin, and the area `far` beside it.
  const along: Vec2 = isX
    ? [Math.cos(toRadians(slant)), Math.sin(toRadians(slant))]
    : [-Math.sin(toRadians(slant)), Math.cos(toRadians(slant))];
  // An area can reach 15 back from its origin, with its centre at -6 and a radius of 9. Shifted by
  // 18, it still keeps 3 away from a straight axis.
  const shift: Vec2 = isX ? [0, far] : [far, 0];
  const entities = own.entities.map(e =>
    Object.fromEntries(
      Object.entries(e).map(([k, v]) => [k, Array.isArray(v) ? [v[0] + shift[0], v[1] + shift[1]] : v]),
    ),
  );
  const d = norm(add(scale(plane.x, along[0]), scale(planeY(plane), along[1])));
  // A slanted axis has to be given as two points; a straight one goes by its name, so both forms
  // come up.
  const axis = slant ? { a: plane.o, b: add(plane.o, scale(d, 10)) } : isX ? 'x' : 'y';
  // The order of the cross product changes with the axis so that `beside` points from the axis
  // towards the shifted area. The other way round, the solid would be looked up on the empty side.
  const beside = norm(isX ? cross(plane.n, d) : cross(d, plane.n));
  // Turns a place along and away from the axis back into the area's own coordinates, which know
  // nothing of the shift.
  const inSketch = (s: number, r: number): Vec2 => {
    const [ex, ey] = toLocal3(plane, add(plane.o, add(scale(d, s), scale(beside, r))));
    return [ex - shift[0], ey - shift[1]];
  };
  const solid: Depth = p => {
    const v = sub(p, plane.o);
    const s = dot(v, d);
    const flat = sub(v, scale(d, s));
    // All points at the same place along the axis and the same distance from it are alike, so a
    // full turn needs only these two numbers.
    const r = Math.hypot(...flat);
    const inside = own.depth(inSketch(s, r), 0);
    if (Math.abs(angle) >= 360) return inside;
    // The angle from the sketch plane about the axis, counted in the direction of the turn, so a
    // negative angle needs no case of its own.
    const turn = Math.atan2(dot(flat, cross(d, beside)), dot(flat, beside)) * Math.sign(angle);
    const [t, end] = [(turn + 2 * Math.PI) % (2 * Math.PI), toRadians(Math.abs(angle))];
    // The angle to the nearer end face, also looking across the seam at 0. With an end at 90
    // degrees, points at 60 and at 120 are both 30 away.
    const gap = Math.min(Math.abs(t), 2 * Math.PI - t, Math.abs(t - end), 2 * Math.PI - Math.abs(t - end));
    // Turns that angle into a distance from the face: at radius 20, 30 degrees give 20 * sin(30°)
    // = 10, positive within the turn and negative beyond it. Past a right angle the nearest place
    // is on the axis, so the sine stops growing.
    return Math.min(inside, r * Math.sin(Math.min(gap, Math.PI / 2)) * (t < end ? 1 : -1));
  };
  const op = kind.pick<Op>(['join', 'cut', 'cut', 'new', 'intersect']);
  const records = [
    sketch(`${id}s`, plane, entities),
    { id, type: 'revolve', op, sketch: `${id}s`, axis, angle },
  ];
  return { name: `revolve ${op}`, records, solid: OPS[op](before, solid) };
};

// ---------- holes of every form, repeated

const drilled: Maker = (kind, size, id, before, [w, , h]) => {
  const diameter = size.between(1.5, 3);
  const [depth, through] = [size.between(2, h - 1), kind.next() < 0.3];
  const drillpoint = kind.pick(['flat', 'angle']);
  const cbore = kind.next() < 0.4 ? { d: diameter + size.between(0.5, 2), depth: size.between(0.5, 2) } : null;
  const csink = kind.next() < 0.4 ? { d: diameter + size.between(0.5, 2), angle: kind.pick([60, 82, 90, 120]) } : null;
  const side = kind.pick(['top', 'side', 'bottom']);
  // Each start lies on a face of the block, and `into` points from there into the material.
  const at: Vec3 = side === 'top' ? [-6, -5, h] : side === 'side' ? [w / 2, -5, 4] : [-6, -5, 0];
  const into: Vec3 = side === 'top' ? [0, 0, -1] : side === 'side' ? [-1, 0, 0] : [0, 0, 1];
  const one = (from: Vec3, way: Vec3): Depth => p => {
    const v = sub(p, from);
    const z = dot(v, way);
    const r = Math.hypot(...sub(v, scale(way, z)));
    const tip = Math.tan(toRadians(59));
    // Narrows with depth: a width of 4 at 90 degrees leaves a radius of 2 - 1 = 1 at a depth of 1.
    // Halving softens the slanted distance without changing its sign.
    const cone = csink ? (csink.d / 2 - r - z * Math.tan(toRadians(csink.angle / 2))) * 0.5 : -1e9;
    // Bore, tip, counterbore and countersink are united by the largest depth, and -1e9 keeps an
    // absent one from ever counting. The whole starts 0.01 outside the face, so that its opening
    // is no border.
    return Math.min(z + 0.01, Math.max(
      Math.min(diameter / 2 - r, through ? 1e3 : depth - z),
      drillpoint === 'angle' && !through ? Math.min(diameter / 2 - r, (depth - z) * 0.5 + (diameter / 2 - r) / tip * 0.5) : -1e9,
      cbore ? Math.min(cbore.d / 2 - r, cbore.depth - z) : -1e9,
      cone,
    ));
  };
  // `n` looks out of the material, against `into`, and is left out in part of the draws.
  const hole = { id, type: 'hole', points: [at], ...(kind.next() < 0.6 && { n: scale(into, -1) }), diameter, through, depth, drillpoint, cbore, csink };
  const solo = one(at, into);
  // A hole in the side is only repeated in a row, because a turn about z would generally take its
  // start off the flat face.
  const again = kind.pick(['', 'row', side === 'side' ? 'row' : 'ring']);
  if (!again) return { name: `hole ${side}`, records: [hole], solid: without(before, solo) };
  const n = kind.whole(2, 4);
  const sym = kind.next() < 0.5;
  // Centres the copies around the original, with the odd one out on the positive side: four run
  // from -1 to 2, three from -1 to 1, and two from 0 to 1.
  const first = sym ? -Math.floor((n - 1) / 2) : 0;
  if (again === 'row') {
    const gap = size.between(4, 7) * kind.pick([1, -1]);
    const [axes, along] = kind.pick<[string, Vec3]>(side === 'side' ? [['yz', [0, 1, 0]]] : [['xy', [1, 0, 0]], ['xz', [1, 0, 0]]]);
    // One of these is the original again, at step 0. Cutting the same hole twice changes nothing.
    const copies = Array.from({ length: n }, (_, i) => one(add(at, scale(along, (first + i) * gap)), into));
    const row = { id: `${id}p`, type: 'pattern', feature: id, axes, nx: n, dx: gap, ny: 1, dy: 0, sym };
    return { name: `holes ${side} in a row`, records: [hole, row], solid: [solo, ...copies].reduce(without, before) };
  }
  const angle = kind.pick([360, 90, -120]);
  // In a full circle the last copy must not fall on the first, so four are 90 apart. In part of
  // one both ends are taken: four over 90 degrees are 30 apart.
  const step = angle === 360 ? 360 / n : angle / (n - 1);
  const copies = Array.from({ length: n }, (_, i) => {
    const m = m4Rot(step * (first + i), [0, 0, 0], [0, 0, 1]);
    // The direction may be moved like a point only because the ring turns about the origin.
    return one(m4Pt(m, at), m4Pt(m, into));
  });
  const ring = { id: `${id}p`, type: 'cpattern', feature: id, axis: 'z', n, angle, full: angle === 360, sym };
  return { name: `holes ${side} in a ring`, records: [hole, ring], solid: copies.reduce(without, before) };
}; // biome-ignore format: many options

// ---------- copies and moves

const copied: Maker = (kind, size, id, before, block) => {
  const n = kind.whole(2, 5);
  const sym = kind.next() < 0.5;
  const first = sym ? -Math.floor((n - 1) / 2) : 0;
  // Joins `count` copies of everything made so far, starting at step `from`. The records name only
  // body `a`, so this holds as long as `before` is that body alone.
  const places = (count: number, from: number, place: (i: number) => Mat4) =>
    Array.from({ length: count }, (_, i) => placed(before, place(from + i))).reduce(joined);
  const made = (name: string, fields: object, solid: Depth, ...first: object[]): Made => ({
    name,
    records: [...first, { id, body: 'a', ...fields }],
    solid,
  });
  const o = spot(size, block);
  const way = kind.pick(WAYS);
  const t: Vec3 = [size.between(-40, 40), size.between(-40, 40), size.between(-20, 20)];
  // Functions rather than finished results, so that only the chosen one draws from the dice.
  const kinds: (() => Made)[] = [
    () => {
      const [axes, u, v] = kind.pick<[string, Vec3, Vec3]>([['xy', [1, 0, 0], [0, 1, 0]], ['xz', [1, 0, 0], [0, 0, 1]], ['yz', [0, 1, 0], [0, 0, 1]]]); // biome-ignore format: axes
      const [dx, dy] = [size.between(8, 60) * kind.pick([1, -1]), size.between(8, 60) * kind.pick([1, -1])];
      const ny = kind.whole(1, 3);
      const low = sym ? -Math.floor((ny - 1) / 2) : 0;
      // The second direction is centred by its own count, just as the first is by `n`. Copies may
      // overlap, as steps start at 8 and the block is at least 20 wide.
      const steps = Array.from({ length: ny }, (_, k) =>
        places(n, first, i => m4Move(add(scale(u, i * dx), scale(v, (low + k) * dy)))),
      );
      return made('pattern', { type: 'pattern', axes, nx: n, dx, ny, dy, sym }, steps.reduce(joined));
    },
    () => {
      const angle = kind.pick([360, 0, 0]) || size.between(30, 330) * kind.pick([1, -1]);
      const step = angle === 360 ? 360 / n : angle / (n - 1);
      const axis = { a: o, b: add(o, scale(norm(way), 20)) };
      const solid = places(n, first, i => m4Rot(step * i, o, way));
      return made('cpattern', { type: 'cpattern', axis, n, angle, full: angle === 360, sym }, solid);
    },
    () => {
      const u = norm(way);
      // A mirror undoes itself, so the point can be reflected directly without an inverse. `u`
      // must have unit length, or the point would land in the wrong place.
      const image: Depth = p => before(sub(p, scale(u, 2 * dot(sub(p, o), u))));
      const join = kind.next() < 0.5;
      return made(join ? 'mirror joined' : 'mirror', { type: 'mirror', plane: { o, n: u }, join }, joined(before, image)); // biome-ignore format: one line
    },
    () => {
      const turns = [size.between(-180, 180, 1), kind.pick([0, 1]) * 40, kind.pick([0, 1]) * -70];
      const [rz, rx, ry] = turns;
      const rangle = kind.pick([0, 1]) * size.between(-90, 90);
      const axis = { a: o, b: add(o, scale(norm(way), 20)) };
      const copy = kind.next() < 0.5;
      // Each later step is multiplied on the left, so the list reads in the order of the moves:
      // about z, x, y and the free axis, then the shift. Turns do not commute, and a shift any
      // earlier would carry the body away from its pivot.
      const m = [m4Rot(rz, o, [0, 0, 1]), m4Rot(rx, o, [1, 0, 0]), m4Rot(ry, o, [0, 1, 0]), m4Rot(rangle, o, way), m4Move(t)].reduce((all, one) => m4Mul(one, all)); // biome-ignore format: one line
      const image = placed(before, m);
      return made('move', { type: 'move', t, rz, rx, ry, pivot: o, raxis: axis, rangle, copy }, copy ? joined(before, image) : image); // biome-ignore format: one line
    },
    () => {
      const factor = size.between(0.3, 3);
      const center = kind.pick<string | Vec3>(['origin', o]);
      const c: Vec3 = center === 'origin' ? [0, 0, 0] : o;
      // Looks up the unscaled point and scales the answer too: at factor 2, a point 10 from the
      // centre is asked at 5, and a depth of 3 there becomes 6.
      return made('scale', { type: 'scale', factor, center }, p => factor * before(add(c, scale(sub(p, c), 1 / factor)))); // biome-ignore format: one line
    },
    () => {
      const [r, sweep] = [size.between(40, 90), size.between(30, 200)];
      // Starts at the origin and follows the arc about [0, r], so the first copy stays where the
      // body is.
      const at = (degrees: number): Vec2 => [
        r * Math.sin(toRadians(degrees)),
        r - r * Math.cos(toRadians(degrees)),
      ];
      const path = sketch(`${id}s`, planeFromNormal([0, 0, 0], [0, 0, 1]), [{ t: 'arc', c: [0, r], r, a0: -Math.PI / 2, a1: toRadians(sweep) - Math.PI / 2 }]); // biome-ignore format: one line
      const orientation = kind.pick(['path', 'same']);
      const solid = places(n, 0, i => {
        const a = (sweep * i) / (n - 1);
        // Turning about the centre of the arc moves a copy along the path and turns it as well; a
        // plain move to the same place keeps its direction.
        return orientation === 'path' ? m4Rot(a, [0, r, 0], [0, 0, 1]) : m4Move([...at(a), 0]);
      });
      return made(
        `pathpattern ${orientation}`,
        { type: 'pathpattern', path: `${id}s`, n, orientation },
        solid,
        path,
      );
    },
  ];
  return kind.pick(kinds)();
};

// ---------- walls, dovetails and seams

const along: Maker = (kind, size, id, before, [w, d, h]) => {
  const top: Vec3 = [-w / 4, -d / 4, h];
  const edge: Vec3 = [0, -d / 2, h];
  const offset = size.between(6, d / 2);
  // The offset counts from the front edge at -d / 2, and at most reaches the middle of the block.
  const y = offset - d / 2;
  const what = kind.pick(['dovetail', 'dovetail', 'seam', 'rip', 'rib', 'rib']);
  if (what === 'dovetail') {
    const tail = kind.next() < 0.4;
    const [width, deep, angle] = [size.between(3, 8), size.between(1, 4), size.between(40, 80)];
    const clearance = kind.pick([0, 1]) * size.between(0.1, 0.4);
    // Only the tail gives way for the clearance; a groove keeps its full size.
    const less = tail ? clearance : 0;
    const through = kind.next() < 0.5;
    // `up` counts from the face, into the block for a groove and out of it for a tail. The width
    // is that at the face and grows from there: at 60 degrees, 3 further on, each side has gained
    // about 1.7. A groove begins 1 outside so that it surely opens the face.
    const section = (u: number, up: number) =>
      Math.min(up + (tail ? 0 : 1), deep - less - up, (width / 2 - less + up / Math.tan(toRadians(angle)) - Math.abs(u)) * Math.sin(toRadians(angle))); // biome-ignore format: one line
    const solid: Depth = p =>
      Math.min(section(p[1] - y, tail ? p[2] - h : h - p[2]), tail ? w / 2 - Math.abs(p[0]) : 1e3);
    const record = { id, type: 'dovetail', face: { o: top }, edge, kind: tail ? 'tail' : 'groove', width, depth: deep, angle, clearance, offset, through }; // biome-ignore format: one line
    // The post may stand in the way of a groove, which ends at the face.
    const known: Depth = p => (!tail && p[2] > h - 0.01 ? 0 : (tail ? joined : without)(before, solid)(p));
    return { name: tail ? 'dovetail tail' : 'dovetail groove', records: [record], solid: known };
  }
  if (what === 'seam' || what === 'rip') {
    const [thickness, gap] = [size.between(1, 4), size.between(0.6, 3)];
    const isSeam = what === 'seam';
    const half = thickness + gap / 2;
    // The seam is a slot of width `gap` and depth `thickness` in the top. The rip takes away the
    // edge itself: a thickness of 2 and a gap of 1 clear 2.5 down and 2.5 inwards.
    const solid: Depth = ([x, v, z]) =>
      isSeam
        ? Math.min(gap / 2 - Math.abs(v - y), z - h + thickness, h - z, w / 2 - Math.abs(x))
        : Math.min(half - Math.abs(v + d / 2), half - Math.abs(z - h), w / 2 - Math.abs(x));
    const record = { id, type: 'rip', edge, thickness, gap, ...(isSeam && { face: { o: top }, offset }) };
    return { name: what, records: [record], solid: without(before, solid) };
  }
  const plane: PlaneFrame = planeFromNormal([0, 0, size.between(2, h)], kind.pick<Vec3>([[0, 0, 1], [0, -1, 0], [1, 1, 0]])); // biome-ignore format: one line
  const [thickness, depth] = [size.between(1, 4), size.between(4, 20)];
  const pts: Vec2[] = [
    [-12, -2],
    [size.between(-4, 4), size.between(2, 9)],
    [13, -3],
  ];
  const [symmetric, flip] = [kind.next() < 0.4, kind.next() < 0.4];
  const solid: Depth = p => {
    const [x, v, z] = toLocal3(plane, p);
    // Symmetric goes before flipped. A depth of 10 fills -5 to 5 when symmetric, -10 to 0 when
    // flipped, and 0 to 10 otherwise.
    const up = symmetric ? z + depth / 2 : flip ? -z : z;
    // Both z are set to 0, so the distance to the nearer piece is taken within the sketch plane
    // alone.
    const beside = Math.min(...pts.slice(1).map((b, i) => segDist([x, v, 0], [...pts[i], 0], [...b, 0])));
    // The corner between both pieces is a mitre.
    if (dist([x, v, 0], [...pts[1], 0]) < thickness) return 0;
    return Math.min(thickness / 2 - beside, up, depth - up);
  };
  const lines = pts.slice(1).map((b, i) => ({ t: 'line', a: pts[i], b }));
  const type = kind.pick(['rib', 'web']);
  const records = [sketch(`${id}s`, plane, lines), { id, type, sketch: `${id}s`, thickness, depth, symmetric, flip }]; // biome-ignore format: one line
  return {
    name: `${type}${symmetric ? ' symmetric' : flip ? ' flipped' : ''}`,
    records,
    solid: joined(before, solid),
  };
};

// ---------- frames

const framed: Maker = (kind, size, id, before) => {
  const [label, a, b, t] = kind.pick<[string, number, number, number]>([['20 x 20 x 2', 20, 20, 2], ['30 x 30 x 2', 30, 30, 2], ['40 x 40 x 3', 40, 40, 3], ['40 x 20 x 2', 40, 20, 2]]); // biome-ignore format: sizes
  const [W, D] = [size.between(100, 300), size.between(100, 300)];
  const corner = kind.pick(['miter', 'butt', 'butt2']);
  const rotate = kind.pick([0, 90, 180]);
  const plane = planeFromNormal([0, 0, 60], kind.pick(WAYS));
  // Depth in a rectangle with rounded corners, exact at flat sides and at corners: 20 by 20 with
  // radius 4 gives 4 + 6 = 10 in the middle and 0 at the middle of a side.
  const rounded = (u: number, v: number, w: number, h: number, r: number) => {
    const [x, y] = [Math.abs(u) - w / 2 + r, Math.abs(v) - h / 2 + r];
    return r - Math.hypot(Math.max(x, 0), Math.max(y, 0)) - Math.min(Math.max(x, y), 0);
  };
  // Across the line, then along the normal, unless it is turned.
  const [w, h] = rotate === 90 ? [b, a] : [a, b];
  // The wall is what lies inside the outer outline and outside the inner one, so the hollow counts
  // as empty.
  const tube = (u: number, v: number) =>
    Math.min(rounded(u, v, w, h, 2 * t), -rounded(u, v, w - 2 * t, h - 2 * t, t));
  const solid: Depth = p => {
    const [x, y, z] = toLocal3(plane, p);
    // How far the point is outside the centre line of the frame, in each direction. The larger
    // belongs to the nearer side, so a single section serves all four.
    const [X, Y] = [Math.abs(x) - W / 2, Math.abs(y) - D / 2];
    if (corner === 'miter') {
      // Distance from the diagonal on which two sides meet. Only a narrow strip along that joint
      // is left open, as a mitre settles the rest of the corner.
      const gap = Math.abs(X - Y) / Math.SQRT2;
      return Math.max(-W, Math.min(tube(Math.max(X, Y), z), 1e3)) * (gap < 0.3 ? 0 : 1);
    }
    // Only between the corners, where both are alike.
    if (Math.abs(X) < w && Math.abs(Y) < w) return 0;
    return tube(Math.max(X, Y), z);
  };
  const rect = { t: 'rect', a: [-W / 2, -D / 2], b: [W / 2, D / 2] };
  const records = [
    sketch(`${id}s`, plane, [rect]),
    { id, type: 'weldment', members: [{ s: `${id}s` }], profile: a === b ? 'sqtube' : 'rectube', size: label, corner, rotate },
  ]; // biome-ignore format: records
  return { name: `frame ${corner}`, records, solid: joined(before, solid) };
};

/**
 * `last` is not listed and has to be called by its own name.
 */
export const MAKERS: Record<string, Maker> = { extruded, toFace, revolved, drilled, copied, along, framed };

/** What is joined with the first body at last, or cut from it. */
export const last: Maker = (kind, size, id, before, block) => {
  const op = kind.pick<Op>(['join', 'cut', 'cut']);
  const at = spot(size, block);
  const r = size.between(2, 7);
  if (kind.next() < 0.4)
    return { name: `ball ${op}`, records: [{ id, type: 'sphere', op, radius: r, at }], solid: OPS[op](before, p => r - dist(p, at)) }; // biome-ignore format: one line
  const dir = norm(kind.pick(WAYS));
  const height = size.between(4, 30);
  // `z` is a length only because `dir` has been normalised. Taking the foot of the point on the
  // axis gives the distance from it for any direction, and both ends are flat.
  const rod: Depth = p => {
    const z = dot(sub(p, at), dir);
    return Math.min(z, height - z, r - dist(p, add(at, scale(dir, z))));
  };
  return { name: `rod ${op}`, records: [{ id, type: 'cylinder', op, radius: r, height, at, dir }], solid: OPS[op](before, rod) }; // biome-ignore format: one line
};
