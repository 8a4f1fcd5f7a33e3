// The simulation settings as they are stored with a design, typed texts and all, and the options they stand for.
import type { StoredSimulation } from '../elec/types';
import type { CircuitSimOptions } from './types';
import { parseValue, positive } from './values';

export const settingsOf = (stored: Partial<StoredSimulation> = {}): StoredSimulation => ({
  type: stored.type ?? 'op',
  tstop: stored.tstop ?? '10m',
  tstep: stored.tstep ?? '',
  start: stored.start ?? 'op',
  fstart: stored.fstart ?? '10',
  fstop: stored.fstop ?? '1meg',
  points: stored.points ?? 20,
  vcc: stored.vcc ?? 5,
  closed: stored.closed ?? {},
  pot: stored.pot ?? {},
  probes: stored.probes ?? null,
});

/** What cannot be read gets its default. Without a `tstep` the analysis takes a thousandth of its run. */
export function optionsOf(stored?: Partial<StoredSimulation>): CircuitSimOptions {
  const { type, tstop, tstep, start, fstart, fstop, points, vcc, closed, pot } = settingsOf(stored);
  const read = (text: string) => positive(parseValue(text));
  return {
    type,
    start,
    tstop: read(tstop) ?? 0.01,
    tstep: read(tstep),
    fstart: read(fstart) ?? 10,
    fstop: read(fstop) ?? 1e6,
    points: points || 20,
    vcc: Number(vcc) || 5,
    closed,
    pot,
  };
}
