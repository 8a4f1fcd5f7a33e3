// For tests: plates with walls across and holes in their rooms, edited as people do: curves are drawn anew, beside
// their old place or as another kind, broken, trimmed, rounded, turned into construction lines, and deleted.
import type { Dice } from '../../../base/dice.test-kit';
import { add, dist, polar, TAU } from '../../../base/vec2';
import type { SketchEntity, Vec2 } from '../../sketchcore';

interface Part {
  /** Counts how often it was drawn anew. */
  v: number;
  form: string;
  there: 'yes' | 'cons' | 'gone';
  /** How far beside its place it was drawn by hand. */
  off: number;
}

export interface Plate {
  w: number;
  h: number;
  /** Where the upright walls stand, from 0 to 1, and the level ones in each column. */
  x: number[];
  y: number[];
  round: number;
  parts: Record<string, Part>;
  more: SketchEntity[];
}

const FORMS: Record<string, string[]> = {
  outline: ['lines', 'rect', 'split'],
  wall: ['line', 'over', 'arc', 'spline', 'two'],
  hole: ['circle', 'rect', 'lines', 'polygon', 'ellipse', 'blob', 'slot'],
};

export const kindOf = (key: string) => key.split(' ')[0];

const sized = (d: Dice, columns: number, isCross: boolean) => {
  const steps = Array.from({ length: columns }, () => d.between(0.6, 1.4));
  const all = steps.reduce((a, b) => a + b);
  let at = 0;
  const level = d.between(0.35, 0.65);
  return {
    w: d.between(30, 50) * columns,
    h: d.between(40, 80),
    x: steps.slice(1).map((_, i) => (at += steps[i] / all)),
    y: steps.map(() => (isCross ? level : d.between(0.35, 0.65))),
  };
};

export function plate(d: Dice): Plate {
  const columns = d.whole(1, 3);
  const parts: Plate['parts'] = {};
  const add = (key: string, kind: string) =>
    (parts[key] = { v: 0, form: d.pick(FORMS[kind]), there: 'yes', off: 0 });
  add('outline', 'outline');
  for (let i = 0; i < 4; i++) add(`side ${i}`, 'outline');
  for (let i = 1; i < columns; i++) add(`upright ${i}`, 'wall');
  const rows = columns > 1 ? d.below(3) : 1;
  if (rows === 1) for (let i = 0; i < columns; i++) add(`level ${i}`, 'wall');
  if (rows === 2) add('cross', 'wall');
  const sizes = sized(d, columns, rows === 2);
  const made: Plate = { ...sizes, round: 0, parts, more: [] };
  for (const { key } of roomsOf(made)) if (d.next() < 0.4) add(`hole ${key}`, 'hole');
  return made;
}

export interface Room {
  key: string;
  box: [number, number, number, number];
}

export function roomsOf({ w, h, x, y, parts }: Plate): Room[] {
  const edges = [0, ...x, 1].map(v => v * w);
  const isSplit = 'cross' in parts || 'level 0' in parts;
  return edges.slice(1).flatMap((right, i): Room[] => {
    const left = edges[i];
    const level = y[i] * h;
    if (!isSplit) return [{ key: `${i}`, box: [left, 0, right, h] }];
    return [
      { key: `${i}a`, box: [left, 0, right, level] },
      { key: `${i}b`, box: [left, level, right, h] },
    ];
  });
}

const inBox = ([x0, y0, x1, y1]: Room['box'], u: number, v: number): Vec2 => [
  x0 + u * (x1 - x0),
  y0 + v * (y1 - y0),
];

export const holeOf = (box: Room['box']) => ({
  c: inBox(box, 0.68, 0.34),
  r: 0.17 * Math.min(box[2] - box[0], box[3] - box[1]),
});

/** A place in each room beside its hole, and in each hole that is drawn. */
export function marksOf(plate: Plate): Record<string, Vec2> {
  const marks: Record<string, Vec2> = {};
  for (const { key, box } of roomsOf(plate)) {
    marks[key] = inBox(box, 0.27, 0.72);
    const hole = plate.parts[`hole ${key}`];
    if (hole) marks[`hole ${key}`] = add(holeOf(box).c, [hole.off, 0]);
  }
  return marks;
}

const ring = (corners: Vec2[]): SketchEntity[] =>
  corners.map((a, i) => ({ id: '', t: 'line', a, b: corners[(i + 1) % corners.length] }));

function wall(a: Vec2, b: Vec2, form: string): SketchEntity[] {
  const length = dist(a, b);
  const way = Math.atan2(b[1] - a[1], b[0] - a[0]);
  const at = (along: number, aside: number) => polar(polar(a, along * length, way), aside, way + TAU / 4);
  const rise = 0.02 * length;
  if (form === 'over') return [{ id: '', t: 'line', a: at(-0.04, 0), b: at(1.04, 0) }];
  if (form === 'two')
    return [
      { id: '', t: 'line', a, b: at(0.4, 0) },
      { id: '', t: 'line', a: at(0.4, 0), b },
    ];
  if (form === 'spline') return [{ id: '', t: 'spline', pts: [a, at(0.3, rise), at(0.7, -rise), b] }];
  if (form === 'arc') {
    const r = (length ** 2 / 4 + rise ** 2) / (2 * rise);
    const c = at(0.5, r - rise);
    const angle = (p: Vec2) => Math.atan2(p[1] - c[1], p[0] - c[0]);
    return [{ id: '', t: 'arc', c, r, a0: angle(a), a1: angle(b) }];
  }
  return [{ id: '', t: 'line', a, b }];
}

function hole(c: Vec2, r: number, form: string): SketchEntity[] {
  const corners = [0, 1, 2, 3].map(i => polar(c, r, ((i + 0.5) * TAU) / 4));
  switch (form) {
    case 'rect':
      return [{ id: '', t: 'rect', a: corners[2], b: corners[0] }];
    case 'lines':
      return ring(corners);
    case 'polygon':
      return [{ id: '', t: 'polygon', c, r, n: 6, rot: 0.2 }];
    case 'ellipse':
      return [{ id: '', t: 'ellipse', c, rx: r, ry: 0.7 * r, rot: 0.3 }];
    case 'blob':
      return [
        { id: '', t: 'spline', closed: true, pts: [0, 1, 2, 3, 4].map(i => polar(c, r, (i * TAU) / 5)) },
      ];
    case 'slot': {
      const [u, v] = [0.5 * r, 0.45 * r];
      const [left, right]: Vec2[] = [[c[0] - u, c[1]], [c[0] + u, c[1]]]; // biome-ignore format: points
      const q = TAU / 4;
      return [
        { id: '', t: 'line', a: polar(left, v, -q), b: polar(right, v, -q) },
        { id: '', t: 'arc', c: right, r: v, a0: -q, a1: q },
        { id: '', t: 'line', a: polar(right, v, q), b: polar(left, v, q) },
        { id: '', t: 'arc', c: left, r: v, a0: q, a1: 3 * q },
      ];
    }
  }
  return [{ id: '', t: 'circle', c, r }];
}

export function drawn(plate: Plate): SketchEntity[] {
  const { w, h, x, y, round, parts, more } = plate;
  const curvesOf = (key: string): SketchEntity[] => {
    const { form, off } = parts[key];
    const [kind, at] = key.split(' ');
    if (kind === 'upright') {
      const place = x[Number(at) - 1] * w + off;
      return wall([place, 0], [place, h], form);
    }
    if (kind === 'cross') return wall([0, y[0] * h + off], [w, y[0] * h + off], form);
    if (kind === 'level') {
      const i = Number(at);
      const [left, right] = [i ? x[i - 1] : 0, i < x.length ? x[i] : 1].map(v => v * w);
      const level = y[i] * h + off;
      // It reaches over the walls beside it where these are bent or beside their place.
      const reach = (side: number) => {
        const beside = parts[`upright ${side}`];
        return beside && (beside.off || beside.form === 'arc' || beside.form === 'spline') ? 0.05 * h : 0;
      };
      return wall([left - reach(i), level], [right + reach(i + 1), level], form);
    }
    if (kind === 'hole') {
      const { c, r } = holeOf(roomsOf(plate).find(room => room.key === at)!.box);
      return hole([c[0] + off, c[1]], r, form);
    }
    if (kind === 'outline') {
      if (form === 'rect' && !round) return [{ id: '', t: 'rect', a: [0, 0], b: [w, h] }];
      const c: Vec2[] = [[round, round], [w - round, round], [w - round, h - round], [round, h - round]]; // biome-ignore format: a list
      return round
        ? c.map((c, i) => ({
            id: '',
            t: 'arc',
            c,
            r: round,
            a0: ((i - 2) * TAU) / 4,
            a1: ((i - 1) * TAU) / 4,
          }))
        : [];
    }
    // A side of the outline.
    if (parts.outline.form === 'rect' && !round) return [];
    const i = Number(at);
    const corners: Vec2[] = [[0, 0], [w, 0], [w, h], [0, h]]; // biome-ignore format: a list
    const [a, b] = [corners[i], corners[(i + 1) % 4]];
    const way = (i * TAU) / 4;
    return wall(polar(a, round, way), polar(b, -round, way), form === 'split' ? 'two' : 'line');
  };
  const all = Object.entries(parts).flatMap(([key, { v, there }]) =>
    there === 'gone'
      ? []
      : curvesOf(key).map((e, i) => ({
          ...e,
          id: `${key}.${v}.${i}`,
          ...(there === 'cons' && { cons: true }),
        })),
  );
  return [...all, ...more];
}

/** Lines across make areas of their own where a wall goes, so they are taken away before. */
export function edit(plate: Plate, name: string, d: Dice): void {
  if (!/sizes|anew|form|across/.test(name)) plate.more = [];
  EDITS[name](plate, d);
}

type Edit = (plate: Plate, d: Dice) => void;

const anyPart = ({ parts }: Plate, d: Dice, only?: RegExp): Part | undefined => {
  const keys = Object.keys(parts).filter(key => parts[key].there === 'yes' && (!only || only.test(key)));
  return keys.length ? parts[d.pick(keys)] : undefined;
};
const WALLS = /upright|level|cross/;
const INNER = /upright|level|cross|hole/;

export const EDITS: Record<string, Edit> = {
  sizes(plate, d) {
    Object.assign(plate, sized(d, plate.x.length + 1, 'cross' in plate.parts));
  },
  anew(plate, d) {
    const part = anyPart(plate, d);
    if (part) part.v++;
  },
  'by hand'(plate, d) {
    const part = anyPart(plate, d, INNER);
    if (part) Object.assign(part, { v: part.v + 1, off: d.between(-0.5, 0.5) });
  },
  form(plate, d) {
    const keys = Object.keys(plate.parts).filter(key => INNER.test(key) && plate.parts[key].there === 'yes');
    if (!keys.length) return;
    const key = d.pick(keys);
    const part = plate.parts[key];
    const form = d.pick(FORMS[WALLS.test(key) ? 'wall' : 'hole']);
    if (form !== part.form) Object.assign(part, { form, v: part.v + 1 });
  },
  outline({ parts }, d) {
    const form = d.pick(FORMS.outline);
    const own = Object.keys(parts).filter(key => /side|outline/.test(key));
    // As a rectangle it would have the side again that is gone.
    if (own.some(key => parts[key].there !== 'yes')) return;
    parts.outline.form = form;
    for (const key of own) parts[key].v++;
  },
  round(plate, d) {
    const { form } = plate.parts.outline;
    // A rectangle is taken apart for that.
    if (form === 'rect') EDITS.outline(plate, d);
    if (plate.parts.outline.form !== 'rect') plate.round = plate.round ? 0 : d.between(1, 4);
  },
  construction(plate, d) {
    const part = anyPart(plate, d);
    if (part) part.there = 'cons';
  },
  delete(plate, d) {
    const part = anyPart(plate, d);
    if (part) part.there = 'gone';
  },
  back({ parts }, d) {
    const away = Object.values(parts).filter(({ there }) => there !== 'yes');
    for (const part of away) {
      if (part.there === 'gone' && d.next() < 0.8) part.v++;
      part.there = 'yes';
    }
  },
  'back elsewhere'({ parts }, d) {
    const away = Object.keys(parts).filter(key => parts[key].there === 'gone' && INNER.test(key));
    for (const key of away)
      Object.assign(parts[key], { v: parts[key].v + 1, there: 'yes', off: d.between(-3, 3) });
  },
  'line across'(plate, d) {
    const { box } = d.pick(roomsOf(plate));
    const p = inBox(box, d.next(), d.next());
    const way = d.between(0, TAU);
    plate.more.push({
      id: `more${plate.more.length}${d.next()}`,
      t: 'line',
      a: polar(p, -400, way),
      b: polar(p, 400, way),
    });
  },
  'no lines across'(plate) {
    plate.more = [];
  },
  import({ parts }) {
    for (const key in parts) parts[key].v++;
  },
};
