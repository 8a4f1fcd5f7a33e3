// What gives way to a size is decided in the drawn shape, where no other size has made anything uneven yet. So each
// leaves alone what the others have done.
import { dist, sub } from '../../../base/vec2';
import { distPtLine } from '../curves';
import { getPt } from '../points';
import type { SketchConstraint, SketchEntity } from '../types';
import { independent } from './freedom';
import { whatStays } from './keep';
import { residuals } from './residuals';
import { solve } from './solve';
import { numbersOf, upright } from './upright';
import type { Change } from './wishes';

const SAME = 1e-4;

export interface DrawnTies {
  ents: SketchEntity[];
  /** The constraints by those of now, with the values that they had. */
  cons: Map<SketchConstraint, SketchConstraint>;
}

/** Null where the drawn shape cannot tell, or nothing has changed since. */
export function staysAsDrawn(
  drawn: DrawnTies,
  ents: SketchEntity[],
  ties: SketchConstraint[],
  changes: Change[],
  firm: boolean,
): SketchConstraint[] | null {
  const part = ents.map(e => drawn.ents.find(({ id }) => id === e.id)!);
  if (part.every((e, i) => `${numbersOf(e)}` === `${numbersOf(ents[i])}`)) return null;
  const were = ties.map(c => drawn.cons.get(c) ?? c);
  // Ends may have met since.
  if (!solve(structuredClone(part), were, null, 0).ok) return null;
  const then = changes.map(({ dim, from, to }): Change => ({ dim: drawn.cons.get(dim) ?? dim, from, to }));
  return upright(part, were, standing => {
    const stay = whatStays(standing, were, then, firm);
    if (!stay) return null;
    const kept = stay.flatMap(con => asNow(con, standing, ents));
    const others = kept.length < stay.length && whatStays(ents, ties, changes, firm);
    return independent(ents, ties, [...kept, ...(others || [])]);
  });
}

/** Keeps the same, but as it is now. */
function asNow(con: SketchConstraint, then: SketchEntity[], now: SketchEntity[]): SketchConstraint[] {
  const [p, q] = con.refs.map(ref => getPt(now, ref));
  const e = now.find(({ id }) => id === con.refs[con.refs.length - 1].e)!;
  switch (con.t) {
    case 'fix': {
      const by = sub(con.at!, getPt(then, con.refs[0])!);
      return [{ ...con, at: [p![0] + by[0], p![1] + by[1]] }];
    }
    case 'dist': {
      const [x, y] = sub(q!, p!).map(Math.abs);
      return [{ ...con, v: con.mode === 'h' ? x : con.mode === 'v' ? y : Math.hypot(x, y) }];
    }
    case 'heading': {
      const [x, y] = sub(q!, p!);
      return [{ ...con, v: Math.atan2(y, x) }];
    }
    case 'len':
      return e.t === 'line' ? [{ ...con, v: dist(e.a, e.b) }] : [];
    case 'pldist':
      return e.t === 'line' ? [{ ...con, v: Math.abs(distPtLine([0, 0], e)) }] : [];
    case 'keepr':
      return 'r' in e ? [{ ...con, r: e.r }] : [];
    default: {
      if (residuals(now, [con]).every(off => Math.abs(off) < SAME)) return [con];
      if (!p || !q) return [];
      const mode = con.t === 'horizontal' ? 'v' : 'h';
      return asNow({ ...con, t: 'dist', mode }, then, now);
    }
  }
}
