// Which tag stands for which input, output and marker of an easyE4.
import { ANY_NAMES, type ControlProject, type TagNames } from '../controls';
import { easyMap } from '../plcconv/easy';

export interface LinkRow {
  tag: string;
  /** As the program sheet writes it: "M05". */
  op: string;
  n: number;
}

export interface LinkTable {
  names: TagNames;
  rows: Record<'I' | 'Q' | 'M', LinkRow[]>;
  maxM: number;
}

export function linkTable(project: ControlProject | null): LinkTable {
  const { map, names } = project ? easyMap(project) : { map: [], names: ANY_NAMES };
  const operands = [...map];
  const rowsOf = (kind: string) =>
    operands
      .flatMap(([tag, op]) => (op?.[0] === kind ? [{ tag, op, n: Number(op.slice(1)) }] : []))
      .sort((a, b) => a.n - b.n);
  const rows = { I: rowsOf('I'), Q: rowsOf('Q'), M: rowsOf('M') };
  return { names, rows, maxM: rows.M.at(-1)?.n ?? 0 };
}
