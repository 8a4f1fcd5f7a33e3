// Random bottles, cups, ducts and pipes with necks, collars, threads, holes, windows and handles, step by step. Where
// each step has to leave material is worked out from the sizes alone, or from the solid before it.
import type { Dice } from '../../../../base/dice.test-kit';
import { inPoly } from '../../../../base/polygon';
import {
  add,
  cross,
  dist,
  dot,
  norm,
  onSegment,
  scale,
  sub,
  type Vec2,
  type Vec3,
} from '../../../../base/vec';
import { compound, facesOf, isFlatFace, planeOfFace, roughBounds, trianglesOf } from '../../occt';
import { Skin } from '../../occt/meshing/membership';
import type { KernelShape, PlaneFrame } from '../../types';
import {
  type Depth,
  NEAR,
  joined,
  shared,
  unsureWhere,
  wallBehind,
  without,
} from '../judges/depths.test-kit';

export interface Step {
  name: string;
  records: object[];
  /** Without it the step is taken as it is. */
  wanted?: (before: Depth, shape: KernelShape, after: Depth) => Depth;
}

/** How a solid begins, and what comes next for it once it has come this far. */
export interface Plan {
  base: Step;
  next: ((solid: Depth, shape: KernelShape, bodies: number) => Step | undefined)[];
}

const tube =
  (outer: number, inner: number, low: number, high: number): Depth =>
  ([x, y, z]) => {
    const r = Math.hypot(x, y);
    return Math.min(outer - r, inner ? r - inner : r + 1, z - low, high - z);
  };

// ---------- outlines

export interface Outline {
  entities: object[];
  pts: Vec2[];
}

const around = (count: number, at: (a: number) => Vec2): Vec2[] =>
  Array.from({ length: count }, (_, i) => at((2 * Math.PI * i) / count));

export const ellipse = (rx: number, ry: number): Outline => ({
  entities: [rx === ry ? { t: 'circle', c: [0, 0], r: rx } : { t: 'ellipse', c: [0, 0], rx, ry }],
  pts: around(180, a => [rx * Math.cos(a), ry * Math.sin(a)]),
});

/** A rectangle by its half sizes, its corners rounded. */
export function rectangle(w: number, d: number, r: number): Outline {
  if (!r) return { entities: [{ t: 'rect', a: [-w, -d], b: [w, d] }], pts: [[-w, -d], [w, -d], [w, d], [-w, d]] }; // biome-ignore format: points
  const [x, y] = [w - r, d - r];
  const centres: Vec2[] = [[x, y], [-x, y], [-x, -y], [x, -y]]; // biome-ignore format: points
  const arcs = centres.map((c, i) => ({
    t: 'arc',
    c,
    r,
    a0: (i * Math.PI) / 2,
    a1: ((i + 1) * Math.PI) / 2,
  }));
  const at = (c: Vec2, a: number): Vec2 => [c[0] + r * Math.cos(a), c[1] + r * Math.sin(a)];
  const lines = arcs.map((arc, i) => {
    const next = arcs[(i + 1) % 4];
    return { t: 'line', a: at(arc.c, arc.a1), b: at(next.c, next.a0) };
  });
  const pts = arcs.flatMap(({ c, a0 }) =>
    Array.from({ length: 25 }, (_, k) => at(c, a0 + (k * Math.PI) / 48)),
  );
  return { entities: [...arcs, ...lines], pts };
}

export type Form = 'round' | 'oval' | 'rect' | 'rounded';
export const outline = (form: Form, w: number, d: number, r: number): Outline =>
  form === 'round'
    ? ellipse(w, w)
    : form === 'oval'
      ? ellipse(w, d)
      : rectangle(w, d, form === 'rect' ? 0 : r);

export const sketch = (id: string, plane: PlaneFrame, entities: object[]) => ({
  id,
  type: 'sketch',
  plane,
  constraints: [],
  entities: entities.map((e, i) => ({ id: `${id}${i}`, ...e })),
});
export const level = (z: number): PlaneFrame => ({ o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] });

/** How far inside an outline a point lies. */
export const depthIn = (pts: Vec2[], [x, y]: Vec2): number => {
  const gap = Math.min(
    ...pts.map((a, i) => {
      const b = pts[(i + 1) % pts.length];
      return dist([x, y, 0], onSegment([x, y, 0], [...a, 0], [...b, 0]));
    }),
  );
  return inPoly([x, y], pts) ? gap : -gap;
};

// ---------- lofts

export interface Section {
  z: number;
  outline: Outline;
}

const WAYS = around(360, (a): Vec2 => [Math.cos(a), Math.sin(a)]);

/**
 * What is known of a loft: its sections, and that a ruled one holds what lies in two of them, and nothing beyond their
 * blend: where unlike outlines cross, its straight lines run outside of both. A smooth one swings out as far as its curves
 * ask for.
 */
export function throughSections(sections: Section[], ruled: boolean): Depth {
  const reaches = sections.map(({ outline: { pts } }) => WAYS.map(([x, y]) => Math.max(...pts.map(([a, b]) => a * x + b * y)))); // biome-ignore format: one table
  return ([x, y, z]) => {
    const [first, last] = [sections[0], sections.at(-1)!];
    if (z < first.z || z > last.z) return -Math.max(first.z - z, z - last.z);
    const i = Math.max(
      1,
      sections.findIndex(s => s.z >= z),
    );
    const [a, b] = [sections[i - 1], sections[i]];
    const [da, db] = [a, b].map(s => depthIn(s.outline.pts, [x, y]));
    const t = (z - a.z) / (b.z - a.z);
    const near = Math.min(t, 1 - t) * (b.z - a.z);
    if (!ruled) return near < 0.3 && Math.abs(t < 0.5 ? da : db) > 1.5 ? (t < 0.5 ? da : db) : 0;
    if (da > 0 && db > 0) return Math.min(da, db);
    const beyond = WAYS.map(([u, v], k) => u * x + v * y - (1 - t) * reaches[i - 1][k] - t * reaches[i][k]);
    return Math.min(0, -Math.max(...beyond));
  };
}

export function bottle(d: Dice): Step & { sections: Section[]; ruled: boolean } {
  const forms: Form[] = ['round', 'round', 'oval', 'rect', 'rounded', 'rounded'];
  const form = d.pick(forms);
  const ruled = d.next() < 0.25;
  const count = d.whole(2, 5);
  const [w, e] = [d.between(12, 35), d.between(10, 30)];
  const mixed = d.next() < 0.3;
  let z = 0;
  const sections = Array.from({ length: count }, (_, i): Section => {
    const size = i ? d.between(0.6, 1.2) : 1;
    const own = mixed ? d.pick(forms) : form;
    const shape = outline(own, w * size, e * size, d.between(0.15, 0.6) * Math.min(w, e) * size);
    const at = z;
    z += d.between(10, 45);
    return { z: at, outline: shape };
  });
  if (d.next() < 0.5) {
    const last = sections.at(-1)!;
    const r = d.between(0.4, 0.9) * Math.min(w, e);
    last.outline = d.next() < 0.7 || form === 'round' ? ellipse(r, r) : outline(form, r, r, 0.4 * r);
  }
  const sketches = sections.map((s, i) => sketch(`s${i}`, level(s.z), s.outline.entities));
  return {
    name: `${ruled ? 'ruled ' : ''}${mixed ? 'mixed' : form} loft of ${count}`,
    records: [
      ...sketches,
      // Some are as older designs have them.
      { id: 'base', type: 'loft', op: 'new', ruled, byCorners: count < 5, sketches: sketches.map(s => s.id) },
    ],
    wanted: () => throughSections(sections, ruled),
    sections,
    ruled,
  };
}

// ---------- sweeps in the plane of x and z

interface Place {
  p: Vec3;
  t: Vec3;
}
interface Path {
  entities: object[];
  places: Place[];
}

/** Pieces end to end, beginning with the direction `a`, each a length and the degrees by which it turns. */
export function pathOf(start: Vec2, a: number, pieces: [length: number, turn: number][]): Path {
  const entities: object[] = [];
  const places: Place[] = [];
  let [[x, z], way] = [start, a];
  const put = () => places.push({ p: [x, 0, z], t: [Math.cos(way), 0, Math.sin(way)] });
  put();
  for (const [length, degrees] of pieces) {
    const turn = (degrees * Math.PI) / 180;
    if (!turn) {
      const a: Vec2 = [x, z];
      [x, z] = [x + length * Math.cos(way), z + length * Math.sin(way)];
      entities.push({ t: 'line', a, b: [x, z] });
      put();
      continue;
    }
    const r = length / Math.abs(turn);
    const side = Math.sign(turn);
    const c: Vec2 = [x - side * r * Math.sin(way), z + side * r * Math.cos(way)];
    const [from, to] = [way - (side * Math.PI) / 2, way + turn - (side * Math.PI) / 2];
    entities.push({ t: 'arc', c, r, a0: side > 0 ? from : to, a1: side > 0 ? to : from });
    const begun = way;
    for (let i = 1; i <= 60; i++) {
      way = begun + (turn * i) / 60;
      const at = way - (side * Math.PI) / 2;
      [x, z] = [c[0] + r * Math.cos(at), c[1] + r * Math.sin(at)];
      put();
    }
  }
  return { entities, places };
}

const sideOf = (t: Vec3): Vec3 => [t[2], 0, -t[0]];

/** An outline, less another in it, led along a path square to it. */
const alongPath =
  ({ places }: Path, outer: Vec2[], inner?: Vec2[]): Depth =>
  p => {
    let best = Infinity;
    let foot = places[0];
    for (let i = 1; i < places.length; i++) {
      const [a, b] = [places[i - 1], places[i]];
      const q = onSegment(p, a.p, b.p);
      const gap = dist(p, q);
      if (gap >= best) continue;
      const share = dist(q, a.p) / (dist(a.p, b.p) || 1);
      [best, foot] = [gap, { p: q, t: norm(add(scale(a.t, 1 - share), scale(b.t, share))) }];
    }
    const way = sub(p, foot.p);
    const at: Vec2 = [dot(way, sideOf(foot.t)), p[1]];
    const ends = Math.min(
      dot(sub(p, places[0].p), places[0].t),
      -dot(sub(p, places.at(-1)!.p), places.at(-1)!.t),
    );
    const atEnd = dist(foot.p, places[0].p) < 1e-6 || dist(foot.p, places.at(-1)!.p) < 1e-6;
    const depth = Math.min(depthIn(outer, at), inner ? -depthIn(inner, at) : Infinity);
    return atEnd ? Math.min(depth, ends) : depth;
  };

export function swept(id: string, op: string, path: Path, outer: Outline, inner?: Outline): object[] {
  const [{ p, t }] = path.places;
  const across: PlaneFrame = { o: p, x: sideOf(t), n: t };
  return [
    sketch(`${id}p`, { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] }, path.entities),
    sketch(`${id}s`, across, [...outer.entities, ...(inner?.entities ?? [])]),
    { id, type: 'sweep', op, sketch: `${id}s`, path: `${id}p` },
  ];
}

function duct(d: Dice): { base: Step; halves: [number, number] } {
  const form = d.pick<Form>(['round', 'round', 'oval', 'rect', 'rounded']);
  const [w, e] = [d.between(4, 14), d.between(4, 14)];
  const wall = d.between(0.8, 0.35 * Math.min(w, e));
  const reach = Math.max(w, e);
  const bend = (): [number, number] => {
    const turn = d.between(20, 100);
    const r = d.between(1.2, 4) * reach;
    return [(r * turn * Math.PI) / 180, d.next() < 0.5 ? turn : -turn];
  };
  const pieces: [number, number][] = [[d.between(5, 40), 0], bend()];
  if (d.next() < 0.6) pieces.push([d.between(5, 40), 0]);
  if (d.next() < 0.3) pieces.push(bend());
  const path = pathOf([0, 0], Math.PI / 2, pieces);
  const corner = 0.3 * Math.min(w, e);
  const outer = outline(form, w, e, corner);
  const hollow = d.next() < 0.6;
  const inner = hollow ? outline(form, w - wall, e - wall, Math.max(0.2, corner - wall)) : undefined;
  const base = {
    name: `${form} ${hollow ? 'duct' : 'bar'} of ${pieces.length}`,
    records: swept('base', 'new', path, outer, inner),
    wanted: () => alongPath(path, outer.pts, inner?.pts),
  };
  return { base, halves: [w, form === 'round' ? w : e] };
}

// ---------- what is done to them

const highest = (shape: KernelShape): number => Math.max(...facesOf(shape).filter(isFlatFace).map(f => planeOfFace(f)).filter(({ n }) => n[2] > 0.99).map(({ o }) => o[2])); // biome-ignore format: one line

/** The wall behind all faces but the highest. */
export function hollowed(wall: number): Step {
  return {
    name: `wall ${wall}`,
    records: [{ id: 'shell', type: 'shell', thickness: wall, faces: { select: 'top' } }],
    wanted: (before, shape) => {
      const top = highest(shape);
      const isTop = (face: KernelShape) => isFlatFace(face) && planeOfFace(face).n[2] > 0.99 && Math.abs(planeOfFace(face).o[2] - top) < 1e-6; // biome-ignore format: one line
      const kept = new Skin(trianglesOf(compound(facesOf(shape).filter(face => !isTop(face))), 0.02, 0.1));
      const isAtTop = (p: Vec3) => top - p[2] < 1.5 * wall && p[2] < top + NEAR;
      return unsureWhere(isAtTop, shared(before, wallBehind(kept, 0.97 * wall, 1.35 * wall)));
    },
  };
}

/** A ring of material about the z axis, joined or cut. */
export function ring(
  id: string,
  op: 'join' | 'cut',
  outer: number,
  inner: number,
  low: number,
  high: number,
): Step {
  // biome-ignore format: one line
  const circles = [outer, inner].filter(r => r > 0).map(r => ({ t: 'circle', c: [0, 0], r }));
  const solid = tube(outer, inner, low, high);
  return {
    name: `${id} ${outer} ${inner} at ${low}`,
    records: [
      sketch(`${id}s`, level(low), circles),
      {
        id,
        type: 'extrude',
        op,
        sketch: `${id}s`,
        distance: high - low,
        ...(inner > 0 && { profilePts: [[(outer + inner) / 2, 0]] }),
      },
    ],
    wanted: before => (op === 'join' ? joined(before, solid) : without(before, solid)),
  };
}

export function bore(d: Dice, low: number, high: number, through: boolean): Step {
  const [r, z, a] = [d.between(1, 6), low + d.between(0.2, 0.8) * (high - low), d.between(0, 360)];
  const dir: Vec3 = [Math.cos(a), Math.sin(a), 0];
  const side = cross(dir, [0, 0, 1]);
  const from = through ? -200 : 0;
  const solid: Depth = p => {
    const q = sub(p, [0, 0, z]);
    return Math.min(r - Math.hypot(dot(q, side), q[2]), dot(q, dir) - from, 200 - dot(q, dir));
  };
  return {
    name: `hole ${r} at ${z}`,
    records: [
      {
        id: 'bore',
        type: 'cylinder',
        radius: r,
        height: 200 - from,
        at: add([0, 0, z], scale(dir, from)),
        dir,
        op: 'cut',
      },
    ],
    wanted: before => without(before, solid),
  };
}

export function window(d: Dice, shape: KernelShape, ops = ['cut', 'cut', 'intersect']): Step {
  const [low, high] = roughBounds(shape);
  const at = low.map((v, i) => d.between(v, high[i])) as Vec3;
  const [w, e, h] = low.map((v, i) => d.between(0.2, 0.8) * (high[i] - v));
  const op = d.pick(ops);
  const solid: Depth = (([x, y, z]) => Math.min(w / 2 - Math.abs(x - at[0]), e / 2 - Math.abs(y - at[1]), z - at[2], at[2] + h - z)); // biome-ignore format: one line
  return {
    name: `box ${op}`,
    records: [{ id: 'window', type: 'box', w, d: e, h, at, op }],
    wanted: before => (op === 'cut' ? without(before, solid) : shared(before, solid)),
  };
}

/** From one height of the wall out and back to another. */
export function handle(d: Dice, before: Depth, low: number, high: number): Step | undefined {
  const [z0, z1] = [low + d.between(0.1, 0.3) * (high - low), low + d.between(0.6, 0.9) * (high - low)];
  const wallAt = (z: number) => {
    for (let x = 80; x > 0; x -= 0.1) if (before([x, 0, z]) > 0) return x;
    return undefined;
  };
  const [x0, x1] = [wallAt(z0), wallAt(z1)];
  if (x0 === undefined || x1 === undefined) return undefined;
  const reach = Math.max(x0, x1) + d.between(8, 20);
  const h = z1 - z0;
  const r = Math.min(d.between(3, 8), 0.45 * h, reach - Math.max(x0, x1) - 0.5);
  const [w, e] = [d.between(1, 0.8 * r), d.between(1, 4)];
  const sink = d.between(0.2, 1);
  const quarter = (r * Math.PI) / 2;
  const path = pathOf([x0 - sink, z0], 0, [[reach - r - x0 + sink, 0], [quarter, 90], [h - 2 * r, 0], [quarter, 90], [reach - r - x1 + sink, 0]]); // biome-ignore format: a list
  const shape = outline(d.pick(['round', 'oval', 'rect', 'rounded']), w, e, 0.3 * Math.min(w, e));
  const solid = alongPath(path, shape.pts);
  return {
    name: 'handle',
    records: swept('handle', 'join', path, shape),
    wanted: solidBefore => joined(solidBefore, solid),
  };
}

export function thread(d: Dice, radius: number, low: number, high: number): Step {
  const pitch = d.pick([1.5, 2, 3, 4]);
  const depth = Math.min(0.6134 * pitch, 0.45 * radius);
  const length = Math.min(high - low, d.between(3, 12));
  return {
    name: `thread ${pitch} x ${length}`,
    records: [
      {
        id: 'thread',
        type: 'thread',
        modeled: true,
        pitch,
        length,
        face: { o: [0, radius, (low + high) / 2] },
      },
    ],
    wanted: before =>
      unsureWhere(p => {
        const r = Math.hypot(p[0], p[1]);
        return p[2] > low - NEAR && p[2] < high + NEAR && r < radius + NEAR && r > radius - depth - NEAR;
      }, before),
  };
}

export function vessel(d: Dice): Plan {
  if (d.next() < 0.25) {
    const { base, halves } = duct(d);
    const r = Math.hypot(...halves) + d.between(1, 5);
    const bored = d.pick([0, 0, 0.5 * Math.min(...halves)]);
    const flange = () => ring('flange', 'join', r, bored, 0, d.between(1.5, 4));
    return { base, next: [flange, (_, shape) => window(d, shape)] };
  }
  const base = bottle(d);
  const top = base.sections.at(-1)!;
  const height = top.z;
  const wall = d.between(0.8, 2.5);
  const least = Math.min(...top.outline.pts.map(([x, y]) => Math.hypot(x, y)));
  const isRound = top.outline.pts.every(([x, y]) => Math.abs(Math.hypot(x, y) - least) < 1e-6);
  const radius = isRound ? d.pick([least, least, least - 1, least + 1.5]) : 0.7 * least;
  const tall = d.between(6, 18);
  const shell = () => hollowed(wall);
  const neck = (solid: boolean) => () =>
    ring('neck', 'join', radius, solid ? 0 : radius - wall, height, height + tall);
  const collar = () =>
    ring(
      'collar',
      'join',
      radius + d.between(1, 4),
      radius - wall / 2,
      height + d.between(0, 2),
      height + d.between(2.5, 5),
    );
  const next: Plan['next'] = d.next() < 0.4 ? [neck(true), shell] : [shell, neck(false)];
  if (d.next() < 0.5) next.push(collar);
  if (d.next() < 0.3) next.push(() => thread(d, radius, height, height + tall));
  if (d.next() < 0.5) next.push(() => bore(d, 0, height, d.next() < 0.5));
  if (d.next() < 0.5) next.push(solid => handle(d, solid, 0, height));
  if (d.next() < 0.5) next.push((_, shape) => window(d, shape));
  return { base, next };
}
