import type { FeatureRecord } from '../kernel/types';
import { hasSheets } from './context';
import { RULE_SIZES, type RuleSize } from './rules';

/** What a record says itself, and so does not take from its rule. */
export function ownSizesOf(f: FeatureRecord): [key: RuleSize, size: number][] {
  if (!hasSheets([f])) return [];
  const isClosedHem = f.type === 'hem' && f.htype !== 'open';
  return RULE_SIZES.flatMap((key): [RuleSize, number][] => {
    const size = Number(f[key]) || Number(f.ruleOverride?.[key]);
    return size > 0 && !(key === 'gap' && isClosedHem) ? [[key, size]] : [];
  });
}
