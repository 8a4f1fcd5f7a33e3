// All numbers that the constraints of a sketch speak of, in one list: the entities' own, and the
// points that follow from them (the ends of an arc, the corners of a polygon, the middle of a line).
// The y of every point stands behind its x, the second end of a line behind the first.
import { TAU } from '../../../base/vec2';
import { eachParam, placeOfPoint } from '../points';
import type { SketchEntity, SketchPointRef } from '../types';

/** Places that are always there: the origin, and a number that an entity does not have. */
const ORIGIN = 0;
const LACKING = 2;

/** The place of what a reference does not find; stays so whatever is added to it. */
const NOWHERE = NaN;

/** Rates that are always there: of a number that stands for itself, and of one that counts half. */
const WHOLE = 0;
const HALF = 1;

/** A point that follows from other numbers. */
export interface DerivedPoint {
  at: number;
  /** The place of an x and of a y; of the four of a line; or of a centre, its radius and an angle. */
  from: number[];
  kind: 'corner' | 'middle' | 'polar';
  /** Added to the angle. */
  turn: number;
  /** Where it keeps how x and then y change with radius and angle. */
  rates: number;
}

interface Placed {
  e: SketchEntity;
  /** The place of its first number, or -1 while no constraint has named it. */
  first: number;
}

export class Numbers {
  /** The numbers by place, and how the derived ones change with theirs. There after `seal`. */
  x = new Float64Array(0);
  rates = new Float64Array(0);
  /** The places that may move, and whose numbers they are. */
  readonly movable: number[] = [];
  readonly owners: SketchEntity[] = [];
  /** How much a number resists being moved, by its place; 1 where nothing stands. */
  readonly inertia = new Map<number, number>();

  private values = [0, 0, NaN];
  private fixed = [true, true, true];
  private derived = new Map<number, DerivedPoint>();
  private rateCount = 2;
  private byId = new Map<string, Placed>();
  private named: Placed[] = [];

  constructor(ents: SketchEntity[]) {
    for (const e of ents) if (!this.byId.has(e.id)) this.byId.set(e.id, { e, first: -1 });
  }

  /** The entity that a reference names, with its numbers in the list. */
  find(ref: SketchPointRef | undefined): Placed | undefined {
    const placed = ref && this.byId.get(ref.e);
    if (!placed || placed.first >= 0) return placed;
    const { e } = placed;
    const fixed = !!e.proj;
    placed.first = this.values.length;
    this.named.push(placed);
    eachParam(e, (o, k) => {
      const place = this.values.push(o[k] ?? 0) - 1;
      this.fixed.push(fixed);
      if (fixed) return;
      this.movable.push(place);
      this.owners.push(e);
      // An angle counts by how far it moves the rim of its curve.
      if (ANGLES.includes(k)) this.inertia.set(place, sizeOf(e) ** 2);
    });
    return placed;
  }

  /** How many numbers an entity has from its first on. */
  count({ e }: Placed): number {
    let count = 0;
    eachParam(e, () => count++);
    return count;
  }

  point(ref: SketchPointRef | undefined): number {
    if (ref?.e === 'O') return ORIGIN;
    const placed = this.find(ref);
    if (!placed) return NOWHERE;
    const { e, first } = placed;
    const key = String(ref!.k);
    const stored = placeOfPoint(e, key);
    if (stored !== undefined) return first + stored;
    const index = /^[iq]\d+$/.test(key) ? Number(key.slice(1)) : -1;
    switch (e.t) {
      case 'line':
        return key === 'm' ? this.derive('middle', [first, first + 1, first + 2, first + 3]) : NOWHERE;
      case 'arc':
        if (key !== 's' && key !== 'e') return NOWHERE;
        return this.derive('polar', [first, first + 1, first + 2, first + (key === 's' ? 3 : 4)]);
      case 'spline':
      case 'spline2':
        return key[0] === 'i' && e.pts[index] ? first + 2 * index : NOWHERE;
      case 'rect':
        if (key[0] !== 'q' || !(index >= 0 && index < 4)) return NOWHERE;
        return this.derive('corner', [
          first + (index === 1 || index === 2 ? 2 : 0),
          first + (index > 1 ? 3 : 1),
        ]);
      case 'polygon':
        if (key[0] !== 'q' || !(index >= 0 && index < e.n)) return NOWHERE;
        return this.derive('polar', [first, first + 1, first + 2, first + 3], (index * TAU) / e.n);
      default:
        return NOWHERE;
    }
  }

  /** A number that no curve has, such as a distance that several share. It is `e` that moves with it. */
  free(value: number, { e }: Placed): number {
    const place = this.values.push(value) - 1;
    this.fixed.push(false);
    this.movable.push(place);
    this.owners.push(e);
    return place;
  }

  private derive(kind: DerivedPoint['kind'], from: number[], turn = 0): number {
    const at = this.values.length;
    const point: DerivedPoint = { at, from, kind, turn, rates: this.rateCount };
    this.derived.set(at, point).set(at + 1, point);
    if (kind === 'polar') this.rateCount += 4;
    this.values.push(0, 0);
    this.fixed.push(true, true);
    return at;
  }

  /** The first of the four numbers of a line. */
  line(ref: SketchPointRef | undefined): number {
    const placed = this.find(ref);
    return placed?.e.t === 'line' ? placed.first : NOWHERE;
  }

  radius(ref: SketchPointRef | undefined): number {
    const placed = this.find(ref);
    if (!placed) return NOWHERE;
    return RADIUS_KINDS.includes(placed.e.t) ? placed.first + 2 : LACKING;
  }

  /** The derived points among some places; null for none. */
  derivedAmong(places: number[]): DerivedPoint[] | null {
    if (!this.derived.size) return null;
    const found = new Set(places.map(place => this.derived.get(place)));
    found.delete(undefined);
    return found.size ? ([...found] as DerivedPoint[]) : null;
  }

  /** The place of the number that may move and simply is the one at `place`, or -1. */
  plain(place: number): number {
    const point = this.derived.get(place);
    if (point) return point.kind === 'corner' ? this.plain(point.from[place - point.at]) : -1;
    return this.fixed[place] ? -1 : place;
  }

  /** Calls `visit` for each number that may move and moves the one at `place`, with the place of its rate. */
  eachMover(place: number, visit: (mover: number, rate: number) => void): void {
    const point = this.derived.get(place);
    if (!point) {
      if (!this.fixed[place]) visit(place, WHOLE);
      return;
    }
    const { at, from, kind, rates } = point;
    const y = place - at;
    if (this.fixed[from[0]]) return;
    visit(from[y], kind === 'middle' ? HALF : WHOLE);
    if (kind === 'middle') visit(from[y + 2], HALF);
    if (kind !== 'polar') return;
    visit(from[2], rates + 2 * y);
    visit(from[3], rates + 2 * y + 1);
  }

  seal(): void {
    this.x = new Float64Array(this.values);
    this.rates = new Float64Array(this.rateCount);
    this.rates[WHOLE] = 1;
    this.rates[HALF] = 0.5;
  }

  /** The current value at a place while the list is still being made. */
  valueAt(place: number): number {
    return this.values[place];
  }

  refresh({ at, from, kind, turn, rates }: DerivedPoint): void {
    const { x } = this;
    if (kind === 'polar') {
      const r = x[from[2]];
      const cos = Math.cos(x[from[3]] + turn);
      const sin = Math.sin(x[from[3]] + turn);
      x[at] = x[from[0]] + r * cos;
      x[at + 1] = x[from[1]] + r * sin;
      this.rates[rates] = cos;
      this.rates[rates + 1] = -r * sin;
      this.rates[rates + 2] = sin;
      this.rates[rates + 3] = r * cos;
    } else {
      const [x0, y0, x1 = x0, y1 = y0] = from;
      x[at] = (x[x0] + x[x1]) / 2;
      x[at + 1] = (x[y0] + x[y1]) / 2;
    }
  }

  /** Writes the numbers that have changed back into the entities. */
  store(): void {
    for (const { e, first } of this.named) {
      let place = first;
      eachParam(e, (o, k) => {
        if (this.x[place] !== this.values[place]) o[k] = this.x[place];
        place++;
      });
    }
  }

  /** Takes the numbers from the entities again. */
  reload(): void {
    for (const { e, first } of this.named) {
      let place = first;
      eachParam(e, (o, k) => {
        this.x[place++] = o[k] ?? 0;
      });
    }
  }
}

const ANGLES: (string | number)[] = ['a0', 'a1', 'rot', 'angle'];
const sizeOf = (e: any): number => Math.abs(e.r ?? e.size ?? Math.max(e.rx, e.ry)) || 1;

const RADIUS_KINDS = ['circle', 'arc', 'polygon'];
