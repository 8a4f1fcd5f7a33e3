// The table of feature types. Each file beside this one registers its own cases.
import type { FeatureCase } from '../types';

const cases = new Map<string, FeatureCase>();

export function feature(type: string, run: FeatureCase): void {
  cases.set(type, run);
}

export function featureCase(type: string): FeatureCase {
  const run = cases.get(type);
  if (!run) throw new Error('Unknown feature ' + type);
  return run;
}

/** Whether features of this type can be made; a circuit board is an extrusion. */
export const canMake = (type: string): boolean => cases.has(type === 'pcb' ? 'extrude' : type);
