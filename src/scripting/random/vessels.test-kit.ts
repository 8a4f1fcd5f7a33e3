// For tests: cups, bottles and other hollow parts as people make them with scripts, and worked out by arithmetic.
import type { Vec2, Vec3 } from '../../base/vec';
import {
  and,
  behind,
  block,
  type Field,
  grown,
  less,
  or,
  polygon,
  rod,
  turnedSolid,
} from './fields.test-kit';
import { type Maker, Z } from './shared.test-kit';

/** Round bars and blocks with flats and corners cut off, then hollowed out. */
export const cutCup: Maker = (kn, kind, size) => {
  const h = size.between(20, 100, 5);
  const isRound = kind.next() < 0.6;
  const [r, w, d] = [size.between(15, 45, 2.5), size.between(40, 90, 5), size.between(40, 90, 5)];
  const t = size.between(0.8, 4, 0.1);
  const walls: Field[] = [];
  if (isRound) {
    kn.cylinder(r, h);
    walls.push(rod(r, 3 * h, [0, 0, -h]));
  } else {
    kn.box(w, d, h);
    walls.push(block([w, d, 3 * h], [0, 0, -h]));
  }
  const flats = kind.whole(1, 3);
  for (let i = 0; i < flats; i++) {
    const a = (i * 2 * Math.PI) / flats + kind.pick([0, Math.PI / 4, 0.3]);
    const reach = isRound ? r : (Math.abs(Math.cos(a)) * w + Math.abs(Math.sin(a)) * d) / 2;
    const far = reach * size.between(isRound ? 0.75 : 0.8, 0.97, 0.01);
    const n: Vec3 = [Math.cos(a), Math.sin(a), 0];
    const [u, v]: Vec2 = [n[0] * far, n[1] * far];
    const side = (l: number, o: number): Vec2 => [u - n[1] * l + n[0] * o, v + n[0] * l + n[1] * o];
    kn.extrude(kn.sketch('XY').polyline([side(-200, 0), side(-200, 100), side(200, 100), side(200, 0)]), h, {
      op: 'cut',
    });
    walls.push(behind([u, v, 0], n));
  }
  kn.shell(t, 'top');
  const outside = and(...walls);
  const hollow = and(...walls.map(wall => grown(wall, -t)));
  const floor = behind([0, 0, t], [0, 0, -1]);
  return [less(and(outside, behind([0, 0, h], Z), behind([0, 0, 0], [0, 0, -1])), and(hollow, floor))];
};

/** Turned vessels with a neck, hollow all through. */
export const bottle: Maker = (kn, kind, size) => {
  const [r, h, neck, up] = [
    size.between(20, 45, 2.5),
    size.between(40, 100, 5),
    size.between(8, 16, 1),
    size.between(12, 25, 1),
  ];
  const shoulder = size.between(5, 20, 1);
  const t = size.between(1, 3, 0.2);
  const outline: Vec2[] = [
    [0, 0],
    [r, 0],
    [r, h],
    [neck, h + shoulder],
    [neck, h + shoulder + up],
    [0, h + shoulder + up],
  ];
  kn.revolve(kn.sketch('XZ').polyline(outline));
  kn.shell(t, 'top');
  const flat = polygon(outline.with(4, [neck, 999]).with(5, [0, 999]));
  // The wall keeps its thickness square to each side; its corners stay sharp.
  const k = Math.hypot(shoulder, r - neck);
  const [nx, nz] = [shoulder / k, (r - neck) / k];
  const shoulderAt = (x: number, z: number) => (x - r) * nx + (z - h) * nz;
  const hollow: Field = p => {
    const x = Math.hypot(p[0], p[1]);
    const low = Math.max(x - r + t, shoulderAt(x, p[2]) + t, t - p[2]);
    const high = Math.max(x - neck + t, t - p[2]);
    // In the corner under the neck the wall may go round instead.
    const d = Math.hypot(x - neck, p[2] - h - shoulder);
    const all = Math.min(low, high);
    return all > 0 && d > t - 0.1 && d < 1.5 * t ? 0 : all;
  };
  const whole = h + shoulder + up;
  let part: Field = less(
    and(p => flat(Math.hypot(p[0], p[1]), p[2]), behind([0, 0, whole], Z)),
    hollow,
  );
  if (kind.next() < 0.6) {
    const [collar, at, thick] = [
      neck + size.between(1, 5, 0.5),
      h + shoulder + size.between(1, 4, 0.5),
      size.between(1, 4, 0.5),
    ];
    const inner = neck - size.pick([0, 0, t / 2]);
    const rim: Vec2[] = [
      [inner, at],
      [collar, at],
      [collar, at + thick],
      [inner, at + thick],
    ];
    kn.revolve(kn.sketch('XZ').polyline(rim));
    kn.combine(0, 1);
    part = or(part, turnedSolid(rim));
  }
  return [part];
};

/** Ruled lofts: every section between two alike polygons is known. */
export const hopper: Maker = (kn, kind, size) => {
  const n = kind.pick([3, 4, 5, 6, 8]);
  const [a, b, h] = [size.between(15, 40, 1), size.between(8, 30, 1), size.between(15, 50, 5)];
  const isRound = kind.next() < 0.4;
  const draw = (z: number, r: number) => {
    const sketch = kn.sketch('XY', { offset: z });
    return isRound ? sketch.circle(0, 0, r) : sketch.polygon(0, 0, r, n);
  };
  kn.loft([draw(0, a), draw(h, b)], { ruled: kind.next() < 0.5 });
  const inner = isRound ? 1 : Math.cos(Math.PI / n);
  const slope = Math.hypot(1, (inner * (a - b)) / h);
  const skin =
    (t: number): Field =>
    p => {
      const r = a + ((b - a) * p[2]) / h;
      if (isRound) return (Math.hypot(p[0], p[1]) - r) / slope + t;
      let most = -Infinity;
      for (let i = 0; i < n; i++) {
        const way = (2 * Math.PI * (i + 0.5)) / n;
        most = Math.max(most, p[0] * Math.cos(way) + p[1] * Math.sin(way));
      }
      return (most - r * inner) / slope + t;
    };
  const slab = and(behind([0, 0, h], Z), behind([0, 0, 0], [0, 0, -1]));
  let part = and(skin(0), slab);
  const least = Math.min(a, b) * inner;
  if (kind.next() < 0.7) {
    const t = Math.min(size.between(0.8, 4, 0.2), 0.4 * least);
    kn.shell(t, 'top');
    part = less(part, and(skin(t), behind([0, 0, t], [0, 0, -1])));
    const spout = size.between(2, 0.6 * least, 0.5);
    const tube = size.between(5, 20, 1);
    if (spout > 1.5) {
      kn.cylinder(spout, tube, { z: -tube, op: 'join' });
      kn.cylinder(spout - 1, tube + t, { z: -tube, op: 'cut' });
      part = less(or(part, rod(spout, tube, [0, 0, -tube])), rod(spout - 1, tube + t, [0, 0, -tube]));
    }
  }
  if (kind.next() < 0.5) {
    const rim = size.between(2, 6, 1);
    kn.box(3 * a, 3 * a, rim, { z: h / 2 });
    const [first, last] = [0, 1];
    const hole = kind.next() < 0.5;
    if (hole) {
      // The plate takes the form of the funnel, which stays.
      kn.combine(last, first, 'cut', { keep: true });
      return [part, less(block([3 * a, 3 * a, rim], [0, 0, h / 2]), part)];
    }
    kn.combine(first, last);
    part = or(part, block([3 * a, 3 * a, rim], [0, 0, h / 2]));
  }
  return [part];
};

/** Round edges below and at the sides, hollow, with spouts through the wall. */
export const tub: Maker = (kn, kind, size) => {
  const [w, d, h] = [size.between(40, 100, 5), size.between(40, 80, 5), size.between(25, 60, 5)];
  const [r, t] = [size.between(2, 12, 0.5), size.between(1, 4, 0.25)];
  kn.box(w, d, h);
  kn.fillet(r, 'vertical');
  kn.fillet(r, 'bottom');
  const tray = (by: number): Field => {
    const q = Math.max(0, r - by);
    return p => {
      const u = Math.abs(p[0]) - w / 2 + by + q;
      const v = Math.abs(p[1]) - d / 2 + by + q;
      const z = by + q - p[2];
      return Math.hypot(Math.max(u, 0), Math.max(v, 0), Math.max(z, 0)) + Math.min(0, Math.max(u, v, z)) - q;
    };
  };
  const below = behind([0, 0, h], Z);
  kn.shell(t, 'top');
  let part = less(and(tray(0), below), tray(t));
  for (let n = kind.whole(0, 3); n > 0; n--) {
    const way = kind.pick<Vec3>([
      [1, 0, 0],
      [0, 1, 0],
      [-1, 0, 0],
      [0, 0, -1],
      [0.6, 0.8, 0],
    ]);
    const spout = size.between(2, 7, 0.5);
    const long = size.between(50, 80, 5);
    const at: Vec3 = way[2] ? [size.between(-8, 8, 1), 0, h / 2] : [0, 0, h / 2 + size.between(-4, 4, 1)];
    const place = { x: at[0], y: at[1], z: at[2], direction: way };
    kn.cylinder(spout, long, { ...place, op: 'join' });
    kn.cylinder(spout - 1, long, { ...place, op: 'cut' });
    part = less(or(part, rod(spout, long, at, way)), rod(spout - 1, long, at, way));
  }
  return [part];
};

/** A smooth vase. How wide it is between its sections is read from its own skin before anything is done to it. */
export const vase: Maker = (kn, kind, size) => {
  const n = kind.whole(3, 4);
  const step = size.between(15, 30, 1);
  const radii = Array.from({ length: n }, () => size.between(14, 32, 1));
  const h = step * (n - 1);
  kn.loft(radii.map((r, i) => kn.sketch('XY', { offset: i * step }).circle(0, 0, r)));
  const line: Vec2[] = kn.outline();
  const least = Math.min(...line.map(([r]) => r));
  const flat = polygon([[-999, 0], ...line, [-999, h]]);
  const solid: Field = p => flat(Math.hypot(p[0], p[1]), p[2]);
  const t = size.between(1, 3, 0.2);
  kn.shell(t, 'top');
  const open = polygon([[-999, 0], ...line, [line.at(-1)![0], h + 99], [-999, h + 99]]);
  const hollow: Field = p => open(Math.hypot(p[0], p[1]), p[2]) + t;
  // How the inner skin ends at the rim is left open.
  const rim = block([200, 200, 3 * t], [0, 0, h - 2.5 * t]);
  let part: Field = p => (rim(p) < 0 && Math.abs(hollow(p)) < 0.5 * t ? 0 : Math.max(solid(p), -hollow(p)));
  const z = size.between(0.3 * h, 0.6 * h, 1);
  const extra = kind.pick(['spout', 'collar', 'foot', 'handle']);
  const join = (piece: Field) => {
    const before = part;
    part = p => {
      const [a, b] = [before(p), piece(p)];
      return b < 0 ? b : a === 0 ? 0 : Math.min(a, b);
    };
  };
  if (extra === 'spout') {
    const r = size.between(2, 6, 0.5);
    kn.cylinder(r, 60, { z, direction: [1, 0, 0], op: 'join' });
    join(rod(r, 60, [0, 0, z], [1, 0, 0]));
    kn.cylinder(r - 1, 60, { z, direction: [1, 0, 0], op: 'cut' });
    const before = part;
    part = p => (before(p) === 0 ? 0 : Math.max(before(p), -rod(r - 1, 60, [0, 0, z], [1, 0, 0])(p)));
  } else if (extra === 'collar') {
    const [thick, wide] = [size.between(2, 6, 0.5), 40];
    const inner = least - 1.5 * t;
    const ringOf: Vec2[] = [
      [inner, z],
      [wide, z],
      [wide, z + thick],
      [inner, z + thick],
    ];
    kn.revolve(kn.sketch('XZ').polyline(ringOf));
    kn.combine(0, 1);
    join(turnedSolid(ringOf));
  } else if (extra === 'foot') {
    const [r, deep] = [size.between(5, 40, 1), size.between(3, 10, 1)];
    kn.cylinder(r, deep + t, { z: -deep, op: 'join' });
    join(rod(r, deep + t, [0, 0, -deep]));
  } else {
    kn.box(70, 4, 6, { x: 35, z, op: 'join' });
    join(block([70, 4, 6], [35, 0, z]));
  }
  return [part];
};
