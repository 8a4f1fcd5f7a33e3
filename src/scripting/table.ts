// The one table of what scripts can do. The JavaScript object `kn`, the Python module, its help and
// the summary for the assistant are all made from its rows.
import type { FieldsOf } from '../engine/kernel/types';
import type { Kit } from './kit';
import { camelCase, readSignature, type Signature } from './arguments/signature';

/** The settled arguments and options by their JavaScript names, with any others that were given. */
export type Given = Record<string, any>;

export interface Row {
  doc: string;
  /** The JavaScript name, where it is not the Python one in camel case. */
  js?: string;
  /** The design is brought up to date first. */
  fresh?: boolean;
  /** What Python gets: the value as it is, plain Python data, a `Sketch`, or nothing. */
  gives?: 'value' | 'data' | 'sketch' | 'nothing';
  /** The answer comes as a promise. */
  waits?: boolean;
  /** Not in the Python module. */
  jsOnly?: boolean;
  /** Makes a feature of this type; its id is the answer. */
  feature?: string;
  /** The feature's name, where it is not that of its type. */
  name?: string;
  /** Parameters that go into the record as they are. */
  keep?: string;
  /** The other fields of the record. */
  record?(given: Given, kit: Kit): Record<string, any>;
  /** When the record has its id. */
  made?(id: string, given: Given, kit: Kit): void;
  /** Parameters whose sketches stop showing, because the feature has used them. */
  hides?: readonly string[];
  /** Parameters without effect, always or in a call like this; whoever gives one is told. */
  idle?: string | ((given: Given, kit: Kit) => string);
  run?(given: Given, kit: Kit): unknown;
  /** What Python does instead of calling the JavaScript operation. */
  python?: string;
  /** The service that answers, such as `cam.setup`; it comes with its workspace. */
  via?: string;
}

type Words<S> = S extends `${infer First} ${infer Rest}` ? First | Words<Rest> : S;
type Keys<T> = T extends unknown ? (string extends keyof T ? never : keyof T) : never;
/** The fields that a row writes into its record. */
type Written<R> =
  | (R extends { keep: infer S } ? Words<S> : never)
  | (R extends { record(...given: any[]): infer Fields } ? Keys<Fields> : never);
type Strays<R> = R extends { feature: infer T extends string }
  ? Exclude<Written<R>, keyof FieldsOf<T> | 'type'>
  : never;
/** A row that writes a field which its type of feature does not have fails the check, with that field's name. */
type Checked<R> = [Strays<R>] extends [never] ? unknown : { noSuchField: Strays<R> };

export interface Operation extends Row {
  signature: Signature;
  js: string;
  group: string;
}

export const OPERATIONS: Operation[] = [];

/** Reads or writes the file or folder at its `path`; the path of a sweep is a sketch. */
export const touchesFile = ({ waits, signature: { args, options } }: Operation): boolean =>
  !!waits && [...args, ...options].some(({ key }) => key === 'path');

/** The headings that the help begins with; the others follow by name. */
const FIRST = [
  'The design and its features',
  'What the design holds',
  'Files and pictures',
  'Sketches',
  'Solids and surfaces from sketches',
  'Solids without a sketch',
  'Holes, threads and standard parts',
  'Edges and faces',
  'Bodies',
  'Construction geometry',
];
const rank = (group: string) => (FIRST.includes(group) ? FIRST.indexOf(group) : FIRST.length);

/** Adds rows under a heading; each key is a signature. */
export function operations<const R extends Record<string, Row>>(
  group: string,
  rows: R & NoInfer<{ [K in keyof R]: Checked<R[K]> }>,
): void {
  for (const [text, row] of Object.entries<Row>(rows)) {
    const signature = readSignature(text);
    OPERATIONS.push({ ...row, signature, js: row.js ?? camelCase(signature.name), group });
  }
  OPERATIONS.sort((a, b) => rank(a.group) - rank(b.group) || a.group.localeCompare(b.group));
}
