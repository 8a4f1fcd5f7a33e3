// Of all ways in which a sketch can take a new size, the one that costs least: what is missed by the wishes, each times
// its cost, is as little as possible in sum. Such a sum leaves most wishes wholly fulfilled and misses few of them, where
// the usual sum of squares would miss them all a little.
import type { SketchConstraint, SketchEntity } from '../types';
import { Equations } from './equations';
import { Jacobian } from './jacobian';
import { NormalEquations } from './normal-equations';
import type { Change, Wish } from './wishes';

/** Of the change: so little that the equations are straight. */
const PART = 0.01;
/** How much more the sketch's own equations count. */
const FIRM = 1e4;
const ROUNDS = 24;
/** What is missed by less, as a share of the change, counts as fulfilled. It falls from ROUGH to FINE. */
const ROUGH = 0.1;
const FINE = 1e-3;

export interface Missed {
  /** Of the whole change. */
  share: number;
  /** In millimetres, were all straight on the way. */
  by: number;
}

/** By how much each wish is missed; null where nothing changes. */
export function leastChange(
  ents: SketchEntity[],
  ties: SketchConstraint[],
  changes: Change[],
  wishes: Wish[],
): Missed[] | null {
  const equations = new Equations(ents);
  for (const { dim, from, to } of changes) dim.v = from + (to - from) * PART;
  equations.add(ties.filter(c => !c.off));
  for (const { dim, from } of changes) dim.v = from;
  const own = equations.list.length;
  // Each wish is one equation.
  equations.add(wishes.map(({ con }) => con));
  equations.seal();
  const rows = equations.list;
  const weights = rows.map(eq => eq.weight);
  const off = rows.map((eq, r) => (r < own ? weights[r] * equations.evaluate(eq) : 0));
  const most = off.reduce((max, v) => Math.max(max, Math.abs(v)), 0);
  if (!(most > 0)) return null;

  const J = new Jacobian(equations, rows, new Int32Array(equations.numbers.x.length).fill(-1));
  const normal = new NormalEquations(J, equations.numbers.inertia);
  const step = new Float64Array(J.places.length);
  const f = new Float64Array(rows.length);
  const missed = new Float64Array(rows.length).fill(most);
  for (let round = 0; round < ROUNDS; round++) {
    const least = Math.max(FINE, ROUGH * (FINE / ROUGH) ** ((2 * round) / ROUNDS));
    // Squares that are divided by what was missed the last time add up like the plain amounts.
    const scales = rows.map((_, r) =>
      r < own ? FIRM : Math.sqrt(wishes[r - own].cost / (Math.abs(missed[r] / most) + least)),
    );
    rows.forEach((eq, r) => {
      eq.weight = weights[r] * scales[r];
      f[r] = off[r] * scales[r];
    });
    J.fill();
    normal.assemble();
    normal.solve(f, 1e-7, step);
    for (let r = own; r < rows.length; r++) {
      let sum = 0;
      for (let i = J.starts[r]; i < J.starts[r + 1]; i++) sum += J.values[i] * step[J.columns[i]];
      missed[r] = sum / scales[r];
    }
  }
  return wishes.map((_, i) => ({ share: Math.abs(missed[own + i]) / most, by: missed[own + i] / PART }));
}
