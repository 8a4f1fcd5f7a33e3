// Addresses that do not tell one thing from another: two parts on one point, or one part on two.
import { groupBy } from '../../../base/maps';
import { someInWords } from '../../../base/words';
import { isBox, isContact, isOutput } from '../ladder/instructions';
import { wiringOf } from '../ladder/wiring';
import { devicesOf, sheetsOf } from '../project';
import type { ControlProject, ControlSheet } from '../types';
import { namesOf } from './names';
import { isOfOtherKind, type Part, type Parts } from './points';
import type { Program } from './program';
import { machineTags } from './screens';
import { writtenElsewhere } from './written';

const isNoMachine = ({ kind }: ControlSheet) => kind !== 'machine';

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

/**
 * What the sensors and buttons of a machine bring to plain contacts. On the machine's page that is enough; in a panel
 * something must stand for them.
 */
export function withoutInput(project: ControlProject, { of, points }: Parts): string[] {
  const names = namesOf(project);
  const [machines, others] = [sheetsOf(project, 'machine'), project.sheets.filter(isNoMachine)];
  const brought = new Set(
    machines.flatMap(machineTags).flatMap(({ dir, name }) => (dir === 'out' ? [] : names.baseOf(name))),
  );
  const made = new Set(writtenElsewhere({ ...project, sheets: others }).map(name => names.baseOf(name)));
  const devices = devicesOf(project).map(({ e }) => e);
  for (const e of devices) if (!isContact(e)) made.add(names.baseOf(e.tag));
  const open = devices.filter(e => isContact(e) && !of(e)?.addr).map(e => names.baseOf(e.tag));
  return points.length ? [...new Set(open)].filter(name => brought.has(name) && !made.has(name)) : [];
}

export const withoutInputText = (names: string[]): string =>
  `${someInWords(names)} ${names.length > 1 ? 'are plain contacts and have' : 'is a plain contact and has'} no input: the wire list leaves ${names.length > 1 ? 'them' : 'it'} out. Choose a button or switch as Instruction in their properties, then Auto-assign`;

/** I01 is I1 to a controller, and X000 is X0. */
const pointOf = ({ addr }: Part) => addr.replace(/(?<!\d)0+(?=\d)/g, '');

/** Two parts on one point of the controller are one to it; and one part has one point. */
export function addressIssues({ parts, drives, wires }: Program): string[] {
  const shared = [...groupBy(parts.points, pointOf)].flatMap(([addr, all]) => {
    const names = all.map(({ name }) => name).join(' and ');
    return all.length < 2 || areOne(all)
      ? []
      : `${addr} is the address of ${names}: the controller cannot tell them apart`;
  });
  const own = parts.points.flatMap(part => {
    const { name, dir, device, addr, cells } = part;
    const typed = [...new Set(cells.flatMap(({ e }) => e.addr || []))];
    const isRead = dir === 'IN' && isContact(device);
    const hasCoil =
      wires(device.tag) || parts.points.some(one => one.dir === 'OUT' && one.device.tag === device.tag);
    return [
      typed.length > 1 && `${name} has ${typed.join(' and ')}: only ${addr} is wired. Give it one address`,
      isOfOtherKind(part) &&
        `${name} has the address ${addr}, which is an ${dir === 'IN' ? 'output' : 'input'}`,
      dir === 'OUT' &&
        isBox(device.type) &&
        `${device.tag} is a function block of the PLC program, which does not switch ${addr}. Give ${addr} to a relay that a contact of ${device.tag} turns on`,
      isRead &&
        !hasCoil &&
        drives(device.tag) &&
        `${device.tag} is a relay of the PLC program, and has no contact to wire to ${addr}. Give its coil an output address`,
    ].filter(said => said !== false);
  });
  return [...shared, ...own];
}
