// One analysis of a circuit, from `circuitFrom`. Every failure is a sentence for the user.
import { job } from '../../base/job';
import { acSweep, operatingPoint, transient } from './analyses';
import type { Circuit, CircuitSimOptions, CircuitSimResult } from './types';

export const simulate = job(
  'simulate',
  ({ circuit, options }: { circuit: Circuit; options: CircuitSimOptions }, progress): CircuitSimResult => {
    if (options.type === 'tran') return transient(circuit, options, progress);
    return options.type === 'ac' ? acSweep(circuit, options, progress) : operatingPoint(circuit);
  },
);
