// Where sheet metal takes part in regeneration. It fills these hooks; a design without bends needs neither.
import { type Hook, hook } from '../../../base/hook';
import type { FeatureRecord, RegenContext } from '../types';

/** A record that works on a body with flat bends, mapped into its flat pattern. */
export const mapToFlat: Hook<(f: FeatureRecord, ctx: RegenContext) => FeatureRecord> = hook(
  (f: FeatureRecord, _ctx: RegenContext) => f,
);

/** The lines along which flat bends will be bent. */
export const bendLinesOf: Hook<(bends: any[]) => any[]> = hook((_bends: any[]): any[] => []);
