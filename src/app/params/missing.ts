// A value whose expression names a parameter that is gone keeps its last number; its feature says so.
import { type NamedValues, unknownNames } from '../../base/expr';
import type { FeatureRecord } from '../../engine/kernel/types';

/** Empty when every parameter that the feature names is there. */
export function missingParams(f: FeatureRecord, params: NamedValues): string {
  const dimensions: { expr?: string }[] = f.type === 'sketch' ? (f.constraints ?? []) : [];
  const texts = [...Object.values(f.exprs ?? {}), ...dimensions.flatMap(c => c.expr ?? [])];
  const names = [...new Set(texts.flatMap(text => unknownNames(text, params)))];
  if (!names.length) return '';
  const what = names.length > 1 ? `Parameters ${names.join(', ')} are` : `Parameter ${names[0]} is`;
  return `${what} missing — the last value is kept`;
}
