// Numbers as they stand on a schematic: 4k7, 10u, 1meg. As in SPICE, case does not count, so M is milli.
import { pointed } from '../../base/commas';
import { Unread } from '../../base/unread';

// biome-ignore format: a table
const POWERS: Record<string, number> = { f: -15, p: -12, n: -9, u: -6, µ: -6, m: -3, r: 0, k: 3, meg: 6, g: 9, t: 12 };

const SUFFIX = 'meg|[fpnuµkmgt]';
const UNIT = '(?:ω|ohms?|f|h|hz|s|w|a|v(?:dc|ac)?)';
/** 4k7, and 4k7J with its tolerance. In "10u16V" the 16 is a rating. */
const SUFFIX_AS_POINT = new RegExp(`^([+-]?\\d+)\\s*(${SUFFIX}|r)(\\d+)(?:ω|ohms?|[b-uxyz])?(?![\\w.])`);
/** A taper or a tolerance may stand right behind the suffix: 10kB, 4k7J. */
const DECIMAL = new RegExp(
  `^([+-]?(?:\\d+\\.?\\d*|\\.\\d+))(?:e([+-]?\\d+))?(?:\\s*(?:(${SUFFIX})(?:${UNIT}|[a-z])?|r|${UNIT})(?![a-z]))?`,
);
/** 3V3. In 12V5A the 5 is a current. */
const VOLTS_AS_POINT = /^([+-]?\d+)v(\d+)(?![\w.])/;

/** 1/4W and 1% are no values, and 9O is a slip. */
const NOT_BEHIND = /^(?:[a-z./%]|\s*%)/;

/** 4 700 is one number. In "100 250mW" and "10 100ppm" the second one is a rating. */
const SPACED = /^([+-]?[1-9]\d{0,2}(?:\s\d{3})+)(?!\d|\s*(?:%|ppm|[mk]?w|[muµ]?a|[kmg]hz)(?![a-z]))/;

/** A value is not worked out: 2*12 is neither 2 nor 24. In "+80-20%" the plus belongs to a tolerance. */
const SUM = /^\s*(?:[*×]\s*[\d.]|\+\s*[\d.](?!.*%))/;

/** The value that a text begins with, and what follows it; null when it begins with none. */
function split(typed: string): { value: number; rest: string } | null {
  const found = begin(typed);
  return found && SUM.test(found.rest) ? null : found;
}

function begin(typed: string): { value: number; rest: string } | null {
  const text = valueText(typed);
  const point = text && SUFFIX_AS_POINT.exec(text);
  if (point)
    return {
      value: Number(`${point[1]}.${point[3]}e${POWERS[point[2]]}`),
      rest: text.slice(point[0].length),
    };
  const plain = text && DECIMAL.exec(text);
  if (!plain) return null;
  const rest = text.slice(plain[0].length);
  const power = Number(plain[2] ?? 0) + POWERS[plain[3] ?? 'r'];
  return !plain[3] && NOT_BEHIND.test(rest) ? null : { value: Number(`${plain[1]}e${power}`), rest };
}

/** Why a number at the start of a value can mean two things. Any other text is a value. */
export function valueProblem(typed: string): string | undefined {
  const number = /^\s*[-+−]?(\d+,\d{3})(?![\d.,])/.exec(typed)?.[1];
  try {
    if (number) pointed(number, 'refused');
    return undefined;
  } catch (error) {
    return (error as Error).message;
  }
}

/** In small letters, with a point for the decimals and no thousands apart; empty where a comma can mean two things. */
function valueText(typed: string): string {
  try {
    const text = pointed(typed.trim().toLowerCase().replace('−', '-').replace('μ', 'µ'), 'refused');
    return text.replace(SPACED, number => number.replace(/\s/g, '')).replace(VOLTS_AS_POINT, '$1.$2v');
  } catch (error) {
    if (error instanceof Unread) return '';
    throw error;
  }
}

/** What stands behind the value, such as "1%", "0805" or "(metal film)", is passed over. NaN when there is none. */
export function parseValue(value: string | number | undefined): number {
  return typeof value === 'number' ? value : (split(value ?? '')?.value ?? Number.NaN);
}

/** Of ohms and hertz everybody writes 1M for a million; SPICE itself would read a thousandth. */
export const megaFor = (value: string): string => value.replace(/^([\d.,\s]+)M(?![eE][gG])/, '$1meg');

/** The value of a setting, behind which nothing else may stand. */
export function settingValue(text: string): number {
  const read = split(text);
  return read && !read.rest.trim() ? read.value : Number.NaN;
}

/** The value when it is finite and above zero. */
export const positive = (value: number): number | undefined =>
  value > 0 && value < Infinity ? value : undefined;

// biome-ignore format: a table
const PREFIXES: [string, number][] = [
  ['G', 1e9], ['M', 1e6], ['k', 1e3], ['', 1], ['m', 1e-3], ['µ', 1e-6], ['n', 1e-9], ['p', 1e-12], ['f', 1e-15],
];

/** "4.7 k", "12 ": the caller appends the unit. */
export function fmtEng(x: number, digits = 3): string {
  if (!Number.isFinite(x)) return String(x);
  if (x === 0) return '0 ';
  const found = PREFIXES.find(([, size]) => Math.abs(x) >= size * 0.9995);
  if (!found) return `${x.toExponential(2)} `;
  const text = (x / found[1]).toPrecision(digits);
  return `${text.includes('e') ? text : Number(text)} ${found[0]}`;
}
