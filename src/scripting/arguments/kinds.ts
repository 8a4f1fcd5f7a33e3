// The kinds of values that parameters take. Each says itself in the help, and reads what a script hands over:
// it answers the value to work with, or throws a sentence.
import { evaluate } from '../../base/expr';
import type { Kit } from '../kit';
import type { Given } from '../table';
import { choicesFor, orList, shown } from '../wording';

export interface Place {
  operation: string;
  parameter: string;
  kit: Kit;
  /** The parameters before this one, settled. */
  given: Given;
  /** The options as they were handed over. */
  options: Given;
  /** What the call makes. It reports a size that cannot be built by itself, when it is built. */
  makes?: 'feature' | 'curve';
}

export interface Kind {
  says: string;
  read(value: any, place: Place): unknown;
  /** Nothing at all is an answer too, where the parameter has to be given. */
  none?: boolean;
}

export const refusal = ({ operation, parameter }: Place, wanted: string, value: unknown, more = ''): Error =>
  new Error(`${operation}: ${parameter} must be ${wanted}, not ${shown(value)}${more}`);

/** The same kind with another meaning. */
export const as = (says: string, kind: Kind): Kind => ({ ...kind, says });
export const orNone = (kind: Kind): Kind => ({ ...kind, none: true });

/** The log tells of a name that stands for nothing, and the call goes on as if there were none. */
export const ifKnown = (kind: Kind): Kind => ({
  ...kind,
  read(value, place) {
    try {
      return kind.read(value, place);
    } catch (error) {
      if (typeof value !== 'string') throw error;
      const why = (error as Error).message.replace(`${place.operation}: `, '');
      place.kit.print(`Warning: ${place.operation}: ${why}`);
      return undefined;
    }
  },
});

/** Parameters drive the fields of finished features. */
function drivenBy({ operation, parameter, kit, makes, given }: Place, value: unknown): string {
  if (makes !== 'feature' || typeof value !== 'string' || !evaluate(value, kit.A.params).named) return '';
  const key = parameter.split('.').at(-1)!;
  const isList = operation === 'set_param' && Array.isArray(given[key]);
  // A box names its sizes by their first letters.
  const field = isList ? `"${key}.0"` : operation === 'box' ? `"${key[0]}"` : 'field';
  return ` — give a number here, then set_param(id, ${field}, ${JSON.stringify(value)}) ties the field to the parameter`;
}

// ---------- numbers

interface Bounds {
  least?: number;
  most?: number;
  above?: number;
  whole?: boolean;
  /** Any number but 0. */
  not0?: boolean;
}

const fits = (n: number, { least, most, above, whole, not0 }: Bounds): boolean =>
  Number.isFinite(n) &&
  n >= (least ?? -Infinity) &&
  n <= (most ?? Infinity) &&
  n > (above ?? -Infinity) &&
  !(whole && !Number.isInteger(n)) &&
  !(not0 && n === 0);

function boundsText({ least, most, above, whole, not0 }: Bounds): string {
  const what = whole ? 'a whole number' : 'a number';
  if (not0 && most === undefined) return `${what} other than 0`;
  if (most !== undefined)
    return `${what} ${above === undefined ? `from ${least}` : `above ${above} and up`} to ${most}`;
  if (above !== undefined) return `${what} above ${above}`;
  return least === undefined ? what : `${what} from ${least}`;
}

/** NaN for what is none. A text may hold one. */
function numberIn(value: unknown): number {
  if (typeof value === 'number' || typeof value === 'bigint') return Number(value);
  return typeof value === 'string' && value.trim() ? Number(value) : Number.NaN;
}

export function number(bounds: Bounds = {}): Kind {
  const says = boundsText(bounds);
  return {
    says,
    read(value, place) {
      const n = numberIn(value);
      if (!fits(n, place.makes ? {} : bounds))
        throw refusal(
          place,
          Number.isFinite(n) ? says : says.replace(/ other than 0$/, ''),
          value,
          drivenBy(place, value),
        );
      return n;
    },
  };
}

export const any = number();
export const size = number({ above: 0 });
export const notZero = number({ not0: true });
export const upFrom0 = number({ least: 0 });
export const count = (least = 1, most?: number) => number({ whole: true, least, most });
/** The number of a thing that has to be there. */
export const index = (most?: number): Kind => {
  const kind = count(0, most);
  return { ...kind, read: (value, place) => kind.read(value, { ...place, makes: undefined }) };
};

// ---------- words

export const flag: Kind = {
  says: 'true or false',
  read(value, place) {
    const word = typeof value === 'string' ? value.trim().toLowerCase() : value;
    if ([true, 1, 'true'].includes(word)) return true;
    if ([false, 0, 'false'].includes(word)) return false;
    throw refusal(place, 'true or false', value);
  },
};

/** A number is a text too. */
export const text: Kind = {
  says: 'a text',
  read(value, place) {
    if (typeof value === 'string' || typeof value === 'bigint' || Number.isFinite(value)) return value;
    throw refusal(place, 'a text', value);
  },
};
export const words = (says: string): Kind => as(says, text);

/** Without regard to case, blanks, the unit of a length, and the two ways to write aluminium. */
const formOf = (word: string): string =>
  word
    .toLowerCase()
    .replace(/aluminium/g, 'aluminum')
    .replace(/\s*(inch(es)?|in\b|[″”])/g, '"')
    .replace(/\s|mm\b/g, '')
    .replace(/[×*]/g, 'x');

function chosen(word: string, choices: readonly string[]): string | undefined {
  if (choices.includes(word)) return word;
  const form = formOf(word);
  const alike = choices.filter(choice => formOf(choice) === form);
  if (alike.length) return alike.length === 1 ? alike[0] : undefined;
  // "80" is enough for "80 x 45 x 6" where no other size begins so.
  const begins = choices.filter(
    choice => formOf(choice).startsWith(form) && !/^[\d.]/.test(formOf(choice).slice(form.length)),
  );
  if (begins.length === 1 && form) return begins[0];
  // Metric threads and gears go by their number. Any other word is no choice: "contour" is not "mcontour".
  return /^\d/.test(form) ? choices.find(choice => choice.toLowerCase() === `m${form}`) : undefined;
}

type Choices = readonly string[] | ((place: Place) => readonly string[]);

/** A text is understood as people write it; what fits no choice, or several, is refused with the choices. */
export const choice = (
  choices: Choices,
  says = typeof choices === 'function' ? '' : orList(choices),
): Kind => ({
  says,
  read(value, place) {
    const all = typeof choices === 'function' ? choices(place) : choices;
    const found = ['string', 'number'].includes(typeof value) ? chosen(String(value), all) : undefined;
    if (found !== undefined) return found;
    const { operation, parameter } = place;
    const given = typeof value === 'string' ? `"${value}"` : shown(value);
    throw new Error(`${operation}: ${given} is no ${parameter} — use ${choicesFor(value, all)}`);
  },
});

// ---------- points and lists

const coordinates = (value: unknown): number[] | undefined => {
  const numbers = Array.isArray(value) ? value.map(numberIn) : [];
  return numbers.length && numbers.every(Number.isFinite) ? numbers : undefined;
};

const point = (says: string, ...lengths: number[]): Kind => ({
  says,
  read(value, place) {
    const numbers = coordinates(value);
    if (numbers && lengths.includes(numbers.length)) return numbers;
    throw refusal(place, says, value);
  },
});

export const xyz = point('a point (x, y, z)', 3);
/** On a plane; a third number is passed over. */
export const xy = point('a point (x, y)', 2, 3);
const way = point('a direction (x, y, z)', 3);
export const direction: Kind = {
  says: '(x, y, z)',
  read(value, place) {
    const numbers = way.read(value, place) as number[];
    if (numbers.some(Boolean)) return numbers;
    throw refusal(place, 'a direction (x, y, z)', value);
  },
};

export const listOf = (kind: Kind, says: string, least = 1): Kind => ({
  says,
  read(value, place) {
    if (!Array.isArray(value) || value.length < least) throw refusal(place, says, value);
    return value.map(one => kind.read(one, place));
  },
});

export const points = (least: number): Kind => listOf(xy, `a list of ${least} or more points (x, y)`, least);

/** One thing stands for a list of it. */
export const several = (kind: Kind, says: string, least = 1): Kind => {
  const list = listOf(kind, says, least);
  return {
    says,
    read(value, place) {
      const isOne = !Array.isArray(value) || (kind === xyz && !Array.isArray(value[0]) && value.length > 0);
      return list.read(isOne ? [value] : value, place);
    },
  };
};

/** Texts are read by the one, and anything else by the other. */
export const textOr = (one: Kind, other: Kind, says: string): Kind => ({
  says,
  read: (value, place) => (typeof value === 'string' ? one : other).read(value, place),
});

/** One of some words, or points: a list of words is neither, and is told so. */
export const wordOrPoints = (word: Kind, points: Kind): Kind => {
  const says = `${word.says}, or a point on each`;
  const either = textOr(word, points, says);
  return {
    says,
    read(value, place) {
      if (!Array.isArray(value) || !value.some(one => typeof one === 'string'))
        return either.read(value, place);
      throw refusal(place, says, value);
    },
  };
};

// ---------- records

export const record = (fields: Record<string, Kind>, says: string, least: string[] = []): Kind => ({
  says,
  read(value, place) {
    if (!value || typeof value !== 'object' || Array.isArray(value)) throw refusal(place, says, value);
    const { operation, parameter } = place;
    const known = Object.entries(value).filter(([key, one]) => Object.hasOwn(fields, key) && one !== null);
    const strangers = Object.keys(value).filter(key => !Object.hasOwn(fields, key));
    if ((strangers.length && !known.length) || least.some(key => value[key] == null))
      throw refusal(place, says, value);
    if (strangers.length)
      place.kit.print(
        `Warning: ${operation}: ${parameter} has no ${strangers.join(', ')}, which is left out — it takes ${Object.keys(fields).join(', ')}`,
      );
    return Object.fromEntries(
      known.map(([key, one]) => [key, fields[key].read(one, { ...place, parameter: `${parameter}.${key}` })]),
    );
  },
});

/** What the operation checks by itself. */
export const whatever = (says: string): Kind => ({ says, none: true, read: value => value });
