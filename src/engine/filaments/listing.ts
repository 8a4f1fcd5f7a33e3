// The filaments that a brand and a search leave, by type and in the order asked for.
import { holdsText } from '../../base/names';
import { addTo } from '../../base/maps';
import type { FilamentEntry, FilamentTestResult } from './catalogue';

export type FilamentSort = 'name' | 'strong' | 'stiff' | 'hook';

export interface FilamentView {
  brand: string | null;
  q: string;
  sort: FilamentSort;
  tests: Map<string, FilamentTestResult>;
}

export function filamentsByType(
  all: FilamentEntry[],
  { brand, q, sort, tests }: FilamentView,
): [type: string, FilamentEntry[]][] {
  // A filament without the figure asked for, or without a test result, counts as -1 and so comes
  // after those that have one.
  const figure = (f: FilamentEntry) =>
    (sort === 'strong' ? f.strength : sort === 'stiff' ? f.E : tests.get(f.id)?.parts.hook.maxLoadKg) ?? -1;
  // The filter gives a new array, so sorting in place leaves the caller's list as it was.
  const found = all
    .filter(f => (!brand || f.brand === brand) && holdsText(`${f.full} ${f.type}`, q))
    .sort((a, b) => (sort === 'name' ? a.full.localeCompare(b.full) : figure(b) - figure(a)));
  const groups = new Map<string, FilamentEntry[]>();
  for (const f of found) addTo(groups, f.type, f);
  // Types are the keys of a map and so never equal, which is why this comparison needs no 0.
  return [...groups].sort(([a], [b]) => (a < b ? -1 : 1));
}

/** About three digits. */
export const showKg = (kg: number): string => kg.toFixed(kg >= 100 ? 0 : kg >= 10 ? 1 : 2);
