// Reads a signature as the tables of `operations/` write it, for example
//
//   extrude(sketch, distance=10 / op?, symmetric=false, to_offset=0)
//
// Before the slash stand the arguments, after it the entries of the options record. `name?` may be
// missing. A default also stands in for 0 and for empty text; one written `name:=5` for a missing
// value alone, as the defaults of arguments always do. `package>fp` is called `package` in Python and
// `fp` in the record; `**` takes any further entries.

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

const namesOf = ({ args, options }: Signature): string =>
  [...args, ...options].map(({ name }) => name).join(', ') || 'nothing';

/** What Python says of an operation that there is not, or of a keyword that one does not have, with what there is. */
export function explainName(text: string, signatures: Signature[]): string {
  // Python itself names an operation that is spelt alike.
  if (/module 'kelderon' has no attribute '\w+'(?!.*Did you mean)/.test(text))
    return `${text} — dir(kelderon) lists the operations`;
  const [, called] = /(\w+)\(\) got an unexpected keyword argument/.exec(text) ?? [];
  const signature = signatures.find(({ name }) => name === called);
  return signature ? `${text} — it takes ${namesOf(signature)}` : text;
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
