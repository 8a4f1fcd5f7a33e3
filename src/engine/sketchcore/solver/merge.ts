// Most equations of a sketch only say that two numbers are equal: points that coincide, level lines,
// equal radii. Such numbers are solved as one, which leaves a much smaller system.
import type { Equation, Equations } from './equations';
import { difference } from './formulas';
import { Sets } from '../../../base/sets';

export class Merger {
  private sets: Sets;
  private sums: Float64Array;
  private counts: Int32Array;

  constructor(private equations: Equations) {
    const { length } = equations.numbers.x;
    this.sets = new Sets(length);
    this.sums = new Float64Array(length);
    this.counts = new Int32Array(length);
  }

  /** Makes equal numbers of a group one, and returns the equations that are left. */
  merge(group: Equation[]): Equation[] {
    const { sets } = this;
    const { numbers } = this.equations;
    const merged = new Set<number>();
    const rest = group.filter(({ formula, args, pulls }) => {
      if (formula !== difference || pulls) return true;
      const [p, q] = args.map(place => numbers.plain(place));
      if (p < 0 || q < 0) return true;
      merged.add(p).add(q);
      sets.join(p, q);
      return false;
    });
    this.startFromMeans([...merged]);
    const toRoot = (place: number) => sets.root(place);
    for (const eq of rest) {
      eq.args = eq.args.map(toRoot);
      for (const point of eq.derived ?? []) point.from = point.from.map(toRoot);
    }
    return rest;
  }

  private startFromMeans(places: number[]): void {
    const { x, inertia } = this.equations.numbers;
    const { sets, sums, counts } = this;
    const weights = new Map<number, number>();
    for (const place of places) {
      const root = sets.root(place);
      sums[root] += x[place];
      counts[root]++;
      weights.set(root, (weights.get(root) ?? 0) + (inertia.get(place) ?? 1));
    }
    for (const [root, weight] of weights) inertia.set(root, weight);
    // The mean of equal numbers can differ from them in its last digit: those are left as they are.
    for (const place of places) {
      const root = sets.root(place);
      if (x[place] !== x[root]) x[root] = sums[root] / counts[root];
    }
  }

  /** Gives every number the value of the one that stands for it. */
  spread(): void {
    const { x, movable } = this.equations.numbers;
    for (const place of movable) x[place] = x[this.sets.root(place)];
  }
}
