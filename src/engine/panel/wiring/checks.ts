// Where the ladder asks for something that no panel can give it: a shared address, a contact that nobody wired,
// a line without a load.
import { groupBy } from '../../../base/maps';
import {
  COLS,
  cellKey,
  type ControlProject,
  isOfOtherKind,
  type LadderSheet,
  ladders,
  lineNo,
  type Part,
  type Program,
  type Rung,
  typeOf,
  unreached,
  wiringOf,
} from '../../controls';

export interface WiringIssue {
  msg: string;
  sheet?: string;
  r?: number;
  /** The line may only be half drawn yet. */
  unfinished?: boolean;
}

const onLine = (sheet: LadderSheet, r: number, words: string): WiringIssue => ({
  msg: `Line ${lineNo(sheet, r)}: ${words}`,
  sheet: sheet.id,
  r,
});
const isOutput = ({ type }: { type: string }) => typeOf(type).kind === 'out';

/** The net that feeds an output; and where contacts in a row lead there, those. */
function feedOf({ cells: [{ sheet, r, c }] }: Part): { net: string; contacts?: string } {
  const rung = wiringOf(sheet).rungs.find(({ rows }) => rows.includes(r));
  const contacts = rung?.ins.map(({ e }) => `${e.type} ${e.tag} ${e.pos ?? ''}`.trim()).sort();
  return {
    net: `${sheet.id} ${rung?.cells.find(cell => cell.r === r && cell.c === c)?.left}`,
    ...(rung?.rows.length === 1 && { contacts: contacts!.join() }),
  };
}

/** Whether outputs are always on together: fed by one wire, by the same contacts, or by a contact of the other. */
function areOne(parts: Part[]): boolean {
  const coils = parts.map(({ cells }) => cells.filter(({ e }) => isOutput(e)).length);
  if (parts.some(({ dir }) => dir === 'IN') || coils.some(count => count !== 1)) return false;
  const feeds = parts.map(feedOf);
  return parts.some(({ device }, i) => {
    const { net, contacts } = feeds[i];
    const isAlike = (feed: (typeof feeds)[number]) =>
      feed.net === net ||
      (feed.contacts !== undefined && [contacts, `no ${device.tag}`].includes(feed.contacts));
    return feeds.every(isAlike);
  });
}

/** Two parts on one point of the controller are one to it; and one part has one point. */
function addressIssues({ parts, drives, wires }: Program): string[] {
  const shared = [...groupBy(parts.points, ({ addr }) => addr)].flatMap(([addr, all]) => {
    const names = all.map(({ name }) => name).join(' and ');
    return all.length < 2 || areOne(all)
      ? []
      : `${addr} is the address of ${names}: the controller cannot tell them apart`;
  });
  const own = parts.points.flatMap(part => {
    const { name, dir, device, addr, cells } = part;
    const typed = [...new Set(cells.flatMap(({ e }) => e.addr || []))];
    const isRead = dir === 'IN' && !!typeOf(device.type).contact;
    const hasCoil =
      wires(device.tag) || parts.points.some(one => one.dir === 'OUT' && one.device.tag === device.tag);
    return [
      typed.length > 1 && `${name} has ${typed.join(' and ')}: only ${addr} is wired. Give it one address`,
      isOfOtherKind(part) &&
        `${name} has the address ${addr}, which is an ${dir === 'IN' ? 'output' : 'input'}`,
      isRead &&
        !hasCoil &&
        drives(device.tag) &&
        `${device.tag} is a relay of the PLC program, and has no contact to wire to ${addr}. Give its coil an output address`,
    ].filter(said => said !== false);
  });
  return [...shared, ...own];
}

function workedTwice(project: ControlProject, { parts, rungs, wires }: Program): WiringIssue[] {
  const outputs = ladders(project).flatMap(sheet =>
    wiringOf(sheet).rungs.flatMap(rung =>
      rungs.has(rung) ? rung.outs.map(({ e, r }) => ({ sheet, r, e })) : [],
    ),
  );
  const both = parts.points.length ? outputs.filter(({ e }) => e.tag && wires(e.tag)) : [];
  return [...groupBy(both, ({ e }) => e.tag)].map(([tag, [{ sheet, r }]]) =>
    onLine(sheet, r, `${tag} is worked by the PLC program and by a wired line: neither knows of the other`),
  );
}

/** A line that ends at the right rail without a load joins the rails as soon as its contacts close. */
function lineIssues(
  { railL, railR }: ControlProject,
  sheet: LadderSheet,
  isWired: boolean,
  rung: Rung,
): WiringIssue[] {
  const { spans, rail } = wiringOf(sheet);
  const dead = unreached(rung, rail).map(({ r, e, T }) =>
    onLine(sheet, r, `nothing leads from ${railL} to ${e.tag || T.short}, so it stays off`),
  );
  const open = rung.rows.find(r => {
    const last = sheet.cells[cellKey(r, COLS - 1)];
    return spans[r]?.hi === COLS && (!last || !isOutput(last));
  });
  const device = rung.cells.findLast(({ r }) => r === open);
  if (!isWired || open === undefined || !device) return dead;
  const name = device.e.tag || device.T.short;
  const words = `there is no load behind ${name}, so it joins ${railL} to ${railR}`;
  return [...dead, { ...onLine(sheet, open, words), unfinished: true }];
}

/** What the drawing of a panel cannot show, because the panel would be another one. */
export const programIssues = (project: ControlProject, program: Program): WiringIssue[] => [
  ...addressIssues(program).map(msg => ({ msg })),
  ...program.blind,
  ...workedTwice(project, program),
  ...ladders(project).flatMap(sheet =>
    wiringOf(sheet).rungs.flatMap(rung => lineIssues(project, sheet, !program.rungs.has(rung), rung)),
  ),
];
