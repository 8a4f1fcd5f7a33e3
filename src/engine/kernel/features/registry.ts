// The table of feature types. Each file in or below this folder registers its own cases.
import type { FeatureCase } from '../types';

const cases = new Map<string, FeatureCase>();

export function feature<T extends string>(type: T, run: FeatureCase<T>): void {
  cases.set(type, run as FeatureCase);
}

export function featureCase(type: string): FeatureCase {
  const run = cases.get(type);
  if (!run) throw new Error('Unknown feature ' + type);
  return run;
}

/** Whether features of this type can be made; a circuit board is an extrusion. */
export const canMake = (type: string): boolean => cases.has(type === 'pcb' ? 'extrude' : type);
