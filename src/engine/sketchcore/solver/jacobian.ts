// The derivatives of some equations by the numbers they touch, and by no others.
import type { Equation, Equations } from './equations';

export class Jacobian {
  /** The place of the number that each column stands for. */
  readonly places: number[] = [];
  /** Row r has its entries from `starts[r]` to `starts[r + 1]`, each column once. */
  readonly starts: Int32Array;
  readonly columns: number[] = [];
  readonly values: Float64Array;
  /** What each argument adds to the entries: triples of the argument, the place of its rate, and the entry. */
  private terms: number[] = [];
  /** For each row the end of its terms. */
  private termEnds: Int32Array;

  constructor(
    private equations: Equations,
    readonly rows: Equation[],
    columnOf: Int32Array,
  ) {
    const seen: number[] = [];
    const { numbers } = equations;
    this.starts = new Int32Array(rows.length + 1);
    this.termEnds = new Int32Array(rows.length);
    rows.forEach(({ args }, r) => {
      const first = this.columns.length;
      for (let arg = 0; arg < args.length; arg++)
        numbers.eachMover(args[arg], (place, rate) => {
          let column = columnOf[place];
          if (column < 0) {
            column = columnOf[place] = this.places.push(place) - 1;
            seen.push(-1);
          }
          // An entry from before this row is none of its own.
          if (seen[column] < first) seen[column] = this.columns.push(column) - 1;
          this.terms.push(arg, rate, seen[column]);
        });
      this.starts[r + 1] = this.columns.length;
      this.termEnds[r] = this.terms.length;
    });
    this.values = new Float64Array(this.columns.length);
  }

  /** Works out the derivatives at the current numbers. */
  fill(): void {
    const { equations, values, terms, termEnds, rows } = this;
    const { g } = equations;
    const { rates } = equations.numbers;
    values.fill(0);
    let t = 0;
    for (let r = 0; r < rows.length; r++) {
      equations.evaluate(rows[r], true);
      const { weight } = rows[r];
      for (; t < termEnds[r]; t += 3) values[terms[t + 2]] += weight * g[terms[t]] * rates[terms[t + 1]];
    }
  }
}
