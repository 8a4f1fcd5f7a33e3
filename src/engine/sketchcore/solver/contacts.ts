// Finds the points that constraints put on two curves at once.
//
// Where such curves are tangent, "the distance equals the radius" is at its extreme: it says nothing
// about small movements, so solving creeps and the freedom comes out too large. There the curves
// are asked for one common direction instead.
import { addTo } from '../../../base/maps';
import type { SketchConstraint, SketchEntity, SketchPointRef } from '../types';

const keyOf = (ref: SketchPointRef): string => (ref.e === 'O' ? 'O' : `${ref.e}.${ref.k}`);

export class Contacts {
  /** Points that are the same by constraints, each with one that stands for it. */
  private same = new Map<string, string>();
  private on = new Map<string, SketchPointRef[]>();

  constructor(cons: SketchConstraint[]) {
    for (const { t, refs } of cons) {
      if (t !== 'coincident' || refs.length < 2) continue;
      const [p, q] = refs;
      if (q.k !== undefined || q.e === 'O') this.same.set(this.root(keyOf(p)), this.root(keyOf(q)));
      else addTo(this.on, q.e, p);
    }
  }

  private root(key: string): string {
    for (let next = this.same.get(key); next !== undefined && next !== key; next = this.same.get(key))
      key = next;
    return key;
  }

  areSame(p: SketchPointRef, q: SketchPointRef): boolean {
    return this.root(keyOf(p)) === this.root(keyOf(q));
  }

  private pointsOn(e: SketchEntity): SketchPointRef[] {
    const ends = e.t === 'line' ? ['a', 'b'] : e.t === 'arc' ? ['s', 'e'] : [];
    return [...ends.map(k => ({ e: e.id, k })), ...(this.on.get(e.id) ?? [])];
  }

  between(e: SketchEntity, other: SketchEntity): SketchPointRef | undefined {
    const there = new Set(this.pointsOn(other).map(ref => this.root(keyOf(ref))));
    return this.pointsOn(e).find(ref => there.has(this.root(keyOf(ref))));
  }
}
