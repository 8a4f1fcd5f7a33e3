// The edges that wait to be collapsed, cheapest first: a binary heap in typed arrays.

export class CollapseQueue {
  size = 0;
  /** What `pop` took: the edge's ends, and the stamp that tells whether they have changed since. */
  a = 0;
  b = 0;
  stamp = 0;
  private costs: Float64Array;
  private entries: Int32Array;

  constructor(capacity: number) {
    this.costs = new Float64Array(capacity + 1);
    this.entries = new Int32Array(3 * this.costs.length);
  }

  push(cost: number, a: number, b: number, stamp: number): void {
    if (this.size === this.costs.length) this.grow();
    let at = this.size++;
    for (let parent = (at - 1) >> 1; at > 0 && this.costs[parent] > cost; parent = (at - 1) >> 1) {
      this.move(parent, at);
      at = parent;
    }
    this.costs[at] = cost;
    this.entries[3 * at] = a;
    this.entries[3 * at + 1] = b;
    this.entries[3 * at + 2] = stamp;
  }

  pop(): void {
    const { costs, entries } = this;
    this.a = entries[0];
    this.b = entries[1];
    this.stamp = entries[2];
    const last = --this.size;
    let at = 0;
    for (let child = 1; child < last; child = 2 * at + 1) {
      if (child + 1 < last && costs[child + 1] < costs[child]) child++;
      if (!(costs[child] < costs[last])) break;
      this.move(child, at);
      at = child;
    }
    this.move(last, at);
  }

  private move(from: number, to: number): void {
    const { costs, entries } = this;
    costs[to] = costs[from];
    entries[3 * to] = entries[3 * from];
    entries[3 * to + 1] = entries[3 * from + 1];
    entries[3 * to + 2] = entries[3 * from + 2];
  }

  private grow(): void {
    const { costs, entries } = this;
    this.costs = new Float64Array(2 * costs.length);
    this.costs.set(costs);
    this.entries = new Int32Array(2 * entries.length);
    this.entries.set(entries);
  }
}
