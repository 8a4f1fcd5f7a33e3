// Tells whether a timeline begins like one that was regenerated before.
import type { FeatureRecord } from '../types';

/** The text of a record without its fingerprints, which follow from the result. */
export function sigOf(f: FeatureRecord): string {
  const text = JSON.stringify(f);
  return text.includes('"refs":')
    ? JSON.stringify(f, (key, value) => (key === 'refs' ? undefined : value))
    : text;
}

/** The signatures up to a position, last one first. */
export interface Trail {
  sig: string;
  before: Trail | null;
}

export function sameTrail(a: Trail | null, b: Trail | null): boolean {
  while (a !== b) {
    if (!a || !b || a.sig !== b.sig) return false;
    a = a.before;
    b = b.before;
  }
  return true;
}
