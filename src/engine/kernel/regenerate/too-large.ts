// Sizes far beyond any part keep the kernel busy for ever. They come from slips and from damaged files.
import { FARTHEST } from '../../../base/space';
import type { FeatureRecord } from '../types';

const isHuge = (value: unknown): boolean =>
  Array.isArray(value) ? value.some(isHuge) : typeof value === 'number' && Math.abs(value) > FARTHEST;

/** Looks at the feature's own numbers and points, and at those of its plane and its curves. */
export function refuseHugeNumbers(f: FeatureRecord): void {
  const records: object[] = [f, f.plane ?? {}, ...(f.type === 'sketch' ? (f.entities ?? []) : [])];
  for (const record of records)
    for (const [field, value] of Object.entries(record))
      if (!/time|seed/i.test(field) && isHuge(value))
        throw new Error(`A value (${field}) is too large to be built — use a smaller one`);
}
