// Newton iteration on the assembled circuit, and the DC solution with its fallbacks.
import { Sets } from '../../../base/sets';
import { type AssemblyMode, assemble, clearState, DC, OPAMP_GAIN, type System, zeros } from './system';

/** No node moves further away from 0 in one iteration, in volts. The way back from a wild guess is free. */
const LONGEST_MOVE = 50;

export interface Solution {
  x: Float64Array;
  /** How many iterations it took. */
  it: number;
}

export function newton(sys: System, start: Float64Array, mode: AssemblyMode, limit = 150): Solution | null {
  const x = start.slice();
  const { dx } = sys;
  for (const { st } of sys.active) st.throws = st.hovers = 0;
  for (let it = 1; it <= limit; it++) {
    const limited = assemble(sys, x, mode);
    if (!sys.A.solve(sys.z, dx)) return null;
    let worst = 0;
    let furthest = 0;
    for (let i = 1; i < x.length; i++) {
      const isNode = i <= sys.nN;
      worst = Math.max(worst, Math.abs(dx[i]) / ((isNode ? 1e-6 : 1e-9) + 1e-4 * Math.abs(x[i] + dx[i])));
      if (isNode) furthest = Math.max(furthest, Math.abs(x[i] + dx[i]) - Math.abs(x[i]));
    }
    if (!Number.isFinite(worst)) return null;
    const share = it > 1 && furthest > LONGEST_MOVE ? LONGEST_MOVE / furthest : 1;
    for (let i = 1; i < x.length; i++) x[i] += share * dx[i];
    if (it > 1 && worst < 1 && share === 1 && !limited) return { x, it };
  }
  return null;
}

const series = (count: number, change: (k: number) => Partial<AssemblyMode>) =>
  Array.from({ length: count }, (_, k) => change(k));

/** Each stage leads from an easy circuit to the real one: at once, by the sources, by gmin, by the op-amps' gain. */
const STAGES = [
  [{}],
  series(40, k => ({ scale: (k + 1) / 40 })),
  series(11, k => ({ gmin: 10 ** (-2 - k) })),
  series(21, k => ({ gain: OPAMP_GAIN ** (k / 20) })),
];

function follow(sys: System, mode: AssemblyMode, stage: Partial<AssemblyMode>[]): Solution | null {
  clearState(sys);
  let reached: Solution = { x: zeros(sys), it: 0 };
  for (const change of stage) {
    const next = newton(sys, reached.x, { ...mode, ...change });
    if (!next) return null;
    reached = { x: next.x, it: reached.it + next.it };
  }
  return reached;
}

/** Asked of the wiring, because rounding can hide from the elimination that such a matrix is singular. */
function hasVoltageLoop({ elems, nN }: System): boolean {
  const tied = new Sets(nN + 1);
  const closesLoop = (a: number, b: number) => {
    const closes = tied.root(a) === tied.root(b);
    tied.join(a, b);
    return closes;
  };
  return elems.some(e => (e.t === 'V' ? closesLoop(e.p, e.n) : e.t === 'L' && closesLoop(e.a, e.b)));
}

/** Without a starting guess. */
export function solveAfresh(sys: System, mode: AssemblyMode): Solution | null {
  for (const stage of STAGES) {
    const solution = follow(sys, mode, stage);
    if (solution) return solution;
  }
  return null;
}

export const dcSolve = (sys: System): Solution | null => (hasVoltageLoop(sys) ? null : solveAfresh(sys, DC));
