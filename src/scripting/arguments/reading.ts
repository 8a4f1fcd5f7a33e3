// Reads the arguments of a call: each by its kind. What does not fit is refused before anything changes.
import { kindOf, moreOptions } from './arguments';
import type { Kit } from '../kit';
import type { Place } from './kinds';
import { type Parameter, type Signature, settle } from './signature';
import type { Given } from '../table';
import { shown } from '../wording';

/** What stands in the signature, and what only some calls need. */
const optionsOf = (js: string, { args, options }: Signature): string[] => [
  ...new Set([
    ...options.map(({ key }) => key),
    ...moreOptions(js).filter(key => !args.some(argument => argument.key === key)),
  ]),
];

/** `names.forEach(kn.hide)` hands over the place in the list and the list, too. */
const isForEach = (values: any[], from: number): boolean =>
  values.length === from + 2 && Array.isArray(values[from + 1]) && typeof values[from] === 'number';

/** What stands behind the arguments: one record, where the call has options. Anything else is left out, and named. */
function optionsIn({ name, args, options, hasOptions }: Signature, values: any[], kit: Kit): Given {
  if (isForEach(values, args.length)) return {};
  const rest = values.slice(args.length);
  const isRecord = typeof (rest[0] ?? {}) === 'object' && !Array.isArray(rest[0]);
  const more = hasOptions && isRecord ? (rest.shift() ?? {}) : {};
  const takes = args.map(({ key }) => key).join(', ') || 'nothing';
  const record = hasOptions ? `, then one record, such as { ${options[0]?.key ?? 'name'}: … }` : '';
  for (const stranger of rest.filter(value => value !== undefined && value !== null))
    kit.print(
      `Warning: ${name} takes ${takes}${record} — ${shown(stranger)} has no place there, so it is left out`,
    );
  return more;
}

/** Where 0 and nothing at all stand for the default. */
const isLeftOut = ({ default: usual, keepsZero }: Parameter, value: unknown): boolean =>
  !keepsZero &&
  (value === '' || (!value && usual !== undefined && typeof usual !== 'boolean' && !Number.isNaN(value)));

/** The same values as they are to be worked with. */
export function readArguments(
  js: string,
  signature: Signature,
  values: any[],
  kit: Kit,
  makes?: Place['makes'],
): any[] {
  const { name: operation, args, options, hasOptions } = signature;
  const more = optionsIn(signature, values, kit);
  const given: Given = {};

  const read = (parameter: Parameter, value: unknown, isNeeded = false): unknown => {
    const { key, name } = parameter;
    const kind = kindOf(js, key)!;
    const isMissing = value === undefined || value === null;
    if (isMissing && isNeeded && !kind.none) throw new Error(`${operation} needs ${name}: ${kind.says}`);
    const place = { operation, parameter: name, kit, given, options: more, makes };
    const own = isMissing || isLeftOut(parameter, value) ? value : kind.read(value, place);
    given[key] = settle(parameter, own);
    if (value === 0 && own === 0 && typeof given[key] === 'number' && given[key] !== 0)
      kit.print(`Warning: ${operation}: ${name} is 0, so ${given[key]} is used instead`);
    return own;
  };

  const answer: any[] = args.map((parameter, i) => read(parameter, values[i], parameter.needed));
  if (!hasOptions) return answer;
  const known = new Map(options.flatMap(option => [option.key, option.name].map(called => [called, option])));
  for (const option of options) given[option.key] = settle(option, undefined);
  const taken = optionsOf(js, signature);
  const record: Given = {};
  // In the order of the signature, since one may depend on another.
  const inOrder = [...options.flatMap(({ key, name }) => [key, name]), ...Object.keys(more)];
  for (const called of new Set(inOrder)) {
    if (!Object.hasOwn(more, called)) continue;
    const option =
      known.get(called) ??
      (taken.includes(called) ? { name: called, key: called, needed: false, keepsZero: true } : undefined);
    if (option) record[option.key] = read(option, more[called]);
    else
      kit.print(
        `Warning: ${operation} has no option ${called}, so it is left out — its options are ${taken.join(', ')}`,
      );
  }
  return [...answer, record];
}
