// The derivatives of some equations by the numbers they touch, and by no others.
import type { Equation, Equations } from './equations';

export class Jacobian {
  /** The place of the number that each column stands for. */
  readonly places: number[] = [];
  /** Row r has its entries from `starts[r]` to `starts[r + 1]`, each column once. */
  readonly starts: Int32Array;
  readonly columns: number[] = [];
  readonly values: Float64Array;
  /** For each term of each equation in turn, the entry that it adds to. */
  private entryOf: number[] = [];

  constructor(
    private equations: Equations,
    readonly rows: Equation[],
    columnOf: Int32Array,
  ) {
    const seen: number[] = [];
    this.starts = new Int32Array(rows.length + 1);
    rows.forEach(({ terms }, r) => {
      const first = this.columns.length;
      for (let t = 0; t < terms.length; t += 3) {
        let column = columnOf[terms[t]];
        if (column < 0) {
          column = columnOf[terms[t]] = this.places.push(terms[t]) - 1;
          seen.push(-1);
        }
        // An entry from before this row is none of its own.
        if (seen[column] < first) seen[column] = this.columns.push(column) - 1;
        this.entryOf.push(seen[column]);
      }
      this.starts[r + 1] = this.columns.length;
    });
    this.values = new Float64Array(this.columns.length);
  }

  /** Works out the derivatives at the current numbers. */
  fill(): void {
    const { equations, values, entryOf } = this;
    const { g } = equations;
    const { rates } = equations.numbers;
    values.fill(0);
    let t = 0;
    for (const eq of this.rows) {
      equations.evaluate(eq, true);
      const { terms, weight } = eq;
      for (let k = 0; k < terms.length; k += 3)
        values[entryOf[t++]] += weight * g[terms[k + 1]] * rates[terms[k + 2]];
    }
  }
}
