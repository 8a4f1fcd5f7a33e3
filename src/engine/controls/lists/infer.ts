// Which undeclared names of a text program are bits, and which are texts: told by how the program uses them.
import {
  type Expression,
  FUNCS,
  nodesOf,
  type RefNode,
  STR_RETURNS,
  type Statement,
  type StNode,
} from '../../plcst';
import { membersOf } from '../data/apply';
import type { DataDeclarations } from '../data/declarations';
import { hasMemory } from '../data/environment';
import { BOOL_MEMBERS, isBitNumber } from '../tags/refs';

const LOGIC = new Set(['AND', 'OR', 'XOR']);
const COMPARISONS = new Set(['=', '<>', '<', '>', '<=', '>=']);

const isPlain = (node: Expression | undefined): node is RefNode & { idx: null; mem: null } =>
  node?.k === 'ref' && !node.idx && node.mem === null;

/** Names that are calculated with, or given a number: NOT of these inverts their bits. */
function usedAsNumbers(nodes: StNode[]): string[] {
  const isNumber = (e: Expression): boolean =>
    e.k === 'num' ||
    e.k === 'neg' ||
    (e.k === 'call' && FUNCS.has(e.name)) ||
    (e.k === 'ref' && (e.mem === null ? !!e.idx : ['ACC', 'PRE', 'POS'].includes(e.mem))) ||
    (e.k === 'bin' && (LOGIC.has(e.op) ? isNumber(e.a) : !COMPARISONS.has(e.op)));
  const operands = nodes.flatMap((node): Expression[] => {
    if (node.k === 'set') return isNumber(node.e) ? [node.target] : [];
    if (node.k === 'bin')
      return !LOGIC.has(node.op) || isNumber(node.a) || isNumber(node.b) ? [node.a, node.b] : [];
    if (node.k === 'ref')
      return node.idx ? [node.idx] : isBitNumber(node.mem) ? [{ ...node, mem: null }] : [];
    return node.k === 'for' ? [node.v] : node.k === 'case' ? [node.sel] : node.k === 'neg' ? [node.a] : [];
  });
  return operands.filter(isPlain).map(ref => ref.name);
}

/** Adds to `bits`. `others` are the names known to be something else. */
export function inferBits(
  program: Statement[],
  data: DataDeclarations,
  bits: Set<string>,
  others: string[],
): void {
  const nodes = nodesOf(program);
  const numbers = new Set([...others, ...usedAsNumbers(nodes)]);
  const isBoolMember = (name: string, member: string) =>
    !!membersOf(data, name)?.some(({ n, t }) => n === member && t === 'BOOL');
  const isBit = (e: Expression): boolean => {
    if (e.k === 'ref')
      return e.mem === null
        ? !e.idx && bits.has(e.name)
        : BOOL_MEMBERS.has(e.mem.toLowerCase()) || isBoolMember(e.name, e.mem);
    if (e.k === 'not') return isBit(e.a) || (isPlain(e.a) && !numbers.has(e.a.name));
    if (e.k === 'bin') return COMPARISONS.has(e.op) || (LOGIC.has(e.op) && (isBit(e.a) || isBit(e.b)));
    return e.k === 'bool' || (e.k === 'call' && hasMemory(e.name));
  };
  const mark = (e: Expression | undefined): void => {
    if (isPlain(e)) bits.add(e.name);
    else if (e?.k === 'not') mark(e.a);
    else if (e?.k === 'bin' && LOGIC.has(e.op)) [e.a, e.b].forEach(mark);
  };
  // A bit learnt late in the text also counts for the assignments above it.
  for (let size = -1; size < bits.size; ) {
    size = bits.size;
    for (const node of nodes) {
      if (node.k === 'if') for (const arm of node.arms) mark(arm.cond);
      else if (node.k === 'while' || node.k === 'repeat') mark(node.cond);
      else if (node.k === 'set' && isPlain(node.target) && isBit(node.e)) [node.target, node.e].forEach(mark);
      else if (node.k === 'call') {
        if (hasMemory(node.name)) mark(node.args[1]);
        for (const pin of node.named ?? []) {
          const bound = 'e' in pin ? pin.e : pin.out;
          if (isPlain(bound) && isBoolMember(node.name, pin.n)) bits.add(bound.name);
        }
      }
    }
  }
}

/** Adds to `texts`. */
export function inferTexts(program: Statement[], texts: Set<string>): void {
  const isText = (e: Expression): boolean =>
    e.k === 'str' ||
    (e.k === 'call' && STR_RETURNS.has(e.name)) ||
    (e.k === 'bin' && e.op === '+' && (isText(e.a) || isText(e.b))) ||
    (isPlain(e) && texts.has(e.name));
  const nodes = nodesOf(program);
  for (const node of [...nodes, ...nodes])
    if (node.k === 'set' && isPlain(node.target) && isText(node.e)) texts.add(node.target.name);
}
