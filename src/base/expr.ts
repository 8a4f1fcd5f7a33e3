// The one parser of typed numbers: arithmetic with a unit and with the names of user parameters.

/** User parameters by name; each is an expression of its own. */
export type NamedValues = Record<string, { expr: string }>;

export interface Evaluated {
  /** NaN when the text gives no number. */
  value: number;
  /** True when the text named neither a unit nor a parameter. */
  bare: boolean;
  /** True when the text named a parameter, and so has to be kept beside its value. */
  named: boolean;
}

/** Millimetres in one of each unit that may be typed. */
export const UNIT_MM: Record<string, number> = { mm: 1, cm: 10, m: 1000, in: 25.4, '"': 25.4, ft: 304.8 };
const TOKEN = /\s*(?:(\d+\.?\d*|\.\d+)|([A-Za-z_][A-Za-z0-9_]*|")|(\*\*|[-+*/()]))/y;

type Token = { kind: 'number' | 'name' | 'sign' | 'unit'; text: string };

/** Three inches are 76.2 mm, not 76.19999999999999. */
export const toMm = (value: number, factor: number): number =>
  factor === 1 ? value : Number((value * factor).toPrecision(14));

/** The number that the text stands for, or NaN; never throws. */
export const evalExpr = (text: unknown, names: NamedValues = {}): number => evaluate(text, names).value;

export function evaluate(text: unknown, names: NamedValues = {}): Evaluated {
  return read(text, names, new Map());
}

/** `known` holds what each parameter came to; one that is still being worked out is NaN there. */
function read(text: unknown, names: NamedValues, known: Map<string, number>): Evaluated {
  const none = { value: Number.NaN, bare: false, named: false };
  try {
    const tokens = split(String(text ?? '').replaceAll(',', '.'));
    let factor = 1;
    const last = tokens.at(-1);
    const bare = tokens.every(token => token.kind === 'number' || token.kind === 'sign');
    if (last?.kind === 'unit') {
      factor = UNIT_MM[last.text];
      tokens.pop();
    }
    const named = tokens.some(token => token.kind === 'name');
    const given = new Parser(tokens, name => parameter(name, names, known)).whole();
    const value = toMm(given, factor);
    return Number.isFinite(value) ? { value, bare, named } : none;
  } catch (error) {
    // A chain of names or brackets too deep for the stack is no number either.
    if (error instanceof SyntaxError || error instanceof RangeError) return none;
    throw error;
  }
}

/** The names that are no parameters, in a text and in the parameters that it names. */
export function unknownNames(text: unknown, names: NamedValues): string[] {
  const namesIn = (part: unknown): string[] => {
    try {
      return split(String(part).replaceAll(',', '.')).flatMap(token =>
        token.kind === 'name' ? token.text : [],
      );
    } catch {
      return []; // not an expression at all
    }
  };
  const met = new Set(namesIn(text));
  for (const name of met)
    if (Object.hasOwn(names, name)) for (const inner of namesIn(names[name].expr)) met.add(inner);
  return [...met].filter(name => !Object.hasOwn(names, name));
}

function parameter(name: string, names: NamedValues, known: Map<string, number>): number {
  if (!Object.hasOwn(names, name)) return Number.NaN;
  let value = known.get(name);
  if (value === undefined) {
    known.set(name, Number.NaN);
    value = read(names[name].expr, names, known).value;
    known.set(name, value);
  }
  return value;
}

function split(text: string): Token[] {
  const tokens: Token[] = [];
  TOKEN.lastIndex = 0;
  const end = text.trimEnd().length;
  while (TOKEN.lastIndex < end) {
    const match = TOKEN.exec(text);
    if (!match) throw new SyntaxError('Unknown character');
    const [all, number, name, sign] = match;
    if (number) tokens.push({ kind: 'number', text: number });
    else if (sign) tokens.push({ kind: 'sign', text: sign });
    else tokens.push({ kind: isUnit(name, tokens.at(-1), /^\s/.test(all)) ? 'unit' : 'name', text: name });
  }
  return tokens;
}

/** A unit stands behind a value; the same letters anywhere else are a parameter's name. */
function isUnit(name: string, before: Token | undefined, blank: boolean): boolean {
  if (!Object.hasOwn(UNIT_MM, name) || !before) return false;
  return before.kind === 'number' || before.text === ')' || (before.kind === 'name' && blank);
}

class Parser {
  private at = 0;

  constructor(
    private tokens: Token[],
    private parameterValue: (name: string) => number,
  ) {}

  whole(): number {
    const value = this.sum();
    if (this.at < this.tokens.length) throw new SyntaxError('Something is left over');
    return value;
  }

  private take(...signs: string[]): string | undefined {
    const token = this.tokens[this.at];
    if (token?.kind !== 'sign' || !signs.includes(token.text)) return undefined;
    this.at++;
    return token.text;
  }

  private sum(): number {
    let value = this.product();
    for (let sign = this.take('+', '-'); sign; sign = this.take('+', '-')) {
      const next = this.product();
      value = sign === '+' ? value + next : value - next;
    }
    return value;
  }

  private product(): number {
    let value = this.signed();
    for (let sign = this.take('*', '/'); sign; sign = this.take('*', '/')) {
      const next = this.signed();
      value = sign === '*' ? value * next : value / next;
    }
    return value;
  }

  private signed(): number {
    const sign = this.take('+', '-');
    if (sign) return sign === '-' ? -this.signed() : this.signed();
    const base = this.single();
    return this.take('**') ? base ** this.signed() : base;
  }

  private single(): number {
    let value: number;
    if (this.take('(')) {
      value = this.sum();
      if (!this.take(')')) throw new SyntaxError('A bracket is open');
    } else {
      const token = this.tokens[this.at++];
      if (token?.kind === 'number') value = Number(token.text);
      else if (token?.kind === 'name') value = this.parameterValue(token.text);
      else throw new SyntaxError('A value is missing');
    }
    // Inside a text only millimetres may be named (10mm + 5mm): a unit at its end covers all of it.
    const unit = this.tokens[this.at];
    if (unit?.kind === 'unit') {
      if (unit.text !== 'mm') throw new SyntaxError('A unit inside');
      this.at++;
    }
    return value;
  }
}
