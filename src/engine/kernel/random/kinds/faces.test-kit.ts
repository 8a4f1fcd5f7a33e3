// For tests: parts of which single faces and edges are changed, at random. Where material has to be afterwards is worked
// out from the sizes alone.
import type { Dice } from '../../../../base/dice.test-kit';
import { toRadians } from '../../../../base/numbers';
import { add, cross, dot, norm, scale, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { planeFromNormal, toLocal3, toWorld } from '../../planes';
import { type Depth, joined, placed, shared, without } from '../judges/depths.test-kit';

export interface Case {
  name: string;
  before: object[];
  change: object[];
  wanted: Depth;
}

const { abs, hypot, max, min, PI, SQRT1_2, tan } = Math;
type Size = { w: number; d: number; h: number };

/** Standing on z = `low`, around x = y = 0. */
const block =
  ({ w, d, h }: Size, low = 0): Depth =>
  ([x, y, z]) =>
    min(w / 2 - abs(x), d / 2 - abs(y), z - low, low + h - z);
const rod =
  (r: number, low: number, high: number, [cx, cy] = [0, 0]): Depth =>
  ([x, y, z]) =>
    min(r - hypot(x - cx, y - cy), z - low, high - z);
/** Behind a plane, seen along its normal. */
const behind =
  (o: Vec3, n: Vec3): Depth =>
  p =>
    -dot(sub(p, o), n);

const box = (size: Size, more: object = {}) => ({ type: 'box', ...size, ...more });
const cylinder = (radius: number, low: number, high: number, [x, y] = [0, 0], op = 'cut') => ({
  type: 'cylinder',
  radius,
  height: high - low,
  at: [x, y, low],
  op,
});

const randomBlock = (d: Dice): Size => ({ w: d.between(12, 60), d: d.between(12, 60), h: d.between(5, 40) });

interface Extra {
  records: object[];
  /** With the top of the block at another height. */
  on: (block: Depth, top: number) => Depth;
}

/** A hole down through the block, or a post on it, off its middle. */
function extra(d: Dice, { w, d: depth, h }: Size): Extra {
  const place: Vec2 = [d.pick([1, -1]) * 0.27 * w, d.pick([1, -1]) * 0.27 * depth];
  const r = d.between(0.05, 0.2) * min(w, depth);
  const height = d.between(2, 15);
  return d.pick<Extra>([
    { records: [], on: solid => solid },
    { records: [cylinder(r, -1, h + 1, place)], on: solid => without(solid, rod(r, -99, 199, place)) },
    {
      records: [cylinder(r, h, h + height, place, 'join')],
      // What the face moves past stays free of it.
      on: (solid, top) =>
        top > h + height
          ? without(solid, rod(r, h + height, 199, place))
          : joined(solid, rod(r, min(top, h) - 0.01, h + height, place)),
    },
  ]);
}

const moved = (d: Dice): Case => {
  const size = randomBlock(d);
  const more = extra(d, size);
  const by = d.pick([d.between(0.1, 12), -d.between(0.1, 0.9) * size.h]);
  const p = [0, 0, size.h];
  const change = d.pick([
    { type: 'offsetface', faces: [p] },
    { type: 'presspull', face: { p } },
  ]);
  return {
    name: `top ${change.type} ${by}`,
    before: [box(size), ...more.records],
    change: [{ ...change, distance: by }],
    wanted: more.on(block({ ...size, h: size.h + by }), size.h + by),
  };
};

/** Balls, rings and cones, whole or cut in half. */
const swollen = (d: Dice): Case => {
  const [r, by] = [d.between(5, 20), d.between(0.3, 4) * d.pick([1, -1])];
  const halved = d.next() < 0.5;
  const half = halved ? [{ type: 'box', w: 200, d: 200, h: 100, at: [0, 0, -100], op: 'cut' }] : [];
  const over = (solid: Depth) => (halved ? shared(solid, behind([0, 0, 0], [0, 0, -1])) : solid);
  if (d.next() < 0.5)
    return {
      name: `ball ${halved} ${by}`,
      before: [{ type: 'sphere', radius: r }, ...half],
      change: [{ type: 'offsetface', faces: [[r * 0.6, 0, r * 0.8]], distance: by }],
      wanted: over(p => r + by - hypot(...p)),
    };
  const R = r + d.between(5, 20);
  return {
    name: `ring ${halved} ${by}`,
    before: [{ type: 'torus', R, r }, ...half],
    change: [{ type: 'offsetface', faces: [[R + 0.6 * r, 0, 0.8 * r]], distance: by }],
    wanted: over(([x, y, z]) => r + by - hypot(hypot(x, y) - R, z)),
  };
};

const SIDES: [Vec3, 'w' | 'd'][] = [[[1, 0, 0], 'w'], [[0, 1, 0], 'd'], [[-1, 0, 0], 'w'], [[0, -1, 0], 'd']]; // biome-ignore format: sides

const tilted = (d: Dice): Case => {
  const size = randomBlock(d);
  const sides = SIDES.filter(() => d.next() < 0.6);
  if (!sides.length) sides.push(SIDES[0]);
  const [z, angle, up] = [d.pick([0, size.h, d.between(-5, size.h + 5)]), d.between(0.5, 15) * d.pick([1, -1]), d.pick([1, -1])]; // biome-ignore format: numbers
  const flip = d.next() < 0.3;
  const hole = d.next() < 0.4 ? d.between(1, 0.2 * min(size.w, size.d)) : 0;
  const lean = tan(toRadians(flip ? -angle : angle)) * up;
  const planes = SIDES.map(([n, key]) => {
    const slope = sides.some(([other]) => other === n) ? lean : 0;
    // It narrows along the pull.
    return behind(add(scale(n, size[key] / 2), [0, 0, z]), norm(add(n, [0, 0, slope])));
  });
  const whole = planes.reduce(shared, p => min(p[2], size.h - p[2]));
  return {
    name: `${sides.length} sides tilted by ${angle} at ${z} ${flip}`,
    before: [box(size), ...(hole ? [cylinder(hole, -1, size.h + 1)] : [])],
    change: [
      {
        type: 'draft',
        faces: sides.map(([n, key]) => add(scale(n, size[key] / 2), [0, 0, size.h / 2])),
        angle,
        flip,
        plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, up] },
      },
    ],
    wanted: hole ? without(whole, rod(hole, -9, 99)) : whole,
  };
};

const tiltedRound = (d: Dice): Case => {
  const [r, h, angle] = [d.between(4, 25), d.between(4, 40), d.between(0.5, 10) * d.pick([1, -1])];
  const z = d.pick([0, h, d.between(0, h)]);
  const wide = d.next() < 0.5 ? 0 : r + d.between(3, 20);
  const radius = (at: number) => r + (wide ? 1 : -1) * tan(toRadians(angle)) * (at - z);
  const cone: Depth = ([x, y, at]) => min(radius(at) - hypot(x, y), wide ? 99 : min(at, h - at));
  return {
    name: `${wide ? 'hole' : 'shaft'} ${r} x ${h} tilted by ${angle} at ${z}`,
    before: wide ? [cylinder(wide, 0, h, [0, 0], 'new'), cylinder(r, 0, h)] : [cylinder(r, 0, h, [0, 0], 'new')], // biome-ignore format: a choice
    change: [
      {
        type: 'draft',
        faces: [[r * SQRT1_2, r * SQRT1_2, h / 2]],
        angle,
        plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
      },
    ],
    wanted: wide ? without(rod(wide, 0, h), cone) : cone,
  };
};

const replaced = (d: Dice): Case => {
  const size = randomBlock(d);
  const more = extra(d, size);
  const isPost = (more.records[0] as { op?: string })?.op === 'join';
  const top = d.between(-0.3 * size.h, 15) + size.h;
  const n = norm([d.between(-0.4, 0.4), d.between(-0.4, 0.4), 1]);
  const column = block({ ...size, h: 300 });
  const face = { type: 'replaceface', faces: [[0, 0, size.h]] };
  if (d.next() < 0.6)
    return {
      name: `top to a plane at ${top}`,
      before: [box(size), ...(isPost ? [] : more.records), { id: 'pl', type: 'plane', base: { o: [0, 0, top], n } }], // biome-ignore format: a list
      change: [{ ...face, target: { plane: 'pl' } }],
      wanted: shared(isPost ? column : more.on(column, 300), behind([0, 0, top], n)),
    };
  const r = hypot(size.w, size.d) * d.between(0.6, 2);
  const o: Vec3 = [0, 0, size.h + r + d.between(0.5, 10)];
  return {
    name: `top to a ball of ${r}`,
    before: [box(size), { type: 'sphere', radius: r, at: o, op: 'new' }],
    change: [
      { ...face, target: { p: [0, 0, o[2] - r] } },
      { type: 'remove', body: 'f1' },
    ],
    wanted: without(block({ ...size, h: o[2] }), p => r - hypot(...sub(p, o))),
  };
};

/** Edges of a block by the middle of each and the sides that meet there. */
function edgeOf(d: Dice, { w, d: depth, h }: Size): { p: Vec3; a: Vec3; b: Vec3 } {
  const sides = d.pick<[Vec3, Vec3]>([
    [[1, 0, 0], [0, 1, 0]], [[-1, 0, 0], [0, 1, 0]], [[1, 0, 0], [0, 0, 1]], [[0, -1, 0], [0, 0, 1]], [[0, 1, 0], [0, 0, -1]],
  ]); // biome-ignore format: pairs
  const [a, b] = sides;
  const half: Vec3 = [w / 2, depth / 2, h / 2];
  const p = [0, 1, 2].map(i => (a[i] + b[i]) * half[i]) as Vec3;
  return { p: add(p, [0, 0, h / 2]), a, b };
}

const beveled = (d: Dice): Case => {
  const size = randomBlock(d);
  const { p, a, b } = edgeOf(d, size);
  const most = 0.45 * min(size.w, size.d, size.h);
  const [one, two] = [d.between(0.3, most), d.between(0.3, most)];
  const flip = d.next() < 0.5;
  // The first distance is measured on the face that looks up more, else on the one that looks more towards y, then x.
  const rank = (n: Vec3) => 100 * n[2] + 10 * n[1] + n[0];
  const first = rank(a) > rank(b) !== flip ? a : b;
  const second = first === a ? b : a;
  const byAngle = d.next() < 0.3;
  const angle = (Math.atan2(two, one) * 180) / PI;
  // On a face the cut runs against the normal of the other one.
  const corners = [sub(p, scale(second, one)), sub(p, scale(first, two))];
  const along = cross(a, b);
  const out = norm(cross(sub(corners[1], corners[0]), along));
  const n = dot(out, add(a, b)) > 0 ? out : scale(out, -1);
  return {
    name: `chamfer ${one} ${two} ${byAngle} ${flip}`,
    before: [box(size)],
    change: [
      { type: 'chamfer', edges: [p], distance: one, flip, ...(byAngle ? { angle } : { distance2: two }) },
    ],
    wanted: shared(block(size), behind(corners[0], n)),
  };
};

const rounded = (d: Dice): Case => {
  const size = randomBlock(d);
  const { p, a, b } = edgeOf(d, size);
  const r = d.between(0.3, 0.95 * min(size.w, size.d, size.h));
  const axis = sub(p, scale(add(a, b), r));
  const corner: Depth = q => {
    const [s, t] = [a, b].map(n => dot(sub(q, axis), n));
    return s > 0 && t > 0 ? r - hypot(s, t) : r;
  };
  return {
    name: `fillet ${r}`,
    before: [box(size)],
    change: [{ type: 'fillet', edges: [p], radius: r }],
    wanted: shared(block(size), corner),
  };
};

const roundedOver = (d: Dice): Case => {
  const size = { w: d.between(2, 15), d: d.between(16, 60), h: d.between(10, 40) };
  const r = size.w / 2;
  const dome: Depth = ([x, , z]) => (z > size.h - r ? r - hypot(x, z - size.h + r) : r);
  return {
    name: 'full round',
    before: [box(size)],
    change: [{ type: 'fullround', face: { o: [0, 0, size.h] } }],
    wanted: shared(block(size), dome),
  };
};

/** Rounds, bevels and holes made, and taken away again. */
const undone = (d: Dice): Case => {
  const size = randomBlock(d);
  const notch = d.next() < 0.5;
  const [x, z] = [d.between(-0.2, 0.2) * size.w, d.between(0.3, 0.7) * size.h];
  const step = { type: 'box', w: size.w, d: 2 * size.d, h: size.h, at: [x + size.w / 2, 0, z], op: 'cut' };
  const part = notch ? without(block(size), (p => min(p[0] - x, p[2] - z))) : block(size); // biome-ignore format: a choice
  const before = [box(size), ...(notch ? [step] : [])];
  const most = 0.2 * min(size.w, size.d, size.h);
  const s = d.between(0.2, most);
  const left = -size.w / 2;
  const what = d.below(4);
  if (what < 2) {
    const edges = notch && d.next() < 0.5 ? [[x, 0, z]] : [[left, size.d / 2, size.h / 2]];
    const [e] = edges;
    const inner = e[0] === x;
    const way = inner ? [1, 0, 1] : [1, -1, 0];
    const off = what ? 0.5 * s : (1 - SQRT1_2) * s;
    const q = e.map((v, i) => v + off * way[i]);
    return {
      name: `${what ? 'chamfer' : 'fillet'} ${s} taken back ${inner ? 'from the inner corner' : ''}`,
      before: [
        ...before,
        what ? { type: 'chamfer', edges, distance: s } : { type: 'fillet', edges, radius: s },
      ],
      change: [{ type: 'removefaces', faces: [{ p: q }] }],
      wanted: part,
    };
  }
  const through = d.next() < 0.5;
  const place: Vec2 = [left / 2, d.between(-0.3, 0.3) * size.d];
  const low = through ? -1 : d.between(0.2, 0.8) * size.h;
  const wall = [place[0], place[1] + s, (size.h + max(low, 0)) / 2];
  return {
    name: `hole ${s} filled`,
    before: [...before, cylinder(s, low, size.h + 1, place)],
    change: [what === 2 ? { type: 'fillhole', faces: [{ o: wall }] } : { type: 'removefaces', faces: [{ p: wall }] }], // biome-ignore format: a choice
    wanted: part,
  };
};

/** An end moved, then a side, then a corner rounded, or a round one swollen: each runs on past where the end was. */
const grown = (d: Dice): Case => {
  const { w, d: depth, h } = randomBlock(d);
  const frame = planeFromNormal(
    [d.between(-200, 200), d.between(-200, 200), d.between(-200, 200)],
    d.pick([[0, 0, 1], [d.between(-1, 1), d.between(-1, 1), d.between(0.1, 1)]]),
  ); // biome-ignore format: a choice
  const at = (x: number, y: number, z: number) => toWorld(frame, [x, y, z]);
  const isMesh = d.next() < 0.3;
  const r = isMesh || d.next() < 0.3 ? 0 : d.between(0.1, 0.45) * min(w, depth);
  const hole = isMesh || d.next() < 0.5 ? 0 : d.between(0.05, 0.2) * min(w, depth);
  const place: Vec2 = [0.2 * w, -0.2 * depth];
  const [up, out] = [d.pick([d.between(0.5, 12), -d.between(0.1, 0.5) * h]), d.between(0.5, 12)];
  const low = d.next() < 0.5;
  const [bottom, top] = low ? [-up, h] : [0, h + up];
  const middle = (bottom + top) / 2;
  const swells = r > 0 && d.next() < 0.5;
  const round = swells ? 0 : d.between(0.1, 0.45) * min(w, depth);
  const swell = d.between(0.2, 4);
  const push = (p: Vec3, distance: number) =>
    d.pick([{ type: 'presspull', face: { p } }, { type: 'offsetface', faces: [p] }].map(one => ({ ...one, distance }))); // biome-ignore format: a choice
  /** Within a corner of the outline, that far round. */
  const corner = (inX: number, inY: number, radius: number) =>
    inX < radius && inY < radius ? radius - hypot(radius - inX, radius - inY) : min(inX, inY);
  const part: Depth = ([x, y, z]) =>
    min(
      corner(x + w / 2, depth / 2 - abs(y), r),
      corner(w / 2 + out - x, depth / 2 - y, round),
      w / 2 + out - x,
      z - bottom,
      top - z,
    );
  const [cx, cy] = [r - w / 2, depth / 2 - r];
  const swollen: Depth = ([x, y, z]) =>
    min(r + swell - hypot(x - cx, y - cy), cx - x, y - cy, z - bottom, top - z);
  const changed = swells ? joined(part, swollen) : part;
  const rounds = { type: 'fillet', edges: [at(-w / 2, depth / 2, h / 2), at(-w / 2, -depth / 2, h / 2)], radius: r }; // biome-ignore format: a record
  const drill = {
    type: 'cylinder',
    radius: hole,
    height: h + 2,
    at: at(...place, -1),
    dir: frame.n,
    op: 'cut',
  };
  return {
    name: `${low ? 'foot' : 'top'} moved by ${up}, side by ${out}, ${swells ? `corner swollen by ${swell}` : `corner rounded by ${round}`} ${isMesh ? 'on a mesh' : ''}`,
    before: [
      box({ w, d: depth, h }, { at: frame.o, dir: frame.n }),
      ...(r ? [rounds] : []),
      ...(hole ? [drill] : []),
      ...(isMesh ? [{ type: 'tessellate' }] : []),
    ],
    change: [
      push(at(-0.1 * w, 0.1 * depth, low ? 0 : h), up),
      push(at(w / 2, 0, middle), out),
      swells
        ? { type: 'offsetface', faces: [at(cx - SQRT1_2 * r, cy + SQRT1_2 * r, middle)], distance: swell }
        : { type: 'fillet', edges: [at(w / 2 + out, depth / 2, middle)], radius: round },
    ],
    wanted: placed(hole ? without(changed, rod(hole, -99, 199, place)) : changed, p => toLocal3(frame, p)),
  };
};

const CASES = [moved, moved, swollen, tilted, tilted, tiltedRound, replaced, replaced, beveled, rounded, roundedOver, undone, undone, grown, grown]; // biome-ignore format: a list

export function randomCase(d: Dice): Case {
  const { change, before, ...rest } = d.pick(CASES)(d);
  const named = (records: object[], key: string) => records.map((f, i) => ({ id: `${key}${i}`, ...f }));
  return { ...rest, before: named(before, 'f'), change: named(change, 'x') };
}
