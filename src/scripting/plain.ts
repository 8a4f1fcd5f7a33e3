// What a script hands over, as plain data of our own: a later change in the script does not reach it.

export const idOf = (thing: any): any => thing?.id ?? thing;

/** A Python dictionary as a record: its None is null, which the interpreter itself would make undefined. */
export const recordOf = (entries: Iterable<[string, unknown]>): Record<string, unknown> =>
  Object.fromEntries(Array.from(entries, ([key, value]) => [key, value ?? null]));

/** A deep copy of lists and records; other values, texts and numbers, stay as they are. */
export function plain<T>(value: T): T {
  if (!value || typeof value !== 'object') return value;
  const any = value as any;
  // Python data that a script passed without the module's help; a Python object stays what it is.
  if (typeof any.toJs === 'function') {
    const data = any.toJs({ dict_converter: recordOf });
    return typeof data?.toJs === 'function' ? data : plain(data);
  }
  // As JSON has it, which a stored record goes through.
  if (Symbol.iterator in any) return Array.from(any, one => plain(one) ?? null) as T;
  return Object.fromEntries(
    Object.entries(any)
      .filter(([, entry]) => entry !== undefined)
      .map(([key, entry]) => [key, plain(entry)]),
  ) as T;
}

/** The JSON text of a value; its own text where it has none. */
export function jsonText(value: unknown): string {
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}
