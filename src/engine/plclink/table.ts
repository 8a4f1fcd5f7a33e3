// Which tag stands for which input, output and marker of an easyE4.
import type { ControlProject } from '../controls';
import { easyMap } from '../plcconv/easy';

export interface LinkRow {
  tag: string;
  /** As the program sheet writes it: "M05". */
  op: string;
  n: number;
}

export interface LinkTable {
  rows: Record<'I' | 'Q' | 'M', LinkRow[]>;
  maxM: number;
}

export function linkTable(project: ControlProject | null): LinkTable {
  const operands = project ? [...easyMap(project).map] : [];
  const rowsOf = (kind: string) =>
    operands
      .flatMap(([tag, op]) => (op?.[0] === kind ? [{ tag, op, n: Number(op.slice(1)) }] : []))
      .sort((a, b) => a.n - b.n);
  const rows = { I: rowsOf('I'), Q: rowsOf('Q'), M: rowsOf('M') };
  return { rows, maxM: rows.M.at(-1)?.n ?? 0 };
}
