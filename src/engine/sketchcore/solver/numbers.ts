// All numbers that the constraints of a sketch speak of, in one list: the entities' own, and the
// points that follow from them (the ends of an arc, the corners of a polygon, the middle of a line).
import { TAU } from '../../../base/vec2';
import { type ParamSlot, paramSlots } from '../points';
import type { SketchEntity, SketchPointRef } from '../types';

/** Places that are always there: the origin, and a number that an entity does not have. */
const ORIGIN = [0, 1];
const MISSING = 2;

/** Rates that are always there: of a number that stands for itself, and of one that counts half. */
const WHOLE = 0;
const HALF = 1;

/** A point that follows from other numbers. */
export interface DerivedPoint {
  /** The place of its x; its y stands behind it. */
  at: number;
  /** Centre, radius and angle; or the two ends of a line. */
  from: number[];
  /** Added to the angle; null for the middle of a line. */
  turn: number | null;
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
  /** How far a change of the number at a place moves the curve: angles act at the rim. */
  readonly reach: number[] = [1, 1, 1];

  private values = [0, 0, NaN];
  private fixed = [true, true, true];
  private slots: ParamSlot[] = [];
  private derivedAt: (DerivedPoint | undefined)[] = [];
  private rateCount = 2;
  private byId = new Map<string, Placed>();

  constructor(ents: SketchEntity[]) {
    for (const e of ents) if (!this.byId.has(e.id)) this.byId.set(e.id, { e, first: -1 });
  }

  /** The entity that a reference names, with its numbers in the list. */
  find(ref: SketchPointRef | undefined): Placed | null {
    const placed = ref && this.byId.get(ref.e);
    if (!placed) return null;
    if (placed.first < 0) {
      placed.first = this.values.length;
      for (const slot of paramSlots(placed.e)) {
        if (!placed.e.proj) {
          this.movable.push(this.values.length);
          this.owners.push(placed.e);
          this.slots.push(slot);
        }
        this.values.push(slot.o[slot.k] ?? 0);
        this.reach.push(ANGLES.includes(slot.k) ? sizeOf(placed.e) : 1);
        this.fixed.push(!!placed.e.proj);
      }
    }
    return placed;
  }

  /** The places of all numbers of an entity. */
  whole(ref: SketchPointRef | undefined): number[] | null {
    const placed = this.find(ref);
    return placed && paramSlots(placed.e).map((_, i) => placed.first + i);
  }

  /** The places of x and y of a point, or null when there is no such point. */
  point(ref: SketchPointRef | undefined): number[] | null {
    if (ref?.e === 'O') return ORIGIN;
    const placed = this.find(ref);
    if (!placed) return null;
    const { e, first } = placed;
    const key = String(ref!.k);
    const stored = POINT_FIELDS.get(e.t)?.[key];
    if (stored !== undefined) return [first + stored, first + stored + 1];
    const index = /^[iq]\d+$/.test(key) ? Number(key.slice(1)) : -1;
    switch (e.t) {
      case 'line':
        return key === 'm' ? this.derive([first, first + 1, first + 2, first + 3], null) : null;
      case 'arc':
        if (key !== 's' && key !== 'e') return null;
        return this.derive([first, first + 1, first + 2, first + (key === 's' ? 3 : 4)], 0);
      case 'spline':
      case 'spline2':
        return key[0] === 'i' && e.pts[index] ? [first + 2 * index, first + 2 * index + 1] : null;
      case 'rect':
        // The corners share the numbers of the two stored ones.
        if (key[0] !== 'q' || !(index >= 0 && index < 4)) return null;
        return [first + (index === 1 || index === 2 ? 2 : 0), first + (index > 1 ? 3 : 1)];
      case 'polygon':
        if (key[0] !== 'q' || !(index >= 0 && index < e.n)) return null;
        return this.derive([first, first + 1, first + 2, first + 3], (index * TAU) / e.n);
      default:
        return null;
    }
  }

  private derive(from: number[], turn: number | null): number[] {
    const at = this.values.length;
    this.derivedAt[at] = this.derivedAt[at + 1] = { at, from, turn, rates: this.rateCount };
    if (turn !== null) this.rateCount += 4;
    this.values.push(0, 0);
    this.reach.push(1, 1);
    this.fixed.push(true, true);
    return [at, at + 1];
  }

  /** The places of the ends of a line. */
  line(ref: SketchPointRef | undefined): number[] | null {
    const placed = this.find(ref);
    if (placed?.e.t !== 'line') return null;
    return [placed.first, placed.first + 1, placed.first + 2, placed.first + 3];
  }

  /** The place of the radius. */
  radius(ref: SketchPointRef | undefined): number[] | null {
    const placed = this.find(ref);
    if (!placed) return null;
    return [RADIUS_KINDS.includes(placed.e.t) ? placed.first + 2 : MISSING];
  }

  /** The derived points among some places. */
  derivedAmong(places: number[]): DerivedPoint[] {
    const found: DerivedPoint[] = [];
    for (const place of places) {
      const point = this.derivedAt[place];
      if (point && !found.includes(point)) found.push(point);
    }
    return found;
  }

  /** Appends what moves the number at `place`, each as its place, `arg`, and the place of its rate. */
  addTerms(place: number, arg: number, out: number[]): void {
    const point = this.derivedAt[place];
    if (!point) {
      if (!this.fixed[place]) out.push(place, arg, WHOLE);
      return;
    }
    const { at, from, turn, rates } = point;
    const y = place - at;
    if (this.fixed[from[0]]) return;
    if (turn === null) out.push(from[y], arg, HALF, from[y + 2], arg, HALF);
    else out.push(from[y], arg, WHOLE, from[2], arg, rates + 2 * y, from[3], arg, rates + 2 * y + 1);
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

  /** Takes the numbers from the entities again. */
  reload(): void {
    this.movable.forEach((place, i) => {
      const { o, k } = this.slots[i];
      this.x[place] = o[k] ?? 0;
    });
  }

  refresh({ at, from, turn, rates }: DerivedPoint): void {
    const { x } = this;
    if (turn === null) {
      x[at] = (x[from[0]] + x[from[2]]) / 2;
      x[at + 1] = (x[from[1]] + x[from[3]]) / 2;
      return;
    }
    const r = x[from[2]];
    const cos = Math.cos(x[from[3]] + turn);
    const sin = Math.sin(x[from[3]] + turn);
    x[at] = x[from[0]] + r * cos;
    x[at + 1] = x[from[1]] + r * sin;
    this.rates[rates] = cos;
    this.rates[rates + 1] = -r * sin;
    this.rates[rates + 2] = sin;
    this.rates[rates + 3] = r * cos;
  }

  /** Writes the numbers back into the entities. */
  store(): void {
    this.movable.forEach((place, i) => {
      const { o, k } = this.slots[i];
      if (this.x[place] !== this.values[place]) o[k] = this.x[place];
    });
  }
}

const ANGLES: (string | number)[] = ['a0', 'a1', 'rot', 'angle'];
const sizeOf = (e: any): number => Math.abs(e.r ?? e.size ?? Math.max(e.rx, e.ry)) || 1;

const RADIUS_KINDS = ['circle', 'arc', 'polygon'];

/** Stored points by kind and key: where their x stands among the numbers of the entity. */
const POINT_FIELDS = new Map<string, Record<string, number>>([
  ['line', { a: 0, b: 2 }],
  ['circle', { c: 0 }],
  ['arc', { c: 0 }],
  ['ellipse', { c: 0 }],
  ['point', { p: 0 }],
  ['conic', { a: 0, b: 2, apex: 4 }],
  ['text', { p: 0 }],
  ['rect', { a: 0, b: 2 }],
  ['polygon', { c: 0 }],
]);
