// Random coils, screw threads, wires in space and twisted bars, and what is done to them. Where their material is, is
// told by the formulas of the curves that they follow.
import type { Dice } from '../../../../base/dice.test-kit';
import { inSteps } from '../../../../base/numbers';
import { add, cross, dist, dot, norm, onSegment, scale, squareTo, sub, type Vec2, type Vec3 } from '../../../../base/vec'; // biome-ignore format: one line
import { planeFromNormal } from '../../planes';
import type { KernelShape } from '../../types';
import { type Depth, joined, mirroredIn, placed, without } from '../judges/depths.test-kit';
import { bore, depthIn, level, type Plan, type Step, sketch, window } from './vessels.test-kit';

/** A place on a curve: its direction, and one square to it that goes round with the section. */
interface Place {
  p: Vec3;
  t: Vec3;
  side: Vec3;
}

interface Wire {
  places: Place[];
  /** How far inside the section a point beside the curve lies, by the side and what is square to both. */
  depth: (at: Vec2) => number;
  /** How far the section reaches. */
  reach: number;
}

const round = (r: number) => (at: Vec2) => r - Math.hypot(...at);

/** The nearest place of a curve, and how far beyond its ends the point lies. */
function footOn(places: Place[], p: Vec3) {
  let [best, at, share] = [Infinity, 1, 0];
  for (let i = 1; i < places.length; i++) {
    const [a, b] = [places[i - 1].p, places[i].p];
    const q = onSegment(p, a, b);
    const gap = dist(p, q);
    if (gap < best) [best, at, share] = [gap, i, dist(q, a) / dist(a, b)];
  }
  const [a, b] = [places[at - 1], places[at]];
  const between = (k: keyof Place) => add(scale(a[k], 1 - share), scale(b[k], share));
  const [first, last] = [places[0], places.at(-1)!];
  const isFirst = at === 1 && share < 1e-6;
  const isLast = at === places.length - 1 && share > 1 - 1e-6;
  const beyond = isFirst ? -dot(sub(p, first.p), first.t) : isLast ? dot(sub(p, last.p), last.t) : -Infinity;
  return { at: at - 1 + share, p: between('p'), t: norm(between('t')), side: between('side'), beyond };
}

const solidOf =
  ({ places, depth }: Wire): Depth =>
  p => {
    const foot = footOn(places, p);
    const way = sub(p, foot.p);
    const inside = depth([dot(way, foot.side), dot(way, cross(foot.t, foot.side))]);
    return Math.min(inside, -foot.beyond);
  };

// ---------- what there is at first

interface Wound {
  base: Step;
  wire?: Wire;
  height: number;
}

function coil(d: Dice): Wound {
  const at: Vec3 = [d.between(-5, 5), d.between(-5, 5), d.between(-5, 5)];
  const [radius, pitch] = [d.between(3, 15), d.between(2, 8)];
  const turns = d.between(0.4, 1.6);
  const height = pitch * turns;
  const section = d.between(0.15, 0.85) * Math.min(pitch, 1.6 * radius);
  const sectionType = d.pick(['circle', 'circle', 'square', 'triangle']);
  const lefthand = d.next() < 0.3;
  const hand = lefthand ? -1 : 1;
  const places = inSteps(Math.ceil(120 * turns)).map((s): Place => {
    const a = 2 * Math.PI * turns * s * hand;
    const side: Vec3 = [Math.cos(a), Math.sin(a), 0];
    const t = norm([-hand * radius * side[1], hand * radius * side[0], pitch / (2 * Math.PI)]);
    return { p: add(at, [radius * side[0], radius * side[1], height * s]), t, side };
  });
  const [{ p, t, side }] = places;
  const corners = { square: 4, triangle: 3 }[sectionType] ?? 0;
  const reach = section * (corners === 4 ? Math.SQRT1_2 : 0.5);
  const plane = planeFromNormal(p, t);
  const outline = Array.from({ length: corners }, (_, i): Vec2 => {
    const a = (2 * Math.PI * (i + 0.5)) / corners;
    const corner = add(scale(plane.x, reach * Math.cos(a)), scale(cross(t, plane.x), reach * Math.sin(a)));
    return [dot(corner, side), dot(corner, cross(t, side))];
  });
  const wire = { places, reach, depth: corners ? (q: Vec2) => depthIn(outline, q) : round(reach) };
  return {
    base: {
      name: `${sectionType} coil ${radius} x ${pitch}, ${turns} turns of ${section.toFixed(2)}`,
      records: [{ id: 'base', type: 'coil', op: 'new', at, radius, pitch, height, section, sectionType, lefthand }],
      wanted: () => solidOf(wire),
    },
    wire,
    height,
  };
} // biome-ignore format: a record

/** Through points in space: a wire with rounded corners, or a smooth pipe along a free curve. */
function bentWire(d: Dice): Wound {
  const [r, turn, rise] = [d.between(6, 20), d.between(0.5, 6), d.between(5, 30)];
  const od = d.between(1, 5);
  const wave = d.between(0, 4);
  const places = inSteps(200).map(s => {
    const at = (s: number): Vec3 => {
      const a = turn * s;
      return [r * Math.cos(a), r * Math.sin(a), rise * s + wave * Math.sin(3 * a)];
    };
    const t = norm(sub(at(s + 1e-4), at(s - 1e-4)));
    return { p: at(s), t, side: squareTo(t) };
  });
  const wire = { places, reach: od / 2, depth: round(od / 2) };
  const curve = { t: 'curve3', pts: places.filter((_, i) => i % 5 === 0).map(({ p }) => p) };
  const path = sketch('p', level(0), [curve]);
  return {
    base: {
      name: `pipe ${od} on ${r} by ${turn}, ${rise} up, waves of ${wave}`,
      records: [path, { id: 'base', type: 'pipe', op: 'new', path: 'p', pathEntity: 'p0', diameter: od }],
      wanted: () => solidOf(wire),
    },
    wire,
    height: rise,
  };
}

/** Drawn upwards while a guide beside it runs past: the section turns to it. */
function twistedBar(d: Dice): Wound {
  const [height, aside, from, to] = [
    d.between(10, 40),
    d.between(3, 10),
    d.between(-15, 0),
    d.between(0, 15),
  ];
  const [w, e] = [d.between(2, 8), d.between(2, 8)];
  const azimuth = (z: number) => Math.atan2(aside, from + ((to - from) * z) / height);
  const outline: Vec2[] = [[-w, -e], [w, -e], [w, e], [-w, e]]; // biome-ignore format: corners
  const upright = { o: [0, 0, 0] as Vec3, x: [1, 0, 0] as Vec3, n: [0, -1, 0] as Vec3 };
  return {
    base: {
      name: `bar ${w} x ${e} x ${height}, guided from ${from} to ${to} at ${aside}`,
      records: [
        sketch('p', upright, [{ t: 'line', a: [0, 0], b: [0, height] }]),
        sketch('g', { ...upright, o: [0, aside, 0] }, [{ t: 'line', a: [from, 0], b: [to, height] }]),
        sketch('s', level(0), [{ t: 'rect', a: [-w, -e], b: [w, e] }]),
        { id: 'base', type: 'sweep', op: 'new', sketch: 's', path: 'p', rail: 'g', railEntity: 'g0' },
      ],
      wanted:
        () =>
        ([x, y, z]) => {
          const a = azimuth(0) - azimuth(Math.min(height, Math.max(0, z)));
          const [cos, sin] = [Math.cos(a), Math.sin(a)];
          return Math.min(z, height - z, depthIn(outline, [cos * x - sin * y, sin * x + cos * y]));
        },
    },
    height,
  };
}

// ---------- threads

interface Screw {
  r: number;
  pitch: number;
  low: number;
  high: number;
  external: boolean;
  lefthand: boolean;
}

/** The groove of a thread about the z axis. Where it begins is found on the part itself. */
function groove({ r, pitch, low, high, external, lefthand }: Screw, after: Depth): Depth {
  const deep = Math.min(0.6134 * pitch, 0.45 * r);
  const over = Math.min(0.05, deep / 12);
  const side = external ? -1 : 1;
  const half = 0.45 * pitch;
  const isCut = (z: number) => !(after([r + side * 0.3 * deep, 0, z]) > 0);
  const middle = (low + high) / 2;
  const heights = inSteps(400).map(s => middle + (s - 0.5) * pitch);
  // The crest that is left is narrower than the groove.
  const crest = heights.filter(z => !isCut(z));
  const turn = (z: number) => (2 * Math.PI * z) / pitch;
  const [x, y] = [Math.cos, Math.sin].map(f => crest.reduce((sum, z) => sum + f(turn(z)), 0));
  const start = (Math.atan2(y, x) / (2 * Math.PI) + 0.5) * pitch;
  const slant = (deep + over) / Math.hypot(half, deep + over);
  return ([px, py, z]) => {
    const into = side * (Math.hypot(px, py) - r);
    const lead = ((lefthand ? -1 : 1) * Math.atan2(py, px)) / (2 * Math.PI);
    const off = (z - start) / pitch - lead;
    const away = Math.abs(off - Math.round(off)) * pitch;
    const width = (half * (deep - into)) / (deep + over);
    return Math.min((width - away) * slant, into + over, z - low, high - z);
  };
}

function screw(d: Dice): Wound {
  const external = d.next() < 0.5;
  const [r, pitch] = [d.between(2, 16), d.pick([0.8, 1, 1.5, 2, 3, 4])];
  const height = d.between(3, 10) * pitch;
  const length = d.next() < 0.4 ? height : d.between(1.5 * pitch, height);
  const isAtTop = d.next() < 0.5;
  const lefthand = d.next() < 0.2;
  const outer = r + d.between(2, 8) + 0.7 * pitch;
  const at: Vec3 = [0, r, (isAtTop ? 0.8 : 0.2) * height];
  const shaft = { id: 'base', type: 'cylinder', op: 'new', radius: external ? r : outer, height };
  const hole = { id: 'hole', type: 'cylinder', op: 'cut', radius: r, height: height + 2, at: [0, 0, -1] };
  const thread = { id: 't', type: 'thread', modeled: true, internal: !external, lefthand, pitch, length, face: { o: at } }; // biome-ignore format: one line
  const wall: Depth = ([x, y, z]) => {
    const way = Math.hypot(x, y);
    return Math.min(z, height - z, external ? r - way : Math.min(way - r, outer - way));
  };
  const [low, high] = isAtTop ? [height - length, height] : [0, length];
  return {
    base: {
      name: `${lefthand ? 'left ' : ''}thread ${pitch} ${external ? 'on' : 'in'} ${r}, ${length} of ${height} at the ${isAtTop ? 'top' : 'foot'}`,
      records: external ? [shaft, thread] : [shaft, hole, thread],
      wanted: (_before, _shape, after) =>
        without(wall, groove({ r, pitch, low, high, external, lefthand }, after)),
    },
    height,
  };
}

// ---------- what is done to them

/** The end of a wire that is moved in goes as far as a plane; one that is moved out goes straight on. */
function moveEnd(d: Dice, { places, depth }: Wire, isLast: boolean): Step {
  const { p, t, side } = isLast ? places.at(-1)! : places[0];
  const out = isLast ? t : scale(t, -1);
  const distance = d.between(0.5, 6) * d.pick([1, -1, -1]);
  const up = (q: Vec3) => dot(sub(q, p), out);
  const added: Depth = q => {
    const way = sub(q, p);
    return Math.min(up(q) + 0.1, distance - up(q), depth([dot(way, side), dot(way, cross(t, side))]));
  };
  // As far along the wire as it leads away from its end.
  const ordered = isLast ? places.toReversed() : places;
  const last = ordered.findIndex((place, i) => i > 0 && up(place.p) >= up(ordered[i - 1].p));
  const end: Depth = q => (last >= 0 && footOn(ordered, q).at > last ? -1 : up(q) - distance);
  return {
    name: `${isLast ? 'top' : 'foot'} moved by ${distance}`,
    records: [{ type: 'offsetface', faces: [p], distance }],
    wanted: before => (distance > 0 ? joined(before, added) : without(before, end)),
  };
}

function core(d: Dice, height: number): Step {
  const [r, x, y, z] = [d.between(1, 12), d.between(-8, 8), d.between(-8, 8), d.between(-5, 2)];
  const h = height + d.between(-2, 12) + 2.5;
  const op = d.pick(['join', 'cut']);
  const solid: Depth = q => Math.min(r - Math.hypot(q[0] - x, q[1] - y), q[2] - z, z + h - q[2]);
  return {
    name: `post ${r} at ${x} ${y} ${z}, ${h} high, ${op}`,
    records: [{ type: 'cylinder', radius: r, height: h, at: [x, y, z], op }],
    wanted: before => (op === 'join' ? joined(before, solid) : without(before, solid)),
  };
}

function repeated(d: Dice): Step {
  const [plane, normal] = d.pick<[string, Vec3]>([['YZ', [1, 0, 0]], ['XZ', [0, 1, 0]], ['XY', [0, 0, 1]]]); // biome-ignore format: planes
  const [nx, dx] = [d.whole(2, 3), d.between(10, 50)];
  return d.next() < 0.6
    ? {
        name: `mirrored in ${plane}`,
        records: [{ type: 'mirror', body: 'base', plane, join: true }],
        wanted: before => joined(before, mirroredIn(before, normal)),
      }
    : {
        name: `${nx} at ${dx}`,
        records: [{ type: 'pattern', body: 'base', nx, dx, ny: 1, dy: 0 }],
        wanted: before =>
          Array.from({ length: nx }, (_, i) => placed(before, ([x, y, z]) => [x - i * dx, y, z])).reduce(
            joined,
          ),
      };
}

const parted = (d: Dice, height: number): Step => ({
  name: 'split',
  records: [
    {
      type: 'splitbody',
      body: 'base',
      plane: d.pick(['XZ', 'YZ', { o: [0, 0, d.between(0.2, 0.8) * height], x: [1, 0, 0], n: [0, 0, 1] }]),
    },
  ],
  wanted: before => before,
});

export function wound(d: Dice): Plan {
  const { base, wire, height } = d.pick([coil, coil, coil, bentWire, twistedBar, screw, screw])(d);
  const next: Plan['next'] = [];
  if (wire && d.next() < 0.6) next.push(() => moveEnd(d, wire, false));
  if (wire && d.next() < 0.4) next.push(() => moveEnd(d, wire, true));
  if (d.next() < 0.3) next.push(() => repeated(d));
  const cuts = [
    () => core(d, height),
    (_: Depth, shape?: KernelShape) => shape && window(d, shape, ['cut']),
    () => bore(d, 0, height, d.next() < 0.5),
  ];
  next.push(d.pick(cuts), d.pick(cuts), () => parted(d, height));
  return {
    base,
    next: next.map((make, n) => (...now) => {
      const step = make(...now);
      return step && { ...step, records: step.records.map(record => ({ ...record, id: `c${n}` })) };
    }),
  };
}
