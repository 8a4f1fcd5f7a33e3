// How the styles of two dimensions differ.
import type { DimStyle } from './types';

/** What a style means where it says nothing. */
const unsaid = ({ dec }: DimStyle): Partial<DimStyle> => ({
  lfac: 1,
  trim: true,
  adec: Math.min(2, dec),
  round: 0,
  sep: '.',
  post: '<>',
  tol: null,
});

/** What `style` says otherwise than `base`; nothing where they mean the same. */
export function styleChanges(style: DimStyle, base: DimStyle): Partial<DimStyle> | undefined {
  const all: Record<string, unknown> = { ...unsaid(base), ...base };
  const changes = Object.entries({ ...unsaid(style), ...style }).filter(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(all[key]),
  );
  return changes.length ? Object.fromEntries(changes) : undefined;
}
