// What comes from a file is made sound once, where it enters: each value is of its type, what is missing gets
// its default, and what is malformed is left out and counted for the message to the user. A record is described
// field by field, as its type is. Fields that are not known stay.
//
//   const VIEW = record({ name: or(text, 'View'), target: is(isPoint(3)), note: optional(text) });
//   const sieve = new Sieve();
//   const views = items(VIEW)(found, sieve) as View[];
//   lostWords(sieve.dropped, 'views'); // "2 damaged items of the views"
import { type Check, isNumber, isRecord, isText } from './checks';
import { counted } from './words';

export class Sieve {
  dropped = 0;

  passes(sound: boolean): boolean {
    if (!sound) this.dropped++;
    return sound;
  }

  /** What is no list at all counts as an empty one. */
  keep<T>(list: T[] | undefined, check: (item: T) => boolean): T[] {
    return Array.isArray(list) ? list.filter(item => this.passes(check(item))) : [];
  }
}

/** For the message to the user; empty when nothing was left out. */
export const lostWords = (dropped: number, of: string, thing = 'damaged item'): string =>
  dropped ? `${counted(dropped, thing)} of the ${of}` : '';

export const BAD = Symbol('malformed');

/** Answers the sound value or BAD. Whoever leaves something out tells the sieve. */
export type Reader = (value: unknown, sieve: Sieve) => unknown;
export type Fields = Record<string, Reader>;

export const is =
  (check: Check): Reader =>
  value =>
    check(value) ? value : BAD;
export const text = is(isText);
export const number = is(isNumber);

/** An empty box is no damage. */
const isBlank = (value: unknown) => value == null || value === '';

export const or =
  (read: Reader, fallback: unknown): Reader =>
  (value, sieve) => {
    const sound = read(value, sieve);
    if (sound !== BAD) return sound;
    sieve.passes(isBlank(value));
    return typeof fallback === 'function' ? fallback() : fallback;
  };
export const optional = (read: Reader): Reader => or(read, undefined);

/** Without its malformed items. */
export const list =
  (read: Reader): Reader =>
  (value, sieve) =>
    Array.isArray(value)
      ? sieve.keep(
          value.map(item => read(item, sieve)),
          item => item !== BAD,
        )
      : BAD;
export const items = (read: Reader): Reader => or(list(read), () => []);

/** A table by keys that the file brings. */
export const mapOf =
  (read: Reader, isKey: (key: string) => boolean = () => true): Reader =>
  (value, sieve) => {
    if (!isRecord(value)) return BAD;
    const sound = Object.entries(value).map(([key, item]) => [
      key,
      key !== '__proto__' && isKey(key) ? read(item, sieve) : BAD,
    ]);
    return Object.fromEntries(
      sieve.keep(sound, ([, item]) => item !== BAD).filter(([, item]) => item !== undefined),
    );
  };

/** BAD when a field is; those with `or` never are. */
export const record =
  (fields: Fields): Reader =>
  (value, sieve) => {
    if (!isRecord(value)) return BAD;
    const sound = { ...value };
    for (const [key, read] of Object.entries(fields)) {
      sound[key] = read(value[key], sieve);
      if (sound[key] === BAD) return BAD;
      if (sound[key] === undefined) delete sound[key];
    }
    return sound;
  };

/** Fields of the types that `model` has, which also gives the defaults. */
export const like = (model: object, figure = number): Fields =>
  Object.fromEntries(
    Object.entries(model).map(([key, fresh]) => {
      const sameType = is(value => value != null && typeof value === typeof fresh);
      return [key, or(typeof fresh === 'number' ? figure : sameType, fresh)];
    }),
  );
