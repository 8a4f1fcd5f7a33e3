// One grid's matrix, never assembled: its product with a vector, and its smoother.
import { SGN } from '../element';
import type { Arena } from './arena';
import { eachElement, type Grid } from './grids';
import { norm2, scaleBy, startVector } from './vectors';

/** The element matrix in Walsh sums, each number twice for the two lanes. */
function walshBlocks(Ke: Float64Array, dim: number): number[] {
  const sign = (mode: number, corner: number) =>
    SGN[corner].reduce((product, side, axis) => ((mode >> axis) & 1 ? -side * product : product), 1);
  const signs = SGN.map((_, mode) => SGN.map((_, corner) => sign(mode, corner)));
  const blocks: number[] = [];
  for (let s = 0; s < 8; s++)
    for (let c = 0; c < dim; c++)
      for (let d = 0; d < dim; d++) {
        const [left, right] = [c, d].map(axis => signs[dim === 1 ? s : s ^ (1 << axis)]);
        let sum = 0;
        for (let a = 0; a < 8; a++)
          for (let b = 0; b < 8; b++) sum += left[a] * right[b] * Ke[(dim * a + c) * 8 * dim + dim * b + d];
        blocks.push(sum / 64, sum / 64);
      }
  return blocks;
}

export class Level {
  readonly n: number;
  /** Correction, right-hand side and scratch of a cycle. */
  readonly x: Float64Array;
  readonly b: Float64Array;
  readonly t: Float64Array;
  /** Damped Jacobi weights; 0 where an entry is not free. */
  readonly w: Float64Array;
  private readonly held: Int32Array;
  private readonly tables: [count: number, pairs: number, factors: number, blocks: number];

  static bytes = (grid: Grid): number => 32 * grid.hard.length + 16 * grid.factors.length + 2048;

  constructor(
    readonly grid: Grid,
    readonly Ke: Float64Array,
    private readonly arena: Arena,
  ) {
    const n = (this.n = grid.hard.length);
    [this.x, this.b, this.t, this.w] = [n, n, n, n].map(length => arena.reals(length));
    const held: number[] = [];
    for (let i = 0; i < n; i++) if (grid.hard[i]) held.push(i);
    this.held = new Int32Array(held);
    const blocks = walshBlocks(Ke, grid.dim);
    this.tables = [
      grid.factors.length / 2,
      arena.integers(grid.pairs.map(slot => 8 * slot)).byteOffset,
      arena.reals(grid.factors.length, grid.factors).byteOffset,
      arena.reals(blocks.length, blocks).byteOffset,
    ];
  }

  /** y = K x without regard to constraints. Both vectors lie in the arena. */
  rawProduct(x: Float64Array, y: Float64Array): void {
    const { dim, slots, springs } = this.grid;
    if (springs) for (let i = 0; i < y.length; i++) y[i] = springs[i] * x[i];
    else y.fill(0);
    const { elastic, conduct } = this.arena.loops;
    (dim === 3 ? elastic : conduct)(...this.tables, x.byteOffset, y.byteOffset, 8 * slots);
  }

  product(x: Float64Array, y: Float64Array): void {
    this.rawProduct(x, y);
    this.hold(y);
  }

  hold(x: Float64Array): void {
    const { held } = this;
    for (let i = 0; i < held.length; i++) x[held[i]] = 0;
  }

  /** The damping follows from the largest eigenvalue of D⁻¹K, found by the power method and taken 10 % higher. */
  weigh(): void {
    const { grid, Ke, w, x, t, n } = this;
    const around = new Float64Array(grid.slots);
    eachElement(grid, (corners, factor) => {
      for (let a = 0; a < 8; a++) around[corners[a]] += factor;
    });
    // By symmetry all corners have the same diagonal entries.
    for (let q = 0, i = 0; q < grid.dim; q++)
      for (let s = 0; s < grid.slots; s++, i++)
        if (around[s]) w[i] = 1 / (around[s] * Ke[q * (8 * grid.dim + 1)] + (grid.springs?.[i] ?? 0));
    this.hold(w);
    x.set(startVector(n, 1));
    this.hold(x);
    let lambda = 2;
    for (let step = 0, size = norm2(x); step < 10 && size > 0; step++) {
      this.product(x, t);
      for (let i = 0; i < n; i++) x[i] = (w[i] * t[i]) / size;
      size = norm2(x);
      lambda = size || lambda;
    }
    scaleBy(w, 4 / (3 * 1.1 * lambda));
  }
}
