// The list of colours in the windows of layers and properties.
import type { DraftColor } from '../../engine/draft/types';
import { ask } from '../../ui/messages';
import { DRAFT_COLORS } from './layers';

export type Option = [value: string, caption: string];

export const MIXED: Option = ['*', '(different)'];
export const BY_LAYER: Option = ['', 'ByLayer'];
export const OTHER = '?';

function colorName(color: DraftColor): string {
  if (typeof color === 'string') return color;
  return DRAFT_COLORS.get(color) ?? (color === 0 ? 'ByBlock' : `Colour ${color}`);
}

export function colorOptions(current?: DraftColor): Option[] {
  const colors = new Set([...DRAFT_COLORS.keys(), current ?? 1]);
  return [...[...colors].map((color): Option => [String(color), colorName(color)]), [OTHER, 'Other…']];
}

/** Undefined is ByLayer; null means that nothing is to change. */
export async function colorValue(chosen: string): Promise<DraftColor | undefined | null> {
  if (chosen !== OTHER) return chosen.startsWith('#') ? chosen : chosen ? Number(chosen) : undefined;
  const typed = (await ask('Colour number (1–255) or #rrggbb', '7'))?.trim() ?? '';
  if (/^#[0-9a-f]{6}$/i.test(typed)) return typed.toLowerCase();
  const index = Math.round(Number(typed));
  return index >= 1 && index <= 255 ? index : null;
}
