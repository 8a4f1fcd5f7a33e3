// How long the last corner waits when the melt comes in at each of some elements.
import { job } from '../../../base/job';
import { march } from '../mesh/march';
import type { Cavity } from './cavity';

export interface GateTrials extends Pick<Cavity, 'neighbours' | 'speed'> {
  gates: number[];
  /** The part of the whole search that these trials stand for. */
  done: [from: number, to: number];
}

/** One element that is never reached weighs more than any wait. */
const UNREACHED = 1e6;

export const tryGates = job(
  'try-gates',
  ({ neighbours, speed, gates, done: [from, to] }: GateTrials, progress) =>
    gates.map((gate, i) => {
      progress(from + ((to - from) * i) / gates.length, 'Trying injection locations');
      const { times, order } = march(neighbours, speed, [gate]);
      return times[order.at(-1)!] + UNREACHED * (neighbours.count - order.length);
    }),
);
