// For tests: parts as people make them with scripts, and the same parts worked out by arithmetic.
import type { Vec2, Vec3 } from '../../base/vec';
import {
  and,
  around,
  ball,
  behind,
  block,
  type Field,
  hose,
  less,
  or,
  prism,
  ring,
  rod,
  turnedSolid,
} from './fields.test-kit';
import { circle, line, type Maker, Z } from './shared.test-kit';
import { bottle, cutCup, hopper, tub, vase } from './vessels.test-kit';

const bracket: Maker = (kn, kind, size) => {
  const [w, d, t] = [size.between(50, 120, 5), size.between(30, 60, 5), size.between(4, 12, 1)];
  const [high, thick] = [size.between(30, 80, 5), size.between(4, 12, 1)];
  const round = kind.next() < 0.5 ? size.between(2, 8, 0.5) : 0;
  kn.box(w, d, t);
  if (round) kn.fillet(round, 'vertical');
  let part = block([w, d, t], [0, 0, 0], round);
  const x = -w / 2 + (kind.next() < 0.5 ? thick / 2 : w / 4);
  const sunk = kind.pick([0, 0, t]);
  kn.box(thick, d, high, { x, z: t - sunk, op: 'join' });
  part = or(part, block([thick, d, high], [x, 0, t - sunk]));
  const gussets = kind.whole(0, 2);
  for (let i = 0; i < gussets; i++) {
    const [g, leg, up] = [
      size.between(3, 8, 1),
      size.between(10, w / 2 - thick - 2, 1),
      size.between(10, high - 2, 1),
    ];
    const y = gussets === 1 ? 0 : (i ? 1 : -1) * (d / 2 - g / 2);
    const corners: Vec2[] = [
      [x + thick / 2, t],
      [x + thick / 2 + leg, t],
      [x + thick / 2, t + up],
    ];
    kn.extrude(kn.sketch({ origin: [0, y - g / 2, 0], normal: [0, -1, 0] }).polyline(corners), -g, {
      op: 'join',
    });
    part = or(part, prism(corners, y - g / 2, y + g / 2, 'y'));
  }
  const r = size.between(1.5, 5, 0.25);
  const holes: Vec3[] = [
    [w / 4 + 5, d / 4, t],
    [w / 4 + 5, -d / 4, t],
  ];
  kn.holes(holes, 2 * r, { normal: Z });
  part = less(part, ...holes.map(([u, v]) => rod(r, t + 2, [u, v, -1])));
  const bore = size.between(2, 8, 0.5);
  const z = t + high - bore - size.between(4, 10, 1);
  if (z - bore > t + 1) {
    const wide = kind.next() < 0.5;
    const deep = size.between(1, thick - 1, 0.5);
    kn.hole(x + thick / 2, 0, z, 2 * bore, {
      depth: thick + 1,
      normal: [1, 0, 0],
      ...(wide && { cbore_d: 2 * bore + 4, cbore_depth: deep }),
    });
    part = less(
      part,
      rod(bore, thick + 1, [x + thick / 2, 0, z], [-1, 0, 0]),
      ...(wide ? [rod(bore + 2, deep, [x + thick / 2, 0, z], [-1, 0, 0])] : []),
    );
  }
  return [part];
};

const flange: Maker = (kn, kind, size) => {
  const [r, t] = [size.between(30, 80, 2.5), size.between(6, 20, 1)];
  const hub = size.between(12, 0.6 * r, 1);
  const bore = hub - size.between(2, 6, 0.5);
  const high = size.between(10, 50, 5);
  const foot = Math.min(hub + size.between(1, 8, 1), 0.8 * r);
  const necked = kind.next() < 0.5;
  let part: Field;
  if (necked) {
    const outline: Vec2[] = [
      [0, 0],
      [r, 0],
      [r, t],
      [foot, t],
      [hub, t + high / 2],
      [hub, t + high],
      [0, t + high],
    ];
    kn.revolve(kn.sketch('XZ').polyline(outline));
    part = turnedSolid(outline);
  } else {
    kn.cylinder(r, t);
    kn.cylinder(hub, high, { z: t, op: 'join' });
    part = or(rod(r, t, [0, 0, 0]), rod(hub, high, [0, 0, t]));
  }
  kn.cylinder(bore, high + t, { op: 'cut' });
  part = less(part, rod(bore, high + t, [0, 0, 0]));
  const n = kind.pick([3, 4, 5, 6, 8, 12]);
  const at = (r + foot) / 2;
  const bolt = Math.min((r - foot) / 3, size.between(2, 7, 0.5), at * Math.sin(Math.PI / n) - 1);
  if (bolt > 1) {
    const places = circle(n, at, kind.pick([0, Math.PI / n]));
    kn.holes(
      places.map(([x, y]) => [x, y, t]),
      2 * bolt,
      { normal: Z },
    );
    part = less(part, ...places.map(([x, y]) => rod(bolt, t + 1, [x, y, -0.5])));
  }
  if (kind.next() < 0.6) {
    // Right across, through both walls of the hub.
    const cross = size.between(1, Math.min(0.95 * bore, high / 4), 0.5);
    const z = t + 0.75 * high;
    const way: Vec3 = kind.pick([
      [1, 0, 0],
      [0, 1, 0],
      [1, 1, 0],
    ]);
    const far = 2 * r;
    const n2 = Math.hypot(...way);
    const from = way.map((v, i) => (-v / n2) * far + (i === 2 ? z : 0)) as Vec3;
    kn.cylinder(cross, 2 * far, { x: from[0], y: from[1], z, direction: way, op: 'cut' });
    part = less(part, rod(cross, 2 * far, from, way));
  }
  if (kind.next() < 0.5) {
    const [key, deep] = [size.between(2, bore, 1), size.between(0.5, Math.max(0.5, hub - bore - 1), 0.5)];
    kn.box(key, bore + deep, high + t, { y: (bore + deep) / 2, op: 'cut' });
    part = less(part, block([key, bore + deep, high + t], [0, (bore + deep) / 2, 0]));
  }
  if (kind.next() < 0.4) {
    const flat = hub - size.between(0.5, Math.max(0.5, hub - bore - 0.5), 0.5);
    kn.box(4 * r, r, high, { y: -flat - r / 2, z: t, op: 'cut' });
    part = less(part, block([4 * r, r, high], [0, -flat - r / 2, t]));
  }
  return [part];
};

const housing: Maker = (kn, kind, size) => {
  const [w, d, h, t] = [
    size.between(50, 130, 5),
    size.between(40, 90, 5),
    size.between(20, 60, 5),
    size.between(1.2, 4, 0.2),
  ];
  const round = kind.next() < 0.75 ? size.between(1, 15, 0.5) : 0;
  kn.box(w, d, h);
  if (round) kn.fillet(round, 'vertical');
  kn.shell(t, 'top');
  let part = less(
    block([w, d, h], [0, 0, 0], round),
    block([w - 2 * t, d - 2 * t, h], [0, 0, t], Math.max(0, round - t)),
  );
  const [post, pin] = [size.between(2.5, 5, 0.5), size.between(0.75, 1.5, 0.25)];
  const up = size.between(5, h - t - 1, 1);
  const [px, py] = [
    w / 2 - t - post - size.pick([0, 0, 0.5, 3]) * 1,
    d / 2 - t - post - size.pick([0, 0, 0.5, 3]),
  ];
  const places: Vec2[] = kind.pick<Vec2[]>([
    [],
    [
      [px, py],
      [-px, -py],
    ],
    [
      [px, py],
      [-px, py],
      [px, -py],
      [-px, -py],
    ],
  ]);
  const clear = 2.5 + round; // where a post would stick out of a round corner it is set back
  const inside = ([x, y]: Vec2): Vec2 => [
    Math.sign(x) * Math.min(Math.abs(x), w / 2 - post - t - clear * 0.3),
    Math.sign(y) * Math.min(Math.abs(y), d / 2 - post - t - clear * 0.3),
  ];
  const posts = places.map(inside);
  for (const [x, y] of posts) {
    kn.cylinder(post, up, { x, y, z: t, op: 'join' });
    part = or(part, rod(post, up, [x, y, t]));
  }
  if (posts.length) {
    kn.holes(
      posts.map(([x, y]) => [x, y, t + up]),
      2 * pin,
      { depth: up - 1, normal: Z },
    );
    part = less(part, ...posts.map(([x, y]) => rod(pin, up - 1, [x, y, t + 1])));
  }
  if (kind.next() < 0.6) {
    const r = size.between(1.5, 0.3 * h, 0.5);
    const z = t + (h - t) / 2;
    kn.cylinder(r, 4 * t + 2 * w, { x: kind.pick([0, -2 * w]), z, direction: [1, 0, 0], op: 'cut' });
    const from = kn.features().at(-1)!.at as Vec3;
    part = less(part, rod(r, 4 * t + 2 * w, from, [1, 0, 0]));
  }
  if (kind.next() < 0.4) {
    const [wall, tall] = [size.between(1, 3, 0.5), size.between(3, h - t, 1)];
    kn.box(wall, d - 2 * t, tall, { x: size.between(-w / 4, w / 4, 1), z: t, op: 'join' });
    const [x] = kn.features().at(-1)!.at as Vec3;
    part = or(part, block([wall, d - 2 * t, tall], [x, 0, t]));
  }
  if (kind.next() < 0.5) {
    // A lid with a rim that goes inside.
    const [gap, deep] = [size.between(0.1, 0.4, 0.1), size.between(2, 5, 0.5)];
    const inner = t + gap;
    kn.box(w, d, t, { z: h + 10 });
    const lid = kn.lastBody().key;
    if (round) kn.fillet(round, 'vertical', { body: lid });
    kn.extrude(
      kn.sketch('XY', { offset: h + 10 }).rect(w - 2 * inner - 2 * round, d - 2 * inner - 2 * round),
      -deep,
      { op: 'join', targets: lid },
    );
    return [
      part,
      or(
        block([w, d, t], [0, 0, h + 10], round),
        block([w - 2 * inner - 2 * round, d - 2 * inner - 2 * round, deep], [0, 0, h + 10 - deep]),
      ),
    ];
  }
  return [part];
};

const manifold: Maker = (kn, kind, size) => {
  const [w, d, h] = [size.between(40, 100, 10), size.between(30, 60, 10), size.between(30, 60, 10)];
  kn.box(w, d, h);
  let part = block([w, d, h], [0, 0, 0]);
  const usual = size.between(3, 8, 1);
  const bores: Field[] = [];
  for (let n = kind.whole(2, 6); n > 0; n--) {
    const r = kind.next() < 0.6 ? usual : size.between(2, 9, 0.5);
    const axis = kind.pick([0, 1, 2]);
    const middle: Vec3 = [0, 0, h / 2];
    const off = kind.pick([0, 0, 1]);
    const at = middle.map((m, i) => (i === axis ? m : m + off * size.between(-8, 8, 1))) as Vec3;
    const way = [0, 0, 0] as Vec3;
    const sign = kind.pick([1, -1]);
    way[axis] = -sign;
    const face = [w / 2, d / 2, h / 2][axis];
    at[axis] = middle[axis] + sign * face;
    const through = kind.next() < 0.3;
    const deep = through ? 2 * face : size.pick([face, face + usual, 1.4 * face]);
    const out = way.map(v => -v) as Vec3;
    const wide = kind.next() < 0.4;
    const open = { cbore_d: 2 * r + 6, cbore_depth: size.between(2, 6, 1) };
    if (kind.next() < 0.5) {
      kn.hole(...at, 2 * r, { normal: out, ...(through ? { through } : { depth: deep }), ...(wide && open) });
      if (wide) bores.push(rod(r + 3, open.cbore_depth, at, way));
    } else kn.cylinder(r, deep, { x: at[0], y: at[1], z: at[2], direction: way, op: 'cut' });
    bores.push(rod(r, deep, at, way));
  }
  part = less(part, ...bores);
  if (kind.next() < 0.4) {
    const r = size.between(usual, 14, 1);
    kn.sphere(r, { z: h / 2, op: 'cut' });
    part = less(part, ball(r, [0, 0, h / 2]));
  }
  return [part];
};

const knob: Maker = (kn, kind, size) => {
  const [r, h] = [size.between(8, 30, 1), size.between(8, 30, 1)];
  const top = r - size.between(0, r / 3, 0.5);
  const outline: Vec2[] = [
    [0, 0],
    [r, 0],
    [r, h / 3],
    [top, h],
    [0, h],
  ];
  kn.revolve(kn.sketch('XZ').polyline(outline));
  let part = turnedSolid(outline);
  if (kind.next() < 0.5) {
    // A dome: a ball whose middle lies on the axis.
    const big = top * size.pick([1, 1.2, 2]);
    const z = h - Math.sqrt(Math.max(0, big * big - top * top));
    kn.sphere(big, { z, op: 'join' });
    part = or(part, ball(big, [0, 0, z]));
  }
  const n = kind.pick([6, 8, 12, 18]);
  const grip = Math.min(size.between(1, 5, 0.5), (r * Math.PI) / n - 0.3);
  const off = size.pick([0, 0.3, 0.6]) * grip;
  kn.cylinder(grip, h + 2, { x: r + off, z: -1 });
  kn.circularPattern(1, n);
  kn.combine(0, 1, 'cut');
  part = less(part, around(rod(grip, h + 2, [r + off, 0, -1]), n));
  const bore = size.between(2, 0.45 * r, 0.5);
  const deep = size.between(3, 0.9 * h, 1);
  kn.cylinder(bore, deep, {});
  const flat = bore * size.pick([0.5, 0.7, 0.9]);
  kn.box(2 * bore, 2 * bore, deep, { x: flat - bore });
  kn.combine(1, 2, 'intersect');
  kn.combine(0, 1, 'cut');
  return [
    less(part, and(rod(bore, deep, [0, 0, 0]), block([2 * bore, 2 * bore, deep], [flat - bore, 0, 0]))),
  ];
};

const pulley: Maker = (kn, kind, size) => {
  const grooves = kind.whole(1, 4);
  const [r, wide, deep, rim] = [
    size.between(25, 70, 2.5),
    size.between(6, 12, 1),
    size.between(4, 8, 0.5),
    size.between(1, 4, 0.5),
  ];
  const bottom = wide * size.between(0.2, 0.6, 0.1);
  const outline: Vec2[] = [
    [0, 0],
    [r, 0],
  ];
  let z = rim;
  for (let i = 0; i < grooves; i++, z += wide + rim)
    outline.push(
      [r, z],
      [r - deep, z + (wide - bottom) / 2],
      [r - deep, z + (wide + bottom) / 2],
      [r, z + wide],
    );
  outline.push([r, z], [0, z]);
  kn.revolve(kn.sketch('XZ').polyline(outline));
  let part = turnedSolid(outline);
  const hub = size.between(8, 0.4 * r, 1);
  const shaft = hub - size.between(2, 5, 0.5);
  const tall = size.between(2, 15, 1);
  kn.cylinder(hub, z + tall, { op: 'join' });
  part = or(part, rod(hub, z + tall, [0, 0, 0]));
  kn.cylinder(shaft, z + tall, { op: 'cut' });
  part = less(part, rod(shaft, z + tall, [0, 0, 0]));
  const n = kind.pick([3, 4, 5, 6]);
  const inner = r - deep - 1.5;
  const hole = Math.min((inner - hub) / 2 - 0.5, ((hub + inner) / 2) * Math.sin(Math.PI / n) - 0.5);
  if (hole > 1.5) {
    const places = circle(n, (hub + inner) / 2);
    const sketch = kn.sketch('XY');
    for (const [x, y] of places) sketch.circle(x, y, hole);
    kn.extrude(sketch, z, { op: 'cut' });
    part = less(part, ...places.map(([x, y]) => rod(hole, z, [x, y, 0])));
  }
  if (kind.next() < 0.6) {
    const screw = size.between(1, Math.max(1, tall / 3), 0.5);
    kn.cylinder(screw, hub + 5, { z: z + tall / 2, direction: [0, 1, 0], op: 'cut' });
    part = less(part, rod(screw, hub + 5, [0, 0, z + tall / 2], [0, 1, 0]));
  }
  return [part];
};

const impeller: Maker = (kn, kind, size) => {
  const [r, t, high] = [size.between(25, 70, 5), size.between(2, 8, 1), size.between(6, 25, 1)];
  const hub = size.between(6, 0.35 * r, 1);
  const top = hub * size.pick([1, 0.7, 0.5]);
  const outline: Vec2[] = [
    [0, 0],
    [r, 0],
    [r, t],
    [hub, t],
    [top, t + high + 3],
    [0, t + high + 3],
  ];
  kn.revolve(kn.sketch('XZ').polyline(outline));
  const body = turnedSolid(outline);
  const n = kind.pick([3, 5, 6, 7, 9]);
  const thick = size.between(1, 4, 0.5);
  const bend = size.between(0, 0.5, 0.05);
  const steps = kind.pick([1, 2, 5]);
  const reach = r * size.pick([0.9, 1, 1]);
  const mids = Array.from({ length: steps + 1 }, (_, i): Vec2 => {
    const at = 0.5 * top + ((reach - 0.5 * top) * i) / steps;
    return [at, bend * at * (i / steps)];
  });
  const side = (s: number) => mids.map(([x, y]): Vec2 => [x, y + (s * thick) / 2]);
  const blade = [...side(-1), ...side(1).reverse()];
  kn.extrude(kn.sketch('XY', { offset: t - kind.pick([0, 0, 1]) }).polyline(blade), high, { op: 'new' });
  const from = kn.features().at(-2)!.plane.o[2];
  const isTrimmed = kind.next() < 0.5;
  kn.circularPattern(1, n);
  kn.combine(0, 1);
  let part = or(body, around(prism(blade, from, from + high), n));
  if (isTrimmed) {
    kn.cylinder(r, 4 * high + 50, { z: -10, op: 'intersect' });
    part = and(part, rod(r, 4 * high + 50, [0, 0, -10]));
  }
  const bore = Math.min(top - 1, size.between(2, 6, 0.5));
  kn.cylinder(bore, 2 * high + 50, { z: -10, op: 'cut' });
  return [less(part, rod(bore, 2 * high + 50, [0, 0, -10]))];
};

/** Where a thread runs, nothing is said between its core and its crests. */
const threaded =
  (core: Field, crests: Field): Field =>
  p => {
    const [a, b] = [core(p), crests(p)];
    if (a < 0) return a;
    return Math.max(0, b);
  };

const mould: Maker = (kn, kind, size) => {
  const [r, long, head, t] = [
    size.between(4, 12, 0.5),
    size.between(12, 40, 2),
    size.between(14, 24, 1),
    size.between(4, 10, 1),
  ];
  const pitch = size.pick([1, 1.5, 2, 2.5]);
  const turns = size.between(5, long - 3, 1);
  kn.cylinder(head, t);
  kn.cylinder(r, long, { z: t, op: 'join' });
  kn.thread(r, 0, t + long - 1, { pitch, length: turns });
  const deep = 0.9 * pitch;
  const bolt = threaded(
    or(rod(head, t, [0, 0, 0]), rod(r - deep, long, [0, 0, t])),
    or(rod(head, t, [0, 0, 0]), rod(r + 0.1, long, [0, 0, t])),
  );
  if (kind.next() < 0.3) return [bolt];
  const [w, h] = [2 * head + 20, t + long + 20];
  kn.box(w, w, h, { z: -10 });
  kn.combine(1, 0, 'cut');
  const steel = less(block([w, w, h], [0, 0, -10]), bolt);
  const plane = kind.pick(['XZ', 'YZ']);
  kn.splitBody(undefined, plane);
  const n: Vec3 = plane === 'XZ' ? [0, 1, 0] : [-1, 0, 0];
  return [and(steel, behind([0, 0, 0], n)), and(steel, behind([0, 0, 0], n.map(v => -v) as Vec3))];
};

const plumbing: Maker = (kn, kind, size) => {
  const [r, wall] = [size.between(5, 15, 1), size.between(1, 3, 0.5)];
  const arms: Vec3[] = [
    [1, 0, 0],
    [-1, 0, 0],
    [0, 0, 1],
    [0, 1, 0],
    [1, 0, 1],
    [0, 1, 1],
    [0, 0, -1],
  ];
  const n = kind.whole(2, 5);
  const all = arms.filter(() => kind.next() < 0.6).slice(0, n);
  if (all.length < 2) all.splice(0, 9, arms[0], arms[2]);
  const long = size.between(25, 60, 5);
  const radii = all.map(() => (kind.next() < 0.6 ? r : size.between(wall + 2, r, 1)));
  for (const [i, direction] of all.entries())
    kn.cylinder(radii[i], long, { direction, op: i ? 'join' : 'new' });
  const isBall = kind.next() < 0.5;
  const big = r + size.between(0, 4, 1);
  if (isBall) kn.sphere(big, { op: 'join' });
  for (const [i, direction] of all.entries()) kn.cylinder(radii[i] - wall, long, { direction, op: 'cut' });
  let part = or(
    ...all.map((way, i) => rod(radii[i], long, [0, 0, 0], way)),
    ...(isBall ? [ball(big, [0, 0, 0])] : []),
  );
  part = less(part, ...all.map((way, i) => rod(radii[i] - wall, long, [0, 0, 0], way)));
  const plate = size.between(2, 6, 1);
  all.forEach((direction, i) => {
    if (kind.next() < 0.5) return;
    const k = Math.hypot(...direction);
    const at = direction.map(v => (v / k) * long) as Vec3;
    kn.cylinder(radii[i] + 8, plate, { x: at[0], y: at[1], z: at[2], direction, op: 'join' });
    part = or(part, rod(radii[i] + 8, plate, at, direction));
    if (kind.next() < 0.7) {
      kn.cylinder(radii[i] - wall, plate, { x: at[0], y: at[1], z: at[2], direction, op: 'cut' });
      part = less(part, rod(radii[i] - wall, plate, at, direction));
    }
  });
  return [part];
};

/** Blocks, rods and balls on a coarse grid: many faces lie in each other. */
const blocks: Maker = (kn, kind, size) => {
  let part: Field | undefined;
  const step = kind.pick([5, 5, 2.5, 0.5]);
  for (let n = kind.whole(3, 8), i = 0; i < n; i++) {
    const place = (): Vec3 => [
      size.between(-15, 15, step),
      size.between(-15, 15, step),
      size.between(-15, 15, step),
    ];
    let at = place();
    for (let tries = 0; part && part(at) > -1 && tries < 50; tries++) at = place();
    if (part && part(at) > -1) break;
    const op =
      i === 0 ? 'new' : kind.pick(['join', 'join', 'cut', 'cut', i === n - 1 ? 'intersect' : 'join']);
    const sort = kind.pick(['box', 'box', 'rod', 'rod', 'ball', 'ring', 'wedge']);
    const [a, b, c] = [size.between(10, 40, step), size.between(10, 40, step), size.between(10, 40, step)];
    const big = op === 'intersect' ? 1.5 : 1;
    let piece: Field;
    const o = { x: at[0], y: at[1], z: at[2], op };
    if (sort === 'box') {
      kn.box(a * big, b * big, c * big, o);
      piece = block([a * big, b * big, c * big], at);
    } else if (sort === 'rod') {
      const direction = kind.pick<Vec3>([
        [0, 0, 1],
        [1, 0, 0],
        [0, 1, 0],
        [0, 1, 1],
      ]);
      kn.cylinder((a * big) / 2, b, { ...o, direction });
      piece = rod((a * big) / 2, b, at, direction);
    } else if (sort === 'ball') {
      kn.sphere((a * big) / 2, o);
      piece = ball((a * big) / 2, at);
    } else if (sort === 'ring') {
      kn.torus(a + b, b / 2, o);
      piece = ring((a + b / 2) / 2, b / 4, at);
    } else {
      const corners: Vec2[] = [
        [at[0], at[1]],
        [at[0] + a * big, at[1]],
        [at[0], at[1] + b * big],
      ];
      kn.extrude(kn.sketch('XY', { offset: at[2] }).polyline(corners), c * big, { op });
      piece = prism(corners, at[2], at[2] + c * big);
    }
    if (!part) part = piece;
    else if (op === 'join') part = or(part, piece);
    else if (op === 'cut') part = less(part, piece);
    else part = and(part, piece);
  }
  return [part!];
};

const rails: Maker = (kn, kind, size) => {
  const r = size.between(2, 6, 0.5);
  const [w, d, h] = [size.between(30, 80, 5), size.between(20, 60, 5), size.between(3, 10, 1)];
  kn.box(w + 20, d + 20, h, { z: -h });
  let part = block([w + 20, d + 20, h], [0, 0, -h]);
  const up = size.between(15, 40, 5);
  const bows = kind.whole(1, 3);
  for (let i = 0; i < bows; i++) {
    const y = bows === 1 ? 0 : -d / 2 + (d * i) / (bows - 1);
    kn.cylinder(r, up, { x: -w / 2, y, op: 'join' });
    kn.cylinder(r, up, { x: w / 2, y, op: 'join' });
    const sides: Vec3[] = [
      [-w / 2, y, up],
      [w / 2, y, up],
    ];
    kn.cylinder(r, w, { x: -w / 2, y, z: up, direction: [1, 0, 0], op: 'join' });
    for (const [x, v, z] of sides) kn.sphere(r, { x, y: v, z, op: 'join' });
    part = or(part, hose(r, sides), ...[-1, 1].map(s => rod(r, up, [(s * w) / 2, y, 0])));
  }
  if (kind.next() < 0.5) {
    const [long, way] = line([-w / 2, -d / 2, up / 2], [w / 2, d / 2, up / 2]);
    const thin = size.pick([r, r / 2]);
    kn.cylinder(thin, long, { x: -w / 2, y: -d / 2, z: up / 2, direction: way, op: 'join' });
    part = or(part, rod(thin, long, [-w / 2, -d / 2, up / 2], way));
  }
  return [part];
};

/** How far a point lies from a line. */
const clear = ([x, y]: Vec2, a: Vec2, b: Vec2) => {
  const [ux, uy, px, py] = [b[0] - a[0], b[1] - a[1], x - a[0], y - a[1]];
  const t = Math.max(0, Math.min(1, (px * ux + py * uy) / (ux * ux + uy * uy || 1)));
  return Math.hypot(px - t * ux, py - t * uy);
};

/** Boards with routed copper, in a case with posts, drilled through. */
const board: Maker = (kn, kind, size) => {
  const [w, d, t] = [size.between(30, 70, 1), size.between(25, 50, 1), kind.pick([0.8, 1.6])];
  const step = kind.pick([0.01, 0.5, 1.27]);
  const place = (): Vec2 => [size.between(2, w - 2, step), size.between(2, d - 2, step)];
  const route = () =>
    Array.from({ length: kind.whole(1, 6) }, () => {
      const wide = kind.pick([0.25, 0.5, 1]);
      let from = place();
      return Array.from({ length: kind.whole(1, 5) }, () => {
        const to = place();
        const corner: Vec2 = kind.next() < 0.6 ? [to[0], from[1]] : to;
        const leg = { a: from, b: corner, w: wide };
        from = corner;
        return leg;
      });
    }).flat();
  const copper = { top: route(), bottom: route() };
  // Holes in copper that is not theirs are faults of the board.
  const free = ({ x, y, d: bore }: { x: number; y: number; d: number }) =>
    [...copper.top, ...copper.bottom].every(({ a, b, w: wide }) => clear([x, y], a, b) > (bore + wide) / 2);
  const holes = Array.from({ length: kind.whole(0, 8) }, (_, i) => {
    const [x, y] = place();
    return { x, y, d: size.between(0.6, 3.2, 0.1), id: `h${i}` };
  })
    .filter(free)
    .filter(({ x, y }, i, all) => all.slice(0, i).every(one => Math.hypot(one.x - x, one.y - y) > 4.5));
  const lands = () =>
    holes
      .filter(() => kind.next() < 0.7)
      .map(({ x, y, d: bore }) => ({ x, y, w: bore + 1, h: bore + 1, shape: 'round' }));
  const pads = { top: lands(), bottom: lands() };
  const outline: Vec2[] = [
    [0, 0],
    [w, 0],
    [w, d],
    [0, d],
  ];
  kn.insert({
    type: 'pcb3d',
    name: 'PCB',
    data: { named: true, thickness: t, outline, holes, copper, pads },
  });
  const drills = holes.map(({ x, y, d: bore }) => rod(bore / 2, t + 1, [x, y, -0.5]));
  const foil = (side: 'top' | 'bottom'): Field => {
    const from = side === 'top' ? t : -0.035;
    const strips = copper[side].map(({ a, b, w: wide }) =>
      hose(wide / 2, [[...a, 0], [...(a[0] === b[0] && a[1] === b[1] ? [b[0] + 1e-9, b[1]] : b), 0] as Vec3]),
    );
    const discs = pads[side].map(({ x, y, w: wide }) => rod(wide / 2, 2, [x, y, -1]));
    const bored = holes.map(({ x, y, d: bore }) => rod(bore / 2, 2, [x, y, -1]));
    const plan = less(or(...strips, ...discs), ...bored);
    return Object.assign((p: Vec3) => plan([p[0], p[1], 0]), { foil: from });
  };
  let plate: Field = less(block([w, d, t], [w / 2, d / 2, 0]), ...drills);
  let foils = [foil('top'), foil('bottom')];
  const posts = Array.from({ length: kind.whole(0, 4) }, () => [size.between(1.5, 4, 0.1), ...place()]);
  for (const [r, x, y] of posts) {
    kn.cylinder(r, 5, { x, y, z: -5, op: 'join' });
    plate = or(plate, rod(r, 5, [x, y, -5]));
  }
  const wall = size.between(1, 3, 0.5);
  kn.box(w + 2 * wall, d + 2 * wall, 14, { x: w / 2, y: d / 2, z: -5 - wall });
  const inner = size.pick([0, 0.5, -0.5]);
  kn.box(w + 2 * inner, d + 2 * inner, 14, { x: w / 2, y: d / 2, z: -5 });
  kn.combine(3, 4, 'cut');
  let shellOf = less(
    block([w + 2 * wall, d + 2 * wall, 14], [w / 2, d / 2, -5 - wall]),
    block([w + 2 * inner, d + 2 * inner, 14], [w / 2, d / 2, -5]),
  );
  if (kind.next() < 0.5) {
    kn.combine(3, 0, 'cut', { keep: true });
    shellOf = less(shellOf, plate);
  }
  for (let n = kind.whole(0, 3); n > 0; n--) {
    const [r, [x, y]] = [size.between(0.5, 3, 0.1), place()];
    kn.cylinder(r, 40, { x, y, z: -20, op: 'cut' });
    const drill = rod(r, 40, [x, y, -20]);
    const cut = (one: Field) => Object.assign(less(one, drill), { foil: (one as { foil?: number }).foil });
    plate = less(plate, drill);
    shellOf = less(shellOf, drill);
    foils = foils.map(cut);
  }
  return [plate, ...foils, shellOf];
};

export const MAKERS: Record<string, Maker> = {
  bracket,
  flange,
  housing,
  cutCup,
  manifold,
  knob,
  pulley,
  impeller,
  bottle,
  mould,
  plumbing,
  blocks,
  hopper,
  rails,
  board,
  tub,
  vase,
};
