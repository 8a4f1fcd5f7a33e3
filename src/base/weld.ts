// Tables over millions of vertices and triangle sides: open addressing in typed arrays, where a Map of texts
// would take seconds.

const sizeFor = (entries: number) => 2 ** Math.ceil(Math.log2(Math.max(4, entries * 2)));

/** Numbers points by place: the same number for the same place. */
export class PointTable {
  private at: Float64Array;
  private slots: Int32Array;
  private mask: number;
  count = 0;

  /** Points that fall on the same step of a grid with `grid` steps to the millimetre are one point. */
  constructor(
    capacity: number,
    private grid = 10000,
  ) {
    this.at = new Float64Array(3 * capacity);
    this.slots = new Int32Array(sizeFor(capacity)).fill(-1);
    this.mask = this.slots.length - 1;
  }

  /** The point's number; a new point is added, or answered with -1 when `add` is false. */
  id(list: ArrayLike<number>, i: number, add = true): number {
    const x = Math.round(list[3 * i] * this.grid);
    const y = Math.round(list[3 * i + 1] * this.grid);
    const z = Math.round(list[3 * i + 2] * this.grid);
    let h = Math.imul(x, 73856093) ^ Math.imul(y, 19349663) ^ Math.imul(z, 83492791);
    h ^= h >>> 15;
    for (let slot = h & this.mask; ; slot = (slot + 1) & this.mask) {
      const id = this.slots[slot];
      if (id < 0) {
        if (!add) return -1;
        this.at[3 * this.count] = x;
        this.at[3 * this.count + 1] = y;
        this.at[3 * this.count + 2] = z;
        return (this.slots[slot] = this.count++);
      }
      // Compared with ==, so that 0 and -0 are one place.
      if (this.at[3 * id] === x && this.at[3 * id + 1] === y && this.at[3 * id + 2] === z) return id;
    }
  }
}

/** Finds the slot of an undirected side between two numbered points. */
export class SideTable {
  private lo: Int32Array;
  private hi: Int32Array;
  private mask: number;
  readonly capacity: number;

  constructor(sides: number) {
    this.capacity = sizeFor(sides);
    this.mask = this.capacity - 1;
    this.lo = new Int32Array(this.capacity).fill(-1);
    this.hi = new Int32Array(this.capacity);
  }

  /** The slot, or -1 for an unknown side when `add` is false. */
  slot(a: number, b: number, add = true): number {
    if (a > b) [a, b] = [b, a];
    let h = Math.imul(a, 73856093) ^ Math.imul(b, 19349663);
    h ^= h >>> 15;
    for (let slot = h & this.mask; ; slot = (slot + 1) & this.mask) {
      if (this.lo[slot] === a && this.hi[slot] === b) return slot;
      if (this.lo[slot] < 0) {
        if (!add) return -1;
        this.lo[slot] = a;
        this.hi[slot] = b;
        return slot;
      }
    }
  }
}
