// Giving the parts of the ladder their inputs and outputs, all at once or one by one.
import { isContact, isField, PHYS_OUT } from '../ladder/instructions';
import { devicesOf } from '../project';
import type { ControlProject, LadderDevice } from '../types';
import { namesOf } from './names';
import { type Part, partsOf } from './points';

/** Points are counted from 0. */
export interface IoScheme {
  name: string;
  inp(i: number): string;
  out(i: number): string;
  maxIn: number;
  maxOut: number;
}

export const IO_SCHEMES: Readonly<Record<string, IoScheme>> = Object.assign(Object.create(null), {
  logix: {
    name: 'CompactLogix / ControlLogix (Local:1:I.Data.0)',
    inp: i => `Local:1:I.Data.${i}`,
    out: i => `Local:2:O.Data.${i}`,
    maxIn: 32,
    maxOut: 32,
  },
  slc: {
    name: 'SLC 500 / MicroLogix (I:1/0, O:2/0)',
    inp: i => `I:1/${i}`,
    out: i => `O:2/${i}`,
    maxIn: 32,
    maxOut: 32,
  },
  easy: {
    name: 'Eaton easyE4 base unit (I1…I8, Q1…Q4)',
    inp: i => `I${i + 1}`,
    out: i => `Q${i + 1}`,
    maxIn: 8,
    maxOut: 4,
  },
} satisfies Record<string, IoScheme>);

export interface IoAssignment {
  inputs: number;
  outputs: number;
  overIn: number;
  overOut: number;
  /** The parts that had another address before. */
  moved: { tag: string; from: string; to: string }[];
}

const pointsOf = ({ inp, out, maxIn, maxOut }: IoScheme) => [
  ...Array.from({ length: maxIn }, (_, i) => inp(i)),
  ...Array.from({ length: maxOut }, (_, i) => out(i)),
];

/** The controller that the addresses were last assigned for. */
export const ioSchemeOf = ({ ioScheme = '' }: ControlProject): string =>
  IO_SCHEMES[ioScheme] ? ioScheme : 'logix';

/** Whether an address is another controller's. One that is none of theirs may be of an expansion module. */
const isOfAnother = (addr: string, scheme: IoScheme) =>
  !pointsOf(scheme).includes(addr) && Object.values(IO_SCHEMES).some(one => pointsOf(one).includes(addr));

/** A part has one address, wherever it stands; contacts that only repeat it go along. */
function setAddress({ cells, addr }: Part, to: string): void {
  for (const { e } of cells) if ((!isContact(e) || e.addr === addr) && (e.addr ?? '') !== to) e.addr = to;
}

/**
 * Gives every button, switch and overload an input, and every load an output; what does not fit gets the empty
 * address. Relays, and contacts that are read, keep theirs on the same controller.
 */
export function autoAssignIO(project: ControlProject, scheme = 'logix'): IoAssignment {
  const controller = IO_SCHEMES[scheme] ?? IO_SCHEMES.logix;
  const { inp, out, maxIn, maxOut } = controller;
  const { all, points } = partsOf(project);
  const needsOne = ({ device: { type }, addr }: Part) =>
    (isField(type) && type !== 'fuse') || PHYS_OUT.has(type) || isOfAnother(addr, controller);
  const inputs = all.filter(part => part.dir === 'IN' && needsOne(part));
  const outputs = all.filter(part => part.dir === 'OUT' && needsOne(part));
  const held = new Set(points.flatMap(part => ([...inputs, ...outputs].includes(part) ? [] : part.addr)));
  const free = (address: (i: number) => string, count: number) =>
    Array.from({ length: count }, (_, i) => address(i)).filter(addr => !held.has(addr));
  const [freeIn, freeOut] = [free(inp, maxIn), free(out, maxOut)];
  const given = [
    ...inputs.map((part, i) => ({ part, to: freeIn[i] ?? '' })),
    ...outputs.map((part, i) => ({ part, to: freeOut[i] ?? '' })),
  ];
  const moved = given.flatMap(({ part: { name, addr }, to }) =>
    addr && addr !== to ? [{ tag: name, from: addr, to }] : [],
  );
  for (const { part, to } of given) setAddress(part, to);
  project.ioScheme = scheme;
  return {
    inputs: inputs.length,
    outputs: outputs.length,
    overIn: Math.max(0, inputs.length - freeIn.length),
    overOut: Math.max(0, outputs.length - freeOut.length),
    moved,
  };
}

/** Takes over the addresses of a list that names devices only. Those that a part has already stay with it. */
export function readdress(project: ControlProject, tag: string, addresses: string[]): void {
  const [names, { all }] = [namesOf(project), partsOf(project)];
  const own = all.filter(({ device }) => names.baseOf(device.tag) === tag);
  const kept = own.filter(({ addr }) => addresses.includes(addr));
  const wired = own.filter(part => part.addr && !kept.includes(part));
  const open = [...wired, ...own.filter(({ addr }) => !addr)];
  for (const addr of addresses.filter(addr => addr && !kept.some(part => part.addr === addr))) {
    const part = open.shift();
    if (part) setAddress(part, addr);
  }
  if (own.length) return;
  if (project.addresses?.[tag]) project.addresses[tag] = addresses[0];
  for (const { e } of devicesOf(project)) if (names.baseOf(e.tag) === tag) e.addr = addresses[0];
}

/** Stores what was typed for a device. An address goes to its whole part, and comes from there after a new name. */
export function storeDevice(project: ControlProject, e: LadderDevice, typed: LadderDevice): void {
  const [before, isNew] = [partsOf(project).of(e), (typed.addr ?? '') !== (e.addr ?? '')];
  // A contact beside its coil's address gets an input of its own; all that share an input go along.
  const isShared = !isContact(e) || before?.dir === 'IN';
  const twins = isShared && e.addr ? (before?.cells ?? []).filter(one => one.e.addr === e.addr) : [];
  Object.assign(e, typed);
  if (isNew && e.addr) for (const twin of twins) if (twin.e.tag === e.tag) twin.e.addr = e.addr;
  if (isContact(e)) return;
  const part = partsOf(project).of(e);
  if (!part) return;
  const others = part.cells.filter(one => one.e !== e);
  const known = others.find(one => one.e.addr)?.e.addr;
  setAddress({ ...part, addr: before?.addr ?? '' }, (isNew ? e.addr : (known ?? e.addr)) ?? '');
}
