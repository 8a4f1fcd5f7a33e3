// Solves (JᵀJ + λI) s = −Jᵀf for the step s: the least squares step, kept short by the damping λ.
// The matrix is sparse and keeps its pattern, so that all room is made once.
import { eliminate } from './elimination';
import type { Jacobian } from './jacobian';

export class NormalEquations {
  private count: number;
  private order: Int32Array;
  /** Row k of the factor has its columns, ascending, from `rowStarts[k]`; `matrix` has the same layout. */
  private rowStarts: Int32Array;
  private rowColumns: Int32Array;
  private matrix: Float64Array;
  private matrixDiagonal: Float64Array;
  /** The factor by columns, and how far each column is filled. */
  private columnStarts: Int32Array;
  private columnRows: Int32Array;
  private factor: Float64Array;
  private filled: Int32Array;
  private diagonal: Float64Array;
  private work: Float64Array;
  /** Triples: two entries of J whose product counts towards the third, an entry of `matrix`. */
  private products: Int32Array;

  /** How much each variable resists, squared. */
  private inertia: Float64Array;

  constructor(
    private J: Jacobian,
    inertia: Map<number, number>,
  ) {
    const n = (this.count = J.places.length);
    const cliques = J.rows.map((_, r) => J.columns.slice(J.starts[r], J.starts[r + 1]));
    const { order, step, ties } = eliminate(n, cliques);
    this.order = order;
    this.columnStarts = new Int32Array(n + 1);
    this.rowStarts = new Int32Array(n + 1);
    for (let k = 0; k < n; k++) {
      this.columnStarts[k + 1] = this.columnStarts[k] + ties[k].length;
      for (const row of ties[k]) this.rowStarts[row + 1]++;
    }
    for (let k = 0; k < n; k++) this.rowStarts[k + 1] += this.rowStarts[k];
    const entries = this.columnStarts[n];
    this.rowColumns = new Int32Array(entries);
    this.columnRows = new Int32Array(entries);
    this.filled = this.rowStarts.slice();
    for (let k = 0; k < n; k++) for (const row of ties[k]) this.rowColumns[this.filled[row]++] = k;
    this.matrix = new Float64Array(entries);
    this.factor = new Float64Array(entries);
    this.matrixDiagonal = new Float64Array(n);
    this.diagonal = new Float64Array(n);
    this.inertia = Float64Array.from(order, column => inertia.get(J.places[column]) ?? 1);
    this.work = new Float64Array(n);
    this.products = this.pairProducts(step);
  }

  private pairProducts(step: Int32Array): Int32Array {
    const { starts, columns } = this.J;
    const entriesOf: number[][] = Array.from({ length: this.count }, () => []);
    const rowOf = new Int32Array(columns.length);
    for (let r = 0; r + 1 < starts.length; r++)
      for (let i = starts[r]; i < starts[r + 1]; i++) {
        rowOf[i] = r;
        entriesOf[step[columns[i]]].push(i);
      }
    const products: number[] = [];
    const at = new Int32Array(this.count);
    for (let k = 0; k < this.count; k++) {
      for (let t = this.rowStarts[k]; t < this.rowStarts[k + 1]; t++) at[this.rowColumns[t]] = t;
      for (const i of entriesOf[k])
        for (let j = starts[rowOf[i]]; j < starts[rowOf[i] + 1]; j++) {
          const other = step[columns[j]];
          if (other < k) products.push(i, j, at[other]);
        }
    }
    return Int32Array.from(products);
  }

  /** Takes the derivatives as J has them now. */
  assemble(): void {
    const { matrix, matrixDiagonal, products, work } = this;
    const { columns, values } = this.J;
    matrix.fill(0);
    for (let t = 0; t < products.length; t += 3)
      matrix[products[t + 2]] += values[products[t]] * values[products[t + 1]];
    work.fill(0);
    for (let i = 0; i < values.length; i++) work[columns[i]] += values[i] * values[i];
    for (let k = 0; k < this.count; k++) matrixDiagonal[k] = work[this.order[k]];
  }

  /**
   * Leaves the step for the residuals f in `step`, by the columns of J. Returns by how much the
   * sum of squares would fall if the derivatives held all the way.
   */
  solve(f: Float64Array, damping: number, step: Float64Array): number {
    this.factorise(damping);
    const { order, work, columnStarts, columnRows, factor, diagonal, count } = this;
    const { starts, columns, values } = this.J;
    step.fill(0);
    for (let r = 0; r + 1 < starts.length; r++)
      for (let i = starts[r]; i < starts[r + 1]; i++) step[columns[i]] -= values[i] * f[r];
    for (let k = 0; k < count; k++) work[k] = step[order[k]];
    for (let k = 0; k < count; k++)
      for (let t = columnStarts[k]; t < columnStarts[k + 1]; t++) work[columnRows[t]] -= factor[t] * work[k];
    for (let k = count - 1; k >= 0; k--) {
      let sum = work[k] / diagonal[k];
      for (let t = columnStarts[k]; t < columnStarts[k + 1]; t++) sum -= factor[t] * work[columnRows[t]];
      work[k] = sum;
    }
    let promised = 0;
    for (let k = 0; k < count; k++) {
      promised += work[k] * (step[order[k]] + damping * this.inertia[k] * work[k]);
      step[order[k]] = work[k];
    }
    return promised;
  }

  /** Row by row: each row of the factor follows from the columns to its left. */
  private factorise(damping: number): void {
    const {
      rowStarts,
      rowColumns,
      matrix,
      columnStarts,
      columnRows,
      factor,
      filled,
      diagonal,
      work,
      inertia,
    } = this;
    filled.set(columnStarts);
    for (let k = 0; k < this.count; k++) {
      for (let t = rowStarts[k]; t < rowStarts[k + 1]; t++) work[rowColumns[t]] = matrix[t];
      let d = this.matrixDiagonal[k] + damping * inertia[k];
      for (let t = rowStarts[k]; t < rowStarts[k + 1]; t++) {
        const j = rowColumns[t];
        const w = work[j];
        for (let i = columnStarts[j]; i < filled[j]; i++) work[columnRows[i]] -= factor[i] * w;
        const l = w / diagonal[j];
        d -= l * w;
        factor[filled[j]] = l;
        columnRows[filled[j]++] = k;
      }
      diagonal[k] = d;
    }
  }
}
