// In a controller, a whole number divided by a whole number has no fraction: 2 / 8 * 100 is 0. Here it is 25.
import { type ControlProject, devicesOf, exprOf, sheetsOf, stProgram } from '../controls';
import { type Expression, nodesOf, type RefNode, type StNode } from '../plcst';

type IsReal = (tag: string) => boolean;

const SAME_KIND = ['ABS', 'MIN', 'MAX', 'LIMIT'];

/**
 * One real operand makes arithmetic real, so N * 2.5 is not whole while N * 2 is. TRUNC is whole
 * whatever it is given; the functions in SAME_KIND are whole only if all their arguments are.
 * Comparisons and other calls count as not whole.
 */
function isWhole(e: Expression, isReal: IsReal): boolean {
  const whole = (part: Expression) => isWhole(part, isReal);
  if (e.k === 'num') return Number.isInteger(e.v);
  if (e.k === 'ref') return !!e.idx || !isReal(e.mem === null ? e.name : `${e.name}.${e.mem}`);
  if (e.k === 'neg') return whole(e.a);
  if (e.k === 'bin') return ['+', '-', '*', '/', 'MOD'].includes(e.op) && whole(e.a) && whole(e.b);
  return e.k === 'call' && (e.name === 'TRUNC' || (SAME_KIND.includes(e.name) && e.args.every(whole)));
}

/** The first tag of each such division. One whose result is cut off here as well does the same. */
function cutIn(tree: StNode | StNode[], isReal: IsReal): RefNode[] {
  const nodes = nodesOf(tree);
  // Holds only the outermost node of what is assigned or truncated. With A = 7, N := A / 2 gives 3
  // on both sides and is passed over, but in N := A / 2 * 2 the division lies deeper and is
  // reported: 7 here, 6 there.
  const cutHere = new Set<StNode>(
    nodes.flatMap(node => {
      if (node.k === 'set') return isWhole(node.target, isReal) ? [node.e] : [];
      return node.k === 'call' && node.name === 'TRUNC' ? node.args : [];
    }),
  );
  return nodes.flatMap(node => {
    if (node.k !== 'bin' || node.op !== '/' || cutHere.has(node) || !isWhole(node, isReal)) return [];
    // The tag supplies the line number for the message, so a division of constants alone yields
    // nothing.
    return nodesOf(node).find(part => part.k === 'ref') ?? [];
  });
}

export function wholeDivisions(project: ControlProject, isReal: IsReal): string[] {
  const told = (where: string) =>
    `${where}: a whole number divided by a whole number has no fraction there (7 / 2 is 3). Multiply the first by 1.0`;
  /** The tree does not tell 1.0 from 1. */
  const hasReal = (text = '') => /\d\.\d/.test(text);
  const texts = sheetsOf(project, 'st').flatMap(sheet => {
    const [program, lines] = [stProgram(sheet), sheet.code.split('\n')];
    if (!program.ok || program.fb) return [];
    return cutIn(program.ast, isReal).flatMap(({ line }) =>
      hasReal(lines[line - 1]) ? [] : told(`${sheet.name}, line ${line}`),
    );
  });
  const formulas = devicesOf(project).flatMap(({ e, line }) => {
    const formula = e.type === 'cpt' && !hasReal(e.expr) ? exprOf(e.expr ?? '') : undefined;
    if (!formula?.ok) return [];
    const { ast } = formula;
    // A formula has no assignment node for cutIn to see, so dest is considered here. For a whole
    // dest only the two operands are searched, which spares the outermost division.
    const isCutHere = ast.k === 'bin' && ast.op === '/' && !isReal(String(e.dest));
    return cutIn(isCutHere ? [ast.a, ast.b] : ast, isReal).length ? told(`line ${line}`) : [];
  });
  return [...new Set([...texts, ...formulas])];
}
