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
