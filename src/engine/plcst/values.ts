// The three readings of a value: as a number, as on or off, and as a text.
import { roundTo } from '../../base/numbers';
import type { Value } from './tree';

const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

/** The empty text counts too: it reads as 0. */
export function isNumeric(text: string): boolean {
  const bare = text.trim();
  return bare === '' || DECIMAL.test(bare);
}

export function numberOf(value: Value | null | undefined): number {
  if (typeof value === 'string') return isNumeric(value) ? Number(value) : 0;
  return Number(value) || 0;
}

export const truth = (value: Value | null | undefined): boolean => !!value;

export function textForm(value: Value | undefined): string {
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE';
  return typeof value === 'number' ? String(roundTo(value, 4)) : (value ?? '');
}

/** No text is longer than 255 characters. */
export const clip = (text: string): string => text.slice(0, 255);
