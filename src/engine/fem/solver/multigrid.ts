// Conjugate gradients, preconditioned by one geometric multigrid V-cycle, for elasticity and for heat.
// Callers hand in vectors in the mesh's node order; nothing here throws when a system is singular: the
// residual tells.
import type { ElementMatrix } from '../element';
import type { VoxelMesh } from '../mesh/voxelize';
import { Arena } from './arena';
import { coarsen, finestGrid, type Grid, prolong, restrict } from './grids';
import { Level } from './level';
import { narrowBytes } from './narrow';
import { directSolver, type Skyline, skylineOf } from './skyline';
import { inner, norm2 } from './vectors';

/** y = A x */
export type Operator = (x: Float64Array, y: Float64Array) => void;

export interface SolveOptions {
  /** Residual relative to the right-hand side. */
  tol?: number;
  maxIter?: number;
  /** How many iterations pass between two reports. */
  every?: number;
  /** True stops the solve. */
  progress?: (iteration: number, residual: number) => unknown;
  /** Takes the place of the matrix, which then only preconditions. */
  op?: Operator;
}

export interface Convergence {
  iterations: number;
  residual: number;
}

export interface MultigridSystem {
  /** `x` is the first guess and receives the solution, which is 0 where it is fixed. */
  solve(b: Float64Array, x: Float64Array, options?: SolveOptions): Convergence;
  /** Fixed entries have identity rows, unless `raw` asks for the matrix without constraints. */
  K(x: Float64Array, y: Float64Array, raw?: boolean): void;
  levels: number;
}

const ALWAYS_DIRECT = 360;
const NEVER_DIRECT = 80_000;
/** For each element of the mesh: factorising may cost a few iterations, substituting a part of one. */
const WORK = 4000;
const ENTRIES = 60;

function hierarchy(finest: Grid, elements: number): { grids: Grid[]; skyline: Skyline } {
  const grids = [finest];
  const budget = (elements * finest.dim) / 3;
  for (let grid = finest; ; grids.push((grid = coarsen(grid)))) {
    if (grid.hard.length > NEVER_DIRECT) continue;
    const skyline = skylineOf(grid);
    const cheap = skyline.work <= WORK * budget && skyline.entries <= ENTRIES * budget;
    if (cheap || skyline.first.length <= ALWAYS_DIRECT) return { grids, skyline };
  }
}

function vcycle(levels: Level[], l: number, direct: () => void): void {
  const [level, next] = [levels[l], levels[l + 1]];
  if (!next) {
    direct();
    return;
  }
  const { x, b, t, w, n } = level;
  for (let i = 0; i < n; i++) x[i] = w[i] * b[i];
  level.product(x, t);
  for (let i = 0; i < n; i++) t[i] = b[i] - t[i];
  restrict(level.grid, next.grid, t, next.b);
  next.hold(next.b);
  vcycle(levels, l + 1, direct);
  prolong(level.grid, next.grid, next.x, x);
  level.product(x, t);
  for (let i = 0; i < n; i++) x[i] += w[i] * (b[i] - t[i]);
}

function meshOrder(place: Int32Array) {
  return {
    enter(from: ArrayLike<number>, to: Float64Array | Uint8Array): void {
      to.fill(0);
      for (let i = 0; i < place.length; i++) to[place[i]] = from[i];
    },
    leave(from: Float64Array, to: Float64Array): void {
      for (let i = 0; i < place.length; i++) to[i] = from[place[i]];
    },
  };
}

/** The unconstrained stiffness alone, for those who solve nothing. */
export function stiffnessOperator(mesh: VoxelMesh, Ke: Float64Array): Operator {
  const { grid, place } = finestGrid(mesh, 3, mesh.share);
  const level = new Level(grid, Ke, new Arena(Level.bytes(grid)));
  const { enter, leave } = meshOrder(place);
  return (x, y) => {
    enter(x, level.x);
    level.rawProduct(level.x, level.t);
    leave(level.t, y);
  };
}

/**
 * `fixed` has a byte for each of the three, or the one, values of a node; `factors` come on top of the mesh's
 * shares; `springs` add to the diagonal.
 */
export function mgSystem(
  mesh: VoxelMesh,
  fixed: Uint8Array,
  factors: ArrayLike<number> | null | undefined,
  element: ElementMatrix,
  springs?: ArrayLike<number>,
): MultigridSystem {
  const { share } = mesh;
  const stiff = factors && share ? share.map((own, e) => own * factors[e]) : (factors ?? share);
  const { grid, place } = finestGrid(mesh, fixed.length === mesh.nnode ? 1 : 3, stiff);
  const { enter, leave } = meshOrder(place);
  const n = grid.hard.length;
  enter(fixed, grid.hard);
  if (springs) enter(springs, (grid.springs = new Float64Array(n)));
  const { grids, skyline } = hierarchy(grid, mesh.nel);
  const arena = new Arena(grids.reduce((sum, one) => sum + Level.bytes(one), 16 * n + narrowBytes(skyline)));
  const levels = grids.map(one => new Level(one, element(one.hx, one.hy, one.hz), arena));
  for (const level of levels.slice(0, -1)) level.weigh();
  const direct = directSolver(levels.at(-1)!, skyline, arena);
  const [top] = levels;
  const { b: r, x: z, t: q } = top;
  const [u, p] = [arena.reals(n), arena.reals(n)];

  function inGridOrder(op: Operator): Operator {
    const [x, y] = [new Float64Array(place.length), new Float64Array(place.length)];
    return (from, to) => {
      leave(from, x);
      op(x, y);
      enter(y, to);
      top.hold(to);
    };
  }

  function solve(b: Float64Array, x: Float64Array, options: SolveOptions = {}): Convergence {
    const { tol = 1e-7, maxIter = 2000, every = 5, progress, op } = options;
    const apply: Operator = op ? inGridOrder(op) : (from, to) => top.product(from, to);
    let load = 1;
    const measure = () => {
      enter(b, r);
      top.hold(r);
      load = norm2(r) || 1;
      apply(u, q);
      for (let i = 0; i < n; i++) r[i] -= q[i];
      return norm2(r) / load;
    };
    enter(x, u);
    top.hold(u);
    p.fill(0);
    let [residual, iterations, before] = [measure(), 0, Infinity];
    while (residual >= tol && iterations < maxIter) {
      vcycle(levels, 0, direct);
      const gamma = inner(r, z);
      turn(p, gamma / before, z);
      before = gamma;
      apply(p, q);
      const curvature = inner(p, q);
      if (!(curvature > 0)) break;
      residual = advance(u, r, gamma / curvature, p, q) / load;
      const reports = residual >= tol && iterations % every === 0;
      if (reports && progress?.(iterations, residual) === true) break;
      iterations++;
    }
    // The running residual of a system without a solution can fall while the true one does not.
    const real = residual < tol && iterations ? measure() : residual;
    leave(u, x);
    return { iterations, residual: real < 1e-4 ? residual : real };
  }

  function K(x: Float64Array, y: Float64Array, raw = false): void {
    enter(x, p);
    if (!raw) top.hold(p);
    top.rawProduct(p, q);
    leave(q, y);
    if (!raw) for (let i = 0; i < y.length; i++) if (fixed[i]) y[i] = x[i];
  }

  return { solve, K, levels: levels.length };
}

function turn(p: Float64Array, beta: number, z: Float64Array): void {
  for (let i = 0; i < p.length; i++) p[i] = z[i] + beta * p[i];
}

/** One step along p; answers the length of the new residual. */
function advance(u: Float64Array, r: Float64Array, alpha: number, p: Float64Array, q: Float64Array): number {
  let sum = 0;
  for (let i = 0; i < u.length; i++) {
    u[i] += alpha * p[i];
    r[i] -= alpha * q[i];
    sum += r[i] * r[i];
  }
  return Math.sqrt(sum);
}
