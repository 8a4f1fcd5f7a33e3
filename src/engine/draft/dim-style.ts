// How the styles of two dimensions differ.
import { present } from './document';
import type { DimPoints, DimStyle } from './types';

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

const IN_NUMBERS: (keyof DimStyle)[] = ['lfac', 'post', 'round', 'tol'];

/** A dimension for a document of another style: its sizes follow that, its number stays. */
export function carried<T extends DimPoints>(dim: T, from: DimStyle, to: DimStyle): T {
  const changes = Object.entries(styleChanges({ ...from, ...dim.style }, to) ?? {});
  const kept = changes.filter(([key]) => IN_NUMBERS.includes(key as keyof DimStyle));
  const style = { ...dim.style, ...Object.fromEntries(kept) };
  return present({ ...dim, style: Object.keys(style).length ? style : undefined });
}
