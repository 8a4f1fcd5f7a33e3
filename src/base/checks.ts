// Small tests for values that come from a file, to be put together like the types that they stand for.

export type Check = (value: unknown) => boolean;

export const isText: Check = value => typeof value === 'string';
export const isNumber: Check = value => Number.isFinite(value);
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  !!value && typeof value === 'object' && !Array.isArray(value);

export const kindOf = (value: unknown): string => (Array.isArray(value) ? 'list' : typeof value);

/** Can be the key of a plain record, which has a `toString` and a `__proto__` before anything is put in. */
export const isKey: Check = value => typeof value === 'string' && value !== '' && !(value in {});

export const maybe =
  (check: Check): Check =>
  value =>
    value == null || check(value);
export const either =
  (...checks: Check[]): Check =>
  value =>
    checks.some(check => check(value));
export const oneOf =
  (...allowed: unknown[]): Check =>
  value =>
    allowed.includes(value);
export const listOf =
  (check: Check): Check =>
  value =>
    Array.isArray(value) && value.every(check);
export const recordOf =
  (check: Check): Check =>
  value =>
    isRecord(value) && Object.values(value).every(check);
/** A record with at least these fields. */
export const having =
  (fields: Record<string, Check>): Check =>
  value =>
    isRecord(value) && Object.entries(fields).every(([name, check]) => check(value[name]));

/** At least so many coordinates. */
export const isPoint =
  (axes: number): Check =>
  value =>
    Array.isArray(value) && value.length >= axes && value.every(isNumber);
