// Tokens to a tree, by recursive descent. The first mistake ends the parse.
import { type Token, tokenize } from './tokens';
import {
  type CallNode,
  type Expression,
  failureOf,
  type Operator,
  type Pin,
  type RefNode,
  STError,
  type Statement,
  type StParseResult,
} from './tree';

// Both bound the height of a tree, which is walked by recursion.
const MAX_NESTING = 200;
const MAX_OPERATORS = 1500;

class Parser {
  k: Token[];
  i = 0;
  private depth = 0;
  private operators = 0;

  constructor(text: string) {
    this.k = tokenize(text);
  }

  get cur(): Token {
    return this.k[this.i];
  }

  is(t: Token['t'], v?: string): boolean {
    return this.cur.t === t && (v === undefined || this.cur.v === v);
  }

  eat(t: Token['t'], v?: string): Token | null {
    return this.is(t, v) ? this.k[this.i++] : null;
  }

  need(t: Token['t'], v?: string, what = t === 'op' ? `"${v}"` : v): Token {
    const token = this.eat(t, v);
    if (token) return token;
    return this.fail(
      `Expected ${what} here${this.is('end') ? ' (the program ended)' : `, not "${this.cur.v}"`}`,
    );
  }

  fail(message: string): never {
    throw new STError(message, this.cur.line);
  }

  private nested<T>(read: () => T): T {
    if (++this.depth > MAX_NESTING) this.fail(`This is nested more than ${MAX_NESTING} levels deep`);
    const node = read();
    this.depth--;
    return node;
  }

  private follows(v: string): boolean {
    const next = this.k[this.i + 1];
    return this.is('id') && next.t === 'op' && next.v === v;
  }

  private leftToRight(ops: Operator[], operand: () => Expression): Expression {
    let a = operand();
    while (!this.is('str') && ops.includes(this.cur.v as Operator)) {
      if (++this.operators > MAX_OPERATORS)
        this.fail('This formula is too long: split it into several lines');
      const op = this.k[this.i++].v as Operator;
      a = { k: 'bin', op, a, b: operand() };
    }
    return a;
  }

  expr(): Expression {
    return this.nested(() => this.orx());
  }

  orx(): Expression {
    return this.leftToRight(['OR'], () => this.xorx());
  }

  xorx(): Expression {
    return this.leftToRight(['XOR'], () => this.andx());
  }

  andx(): Expression {
    return this.leftToRight(['AND'], () => this.cmp());
  }

  cmp(): Expression {
    return this.leftToRight(['=', '<>', '<=', '>=', '<', '>'], () => this.add());
  }

  add(): Expression {
    return this.leftToRight(['+', '-'], () => this.mul());
  }

  mul(): Expression {
    return this.leftToRight(['*', '/', 'MOD'], () => this.pow());
  }

  pow(): Expression {
    const a = this.unary();
    return this.eat('op', '**') ? { k: 'bin', op: '**', a, b: this.nested(() => this.pow()) } : a;
  }

  unary(): Expression {
    const operand = () => this.nested(() => this.unary());
    if (this.eat('op', '-')) return { k: 'neg', a: operand() };
    if (this.eat('kw', 'NOT')) return { k: 'not', a: operand() };
    return this.eat('op', '+') ? operand() : this.atom();
  }

  atom(): Expression {
    const token = this.cur;
    if (this.eat('num')) return { k: 'num', v: token.v as number };
    if (this.eat('str')) return { k: 'str', v: token.v as string };
    if (this.eat('kw', 'TRUE') || this.eat('kw', 'FALSE')) return { k: 'bool', v: token.v === 'TRUE' };
    if (this.follows('(')) return this.call();
    if (this.eat('id')) return this.ref(token);
    if (!this.eat('op', '('))
      this.fail(this.is('end') ? 'Something is missing at the end' : `"${token.v}" does not belong here`);
    const inner = this.expr();
    this.need('op', ')');
    return inner;
  }

  private call(): CallNode {
    const { v, line } = this.cur;
    this.i += 2;
    const args: Expression[] = [];
    const named: Pin[] = [];
    if (!this.is('op', ')')) {
      do {
        const [n, isOut] = [String(this.cur.v), this.follows('=>')];
        if (isOut || this.follows(':=')) {
          this.i += 2;
          named.push(isOut ? { n, out: this.tag() } : { n, e: this.expr() });
        } else args.push(this.expr());
      } while (this.eat('op', ','));
    }
    this.need('op', ')');
    return { k: 'call', name: String(v), args, named: named.length ? named : null, line };
  }

  private tag(): RefNode {
    return this.ref(this.need('id', undefined, 'a tag'));
  }

  /** The name has been taken already. */
  ref(name: Token): RefNode {
    const node: RefNode = { k: 'ref', name: String(name.v), idx: null, mem: null, line: name.line };
    if (this.eat('op', '[')) {
      node.idx = this.expr();
      this.need('op', ']');
    }
    if (this.eat('op', '.'))
      node.mem = String((this.eat('num') ?? this.eat('kw') ?? this.need('id', undefined, 'a member')).v);
    return node;
  }

  block(...ends: string[]): Statement[] {
    return this.statements(() => ends.some(end => this.is('kw', end)));
  }

  private statements(over: () => boolean): Statement[] {
    const list: Statement[] = [];
    while (!this.is('end') && !over()) {
      const statement = this.nested(() => this.stmt());
      if (statement) list.push(statement);
    }
    return list;
  }

  private blockUpTo(end: string): Statement[] {
    const body = this.block(end);
    this.need('kw', end);
    return body;
  }

  private exprUpTo(end: string): Expression {
    const node = this.expr();
    this.need('kw', end);
    return node;
  }

  /** Null for a lone ";", which is also how the optional one after END_IF and its like is passed. */
  stmt(): Statement | null {
    const { line, v } = this.cur;
    this.operators = 0;
    if (this.eat('op', ';')) return null;
    if (this.eat('kw', 'IF')) return this.ifStatement(line);
    if (this.eat('kw', 'CASE')) return this.caseStatement(line);
    if (this.eat('kw', 'FOR')) return this.forStatement(line);
    if (this.eat('kw', 'WHILE'))
      return { k: 'while', line, cond: this.exprUpTo('DO'), body: this.blockUpTo('END_WHILE') };
    if (this.eat('kw', 'REPEAT')) {
      const [body, cond] = [this.blockUpTo('UNTIL'), this.expr()];
      this.eat('op', ';');
      this.need('kw', 'END_REPEAT');
      return { k: 'repeat', line, cond, body };
    }
    if (this.eat('kw', 'EXIT')) return { k: 'exit', line };
    if (this.eat('kw', 'RETURN')) return { k: 'return', line };
    if (!this.is('id')) this.fail(`A line cannot start with "${v}"`);
    if (this.follows('(')) {
      const call = this.call();
      this.need('op', ';');
      return { k: 'do', line, call };
    }
    const target = this.tag();
    this.need('op', ':=');
    const e = this.expr();
    this.need('op', ';', '";" at the end of the line');
    return { k: 'set', line, target, e };
  }

  private elseUpTo(end: string): Statement[] | null {
    const els = this.eat('kw', 'ELSE') && this.block(end);
    this.need('kw', end);
    return els;
  }

  private ifStatement(line: number): Statement {
    const arms = [];
    do arms.push({ cond: this.exprUpTo('THEN'), body: this.block('ELSIF', 'ELSE', 'END_IF') });
    while (this.eat('kw', 'ELSIF'));
    return { k: 'if', line, arms, els: this.elseUpTo('END_IF') };
  }

  private caseStatement(line: number): Statement {
    const sel = this.exprUpTo('OF');
    const over = () => this.is('end') || this.is('kw', 'END_CASE') || this.is('kw', 'ELSE');
    const label = () => (this.eat('op', '-') ? -1 : 1) * Number(this.need('num', undefined, 'a number').v);
    const arms = [];
    while (!over()) {
      const vals: [number, number][] = [];
      do {
        const low = label();
        vals.push([low, this.eat('op', '.') && this.need('op', '.') ? label() : low]);
      } while (this.eat('op', ','));
      this.need('op', ':');
      arms.push({ vals, body: this.statements(() => over() || this.caseLabelAhead()) });
    }
    return { k: 'case', line, sel, arms, els: this.elseUpTo('END_CASE') };
  }

  caseLabelAhead(): boolean {
    const isOp = (at: number, ops: string[]) => this.k[at].t === 'op' && ops.includes(String(this.k[at].v));
    let at = this.i + Number(this.is('op', '-'));
    if (this.k[at].t !== 'num') return false;
    while (this.k[at].t === 'num' || isOp(at, [',', '.', '-'])) at++;
    return isOp(at, [':']);
  }

  private forStatement(line: number): Statement {
    const v = this.tag();
    this.need('op', ':=');
    const [from, to] = [this.exprUpTo('TO'), this.expr()];
    const by: Expression = this.eat('kw', 'BY') ? this.expr() : { k: 'num', v: 1 };
    this.need('kw', 'DO');
    return { k: 'for', line, v, from, to, by, body: this.blockUpTo('END_FOR') };
  }
}

function parse<Tree>(text: unknown, read: (parser: Parser) => Tree): StParseResult<Tree> {
  try {
    const parser = new Parser(String(text ?? ''));
    const ast = read(parser);
    if (!parser.is('end')) parser.fail(`"${parser.cur.v}" does not belong here`);
    return { ok: true, ast };
  } catch (error) {
    return failureOf(error, 1);
  }
}

export const parseExpr = (text: unknown): StParseResult<Expression> => parse(text, parser => parser.expr());
export const parseST = (text: unknown): StParseResult<Statement[]> => parse(text, parser => parser.block());

/** A parser that reads each text once; it forgets them all when it holds more than `most`. */
export function remembering<Result>(read: (text: string) => Result, most: number): (text: string) => Result {
  const known = new Map<string, Result>();
  return text => {
    let result = known.get(text);
    if (result === undefined) {
      if (known.size > most) known.clear();
      known.set(text, (result = read(text)));
    }
    return result;
  };
}
