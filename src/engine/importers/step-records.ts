// The records of a STEP file as text, by their numbers.

export type Look = (ref: string) => string;

export const refs = (text: string): string[] => text.match(/#\d+/g) ?? [];
export const kind = (text: string): string => /^\s*(\w*)/.exec(text)![1];
/** The last field of a record. */
export const lastOf = (text: string): string =>
  text.slice(text.lastIndexOf(',') + 1, text.lastIndexOf(')')).trim();

/** Without their texts: a face may be called "Face #7". */
export function recordsOf(text: string): Map<string, string> {
  const records = new Map<string, string>();
  for (const [, id, record] of text.matchAll(/(#\d+)\s*=\s*([^';]*(?:'[^']*'[^';]*)*);/g))
    records.set(id, record.replace(/'[^']*'/g, "''"));
  return records;
}
