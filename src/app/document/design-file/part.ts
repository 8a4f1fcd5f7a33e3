// How one key of the design file is written and read.
import { A, type AppState } from '../../state';
import { kindOf } from '../../../base/checks';

export interface DocumentPart {
  /** What a person calls it. The reader of a part with a name need not tell of values that are of another kind. */
  name?: string;
  /** The value for the file; undefined leaves the key out. */
  write(): unknown;
  /** Takes the value of a file; undefined for a new design. */
  read(value: any): void;
}

/**
 * A part that the state holds as the file does. `fresh` gives the value of a new design, which also
 * stands in for a value of another kind; null stands for no record. `check` makes a sound document of
 * what a file holds, or throws a sentence.
 */
export function held<K extends keyof AppState>(
  field: K,
  fresh: () => AppState[K],
  check: (value: any) => AppState[K] = value => value,
): DocumentPart {
  return {
    write: () => A[field] ?? fresh(),
    read(value) {
      const start = fresh();
      A[field] = value != null && (start === null || kindOf(value) === kindOf(start)) ? check(value) : start;
    },
  };
}
export const list = (field: keyof AppState) => held(field, () => [] as any);
export const record = (field: keyof AppState) => held(field, () => ({}) as any);
export const optional = (field: keyof AppState) => held(field, () => null as any);
