// Moves entities until their constraints hold, by damped least squares. Equations that share no
// number are solved apart, and those that hold already are left alone.
import { normAng, TAU } from '../../../base/vec2';
import type { SketchConstraint, SketchEntity, SolveDrag, SolveResult } from '../types';
import { type Equation, Equations } from './equations';
import { groups } from './groups';
import { Jacobian } from './jacobian';
import { Merger } from './merge';
import { NormalEquations } from './normal-equations';

/** Sums of squared residuals: exact for all purposes, and good enough to count as solved. */
const EXACT = 1e-18;
const SOLVED = 1e-8;

/** Moves the entities in place. The constraints of `drag` pull, but do not count for the result. */
export function solve(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  drag?: SolveDrag | null,
  iters = 60,
): SolveResult {
  const own = cons.filter(c => !c.off);
  const pulls = drag?.cons ?? [];
  if (!own.length && !pulls.length) return { ok: true, err: 0 };
  const equations = new Equations(ents);
  equations.add(own);
  const ownCount = equations.list.length;
  equations.add(pulls, drag?.w);
  equations.seal();
  const { numbers } = equations;
  if (!numbers.movable.length) return { ok: true, err: 0 };

  const columnOf = new Int32Array(numbers.x.length).fill(-1);
  const nothing = EXACT / equations.list.length;
  const isOff = (eq: Equation) => !((eq.weight * equations.evaluate(eq)) ** 2 <= nothing);
  const merger = new Merger(equations);
  for (const group of groups(equations, isOff)) settle(equations, merger.merge(group), columnOf, iters);
  merger.spread();
  numbers.store();
  if (tidy(ents)) numbers.reload();
  let err = 0;
  for (let i = 0; i < ownCount; i++) err += equations.evaluate(equations.list[i]) ** 2;
  return { ok: err < SOLVED, err };
}

function residuals(equations: Equations, rows: Equation[], f: Float64Array): number {
  let sum = 0;
  for (let r = 0; r < rows.length; r++) {
    f[r] = rows[r].weight * equations.evaluate(rows[r]);
    sum += f[r] * f[r];
  }
  return sum;
}

function settle(equations: Equations, rows: Equation[], columnOf: Int32Array, iters: number): void {
  let f = new Float64Array(rows.length);
  let err = residuals(equations, rows, f);
  if (!(err > EXACT)) return;

  const { x, inertia } = equations.numbers;
  const J = new Jacobian(equations, rows, columnOf);
  const normal = new NormalEquations(J, inertia);
  const { places } = J;
  const step = new Float64Array(places.length);
  const from = new Float64Array(places.length);
  let tried = new Float64Array(rows.length);
  let damping = 1e-6;
  let firmer = 2;
  let moved = true;
  for (let i = 0; i < iters && err > EXACT && damping < 1e4; ) {
    if (moved) {
      J.fill();
      normal.assemble();
      for (let c = 0; c < places.length; c++) from[c] = x[places[c]];
    }
    const promised = normal.solve(f, damping, step);
    for (let c = 0; c < places.length; c++) x[places[c]] = from[c] + step[c];
    const now = residuals(equations, rows, tried);
    moved = now < err;
    if (!moved) {
      damping *= firmer;
      firmer *= 2;
      continue;
    }
    // The better the derivatives foretold the gain, the further the next step may go.
    const gain = err - now;
    damping = Math.max(damping * Math.max(1 / 10, 1 - ((2 * gain) / promised - 1) ** 3), 1e-9);
    firmer = 2;
    err = now;
    [f, tried] = [tried, f];
    i++;
    if (gain < err * 1e-9) return; // as near as these constraints can come to each other
  }
  if (!moved) for (let c = 0; c < places.length; c++) x[places[c]] = from[c];
}

/** Radians. An arc that shrank to nothing on the way may have been turned round and round. */
const MANY_TURNS = 1000;

/** A curve of negative radius is the same curve; what has a direction lies half a turn further. */
function tidy(ents: SketchEntity[]): boolean {
  let turned = false;
  for (const e of ents) {
    if (e.t === 'arc' && Math.abs(e.a0) + Math.abs(e.a1) > MANY_TURNS) {
      turned = true;
      [e.a0, e.a1] = [e.a0, e.a1].map(normAng);
    }
    for (const k of ['r', 'rx', 'ry']) {
      if (!((e as any)[k] < 0)) continue;
      turned = true;
      (e as any)[k] *= -1;
      if (e.t === 'polygon') e.rot = (e.rot ?? 0) + TAU / 2;
      if (e.t !== 'arc') continue;
      e.a0 += TAU / 2;
      e.a1 += TAU / 2;
    }
  }
  return turned;
}
