// The syntax tree of Structured Text, and the environment that a tree runs against.

export type Value = number | boolean | string;
export type Operator =
  'OR' | 'XOR' | 'AND' | '=' | '<>' | '<=' | '>=' | '<' | '>' | '+' | '-' | '*' | '/' | 'MOD' | '**';

export interface RefNode {
  k: 'ref';
  name: string;
  idx: Expression | null;
  mem: string | null;
  line: number;
}
/** An input pin (`:=`) or an output pin (`=>`). */
export type Pin = { n: string; e: Expression } | { n: string; out: RefNode };
export interface CallNode {
  k: 'call';
  name: string;
  args: Expression[];
  named: Pin[] | null;
  line: number;
}

export type Expression =
  | { k: 'num'; v: number }
  | { k: 'str'; v: string }
  | { k: 'bool'; v: boolean }
  | RefNode
  | CallNode
  | { k: 'neg' | 'not'; a: Expression }
  | { k: 'bin'; op: Operator; a: Expression; b: Expression };

export type Statement = { line: number } & (
  | { k: 'set'; target: RefNode; e: Expression }
  | { k: 'do'; call: CallNode }
  | { k: 'if'; arms: { cond: Expression; body: Statement[] }[]; els: Statement[] | null }
  | {
      k: 'case';
      sel: Expression;
      arms: { vals: [number, number][]; body: Statement[] }[];
      els: Statement[] | null;
    }
  | { k: 'for'; v: RefNode; from: Expression; to: Expression; by: Expression; body: Statement[] }
  | { k: 'while' | 'repeat'; cond: Expression; body: Statement[] }
  | { k: 'exit' | 'return' }
);

export type StNode = Expression | Statement;

export interface StFailure {
  ok: false;
  error: string;
  line: number;
}
export type StParseResult<Tree> = { ok: true; ast: Tree } | StFailure;
export type StRunResult = { ok: true; steps: number } | StFailure;

export class STError extends Error {
  line: number;

  constructor(message: string, line: number) {
    super(message);
    this.line = line;
  }
}

/** `line` is for errors that bring none of their own. */
export const failureOf = (error: unknown, line: number): StFailure => ({
  ok: false,
  error: (error as Error).message,
  line: error instanceof STError ? error.line : line,
});

export type PinValue = { n: string; v: Value } | { n: string; out: string };
export interface CallArgument {
  v: Value;
  ref?: string;
}

/** Every `ref` is a reference text whose index has been worked out. */
export interface TagEnv {
  num(ref: string): number;
  bit(ref: string): boolean;
  isBit(ref: string): boolean;
  setNum(ref: string, value: number): void;
  setBit(ref: string, on: boolean): void;
  isStr?(ref: string): boolean;
  str?(ref: string): string;
  setStr?(ref: string, text: string): void;
  isNumber?(ref: string): boolean;
  /** Undefined when the name is no function block instance. */
  fbCall?(name: string, pins: PinValue[], line: number): Value | undefined;
  /** Timers, counters and edges; undefined for a name it does not know. */
  call?(name: string, args: CallArgument[]): Value | undefined;
}
