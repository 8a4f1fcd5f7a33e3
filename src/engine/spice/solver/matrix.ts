// A sparse matrix that is filled and solved thousands of times with the same pattern. The order of
// elimination is worked out once, and again only when one of its pivots has become too small.

/** A new pivot is at least this share of the largest entry of its column; an old one may shrink to `KEEP`. */
const CHOOSE = 0.1;
const KEEP = 1e-4;
const SINGULAR = 1e-300;
/** Where the entries of row and column 0 go, so that stamps need not ask for ground. */
const GROUND_SLOT = 1;

/** One step of the elimination: the pivot, the rest of its row and of its column, and where those cross. */
interface Pivot {
  row: number;
  col: number;
  slot: number;
  cols: number[];
  rowSlots: number[];
  rows: number[];
  colSlots: number[];
  crossings: number[];
}

/** Rows and columns count from 1. */
export class Matrix {
  readonly n: number;
  private slots: Int32Array;
  /** Row and column of the slots that were stamped; the others are fill-in. */
  private stamped: [row: number, col: number][] = [];
  private values = new Float64Array(64);
  private kept = new Float64Array(0);
  private factors = new Float64Array(0);
  private order: Pivot[] | null = null;

  constructor(n: number) {
    this.n = n;
    this.slots = new Int32Array((n + 1) ** 2);
    for (let i = 0; i <= n; i++) this.slots[i] = this.slots[i * (n + 1)] = GROUND_SLOT;
  }

  clear(): void {
    this.values.fill(0);
  }

  /** Remembers what is in it now, for `restore`. */
  keep(): void {
    if (this.kept.length < this.values.length) this.kept = this.values.slice();
    else this.kept.set(this.values);
  }

  restore(): void {
    this.values.set(this.kept);
    this.values.fill(0, this.kept.length);
  }

  add(row: number, col: number, value: number): void {
    const slot = this.slots[row * (this.n + 1) + col] || this.open(row, col);
    this.values[slot] += value;
  }

  /** A current from `p` to `q` of `g` times the voltage between `a` and `b`. */
  couple(p: number, q: number, a: number, b: number, g: number): void {
    this.add(p, a, g);
    this.add(p, b, -g);
    this.add(q, a, -g);
    this.add(q, b, g);
  }

  entries(): [row: number, col: number, value: number][] {
    return this.stamped.map(([row, col], k) => [row, col, this.values[GROUND_SLOT + 1 + k]]);
  }

  /** Writes the solution into `x` and spoils `b`. False when the matrix is singular. */
  solve(b: Float64Array, x: Float64Array): boolean {
    if (!this.factor()) {
      this.order = this.choosePivots();
      if (!this.factor()) return false;
    }
    const order = this.order!;
    const lu = this.factors;
    for (const { row, rows, colSlots } of order)
      for (let k = 0; k < rows.length; k++) b[rows[k]] -= lu[colSlots[k]] * b[row];
    for (let s = order.length - 1; s >= 0; s--) {
      const { row, col, slot, cols, rowSlots } = order[s];
      let sum = b[row];
      for (let k = 0; k < cols.length; k++) sum -= lu[rowSlots[k]] * x[cols[k]];
      x[col] = sum / lu[slot];
    }
    return true;
  }

  private open(row: number, col: number): number {
    const slot = GROUND_SLOT + this.stamped.push([row, col]);
    if (slot === this.values.length) {
      const grown = new Float64Array(2 * slot);
      grown.set(this.values);
      this.values = grown;
    }
    this.order = null;
    return (this.slots[row * (this.n + 1) + col] = slot);
  }

  private factor(): boolean {
    if (!this.order) return false;
    const lu = this.factors;
    lu.set(this.values);
    lu.fill(0, this.values.length);
    for (const { slot, rowSlots, colSlots, crossings } of this.order) {
      const pivot = lu[slot];
      if (!(Math.abs(pivot) >= SINGULAR)) return false;
      for (let i = 0, at = 0; i < colSlots.length; i++) {
        const times = (lu[colSlots[i]] /= pivot);
        if (Math.abs(times) * KEEP > 1) return false;
        for (let k = 0; k < rowSlots.length; k++) lu[crossings[at++]] -= times * lu[rowSlots[k]];
      }
    }
    return true;
  }

  /** Eliminates once in full: the emptiest column first, and in it the emptiest row with a sound pivot. */
  private choosePivots(): Pivot[] | null {
    const lu = [...this.values];
    const slotsOfRow = Array.from({ length: this.n + 1 }, () => new Map<number, number>());
    const rowsOfCol = slotsOfRow.map(() => new Set<number>());
    const enter = (row: number, col: number, slot: number) => {
      slotsOfRow[row].set(col, slot);
      rowsOfCol[col].add(row);
      return slot;
    };
    for (const [k, [row, col]] of this.stamped.entries()) enter(row, col, GROUND_SLOT + 1 + k);

    const order: Pivot[] = [];
    const left = new Set(Array.from({ length: this.n }, (_, i) => i + 1));
    while (left.size) {
      const col = least(left, c => rowsOfCol[c].size);
      const size = (r: number) => Math.abs(lu[slotsOfRow[r].get(col)!]);
      const largest = Math.max(0, ...[...rowsOfCol[col]].map(size));
      if (!(largest >= SINGULAR)) return null;
      const row = least(rowsOfCol[col], r => (size(r) >= CHOOSE * largest ? slotsOfRow[r].size : Infinity));
      const take = (r: number) => {
        const slot = slotsOfRow[r].get(col)!;
        slotsOfRow[r].delete(col);
        return slot;
      };
      left.delete(col);
      for (const c of slotsOfRow[row].keys()) rowsOfCol[c].delete(row);
      const slot = take(row);
      const [cols, rowSlots] = [[...slotsOfRow[row].keys()], [...slotsOfRow[row].values()]];
      const rows = [...rowsOfCol[col]];
      const colSlots = rows.map(take);
      const crossings = rows.flatMap((r, i) =>
        cols.map((c, k) => {
          const crossing = slotsOfRow[r].get(c) ?? enter(r, c, lu.push(0) - 1);
          lu[crossing] -= (lu[colSlots[i]] / lu[slot]) * lu[rowSlots[k]];
          return crossing;
        }),
      );
      order.push({ row, col, slot, cols, rowSlots, rows, colSlots, crossings });
    }
    this.factors = new Float64Array(lu.length);
    return order;
  }
}

function least(items: Iterable<number>, cost: (item: number) => number): number {
  let [best, lowest] = [0, Infinity];
  for (const item of items) if (cost(item) < lowest) [best, lowest] = [item, cost(item)];
  return best;
}
