// Reads a signature as the tables of `operations/` write it, for example
//
//   extrude(sketch, distance=10 / op?, symmetric=false, to_offset=0)
//
// Before the slash stand the arguments, after it the entries of the options record. `name?` may be
// missing. A default also stands in for 0 and for empty text; one written `name:=5` for a missing
// value alone, as the defaults of arguments always do. `package>fp` is called `package` in Python and
// `fp` in the record; `**` takes any further entries.

import { jsonText } from './plain';

export interface Parameter {
  /** In Python. */
  name: string;
  /** In JavaScript. */
  key: string;
  /** Must be given. */
  needed: boolean;
  /** As JSON; undefined when there is none. */
  default?: unknown;
  /** A 0 is a value like any other. */
  keepsZero: boolean;
}

export interface Signature {
  name: string;
  args: Parameter[];
  options: Parameter[];
  /** The operation takes an options record at all. */
  hasOptions: boolean;
  /** Entries that the table does not name are passed on. */
  open: boolean;
}

export const camelCase = (name: string): string =>
  name.replace(/_(\w)/g, (_, letter) => letter.toUpperCase());

const PARAMETER = /(\w+)(?:>(\w+))?(?:(\?)|(:?=)("[^"]*"|\[[^\]]*\]|[^,\s]+))?/g;

export function readSignature(text: string): Signature {
  const [, name, inside] = /^(\w+)\((.*)\)$/.exec(text)!;
  const [args, options] = inside.split('/');
  const read = (part: string, isArgument: boolean) =>
    [...part.matchAll(PARAMETER)].map(
      ([, name, key, optional, equals, value]): Parameter => ({
        name,
        key: key ?? camelCase(name),
        needed: !optional && !equals,
        default: equals && JSON.parse(value),
        keepsZero: isArgument || equals === ':=',
      }),
    );
  return {
    name,
    args: read(args, true),
    options: read(options ?? '', false),
    hasOptions: options !== undefined,
    open: !!options?.includes('**'),
  };
}

/** The value that an operation works with, from the one that the script gave. */
export function settle({ default: fallback, keepsZero }: Parameter, given: unknown): unknown {
  if (fallback === undefined) return given ?? undefined;
  if (fallback === null) return (keepsZero ? given : given || null) ?? null;
  if (fallback === true) return given !== false;
  if (fallback === false) return !!given;
  return keepsZero ? (given ?? fallback) : given || fallback;
}

/** Refuses what stands in the place of a number without being one: it would end up in a body's place or size. */
export function refuseNonNumbers({ name, args, options }: Signature, given: Record<string, any>): void {
  for (const parameter of [...args, ...options]) {
    const value = given[parameter.key];
    if (typeof parameter.default !== 'number' || value === null || value === undefined) continue;
    if (typeof value === 'object' || Number.isNaN(Number(value)))
      throw new Error(
        `${name}: ${parameter.name} must be a number, not ${typeof value === 'object' ? jsonText(value) : value}`,
      );
  }
}

const namesOf = ({ args, options }: Signature, key: 'name' | 'key'): string =>
  [...args, ...options].map(parameter => parameter[key]).join(', ') || 'nothing';

/** Refuses options that the operation does not know: one that is misspelt would be passed over. */
export function refuseStrangers(signature: Signature, values: any[]): void {
  const { name, args, options, open } = signature;
  const more = values[args.length];
  if (open || !more || typeof more !== 'object' || Array.isArray(more)) return;
  const known = new Set(options.flatMap(({ name: own, key }) => [own, key]));
  const stranger = Object.keys(more).find(key => !known.has(key));
  if (stranger) throw new Error(`${name} has no option ${stranger} — it takes ${namesOf(signature, 'key')}`);
}

/** What Python says of a keyword that an operation does not have, with those that it has. */
export function explainKeyword(text: string, signatures: Signature[]): string {
  const [, called] = /(\w+)\(\) got an unexpected keyword argument/.exec(text) ?? [];
  const signature = signatures.find(({ name }) => name === called);
  return signature ? `${text} — it takes ${namesOf(signature, 'name')}` : text;
}

/** The settled arguments and options of a call, with any others that were given. */
export function settleAll({ args, options }: Signature, values: any[]): Record<string, any> {
  const more = values[args.length] ?? {};
  const given: Record<string, any> = { ...more };
  for (const option of options) given[option.key] = settle(option, more[option.key]);
  args.forEach((argument, i) => {
    given[argument.key] = settle(argument, values[i]);
  });
  return given;
}
