// What hangs on each input and output of the controller. Every list, drawing, check and program reads it here.
import { addTo, groupBy } from '../../../base/maps';
import { isContact, isField, isHardware, isOutput, typeOf } from '../ladder/instructions';
import { devicesOf, type PlacedDevice, SELECTOR_POSITIONS } from '../project';
import { isSystem } from '../tags/refs';
import type { ControlProject, LadderDevice } from '../types';
import { namesOf } from './names';

/** One thing that has a wire of its own: a device, one position of a selector, or the contact of a relay. */
export interface Part {
  /** As lists call it: "PB1", "SS1 (Left)", "M1 (contact)". */
  name: string;
  dir: 'IN' | 'OUT';
  /** Whose terminals are wired. */
  device: LadderDevice;
  /** Where it stands on the ladder. Contacts are among them only with an address of their own. */
  cells: PlacedDevice[];
  /** Empty without a point of the controller. */
  addr: string;
}

export interface Parts {
  all: Part[];
  /** The parts with an address. */
  points: Part[];
  /** The part that a cell means. A contact means what the controller has a wire to, if there is such a thing. */
  of(e: LadderDevice): Part | undefined;
}

/** Modules tell it behind their name, whatever that begins with: Local:1:I.Data.0, Oven:2:O.Data.0. */
const sideOf = (addr: string) => /:S?([IO])\d*(?!\w)/i.exec(addr)?.[1].toUpperCase();
/** Told by the names that controllers give their points: I1, I:1/0, %IX0.1, X0; Q1, O:2/0, Y0. */
const isInputPoint = (addr: string) => (sideOf(addr) ?? (/^%?[IX]\W?\w?\d/i.test(addr) && 'I')) === 'I';
const isOutputPoint = (addr: string) => (sideOf(addr) ?? (/^%?[QOY]/i.test(addr) && 'O')) === 'O';
export const isOfOtherKind = ({ dir, addr }: Pick<Part, 'dir' | 'addr'>): boolean =>
  dir === 'IN' ? isOutputPoint(addr) : isInputPoint(addr);

const nameOf = ({ type, pos = 'C' }: LadderDevice, tag: string) =>
  type === 'ss3' ? `${tag} (${SELECTOR_POSITIONS[pos]})` : tag;

export function partsOf(project: ControlProject): Parts {
  const names = namesOf(project);
  const placed = devicesOf(project).filter(({ e }) => e.tag && !isSystem(names.baseOf(e.tag)));
  const tagOf = ({ tag }: LadderDevice) => names.deviceOf(tag);
  const keyOf = (e: LadderDevice) => `${isOutput(e) ? 'OUT' : 'IN'} ${nameOf(e, tagOf(e))}`;
  const cells = new Map<string, PlacedDevice[]>();
  const addressOf = (key: string) => cells.get(key)?.find(({ e }) => e.addr)?.e.addr ?? '';
  for (const one of placed) if (isField(one.e.type) || isOutput(one.e)) addTo(cells, keyOf(one.e), one);

  /** Its coil's address stands for the coil; any other is an input, to which the contact itself is wired. */
  function keyOfContact(e: LadderDevice): string | undefined {
    const [out, field, read] = [`OUT ${tagOf(e)}`, `IN ${tagOf(e)}`, `READ ${tagOf(e)}`];
    if (!e.addr) return [out, field, read].find(addressOf);
    return [out, field].find(key => addressOf(key) === e.addr) ?? (isOutputPoint(e.addr) ? out : read);
  }
  const contacts = placed.filter(({ e }) => isContact(e) && e.addr);
  // All are judged by the addresses of the devices alone.
  for (const [key, own] of groupBy(contacts, ({ e }) => keyOfContact(e)!))
    cells.set(key, [...(cells.get(key) ?? []), ...own]);

  const parts = new Map(
    [...cells].map(([key, own]): [string, Part] => {
      const things = own.filter(one => isHardware(one.e) || typeOf(one.e.type).coil);
      const { e } = things.find(one => one.e.addr) ?? things[0] ?? own.find(one => one.e.addr) ?? own[0];
      const [dir, tag] = [key.startsWith('OUT') ? 'OUT' : 'IN', tagOf(e)] as const;
      // The program negates for itself: a closed contact is read over an open one. An output without a coil on the
      // ladder works a relay.
      const device = isContact(e) ? { ...e, type: dir === 'IN' ? 'no' : 'coil' } : e;
      const twin = dir === 'OUT' && cells.has(`IN ${tag}`);
      const name = key.startsWith('READ') ? `${tag} (contact)` : twin ? `${tag} (output)` : nameOf(e, tag);
      return [key, { name, dir, device, cells: own, addr: addressOf(key) }];
    }),
  );
  const all = [...parts.values()];
  return {
    all,
    points: all.filter(({ addr }) => addr),
    of: e => parts.get((isContact(e) ? keyOfContact(e) : keyOf(e)) ?? ''),
  };
}

/** By what `called` makes of a device's tag. A selector can have several, and so can a contactor that is read. */
export function addressesOf(project: ControlProject, called: (tag: string) => string): Map<string, string> {
  const byName = groupBy(partsOf(project).points, ({ device }) => called(device.tag));
  return new Map([...byName].map(([name, parts]) => [name, parts.map(({ addr }) => addr).join(', ')]));
}
