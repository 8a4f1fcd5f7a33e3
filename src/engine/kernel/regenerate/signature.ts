// Tells whether a timeline begins like one that was regenerated before.
import type { FeatureRecord } from '../types';

export interface Signature {
  /** The record without its fingerprints, which follow from the result. */
  text: string;
  /** An imported file, beside the text: quoting megabytes would take longer than many a rebuild. */
  file?: string;
}

/** `all` is the whole timeline: a pattern repeats a hole as its record says, wherever that stands. */
export function sigOf(f: FeatureRecord, all: readonly FeatureRecord[]): Signature {
  const repeated = f.feature && all.find(other => other.id === f.feature);
  if (repeated) return { text: textOf([f, repeated]) };
  if (typeof f.data !== 'string') return { text: textOf(f) };
  const { data, ...rest } = f;
  return { text: textOf(rest), file: data };
}

function textOf(record: object): string {
  const text = JSON.stringify(record);
  return text.includes('"refs":')
    ? JSON.stringify(record, (key, value) => (key === 'refs' ? undefined : value))
    : text;
}

/** The signatures up to a position, last one first. */
export interface Trail extends Signature {
  before: Trail | null;
}

export const sameSignature = (a: Signature, b: Signature): boolean => a.text === b.text && a.file === b.file;

export function sameTrail(a: Trail | null, b: Trail | null): boolean {
  while (a !== b) {
    if (!a || !b || !sameSignature(a, b)) return false;
    a = a.before;
    b = b.before;
  }
  return true;
}
