// Numbers as they stand on a schematic: 4k7, 10u, 1meg. As in SPICE, case does not count, so M is milli.

// biome-ignore format: a table
const POWERS: Record<string, number> = { f: -15, p: -12, n: -9, u: -6, µ: -6, μ: -6, m: -3, r: 0, k: 3, meg: 6, g: 9, t: 12 };

/** Only a unit may follow: in "10u 16V" the 16 is a rating, not a fraction. */
const SUFFIX_AS_POINT = /^([+-]?\d+)(meg|[fpnuµμmkgtr])(\d+)(?:ω|ohms?|f|h)?$/;
const DECIMAL = /^([+-]?(?:\d+\.?\d*|\.\d+))(?:e([+-]?\d+))?(meg|[fpnuµμmkgt])?/;

/** NaN when no number can be read. */
export function parseValue(value: string | number | undefined): number {
  if (typeof value === 'number') return value;
  const text = (value ?? '').toLowerCase().replace(/\s+/g, '').replace('−', '-');
  const split = SUFFIX_AS_POINT.exec(text);
  if (split) return Number(`${split[1]}.${split[3]}e${POWERS[split[2]]}`);
  const plain = DECIMAL.exec(text);
  return plain ? Number(`${plain[1]}e${Number(plain[2] ?? 0) + POWERS[plain[3] ?? 'r']}`) : NaN;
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
