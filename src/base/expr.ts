// The one parser of typed numbers: arithmetic with units and with the names of user parameters.
import { type Commas, pointed } from './commas';
import { type Quantity, type Unit, unitNamed } from './quantities';
import { Unread } from './unread';

/** User parameters by name; each is an expression of its own. */
export type NamedValues = Record<string, { expr: string }>;

/** What a text without a unit comes to: a number, one with a parameter, or one quantity over another. */
type Plain = 'number' | 'named' | 'ratio';

export interface Evaluated {
  /** In the first unit of its quantity (mm, °, ms …). NaN when the text gives no number. */
  value: number;
  /** Why the text gives no number, in a sentence for the user. */
  problem?: string;
  of: Plain | Quantity;
  /** True when the text named neither a unit nor a parameter. */
  bare: boolean;
  /** True when the text named a parameter, and so has to be kept beside its value. */
  named: boolean;
}

export interface Style {
  commas?: Commas;
  /** Also "350 FT". The model's own texts keep to small letters. */
  anyCase?: boolean;
  /** The unit of the field. */
  own?: Unit;
}

interface Value {
  v: number;
  of: Plain | Quantity;
  /** The size of the unit that it was given in. */
  unit?: number;
}

export type Token =
  | { kind: 'number' | 'name' | 'sign'; text: string; blank: boolean }
  | { kind: 'unit'; text: string; blank: boolean; unit: Unit };

const TOKEN = /\s*(?:(\d+\.?\d*|\.\d+)|([A-Za-z_µ°][\w°]*|["'])|(\*\*|[-+*/()]))/y;
const MM: Unit = { quantity: 'length', factor: 1 };

/** Three inches are 76.2 mm, not 76.19999999999999. */
export const times = (value: number, factor: number): number =>
  factor === 1 ? value : Number((value * factor).toPrecision(14));

/** In a sum each value has its own unit; a bare number goes with the unit at the end (2+3in is 5 in). */
export function evaluate(text: unknown, names: NamedValues = {}, style: Style = {}): Evaluated {
  return read(text, names, new Map(), style);
}

/** `known` holds what each parameter came to; one that is still being worked out is NaN there. */
function read(text: unknown, names: NamedValues, known: Map<string, number>, style: Style): Evaluated {
  const none = { value: Number.NaN, of: 'number', bare: false, named: false } as const;
  try {
    const tokens = split(String(text ?? ''), style);
    const { v: value, of } = new Parser(tokens, name => parameter(name, names, known), style.own).whole();
    const has = (kind: Token['kind']) => tokens.some(token => token.kind === kind);
    if (!Number.isFinite(value)) return { ...none, problem: 'This divides by zero' };
    return { value, of, bare: !has('unit') && !has('name'), named: has('name') };
  } catch (error) {
    if (error instanceof Unread) return { ...none, problem: error.message };
    // A chain of names or brackets too deep for the stack is no number either.
    if (error instanceof RangeError) return { ...none, problem: 'This is too long for a number' };
    throw error;
  }
}

/** The names that are no parameters, in a text and in the parameters that it names. */
export function unknownNames(text: unknown, names: NamedValues): string[] {
  const met = new Set(namesIn(text));
  for (const name of met)
    if (Object.hasOwn(names, name)) for (const inner of namesIn(names[name].expr)) met.add(inner);
  return [...met].filter(name => !Object.hasOwn(names, name));
}

/** None in what is no expression at all. */
export function namesIn(text: unknown): string[] {
  try {
    return split(String(text ?? ''), {}).flatMap(({ kind, text }) => (kind === 'name' ? text : []));
  } catch (error) {
    if (error instanceof Unread) return [];
    throw error;
  }
}

const WORD = /[A-Za-z_µμ°][\w°]*/g;

/** The text with another name for a parameter. A unit of the same letters stays. */
export function withRenamed(text: string, from: string, to: string): string {
  if (!text.includes(from)) return text;
  const units = unitsAmongWords(text);
  let at = 0;
  return text.replace(WORD, word => (!units[at++] && word === from ? to : word));
}

/** For each word of the text in turn; none in what is no expression. */
function unitsAmongWords(text: string): boolean[] {
  try {
    return split(text, {}).flatMap(({ kind, text }) => (/^[^\d\W]|^[µ°]/.test(text) ? kind === 'unit' : []));
  } catch (error) {
    if (error instanceof Unread) return [];
    throw error;
  }
}

function parameter(name: string, names: NamedValues, known: Map<string, number>): number {
  if (!Object.hasOwn(names, name)) throw new Unread(`There is no parameter "${name}"`);
  let value = known.get(name);
  if (value === undefined) {
    known.set(name, Number.NaN);
    value = read(names[name].expr, names, known, {}).value;
    known.set(name, value);
  }
  if (Number.isNaN(value)) throw new Unread(`The parameter "${name}" has no value`);
  return value;
}

// ---------- tokens

/** `1-1/2"` is how tubes are sold, and half an inch as a sum. */
const TUBE_SIZE = /(?<![\w.,/])(\d+)-(\d+\/(?:2|4|8|16|32|64))\s*(?:"|in)/;

const LIKE: Record<string, string> = { '−': '-', '–': '-', '″': '"', '”': '"', '′': "'", '’': "'", μ: 'µ' };

export function split(typed: string, { commas = 'decimal', anyCase }: Style): Token[] {
  const text = pointed(
    typed.trimEnd().replace(/[−–″”′’μ]/g, sign => LIKE[sign]),
    commas,
  );
  const [size, whole, part] = TUBE_SIZE.exec(text) ?? [];
  if (size)
    throw new Unread(`${size} can mean two things: write ${whole} ${part} in or ${whole} - ${part} in`);
  const tokens: Token[] = [];
  TOKEN.lastIndex = 0;
  while (TOKEN.lastIndex < text.length) {
    const at = TOKEN.lastIndex;
    const match = TOKEN.exec(text);
    if (!match) throw new Unread(`"${text.slice(at).trim()[0]}" does not belong in a number`);
    const [all, number, word, sign] = match;
    const blank = /^\s/.test(all);
    if (number) tokens.push({ kind: 'number', text: number, blank });
    else if (sign) tokens.push({ kind: 'sign', text: sign, blank });
    else tokens.push(wordToken(word, tokens.at(-1), blank, anyCase));
  }
  return tokens;
}

/** A unit stands behind a value; the same letters anywhere else are a parameter's name. */
function wordToken(text: string, before: Token | undefined, blank: boolean, anyCase?: boolean): Token {
  const behind = before?.kind === 'number' || before?.text === ')' || (before?.kind === 'name' && blank);
  const unit = behind && unitNamed(text, anyCase);
  if (unit) return { kind: 'unit', text, blank, unit };
  if (!behind && /^\w+$/.test(text)) return { kind: 'name', text, blank };
  const meant = unitNamed(text, true) && text.toLowerCase();
  throw new Unread(meant ? `The unit "${text}" is written "${meant}"` : `"${text}" is no unit`);
}

// ---------- values

const PLAIN: ReadonlySet<string> = new Set<Plain>(['number', 'named', 'ratio']);
export const isPlain = (of: Evaluated['of']): of is Plain => PLAIN.has(of);

const plainest = (...values: Value[]): Plain =>
  (['named', 'ratio', 'number'] as const).find(of => values.some(value => value.of === of)) ?? 'ratio';

function inUnit(value: Value, { quantity, factor }: Unit): Value {
  if (!isPlain(value.of)) throw new Unread('A value has two units');
  return { v: times(value.v, factor), of: quantity, unit: factor };
}

function product(a: Value, b: Value): Value {
  const v = a.v * b.v;
  if (!isPlain(a.of) && !isPlain(b.of)) throw new Unread('Two values with units are multiplied');
  if (isPlain(a.of) && isPlain(b.of)) return { v, of: plainest(a, b) };
  return { ...(isPlain(a.of) ? b : a), v };
}

function quotient(a: Value, b: Value): Value {
  const v = a.v / b.v;
  if (isPlain(b.of)) return isPlain(a.of) ? { v, of: plainest(a, b) } : { ...a, v };
  if (a.of !== b.of && a.of !== 'named') throw new Unread('A value is divided by one with another unit');
  return { v, of: 'ratio' };
}

function total(terms: Value[], own: Unit): Value {
  const sum = (part: (term: Value) => number) => terms.reduce((all, term) => all + part(term), 0);
  const measured = terms.filter(({ of }) => !isPlain(of));
  if (!measured.length) return { v: sum(({ v }) => v), of: plainest(...terms) };
  const { of } = measured[0];
  if (terms.some(term => term.of === 'ratio') || measured.some(term => term.of !== of))
    throw new Unread('Values with different units are added');
  // A parameter is a length in millimetres, or a number in the unit of its field.
  const ownSize = own.quantity === of && of !== 'length' ? own.factor : 1;
  const sizes = new Set(terms.flatMap(term => (term.of === 'named' ? ownSize : (term.unit ?? []))));
  const [only] = sizes.size === 1 ? sizes : [];
  const clear = only === own.factor || terms.some(term => term.of === 'named');
  const unit = terms.at(-1)!.unit ?? (clear ? only : undefined);
  const size = (term: Value) => {
    if (term.of === 'named') return ownSize;
    if (term.of !== 'number') return 1;
    if (unit === undefined) throw new Unread(`${Math.abs(term.v)} needs a unit of its own here`);
    return unit;
  };
  return { v: sum(term => times(term.v, size(term))), of, unit };
}

// ---------- the grammar

class Parser {
  private at = 0;

  constructor(
    private tokens: Token[],
    private parameterValue: (name: string) => number,
    private own = MM,
  ) {}

  whole(): Value {
    if (!this.tokens.length) throw new Unread('Type a number');
    const value = this.sum();
    const rest = this.tokens[this.at];
    if (rest) throw new Unread(`"${rest.text}" is left over`);
    return value;
  }

  private take(...signs: string[]): string | undefined {
    const token = this.tokens[this.at];
    if (token?.kind !== 'sign' || !signs.includes(token.text)) return undefined;
    this.at++;
    return token.text;
  }

  private takeUnit(): Unit | undefined {
    const token = this.tokens[this.at];
    if (token?.kind !== 'unit') return undefined;
    this.at++;
    return token.unit;
  }

  private sum(): Value {
    const terms = [this.product()];
    for (let sign = this.take('+', '-'); sign; sign = this.take('+', '-')) {
      const next = this.product();
      terms.push(sign === '+' ? next : { ...next, v: -next.v });
    }
    return terms.length > 1 ? total(terms, this.own) : terms[0];
  }

  private product(): Value {
    let value = this.signed();
    const first = this.takeUnit();
    if (first) value = inUnit(value, first);
    for (let sign = this.take('*', '/'); sign; sign = this.take('*', '/')) {
      const combine = sign === '*' ? product : quotient;
      const next = this.signed();
      const unit = this.takeUnit();
      if (!unit) value = combine(value, next);
      // 1/2 in is half an inch.
      else if (value.of === 'number') value = inUnit(combine(value, next), unit);
      // Parameters are in millimetres: width/20mm is a count, and width/2 mm a length.
      else if (value.of === 'named' && sign === '/' && unit.factor === 1) value = combine(value, next);
      else value = combine(value, inUnit(next, unit));
    }
    return value;
  }

  private signed(): Value {
    const sign = this.take('+', '-');
    if (sign) {
      const value = this.signed();
      return sign === '-' ? { ...value, v: -value.v } : value;
    }
    const base = this.single();
    if (!this.take('**')) return base;
    const power = this.signed();
    if (!isPlain(base.of) || !isPlain(power.of)) throw new Unread('A power has no unit');
    return { v: base.v ** power.v, of: plainest(base, power) };
  }

  private single(): Value {
    if (this.take('(')) {
      const value = this.sum();
      if (!this.take(')')) throw new Unread('A bracket is open');
      return value;
    }
    const token = this.tokens[this.at++];
    if (token?.kind === 'number') return { v: Number(token.text) + this.fraction(token.text), of: 'number' };
    if (token?.kind === 'name') return { v: this.parameterValue(token.text), of: 'named' };
    throw new Unread(token ? `A value is missing before "${token.text}"` : 'A value is missing at the end');
  }

  /** The fraction that goes with a whole number: 12 1/2. */
  private fraction(whole: string): number {
    const [over, sign, under] = this.tokens.slice(this.at, this.at + 3);
    const digits = [whole, over?.text, under?.text].every(text => /^\d+$/.test(text ?? ''));
    if (!digits || !over.blank || sign.text !== '/' || !(Number(over.text) < Number(under.text))) return 0;
    this.at += 3;
    return Number(over.text) / Number(under.text);
  }
}
