// A ladder sheet as Structured Text that does the same in every scan. What has no such form is named.
import {
  type ControlProject,
  cellKey,
  exprOf,
  type LadderDevice,
  type LadderSheet,
  ladders,
  lineNo,
  type Operand,
  parseRef,
  presetOf,
  type Rung,
  type RungCell,
  wiringOf,
} from '../controls';
import { cellsIn, graphOf, type Series } from './conditions';
import {
  contactTag,
  disturbs,
  heading,
  isInverted,
  isTextName,
  mnemonic,
  namesIn,
  numberTest,
  oneLine,
} from './operands';

export interface ConversionResult {
  text: string;
  /** What was left to do by hand. */
  missed: string[];
}

const CMP: Record<string, string> = { equ: '=', neq: '<>', les: '<', grt: '>', leq: '<=', geq: '>=' };
const MATH: Record<string, string> = {
  add: '+',
  sub: '-',
  mul: '*',
  mod: 'MOD',
  band: 'AND',
  bor: 'OR',
  bxor: 'XOR',
};

const operand = (value: Operand | undefined) => String(value ?? '') || '0';

function limitTest(e: LadderDevice): string {
  const [low, x, high] = [e.low, e.a, e.high].map(operand);
  const [inside, wrapped] = [`${low} <= ${x} AND ${x} <= ${high}`, `${x} >= ${low} OR ${x} <= ${high}`];
  if (parseRef(low) || parseRef(high)) return `((${inside}) OR (${low} > ${high} AND (${wrapped})))`;
  return `(${Number(low) <= Number(high) ? inside : wrapped})`;
}

/** The ladder divides two whole numbers without a fraction. */
function quotient(a: string, b: string): string {
  if ([a, b].some(x => !parseRef(x) && !Number.isInteger(Number(x)))) return `${a} / ${b}`;
  const whole = [a, b]
    .filter(parseRef)
    .map(x => `${x} = TRUNC(${x})`)
    .join(' AND ');
  return whole ? `SEL(${whole}, ${a} / ${b}, TRUNC(${a} / ${b}))` : `TRUNC(${a} / ${b})`;
}

function resultOf(e: LadderDevice): string | undefined {
  const [a, b] = [operand(e.a), operand(e.b)];
  switch (e.type) {
    case 'div':
      return quotient(a, b);
    case 'mov':
      return a;
    case 'clr':
      return '0';
    case 'neg':
      return `-${a}`;
    case 'abs':
      return `ABS(${a})`;
    case 'sqr':
      return `SQRT(${a})`;
    case 'cpt':
      return exprOf(operand(e.expr)).ok && !e.expr?.includes('//') ? operand(e.expr) : undefined;
    default:
      return MATH[e.type] && `${a} ${MATH[e.type]} ${b}`;
  }
}

class Writer {
  lines: string[] = [];
  missed = new Set<string>();
  private sheet: LadderSheet;
  private earlier: LadderSheet[];
  private holdsNumber: (tag: string) => boolean;

  constructor(project: ControlProject, sheet: LadderSheet) {
    this.sheet = sheet;
    this.earlier = ladders(project).slice(0, Math.max(0, ladders(project).indexOf(sheet)));
    this.holdsNumber = numberTest(project);
  }

  /** The name of a cell's edge memory. Its twin on another sheet must not share it. */
  private memory({ e, r, c }: RungCell, mark: string): string {
    const twin = this.earlier.some(sheet => sheet.cells[cellKey(r, c)]?.tag === e.tag);
    return `${e.tag.replace(/\W/g, '_')}_${mark}${twin ? `_S${this.earlier.length + 1}` : ''}`;
  }

  private edge(cell: RungCell): string {
    return this.memory(cell, `${cell.T.edge === 1 ? 'RE' : 'FE'}${cell.r}_${cell.c}`);
  }

  private bit(tag: string, inverted: boolean): string {
    if (this.holdsNumber(tag)) return `(${tag} ${inverted ? '=' : '<>'} 0)`;
    return inverted ? `NOT ${tag}` : tag;
  }

  private term(cell: RungCell): string | null {
    const { e, T } = cell;
    if (T.box === 'cmp') return `(${operand(e.a)} ${CMP[e.type]} ${operand(e.b)})`;
    if (T.box === 'lim') return limitTest(e);
    if (!e.tag || T.box || e.type === 'ons' || e.type === 'ss3') return null;
    return T.edge ? `${this.edge(cell)}_Q` : this.bit(contactTag(cell), isInverted(cell));
  }

  private condition(series: Series): string {
    const alternative = (terms: Series) =>
      terms.length > 1 ? `(${this.condition(terms)})` : this.condition(terms);
    return (
      series
        .map(term => (Array.isArray(term) ? `(${term.map(alternative).join(' OR ')})` : this.term(term)))
        .join(' AND ') || 'TRUE'
    );
  }

  private statement(cell: RungCell, condition: string): string {
    const { e, T } = cell;
    const guarded = (statement: string) =>
      condition === 'TRUE' ? statement : `IF ${condition} THEN ${statement} END_IF;`;
    const value = resultOf(e);
    if (value) return parseRef(e.dest) ? guarded(`${e.dest} := ${value};`) : '';
    if ((T.box === 'timer' || T.box === 'counter') && e.type !== 'fls')
      return e.tag && `${T.mn}(${e.tag}, ${condition}, ${presetOf(e)});`;
    if (T.box || e.type === 'mcr' || e.type === 'srcoil') {
      this.missed.add(mnemonic(e));
      return `(* ${mnemonic(e)}${e.tag && ` ${e.tag}`} is not converted: write this one by hand *)`;
    }
    if (!e.tag) return '';
    if (e.type === 'otl' || e.type === 'otu')
      return guarded(`${e.tag} := ${e.type === 'otl' ? 'TRUE' : 'FALSE'};`);
    if (e.type === 'res') return guarded(`RES(${e.tag});`);
    if (e.type === 'tgl')
      return `IF R_TRIG(${this.memory(cell, `TG${cell.r}`)}, ${condition}) THEN ${e.tag} := ${this.bit(e.tag, true)}; END_IF;`;
    return `${e.tag} := ${condition};`;
  }

  rung({ rows, ins, outs }: Rung, rail: number): void {
    const { lines, sheet } = this;
    const comment = oneLine(rows.map(r => sheet.comments?.[r] ?? '').join(' '));
    lines.push('', `// line ${lineNo(sheet, rows[0])}${comment && `: ${comment}`}`);
    // An edge is sampled in every scan, whatever stands before it. F_TRIG is the call that, like the
    // contact, sees no edge in its first reading.
    for (const cell of ins.filter(({ e, T }) => T.edge && isTextName(e.tag))) {
      lines.push(
        `${this.edge(cell)}_Q := F_TRIG(${this.edge(cell)}, ${this.bit(cell.e.tag, cell.T.edge === 1)});`,
      );
    }
    const graph = graphOf(ins, outs, rail);
    const statements = outs.map((out, k) => {
      const [found, line] = [graph.conditionOf(out), lineNo(sheet, out.r)];
      const cells = typeof found === 'string' ? [] : cellsIn(found);
      const odd = [...cells, out].flatMap(({ e }) => namesIn(e)).find(name => !isTextName(name));
      if (odd) {
        this.missed.add(odd);
        return `// line ${line}: ${oneLine(odd)} cannot be a name in Structured Text. Rename it, or write this rung by hand.`;
      }
      if (found === 'never') return this.statement(out, 'FALSE');
      if (found === 'too wide') {
        this.missed.add(`line ${line}`);
        return `(* line ${line}: this rung has too many branches. Write it by hand. *)`;
      }
      const formless = cells.findLast(cell => !this.term(cell));
      if (formless) {
        this.missed.add(mnemonic(formless.e));
        return `(* line ${line}: this rung uses ${mnemonic(formless.e)}, which has no direct Structured Text form. Write it by hand. *)`;
      }
      if (!outs.slice(0, k).some(before => cells.some(cell => disturbs(before.e, cell.e))))
        return this.statement(out, this.condition(found));
      // Power has spread before the first output acts.
      lines.push(`RUNG_${line} := ${this.condition(found)};`);
      return this.statement(out, `RUNG_${line}`);
    });
    lines.push(...statements.filter(Boolean));
  }
}

export function ladderToST(project: ControlProject, sheet: LadderSheet): ConversionResult {
  const writer = new Writer(project, sheet);
  const { rungs, rail } = wiringOf(sheet);
  for (const rung of rungs) if (rung.outs.length) writer.rung(rung, rail);
  const first = heading(sheet.name, `ladder lines ${sheet.start} to ${sheet.start + sheet.rows - 1}`);
  return { text: `${[first, ...writer.lines].join('\n')}\n`, missed: [...writer.missed] };
}
