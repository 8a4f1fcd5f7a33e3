// One ladder rung as the line of mnemonics and brackets that program files hold.
import {
  type LadderDevice,
  type LadderSheet,
  lineNo,
  type Operand,
  presetOf,
  type RungCell,
} from '../controls';
import { cellsIn, keyOf, type RungGraph, rungGraph, type Series, sharedStart } from './conditions';
import { asName, contactTag, disturbs, isInverted, mnemonic, operandOrder } from './operands';

export interface RungContext {
  /** The name that the file gives the routine which a JSR calls. */
  routineName(name: string): string;
  /** The tag of a bit that exists in the file alone. */
  extraBit(name: string, unique: boolean): string;
  /** Hears of everything that will not do the same in a controller. */
  differs(what: string): void;
}

const ALONE: RungContext = { routineName: asName, extraBit: name => name, differs: () => undefined };

/** Written as the nearest instruction that the format has. */
const STAND_INS: Record<string, string> = {
  tp: 'TON',
  fls: 'TON',
  sqo: 'CTU',
  pid: 'PIDE',
  tgl: 'OTE',
  srcoil: 'OTE',
  fbc: 'OTE',
};

const call = (name: string, ...operands: (Operand | undefined)[]) =>
  `${name}(${operands.map(operand => String(operand ?? '') || '?').join(',')})`;
function operandOf(e: LadderDevice, field: string): Operand | undefined {
  if (field === '0') return 0;
  if (field === 'preset') return presetOf(e);
  const [name, index] = field.split('[');
  const value = e[name as 'a'];
  return index ? `${value || '?'}[0]` : value;
}

function instructionText(cell: RungCell, context: RungContext): string {
  const { e, T } = cell;
  const standIn = STAND_INS[e.type];
  if (standIn) context.differs(`${T.short} ${e.tag} is written as ${standIn}`);
  if (e.type === 'jsr') return call('JSR', context.routineName(e.routine ?? ''), 0);
  if (e.type === 'ss3') return `XIC(${context.extraBit(`${e.tag}_${e.pos ?? 'C'}`, false)})`;
  if (T.edge)
    return `${T.edge === 1 ? 'XIC' : 'XIO'}(${e.tag})ONS(${context.extraBit(`${asName(e.tag)}_${T.mn}`, true)})`;
  const name = standIn ?? T.mn ?? (T.kind === 'out' ? 'OTE' : isInverted(cell) ? 'XIO' : 'XIC');
  const fields = operandOrder(e.type);
  return fields ? call(name, ...fields.map(field => operandOf(e, field))) : `${name}(${contactTag(cell)})`;
}

interface Group {
  condition: Series | 'never';
  outs: RungCell[];
}

/** A controller works a rung off from left to right, instruction by instruction; the scan spreads power first. */
function checkOrder(shared: Series, groups: Group[], differs: (why: string) => void): void {
  const own = groups.map(({ condition }) =>
    condition === 'never' ? [] : cellsIn(condition.slice(shared.length)),
  );
  const all = [...cellsIn(shared), ...own.flat()];
  if (all.some((cell, i) => cell.e.type === 'ons' && all.indexOf(cell) < i))
    differs('its one-shot is written more than once');
  const late = all.find(cell => cell.T.edge && cell.c > 0 && all.some(other => other.right === cell.left));
  if (late) differs(`the edge contact ${late.e.tag} also fires when what stands before it closes`);
  groups.forEach((group, k) => {
    const out = group.outs.find(({ e }) =>
      own
        .slice(k + 1)
        .flat()
        .some(cell => disturbs(e, cell.e)),
    );
    if (out) differs(`a later branch sees what ${mnemonic(out.e)} has just written`);
  });
}

/** In the scan a one-shot remembers power that reaches its left side by any way, not only by what is written before it. */
function isFedAside(graph: RungGraph, series: Series, before: RungCell[] = []): boolean {
  return series.some((term, i) => {
    const sofar = [...before, ...cellsIn(series.slice(0, i))];
    if (Array.isArray(term)) return term.some(alternative => isFedAside(graph, alternative, sofar));
    const feed = term.e.type === 'ons' ? graph.conditionOf(term) : 'never';
    return feed !== 'never' && (feed === 'too wide' || cellsIn(feed).some(cell => !sofar.includes(cell)));
  });
}

export function rungText(sheet: LadderSheet, rows: number[], context = ALONE): string {
  const graph = rungGraph(sheet, rows);
  const differs = (why: string) => context.differs(`line ${lineNo(sheet, rows[0])}: ${why}`);
  const groups: Group[] = [];
  const key = (condition: Group['condition']) => (condition === 'never' ? condition : keyOf([condition]));
  for (const out of graph.outs) {
    const condition = graph.conditionOf(out);
    if (condition === 'too wide') {
      differs('it has too many branches and is left out');
      return 'NOP();';
    }
    // Only neighbours are grouped: outputs act in their order.
    const last = groups.at(-1);
    if (last && key(last.condition) === key(condition)) last.outs.push(out);
    else groups.push({ condition, outs: [out] });
  }
  if (!groups.length) {
    differs('it has no output, and is empty in the file. Complete it here or in the controller');
    return '[];';
  }
  const written = (series: Series): string =>
    series
      .map(term => (Array.isArray(term) ? `[${term.map(written)}]` : instructionText(term, context)))
      .join('');
  const reached = groups.flatMap(({ condition }) => (condition === 'never' ? [] : [condition]));
  const shared = reached.length ? reached[0].slice(0, sharedStart(reached)) : [];
  checkOrder(shared, groups, differs);
  if (reached.some(condition => isFedAside(graph, condition)))
    differs('its one-shot also gets power backwards, through another branch');
  const branches = groups.flatMap(({ condition, outs }) => {
    const own = condition === 'never' ? 'AFI()' : written(condition.slice(shared.length));
    return own ? [own + written(outs)] : outs.map(out => written([out]));
  });
  return `${written(shared)}${branches.length > 1 ? `[${branches}]` : branches[0]};`;
}
