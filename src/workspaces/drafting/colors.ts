// The list of colours in the windows of layers and properties.
import { readNumber } from '../../base/typed-number';
import type { DraftColor } from '../../engine/draft/types';
import { ask } from '../../ui/messages';
import { DRAFT_COLORS } from './layers';

export type Option = [value: string, caption: string];

export const MIXED: Option = ['*', '(different)'];
export const BY_LAYER: Option = ['', 'ByLayer'];
/**
 * The choice that makes colorValue ask for a colour instead of converting the value.
 */
export const OTHER = '?';

function colorName(color: DraftColor): string {
  if (typeof color === 'string') return color;
  return DRAFT_COLORS.get(color) ?? (color === 0 ? 'ByBlock' : `Colour ${color}`);
}

/**
 * The set adds a current colour that the list lacks, at its end, and does not repeat one that it
 * has. Without a current colour, 1 is sure to be there.
 */
export function colorOptions(current?: DraftColor): Option[] {
  const colors = new Set([...DRAFT_COLORS.keys(), current ?? 1]);
  return [...[...colors].map((color): Option => [String(color), colorName(color)]), [OTHER, 'Other…']];
}

/** Undefined is ByLayer; null means that nothing is to change. */
export async function colorValue(chosen: string): Promise<DraftColor | undefined | null> {
  if (chosen !== OTHER) return chosen.startsWith('#') ? chosen : chosen ? Number(chosen) : undefined;
  // Undefined accepts the text. HEX is tried first because readNumber is meant for the index only.
  const problem = (text: string) => (HEX.test(text) ? undefined : readNumber(text, INDEX).problem);
  const typed = await ask('Colour number (1–255) or #rrggbb', '7', problem);
  if (typed === null) return null;
  return HEX.test(typed) ? typed.trim().toLowerCase() : readNumber(typed, INDEX).value;
}
/**
 * Allows spaces around the colour and capitals in it, which colorValue removes before it returns
 * the text.
 */
const HEX = /^\s*#[0-9a-f]{6}\s*$/i;
const INDEX = { whole: true, least: 1, most: 255 };
