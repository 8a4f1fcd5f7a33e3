// The value of an expression, and the writing of a value to a tag.
import { FUNCS, STRFUNCS } from './functions';
import {
  type CallNode,
  type Expression,
  type Operator,
  type RefNode,
  STError,
  type TagEnv,
  type Value,
} from './tree';
import { clip, numberOf, textForm, truth } from './values';

export function refText({ name, idx, mem }: RefNode, env: TagEnv): string {
  const element = idx ? `${name}[${Math.trunc(numberOf(evalNode(idx, env)))}]` : name;
  return mem === null ? element : `${element}.${mem}`;
}

function read(ref: string, env: TagEnv): Value {
  if (env.isStr?.(ref)) return env.str!(ref);
  return env.isBit(ref) ? env.bit(ref) : env.num(ref);
}

export function evalNode(node: Expression, env: TagEnv): Value {
  switch (node.k) {
    case 'ref':
      return read(refText(node, env), env);
    case 'call':
      return call(node, env);
    case 'neg':
      return -numberOf(evalNode(node.a, env));
    case 'not': {
      const a = evalNode(node.a, env);
      return typeof a === 'boolean' ? !a : ~numberOf(a);
    }
    case 'bin': {
      const a = evalNode(node.a, env);
      if (typeof a === 'boolean' && node.op === 'AND') return a && truth(evalNode(node.b, env));
      if (typeof a === 'boolean' && node.op === 'OR') return a || truth(evalNode(node.b, env));
      return operate(node.op, a, evalNode(node.b, env));
    }
    default:
      return node.v;
  }
}

function compare<T>(op: Operator, a: T, b: T): boolean | undefined {
  switch (op) {
    case '=':
      return a === b;
    case '<>':
      return a !== b;
    case '<':
      return a < b;
    case '>':
      return a > b;
    case '<=':
      return a <= b;
    case '>=':
      return a >= b;
  }
}

function operate(op: Operator, left: Value, right: Value): Value {
  if (typeof left === 'string' || typeof right === 'string') {
    const [a, b] = [textForm(left), textForm(right)];
    const result = op === '+' ? clip(a + b) : compare(op, a, b);
    if (result !== undefined) return result;
  }
  const a = numberOf(left);
  const b = numberOf(right);
  switch (op) {
    case '+':
      return a + b;
    case '-':
      return a - b;
    case '*':
      return a * b;
    case '/':
      return b ? a / b : 0;
    case 'MOD':
      return b ? a % b : 0;
    case '**':
      return a ** b;
    case 'AND':
      return a & b;
    case 'OR':
      return a | b;
    case 'XOR':
      return typeof left === 'boolean' || typeof right === 'boolean' ? truth(left) !== truth(right) : a ^ b;
    default:
      return compare(op, a, b)!;
  }
}

function call({ name, args, named, line }: CallNode, env: TagEnv): Value {
  if (env.fbCall && (named || !args.length)) {
    const pins = (named ?? []).map(pin =>
      'e' in pin ? { n: pin.n, v: evalNode(pin.e, env) } : { n: pin.n, out: refText(pin.out, env) },
    );
    const result = env.fbCall(name, pins, line);
    if (result !== undefined) return result;
  }
  const ofNumbers = FUNCS.get(name);
  if (ofNumbers) return ofNumbers(...args.map(arg => numberOf(evalNode(arg, env))));
  const ofTexts = STRFUNCS.get(name);
  if (ofTexts) return ofTexts(...args.map(arg => evalNode(arg, env)));
  const result = env.call?.(
    name,
    args.map(arg => {
      if (arg.k !== 'ref') return { v: evalNode(arg, env) };
      const ref = refText(arg, env);
      return { v: read(ref, env), ref };
    }),
  );
  if (result === undefined) throw new STError(`There is no function called ${name}`, line);
  return result;
}

/** A formula that fails is worth 0: its callers have nobody to tell in the middle of a scan. */
export function evalExpr(node: Expression, env: TagEnv): number {
  try {
    return numberOf(evalNode(node, env));
  } catch {
    return 0;
  }
}

export function assign(target: RefNode, value: Value, env: TagEnv): void {
  const ref = refText(target, env);
  if (env.setStr && (typeof value === 'string' || env.isStr?.(ref))) env.setStr(ref, clip(textForm(value)));
  else if (!env.isNumber?.(ref) && (typeof value === 'boolean' || env.isBit(ref)))
    env.setBit(ref, numberOf(value) !== 0);
  else env.setNum(ref, numberOf(value));
}
