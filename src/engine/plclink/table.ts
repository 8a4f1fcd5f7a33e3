// Which tag stands for which input, output and marker of an easyE4.
import { groupBy } from '../../base/maps';
import { ANY_NAMES, type ControlProject, type LadderDevice, type TagNames } from '../controls';
import { easyMap } from '../plcconv/easy';

export interface LinkRow {
  /** As the program sheet calls it: for one contact of a selector with its position. */
  tag: string;
  /** As the program sheet writes it: "M05". */
  op: string;
  n: number;
}

export interface LinkTable {
  names: TagNames;
  rows: Record<'I' | 'Q' | 'M', LinkRow[]>;
  maxM: number;
  /** The devices on the inputs. */
  inputs: { device: LadderDevice; n: number }[];
}

export function linkTable(project: ControlProject | null): LinkTable {
  const found = project ? easyMap(project) : undefined;
  const parts = found?.program.parts.all ?? [];
  // What is wired outside the controller has an operand on the program sheet, but nothing is connected to it.
  const strange = new Set(parts.flatMap(part => (found!.program.knows(part) ? [] : part.name)));
  const operands = [...(found?.map ?? [])].filter(([tag]) => !strange.has(tag));
  const rowsOf = (kind: string) =>
    operands
      .flatMap(([tag, op]) => (op?.[0] === kind ? [{ tag, op, n: Number(op.slice(1)) }] : []))
      .sort((a, b) => a.n - b.n);
  const rows = { I: rowsOf('I'), Q: rowsOf('Q'), M: rowsOf('M') };
  const devices = new Map(parts.map(({ name, device }) => [name, device]));
  const inputs = rows.I.flatMap(({ tag, n }) => {
    const device = devices.get(tag);
    return device ? [{ device, n }] : [];
  });
  return { names: found?.names ?? ANY_NAMES, rows, maxM: rows.M.at(-1)?.n ?? 0, inputs };
}

/** The position of a selector: that of the contact that is closed, or the one that has no contact. */
function positionOf(contacts: { device: LadderDevice; on: boolean }[]): number {
  const at = ({ device }: (typeof contacts)[number]) => 'LCR'.indexOf(device.pos ?? 'C');
  const closed = contacts.find(({ on }) => on);
  return closed ? at(closed) : ([1, 0, 2].find(position => !contacts.some(one => at(one) === position)) ?? 1);
}

/** What the controller's inputs tell of the devices on them, as the simulator keeps it. */
export function inputStates(
  { inputs }: LinkTable,
  isOn: (n: number) => boolean | undefined,
): Map<string, boolean | number> {
  const known = inputs.flatMap(({ device, n }) => {
    const on = isOn(n);
    return on === undefined ? [] : [{ device, on }];
  });
  return new Map(
    [...groupBy(known, ({ device }) => device.tag)].map(([tag, all]) => [
      tag,
      all[0].device.type === 'ss3' ? positionOf(all) : all[0].on,
    ]),
  );
}
