// For tests: things that people print and mill, at random. With `late` some of their sizes are others.
import { dice, type Dice } from '../../../../base/dice.test-kit';
import type { Vec2, Vec3 } from '../../../../base/vec';
import type { FeatureRecord } from '../../types';

const { PI, cos, sin, sqrt, acos, min, max } = Math;

class Plan {
  readonly records: FeatureRecord[] = [];
  constructor(
    readonly d: Dice,
    /** Sizes as they are now: some others later. */
    readonly now: (v: number) => number,
  ) {}
  add(type: string, fields: object): string {
    const id = `${type}${this.records.length}`;
    this.records.push({ id, type, ...fields } as FeatureRecord);
    return id;
  }
  sketch(plane: object | string, ...entities: object[]): string {
    const id = `s${this.records.length}`;
    this.records.push({ id, type: 'sketch', plane, constraints: [], entities: entities.map((e, i) => ({ id: `${id}_${i}`, ...e })) } as FeatureRecord); // biome-ignore format: one line
    return id;
  }
  extrude(sketch: string, distance: number, op = 'new', more: object = {}) {
    return this.add('extrude', { sketch, distance, op, ...more });
  }
  loft(sketches: string[], ruled: boolean, op = 'new') {
    return this.add('loft', { sketches, ruled, byCorners: true, op });
  }
  cylinder(radius: number, height: number, at: Vec3, op: string, dir: Vec3 = [0, 0, 1]) {
    return this.add('cylinder', { radius, height, at, dir, op });
  }
  box(size: Vec3, at: Vec3, op: string) {
    return this.add('box', { size, at, op });
  }
  /** `faces` by a point on each. */
  shell(thickness: number, ...faces: Vec3[]) {
    const direction = this.d.pick(['inside', 'inside', 'inside', 'inside', 'outside', 'center']);
    this.add('shell', { thickness, faces, direction });
    return { inside: thickness, outside: 0, center: thickness / 2 }[direction] as number;
  }
  fillet(radius: number, edges: Vec3[] | { select: string }) {
    this.add(this.d.next() < 0.75 ? 'fillet' : 'chamfer', { radius, distance: radius, edges });
  }
}

const level = (z: number) => ({ o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] });
const line = (a: Vec2, b: Vec2) => ({ t: 'line', a, b });
const arc = (c: Vec2, r: number, a0: number, a1: number) => ({ t: 'arc', c, r, a0, a1 });
const circle = (r: number, c: Vec2 = [0, 0]) => ({ t: 'circle', c, r });
const loop = (...p: Vec2[]) => p.map((a, i) => line(a, p[(i + 1) % p.length]));

function roundRect(w: number, h: number, r: number, [x, y]: Vec2 = [0, 0]) {
  const [a, b] = [w / 2, h / 2];
  const [p, q] = [a - r, b - r];
  return [
    line([x - p, y - b], [x + p, y - b]),
    arc([x + p, y - q], r, 1.5 * PI, 2 * PI),
    line([x + a, y - q], [x + a, y + q]),
    arc([x + p, y + q], r, 0, PI / 2),
    line([x + p, y + b], [x - p, y + b]),
    arc([x - p, y + q], r, PI / 2, PI),
    line([x - a, y + q], [x - a, y - q]),
    arc([x - p, y - q], r, PI, 1.5 * PI),
  ];
}

/** Two discs of other sizes with a belt around them. */
function belt(r1: number, r2: number, c: number) {
  const a = acos((r1 - r2) / c);
  const on = (x: number, r: number, t: number): Vec2 => [x + r * cos(t), r * sin(t)];
  return [
    arc([0, 0], r1, a, 2 * PI - a),
    line(on(0, r1, -a), on(c, r2, -a)),
    arc([c, 0], r2, 2 * PI - a, a),
    line(on(c, r2, a), on(0, r1, a)),
  ];
}

type Thing = (p: Plan) => void;

const soapDish: Thing = p => {
  const { d, now } = p;
  const [w, l] = [now(d.between(60, 110)), d.between(45, 80)];
  const h = now(d.between(16, 40));
  const t = now(d.between(1.2, 3));
  const r = d.between(4, 20);
  p.extrude(p.sketch(level(0), ...roundRect(w, l, r)), h);
  const round = d.between(1, min(6, r - 1));
  const early = d.next() < 0.6;
  if (early) p.fillet(round, { select: 'bottom' });
  const slope = d.between(0.05, 0.22);
  const top = h - (slope * w) / 2 - 1;
  const s = p.sketch(
    'XZ',
    ...loop([-w, top - slope * w], [w, top + slope * w], [w, 3 * h + 30], [-w, 3 * h + 30]),
  );
  p.extrude(s, 2 * l, 'cut', { symmetric: true });
  const both = d.next() < 0.25;
  const into = p.shell(t, [0.3, 0.2, top + 0.3 * slope], ...(both && !early ? [[0.1, 0.2, 0] as Vec3] : []));
  if (!both)
    for (let i = d.whole(0, 3); i--; )
      p.cylinder(d.between(1.5, 3), 30, [15 * i - 14, d.between(-8, 8), -15], 'cut');
  if (!both || early) {
    const [x, y] = [w / 2 - r - 2, l / 2 - r - 2];
    for (const [sx, sy] of [[1, 1], [-1, 1], [1, -1], [-1, -1]]) p.cylinder(d.between(2, 4), 5 + into / 2, [sx * x, sy * y, -5], 'join'); // biome-ignore format: pairs
  }
};

const knob: Thing = p => {
  const { d, now } = p;
  const r = now(d.between(10, 35));
  const h = now(d.between(10, 45));
  const t = now(d.between(1, 2.6));
  p.cylinder(r, h, [0, 0, 0], 'new');
  const flats = d.whole(0, 3);
  for (let i = 0; i < flats; i++) {
    const off = r * d.between(0.82, 0.96);
    const low = d.next() < 0.5 ? -1 : h * d.between(0.2, 0.6);
    const side = d.pick([[1, 0], [-1, 0], [0, 1]].slice(i, i + 1)); // biome-ignore format: pairs
    const [x, y] = [side[0] * (off + 30), side[1] * (off + 30)];
    p.box(side[0] ? [60, 200, 2 * h] : [200, 60, 2 * h], [x, y, low], 'cut');
  }
  if (d.next() < 0.6) p.fillet(d.between(0.8, min(4, h / 4)), { select: 'top' });
  const into = p.shell(t, [0.1, 0.2, 0]);
  const stem = d.between(3.5, r * 0.45);
  p.cylinder(stem, h - into / 2, [0, 0, 0], 'join');
  const bore = stem * d.between(0.5, 0.8);
  const cut = bore * d.between(0.5, 0.9);
  const a = acos(cut / bore);
  const s = p.sketch(level(0), arc([0, 0], bore, a, 2 * PI - a), line([cut, -sqrt(bore * bore - cut * cut)], [cut, sqrt(bore * bore - cut * cut)])); // biome-ignore format: one line
  p.extrude(s, h * d.between(0.4, 0.8), 'cut');
  if (d.next() < 0.4) p.box([1.5, 4 * r, 1.5], [0, 0, h - 0.7], 'cut');
};

const gearbox: Thing = p => {
  const { d, now } = p;
  const [r1, r2] = [d.between(18, 40), d.between(12, 30)];
  const c = now(d.between(max(Math.abs(r1 - r2) + 8, 20), 70));
  const h = now(d.between(15, 40));
  const t = now(d.between(1.5, 4));
  p.extrude(p.sketch(level(0), ...belt(r1, r2, c)), h);
  if (d.next() < 0.5) p.fillet(d.between(1, 5), { select: 'bottom' });
  const bosses = () => {
    for (let i = d.whole(1, 3); i--; ) {
      const a = 1.9 + 1.1 * i;
      p.cylinder(
        d.between(3, 6),
        d.next() < 0.5 ? h : h * 0.6,
        [(r1 + 1) * cos(a), (r1 + 1) * sin(a), d.next() < 0.5 ? 0 : h * 0.4],
        'join',
      );
    }
  };
  const early = d.next() < 0.4;
  if (early) bosses();
  const into = p.shell(t, [0.1, 0.2, h]);
  const seats = [[0, r1], [c, r2]].map(([x, r]) => ({ x, r: r * d.between(0.3, 0.5) })); // biome-ignore format: pairs
  for (const { x, r } of seats) p.cylinder(r, 6 + into / 2, [x, 0, -6], 'join');
  for (const { x, r } of seats) p.cylinder(r * 0.6, 60, [x, 0, -20], 'cut');
  if (d.next() < 0.5) p.box([c, 2, h * 0.4], [c / 2, 0, into / 2], 'join');
};

const cup: Thing = p => {
  const { d, now } = p;
  const [r1, h] = [d.between(20, 38), now(d.between(50, 110))];
  const r2 = r1 + d.between(-6, 14);
  const t = now(d.between(1.2, 4));
  const kind = d.whole(0, 2);
  const belly = r1 + d.between(3, 12);
  const wall =
    kind === 0
      ? [line([r1, 0], [r2, h])]
      : kind === 1
        ? [{ t: 'spline', pts: [[r1, 0], [belly, h * 0.35], [(belly + r2) / 2, h * 0.7], [r2, h]] }] // biome-ignore format: points
        : [line([r1, 0], [belly, h * 0.4]), line([belly, h * 0.4], [r2, h])];
  p.add('revolve', { sketch: p.sketch('XZ', line([0, 0], [r1, 0]), ...wall, line([r2, h], [0, h]), line([0, h], [0, 0])), op: 'new' }); // biome-ignore format: one line
  if (d.next() < 0.5) p.fillet(d.between(1, 5), { select: 'bottom' });
  const wallAt = (z: number) =>
    kind === 0 ? r1 + ((r2 - r1) * z) / h : kind === 2 ? (z < 0.4 * h ? r1 + (belly - r1) * (z / h / 0.4) : belly + ((r2 - belly) * (z / h - 0.4)) / 0.6) : min(r1, r2, belly) + 2; // biome-ignore format: one line
  const handle = (into: number) => {
    const [low, high] = [h * d.between(0.18, 0.3), h * d.between(0.72, 0.85)];
    const [a, b] = [wallAt(low) - into / 2, wallAt(high) - into / 2];
    const out = max(r1, r2, belly) + d.between(16, 28);
    const path = p.sketch('XZ', { t: 'spline', pts: [[a, low], [out, low + 0.15 * (high - low)], [out, high - 0.1 * (high - low)], [b, high]] }); // biome-ignore format: points
    // Square to the path where it begins.
    const s = p.sketch(
      { o: [a, 0, low], x: [0, 1, 0], n: [1, 0, 0] },
      { t: 'ellipse', c: [0, 0], rx: d.between(4, 7), ry: d.between(2.5, 4) },
    );
    p.add('sweep', { sketch: s, path, op: 'join' });
  };
  const early = d.next() < 0.25;
  if (early) handle(8);
  const into = p.shell(t, [0.1, 0.2, h]);
  if (!early && (kind !== 1 || into)) handle(into);
  if (d.next() < 0.4) p.fillet(t * d.between(0.15, 0.4), { select: 'top' });
};

const bottle: Thing = p => {
  const { d, now } = p;
  const [w, l] = [d.between(36, 70), d.between(30, 60)];
  const h = now(d.between(60, 130));
  const neck = d.between(8, 13);
  const t = now(d.between(1, 2.5));
  const base = d.pick([() => roundRect(w, l, d.between(5, 12)), () => [{ t: 'ellipse', c: [0, 0], rx: w / 2, ry: l / 2 + 1 }], () => [circle(w / 2)]]); // biome-ignore format: one line
  const seed = base();
  const low = p.sketch(level(0), ...seed);
  const sketches = [low];
  const straight = d.next() < 0.5;
  const body = h * d.between(0.5, 0.7);
  if (straight) p.extrude(low, body);
  sketches[0] = straight ? p.sketch(level(body), ...seed) : low;
  if (!straight && d.next() < 0.6) sketches.push(p.sketch(level(h * 0.6), circle(d.between(15, 24))));
  sketches.push(p.sketch(level(h), circle(neck)));
  p.loft(sketches, straight || d.next() < 0.3, straight ? 'join' : 'new');
  const up = now(d.between(10, 22));
  p.cylinder(neck, up, [0, 0, h], 'join');
  const into = p.shell(t, [0.1, 0.2, h + up]);
  const out = neck + t - into;
  if (d.next() < 0.6) {
    p.cylinder(out + d.between(1.5, 4), 2, [0, 0, h + 1], 'join');
    p.cylinder(neck - into, 6, [0, 0, h - 1], 'cut');
  }
  if (d.next() < 0.6) p.add('coil', { at: [0, 0, h + 4], radius: out, pitch: d.between(2.5, 3.5), height: up - 6.5, section: 1.2, op: 'join' }); // biome-ignore format: one line
};

const funnel: Thing = p => {
  const { d, now } = p;
  const [r1, r2] = [d.between(4, 9), now(d.between(25, 60))];
  const [h1, h2, h3] = [now(d.between(15, 50)), d.between(20, 50), d.next() < 0.5 ? d.between(3, 12) : 0];
  const t = now(d.between(0.8, 2.2));
  const low = r1 * d.between(0.7, 1);
  const rim: Vec2[] = h3 ? [[r2, h1 + h2 + h3]] : [];
  const top = h1 + h2 + h3;
  p.add('revolve', { sketch: p.sketch('XZ', ...loop([0, 0], [low, 0], [r1, h1], [r2, h1 + h2], ...rim, [0, top])), op: 'new' }); // biome-ignore format: one line
  const into = p.shell(t, [0.1, 0.2, 0], [0.1, 0.2, top]);
  const out = t - into;
  if (d.next() < 0.6) p.box([20, 4, 2], [r2 + out + 9, 0, top - 2], 'join');
  if (d.next() < 0.6) p.cylinder(3, 20, [r2 + 14, 0, top - 10], 'cut');
  // Ribs that let the air out.
  if (d.next() < 0.6)
    for (const y of [1, -1]) p.box([1.2, 3, h1 * 0.8], [0, y * (r1 + out + 1.2), h1 * 0.15], 'join');
};

const shade: Thing = p => {
  const { d, now } = p;
  const n = d.whole(4, 8);
  const [r1, r2] = [now(d.between(30, 60)), d.between(18, 45)];
  const h = now(d.between(40, 100));
  const t = now(d.between(0.8, 2.5));
  const poly = (r: number) => ({ t: 'polygon', c: [0, 0], r, n });
  const sketches = [p.sketch(level(0), poly(r1))];
  if (d.next() < 0.3) sketches.push(p.sketch(level(h * 0.5), poly((r1 + r2) * d.between(0.4, 0.65))));
  sketches.push(p.sketch(level(h), d.next() < 0.7 ? poly(r2) : circle(r2)));
  p.loft(sketches, d.next() < 0.7);
  const closed = d.next() < 0.4;
  const into = p.shell(t, [0.1, 0.2, 0], ...(closed ? [] : [[0.1, 0.2, h] as Vec3]));
  if (closed) {
    p.cylinder(10, 8 + into / 2, [0, 0, h - into / 2], 'join');
    p.cylinder(6, 60, [0, 0, h - 20], 'cut');
  } else for (const dir of [[1, 0], [0, 1]]) p.box(dir[0] ? [2 * r2 * 0.8, 3, 3] : [3, 2 * r2 * 0.8, 3], [0, 0, h * 0.8], 'join'); // biome-ignore format: pairs
  for (let i = d.whole(0, 3); i--; ) p.cylinder(d.between(2, 5), 200, [0, 0, h * (0.25 + 0.2 * i)], 'cut', [cos(0.9 * i), sin(0.9 * i), 0]); // biome-ignore format: one line
};

const duct: Thing = p => {
  const { d, now } = p;
  const [w, l] = [now(d.between(40, 90)), d.between(30, 60)];
  const r = d.between(14, 30);
  const h = now(d.between(40, 100));
  const t = now(d.between(1, 3));
  const off: Vec2 = [d.between(-15, 15), d.between(-10, 10)];
  const square = d.next() < 0.5;
  const first = square ? loop([-w / 2, -l / 2], [w / 2, -l / 2], [w / 2, l / 2], [-w / 2, l / 2]) : roundRect(w, l, d.between(4, 12)); // biome-ignore format: one line
  const last = d.next() < 0.5 ? [circle(r, off)] : roundRect(w * 0.6, l * 1.2, 6, off);
  p.loft([p.sketch(level(0), ...first), p.sketch(level(h), ...last)], d.next() < 0.5);
  const neck = d.next() < 0.5 && last.length === 1;
  if (neck) p.cylinder(r, 15, [off[0], off[1], h], 'join');
  const top = neck ? h + 15 : h;
  const into = p.shell(t, [0.1, 0.2, 0], [off[0] + 0.1, off[1], top]);
  const out = t - into;
  // A flange around the lower end, in four pieces that overlap.
  const [a, b] = [w / 2 + out - 0.3 * t, l / 2 + out - 0.3 * t];
  const f = 10;
  for (const s of [1, -1]) {
    p.box([f, 2 * b + 2 * f, 3], [s * (a + f / 2), 0, 0], 'join');
    p.box([2 * a + 2 * f, f, 3], [0, s * (b + f / 2), 0], 'join');
  }
  for (const s of [1, -1]) p.cylinder(2, 20, [s * (a + 0.6 * f), 0, -5], 'cut');
};

const housing: Thing = p => {
  const { d, now } = p;
  const [w, l, h] = [now(d.between(50, 120)), d.between(40, 80), now(d.between(15, 45))];
  const t = now(d.between(1.2, 3));
  const r = d.between(2, 10);
  p.extrude(
    p.sketch(level(0), ...roundRect(w, l, r)),
    h,
    'new',
    d.next() < 0.5 ? { taper: d.between(-4, 4) } : {},
  );
  const round = d.next();
  if (round < 0.7)
    p.fillet(round < 0.35 ? d.between(0.5, r * 0.7) : d.between(r * 1.1, r * 1.6), { select: 'bottom' });
  const faces: Vec3[] = [[0.1, 0.2, h]];
  const into = p.shell(t, ...faces);
  const ribs = d.whole(0, 3);
  for (let i = 0; i < ribs; i++)
    p.box([1.5, l - 2 * into + into, h * 0.5], [-w / 4 + (i * w) / 5, 0, into / 2], 'join');
  for (const [sx, sy] of [
    [1, 1],
    [-1, 1],
    [1, -1],
    [-1, -1],
  ]) {
    // biome-ignore format: pairs
    const at: Vec3 = [sx * (w / 2 - into - 3.5), sy * (l / 2 - into - 3.5), into / 2];
    p.cylinder(4, h - into / 2 - 2, at, 'join');
    p.cylinder(1.5, h, [at[0], at[1], into + 2], 'cut');
  }
  if (d.next() < 0.6) p.box([w / 2 + 30, 12, 6], [w / 2 + 10, 3, h * 0.5], 'cut');
  if (d.next() < 0.4) p.cylinder(4, 60, [0, -l / 2 + 10, h * 0.5], 'cut', [0, -1, 0]);
};

const stand: Thing = p => {
  const { d, now } = p;
  const w = now(d.between(50, 80));
  const t = now(d.between(1.5, 4));
  const lean = d.between(0.15, 0.45);
  const h = now(d.between(60, 110));
  const thick = d.between(14, 22);
  const foot = d.between(60, 90);
  const lip = d.between(20, 35);
  // A foot, a lip in front and a leaning back.
  const x = 30;
  const s = p.sketch('XZ', ...loop([0, 0], [foot + 30, 0], [foot + 30, thick], [x + thick + 20, thick], [x + thick + 20 + lean * h, h + thick], [x + 20 + lean * h, h + thick], [x + 20, thick], [12, thick], [12, thick + lip], [0, thick + lip])); // biome-ignore format: one line
  p.extrude(s, w, 'new', { symmetric: true });
  const round = d.between(1, 5);
  if (d.next() < 0.7) p.fillet(round, [[0, 0, thick + lip], [12, 0, thick + lip], [12, 0, thick], [x + 20, 0, thick]].slice(0, d.whole(1, 4)) as Vec3[]); // biome-ignore format: points
  const open: Vec3 = d.next() < 0.5 ? [40, 0.3, 0] : [5, w / 2, thick / 2];
  p.shell(t, open);
  if (d.next() < 0.7) p.cylinder(d.between(4, 8), 200, [x + 20 + 0.5 * lean * h, 0, thick + 0.5 * h], 'cut', d.next() < 0.5 ? [1, 0, 0] : [-1, 0, 0]); // biome-ignore format: one line
  if (d.next() < 0.5) p.box([12, 10, 200], [26, 0, -50], 'cut');
};

const can: Thing = p => {
  const { d, now } = p;
  const [r, h] = [now(d.between(25, 45)), now(d.between(40, 80))];
  const t = now(d.between(1.2, 2.8));
  p.cylinder(r, h, [0, 0, 0], 'new');
  if (d.next() < 0.6) p.fillet(d.between(2, 8), { select: 'bottom' });
  // The spout: a tilted pipe out of the side.
  const a = d.between(0.5, 1.1);
  const dir: Vec3 = [sin(a), 0, cos(a)];
  const [at, long, spout] = [[r * 0.5, 0, h * 0.35] as Vec3, r * 0.6 + d.between(35, 60), d.between(5, 9)];
  if (d.next() < 0.5) p.cylinder(spout, long, at, 'join', dir);
  else {
    const plane = (s: number) => ({ o: at.map((v, i) => v + s * dir[i]), x: [0, 1, 0], n: dir });
    p.loft(
      [p.sketch(plane(0), circle(spout * 1.4)), p.sketch(plane(long), circle(spout * 0.8))],
      true,
      'join',
    );
  }
  const tip = at.map((v, i) => v + long * dir[i]) as Vec3;
  tip[1] += 0.3;
  const into = p.shell(t, [0.1 - r * 0.4, 0.2, h], tip);
  if (d.next() < 0.7) p.add('torus', { R: d.between(14, 18), r: d.between(2.5, 4), at: [-(r + t - into) - 8, 0, h / 2], dir: [0, 1, 0], op: 'join' }); // biome-ignore format: one line
  if (d.next() < 0.5) p.cylinder(r - into, h, [0, 0, into + 5], 'cut');
};

const pipes: Thing = p => {
  const { d, now } = p;
  const r = now(d.between(10, 22));
  const t = now(d.between(1.2, 3));
  const long = now(d.between(70, 110));
  const q = d.next() < 0.25 ? r : r * d.between(0.5, 0.95);
  p.cylinder(r, long, [-long / 2, 0, 0], 'new', [1, 0, 0]);
  const a = d.pick([0, 0, d.between(0.1, 0.6)]);
  const dir: Vec3 = [sin(a), 0, cos(a)];
  const up = r * 2 + d.between(12, 30);
  p.cylinder(q, up, [0, 0, 0], 'join', dir);
  if (d.next() < 0.3) p.add('sphere', { radius: r * d.between(1.15, 1.5), at: [0, 0, 0], op: 'join' });
  const ends: Vec3[] = [[-long / 2, 0.1, 0.2], [long / 2, 0.1, 0.2], [dir[0] * up, 0.3, dir[2] * up]]; // biome-ignore format: points
  const into = p.shell(t, ...ends.slice(d.whole(0, 2)));
  if (d.next() < 0.7) {
    p.cylinder(r + t - into + 6, 4, [-long / 2, 0, 0], 'join', [1, 0, 0]);
    p.cylinder(r - into, 8, [-long / 2 - 2, 0, 0], 'cut', [1, 0, 0]);
  }
};

const bowl: Thing = p => {
  const { d, now } = p;
  const r = now(d.between(30, 60));
  const t = now(d.between(1.2, 4));
  const cut = r * d.between(-0.1, 0.5);
  p.add('sphere', { radius: r, at: [0, 0, 0], op: 'new' });
  p.box([4 * r, 4 * r, 2 * r], [0, 0, cut], 'cut');
  const flat = r * d.between(0.6, 0.9);
  if (d.next() < 0.6) p.box([4 * r, 4 * r, 2 * r], [0, 0, -flat - 2 * r], 'cut');
  const into = p.shell(t, [0.1, 0.2, cut]);
  if (d.next() < 0.6) p.cylinder(r * 0.35, 6, [0, 0, -flat - 5.9 + into * 0.3], 'join');
  for (const s of [1, -1]) if (d.next() < 0.6) p.box([18, 14, 4], [s * (r + 6), 0, min(cut, 0) - 5], 'join');
  if (d.next() < 0.4) p.cylinder(3, 300, [0, 0, -150], 'cut');
};

const watch: Thing = p => {
  const { d, now } = p;
  const [rx, ry] = [now(d.between(18, 30)), d.between(14, 24)];
  const h = now(d.between(8, 16));
  const t = now(d.between(0.8, 1.8));
  const outline =
    d.next() < 0.5
      ? [{ t: 'ellipse', c: [0, 0], rx, ry }]
      : roundRect(2 * rx, 2 * ry, d.between(2, ry * 0.8));
  p.extrude(p.sketch(level(0), ...outline), h);
  if (d.next() < 0.7) p.fillet(d.between(0.4, 2.5), { select: d.pick(['top', 'bottom']) });
  const lugs = (into: number) => {
    for (const [sx, sy] of [[1, 1], [-1, 1], [1, -1], [-1, -1]]) p.box([8, 3, h * 0.5], [sx * (rx + 2 - into / 2), sy * ry * 0.4, h * 0.2], 'join'); // biome-ignore format: pairs
  };
  const early = d.next() < 0.4;
  if (early) lugs(6);
  const into = p.shell(t, [0.1, 0.2, h]);
  if (!early) lugs(0);
  p.cylinder(d.between(1, 2), 40, [0, 0, h * 0.45], 'cut', [1, 0, 0]);
  if (into && d.next() < 0.5) p.cylinder(3, h * 0.4, [0, 0, into / 2], 'join');
};

const clip: Thing = p => {
  const { d, now } = p;
  const [r, w, t] = [now(d.between(8, 25)), d.between(8, 20), now(d.between(1.5, 4))];
  const angle = d.between(200, 320, 1);
  const s = p.sketch('XZ', ...loop([r, 0], [r + t, 0], [r + t, w], [r, w]));
  p.add('revolve', { sketch: s, angle, op: 'new' });
  p.box([r, 2 * r, w], [-r - t / 2 - r / 2, 0, 0], 'join');
  if (d.next() < 0.6) p.cylinder(r, 3 * w, [0, 0, -w], 'cut');
  if (d.next() < 0.5)
    p.fillet(d.between(0.5, 2), [
      [-2 * r - t / 2, r, w / 2],
      [-2 * r - t / 2, -r, w / 2],
    ]);
  const wall = now(d.between(0.8, 1.6));
  p.shell(wall, [-2 * r - t / 2, 0.3, w / 2 + 0.1]);
  p.cylinder(2, 60, [-40, 0, w / 2], 'cut', [1, 0, 0]);
};

export const THINGS = { soapDish, knob, gearbox, cup, bottle, funnel, shade, duct, housing, stand, can, pipes, bowl, watch, clip }; // biome-ignore format: one line

export function household(
  seed: number,
  late: boolean,
  names: readonly string[] = Object.keys(THINGS),
): { name: string; records: FeatureRecord[] } {
  const d = dice(seed);
  const name = d.pick(names) as keyof typeof THINGS;
  const change = dice(seed + 77);
  const p = new Plan(d, v => {
    const by = change.pick([0.9, 1, 1, 1.15]);
    return late ? Math.round(100 * v * by) / 100 : v;
  });
  THINGS[name](p);
  return { name, records: p.records };
}
